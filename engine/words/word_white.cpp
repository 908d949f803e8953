#include "engine/words/word_white.h"

#include <algorithm>

#include "engine/classify/letter_shape.h"
#include "engine/lines/ink_extents.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {
namespace {

// "S P A C E D   O U T": where all letters stand apart, wider white sets words of some length
// apart. Returns what stands between letters at most; 0 where each character is a word, as in
// "A B C", in "7 C   9 D" and in "1 2 3         4 5 6", whose widest white parts columns.
double WidestInSpacedWords(const EngineVector<double>& sorted) {
  constexpr size_t kFewestLetters = 3;
  const double usual = sorted[sorted.size() / 2], widest = usual * 3 / 2;
  const auto wider =
      static_cast<size_t>(sorted.end() - std::upper_bound(sorted.begin(), sorted.end(), widest));
  const bool parts_words = wider > 0 && sorted.back() < 3 * usual;
  return parts_words && sorted.size() + 1 >= kFewestLetters * (wider + 1) ? widest : 0;
}

struct Outline {
  Rect box;
  EngineVector<InkExtent> rows;  // of the box
};

// The mean of the rows that have ink of both, as a part of the height.
double WhiteBetween(const Outline& left, const Outline& right, double height) {
  // The white of a row counts no deeper into a letter: an L is open, but no space.
  constexpr double kDeepest = 1.0 / 8;
  const double deepest = kDeepest * height;
  double inner = 0;
  int rows = 0;
  const auto row_of = [](const Outline& outline, int row) {
    return outline.rows[static_cast<size_t>(row - outline.box.top)];
  };
  const int top = std::max(left.box.top, right.box.top);
  const int bottom = std::min(left.box.bottom, right.box.bottom);
  for (int row = top; row <= bottom; ++row) {
    const InkExtent before = row_of(left, row), behind = row_of(right, row);
    if (!before.HasInk() || !behind.HasInk()) continue;
    inner += std::min<double>(left.box.right - before.last, deepest) +
             std::min<double>(behind.first - right.box.left, deepest);
    ++rows;
  }
  // Marks may stand above or below all ink of their neighbour.
  inner = rows > 0 ? inner / rows : deepest;
  return (right.box.left - left.box.right + inner) / height;
}

}  // namespace

WordWhite::WordWhite(std::span<const Neighbours> line, double height) : height_(height) {
  // In every type, letters of a word stand nearer to one another than at `kWidest`, and words never
  // as near as at `kNarrowest`.
  constexpr double kNarrowest = 0.25, kWidest = 0.75;
  EngineVector<double> whites;
  for (const Neighbours& neighbours : line) whites.push_back(Between(neighbours));
  std::sort(whites.begin(), whites.end());

  // Condensed and tightly set type has narrow blanks, too.
  const double usual = whites.empty() ? kWidest : whites[whites.size() / 3];
  const double widest = std::clamp(3 * usual, kNarrowest, kWidest);

  // In between, the longest stretch at which no white occurs parts the two.
  widest_ = kNarrowest;
  double start = kNarrowest, longest = 0;
  const auto end_stretch = [&](double end) {
    if (end - start > longest) {
      longest = end - start;
      widest_ = (start + end) / 2;
    }
    start = end;
  };
  for (const double white : whites) {
    if (white > kNarrowest && white < widest) end_stretch(white);
  }
  end_stretch(widest);
  if (!whites.empty() && whites.front() > widest_) {
    widest_ = std::max(widest_, WidestInSpacedWords(whites));
  }
}

bool WordWhite::Parts(const Neighbours& neighbours) const {
  return Between(neighbours) > widest_;
}

double WordWhite::Between(const Neighbours& neighbours) const {
  const Blob &left = *neighbours.left, &right = *neighbours.right;
  return WhiteBetween(Outline{left.box, BlobRowExtents(left, left.box)},
                      Outline{right.box, BlobRowExtents(right, right.box)}, height_);
}

double WhiteBetween(const Letter& left, const Letter& right, double height) {
  return WhiteBetween(Outline{left.box, LetterRowExtents(left)},
                      Outline{right.box, LetterRowExtents(right)}, height);
}

}  // namespace dorvane
