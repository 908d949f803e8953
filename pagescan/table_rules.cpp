#include "pagescan/table_rules.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

#include "pagescan/grey_rule.h"
#include "pagescan/rule_course.h"
#include "pagescan/scan_watch.h"
#include "pagescan/ways.h"

namespace dorvane {
namespace {

constexpr int32_t kFew = 3;  // of the rules of a table

// Tables have several that end alike, however dark. Fewer may be a frame, whose dark ones stay.
bool IsOfTable(const GreyRule& rule, const std::vector<GreyRule>& rules) {
  std::vector<const GreyRule*> alike;
  for (const GreyRule& other : rules) {
    if (rule.EndsLike(other)) alike.push_back(&other);
  }
  return std::ssize(alike) >= kFew || std::ranges::any_of(alike, &GreyRule::IsPale);
}

struct FoundLines {
  std::vector<GreyRule> rules;
  std::vector<GreyRule> doubtful;  // may be blanks to fill in
  std::vector<GreyRule> black;     // stay, unless others of their table go
  std::vector<GreyRule> parts;     // rules that go on as something else
  std::vector<GreyRule> sides;     // too short to be told, unless rows end there
};

FoundLines FindLines(const Ways& ways, bool are_rows, bool may_be_sides) {
  std::vector<Strip> strips = StripsOf(ways);
  const size_t shortest_part = may_be_sides ? 2 : kFewestOfRule;
  FoundLines found;
  for (Strip& strip : strips) {
    CheckScanWatch();
    for (Dip& dip : strip.dips) {
      if (dip.is_taken) continue;
      Course course = Follow(strips, dip);
      const bool may_be_side = may_be_sides && course.size() > 1;
      if ((course.size() < kFewestOfRule && !may_be_side) || !HasPaperBeside(course)) continue;
      GreyRule rule(ways, std::move(course));
      const GreyRule::Kind kind = rule.KindOfLine();
      if (kind != GreyRule::Kind::kLine && !are_rows) {
        for (Course& stretch : rule.Stretches(shortest_part)) {
          GreyRule part(ways, std::move(stretch));
          const bool is_rule = part.KindOfLine() == GreyRule::Kind::kLine;
          (is_rule ? found.parts : found.sides).push_back(std::move(part));
        }
      }
      if (kind == GreyRule::Kind::kNone) continue;
      if (kind == GreyRule::Kind::kBlack) {
        found.black.push_back(std::move(rule));
        continue;
      }
      const bool is_in_doubt = are_rows && (rule.IsBehindWord() || rule.IsSideOfLowBox());
      (is_in_doubt ? found.doubtful : found.rules).push_back(std::move(rule));
    }
  }
  return found;
}

// Whether this is one of the two lines of a double rule.
bool IsOfDouble(const GreyRule& rule, const std::vector<GreyRule>& rules) {
  return std::ranges::any_of(rules, [&rule](const GreyRule& other) {
    return &other != &rule && rule.EndsLike(other) && !rule.IsOpposite(other);
  });
}

// Adds those that others prove to be rules.
void SettleRules(FoundLines& found) {
  auto& [rules, doubtful, black, parts, sides] = found;
  // The line that joins the rings of a drawing has no other side.
  for (const GreyRule& part : parts) {
    const auto is_opposite = [&part](const GreyRule& rule) { return rule.IsOpposite(part); };
    if (std::ranges::any_of(rules, is_opposite) || std::ranges::any_of(parts, is_opposite)) {
      rules.push_back(part);
    }
  }
  // Letters may stand on a rule as they do before blanks, but not on all rules of a
  // table. Its first and its last one are like the sides of a box.
  for (GreyRule& doubt : std::exchange(doubtful, {})) {
    const auto is_alike = [&doubt](const GreyRule& rule) { return rule.EndsLike(doubt); };
    const bool is_rule = std::ranges::count_if(rules, is_alike) >= kFew;
    (is_rule ? rules : doubtful).push_back(std::move(doubt));
  }
  // The rules of one table are as dark as each other, but a thin one that lies between two rows of
  // pixels becomes paler than the next. If only some went, the others would tear its rows apart.
  std::vector<GreyRule> of_tables;
  for (const GreyRule& rule : black) {
    const auto is_alike = [&rule](const GreyRule& other) { return rule.EndsLike(other); };
    if (std::ranges::count_if(rules, is_alike) >= kFew && !IsOfDouble(rule, rules) &&
        !IsOfDouble(rule, black)) {
      of_tables.push_back(rule);
    }
  }
  std::ranges::move(of_tables, std::back_inserter(rules));
}

}  // namespace

void RemoveTableRules(Pix* grey) {
  std::vector<RuleSpan> rows;  // that were removed
  for (const bool are_rows : {true, false}) {
    const Ways ways(grey, are_rows);
    FoundLines found = FindLines(ways, are_rows, !are_rows && !rows.empty());
    SettleRules(found);
    for (GreyRule& rule : found.rules) {
      if (!IsOfTable(rule, found.rules)) continue;
      if (are_rows) rows.push_back(rule.Middle());
      rule.Remove();
    }
    for (GreyRule& side : found.sides) side.RemoveBetween(rows);
  }
}

}  // namespace dorvane
