/*
 * Counts values in a sorted list without duplicates, so that ranks, counts up to a value and the
 * mass around a peak each come from a walk over neighbouring entries.
 */
#include "engine/words/building/gap_list.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace dorvane {

void GapList::Add(int value, int count) {
  total += count;
  // Overlapping letters have negative gaps, so the initial 0 mustn't count as the largest value of
  // an empty list.
  largest = entries.empty() ? value : std::max(largest, value);
  auto place = std::lower_bound(entries.begin(), entries.end(), value,
                                [](const GapEntry& entry, int v) { return entry.value < v; });
  if (place == entries.end() || place->value != value) place = entries.insert(place, {value, 0});
  place->count += count;
}

int GapList::CountUpTo(int value) const {
  int count = 0;
  for (const GapEntry& entry : entries) {
    if (entry.value > value) break;
    count += entry.count;
  }
  return count;
}

size_t WalkToRank(const GapList& list, int rank, int limit) {
  size_t at = 0;
  for (int passed = list.entries[0].count;
       passed <= rank && at < list.Last() && list.entries[at + 1].value <= limit;) {
    passed += list.entries[++at].count;
  }
  return at;
}

int UpperMiddleRank(const GapList& list) {
  // With 8 gaps of 4 and 8 of 6, the rank is 8 + 1 = 9. Only 8 have passed at 4, so the walk goes
  // on to 6.
  return (list.total + 1) / 2 + (list.total + 1) / 16;
}

int HalfRank(const GapList& list, int limit) {
  const int half = (list.total + 1) / 2;
  return list.entries[WalkToRank(list, half + half / 8, limit)].value;
}

int PeakMass(const GapList& list) {
  int most = 0;
  for (size_t i = 0; i < list.entries.size(); ++i) {
    const GapEntry& entry = list.entries[i];
    int mass = entry.count;
    // With 3 twice, 4 five times and 6 four times, the mass at 4 is 7, since 6 is two away.
    if (i > 0 && entry.value - list.entries[i - 1].value <= 1) mass += list.entries[i - 1].count;
    if (i < list.Last() && list.entries[i + 1].value - entry.value <= 1) {
      mass += list.entries[i + 1].count;
    }
    most = std::max(most, mass);
  }
  return most;
}

}  // namespace dorvane
