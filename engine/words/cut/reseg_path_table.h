// The rows of chunks that cover a word from one end to the other, the best first.
//
// A row is worth the mean confidence of its letters, weighted by their widths. Cuts through ink,
// gaps inside letters and strokes that may be anything make it worth less.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_PATH_TABLE_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_PATH_TABLE_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// What a chunk adds to a path, and how much that counts.
struct ChunkValue {
  int64_t value;
  int64_t weight;
};

// What the other chunks make of the word. Old books have an ffi of one piece, but worn letters
// touch, too: a known word must tell what it is. A stroke may be anything, but among figures it's
// a 1.
enum class WordKind { kAny, kKnown, kNumber };
ChunkValue ValueOf(const ResegContext& context, const ResegChunk& chunk, WordKind kind);

// The best ways from the start of the word to each cut.
class PathTable {
 public:
  struct Entry {
    int64_t total = 0;  // 0: none
    int average = 0;
    int64_t weight = 0;
    int letters = 0;
    int previous_cut = 0;
    int previous_entry = 0;
  };

  // Chunks that were passed over count as what they may be worth at best, or not at all.
  enum class PassedOver { kHopeful, kLeftOut };
  void Build(const ResegContext& context, int paths, PassedOver passed_over);

  const Entry& At(int cut, int path) const {
    return entries_[static_cast<size_t>(cut * paths_ + path)];
  }
  const Entry& Last(int path) const { return At(cuts_ - 1, path); }

  // The chunks of a path, the last one of the word first.
  EngineVector<ResegChunk*> Chunks(const ResegContext& context, int path) const;

 private:
  void Insert(int cut, const Entry& entry);

  EngineVector<Entry> entries_;
  int cuts_ = 0;
  int paths_ = 0;  // for each cut
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_PATH_TABLE_H_
