/*
 * Draws pages of text side by side, and writes down their text in reading order. ColumnDesigns
 * spells out the table of kinds as designs, each a list of parts, and DrawColumnPage hands one
 * design to a PageMaker that lives for one page. Its constructor draws the looks of the page; Make
 * then fills the parts from left to right, and Writer supplies the words of the cells. All chance
 * comes from one Random, so an added or moved draw changes what follows it. Each block goes to the
 * picture and the text together.
 */
#include "datakit/column_pages.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <numeric>
#include <sstream>
#include <string_view>
#include <utility>

#include "datakit/random.h"
#include "testkit/document_parts.h"
#include "testkit/font.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

// A letter stands for a cell of each row:
//   n a name        w a word       t two words       p a few words    s sentences
//   a an address    # a number     $ a price         y a year         h an hour
//   d a date        c a code       i an entry of an index             l a label, v what it names
//   q a quantity    1 counts the rows
struct Kind {
  std::string_view name, row;
  size_t fewest, most;  // parts
};
// The numbers bound how often the row is set side by side: names from 2 to 4 makes three designs.
// Behind a '|' stands one more part with rows of its own, so a recipe has two parts, quantities
// and then sentences, though its count is 1.
constexpr Kind kKinds[] = {
    {"names", "n", 2, 4},
    {"words", "w", 2, 5},
    {"things", "t", 2, 4},
    {"notes", "p", 2, 3},
    {"addresses", "a", 2, 4},
    {"an index", "i", 2, 4},
    {"prose", "s", 2, 4},
    {"numbered sentences", "1s", 2, 3},
    {"numbered words", "1t", 1, 4},
    {"things and prices", "t$", 1, 3},
    {"notes and prices", "p$", 1, 2},
    {"pairs of words", "ww", 1, 3},
    {"things and words", "tw", 1, 2},
    {"hours and notes", "hp", 1, 3},
    {"dates and notes", "dp", 1, 2},
    {"years and sentences", "ys", 1, 2},
    {"words and sentences", "ws", 1, 2},
    {"names and numbers", "n#", 1, 3},
    {"words and dates", "wd", 1, 2},
    {"codes and things", "ct", 1, 3},
    {"results", "1nh", 1, 2},
    {"people", "nwn", 1, 1},
    {"trades", "nwt#", 1, 1},
    {"places", "wtwn", 1, 1},
    {"words in four columns", "wwww", 1, 1},
    {"hours", "whhhh", 1, 2},
    {"figures", "w####", 1, 2},
    {"amounts", "t#$$", 1, 2},
    {"an account", "dp$$", 1, 1},
    {"comparisons", "wss", 1, 1},
    {"tasks", "1sw", 1, 1},
    {"labels", "lv", 1, 2},
    {"speakers", "ls", 1, 1},
    {"tables of hours", "dhw", 2, 3},
    // Parts of different kinds.
    {"a recipe", "q|s", 1, 1},
    {"an address beside data", "a|lv", 1, 1},
    {"data beside an address", "lv|a", 1, 1},
    {"sentences beside notes", "s|p", 1, 1},
    {"notes beside sentences", "p|s", 1, 1},
    {"prices beside sentences", "t$|s", 1, 1},
};

constexpr std::string_view kFirstNames[] = {"Anna",  "Bert", "Clara", "David", "Edith", "Frank",
                                            "Greta", "Ivan", "Karen", "Noel",  "Peter", "Rosa"};
constexpr std::string_view kFamilies[] = {"Abbott",  "Baker",  "Carver",  "Dalton", "Eames",
                                          "Fisher",  "Grant",  "Lorimer", "Mason",  "Norris",
                                          "Parrish", "Sadler", "Thorne",  "Yates",  "Holloway"};
constexpr std::string_view kMonths[] = {"Jan", "March", "May", "July", "August", "October"};
constexpr std::string_view kFonts[] = {"Liberation Serif", "Liberation Sans", "Lato",   "P052",
                                       "Charis SIL",       "DejaVu Sans",     "Roboto", "Caladea"};

