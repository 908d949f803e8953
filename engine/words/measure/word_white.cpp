#include "engine/words/measure/word_white.h"

#include <algorithm>
#include <cmath>
#include <limits>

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

// Their white has no gap to be measured, but says as much of how tightly the line is set.
constexpr double kWhiteWhereLettersTouch = 0.15;

int TouchingPairs(const Rect& box, double height) {
  constexpr double kWidestLetter = 1.5, kUsualWidth = 0.75;
  const double letter_height = std::max<double>(box.Height(), height);  // large in an initial
  const bool is_of_several =
      box.Width() > kWidestLetter * letter_height && 2 * box.Height() > height;
  return is_of_several ? static_cast<int>(box.Width() / (kUsualWidth * height)) - 1 : 0;
}

enum class Side { kLeft, kRight };

template <typename Visit>
void VisitOutline(const Blob& blob, Side side, Visit visit) {
  const EngineVector<Span>& spans = blob.spans;  // the outermost ones of each row are its outline
  for (size_t i = 0; i < spans.size(); ++i) {
    if (side == Side::kLeft) {
      if (i == 0 || spans[i - 1].row != spans[i].row) visit(spans[i].row, spans[i].first);
    } else if (i + 1 == spans.size() || spans[i + 1].row != spans[i].row) {
      visit(spans[i].row, spans[i].last);
    }
  }
}

template <typename Visit>
void VisitOutline(const Letter& letter, Side side, Visit visit) {
  int32_t row = letter.box.top;
  for (const InkExtent& extent : LetterRowExtents(letter)) {
    if (extent.HasInk()) visit(row, side == Side::kLeft ? extent.first : extent.last);
    ++row;
  }
}

// One side of a letter, which leans by so many columns a row.
struct OuterSide {
  double column;  // the outermost one
  double white;   // between it and the outline, over all rows
};

// The white of a row counts no deeper into a letter: an L is open, but no space. Where there is no
// ink, as above and below a dash, it's as deep as can be.
constexpr double kDeepest = 1.0 / 8;  // of the height

// The hook of an f reaches over the letter behind it, and over a blank as well: only what lies
// below tells where the letter ends. Returns how far the hook reaches beyond that, in columns.
template <typename Shape>
int32_t HookOf(const Shape& shape, double height) {
  const Rect& box = shape.box;
  if (5 * box.Height() < 4 * height || 3 * box.Width() > 2 * box.Height()) return 0;
  const int32_t middle = box.MiddleY(), low = box.bottom - box.Height() / 6;
  int32_t at_top = box.right, at_middle = box.left, at_low = box.left;
  VisitOutline(shape, Side::kLeft, [&](int32_t row, int32_t column) {
    if (row < box.top + box.Height() / 8) at_top = std::min(at_top, column);
    if (row == middle) at_middle = column;
    if (row == low) at_low = column;
  });
  const bool is_slash = 16 * (at_middle - at_low) > box.Height();
  if (8 * (at_top - box.left) < box.Width() || is_slash) return 0;
  int32_t right = box.left;
  VisitOutline(shape, Side::kRight, [&](int32_t row, int32_t column) {
    if (row >= box.top + box.Height() / 3) right = std::max(right, column);
  });
  return right > box.left ? box.right - right : 0;  // a finished letter has no outline any more
}

template <typename Shape>
OuterSide MeasureSide(const Shape& shape, Side side, int32_t rows, double deepest, double lean,
                      int32_t hook = 0) {
  const int32_t outwards = side == Side::kLeft ? -1 : 1;
  double white = rows * deepest;
  if (lean == 0) {  // as most letters are: whole numbers tell as much in less time
    const int32_t outermost = side == Side::kLeft ? shape.box.left : shape.box.right - hook;
    const auto most = static_cast<int32_t>(deepest);
    int32_t shallow = 0, columns = 0;
    VisitOutline(shape, side, [&](int32_t, int32_t column) {
      const int32_t depth = std::max(outwards * (outermost - column), 0);
      shallow += depth <= most;
      columns += depth <= most ? depth : 0;
    });
    return {static_cast<double>(outermost), white + columns - shallow * deepest};
  }
  const auto upright = [lean](int32_t row, int32_t column) { return column + lean * row; };
  double outermost = -outwards * std::numeric_limits<double>::max();
  VisitOutline(shape, side, [&](int32_t row, int32_t column) {
    const double place = upright(row, column);
    if (outwards * place > outwards * outermost) outermost = place;
  });
  VisitOutline(shape, side, [&](int32_t row, int32_t column) {
    white += std::min(outwards * (outermost - upright(row, column)), deepest) - deepest;
  });
  return {outermost, white};
}

