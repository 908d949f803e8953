// How often each width occurs among the gaps, letters or distances of a line, and where most of
// them lie.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_GAP_LIST_H_
#define DORVANE_ENGINE_WORDS_BUILDING_GAP_LIST_H_

#include <climits>
#include <cstddef>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct GapEntry {
  int value = 0;
  int count = 0;
};

struct GapList {
  size_t Last() const { return entries.size() - 1; }

  void Add(int value, int count = 1);
  int CountUpTo(int value) const;
  int CountOf(int value) const { return CountUpTo(value) - CountUpTo(value - 1); }

  EngineVector<GapEntry> entries;  // in ascending order
  int total = 0;
  int largest = 0;
};

// The following ones need a list with entries.

// The first entry at which more than `rank` values have passed, but none above the limit unless it
// is the very first.
size_t WalkToRank(const GapList& list, int rank, int limit = INT_MAX);

// A little above the middle, so that the larger of two common values wins.
int UpperMiddleRank(const GapList& list);

// The value there, or the last one up to the limit.
int HalfRank(const GapList& list, int limit);

// The most values that lie within one of each other's neighbours.
int PeakMass(const GapList& list);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_GAP_LIST_H_
