#include "pagescan/page_bend.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <ranges>
#include <span>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/grey_between_pixels.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

using Terms = PageBend::Terms;
constexpr size_t kTerms = std::tuple_size_v<Terms>;

// Where a letter stands on its line.
struct Foot {
  PicturePoint place;
  Terms terms;
  double weight = 1;  // little for g, Q and others that reach below the line
};
using Line = std::vector<Foot>;  // from left to right

// Those that a price ends with are much smaller than the figure before them, and end far above its
// foot.
bool EndsInRaisedPence(const std::vector<ShapeBox>& row) {
  constexpr size_t kPence = 2;
  if (row.size() <= kPence) return false;
  const std::span pence = std::span(row).last(kPence);
  const ShapeBox& pounds = row[row.size() - kPence - 1];
  return std::ranges::all_of(pence, [&](const ShapeBox& figure) {
    return 4 * std::abs(figure.top - pounds.top) <= pounds.height &&
           3 * (pounds.Bottom() - figure.Bottom()) > pounds.height;
  });
}

// The feet of a line lie on a curve, and all curves of a page belong to one bend. It's the one that
// leaves the least squares between them and the feet.
class BendFinder {
 public:
  explicit BendFinder(std::vector<ShapeBox> letters) {
    constexpr size_t kFewest = 3;  // letters of a price
    height_ = UsualHeight(letters);
    std::vector<std::vector<ShapeBox>> rows = RowsOfLetters(std::move(letters));
    std::erase_if(rows, [](const std::vector<ShapeBox>& row) { return row.size() < kFewest; });
    // Among few prices, one that seems to have raised pence is worn or torn.
    if (4 * std::ranges::count_if(rows, EndsInRaisedPence) >= std::ssize(rows)) {
      std::erase_if(rows, EndsInRaisedPence);
    }
    for (const std::vector<ShapeBox>& row : rows) {
      Line& line = lines_.emplace_back();
      for (const auto& [left, top, width, height] : row) {
        line.push_back({{left + width / 2.0, 1.0 * top + height}, {}});
      }
      letters_ += line.size();
    }
  }

  std::optional<PageBend> Find() {
    constexpr size_t kFewest = 60;      // letters
    constexpr size_t kEnough = 600;     // tell that a page is flat, as most are
    constexpr double kMost = 0.88;      // of them stand on the curves, but for old-style figures
    constexpr double kAsMany = 0.95;    // parts, and as on straight lines
    constexpr double kFarFewer = 0.88;  // where curves meet fewer letters, as at a steep edge
    constexpr double kBent = 0.2;       // heights of a letter
    constexpr double kClear = 3;  // pixels; letters of few pixels stand as uneven on flat paper
    if (letters_ < kFewest) return std::nullopt;
    const double least = std::max(kBent * height_, kClear);
    MeasureArea();
    if (letters_ > kEnough && SomeLines(letters_ / kEnough + 1).Curvature() < least) {
      return std::nullopt;
    }
    BendFinder straight = *this;
    Fit();
    const double on_curves = OnCurves();
    if (Curvature() < least) return std::nullopt;
    const bool fit_well = on_curves >= kMost * static_cast<double>(letters_);
    if (straight.OnStraightLines() >= (fit_well ? kAsMany : kFarFewer) * on_curves) {
      return std::nullopt;
    }
    const PageBend apart = bend_;
    JoinLines();
    Fit();
    if (OnCurves() < kAsMany * on_curves) bend_ = apart;
    if (Curvature() < least) return std::nullopt;
    return bend_;
  }

 private:
  // Every so many lines, and their bend.
  BendFinder SomeLines(size_t step) const {
    BendFinder some({});
    for (size_t i = 0; i < lines_.size(); i += step) some.lines_.push_back(lines_[i]);
    some.height_ = height_;
    some.bend_ = bend_;
    some.Fit();
    return some;
  }