// What the cells of a page say.
class Writer {
 public:
  explicit Writer(Random& random)
      : random_(random), is_large_(random.Below(2) == 0), has_telephones_(random.Below(2) == 0) {
    // Only the letters of a word are kept, and only words with at least four of them. So no entry
    // of words_ is empty, which Words relies on when it makes the first letter a capital.
    for (const char* sentence : testkit::kSentences) {
      std::istringstream text(sentence);
      for (std::string word; text >> word;) {
        std::erase_if(word, [](char mark) { return std::isalpha(mark) == 0; });
        if (word.size() > 3) words_.push_back(word);
      }
    }
  }

  std::string Words(int count) {
    std::string text = Any(words_);
    text[0] = static_cast<char>(std::toupper(text[0]));
    while (--count > 0) text += ' ' + Any(words_);
    return text;
  }

  std::string Cell(char kind, int row) {
    switch (kind) {
      case 'n':
        return Name();
      case 'w':
        return Words(1);
      case 't':
        return Words(2);
      case 'p':
        return Words(2 + Below(5));
      case 's':
        return testkit::Prose(random_.Below(std::size(testkit::kSentences)), 1 + random_.Below(3));
      case 'a':
        return Name() + '\n' + Number(90) + ' ' + Words(1) + " Street\n" + Words(1) + ' ' +
               Number(99) + (has_telephones_ ? "\nTel. 555 01" + TwoFigures(100) : "");
      case '#':
        return Number(is_large_ ? 90'000 : 60);
      case '$':
        return Number(is_large_ ? 900 : 40) + '.' + TwoFigures(100);
      case 'y':
        return std::to_string(1850 + Below(170));
      case 'h':
        return std::to_string(8 + Below(15)) + '.' + TwoFigures(60);
      case 'd':
        return Number(28) + ' ' + Any(kMonths);
      case 'c':
        return std::string(1, static_cast<char>('A' + Below(26))) + Number(900);
      case 'i': {
        std::string entry = Words(1);
        for (int more = Below(3); more >= 0; --more) entry += ", " + Number(300);
        return entry;
      }
      case 'l':
        return Words(1) + ':';
      case 'v':
        return Cell("nwt#dc"[Below(6)], row);
      case 'q':
        return Number(9) + "0 g " + Any(words_);
      // Meant for '1', but a letter without a case ends here too. AddPart counts row from 0, so
      // the numbering starts anew in every part.
      default:
        return std::to_string(row + 1) + '.';
    }
  }

 private:
  int Below(int end) { return static_cast<int>(random_.Below(static_cast<size_t>(end))); }
  std::string Any(const auto& texts) { return std::string(texts[random_.Below(std::size(texts))]); }
  std::string Name() { return Any(kFirstNames) + ' ' + Any(kFamilies); }
  std::string Number(int most) { return std::to_string(1 + Below(most)); }
  std::string TwoFigures(int end) {
    const std::string number = std::to_string(Below(end));
    return number.size() < 2 ? '0' + number : number;
  }

  Random& random_;
  const bool is_large_, has_telephones_;
  std::vector<std::string> words_;
};

class PageMaker {
 public:
  // The members are set in the order of their declaration below, and the draws follow it. writer_
  // needs random_ first, gutter_ needs size_, and font_ needs family_ and size_. Crowded pages get
  // small print: "t$" in 3 makes 6 cells across, so the size ends at 9.5 points, while "n" in 4
  // may reach 12.
  PageMaker(const ColumnDesign& design, uint32_t seed)
      : design_(design),
        random_(seed),
        writer_(random_),
        family_(kFonts[random_.Below(std::size(kFonts))]),
        size_(random_.Between(8, design.parts.size() * design.parts[0].size() > 4 ? 9.5 : 12)),
        gutter_(random_.Between(1.2, 6) * size_),
        pitch_(random_.Between(1.2, 1.5)),
        space_(random_.Below(2) == 0 ? 0 : random_.Between(0, 0.8)),
        has_heads_(random_.Below(3) == 0),
        is_wide_(random_.Below(2) == 0),
        is_right_(random_.Below(2) == 0),
        font_({.font = testkit::InstalledFont(family_), .points = size_}, 72) {}

