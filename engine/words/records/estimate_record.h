// The record of where the reference lines of a word or a line run (estimate.h).
//
// Each reference line is a short list of entries along the columns; all of them share one slope.
#ifndef DORVANE_ENGINE_WORDS_RECORDS_ESTIMATE_RECORD_H_
#define DORVANE_ENGINE_WORDS_RECORDS_ESTIMATE_RECORD_H_

#include <array>
#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

// The lists of an estimate.
enum ReferenceList : int {
  kBaseline,
  kMeanLine,    // the tops of small letters
  kTopLine,     // the tops of capitals and ascenders
  kBottomLine,  // the bottoms of descenders
  kWordGap,     // columns, not rows: the gaps between words
  kReferenceLists,
};

struct EstEntry {
  EstEntry* next = nullptr;  // to the right
  int32_t value = 0;         // the reference row at the first column
  int32_t sum = 0;           // of the samples
  int32_t first_x = 0;
  int32_t last_x = 0;
  int32_t weight = 0;  // 1 to 4, higher is more trusted
  int32_t sample_count = 0;
};

// How far an estimate's slope is known.
enum SlopeQuality : uint16_t {
  kSlopeUnknown = 0,
  kSlopeRough = 2,  // from a short baseline, or taken over from another line
  kSlopeGood = 4,
};

struct Estimate {
  static constexpr int32_t kNoSlope = 32767;

  Rect box = kUnknownBox;
  std::array<EstEntry*, kReferenceLists> lists{};

  // Of the letters that were added.
  int32_t character_count = 0;
  int32_t multi_count = 0;  // in readings of several characters
  int32_t short_count = 0;  // in letters of more pieces than their readings have
  int32_t shortfall_sum = 0;
  int32_t confidence_sum = 0;

  // A row changes by one over so many columns; down to the right when positive.
  int32_t slope_divisor = kNoSlope;
  uint16_t slope_quality = kSlopeUnknown;
  uint16_t slope_samples = 0;
  int32_t slope_dx_sum = 0;
  int32_t slope_dy_sum = 0;
};

EstEntry* EstEntryCreate(const EstEntry& entry);
void EstEntryFreeList(EstEntry* first);

Estimate* EstimateCreate();
void EstimateFree(Estimate* estimate);  // with its entries

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RECORDS_ESTIMATE_RECORD_H_
