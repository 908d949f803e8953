/*
 * Draws sample pages from a stock text and computed patterns, and notes beside each image what a
 * judge of zoning needs: the block numbers of texts and the pixel boxes of pictures and inverted
 * areas. A Drawing first gathers text blocks, then Paint renders them together, and after that
 * pictures, rules and inversions go straight into the image. Converting the Drawing to a
 * ZoningPage hands out the result. The two functions that return lists chain such calls page by
 * page and share Table, and Worn derives a worn copy from a finished page.
 */
#include "testkit/zoning_pages.h"

#include <cmath>
#include <utility>

namespace dorvane::testkit {
namespace {

// Three paragraphs, each closed by a line end, so that copies can follow one another without
// running together: Text(4) gives twelve paragraphs.
constexpr char kText[] =
    "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
    "thing forgotten. People walked across with their shoes in their hands. Nobody paid, nobody "
    "asked, and old Marten sat on the landing and counted them all the same.\n"
    "In September the rain came. It fell for nine days, first on the hills, then on the town, and "
    "when it was over there was a river again, brown and quick, with half a fence in it. Marten "
    "stood up, knocked out his pipe, and looked at the rope.\n"
    "It would hold, he said, for a year or two. It had held for forty. The first to cross was the "
    "doctor with his bicycle; the second was a dog. By noon there was a line of carts up to the "
    "mill, and by night he had taken more than in the whole of June.\n";

std::string Text(int times) {
  std::string text;
  for (int i = 0; i < times; ++i) text += kText;
  return text;
}

// Lengths in points, from the corner of the page's margins.
struct Area {
  double left, top, width, height;
};

// The calls have an order: text first, then Paint, then Picture, Rule, Frame and Invert. A block
// added after Paint would get a number but never be drawn, and anything put into the image before
// Paint would be lost, as Paint replaces the whole page.
class Drawing {
 public:
  Drawing(std::string name, int dpi) : setup_(kA4) {
    result_.name = std::move(name);
    setup_.dpi = dpi;
  }

  // Text that fills its area and belongs to no other.
  Drawing& Column(const Area& area, double points = 10) {
    // Taken before Line appends the block, so the size is the number the new block is about to
    // get. Header, Footer and Caption rely on the same order.
    result_.columns.push_back(static_cast<int>(blocks_.size()));
    return Line(Text(4), area, points);
  }
  // Every block is added here. Called directly, it leaves the block's number in none of the
  // result's lists, so the text is drawn but isn't marked as a column, header, footer or caption.
  Drawing& Line(const std::string& text, const Area& area, double points = 10) {
    TextStyle style;
    style.points = points;
    blocks_.push_back({.runs = {{text, style}},
                       .left = area.left,
                       .top = area.top,
                       .width = area.width,
                       .height = area.height,
                       .alignment = Alignment::kJustified});
    return *this;
  }

  // Cells of a table, row by row. Rules are drawn later.
  Drawing& Cells(const Area& area, int rows, int columns) {
    // Each cell's text is 16 points narrower than its share of the width, which keeps neighbouring
    // columns apart. The first column holds years and the others numbers: row 0, column 1 gives
    // 173 * 2 * 2 = 692.
    const double width = area.width / columns, height = area.height / rows;
    for (int row = 0; row < rows; ++row) {
      for (int column = 0; column < columns; ++column) {
        Line(column == 0 ? "Year " + std::to_string(1900 + row)
                         : std::to_string(173 * (row + 2) * (column + 1)),
             {area.left + column * width, area.top + row * height, width - 16, 14});
      }
    }
    return *this;
  }

  // What isn't body text.
  Drawing& Header(const std::string& text, const Area& area) {
    result_.headers.push_back(static_cast<int>(blocks_.size()));
    return Line(text, area, 8);
  }
  Drawing& Footer(const std::string& text, const Area& area) {
    result_.footers.push_back(static_cast<int>(blocks_.size()));
    return Line(text, area, 8);
  }
  Drawing& Caption(const std::string& text, const Area& area) {
    result_.captions.push_back(static_cast<int>(blocks_.size()));
    return Line(text, area, 8);
  }