// The mean of all rows, as a part of the height.
template <typename Shape>
double MeanWhiteBetween(const Shape& left, const Shape& right, double height, double lean = 0) {
  const int32_t rows =
      std::max(left.box.bottom, right.box.bottom) - std::min(left.box.top, right.box.top) + 1;
  const bool is_apostrophe = right.box.bottom < left.box.MiddleY();  // it stands beside the hook
  const int32_t hook = lean == 0 && !is_apostrophe ? HookOf(left, height) : 0;
  const OuterSide before = MeasureSide(left, Side::kRight, rows, kDeepest * height, lean, hook);
  const OuterSide behind = MeasureSide(right, Side::kLeft, rows, kDeepest * height, lean);
  return (behind.column - before.column + (before.white + behind.white) / rows) / height;
}

// The foot of a j, and of many a J, reaches to the left below the line, where it takes no white
// from the blank before it. Returns how much has been missed for it, in columns.
double WhiteOverFoot(const Blob& left, const Blob& right, double height) {
  // An old-style figure reaches as low: "9 Jan".
  const int32_t lowest =
      std::min(left.box.bottom, right.box.top + static_cast<int32_t>(height) - 1);
  if (right.box.left <= left.box.right || right.box.bottom <= lowest ||
      2 * left.box.Height() < height) {
    return 0;
  }
  int32_t above = std::numeric_limits<int32_t>::max();
  VisitOutline(right, Side::kLeft, [&](int32_t row, int32_t column) {
    if (row <= lowest) above = std::min(above, column);
  });
  if (above > right.box.right) return 0;  // an underscore
  return std::max(above - right.box.left - kDeepest * height, 0.0);
}

// How clearly the strokes of a letter stand out among its columns, when these lean to the right by
// so many columns a row.
int64_t Clearness(const Blob& blob, double lean, EngineVector<int32_t>& changes) {
  const Rect& box = blob.box;
  const auto shift = [&](int32_t row) {
    return static_cast<int32_t>(lean * (row - box.top) + 0.5);
  };
  changes.assign(static_cast<size_t>(box.Width() + shift(box.bottom) + 1), 0);
  for (const Span& span : blob.spans) {
    const int32_t start = shift(span.row) - box.left;
    ++changes[static_cast<size_t>(span.first + start)];
    --changes[static_cast<size_t>(span.last + start + 1)];
  }
  int64_t ink = 0, sum = 0;
  for (const int32_t change : changes) {
    ink += change;
    sum += ink * ink;
  }
  return sum;
}

// --- A line's letters and blanks ---

// What stands between the letters of a word, and what a blank adds.
struct LineWhite {
  double letter;
  double blank;
};
constexpr LineWhite kUsualWhite = {0.28, 0.36};

// Type that is set tightly or loosely is so at its blanks as well.
double UsualBlank(double letter) {
  return std::max(kUsualWhite.blank + letter - kUsualWhite.letter, 0.1);
}

double Square(double value) {
  return value * value;
}

constexpr double kBlanksAreRarer = 1.5;

// The whites of a line, if so much stands between the letters of a word. How badly they fit is a
// negative logarithm of their likelihood.
struct LetterWhites {
  LetterWhites(const EngineVector<double>& whites, double between_letters, double spread)
      : letter(between_letters), precision(1 / (2 * spread * spread)) {
    constexpr double kLetterSpread = 0.09;  // between types
    misfit = Square((letter - kUsualWhite.letter) / kLetterSpread) / 2;
    others.reserve(whites.size());
    for (const double white : whites) {
      const double as_letter = Square(white - letter) * precision;
      misfit += std::min(as_letter, kBlanksAreRarer);  // a blank fits no better than that
      if (as_letter > kBlanksAreRarer) others.push_back(white - letter);
    }
  }

