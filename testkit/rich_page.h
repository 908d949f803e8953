// A small page with all that tagged page text has room for: a table, a picture, a rule line, fonts,
// leaders and marks.
#ifndef DORVANE_TESTKIT_RICH_PAGE_H_
#define DORVANE_TESTKIT_RICH_PAGE_H_

#include <string_view>

#include "testkit/told_page.h"

namespace dorvane::testkit {

// Names the current document and then tells one page through ToldPage, call by call: the zones
// with their tokens, lines and words, then tokens that stand outside the lines, and End last. So
// it changes the shared document as well as the page.
inline void TellRichPage() {
  ToldPage page;
  CurrentDocument().name = "A \"name\"; [1]";
  CurrentDocument().has_name = true;
  page.Zone(1, {100, 100, 900, 200}, 'T').Token('G', {1, 1, 2, 0, 0, 0, 0, 0, 0, 0, 0x10});
  page.Token('j', {1, 100, 100, 900, 200, 2, 1, 0, 100, 500, 500, 900, 100, 200});
  // Cell 2 reaches from 100 to 500 and cell 3 from 500 to 900, which together fill the width of
  // zone 1.
  for (int cell = 2; cell <= 3; ++cell) {
    page.Zone(cell, {cell * 400 - 700, 100, cell * 400 - 300, 200});
    page.Token('G', {1, 1, 2, cell - 2, 0, cell - 2, cell - 2, 0, 0, 0, 4}).Token('n', {1});
    page.Line(cell, 140).Word(cell == 2 ? "a" : "b").EndLine();
  }
  page.Zone(4, {100, 300, 900, 600}).Token('O', {1250, 3, 7});
  page.Token('G', {-2, 1, 2, 0, 0, 0, 0, 0, 0, 0, 1, 100, 400, 500, 900});
  page.Line(4, 340).Token('c', {2}).Word("one").Gap().Token('c', {3}).Token('U').Word("(two,");
  page.Gap(35).Word("thr").Token('U').Word("ee").Token('H').EndLine();
  page.Line(4, 390, 20).Token('U').Word("fo_ur").Gap().Word("five").EndLine();
  // The x isn't a hexadecimal digit, so \x02 ends before it and the word has three characters.
  page.Line(4, 440).Token('i', {std::string_view("x\"y")}).Word("s\x02x").Token('U');
  page.Token('v', {7}).Gap(25).Word("]").Token('v', {3}).Token('Q').EndLine();
  for (const int font : {2, 3}) {
    page.Token('f', {font, std::string_view("TE"), font == 2 ? 'B' : 'I', 'q', 2000 + font, 'V', 30,
                     20, 25, 12, 110});
  }
  page.Token('x', {9, 5, 1, 100, 700, 400, 900, std::string_view("picture")});
  page.Token('r', {500, 650, 'H', 800, 'd', 4, 2, 0, 'I', 0});
  page.End(500);
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_RICH_PAGE_H_
