/*
 * Builds a one-zone page for each case, runs PartBoldEntries on it and turns the flags of its
 * lines into a string to compare. The glossary has three bold starts behind a full stop, just
 * enough to act on.
 */
#include "engine/document/bold_entries.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

// Lines begin with a bold word where a '*' tells it. Where a paragraph ends, a '/' comes back.
TEST(BoldEntries, TheyBeginParagraphs) {
  const struct {
    const char* what;
    std::vector<std::string> lines;
    std::string expected;
  } cases[] = {
      {"a glossary", {"*Ebb falls.", "*Jetty is", "a wall.", "*Quay too.", "*Tide."}, "/ //"},
      {"names in sentences", {"by", "*Ann. And", "*Bob. Then", "*Eve had", "*Joe. It"}, "    "},
      {"a single name", {"It was.", "*Ann came", "here."}, "  "},
  };
  for (const auto& [what, lines, expected] : cases) {
    testkit::ToldPage page;
    for (const int font : {1, 2}) {
      // Font 1 is the regular one and font 2 the bold one, as the lines below choose them.
      page.Token('f', {font, std::string_view("T"), font == 1 ? 'R' : 'B', 'q', 2000, 'V', 20, 14,
                       6, 12, 100});
    }
    page.Zone(1, {100, 100, 1900, 900});
    int baseline = 100;
    for (std::string line : lines) {
      page.Line(1, baseline += 50);
      const bool is_bold = line.front() == '*';
      if (is_bold) line.erase(0, 1);
      const size_t end = line.find(' ');
      // Only the first word is bold. The switch back to font 1 matters, because a line that ends
      // bold would hide the entry below it.
      page.Token('c', {is_bold ? 2 : 1}).Word(line.substr(0, end));
      if (end != line.npos) page.Gap().Token('c', {1}).Word(line.substr(end + 1));
      page.EndLine();
    }
    page.End();
    PartBoldEntries(CurrentDocument().page);
    std::string ends;
    const DocZone& zone = *CurrentDocument().page.zones.first;
    for (const DocLine& line : zone.lines) {
      // The last line is left out, so five lines give four characters.
      if (&line != zone.lines.last) ends += (line.flags & kParagraphEnds) != 0 ? '/' : ' ';
    }
    EXPECT_EQ(ends, expected) << what;
  }
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
