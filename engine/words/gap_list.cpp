/*
 * Keeps a histogram of whole numbers, sorted by value with one entry for each, and draws ranks,
 * peaks and spread from it. Add() holds the order and the total that the other functions count on
 * as they walk up from the lowest entry. WalkToRank(), HalfRank() and DensestValue() read the
 * first entry unchecked, so their list must not be empty.
 */
#include "engine/words/gap_list.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace dorvane {

void GapList::Add(int value, int count) {
  total += count;
  // Overlaps give negative gaps, so the first value is taken as it is and not compared with a
  // default.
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

// Ranks count from 0. The limit only stops further steps: the first entry is returned even if it
// lies above it.
size_t WalkToRank(const GapList& list, int rank, int limit) {
  size_t at = 0;
  for (int passed = list.entries[0].count;
       passed <= rank && at < list.Last() && list.entries[at + 1].value <= limit;) {
    passed += list.entries[++at].count;
  }
  return at;
}

// A little above the median: 31 values give 16 + 2 = 18.
int UpperMiddleRank(const GapList& list) {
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
    if (i > 0 && entry.value - list.entries[i - 1].value <= 1) mass += list.entries[i - 1].count;
    if (i < list.Last() && list.entries[i + 1].value - entry.value <= 1) {
      mass += list.entries[i + 1].count;
    }
    most = std::max(most, mass);
  }
  return most;
}

int DensestValue(const GapList& list) {
  constexpr int kWindow = 3;
  int densest = list.entries[0].value;
  int most = 0;
  for (size_t first = 0; first < list.Last(); ++first) {
    int count = 0;
    size_t end = first;
    for (; end < list.Last() && list.entries[end].value <= list.entries[first].value + kWindow;
         ++end) {
      count += list.entries[end].count;
    }
    // On a tie the later window wins, and its highest value stands for it.
    if (count >= most) {
      most = count;
      densest = list.entries[end - 1].value;
    }
  }
  return densest;
}

int InnerDeviation(const GapList& list) {
  const int total = list.total;
  const int low = std::max(total / 8, 2);
  // With 40 values, ranks 5 to 25 count unless a wide step moves the upper end.
  int high = std::max(total - total / 4 - total / 8, low);
  int widest_step = 1;
  int passed = 0;
  for (size_t i = 0; i < list.Last(); ++i) {
    passed += list.entries[i].count;
    if (passed > total - total / 8 - 1) break;
    const int step = list.entries[i + 1].value - list.entries[i].value;
    // The widest step in the upper half ends the range, so that what lies beyond it doesn't swell
    // the deviation. Steps of 1 never do.
    if (passed >= total / 2 && step > widest_step) {
      widest_step = step;
      high = passed;
    }
  }
  int64_t count = 0;
  int64_t sum = 0;
  int64_t square_sum = 0;
  passed = 0;
  for (const GapEntry& entry : list.entries) {
    passed += entry.count;
    if (passed < low || passed > high) continue;
    count += entry.count;
    sum += int64_t{entry.value} * entry.count;
    square_sum += int64_t{entry.value} * entry.value * entry.count;
  }
  if (count == 0) return 0;
  const int64_t mean = sum / count;
  const int64_t variance = square_sum / count - mean * mean;
  return variance > 0 ? static_cast<int>(std::sqrt(static_cast<double>(variance))) : 0;
}

}  // namespace dorvane
