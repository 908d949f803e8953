#include "engine/words/measure/text_extent.h"

#include <cstdint>

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

// How a side of several characters is taken together.
struct ExtentRule {
  uint32_t mask;
  int neutral;  // says nothing about the side
  int soft;     // gives way to any other
  int winner;   // wins every conflict
};

int CommonExtent(std::string_view text, const ExtentRule& rule) {
  int common = rule.neutral;
  for (const char character : text) {
    const int extent = static_cast<int>(CharExtentGet(static_cast<uint8_t>(character), rule.mask));
    if (extent == common) continue;
    if (common == rule.neutral || (common == rule.soft && extent != rule.neutral)) {
      common = extent;
    } else if (common != rule.soft && extent == rule.winner) {
      return rule.winner;
    }
  }
  return common;
}

}  // namespace

int StringAttrClassHigh(std::string_view text) {
  return CommonExtent(text,
                      {kBottomMask, kBottomAboveBaseline, kBottomAtBaseline, kBottomAtDescender});
}

int StringAttrClassLow(std::string_view text) {
  constexpr uint32_t kMask =
      kTopAtCapitalLine | kTopAtXLine | kTopNotAboveXLine | kTopBelowBaseline;
  return CommonExtent(text, {kMask, kTopNotAboveXLine, kTopAtXLine, kTopAtCapitalLine});
}

}  // namespace dorvane
