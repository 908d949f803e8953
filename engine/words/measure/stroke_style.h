// What the strokes of a word's letters say of its print: whether they lean, and whether their ends
// carry serifs.
//
// Letters are added one after the other; the votes are asked for when all are in.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_STROKE_STYLE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_STROKE_STYLE_H_

#include <array>
#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct StrokeRun {
  int32_t Width() const { return right - left; }

  int32_t left;
  int32_t right;  // behind its last pixel
  int32_t row;    // from the letter's top
};

// All that is known of a letter when its strokes are measured. Sizes are in the pixels of its runs.
struct StrokeLetter {
  std::span<const StrokeRun> runs;  // top row first, each row from left to right
  int height = 0;
  int x_height = 0;         // of the word's font
  int capital_height = 0;   // likewise
  int style = 0;            // CharStyle
  int care = 0;             // CharStyleCare
  bool is_several = false;  // characters
};

enum class StyleVote { kUnclear = -2, kNothing = -1, kNo = 0, kYes = 1 };

class StrokeStyle {
 public:
  static constexpr int kBins = 200;
  using Histogram = std::array<int32_t, kBins>;

  void Add(const StrokeLetter& letter);

  // Whether most measures say that the word is italic; kUnclear when they are at odds.
  StyleVote Italic() const;

  // Whether it has serifs. The stroke width is in 1024ths of a pixel.
  StyleVote Serif(int stroke_width, StyleVote italic) const;

  // Of lines, by slant: yes for those that lean to the right.
  static StyleVote SlantVote(const Histogram& slants);

 private:
  friend class StrokeEnds;

  void AddEdgeSlants(const StrokeLetter& letter);
  void AddWholeSlant(const StrokeLetter& letter);

  // By slant.
  Histogram strokes_{};
  Histogram edges_{};
  Histogram wholes_{};

  // By width: the ends of strokes alone, and together with those of the strokes that they meet.
  Histogram tops_{};
  Histogram bottoms_{};
  Histogram joined_tops_{};
  Histogram joined_bottoms_{};
  Histogram never_plain_{};  // bottoms that say nothing when they are wide
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_STROKE_STYLE_H_
