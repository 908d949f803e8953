// What a host asks for: in which format it wants the text of a page, and of which zones.
#ifndef DORVANE_ENGINE_OUTPUT_PAGE_TEXT_REQUEST_H_
#define DORVANE_ENGINE_OUTPUT_PAGE_TEXT_REQUEST_H_

#include <cstdint>
#include <span>

namespace dorvane {

// Any other number is refused.
enum class OutputFormat : int32_t {
  kPlainText0 = 0,
  kVeld = 1,
  kVeldColumns = 3,
  kVeldLayout = 4,
  kPostScript = 13,
  kPlainText = 102,
  kPdf = 104,
  kPlainText105 = 105,
  kPlainText106 = 106,
  kHtml = 107,
  kHtml108 = 108,
  kHtml109 = 109,
  kHtml110 = 110,
};

inline constexpr int32_t kTextSelected = 1, kExtraSelected = 2;
struct OutputZone {
  int32_t zone;
  int32_t selected;
};

struct PageTextRequest {
  OutputFormat format = OutputFormat::kVeld;
  int page = 0;
  std::span<const OutputZone> zones = {};  // empty: all
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PAGE_TEXT_REQUEST_H_
