// Partitions: which part of the work owns the memory of images, shapes and lists.
//
// One of six partitions is current at any time, and every EngineVector takes its memory from it.
// Whoever wants another one selects it for a scope. A vector's memory finds its own way back,
// whatever is current when it ends, and outlives the clearing of its partition.
//
// Only tests call PrivatePartition so far.
#ifndef DORVANE_ENGINE_RUNTIME_PARTITIONS_H_
#define DORVANE_ENGINE_RUNTIME_PARTITIONS_H_

#include <cstddef>

#include "engine/runtime/pool.h"

namespace dorvane {

enum class Partition {
  kPermanent,  // current by default
  kAcquisition,
  kPage,
  kCall,  // one preprocessing call
  kScratch,
  kRecognition,
};

// Clears `level` and every partition after it up to kScratch; kRecognition clears itself alone.
void PartitionsClear(Partition level);

class PartitionScope {
 public:
  explicit PartitionScope(Partition partition);
  ~PartitionScope();
  PartitionScope(const PartitionScope&) = delete;
  PartitionScope& operator=(const PartitionScope&) = delete;

 private:
  MemPool* previous_;
};

// A partition of its own for the length of one operation.
class PrivatePartition {
 public:
  PrivatePartition();
  ~PrivatePartition();
  PrivatePartition(const PrivatePartition&) = delete;
  PrivatePartition& operator=(const PrivatePartition&) = delete;

 private:
  MemPool* pool_;  // on the heap, so that it stays whole if its frame is lost in a fault
  MemPool* previous_;
};

// For a host that goes on after a processor fault in the engine: the frames of the work are gone,
// but what they owned and what they had selected is still there. The engine must be shut down.
void MemoryAfterFault();

// Plain blocks of the current partition, for the image library: null when the heap refuses, and
// gone when the partition is cleared. PoolFree gives them back.
void* PartitionAllocTry(size_t bytes);

// The memory of vectors; EngineStop when the heap refuses.
void* PartitionAllocOwned(size_t bytes);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_PARTITIONS_H_
