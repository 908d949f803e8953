/*
 * Draws a word into rows of bits, scaled to the size that the host asks for. HostWordRenderImage
 * picks the part of the page with ShownBox and creates a blank Picture, FitBox sets its scale and
 * may cut off edge letters, and then each letter is painted in a pattern that depends on the
 * focus. A ruler at the line's baseline comes last. Painting goes through the box and scales held
 * by Picture, so Show has to be called before it.
 */
#include "engine/words/host_words/host_word_image.h"

#include <algorithm>
#include <array>

#include "engine/classify/letter.h"
#include "engine/runtime/settings.h"
#include "engine/words/measure/estimate.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int kRulerColumns = 14;

// Each row of the picture has a byte of it, from which the pixels of ink take their bits.
using Pattern = std::array<uint8_t, 4>;
constexpr Pattern kSolid = {0xFF, 0xFF, 0xFF, 0xFF};
// Every fourth pixel, moved by two columns after every two rows, which gives staggered dots.
constexpr Pattern kDotted = {0x88, 0x88, 0x22, 0x22};
constexpr Pattern kNothing = {};

// A part of the page as rows of bits. Lengths on the page are scaled by sixteenths.
class Picture {
 public:
  Picture(int rows, int columns, int ruler_columns, EngineVector<uint8_t>& bits)
      : rows_(rows), columns_(columns), ruler_columns_(ruler_columns), bits_(bits) {
    const int row_bits = std::clamp(SettingGet(Setting::kWordImageRowBits), 8, 4096) / 8 * 8;
    // Rows are padded to a multiple of the setting: 45 columns with 32 bits take two units, so 8
    // bytes. The setting itself is rounded down to whole bytes.
    bytes_in_row_ = (columns + row_bits - 1) / row_bits * (row_bits / 8);
    bits_.assign(static_cast<size_t>(rows) * static_cast<size_t>(bytes_in_row_), 0);
  }

  int rows() const { return rows_; }
  int text_columns() const { return columns_ - ruler_columns_; }

  void Show(const Rect& box, int64_t x_scale, int64_t y_scale) {
    box_ = box;
    x_scale_ = x_scale;
    y_scale_ = y_scale;
  }

  // A run of ink on the page.
  void Paint(int row, int first, int last, const Pattern& pattern) {
    first = std::max(first, box_.left);
    last = std::min(last, box_.right);
    if (row < box_.top || row > box_.bottom || first > last) return;
    const int top = RowOf(row), left = ColumnOf(first);
    // Fills up to where the next page row begins, so enlarged ink has no gaps: at scale 40, the
    // row one below the top covers picture rows 2 to 4. When shrunk, a run still leaves at least
    // one pixel.
    const int bottom = std::max(RowOf(row + 1) - 1, top);
    const int right = std::max(ColumnOf(last + 1) - 1, left);
    for (int y = top; y <= bottom; ++y) {
      PaintBits(y, ruler_columns_ + left, ruler_columns_ + right, pattern);
    }
  }

  // The outline of a letter whose ink is gone.
  void PaintFrame(const Rect& letter, const Pattern& pattern) {
    const Rect box = {std::max(letter.left, box_.left), std::max(letter.top, box_.top),
                      std::min(letter.right, box_.right), std::min(letter.bottom, box_.bottom)};
    if (box.IsEmpty()) return;
    const int top = RowOf(box.top), bottom = std::max(RowOf(box.bottom + 1) - 1, top);
    const int left = ruler_columns_ + ColumnOf(box.left);
    const int right = std::max(ruler_columns_ + ColumnOf(box.right + 1) - 1, left);
    for (int y = top; y <= bottom; ++y) {
      if (y == top || y == bottom) {
        PaintBits(y, left, right, pattern);
      } else {
        // The sides are two pixels wide, the top and bottom one, whatever the scale is.
        PaintBits(y, left, std::min(left + 1, right), pattern);
        PaintBits(y, std::max(right - 1, left), right, pattern);
      }
    }
  }

  // A tick for each point, from the baseline up and down. Every fifth is longer.
  void PaintRuler(int baseline, int resolution) {
    // `resolution` must be above 0, otherwise the rows would never move and the loops below
    // wouldn't end.
    constexpr int kPointsInInch = 72;
    const auto row_of = [&](int points) {
      return RowOf(baseline + points * resolution / kPointsInInch);
    };
    const int end = RowOf(box_.bottom + 1);
    // Upwards first, then downwards, so the baseline is drawn twice, which does no harm to bits
    // that are only set. PaintBits skips ticks outside the picture.
    for (const int step : {-1, 1}) {
      for (int points = 0;; points += step) {
        const int row = row_of(points);
        if (step < 0 ? row < 0 : row >= end) break;
        // With 14 columns the ticks are 14, 7 and 3 long.
        const int length = points == 0       ? ruler_columns_
                           : points % 5 == 0 ? ruler_columns_ / 2
                                             : ruler_columns_ / 4;
        PaintBits(row, 0, length - 1, kSolid);
        if (points == 0) PaintBits(row + 1, 0, length - 1, kSolid);
      }
    }
  }

