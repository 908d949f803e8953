// What the pixels along a line of a page show, and whether they are dots or dashes rather than
// letters.
#ifndef DORVANE_PAGESCAN_RULE_MARKS_H_
#define DORVANE_PAGESCAN_RULE_MARKS_H_

#include <cstdint>
#include <optional>
#include <vector>

namespace dorvane {

enum class RuleMark : uint8_t { kInk, kGap, kLetter };  // at the last, letters touch the line

struct DashRow {
  float first, last;  // where its first and last dash begin
  float period;       // from one to the next
};

// Dots and dashes come at even distances, if not quite the same ones in each cell, and where two
// cells meet, two dashes may join. Letters of a line, which may look like dashes where it's cut
// through, are less even: a few of them are longer or shorter than the next few. Decimal points
// are as even on a page that lies on its side, but they stand as far apart as its lines.
std::optional<DashRow> Dashes(const std::vector<RuleMark>& marks);

// Dots so close that the scan joins some of them. No row of letters has gaps as narrow
// throughout.
bool AreFineDots(const std::vector<RuleMark>& marks);

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_RULE_MARKS_H_
