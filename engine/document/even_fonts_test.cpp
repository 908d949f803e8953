/*
 * Tells a page word by word in chosen fonts, evens them out and compares the zone with a text in
 * which braces mark each change of look. TellFonts describes the fonts under the numbers that the
 * words name later, so it runs on each new page before any word. Looks reads the result back by
 * position, which also checks that the rewritten changes stand at the right places.
 */
#include "engine/document/even_fonts.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

enum Font { kSerif = 1, kSans, kSmallSans, kBoldSans, kTypewriter, kNote, kSansTitle };
using Words = std::vector<std::pair<const char*, Font>>;

void TellFonts(testkit::ToldPage& page) {
  const auto tell = [&page](Font font, char style, char face, char pitch, int size) {
    // Apart from style, face, pitch and size the fonts are told alike. The name follows from the
    // face, H for 's' and T otherwise, and is what Looks shows.
    page.Token('f', {font, std::string_view(face == 's' ? "H" : "T"), style, face, 2000, pitch, 20,
                     14, 6, size, 100});
  };
  tell(kSerif, 'R', 'q', 'V', 12);
  tell(kSans, 'R', 's', 'V', 12);
  tell(kSmallSans, 'R', 's', 'V', 10);
  tell(kBoldSans, 'B', 's', 'V', 11);
  tell(kTypewriter, 'R', 's', 'F', 12);
  tell(kNote, 'R', 'q', 'V', 7);
  tell(kSansTitle, 'B', 's', 'V', 24);
}

// Before each word in another look than the one before, what that is: "T12b " for bold.
std::string Looks(const DocZone& zone) {
  std::string text, last;
  for (const DocLine& line : zone.lines) {
    const WhiteMarkup* white = line.whites.first;
    for (int32_t position = line.first_position; position <= line.last_position; ++position) {
      // Spaces go in before the braces, so a new look stands directly before its word.
      for (; white != nullptr && white->position == position; white = white->next) text += ' ';
      const DocFont& font = DocFontOrDefault(FontAtPosition(zone, position));
      const std::string look = std::string(font.name.data()) + std::to_string(font.point_size) +
                               (font.style == DocFontStyle::kBold ? "b" : "") +
                               (font.pitch == DocFont::kProportional ? "" : "f");
      // The last look is not reset between lines, so a line that continues in the same one shows
      // no braces.
      if (look != last) text += "{" + look + "}";
      last = look;
      text += static_cast<char>(zone.characters[static_cast<size_t>(position)].code);
    }
    text += '/';
  }
  return text;
}

TEST(EvenFonts, LinesHaveOneFaceAndSize) {
  const testkit::WordReader reader;
  // In the last case the typewriter word has the most letters of its line, 9 against 5 and 5, and
  // gives the main font. The other two keep their fonts because their pitch differs.
  const struct {
    const char* what;
    std::vector<Words> lines;
    std::string expected;
  } cases[] = {
      {"figures among words",
       {{{"Date:", kSans}, {"14", kNote}, {"March", kSans}, {"2024", kSerif}}},
       "{H12}Date: 14 March 2024/"},
      {"a figure that begins the line", {{{"12", kSerif}, {"Street", kSans}}}, "{H12}12 Street/"},
      {"figures below words", {{{"Price", kSans}}, {{"18.50", kSerif}}}, "{H12}Price/18.50/"},
      {"words that hardly differ",
       {{{"Please", kSans}, {"pay", kSmallSans}, {"today", kSans}}},
       "{H12}Please pay today/"},
      {"a bold word stays bold, in the face of its line",
       {{{"Press", kSerif}, {"Delete", kBoldSans}, {"to", kSans}, {"leave", kSerif}}},
       "{T12}Press {T12b}Delete {T12}to leave/"},
      {"lines of one zone",
       {{{"Oak", kSerif}, {"boards", kSerif}}, {{"Pine", kSans}}},
       "{T12}Oak boards/Pine/"},
      {"titles, notes and typewriter text stay",
       {{{"Title", kSansTitle}},
        {{"Words", kSerif}, {"print(page)", kTypewriter}, {"small", kNote}}},
       "{H24b}Title/{T12}Words {H12f}print(page) {T7}small/"},
  };
  for (const auto& [what, lines, expected] : cases) {
    testkit::ToldPage page;
    TellFonts(page);
    page.Zone(1, {100, 100, 1900, 900});
    int baseline = 100;
    for (const Words& words : lines) {
      page.Line(1, baseline += 50);
      for (const auto& [word, font] : words) {
        // This compares pointers, not texts. A line must not repeat its first word, since equal
        // literals may share one address and the gap would be left out.
        if (word != words.front().first) page.Gap();
        page.Token('c', {font}).Word(word);
      }
      page.EndLine();
    }
    page.End();
    EvenOutFonts(CurrentDocument());
    EXPECT_EQ(Looks(*CurrentDocument().page.zones.first), expected) << what;
  }
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
