#include "pagescan/folds.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "engine/runtime/median.h"
#include "pagescan/ways.h"

namespace dorvane {
namespace {

// How many pixels it takes from the middle of a fold to even paper, at most. The shadow is a few
// millimetres wide, however many pixels show the sheet.
int32_t ReachOn(const Ways& ways) {
  constexpr int32_t kLeast = 24, kOfSheet = 48;
  return std::max(kLeast, std::max(ways.along(), ways.across()) / kOfSheet);
}

// Where the margin has a soft shadow.
struct Shadow {
  int32_t way;  // its middle
  float light;  // how much of it is left there
};

// How dark the shadow of a fold is: printed lines are darker, and most are sharper. One that gets
// dark bit by bit is none, however dark.
constexpr float kDarkest = 0.55f, kDarkestOfSoft = 0.25f, kPalest = 0.94f;

std::vector<Shadow> ShadowsInMargin(const Ways& ways, int32_t first) {
  constexpr int32_t kPixels = 12;  // along the margin's lines
  constexpr int32_t kSoft = 4;     // pixels that are half as dark as its middle, or darker
  constexpr float kBit = 0.25f;    // of its depth, from one pixel to the next
  const int32_t reach = ReachOn(ways);
  std::vector<float> greys;
  for (int32_t way = 0; way < ways.across(); ++way) {
    int32_t sum = 0;
    for (int32_t at = first; at < first + kPixels; ++at) sum += ways.Grey(at, way);
    greys.push_back(static_cast<float>(sum) / kPixels);
  }
  std::vector<Shadow> shadows;
  for (int32_t way = reach; way < ways.across() - reach; ++way) {
    const auto middle = greys.begin() + way;
    if (std::min_element(middle - reach / 2, middle + reach / 2 + 1) != middle) continue;
    const float paper = std::min(*std::max_element(middle - reach, middle),
                                 *std::max_element(middle, middle + reach + 1));
    const float light = *middle / std::max(paper, 1.0f);
    if (light < kDarkestOfSoft || light > kPalest) continue;
    const float half = (paper + *middle) / 2, bit = kBit * (paper - *middle);
    const auto is_dark = [half](float grey) { return grey < half; };
    if (std::count_if(middle - reach, middle + reach + 1, is_dark) < kSoft) continue;
    const auto is_edge = [bit](float a, float b) { return std::abs(a - b) > bit; };
    const auto end = middle + reach + 1;
    if (light < kDarkest && std::adjacent_find(middle - reach, end, is_edge) != end) continue;
    shadows.push_back({way, light});
  }
  return shadows;
}

// A fold from one margin to the other, and how much light each part of it has left. Letters hide
// less than half of most lines of pixels, so the middle grey of each is that of the paper.
class Fold {
 public:
  Fold(const Ways& ways, const Shadow& first, const Shadow& last)
      : ways_(ways), first_(first), last_(last), reach_(ReachOn(ways)) {
    const int32_t length = ways.along() / kParts;
    std::vector<int32_t> greys;
    for (int32_t part = 0; part < kParts; ++part) {
      Lights& lights = parts_[static_cast<size_t>(part)];
      for (int32_t beside = -reach_; beside <= reach_; ++beside) {
        greys.clear();
        for (int32_t at = part * length; at < (part + 1) * length; at += 2) {
          greys.push_back(ways.Grey(at, WayAt(at) + beside));
        }
        lights.push_back(static_cast<float>(Median(greys)));
      }
      const float before = std::max(lights.front(), 1.0f), behind = std::max(lights.back(), 1.0f);
      for (int32_t beside = -reach_; beside <= reach_; ++beside) {
        const float share = static_cast<float>(beside + reach_) / static_cast<float>(2 * reach_);
        lights[Index(beside)] /= before + share * (behind - before);
      }
    }
    TakeOutLetters();
  }

  // Whether it shows all the way.
  bool IsWhole() const {
    const float dark = 1 - (first_.light + last_.light) / 2;
    const auto shows = [this, dark](const Lights& lights) {
      const float here = 1 - lights[Index(0)];
      return 2 * here > dark && here < 2 * dark;
    };
    return 4 * std::ranges::count_if(parts_, shows) >= 3 * kParts;
  }

  // Gives paper and letters the light that they lack.
  void Lighten() const {
    for (int32_t at = 0; at < ways_.along(); ++at) {
      const float part =
          std::clamp(static_cast<float>(at * kParts) / static_cast<float>(ways_.along()) - 0.5f,
                     0.0f, kParts - 1.001f);
      const auto before = static_cast<size_t>(part);
      const float share = part - static_cast<float>(before);
      const int32_t way = WayAt(at);
      for (int32_t beside = -reach_; beside <= reach_; ++beside) {
        const size_t i = Index(beside);
        const float light =
            std::clamp(parts_[before][i] + share * (parts_[before + 1][i] - parts_[before][i]),
                       kDarkestOfSoft / 2, 1.0f);
        const float grey = static_cast<float>(ways_.Grey(at, way + beside)) / light;
        ways_.Set(at, way + beside, std::min(static_cast<int32_t>(std::lround(grey)), 255));
      }
    }
  }

 private:
  static constexpr int32_t kParts = 12;
  using Lights = std::vector<float>;  // across the fold

  // Where words are dense, even the middle grey is that of letters. The fold isn't as dark
  // elsewhere.
  void TakeOutLetters() {
    constexpr float kUneven = 0.04f;
    for (size_t i = 0; i < parts_.front().size(); ++i) {
      std::array<float, kParts> lights;
      std::ranges::transform(parts_, lights.begin(), [i](const Lights& part) { return part[i]; });
      const float least = Median(lights) - kUneven;
      for (Lights& part : parts_) part[i] = std::max(part[i], least);
    }
  }

  size_t Index(int32_t beside) const { return static_cast<size_t>(beside + reach_); }
  int32_t WayAt(int32_t at) const {
    return first_.way + (last_.way - first_.way) * at / ways_.along();
  }

  const Ways& ways_;
  Shadow first_, last_;
  int32_t reach_;
  std::array<Lights, kParts> parts_;
};

}  // namespace

void LightenFolds(Pix* grey) {
  constexpr int32_t kMargin = 4, kPixels = 12;  // pixels
  constexpr int32_t kSteepest = 40;             // pixels along it for one across
  for (const bool are_rows : {true, false}) {
    const Ways ways(grey, are_rows);
    if (std::min(ways.along(), ways.across()) < 8 * ReachOn(ways)) continue;
    const std::vector<Shadow> first = ShadowsInMargin(ways, kMargin);
    if (first.empty()) continue;
    const std::vector<Shadow> last = ShadowsInMargin(ways, ways.along() - kMargin - kPixels);
    for (const Shadow& shadow : first) {
      for (const Shadow& end : last) {
        if (kSteepest * std::abs(end.way - shadow.way) > ways.along()) continue;
        const Fold fold(ways, shadow, end);
        if (!fold.IsWhole()) continue;
        fold.Lighten();
        break;
      }
    }
  }
}

}  // namespace dorvane
