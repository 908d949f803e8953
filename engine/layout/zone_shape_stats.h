// How the lines of a document zone look as a whole: running text, a list, or words with wide gaps.
#ifndef DORVANE_ENGINE_LAYOUT_ZONE_SHAPE_STATS_H_
#define DORVANE_ENGINE_LAYOUT_ZONE_SHAPE_STATS_H_

#include <span>

#include "engine/document/page_document.h"
#include "engine/layout/region.h"

namespace dorvane {

struct LineShape {
  int32_t Left() const { return words.front().start; }
  int32_t Right() const { return words.back().end; }

  int32_t baseline = 0;
  int32_t top = 0;
  EngineVector<LaExtent> words;  // at least one, from left to right
};

// The usable lines of a zone, from top to bottom.
EngineVector<LineShape> ZoneLineShapes(const DocZone& zone);

// -1 without values.
int32_t StatVariance(std::span<const int32_t> values);

class ZoneAlignStats {
 public:
  ZoneAlignStats(const EngineVector<LineShape>& lines, int32_t left, int32_t right);

  bool IsGappy() const;     // much white between the words, or in columns
  bool IsRagged() const;    // at either side
  bool IsUneven() const;    // gappy, and the gaps begin anywhere
  bool IsListLike() const;  // single words below each other
  bool IsProse() const;
  bool IsPlainBlock() const { return lines_ >= 2 && !IsGappy() && !IsListLike(); }

  int32_t text_width() const { return text_width_; }
  int32_t gap_width() const { return gap_width_; }
  int32_t line_height() const { return line_height_; }

 private:
  int32_t lines_;
  int32_t left_ = -1;  // this and the others up to words_per_line_ are variances
  int32_t left_but_first_ = -1;
  int32_t left_after_full_ = -1;
  int32_t right_ = -1;
  int32_t right_before_start_ = -1;
  int32_t centre_ = -1;
  int32_t gap_start_ = -1;
  int32_t gap_end_ = -1;
  int32_t words_per_line_ = -1;
  int32_t words_ = 0;
  int32_t text_width_ = 0;
  int32_t gap_width_ = 0;
  int32_t early_breaks_ = 0;  // the next line's first word would have fitted
  int32_t line_height_ = 0;   // on average
  bool has_white_channels_ = false;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_ZONE_SHAPE_STATS_H_
