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

TextPage Draw(const std::string& family, const std::string& style, double points, int dpi) {
  const PageSetup setup = {
      .width = 40 * points + 72, .height = 36 * points, .margin = 36, .dpi = dpi};
  TextStyle text_style;
  text_style.font = InstalledFont(family, style);
  text_style.points = points;
  return DrawPage(setup, {{.runs = {{kText, text_style}}}});
}

}  // namespace

TextPage DrawFullReadingPage() {
  const std::string text = kText;
  return DrawPage(kA4, {{.runs = {{text + text + text + text}}, .height = 620}});
}

std::vector<ReadingPage> DrawReadingPages(bool all) {
  using Group = ReadingPage::Group;
  std::vector<ReadingPage> pages;
  const auto add = [&](Group group, const std::string& family, const std::string& style,
                       double points, int dpi = 300, const Wear* wear = nullptr,
                       const char* wear_name = "") {
    TextPage page = Draw(family, style, points, dpi);
    if (wear != nullptr) page = Worn(page, *wear, pages.size() + 1);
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
    for (const double points : sizes) add(Group::kKnownFonts, "DejaVu Serif", "Book", points);
    add(Group::kKnownFonts, "Liberation Serif", "Bold", 12);
    add(Group::kKnownFonts, "Liberation Mono", "Regular", 11);
  }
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
    for (const double points : {10, 12}) {
      for (const char* family : {"Liberation Serif", "Liberation Sans", "Caladea", "Lato"}) {
        add_light_print(family, points);
      }
    }
  }
  return pages;
}

}  // namespace dorvane::testkit