  void MeasureArea() {
    bend_.first = bend_.last = lines_.front().front().place;
    for (const Line& line : lines_) {
      for (const auto& [x, y] : line | std::views::transform(&Foot::place)) {
        bend_.first = {std::min(bend_.first.x, x), std::min(bend_.first.y, y)};
        bend_.last = {std::max(bend_.last.x, x), std::max(bend_.last.y, y)};
      }
    }
    for (Line& line : lines_) {
      for (Foot& foot : line) foot.terms = bend_.TermsAt(foot.place);
    }
  }

  // Of the feet of a line.
  struct Mean {
    double y = 0;
    Terms terms = {};
  };
  static Mean MeanOf(const Line& line) {
    Mean mean;
    double weights = 0;
    for (const Foot& foot : line) {
      weights += foot.weight;
      mean.y += foot.weight * foot.place.y;
      for (size_t i = 0; i < kTerms; ++i) mean.terms[i] += foot.weight * foot.terms[i];
    }
    mean.y /= weights;
    for (double& term : mean.terms) term /= weights;
    return mean;
  }

  // Letters that are far from their curves lose weight step by step.
  void Fit() {
    constexpr double kFirst = 0.3, kLast = 0.05;  // heights of a letter
    constexpr double kStep = 0.7;
    for (double near = kFirst; near > kLast; near *= kStep) {
      FitWeighted(near * height_);
      Weigh(std::max(kLast, near * kStep) * height_);
    }
  }

  void FitWeighted(double near) {
    std::array<std::array<double, kTerms + 1>, kTerms> rows = {};
    for (size_t i = 0; i < kTerms; ++i) {
      // Where letters tell little, the page is rather flat, and has no waves.
      const double likely = 4 * height_ / static_cast<double>((1 << (i / 2)) * (1 + i % 2));
      rows[i][i] = near * near / (likely * likely);
    }
    for (const Line& line : lines_) {
      const Mean mean = MeanOf(line);
      for (const Foot& foot : line) {
        Terms terms;
        for (size_t i = 0; i < kTerms; ++i) terms[i] = foot.terms[i] - mean.terms[i];
        for (size_t i = 0; i < kTerms; ++i) {
          const double weighted = foot.weight * terms[i];
          for (size_t j = 0; j < kTerms; ++j) rows[i][j] += weighted * terms[j];
          rows[i][kTerms] += weighted * (foot.place.y - mean.y);
        }
      }
    }
    for (size_t i = 0; i < terms_; ++i) {
      for (size_t j = 0; j < terms_; ++j) {
        const double share = j == i ? 0 : rows[j][i] / rows[i][i];
        for (size_t k = i; k <= kTerms; ++k) rows[j][k] -= share * rows[i][k];
      }
    }
    for (size_t i = 0; i < terms_; ++i) bend_.shares[i] = rows[i][kTerms] / rows[i][i];
  }

  void Weigh(double near) {
    for (Line& line : lines_) {
      const Mean mean = MeanOf(line);
      const double line_y = mean.y - bend_.Below(mean.terms);
      for (Foot& foot : line) {
        const double off = (foot.place.y - bend_.Below(foot.terms) - line_y) / near;
        foot.weight = 1 / (1 + off * off);
      }
    }
  }

  // How many letters stand on lines that run straight across the page.
  double OnStraightLines() {
    terms_ = 1;
    Fit();
    JoinLines();
    Fit();
    return OnCurves();
  }

  double OnCurves() const {
    constexpr double kNear = 0.2;
    int64_t count = 0;
    for (const Line& line : lines_) {
      count += std::ranges::count_if(line, [](const Foot& foot) { return foot.weight > kNear; });
    }
    return static_cast<double>(count);
  }