  Drawing& Paint() {
    result_.page = DrawPage(setup_, blocks_);
    return *this;
  }

  // Areas count from the margins, so the margin is added before scaling; a negative top, as
  // headers have, reaches into it. Each edge is cut to a whole pixel by itself. At 300 dpi, 0.7
  // points are 2.9 pixels, so the edges of such a rule lie two or three pixels apart, depending on
  // where it starts.
  Rect BoxOf(const Area& area) const {
    const auto pixels = [this](double points) {
      return static_cast<int32_t>((points + setup_.margin) * setup_.dpi / 72);
    };
    return {pixels(area.left), pixels(area.top), pixels(area.left + area.width),
            pixels(area.top + area.height)};
  }

  // Shades of grey, as dots of a screen that grow, or as scattered pixels.
  enum class Screen { kDots, kGrain };
  // Call it after Paint. The box is noted in pixels, the unit in which zones are compared with it,
  // and its right and bottom edges belong to it.
  Drawing& Picture(const Area& area, Screen screen) {
    const Rect box = BoxOf(area);
    result_.pictures.push_back(box);
    uint32_t seed = 1;
    const double pitch = setup_.dpi / 60.0;
    for (int32_t y = box.top; y <= box.bottom; ++y) {
      for (int32_t x = box.left; x <= box.right; ++x) {
        const double across = (x - box.left) / static_cast<double>(box.Width());
        const double down = (y - box.top) / static_cast<double>(box.Height());
        // The share of pixels to be set, which drifts between 0.2 and 0.8 over the picture, so no
        // part of it becomes wholly black or wholly white.
        const double grey = 0.5 + 0.3 * std::sin(across * 9) * std::cos(down * 7);
        // Unsigned arithmetic wraps around, which this generator needs. The seed starts at 1 for
        // each picture, so the same area and resolution give the same grain on every run.
        seed = seed * 1664525 + 1013904223;
        // A threshold between 0 and 1 that rises and falls along both diagonals. As 4.44 is about
        // 2π/√2, each wave repeats after one pitch measured along its diagonal, which is 5 pixels
        // at 300 dpi. Where the grey is low, only the pixels around the lowest thresholds are set,
        // and these dots grow with the grey until they merge.
        const double dot =
            0.5 + 0.25 * (std::cos((x + y) * 4.44 / pitch) + std::cos((x - y) * 4.44 / pitch));
        // For grain, the top 24 bits of the seed make a number from 0 to just under 1. A grey of
        // 0.65 thus sets about 65 of 100 pixels, in no pattern.
        const double limit = screen == Screen::kDots ? dot : (seed >> 8) / double{1 << 24};
        // Written whether set or not, so the picture replaces whatever was drawn below it.
        result_.page.image.Set(x, y, grey > limit);
      }
    }
    return *this;
  }

  // The right and bottom rules start at the far edges of the area and so lie just outside it,
  // while the left and top ones lie inside.
  Drawing& Frame(const Area& area) {
    constexpr double kLine = 0.8;
    const auto [left, top, width, height] = area;
    return Rule({left, top, width, kLine})
        .Rule({left, top + height, width, kLine})
        .Rule({left, top, kLine, height})
        .Rule({left + width, top, kLine, height});
  }

  Drawing& Rule(const Area& area) {
    result_.page.image.Fill(BoxOf(area));
    return *this;
  }

  // Flips what is in the image at that moment, so the text has to be painted before. Inverting the
  // same area twice would restore it.
  Drawing& Invert(const Area& area) {
    const Rect box = BoxOf(area);
    result_.inverted.push_back(box);
    PageImage& image = result_.page.image;
    for (int32_t y = box.top; y <= box.bottom; ++y) {
      for (int32_t x = box.left; x <= box.right; ++x) image.Set(x, y, !image.Get(x, y));
    }
    return *this;
  }

  // Lets a chain of calls be passed directly where a ZoningPage is wanted. It moves the result
  // out, so a Drawing can be converted only once.
  operator ZoningPage() { return std::move(result_); }

