/*
 * Sets blocks of text into lines and columns, draws them, and records where the ink of each
 * character fell. Set turns a block's runs into one list of items, breaks off a line at a time,
 * measures it to find its baseline and places its characters, without drawing yet. Draw comes
 * after the last Set, because a page without a fixed size is made as large as the placed text
 * needs. Word, line and block numbers count on through the page, and Text and Boxes rebuild the
 * structure by comparing them between neighbours.
 */
#include "testkit/text_page.h"

#include <algorithm>
#include <cmath>

#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

// A character with everything that line breaking and drawing ask of it.
struct Item {
  char32_t code;
  int run;
  double advance;  // up to the next character, with the kerning between them
};

// A character at its place on the page; its origin is (x, baseline).
struct PlacedItem {
  Item item;
  double x, baseline;
  int word, line, block;
};

// A half-open range: `end` is the first item behind the line, and an empty line has `first` equal
// to `end`.
struct Line {
  size_t first, end;  // items; the spaces at its end are not part of it
  bool ends_paragraph;
};

bool IsSpace(char32_t code) {
  return code == ' ' || code == '\n' || code == '\t' || code == 0xA0 ||
         (code >= 0x2000 && code <= 0x200A);
}

// Lays out the blocks one after the other. All lengths are pixels here.
class Typesetter {
 public:
  explicit Typesetter(const PageSetup& setup)
      : setup_(setup), scale_(setup.dpi / 72.0), margin_(setup.margin * scale_) {}

  void Set(const TextBlock& block) {
    const size_t first_run = fonts_.size();
    const std::vector<Item> items = ReadRuns(block.runs);
    const double left = margin_ + block.left * scale_;
    const double top = margin_ + block.top * scale_;
    const double gutter = block.gutter * scale_;
    const double width = block.width > 0    ? block.width * scale_
                         : setup_.width > 0 ? setup_.width * scale_ - margin_ - left
                                            : 0;
    const double bottom = block.height > 0    ? top + block.height * scale_
                          : setup_.height > 0 ? setup_.height * scale_ - margin_
                                              : 0;
    // The gutters come off before the division: 180 pixels with two columns and a gutter of 20
    // give 80 each. A width of 0 stays 0, which means lines without a limit.
    const double column_width =
        width > 0 ? (width - gutter * (block.columns - 1)) / block.columns : 0;

    int column = 0;
    double baseline = 0;
    bool column_is_new = true;
    bool paragraph_is_new = true;
    for (size_t next = 0; next < items.size();) {
      const double indent = paragraph_is_new ? block.indent * scale_ : 0;
      const Line line = BreakLine(items, next, column_width > 0 ? column_width - indent : 0);
      const Measures tall = Measure(items, line, first_run);
      // The first line of a column hangs from the top by its ascent; later ones follow by the line
      // spacing, taken from the largest font in the line.
      baseline = column_is_new ? top + tall.ascent : baseline + tall.size * block.line_spacing;
      if (bottom > 0 && baseline + tall.descent > bottom) {
        // A line that does not fit moves to the next column. `next` has not advanced, so the same
        // text is broken and measured again there. If it does not fit even at the top of a column,
        // no later column would help, and without the break the loop would not end.
        if (column_is_new || ++column == block.columns) break;
        column_is_new = true;
        continue;
      }
      column_is_new = false;
      paragraph_is_new = line.ends_paragraph;
      PlaceLine(items, line, left + column * (column_width + gutter) + indent, baseline,
                column_width > 0 ? column_width - indent : 0, block.alignment);
      // The blanks at a break belong to neither line. One '\n' is consumed as well; otherwise
      // BreakLine would return the same empty line again and again. Blanks behind the '\n' stay
      // and push the next line in.
      next = line.end;
      while (next < items.size() && items[next].code == ' ') ++next;
      if (next < items.size() && items[next].code == '\n') ++next;
    }
    ++block_;
  }