 private:
  // A scale of 16 keeps the page's size, and 80 makes it five times as large.
  int RowOf(int row) const { return static_cast<int>((row - box_.top) * y_scale_ / 16); }
  int ColumnOf(int column) const { return static_cast<int>((column - box_.left) * x_scale_ / 16); }

  void PaintBits(int row, int first, int last, const Pattern& pattern) {
    if (row < 0 || row >= rows_) return;
    uint8_t* const bytes = bits_.data() + static_cast<size_t>(row) * bytes_in_row_;
    // The pattern follows rows and columns of the picture, not of the page, so the dots keep their
    // size at any scale.
    const uint8_t ink = pattern[static_cast<size_t>(row % 4)];
    // The right edge and the rows are checked here, but `first` must not be negative. The leftmost
    // pixel is the highest bit of its byte.
    for (int x = first; x <= std::min(last, columns_ - 1); ++x) {
      bytes[x / 8] |= static_cast<uint8_t>(ink & (0x80 >> (x % 8)));
    }
  }

  const int rows_;
  const int columns_;
  const int ruler_columns_;
  int bytes_in_row_;
  EngineVector<uint8_t>& bits_;

  Rect box_;
  int64_t x_scale_ = 16;
  int64_t y_scale_ = 16;
};

void GrowRows(Rect& box, int top, int bottom) {
  box.top = std::min(box.top, top);
  box.bottom = std::max(box.bottom, bottom);
}

// Rows as high as the line's letters may be, so that the host sees where these stand.
Rect ShownBox(const WordChunk& word, const HostWordFocus& focus, bool only_focus) {
  Rect box = kUnknownBox;
  int number = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (focus.Has(++number) || !only_focus) BoxUnion(box, letter->box);
  }
  // Happens when the word has no letters, or none is in focus and only those count.
  if (box.IsEmpty()) box = word.box;
  // The words on both sides add rows but no columns, so their ink isn't brought in by widening the
  // box.
  const WordChunk* const neighbours[] = {word.previous, &word, word.next};
  for (const WordChunk* other : neighbours) {
    if (other != nullptr && !other->box.IsEmpty()) {
      GrowRows(box, other->box.top, other->box.bottom);
    }
  }
  const Estimate* estimate = word.line != nullptr ? word.line->estimate : nullptr;
  if (estimate == nullptr) return box;
  for (const ReferenceList list : {kTopLine, kBottomLine}) {
    const int centre = word.box.MiddleX();
    const ReferenceValue line = EstimateValueAt(list, *estimate, centre);
    // An estimated line counts only with a weight above 1.
    if (line.weight > 1) GrowRows(box, line.value, line.value);
  }
  box.top = std::max(box.top, 0);
  box.bottom = std::min(box.bottom, kMaxPageSide);
  return box;
}

// The letters at the edges that are not in focus give way when the others would become too small.
class Shown {
 public:
  Shown(const WordChunk& word, const HostWordFocus& focus) {
    int number = 0;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      const bool is_in_focus = focus.Has(++number);
      // SIZE_MAX means that no letter in focus was found yet, so this is true once at most.
      if (is_in_focus && first_in_focus_ > boxes_.size()) first_in_focus_ = boxes_.size();
      if (is_in_focus) last_in_focus_ = boxes_.size();
      boxes_.push_back(letter->box);
    }
    last_ = boxes_.empty() ? 0 : boxes_.size() - 1;
  }

  bool GiveUpOne(Rect& box) {
    // Without a letter in focus nothing is given up. Otherwise `first_` and `last_` never pass the
    // letters in focus, so the subtractions below can't wrap.
    if (first_in_focus_ > last_) return false;
    const size_t before = first_in_focus_ - first_, behind = last_ - last_in_focus_;
    if (before == 0 && behind == 0) return false;
    // The side with more letters outside the focus loses one, the left on a tie. With 4 before and
    // 2 behind, the left loses three before the right loses its first.
    if (before >= behind) {
      // The limit keeps the box at least one column wide, even if letters overlap or are out of
      // order.
      box.left = std::min(boxes_[++first_].left, box.right);
    } else {
      box.right = std::max(boxes_[--last_].right, box.left);
    }
    return true;
  }

 private:
  EngineVector<Rect> boxes_;
  size_t first_ = 0, last_ = 0;
  size_t first_in_focus_ = SIZE_MAX, last_in_focus_ = 0;
};

