/*
 * Builds a page of one zone with two lines and five words in two fonts, copies words into two new
 * zones and checks their text, box, fonts and order after Commit, as well as the source, which
 * must read as before.
 */
#include "engine/document/text_output.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TextOf;

TEST(TextOutput, WordsAreCopiedToNewZones) {
  SettingsDefaults();
  testkit::ToldPage page;
  page.Zone(1, {100, 100, 400, 300});
  page.Token('f', {3, std::string_view("Times"), 'R', 'q', 2000, 'V', 0, 0, 0, 12, 100});
  // The words are numbered from 1.
  page.Line(1, 140).Word("a").Gap().Word("b").Gap().Token('c', {3}).Word("C").EndLine();
  page.Line(1, 190).Word("D").Gap().Token('c', {0}).Word("e").EndLine();
  page.End();
  DocPage& told = CurrentDocument().page;
  const DocZone& source = *told.zones.first;
  TextOutput output;
  // Reset forgets zone 9, so it must not turn up on the page.
  EXPECT_TRUE(output.AddLine(source, 9, 1, 1));
  output.Reset();
  EXPECT_TRUE(output.AddLine(source, kLastDocZone, 2, 3));
  EXPECT_TRUE(output.AddLine(source, 7, 1, 2));
  EXPECT_TRUE(output.AddLine(source, kLastDocZone, 4, 4));
  // Word 5 ends its line and there is no word 9, so the copy just runs to the line's end.
  EXPECT_TRUE(output.AddLine(source, kLastDocZone, 5, 9));
  EXPECT_FALSE(output.AddLine(source, kLastDocZone + 1, 1, 2));
  EXPECT_FALSE(output.AddLine(source, 7, 6, 6));
  output.Commit(told);

  EXPECT_EQ(TextOf(source), "a b C/D e/");
  const DocZone& added = *source.next;
  EXPECT_EQ(added.id, kLastDocZone);
  EXPECT_EQ(TextOf(added), "b C/D/e/");
  EXPECT_EQ(added.box, Rect({100, 140, 200, 190}));
  // Capitals were set in font 3, small letters in font 0.
  for (int32_t i = 0; i < 4; ++i) {
    EXPECT_EQ(FontAtPosition(added, i),
              added.characters[static_cast<size_t>(i)].code < 'a' ? 3 : 0);
  }
  EXPECT_EQ(TextOf(*added.next), "a b/");
  EXPECT_EQ(added.next->next, nullptr);
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
