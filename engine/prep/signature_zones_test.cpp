/*
 * Draws two blocks of text with two blocks of names below them, lays rules just above the names
 * and counts the text zones after SignatureZonesJoin. The zone form, the hooks and the list of
 * rules are shared state, which the test sets first and puts back when it is done.
 */
#include "engine/prep/signature_zones.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/lines/zone_lines.h"
#include "engine/runtime/status.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(SignatureZones, NamesBelowTheLinesAreOneZone) {
  // SignatureZonesJoin returns at once unless zones have boxes.
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  constexpr char kTerms[] = "The seller hands over the boat.\nThe buyer pays for it at once.";
  const testkit::TextPage text =
      testkit::DrawPage({.width = 440, .height = 200, .margin = 10, .dpi = 300},
                        {{.runs = {{kTerms}}, .width = 200},
                         {.runs = {{kTerms}}, .left = 220, .width = 200},
                         {.runs = {{"Ann Berg\nSeller"}}, .top = 80, .width = 200},
                         {.runs = {{"Tom Hollis\nBuyer"}}, .left = 220, .top = 80, .width = 200}});
  const std::vector<Rect> blocks = text.Boxes(&testkit::TrueChar::block);
  // The rules run 10 pixels above the names, so the names lie below them and the terms above.
  const int32_t row = blocks[2].top - 10;
  const RuleLine left = {blocks[2].left, row, blocks[2].left + 600, row, 3, false};
  const RuleLine right = {blocks[3].left, row, blocks[3].left + 600, row, 3, false};
  const struct {
    const char* what;
    EngineVector<RuleLine> rules;
    // Four zones go in. Two rules turn the two blocks of names into one zone, which leaves three;
    // a single rule has no partner, and the four remain.
    int zones;
  } cases[] = {{"side by side", {left, right}, 3}, {"one", {left}, 4}};
  for (const auto& [what, rules, zones] : cases) {
    const testkit::ZonedPage page(text.image);
    for (const Rect& block : blocks) page.AddZone(block);
    // The page has no rules of its own, so they are put into the shared list directly, and freed
    // before the next case.
    RuleLinesHorizontal() = rules;
    SignatureZonesJoin();
    EXPECT_EQ(ZoneClassCount(ZoneClass::kText), zones) << what;
    RuleLinesFree();
  }
  SetZoneHooks({});
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

}  // namespace
}  // namespace dorvane