// Chooses the largest scale at which the box fits, and keeps the page's proportions.
void FitBox(const WordChunk& word, const HostWordFocus& focus, bool has_others, Rect box,
            Picture& picture) {
  constexpr int64_t kLargestScale = 80, kPageScale = 16;
  const auto aspect = [](Setting setting) { return std::clamp(SettingGet(setting), 1, 1000); };
  const int64_t x_aspect = aspect(Setting::kWordImageXAspect);
  const int64_t y_aspect = aspect(Setting::kWordImageYAspect);
  const int64_t x_resolution = std::max(CurrentPage().x_resolution, 1);
  const int64_t y_resolution = std::max(CurrentPage().y_resolution, 1);
  const int64_t rows = picture.rows(), columns = picture.text_columns();
  Shown shown(word, focus);
  for (;;) {
    const int64_t width = box.Width(), height = box.Height();
    // Compares the shares of the picture that height and width need, multiplied crosswise. The
    // side that needs the larger share sets the scale, and the other then fits too.
    const bool height_decides =
        height * columns / y_resolution * y_aspect >= width * rows / x_resolution * x_aspect;
    int64_t x_scale, y_scale;
    if (height_decides) {
      y_scale = std::min(kPageScale * rows / height, kLargestScale);
      // The second scale follows from the first by resolution and aspect, so a page scanned with
      // fewer columns per inch than rows is stretched sideways.
      x_scale = y_resolution * y_scale / x_resolution * x_aspect / y_aspect;
    } else {
      x_scale = std::min(kPageScale * columns / width, kLargestScale);
      y_scale = x_resolution * x_scale / y_resolution * y_aspect / x_aspect;
    }
    // Giving up letters makes the box narrower, never lower, so it's tried only where the width
    // decides. A box of 200 columns in a picture of 100 gets scale 8, and loses letters at the
    // edges until 16 is reached or only the focus is left.
    const bool is_small = !height_decides && std::min(x_scale, y_scale) < kPageScale;
    if (is_small && has_others && shown.GiveUpOne(box)) continue;
    // A scale can come out as 0 by division, which would put all ink into one row or column.
    picture.Show(box, std::max<int64_t>(x_scale, 1), std::max<int64_t>(y_scale, 1));
    return;
  }
}

void PaintLetter(const Letter& letter, const Pattern& pattern, Picture& picture) {
  if (letter.combs != nullptr) {
    for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
      for (const Span& span : comb->blob->spans) {
        // Blobs may reach beyond the letter's box, and that ink isn't shown as the letter's.
        if (span.row < letter.box.top || span.row > letter.box.bottom) continue;
        picture.Paint(span.row, std::max(span.first, letter.box.left),
                      std::min(span.last, letter.box.right), pattern);
      }
    }
    return;
  }
  // Letters whose combs were dropped still have their glyph, which lies at the top left of the box
  // in page pixels.
  const ByteMap& glyph = letter.glyph;
  if (glyph.IsEmpty()) return picture.PaintFrame(letter.box, pattern);
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* const row = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (row[x] == 0) continue;
      // Gathers neighbouring ink into one run. `x` stops at its last pixel, and the loop steps on
      // from there.
      const int first = x;
      while (x + 1 < glyph.width && row[x + 1] != 0) ++x;
      picture.Paint(letter.box.top + y, letter.box.left + first, letter.box.left + x, pattern);
    }
  }
}

}  // namespace

void HostWordRenderImage(const WordChunk& word, const HostWordFocus& focus,
                         const HostWordImageRequest& request, EngineVector<uint8_t>& bits) {
  // A range other than 0 keeps room for the other letters, although a style below 1 leaves them
  // blank.
  const bool only_focus = request.frame_style < 1 && request.range == 0;
  const Rect box = ShownBox(word, focus, only_focus);
  const int ruler_columns = request.ruler > 0 ? kRulerColumns : 0;
  const bool is_sized = request.rows > 0;
  const int rows = is_sized ? request.rows : box.Height();
  // Without a wanted size the picture takes that of the box. With equal resolutions and aspects,
  // the extra column makes the height decide, and both scales become 16.
  const int columns = is_sized ? request.columns : box.Width() + ruler_columns + 1;
  Picture picture(rows, columns, ruler_columns, bits);
  // `bits` already holds a blank picture here. FitBox divides by the sides of the box, so an empty
  // one must not get there.
  if (box.IsEmpty() || picture.text_columns() < 1) return;
  FitBox(word, focus, !only_focus, box, picture);

  const Pattern& others = request.frame_style < 1    ? kNothing
                          : request.frame_style == 1 ? kDotted
                                                     : kSolid;
  // From style 2 on it's reversed: the others are solid, and the letters in focus leave a blank
  // space.
  const Pattern& focused = request.frame_style < 2 ? kSolid : kNothing;
  int number = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    PaintLetter(*letter, focus.Has(++number) ? focused : others, picture);
  }
  const Estimate* estimate = word.line != nullptr ? word.line->estimate : nullptr;
  if (ruler_columns == 0 || estimate == nullptr) return;
  // Taken at the left edge of the box, next to the ruler, since the baseline may differ along the
  // line.
  const ReferenceValue baseline = EstimateValueAt(kBaseline, *estimate, box.left);
  if (baseline.weight > 1)
    picture.PaintRuler(baseline.value, std::max(CurrentPage().y_resolution, 1));
}

}  // namespace dorvane
