#include "engine/lines/worn_dot.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

// Between two words whose letters are 30 high, and stand on row 129.
TEST(WornDot, ADotHalfwayUpPartsWords) {
  const LineReferences line = {
      .is_known = true, .top = 100, .baseline = 129, .x_height = 20, .dot_ink = 24};
  const Rect before = {0, 100, 99, 129}, behind = {130, 100, 229, 129};
  const struct {
    const char* what;
    Rect dot;
    int64_t ink;
    bool parts;
  } kCases[] = {
      {"a middle dot", {112, 115, 116, 119}, 21, true},
      {"dust", {112, 115, 113, 116}, 4, false},
      {"a full stop", {112, 125, 116, 129}, 21, false},
      {"an apostrophe", {112, 100, 116, 104}, 21, false},
      {"a bullet", {110, 112, 118, 120}, 70, false},
      {"a hyphen", {109, 116, 118, 118}, 30, false},
      {"close behind a word", {102, 115, 106, 119}, 21, false},
  };
  for (const auto& [what, dot, ink, parts] : kCases) {
    EXPECT_EQ(PartsWords(dot, ink, before, behind, line), parts) << what;
  }
}

}  // namespace
}  // namespace dorvane