  double letter, precision;
  double misfit;                // at least
  EngineVector<double> others;  // that aren't like it: how much wider they are
};

// How badly all fit with this blank; once that exceeds `limit`, it doesn't matter by how much.
double Misfit(const LetterWhites& whites, double blank, double known_blank, double limit) {
  constexpr double kNarrowBlankSpread = 0.2, kWideBlankSpread = 0.35;
  constexpr double kLettersTouch = 2.5, kColumnsPart = 3.5, kIsStray = 5;
  constexpr double kMostOfKnown = 0.6;  // what parts columns may have passed for blanks
  double misfit = whites.misfit;
  if (misfit > limit) return misfit;
  // A line whose letters stand closer than others of the page has no narrower blanks for it.
  const double usual = UsualBlank(whites.letter);
  const double narrowest = std::max(usual, std::min(known_blank, kMostOfKnown) - whites.letter);
  const double too_wide = blank > usual ? std::log(blank / usual) / kWideBlankSpread : 0;
  const double too_narrow =
      blank < narrowest ? std::log(blank / narrowest) / kNarrowBlankSpread : 0;
  misfit += (Square(too_wide) + Square(too_narrow)) / 2;
  for (const double wider : whites.others) {
    if (misfit > limit) break;
    const double as_letter = Square(wider) * whites.precision;
    const double as_blank = Square(wider - blank) * whites.precision + kBlanksAreRarer;
    const double as_other = wider < 0 ? kLettersTouch : wider > blank ? kColumnsPart : kIsStray;
    misfit += std::min({as_letter, as_blank, as_other}) - kBlanksAreRarer;
  }
  return misfit;
}

// Looks in wide steps first, then closely around the best.
LineWhite FitLine(const EngineVector<double>& whites, double height, double known_blank) {
  constexpr double kSpread = 0.07, kPixelSpread = 0.4;
  const double spread = std::hypot(kSpread, kPixelSpread / height);
  LineWhite best = kUsualWhite;
  double least = std::numeric_limits<double>::max();
  const auto try_blank = [&](const LetterWhites& letters, double blank) {
    const double misfit = Misfit(letters, blank, known_blank, least);
    if (misfit >= least) return;
    least = misfit;
    best = {letters.letter, blank};
  };
  try_blank({whites, best.letter, spread}, best.blank);
  constexpr double kWidestLetter = 0.8, kStep = 0.04;
  constexpr double kNarrowestBlank = 0.7, kWidestBlank = 4, kFactor = 1.12;  // of the usual one
  for (double letter = 0; letter < kWidestLetter; letter += kStep) {
    const LetterWhites letters(whites, letter, spread);
    for (double blank = kNarrowestBlank; blank < kWidestBlank; blank *= kFactor) {
      try_blank(letters, blank * UsualBlank(letter));
    }
  }
  const LineWhite rough = best;
  for (const double letter : {rough.letter - kStep / 2, rough.letter, rough.letter + kStep / 2}) {
    const LetterWhites letters(whites, letter, spread);
    for (const double blank :
         {rough.blank / std::sqrt(kFactor), rough.blank, rough.blank * std::sqrt(kFactor)}) {
      try_blank(letters, blank);
    }
  }
  return best;
}

}  // namespace