  TextPage Draw() {
    TextPage page;
    page.dpi = setup_.dpi;
    page.ink =
        GreyImage(setup_.width > 0 ? Pixels(setup_.width * scale_) : Pixels(right_ + margin_),
                  setup_.height > 0 ? Pixels(setup_.height * scale_) : Pixels(bottom_ + margin_));
    for (const PlacedItem& placed : placed_) {
      const Item& item = placed.item;
      // Comes before the test for spaces, so that the underline runs on through the gaps between
      // words.
      if (runs_[static_cast<size_t>(item.run)].underline) Underline(placed, page.ink);
      if (IsSpace(item.code)) continue;
      const Rect box = FontOf(item).Draw(item.code, placed.x, placed.baseline, page.ink);
      if (box.IsEmpty()) continue;
      // The baseline is the edge below the last row of a letter like x, so that row is one less:
      // an edge at 100 means row 99.
      page.chars.push_back({.code = item.code,
                            .box = box,
                            .baseline = placed.baseline - 1,
                            .run = item.run,
                            .word = placed.word,
                            .line = placed.line,
                            .block = placed.block});
    }
    page.image = page.ink.Threshold();
    return page;
  }

 private:
  struct Measures {
    double size = 0, ascent = 0, descent = 0;
  };

  // Rounds up, so that a part of a pixel at the edge still gets its room: 595 points at 300 dpi
  // are 2479.2 pixels and become 2480.
  static int Pixels(double length) { return static_cast<int>(std::ceil(length)); }

  Font& FontOf(const Item& item) { return fonts_[static_cast<size_t>(item.run)]; }

  // fonts_ and runs_ grow together here, so the number of a run is its index in both, through all
  // blocks.
  std::vector<Item> ReadRuns(const std::vector<TextRun>& runs) {
    std::vector<Item> items;
    for (const TextRun& run : runs) {
      Font& font = fonts_.emplace_back(run.style, setup_.dpi);
      runs_.push_back(run.style);
      const std::u32string text = FromUtf8(run.text);
      for (size_t i = 0; i < text.size(); ++i) {
        const char32_t code = text[i];
        // Line ends, tabs and the other spaces all take the advance of a plain space. Kerning is
        // added only between two visible characters of the same run.
        double advance = font.Advance(IsSpace(code) ? U' ' : code);
        if (i + 1 < text.size() && !IsSpace(code) && !IsSpace(text[i + 1])) {
          advance += font.Kerning(code, text[i + 1]);
        }
        items.push_back({code, static_cast<int>(fonts_.size()) - 1, advance});
      }
    }
    return items;
  }

  // As many words as fit into `width`, but at least one; 0 is endless.
  static Line BreakLine(const std::vector<Item>& items, size_t first, double width) {
    // Only ' ' allows a break, so a no-break space holds its neighbours together. Blanks are not
    // tested against the width and may hang over it. With items 10 wide and a width of 55, "aa bb
    // cc" breaks when the first c would reach 70, and the line ends before the second blank, at
    // item 5.
    double length = 0;
    size_t last_break = first;
    for (size_t i = first; i < items.size(); ++i) {
      if (items[i].code == '\n') return {first, i, true};
      if (items[i].code == ' ') {
        // Marks just the first blank of a gap, so that a line ends right behind its last word.
        if (i > first && items[i - 1].code != ' ') last_break = i;
      } else if (width > 0 && length + items[i].advance > width && last_break > first) {
        return {first, last_break, false};
      }
      length += items[i].advance;
    }
    return {first, items.size(), true};
  }

  Measures Measure(const std::vector<Item>& items, const Line& line, size_t first_run) {
    Measures tall;
    const auto include = [&](size_t run) {
      tall.size = std::max(tall.size, runs_[run].points * scale_);
      tall.ascent = std::max(tall.ascent, fonts_[run].Ascent());
      tall.descent = std::max(tall.descent, fonts_[run].Descent());
    };
    // A line with mixed runs takes the largest size, ascent and descent, each on its own.
    for (size_t i = line.first; i < line.end; ++i) include(static_cast<size_t>(items[i].run));
    if (line.first == line.end) {  // an empty line is as high as the text it stands in
      include(line.first < items.size() ? static_cast<size_t>(items[line.first].run) : first_run);
    }
    return tall;
  }