  // The slopes of an article and its price tell little of the gap between them. That both are one
  // line tells more; in columns of text that don't agree, it isn't so, and fewer letters fit.
  void JoinLines() {
    constexpr double kBeside = 0.6;  // heights of a letter; lines stand further apart
    struct Part {
      double left, right, y;
      Line line;
    };
    std::vector<Part> parts;
    for (Line& line : lines_) {
      const Mean mean = MeanOf(line);
      parts.push_back({line.front().place.x, line.back().place.x, mean.y - bend_.Below(mean.terms),
                       std::move(line)});
    }
    std::ranges::sort(parts, {}, &Part::left);
    for (size_t i = parts.size(); i-- > 0;) {
      const auto next = std::find_if(parts.begin() + static_cast<ptrdiff_t>(i), parts.end(),
                                     [&](const Part& part) {
                                       return part.left > parts[i].right && !part.line.empty() &&
                                              std::abs(part.y - parts[i].y) < kBeside * height_;
                                     });
      if (next == parts.end()) continue;
      std::ranges::copy(next->line, std::back_inserter(parts[i].line));
      next->line.clear();
    }
    lines_.clear();
    for (Part& part : parts) {
      if (part.line.empty()) continue;
      for (Foot& foot : part.line) foot.weight = 1;
      lines_.push_back(std::move(part.line));
    }
  }

  // How far the page is from one that only slopes.
  double Curvature() const {
    PageBend bend = bend_;
    bend.shares[0] = 0;
    double most = 0, least = 0;
    for (const Line& line : lines_) {
      for (const Foot& foot : line) {
        const double below = bend.Below(foot.terms);
        most = std::max(most, below);
        least = std::min(least, below);
      }
    }
    return most - least;
  }

  std::vector<Line> lines_;
  size_t letters_ = 0;
  double height_ = 0;  // of most letters
  PageBend bend_;
  size_t terms_ = kTerms;  // that may tell it; the first one is the slope
};

}  // namespace

Terms PageBend::TermsAt(PicturePoint on_bent) const {
  const auto within = [](double value, double from, double to) {
    return std::clamp(2 * (value - from) / std::max(to - from, 1.0) - 1, -1.0, 1.0);
  };
  const double across = within(on_bent.x, first.x, last.x);
  const double down = within(on_bent.y, first.y, last.y);
  Terms terms;
  double power = 1;
  for (size_t i = 0; i < terms.size(); i += 2) {
    power *= across;
    terms[i] = power;
    terms[i + 1] = power * down;
  }
  return terms;
}

double PageBend::Below(const Terms& terms) const {
  return std::inner_product(terms.begin(), terms.end(), shares.begin(), 0.0);
}

PicturePoint PageBend::ToFlat(PicturePoint on_bent) const {
  return {on_bent.x, on_bent.y - Below(TermsAt(on_bent))};
}

PicturePoint PageBend::ToBent(PicturePoint on_flat) const {
  constexpr int32_t kTimes = 3;  // from one line to the next, the bend hardly changes
  PicturePoint on_bent = on_flat;
  for (int32_t i = 0; i < kTimes; ++i) on_bent.y = on_flat.y + Below(TermsAt(on_bent));
  return on_bent;
}

std::optional<PageBend> FindBend(const std::vector<ShapeBox>& shapes) {
  std::vector<ShapeBox> letters = LetterBoxes(OutsidePictures(shapes));
  if (letters.size() > kMostLetters) return std::nullopt;
  return BendFinder(std::move(letters)).Find();
}

PixPointer Flattened(Pix* picture, const PageBend& bend) {
  if (pixGetDepth(picture) == 1) {
    const PixPointer grey = Checked(pixConvert1To8(nullptr, picture, kPaper, 0));
    return DarkerThan(Flattened(grey.get(), bend).get(), kPaper / 2);
  }
  constexpr int32_t kStretch = GreyBetweenPixels::kAtOnce;  // as good as straight
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  PixPointer flat = Checked(pixCreateTemplate(picture));
  const GreyBetweenPixels bent(picture);
  const PixRows to(flat.get());
  for (int32_t y = 0; y < height; ++y) {
    PicturePoint first = bend.ToBent({0, 1.0 * y});
    for (int32_t left = 0; left < width; left += kStretch) {
      const PicturePoint end = bend.ToBent({1.0 * left + kStretch, 1.0 * y});
      const auto greys = bent.From(first, {1, (end.y - first.y) / kStretch});
      std::copy_n(greys.begin(), std::min(kStretch, width - left), to.Plain(y) + left);
      first = end;
    }
  }
  TurnFromPlain(flat.get());
  return flat;
}

}  // namespace dorvane