  // To be called once, since it adds to blocks_ and then moves text_ away. The width of a part is
  // what the gutters leave: three parts with gutters of 24 points get (480 - 48) / 3 = 144 each.
  ColumnPage Make() {
    const size_t parts = design_.parts.size();
    const double width =
        (kWidth - gutter_ * static_cast<double>(parts - 1)) / static_cast<double>(parts);
    Add("The " + writer_.Words(2), 0, 0, 1.6, "Bold");
    const double top = random_.Between(2.5, 4) * size_;
    const bool are_uneven = random_.Below(3) == 0;
    uint32_t rows = 0;
    for (size_t part = 0; part < parts; ++part) {
      const std::string_view row = design_.parts[part];
      const bool goes_on = parts > 1 && design_.parts[0] == design_.parts[1];
      // A list that goes on has its rows counted once, at the first part, so that its columns are
      // about as long. Parts of different kinds are counted one by one.
      if (part == 0 || !goes_on) rows = CountRows(row, goes_on);
      // Half the rows at most are taken off: of 7 rows, 0 to 3 go and at least 4 stay. Without
      // are_uneven only the last part may end early, as a list does that runs out.
      const bool may_be_shorter = are_uneven || part + 1 == parts;
      AddPart(row, (width + gutter_) * static_cast<double>(part), top, width,
              rows - (may_be_shorter ? random_.Below(rows / 2 + 1) : 0));
    }
    constexpr int kDpi[] = {150, 200, 300};
    const int dpi = kDpi[random_.Below(std::size(kDpi))];
    return {testkit::DrawPage({.width = 595, .height = 842, .margin = 50, .dpi = dpi}, blocks_),
            std::move(text_)};
  }

 private:
  static constexpr double kWidth = 480, kHeight = 700;  // within the margins

  // Nobody sets a list in columns that has but a few lines in each.
  uint32_t CountRows(std::string_view row, bool goes_on) {
    const bool has_blocks = row.find_first_of("sa") != std::string_view::npos;
    if (has_blocks) return 2 + random_.Below(5);
    return goes_on ? 6 + random_.Below(14) : 3 + random_.Below(random_.Below(2) == 0 ? 4 : 16);
  }

  // Sets one block and notes its text, so the calls have to come in reading order. left, top and
  // width are in points, but size is a multiple of size_.
  void Add(const std::string& text, double left, double top, double size = 1,
           const char* style = "Regular", testkit::Alignment alignment = {}, double width = 0) {
    blocks_.push_back(
        {.runs = {{text, {.font = testkit::InstalledFont(family_, style), .points = size * size_}}},
         .left = left,
         .top = top,
         .width = width,
         .line_spacing = pitch_,
         .alignment = alignment});
    text_ += text + '\n';
  }

  // Gives the width of the longest line, as a line break starts the count again. font_ is the
  // regular style at size_, so this holds for cells but not for the bold heads or the title.
  double WidthOf(std::string_view text) {
    double width = 0, widest = 0;
    for (const char32_t code : testkit::FromUtf8(text)) {
      width = code == U'\n' ? 0 : width + font_.Advance(code);
      widest = std::max(widest, width);
    }
    return widest;
  }

  // With as many words in each line as fit.
  std::string InLines(const std::string& text, double width) {
    std::istringstream words(text);
    std::string lines, line;
    for (std::string word; words >> word;) {
      // A line is broken only if it holds a word already, so a word wider than the place stands
      // alone and is not cut. Line breaks of the text itself are lost in the splitting, which is
      // why AddPart keeps addresses away.
      if (!line.empty() && WidthOf(line + ' ' + word) > width) {
        lines += std::exchange(line, "") + '\n';
      }
      line += (line.empty() ? "" : " ") + word;
    }
    return lines + line;
  }