  void PlaceLine(const std::vector<Item>& items, const Line& line, double x, double baseline,
                 double width, Alignment alignment) {
    double length = 0;
    int spaces = 0;
    for (size_t i = line.first; i < line.end; ++i) {
      length += items[i].advance;
      spaces += items[i].code == ' ';
    }
    double wider_space = 0;
    if (width > 0) {
      // Negative where a single word is wider than the column; aligned right, such a word sticks
      // out to the left.
      const double rest = width - length;
      if (alignment == Alignment::kRight) x += rest;
      if (alignment == Alignment::kCentre) x += rest / 2;
      if (alignment == Alignment::kJustified && !line.ends_paragraph && spaces > 0) {
        // The rest is shared evenly among the blanks: 12 pixels over 3 blanks widen each by 4. The
        // last line of a paragraph keeps its natural spacing.
        wider_space = rest / spaces;
      }
    }
    bool in_word = false;
    for (size_t i = line.first; i < line.end; ++i) {
      Item item = items[i];
      if (item.code == ' ') item.advance += wider_space;
      const bool was_in_word = in_word;
      in_word = !IsSpace(item.code);
      // The number rises at the first space behind a word, so several spaces in a row count as one
      // gap.
      if (was_in_word && !in_word) ++word_;
      placed_.push_back({item, x, baseline, word_, line_, block_});
      x += item.advance;
    }
    // A line end closes a word too; without this, the last word of a line and the first of the
    // next would share a number.
    if (in_word) ++word_;
    // An empty line takes up height but no number.
    if (line.end > line.first) ++line_;
    right_ = std::max(right_, x);
    bottom_ = std::max(
        bottom_, baseline + (line.end > line.first ? FontOf(items[line.first]).Descent() : 0));
  }

  void Underline(const PlacedItem& placed, GreyImage& ink) {
    const Font& font = FontOf(placed.item);
    // At least one pixel thick, so that it does not vanish at small sizes.
    const double thickness = std::max(1.0, font.UnderlineThickness());
    const double middle = placed.baseline + font.UnderlinePosition();
    const int top = static_cast<int>(std::lround(middle - thickness / 2));
    const int bottom = std::min(top + static_cast<int>(std::lround(thickness)), ink.height);
    const int left = std::max(0, static_cast<int>(std::lround(placed.x)));
    // The right end is rounded from the same sum that gives the next character its x, so the
    // pieces join without a gap.
    const int right =
        std::min(ink.width, static_cast<int>(std::lround(placed.x + placed.item.advance)));
    for (int y = std::max(0, top); y < bottom; ++y) {
      if (left < right) std::fill(ink.Row(y) + left, ink.Row(y) + right, uint8_t{255});
    }
  }

  const PageSetup setup_;
  const double scale_;  // pixels per point
  // Must stay behind scale_: members are initialised in the order of their declaration, and this
  // one is computed from scale_.
  const double margin_;
  std::vector<Font> fonts_;  // one for each run
  std::vector<TextStyle> runs_;
  std::vector<PlacedItem> placed_;
  int word_ = 0, line_ = 0, block_ = 0;
  double right_ = 0, bottom_ = 0;  // how far the text reaches
};

}  // namespace

// Spaces are not among the chars, so they are derived from the numbers. The line is compared
// first, because a new line also brings a new word. Several blanks come back as one, and empty
// lines are dropped.
std::string TextPage::Text() const {
  std::string text;
  const TrueChar* previous = nullptr;
  for (const TrueChar& character : chars) {
    if (previous != nullptr && previous->line != character.line) {
      text += '\n';
    } else if (previous != nullptr && previous->word != character.word) {
      text += ' ';
    }
    AppendUtf8(text, character.code);
    previous = &character;
  }
  return text;
}

// Starts a box whenever the number differs from that of the character before. A word or line
// without ink gets no box, so an index here need not equal its number.
std::vector<Rect> TextPage::Boxes(int TrueChar::*part) const {
  std::vector<Rect> boxes;
  const TrueChar* previous = nullptr;
  for (const TrueChar& character : chars) {
    if (previous == nullptr || previous->*part != character.*part) boxes.emplace_back();
    BoxUnion(boxes.back(), character.box);
    previous = &character;
  }
  return boxes;
}

TextPage DrawPage(const PageSetup& setup, const std::vector<TextBlock>& blocks) {
  Typesetter typesetter(setup);
  for (const TextBlock& block : blocks) typesetter.Set(block);
  return typesetter.Draw();
}

TextPage DrawText(const std::string& text, const TextStyle& style, int dpi) {
  return DrawPage({.dpi = dpi}, {{.runs = {{text, style}}}});
}

}  // namespace dorvane::testkit
