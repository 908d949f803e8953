#include "pagescan/page_resolution.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace dorvane {
namespace {

bool IsOfScanner(int32_t resolution) {
  return resolution >= 150       // below stand screens and guesses
         && resolution <= 2400;  // above stand mistakes
}

int32_t NearestUsual(double resolution) {
  constexpr std::array kUsual = {75, 100, 150, 200, 300, 400, 600, 1200};
  return *std::min_element(kUsual.begin(), kUsual.end(), [=](double a, double b) {
    return std::abs(std::log(a / resolution)) < std::abs(std::log(b / resolution));
  });
}

bool FarApart(double a, double b) {
  return std::max(a, b) > 1.5 * std::min(a, b);
}

bool IsNearlySquare(Resolution resolution) {
  const auto [lower, higher] = std::minmax(resolution.x, resolution.y);
  return 2 * (higher - lower) < lower;
}

}  // namespace

Resolution StatedResolution(int32_t x, int32_t y) {
  constexpr double kOfFax = 2.5;  // at most, with room for what programs round
  const bool has_both = x > 1 && y > 1;
  return has_both && std::max(x, y) > kOfFax * std::min(x, y) ? Resolution{} : Resolution{x, y};
}

Resolution PlausibleResolution(Resolution stated, const PrintSizes& print, int32_t sheet,
                               bool is_grey) {
  constexpr double kSmallestPrint = 0.055;  // inches
  // A few large letters alone, as those of a line that was cut out of a page, pass for a drawing.
  const double largest_print = print.text == 0 ? 0.2 : 0.5;
  constexpr double kHugePrint = 0.75;   // its M is an inch wide, and the engine overlooks it
  constexpr double kBookPrint = 0.067;  // what a quarter of ordinary text falls short of
  constexpr int32_t kScreen = 100, kRoomy = 200;
  const double text = print.text / kBookPrint;  // the resolution at which it is as large
  if (stated.x <= 1) stated.x = stated.y;
  if (stated.y <= 1) stated.y = stated.x;
  const int32_t higher = std::max(stated.x, stated.y);
  if (IsOfScanner(higher) && (text == 0 || stated.y < text || !FarApart(stated.y, text))) {
    const int32_t of_poster = NearestUsual(print.largest / kHugePrint);
    const bool is_poster =
        stated.x == stated.y && of_poster > higher && (text == 0 || text > of_poster);
    return is_poster ? Resolution{of_poster, of_poster} : stated;
  }
  int32_t estimate = sheet;
  if (text > 0 && FarApart(text, estimate)) estimate = NearestUsual(text);
  // It's a guess, and letters that get too much room are read better than those that get too
  // little.
  if (is_grey && estimate > sheet) estimate = std::min(estimate, std::max(sheet, kRoomy));
  if (is_grey && sheet <= kScreen) estimate = std::min(estimate, kScreen);
  if (estimate * largest_print < print.largest) {
    estimate = NearestUsual(print.largest / largest_print);
  }
  if (print.smallest > 0 && estimate * kSmallestPrint > print.smallest) {
    estimate = NearestUsual(print.smallest / kSmallestPrint);
  }
  if (higher > 1 && !FarApart(higher, text > 0 ? text : estimate)) return stated;
  return {estimate, estimate};
}

bool IsOfFax(Resolution resolution) {
  const auto [lower, higher] = std::minmax(resolution.x, resolution.y);
  return !IsNearlySquare(resolution) &&
         ((lower < 150 && higher >= 150 && higher < 250) ||
          (lower >= 150 && lower < 250 && higher >= 350 && higher < 475));
}

Resolution EvenedResolution(Resolution resolution) {
  if (IsNearlySquare(resolution) || IsOfFax(resolution)) return resolution;
  const auto [lower, higher] = std::minmax(resolution.x, resolution.y);
  // More pixels than 600 an inch only cost time, but none are taken from both ways.
  const int32_t even = std::max(lower, std::min(higher, 600));
  return {even, even};
}

Resolution RoomyResolution(Resolution resolution, int32_t width, int32_t height) {
  constexpr double kSmall = 210, kRoomy = 300, kMostPixels = 5e7;
  const int32_t lower = std::min(resolution.x, resolution.y);
  if (lower >= kSmall) return resolution;
  const double scale = std::min({kRoomy / lower, std::sqrt(kMostPixels / width / height),
                                 1.0 * kLongestPageSide / std::max(width, height)});
  if (scale <= 1) return resolution;
  const auto scaled = [=](int32_t value) { return static_cast<int32_t>(value * scale + 1e-6); };
  return {scaled(resolution.x), scaled(resolution.y)};
}

int32_t PaperResolution(Resolution stated, Resolution of_print, int32_t width, int32_t height) {
  constexpr double kWidestSheet = 1.25, kNarrowestSheet = 1.45;  // times as high as wide
  const double shape = 1.0 * std::max(width, height) / std::min(width, height);
  const bool is_sheet = shape > kWidestSheet && shape < kNarrowestSheet;
  const int32_t sheet = SheetResolution(width, height);
  const int32_t higher = std::max(stated.x, stated.y), print = std::max(of_print.x, of_print.y);
  const bool is_made_smaller = is_sheet && higher >= 2 * sheet && !FarApart(print, sheet);
  if (IsOfScanner(higher) && !is_made_smaller) return higher;
  return is_sheet ? std::max(print, sheet) : print;
}

int32_t SheetResolution(int32_t width, int32_t height) {
  constexpr double kSheetArea = 8.4 * 11.35;  // square inches, between A4 and Letter
  return NearestUsual(std::sqrt(1.0 * width * height / kSheetArea));
}

}  // namespace dorvane