  void AddPart(std::string_view kinds, double left, double top, double width, uint32_t count) {
    std::vector<std::vector<std::string>> rows(count);
    std::vector<double> widths(kinds.size());
    const double widest = kinds.size() == 1 ? width : width / 2;
    for (uint32_t row = 0; row < count; ++row) {
      for (size_t i = 0; i < kinds.size(); ++i) {
        rows[row].push_back(writer_.Cell(kinds[i], static_cast<int>(row)));
        // Sentences ask for nothing here, as they take what the others leave. In a row of several
        // cells none may ask for more than half the part.
        const double needed = kinds[i] == 's' ? 0 : std::min(WidthOf(rows[row][i]), widest);
        widths[i] = std::max(widths[i], needed);
      }
    }
    // What is left goes to the sentences, or between the cells.
    const double least = size_ * (kinds.size() > 4 ? 0.8 : 1.2);
    const double gaps = static_cast<double>(kinds.size() - 1);
    // Take "tw" in a part of 200 points at size 10, with widths of 90 and 40: rest is 200 - (12 +
    // 130) = 58. Wide cells then lie 12 + 58 = 70 apart, but a gutter of 30 beside other parts
    // cuts that to 24.
    double rest = width - std::accumulate(widths.begin(), widths.end(), gaps * least);
    // What is missing is taken from the widest cell, whose text InLines then breaks into more
    // lines. rest becomes 0, so nothing below spreads a negative one.
    if (rest < 0) *std::ranges::max_element(widths) += std::exchange(rest, 0);
    const auto sentences = std::ranges::count(kinds, 's');
    for (size_t i = 0; i < kinds.size(); ++i) {
      if (kinds[i] == 's') widths[i] = rest / static_cast<double>(sentences);
    }
    // Those of several parts are further apart from each other than their cells are, but for
    // prices.
    const bool may_be_wide = sentences == 0 && gaps > 0 && kinds[0] != '1' && is_wide_;
    double gap = least + (may_be_wide ? rest / gaps : 0);
    if (design_.parts.size() > 1 && kinds.back() != '$') gap = std::min(gap, 0.8 * gutter_);
    if (has_heads_) {
      Add(writer_.Words(1), left, top, 1, "Bold");
      top += 1.2 * pitch_ * size_;
    }
    for (std::vector<std::string>& row : rows) {
      ptrdiff_t lines = 1;
      for (size_t i = 0; i < row.size(); ++i) {
        if (kinds[i] != 'a') row[i] = InLines(row[i], widths[i] + 1);
        lines = std::max(lines, 1 + std::ranges::count(row[i], '\n'));
      }
      const double height = static_cast<double>(lines) * pitch_ * size_;
      // Checked before any cell is added, so a row is in both picture and text or in neither.
      if (top + height > kHeight) return;
      double x = left;
      for (size_t i = 0; i < row.size(); ++i) {
        const bool is_right = is_right_ && (kinds[i] == '#' || kinds[i] == '$');
        Add(row[i], x, top, 1, "Regular",
            is_right ? testkit::Alignment::kRight : testkit::Alignment::kLeft,
            is_right ? widths[i] + 1 : 0);
        x += widths[i] + gap;
      }
      const bool is_block = lines > 1 && kinds.size() == 1;  // apart from the next
      top += height + (is_block ? std::max(space_, 0.5) : space_) * pitch_ * size_;
    }
  }

  const ColumnDesign& design_;
  Random random_;
  Writer writer_;
  const std::string_view family_;
  const double size_, gutter_;  // in points
  const double pitch_, space_;  // in sizes and lines
  const bool has_heads_, is_wide_, is_right_;
  testkit::Font font_;
  std::vector<testkit::TextBlock> blocks_;
  std::string text_;
};

}  // namespace

// Built at the first call and kept to the end of the program, so references to a design stay good;
// PageMaker and the pages of column_training.cpp hold such. The parts are views into the literals
// of kKinds.
const std::vector<ColumnDesign>& ColumnDesigns() {
  static const std::vector<ColumnDesign> designs = [] {
    std::vector<ColumnDesign> all;
    for (const auto& [name, row, fewest, most] : kKinds) {
      for (size_t parts = fewest; parts <= most; ++parts) {
        ColumnDesign& design = all.emplace_back(std::string(name) + " in " + std::to_string(parts));
        const size_t other = row.find('|');
        design.parts.assign(parts, row.substr(0, other));
        if (other != row.npos) design.parts.push_back(row.substr(other + 1));
      }
    }
    return all;
  }();
  return designs;
}

ColumnPage DrawColumnPage(const ColumnDesign& design, uint32_t seed) {
  return PageMaker(design, seed).Make();
}

}  // namespace dorvane::datakit
