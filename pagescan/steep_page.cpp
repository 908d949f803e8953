#include "pagescan/steep_page.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <numbers>
#include <optional>
#include <random>
#include <utility>

#include "engine/runtime/median.h"
#include "ipcore/ip_wide_loops.h"
#include "pagescan/even_light.h"

namespace dorvane {
namespace {

struct Middle {
  float x, y;  // in bins
};

struct Letters {
  std::vector<Middle> all;   // from left to right
  std::vector<Middle> some;  // enough to tell how lines run
  float reach = 0;           // no middle is further from the first corner
};

int32_t Length(const ShapeBox& shape) {
  return std::max(shape.width, shape.height);
}
int32_t Thickness(const ShapeBox& shape) {
  return std::min(shape.width, shape.height);
}

// What is smaller than a letter can be is dust, and what is far longer than thick a rule, or a row
// that is struck through.
bool MayBePrint(const ShapeBox& shape) {
  constexpr int32_t kLeastLength = 6, kLongest = 10;
  return Length(shape) >= kLeastLength && Length(shape) <= kLongest * Thickness(shape);
}

int32_t QuarterOf(std::vector<int32_t>& values, ptrdiff_t quarters) {
  const auto place = values.begin() + std::ssize(values) * quarters / 4;
  std::ranges::nth_element(values, place);
  return *place;
}

// Words whose letters touch are as thick as most shapes, and long. They fall into pieces as large
// as letters. Letters of double height and the bars of a code are as long for their width, but have
// nearly one length.
std::vector<ShapeBox> LettersApart(std::vector<ShapeBox> shapes) {
  constexpr int32_t kWord = 3;  // times as long as thick
  std::vector<int32_t> thicknesses, lengths;
  for (const ShapeBox& shape : shapes) {
    if (MayBePrint(shape)) thicknesses.push_back(Thickness(shape));
  }
  if (thicknesses.empty()) return shapes;
  const int32_t usual = QuarterOf(thicknesses, 3);  // many may be an i or an l
  const auto may_be_word = [usual](const ShapeBox& shape) {
    const int32_t thickness = Thickness(shape);
    return MayBePrint(shape) && 2 * thickness >= usual && Length(shape) >= kWord * thickness;
  };
  for (const ShapeBox& shape : shapes) {
    if (may_be_word(shape)) lengths.push_back(Length(shape));
  }
  if (lengths.empty() || 4 * QuarterOf(lengths, 3) <= 5 * QuarterOf(lengths, 1)) return shapes;
  for (size_t i = 0, end = shapes.size(); i < end; ++i) {
    ShapeBox piece = shapes[i];
    if (!may_be_word(piece)) continue;
    const int32_t thickness = Thickness(piece), length = Length(piece);
    const bool is_upright = piece.height > piece.width;
    (is_upright ? piece.height : piece.width) = thickness;
    shapes[i] = piece;
    for (int32_t end_of_piece = 2 * thickness; end_of_piece <= length; end_of_piece += thickness) {
      (is_upright ? piece.top : piece.left) += thickness;
      shapes.push_back(piece);
    }
  }
  return shapes;
}

// A menu may have more dots in its leaders than letters, but these are more than twice as long.
int32_t LengthOfLetters(std::vector<int32_t> lengths) {
  const int32_t usual = Median(lengths);
  std::vector<int32_t> longer;
  std::ranges::copy_if(lengths, std::back_inserter(longer),
                       [usual](int32_t length) { return length > 2 * usual; });
  return 4 * longer.size() >= lengths.size() ? Median(longer) : usual;
}

// Shapes about as large as most are; some are enough for a large page.
Letters LettersAmong(const std::vector<ShapeBox>& page_shapes) {
  constexpr size_t kFewest = 40;
  constexpr ptrdiff_t kEnough = 1500;
  const std::vector<ShapeBox> shapes = LettersApart(page_shapes);
  std::vector<int32_t> sides;
  for (const ShapeBox& shape : shapes) {
    if (MayBePrint(shape)) sides.push_back(Length(shape));
  }
  if (sides.size() < kFewest) return {};
  const int32_t usual = LengthOfLetters(std::move(sides));
  const float scale = 2.0f / static_cast<float>(usual);  // half of a bin
  Letters letters;
  for (const ShapeBox& shape : shapes) {
    if (2 * Length(shape) < usual || Length(shape) > 3 * usual) continue;
    letters.all.push_back(
        {scale * (static_cast<float>(shape.left) + 0.5f * static_cast<float>(shape.width)),
         scale * (static_cast<float>(shape.top) + 0.5f * static_cast<float>(shape.height))});
    letters.reach = std::max(letters.reach, letters.all.back().x + letters.all.back().y);
  }
  // Every so many letters of an even page would make slanted rows of their own.
  std::ranges::sample(letters.all, std::back_inserter(letters.some), kEnough, std::minstd_rand());
  std::ranges::sort(letters.all, {}, &Middle::x);
  return letters;
}

// The line of each letter.
IP_WIDE_LOOPS
void FindLines(const Middle* letters, size_t count, Middle shares, float middle, int32_t* lines) {
  for (size_t i = 0; i < count; ++i) {
    lines[i] = static_cast<int32_t>(middle + shares.x * letters[i].x + shares.y * letters[i].y);
  }
}

// Leaves zeros for the next counts.
IP_WIDE_LOOPS
int32_t TakeSquares(int32_t* counts, size_t size) {
  int32_t sum = 0;
  for (size_t i = 0; i < size; ++i) {
    sum += counts[i] * counts[i];
    counts[i] = 0;
  }
  return sum;
}

// How much the letters crowd on lines of a slope.
class Crowding {
 public:
  explicit Crowding(const Letters& letters)
      : letters_(letters),
        lines_(letters.some.size()),
        counts_(2 * static_cast<size_t>(letters.reach) + 4) {}