LineLean::LineLean(std::span<const Neighbours> line) {
  constexpr double kUsual = 0.2, kLeast = 0.1, kMost = 0.35, kStep = 0.05, kClearly = 1.1;
  constexpr size_t kAround = 3;  // letters on each side, as an "o" leans neither way
  EngineVector<int32_t> changes;
  EngineVector<int64_t> upright, leaning;  // summed up from the line's start
  upright.reserve(line.size() + 1);
  leaning.reserve(line.size() + 1);
  upright.push_back(0);
  leaning.push_back(0);
  for (const Neighbours& neighbours : line) {
    upright.push_back(upright.back() + Clearness(*neighbours.right, 0, changes));
    leaning.push_back(leaning.back() + Clearness(*neighbours.right, kUsual, changes));
  }
  EngineVector<const Blob*> italics;
  bool was_italic = false;
  for (size_t i = 0; i < line.size(); ++i) {
    const size_t first = i - std::min(i, kAround), end = std::min(i + kAround + 1, line.size());
    const bool is_italic = static_cast<double>(leaning[end] - leaning[first]) >
                           kClearly * static_cast<double>(upright[end] - upright[first]);
    if (is_italic) italics.push_back(line[i].right);
    if (is_italic != was_italic) turns_.push_back(line[i].right->box.left);
    was_italic = is_italic;
  }
  int64_t clearest = 0;
  for (double lean = kLeast; !italics.empty() && lean <= kMost; lean += kStep) {
    int64_t clearness = 0;
    for (const Blob* blob : italics) clearness += Clearness(*blob, lean, changes);
    if (clearness <= clearest) continue;
    clearest = clearness;
    lean_ = lean;
  }
}

double LineLean::At(int32_t column) const {
  const auto passed = std::ranges::upper_bound(turns_, column) - turns_.begin();
  return passed % 2 != 0 ? lean_ : 0;
}

WordWhite::WordWhite(std::span<const Neighbours> line, double height, double& known_blank)
    : height_(height), lean_(line) {
  EngineVector<double> whites;
  whites.reserve(line.size());
  line_.reserve(line.size());
  for (const Neighbours& neighbours : line) {
    line_.push_back({neighbours, Measure(neighbours)});
    whites.push_back(line_.back().white);
    whites.insert(whites.end(), static_cast<size_t>(TouchingPairs(neighbours.left->box, height)),
                  kWhiteWhereLettersTouch);
  }
  std::sort(whites.begin(), whites.end());
  constexpr double kPartOfBlank = 0.57;  // hardly anything lies in the middle
  constexpr double kWidestUsualLetter = 0.4, kNarrowestUsualBlank = 0.5;
  constexpr double kLeastOfKnownBlank = 0.85, kMostOfKnownBlank = 1.2;
  const LineWhite found = FitLine(whites, height, known_blank);
  widest_ = found.letter + kPartOfBlank * found.blank;
  if (whites.empty()) return;
  const double in_spaced_words = WidestInSpacedWords(whites), blank = found.letter + found.blank;
  // "A B C", "12 + 9": where characters stand apart as words do elsewhere on the page.
  const bool are_words = found.letter > kLeastOfKnownBlank * known_blank &&
                         found.letter < kMostOfKnownBlank * known_blank;
  if (in_spaced_words == 0 && are_words) {
    widest_ = kLeastOfKnownBlank * known_blank;
  } else if (whites.front() > widest_) {
    widest_ = std::max(widest_, in_spaced_words);
  } else if (whites.back() > widest_ && found.letter < kWidestUsualLetter &&
             blank > kNarrowestUsualBlank) {
    known_blank = blank;
  }
}

bool WordWhite::Parts(const Neighbours& neighbours, double allowance) const {
  return White(neighbours) > widest_ + allowance;
}

double WordWhite::Blank(const Neighbours& neighbours) const {
  return (White(neighbours) - widest_) * height_;
}

double WordWhite::White(const Neighbours& neighbours) const {
  const auto [left, right] = neighbours;
  const auto known = std::ranges::lower_bound(
      line_, right->box.left, {},
      [](const Measured& measured) { return measured.neighbours.right->box.left; });
  const bool is_known =
      known != line_.end() && known->neighbours.left == left && known->neighbours.right == right;
  return is_known ? known->white : Measure(neighbours);
}

double WordWhite::Measure(const Neighbours& neighbours) const {
  const Blob &left = *neighbours.left, &right = *neighbours.right;
  const double lean = lean_.At(right.box.left);
  const double white = MeanWhiteBetween(left, right, height_, lean);
  // Italics reach under each other anyway.
  return lean == 0 ? white + WhiteOverFoot(left, right, height_) / height_ : white;
}

double WhiteBetween(const Neighbours& neighbours, double height) {
  return MeanWhiteBetween(*neighbours.left, *neighbours.right, height);
}

double WhiteBetween(const Letter& left, const Letter& right, double height) {
  return MeanWhiteBetween(left, right, height);
}

}  // namespace dorvane
