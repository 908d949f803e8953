/*
 * Routes allocations to whichever pool g_state.current points to. Scopes and private partitions
 * save the previous pool and put it back when they end, so they must nest strictly. Clearing frees
 * plain blocks but detaches those of vectors.
 */
#include "engine/runtime/partitions.h"

#include <cassert>

namespace dorvane {
namespace {

struct PartitionState {
  // Listed in the order of the enum, whose value is the index.
  MemPool partitions[6] = {
      {"permanent partition", kPageLifetime}, {"acquisition partition", kPageLifetime},
      {"page partition", kPageLifetime},      {"call partition", kPageLifetime},
      {"scratch partition", kPageLifetime},   {"recognition partition", kPageLifetime},
  };
  MemPool* current = &partitions[0];
};

constinit PartitionState g_state;

MemPool& PoolOfPartition(Partition partition) {
  return g_state.partitions[static_cast<int>(partition)];
}

}  // namespace

void PartitionsClear(Partition level) {
  // kPage, for example, clears indices 2 to 4.
  const auto last = level == Partition::kRecognition ? level : Partition::kScratch;
  for (int i = static_cast<int>(level); i <= static_cast<int>(last); ++i) {
    g_state.partitions[i].Clear();
  }
}

PartitionScope::PartitionScope(Partition partition) : previous_(g_state.current) {
  g_state.current = &PoolOfPartition(partition);
}
PartitionScope::~PartitionScope() {
  g_state.current = previous_;
}

PrivatePartition::PrivatePartition()
    : pool_(new MemPool("private partition", kPageLifetime)), previous_(g_state.current) {
  g_state.current = pool_;
}
PrivatePartition::~PrivatePartition() {
  assert(g_state.current == pool_);
  // Reselected before the delete, so that current never points to a pool that is gone.
  g_state.current = previous_;
  delete pool_;
}

void MemoryAfterFault() {
  // Scopes lost in the fault never ran their destructors, so the selection has to be reset here.
  g_state.current = &g_state.partitions[0];
  PoolsFreeDetached();
}

void* PartitionAllocTry(size_t bytes) {
  return g_state.current->TryAllocSized(bytes);
}
void* PartitionAllocOwned(size_t bytes) {
  return g_state.current->AllocOwned(bytes);
}

}  // namespace dorvane
