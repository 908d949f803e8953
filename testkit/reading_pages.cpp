/*
 * Draws the texts below in many fonts and sizes and wears some of the pages, giving each a name
 * and a group. Both lists are built in a fixed order, and a worn page takes its seed from its
 * place in the list, so the order is part of the result. Draw sets one text on a page cut to the
 * size of its letters; DrawFullReadingPage uses A4 instead and no wear.
 */
#include "testkit/reading_pages.h"

#include "testkit/wear.h"

namespace dorvane::testkit {
namespace {

constexpr char kText[] =
    "The old mill at Quarry Lane had not turned since 1987, and nobody in the village expected it "
    "to turn again. “Why should it?” asked Mr. Jackson, who kept the only shop. “Flour comes in "
    "paper bags now; it costs 65 pence a pound, and the bags are clean.”\n"
    "His daughter Zoe thought otherwise. She had found a box of drawings, forty-two sheets in all, "
    "with every wheel and axle measured to the eighth of an inch. Half of them were signed by I. "
    "Vance (1809), the rest were not signed at all. Whoever made them knew how water moves, and "
    "didn't waste a line.\n"
    "By June she had cleared the channel, oiled the shaft, and hung a new gate. It took 3 men, 14 "
    "days, and more luck than she liked to admit: the first gate broke, the second leaked. On the "
    "last evening, just before six, the great wheel gave a groan, stopped, and then began to move. "
    "Even Jackson came out to look. “Well,” he said, “I never!”\n";

// The columns are spaced with runs of blanks, so they line up only in a font whose characters are
// all equally wide.
constexpr char kTypedText[] =
    "Notes on Table 3\n"
    "The figures are those of the county clerks and were checked in 1938; for 1936 no report was "
    "made by Ashford. Receipts are given in dollars, distances in miles.\n"
    "County          1933   1934   1935   1936   1937\n"
    "Ashford          365    338    356           398\n"
    "Bellview         583    568    608    633    659\n"
    "Casterton        219    236    253    286    293\n"
    "Great Marsh     1506   1538   1583   1609   1655\n"
    "Ninehill          83     85     93     96    108\n"
    "Total           2756   2765   2893   2624   3113\n"
    "Per cent of 1933 100    100    105     95    113\n"
    "Estimated cost of repairs: $3,865.50, of which $938.65 was spent before June 30.\n";

// The page grows with the letters: at 11 points it's 512 points wide, of which the margins leave
// 440, or 40 times the size. Lines so break at much the same words in every size of a font.
TextPage Draw(const char* text, const TextStyle& style, int dpi) {
  const PageSetup setup = {
      .width = 40 * style.points + 72, .height = 36 * style.points, .margin = 36, .dpi = dpi};
  return DrawPage(setup, {{.runs = {{text, style}}}});
}

}  // namespace

TextPage DrawFullReadingPage() {
  // A std::string, since two char pointers can't be added. The text ends with a line break, which
  // keeps the last paragraph of one copy apart from the first of the next.
  const std::string text = kText;
  return DrawPage(kA4, {{.runs = {{text + text + text + text}}, .height = 620}});
}

// Gives 9 pages without `all` and 54 with it. The clean pages of known and other fonts come first,
// then those with wear.
std::vector<ReadingPage> DrawReadingPages(bool all) {
  using Group = ReadingPage::Group;
  std::vector<ReadingPage> pages;
  const auto add = [&](Group group, const std::string& family, const std::string& style,
                       double points, int dpi = 300, const Wear* wear = nullptr,
                       const char* wear_name = "") {
    TextPage page = Draw(kText, {.font = InstalledFont(family, style), .points = points}, dpi);
    // The seed is the page's number in the list. The first worn page has seed 5 without `all`,
    // after 4 clean ones, but 39 with it, after 38, so the two lists don't wear the same page
    // alike. Adding a page in the middle shifts the seeds of those behind it.
    if (wear != nullptr) page = Worn(page, *wear, pages.size() + 1);
    // The size is cut to a whole number here, so 10.5 points would be named like 10.
    const std::string name = family + ' ' + style + ' ' + std::to_string(static_cast<int>(points)) +
                             " points, " + std::to_string(dpi) + " dpi" + wear_name;
    pages.push_back({name, group, std::move(page)});
  };
  const std::vector<double> sizes =
      all ? std::vector<double>{10, 11, 12, 14} : std::vector<double>{11};
  const std::vector<const char*> styles =
      all ? std::vector<const char*>{"Regular", "Italic"} : std::vector<const char*>{"Regular"};
  for (const char* style : styles) {
    for (const double points : sizes) {
      add(Group::kKnownFonts, "Liberation Serif", style, points);
      add(Group::kKnownFonts, "Liberation Sans", style, points);
      add(Group::kOtherFonts, "Caladea", style, points);
      add(Group::kOtherFonts, "Lato", style, points);
    }
  }
  if (all) {
    // Outside the loop over styles, because this font's upright style is called Book, not Regular.
    for (const double points : sizes) add(Group::kKnownFonts, "DejaVu Serif", "Book", points);
    add(Group::kKnownFonts, "Liberation Serif", "Bold", 12);
    add(Group::kKnownFonts, "Liberation Mono", "Regular", 11);
  }
  // A copy, so that the skew doesn't touch the shared kOfficeScan. A pointer to this local is
  // enough, as `add` uses the wear before it returns.
  Wear light = kOfficeScan;
  light.skew = 1;
  add(Group::kLightWear, "Liberation Serif", "Regular", 11, 200, &kCleanScan, ", clean scan");
  add(Group::kLightWear, "Liberation Serif", "Regular", 11, 300, &light, ", office scan, skewed");
  add(Group::kLightWear, "Caladea", "Regular", 11, 400, &kOfficeScan, ", office scan");
  if (all) {
    add(Group::kLightWear, "Lato", "Regular", 11, 200, &kCleanScan, ", clean scan");
    add(Group::kLightWear, "Caladea", "Regular", 11, 300, &light, ", office scan, skewed");
  }
  add(Group::kHeavyWear, "Liberation Serif", "Regular", 11, 300, &kPhotocopy, ", photocopy");
  if (all) add(Group::kHeavyWear, "Liberation Sans", "Regular", 12, 200, &kFax, ", fax");
  const auto add_light_print = [&](const char* family, double points) {
    add(Group::kLightPrint, family, "Regular", points, 300, &kLightPrint, ", light print");
  };
  add_light_print("Liberation Serif", 11);
  if (all) {
    // 11 points is left out, since Liberation Serif has been added at that size above; these make
    // 8 more pages.
    for (const double points : {10, 12}) {
      for (const char* family : {"Liberation Serif", "Liberation Sans", "Caladea", "Lato"}) {
        add_light_print(family, points);
      }
    }
  }
  return pages;
}

std::vector<ReadingPage> DrawHardPages() {
  using Group = ReadingPage::Group;
  struct HardPage {
    Group group;
    const char* family;
    const char* style;
    TextStyle letters;  // but for their font
    int dpi;
    const Wear& wear;
  };
  const TextStyle small_and_heavy = {.points = 8, .weight = 0.15, .tracking = -0.1};
  const TextStyle faint = {.points = 10, .weight = -0.17};
  const TextStyle struck = {.points = 11, .weight = 0.2};
  const HardPage kHardPages[] = {
      {Group::kTyped, "Courier Prime Code", "Regular", struck, 150, kRibbon},
      {Group::kTyped, "Nimbus Mono PS", "Bold", {.points = 11}, 150, kRibbon},
      {Group::kTyped, "CMU Typewriter Text", "Regular", struck, 150, kRibbon},
      {Group::kTouchingItalics, "Liberation Serif", "Italic", small_and_heavy, 300, kSmeared},
      {Group::kTouchingItalics, "Caladea", "Italic", small_and_heavy, 300, kSmeared},
      {Group::kTouchingItalics, "C059", "Italic", small_and_heavy, 300, kSmeared},
      {Group::kBrokenStrokes, "CMU Serif", "Roman", {.points = 10}, 300, kThinned},
      {Group::kBrokenStrokes, "Old Standard TT", "Regular", {.points = 11}, 300, kThinned},
      {Group::kBrokenStrokes, "Liberation Serif", "Regular", faint, 300, kThinned},
  };
  std::vector<ReadingPage> pages;
  for (const HardPage& hard : kHardPages) {
    // The rows are constant and several share one style, so the font is put into a copy.
    TextStyle style = hard.letters;
    style.font = InstalledFont(hard.family, hard.style);
    // Only the typed group gets the text with the table; the others read the same prose as the
    // pages above.
    const char* text = hard.group == Group::kTyped ? kTypedText : kText;
    // The group's number is the index of its name, so kGroupNames must keep the order of the enum:
    // kTyped is 5 and gives "typed". The first page is thus named "typed, Courier Prime Code, 150
    // dpi".
    const std::string name = std::string(kGroupNames[static_cast<int>(hard.group)]) + ", " +
                             hard.family + ", " + std::to_string(hard.dpi) + " dpi";
    // Seeds run from 1 to 9 in the order of the table, so a new row at its end leaves the wear of
    // the others as it is.
    pages.push_back(
        {name, hard.group, Worn(Draw(text, style, hard.dpi), hard.wear, pages.size() + 1)});
  }
  return pages;
}

}  // namespace dorvane::testkit