  // The lines may also run across the slope: then the page lies on its side.
  int64_t At(double angle) {
    const auto sine = static_cast<float>(std::sin(angle));
    const auto cosine = static_cast<float>(std::cos(angle));
    return std::max(Crowd(sine, cosine), Crowd(cosine, -sine));
  }

 private:
  int64_t Crowd(float x_share, float y_share) {
    FindLines(letters_.some.data(), lines_.size(), {x_share, y_share}, letters_.reach + 1,
              lines_.data());
    for (const int32_t line : lines_) ++counts_[static_cast<size_t>(line)];
    return TakeSquares(counts_.data(), counts_.size());  // fits, as some letters are few
  }

  const Letters& letters_;
  std::vector<int32_t> lines_;   // the one that each letter is on
  std::vector<int32_t> counts_;  // of letters on each line
};

// Where letters stand along the lines that they are part of.
using Places = std::vector<float>;

// How much of a line nearly all of them take.
float Reach(Places& places) {
  if (places.empty()) return 0;
  const ptrdiff_t few = std::ssize(places) / 20;
  std::ranges::nth_element(places, places.begin() + few);
  const float first = places[static_cast<size_t>(few)];
  std::ranges::nth_element(places, places.end() - 1 - few);
  return *(places.end() - 1 - few) - first;
}

// Whether the lines run along the slope, or across it. Letters of typewriters and tills crowd as
// much in columns as in lines, but stand closer in lines. What is closer still is a piece of the
// same letter. What is farther away than in a word tells nothing, as rows of a table may be closer
// than its columns; where most letters stand alone, only reading shows how they lie. The dots of a
// printed picture have their nearest neighbours either way. The strips to tear off below a notice
// may have more letters than that, but their lines take little of the page.
std::optional<bool> AreAlong(const Letters& letters, double slope, double times_more = 1.5) {
  constexpr float kLittle = 0.3f;
  constexpr size_t kFewest = 30;
  constexpr float kApart = 1.5f, kNear = 3;  // bins, half a usual letter each
  constexpr size_t kEnough = 5;              // one letter in so many isn't alone
  const auto sine = static_cast<float>(std::sin(slope));
  const auto cosine = static_cast<float>(std::cos(slope));
  Places beside, above, across_page, down_page;
  for (const Middle& letter : letters.some) {
    float nearest = kNear * kNear;
    bool is_beside = false;
    const auto is_near = [&](const Middle& other) {
      const float x = other.x - letter.x, y = other.y - letter.y;
      const float distance = x * x + y * y;
      if (distance > kApart * kApart && distance < nearest) {
        nearest = distance;
        is_beside = std::abs(cosine * x - sine * y) > std::abs(sine * x + cosine * y);
      }
      return x * x < nearest;
    };
    const auto place = std::ranges::lower_bound(letters.all, letter.x, {}, &Middle::x);
    std::find_if_not(place, letters.all.end(), is_near);
    std::find_if_not(std::reverse_iterator(place), letters.all.rend(), is_near);
    across_page.push_back(cosine * letter.x - sine * letter.y);
    down_page.push_back(sine * letter.x + cosine * letter.y);
    if (nearest == kNear * kNear) continue;
    if (is_beside) {
      beside.push_back(across_page.back());
    } else {
      above.push_back(down_page.back());
    }
  }
  if (kEnough * (beside.size() + above.size()) < letters.some.size()) return std::nullopt;
  const bool are_rows_short = Reach(beside) < kLittle * Reach(across_page);
  const bool are_columns_short = Reach(above) < kLittle * Reach(down_page);
  if (are_rows_short != are_columns_short) {
    const Places& others = are_rows_short ? above : beside;
    if (others.size() >= kFewest) return are_columns_short;
  }
  const auto along = static_cast<double>(beside.size()), across = static_cast<double>(above.size());
  if (std::max(along, across) <= times_more * std::min(along, across)) return std::nullopt;
  return along > across;
}

}  // namespace

std::optional<LineDirection> DirectionOfLines(const std::vector<ShapeBox>& shapes) {
  constexpr double kStep = kDegree / 2;
  constexpr ptrdiff_t kLevel = 90, kQuarterTurn = 180;  // steps
  constexpr double kClearlyMore = 1.25;                 // times
  constexpr ptrdiff_t kBeside = 5;  // lines of nearly the same slope are as crowded
  const Letters letters = LettersAmong(shapes);
  if (letters.some.empty()) return std::nullopt;
  Crowding crowding(letters);
  std::array<int64_t, kQuarterTurn> crowds;
  for (size_t i = 0; i < crowds.size(); ++i) {
    crowds[i] = crowding.At((static_cast<double>(i) - kLevel) * kStep);
  }
  const auto most = std::ranges::max_element(crowds);
  const double slope = static_cast<double>(most - crowds.begin() - kLevel) * kStep;
  const auto at_level = static_cast<double>(crowds[kLevel]);
  std::ranges::rotate(crowds, most);
  const int64_t other = *std::max_element(crowds.begin() + kBeside + 1, crowds.end() - kBeside);
  const bool stands_out =
      static_cast<double>(crowds.front()) > kClearlyMore * static_cast<double>(other);
  if (!stands_out) {
    // The few lines of a slip that was photographed fan out and crowd on no slope, but the letters
    // of each stand side by side. A few short lines crowd on a level nearly as much as on any other
    // slope.
    constexpr double kSteepest = 8 * kDegree, kFarMore = 10, kNearlyAsMuch = 0.85;
    const std::optional<bool> are_along = AreAlong(letters, slope, kFarMore);
    if (!are_along || std::abs(slope) > kSteepest) return std::nullopt;
    const bool may_be_level = at_level > kNearlyAsMuch * static_cast<double>(crowds.front());
    return LineDirection{may_be_level ? 0 : slope, *are_along};
  }
  const std::optional<bool> are_along = AreAlong(letters, slope);
  if (!are_along) return std::nullopt;
  // Short lines crowd as much on slopes beside their own, to both sides of it.
  double weights = 0, beside = 0;
  for (ptrdiff_t step = -kBeside; step <= kBeside; ++step) {
    const int64_t crowd = crowds[static_cast<size_t>((step + kQuarterTurn) % kQuarterTurn)];
    const auto weight = static_cast<double>(std::max<int64_t>(crowd - other, 0));
    weights += weight;
    beside += weight * static_cast<double>(step);
  }
  return LineDirection{slope + beside / weights * kStep, *are_along};
}

bool StandInNoLines(const std::vector<ShapeBox>& shapes) {
  constexpr size_t kMany = 3000;
  const Letters letters = LettersAmong(shapes);
  return letters.all.size() >= kMany && !AreAlong(letters, 0);
}

SheetSize SheetWithin(Pix* picture, double slope) {
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  const double sine = std::abs(std::sin(slope)), cosine = std::cos(slope);
  const auto largest = [&](double sheet_width, double sheet_height) {
    const double scale = std::min(width / (sheet_width * cosine + sheet_height * sine),
                                  height / (sheet_height * cosine + sheet_width * sine));
    return SheetSize{static_cast<int32_t>(scale * sheet_width),
                     static_cast<int32_t>(scale * sheet_height)};
  };
  const SheetSize upright = largest(1, std::numbers::sqrt2);
  const SheetSize lying = largest(std::numbers::sqrt2, 1);
  return upright.height > lying.width ? upright : lying;
}

MovedPicture Turned(Pix* picture, double angle) {
  const bool is_ink = pixGetDepth(picture) == 1;
  const PixPointer grey =
      Checked(is_ink ? pixConvert1To8(nullptr, picture, kPaper, 0) : pixClone(picture));
  const double sine = std::abs(std::sin(angle)), cosine = std::cos(angle);
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  const auto margin = [](double turned, int32_t side) {
    return std::max(0, static_cast<int32_t>(std::ceil((turned - side) / 2)));
  };
  const int32_t aside = margin(width * cosine + height * sine, width);
  const int32_t above = margin(height * cosine + width * sine, height);
  const PixPointer roomy =
      Checked(pixAddBorderGeneral(grey.get(), aside, aside, above, above, kPaper));
  PixPointer turned = Checked(pixRotateAMGray(roomy.get(), static_cast<float>(angle), kPaper));
  if (is_ink) turned = DarkerThan(turned.get(), kPaper / 2);
  const PicturePoint size = {1.0 * pixGetWidth(turned.get()), 1.0 * pixGetHeight(turned.get())};
  const PictureMap to_former = PictureMap::OfTurn(-angle, size, {1.0 * width, 1.0 * height});
  return {std::move(turned), to_former};
}

}  // namespace dorvane