 private:
  PageSetup setup_;
  std::vector<TextBlock> blocks_;
  ZoningPage result_;
};

ZoningPage Table(int dpi) {
  Drawing page("ruled table", dpi);
  page.Line("Yearly takings of the ferry", {0, 0, 460, 14});
  constexpr int kRows = 8, kColumns = 4;
  constexpr double kWidth = 110, kHeight = 24, kTop = 40;
  // Starts 8 points right of the rules and 6 below them, so no text touches a line: the first cell
  // spans 8 to 102 between rules at 0 and 110, and 46 to 60 between rules at 40 and 64.
  page.Cells({8, kTop + 6, kColumns * kWidth, kRows * kHeight}, kRows, kColumns);
  page.Column({0, 260, 460, 200}).Paint();
  // Both loops include the last index, as eight rows need nine rules and four columns need five.
  // They run after Paint, which would wipe them out.
  for (int row = 0; row <= kRows; ++row) {
    page.Rule({0, kTop + row * kHeight, kColumns * kWidth, 0.7});
  }
  for (int column = 0; column <= kColumns; ++column) {
    page.Rule({column * kWidth, kTop, 0.7, kRows * kHeight});
  }
  return page;
}

}  // namespace

std::vector<ZoningPage> DrawZoningPages(int dpi) {
  using enum Drawing::Screen;
  std::vector<ZoningPage> pages;
  // The temporary Drawing lives until the end of the whole statement, so the references its
  // methods return stay valid until push_back has taken the converted page.
  const auto page = [dpi](const char* name) { return Drawing(name, dpi); };
  pages.push_back(page("one column").Column({0, 0, 467, 600}).Paint());
  pages.push_back(page("two columns").Column({0, 0, 222, 700}).Column({244, 0, 222, 700}).Paint());
  pages.push_back(page("three columns")
                      .Column({0, 0, 144, 700}, 9)
                      .Column({161, 0, 144, 700}, 9)
                      .Column({322, 0, 144, 700}, 9)
                      .Paint());
  pages.push_back(page("headline over columns")
                      .Line("The ferry runs again", {0, 0, 467, 44}, 36)
                      .Column({0, 60, 222, 600})
                      .Column({244, 60, 222, 600})
                      .Paint());
  pages.push_back(page("picture beside text")
                      .Column({0, 0, 222, 700})
                      .Column({244, 240, 222, 460})
                      .Paint()
                      .Picture({244, 0, 222, 220}, kGrain));
  pages.push_back(page("halftone in the text")
                      .Column({0, 0, 467, 200})
                      .Line(Text(4), {0, 460, 467, 200})  // of the same column
                      .Paint()
                      .Picture({80, 230, 300, 200}, kDots));
  pages.push_back(Table(dpi));
  // The headline's area, from 8 to 38 points down, lies within the inverted strip of 0 to 44, and
  // the columns start below it at 70.
  pages.push_back(page("white on black")
                      .Line("News from the river", {20, 8, 420, 30}, 24)
                      .Column({0, 70, 222, 600})
                      .Column({244, 70, 222, 600})
                      .Paint()
                      .Invert({0, 0, 467, 44}));
  return pages;
}

std::vector<ZoningPage> DrawLayoutPages(int dpi) {
  using enum Drawing::Screen;
  std::vector<ZoningPage> pages;
  const auto page = [dpi](const char* name) { return Drawing(name, dpi); };
  // The second and third columns stop at 300 and go on at 400. The quotation stands in that gap
  // and crosses the space between them, from 171 to 456. Each part of a column is a block of its
  // own and begins the stock text anew.
  pages.push_back(page("newspaper")
                      .Line("The ferry runs again after the rain", {0, 0, 467, 40}, 26)
                      .Column({0, 50, 144, 640}, 9)
                      .Column({161, 50, 144, 250}, 9)
                      .Column({161, 400, 144, 290}, 9)
                      .Column({322, 50, 144, 250}, 9)
                      .Column({322, 400, 144, 290}, 9)
                      .Line("It would hold, he said, for a year or two. It had held for forty.",
                            {171, 320, 285, 60}, 18)
                      .Paint());
  // The outer columns are narrow beside the lead, down to 128, and widen below it, so the text
  // flows around the lead in steps.
  pages.push_back(page("lead")
                      .Line("The ferry runs again after the rain", {0, 0, 467, 40}, 26)
                      .Line("It would hold, he said, for a year or two. It had held for forty.",
                            {122, 52, 223, 60}, 15)
                      .Column({0, 50, 108, 78})
                      .Column({0, 128, 222, 500})
                      .Column({359, 50, 108, 78})
                      .Column({244, 128, 223, 500})
                      .Paint());
  // Each caption starts 7 points below its picture: the first picture ends at 425 with its caption
  // at 432, the second at 565 with its caption at 572.
  pages.push_back(page("paper")
                      .Header("Annals of the River, volume 12", {0, -30, 200, 12})
                      .Line("On ferries and ropes", {90, 0, 300, 30}, 22)
                      .Column({0, 50, 222, 200})
                      .Caption("Figure 1. The landing in August.", {0, 432, 222, 12})
                      .Column({0, 470, 222, 200})
                      .Column({244, 50, 222, 330})
                      .Caption("Figure 2. The landing in September.", {244, 572, 222, 12})
                      .Column({244, 610, 222, 60})
                      .Footer("117", {225, 725, 30, 12})
                      .Paint()
                      .Picture({0, 265, 222, 160}, kGrain)
                      .Picture({244, 395, 222, 170}, kGrain));
  pages.push_back(page("letter")
                      .Line("Marten & Sons", {0, -20, 300, 30}, 24)
                      .Line("Ferries since 1861", {0, 12, 300, 16}, 10)
                      .Line("Landing 4\nLower Town\n2 October 1903", {340, 60, 120, 50})
                      .Line("Dear Doctor,", {0, 140, 300, 16})
                      .Column({0, 170, 467, 300})
                      .Line("Yours faithfully,\nP. Marten", {0, 500, 200, 40})
                      .Footer("Marten & Sons, Landing 4, Lower Town", {130, 725, 220, 12})
                      .Paint());
  // Frames are drawn last and stand about 10 points outside the text they enclose.
  pages.push_back(page("form")
                      .Line("Application for a crossing", {0, 0, 467, 30}, 20)
                      .Column({10, 60, 447, 100})
                      .Column({10, 210, 200, 150})
                      .Column({254, 210, 200, 150})
                      .Column({10, 410, 447, 200})
                      .Paint()
                      .Frame({0, 50, 467, 130})
                      .Frame({0, 200, 220, 180})
                      .Frame({244, 200, 223, 180})
                      .Frame({0, 400, 467, 230}));
  pages.push_back(page("side column")
                      .Line("The rope", {130, 0, 330, 30}, 22)
                      .Column({0, 60, 100, 250}, 8)
                      .Column({130, 50, 337, 620}, 11)
                      .Paint());
  // With no lines drawn, only the gaps and the alignment of the cells show the table: six rows of
  // 16 points, each with text 14 high.
  pages.push_back(page("table without rules")
                      .Column({0, 0, 222, 380})
                      .Column({244, 0, 222, 380})
                      .Cells({0, 420, 467, 96}, 6, 4)
                      .Paint());
  ZoningPage table = Table(dpi);
  table.name = "table over the page";
  pages.push_back(std::move(table));
  return pages;
}

ZoningPage Worn(const ZoningPage& page, const Wear& wear, uint64_t seed) {
  ZoningPage worn = page;
  // Pictures, rules and inversions were drawn into the image after Paint, so the ink is taken
  // afresh from it; otherwise it would still hold the page as Paint left it. The call below is the
  // overload for a TextPage, not a recursion.
  worn.page.ink = GreyImage(page.page.image);
  worn.page = Worn(worn.page, wear, seed);
  return worn;
}

}  // namespace dorvane::testkit
