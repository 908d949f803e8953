#include "testkit/zoning_pages.h"

#include <cmath>
#include <utility>

namespace dorvane::testkit {
namespace {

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

class Drawing {
 public:
  Drawing(std::string name, int dpi) : setup_(kA4) {
    result_.name = std::move(name);
    setup_.dpi = dpi;
  }

  // Text that fills its area and belongs to no other.
  Drawing& Column(const Area& area, double points = 10) {
    result_.columns.push_back(static_cast<int>(blocks_.size()));
    return Line(Text(4), area, points);
  }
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

  Drawing& Paint() {
    result_.page = DrawPage(setup_, blocks_);
    return *this;
  }

  Rect BoxOf(const Area& area) const {
    const auto pixels = [this](double points) {
      return static_cast<int32_t>((points + setup_.margin) * setup_.dpi / 72);
    };
    return {pixels(area.left), pixels(area.top), pixels(area.left + area.width),
            pixels(area.top + area.height)};
  }

  // Shades of grey, as dots of a screen that grow, or as scattered pixels.
  enum class Screen { kDots, kGrain };
  Drawing& Picture(const Area& area, Screen screen) {
    const Rect box = BoxOf(area);
    result_.pictures.push_back(box);
    uint32_t seed = 1;
    const double pitch = setup_.dpi / 60.0;
    for (int32_t y = box.top; y <= box.bottom; ++y) {
      for (int32_t x = box.left; x <= box.right; ++x) {
        const double across = (x - box.left) / static_cast<double>(box.Width());
        const double down = (y - box.top) / static_cast<double>(box.Height());
        const double grey = 0.5 + 0.3 * std::sin(across * 9) * std::cos(down * 7);
        seed = seed * 1664525 + 1013904223;
        const double dot =
            0.5 + 0.25 * (std::cos((x + y) * 4.44 / pitch) + std::cos((x - y) * 4.44 / pitch));
        const double limit = screen == Screen::kDots ? dot : (seed >> 8) / double{1 << 24};
        result_.page.image.Set(x, y, grey > limit);
      }
    }
    return *this;
  }

  Drawing& Rule(const Area& area) {
    result_.page.image.Fill(BoxOf(area));
    return *this;
  }

  Drawing& Invert(const Area& area) {
    const Rect box = BoxOf(area);
    result_.inverted.push_back(box);
    PageImage& image = result_.page.image;
    for (int32_t y = box.top; y <= box.bottom; ++y) {
      for (int32_t x = box.left; x <= box.right; ++x) image.Set(x, y, !image.Get(x, y));
    }
    return *this;
  }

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
  for (int row = 0; row < kRows; ++row) {
    for (int column = 0; column < kColumns; ++column) {
      page.Line(column == 0 ? "Year " + std::to_string(1900 + row)
                            : std::to_string(173 * (row + 2) * (column + 1)),
                {column * kWidth + 8, kTop + row * kHeight + 6, kWidth - 16, 14});
    }
  }
  page.Column({0, 260, 460, 200}).Paint();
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
  pages.push_back(page("white on black")
                      .Line("News from the river", {20, 8, 420, 30}, 24)
                      .Column({0, 70, 222, 600})
                      .Column({244, 70, 222, 600})
                      .Paint()
                      .Invert({0, 0, 467, 44}));
  return pages;
}

ZoningPage Worn(const ZoningPage& page, const Wear& wear, uint64_t seed) {
  ZoningPage worn = page;
  worn.page.ink = GreyImage(page.page.image);
  worn.page = Worn(worn.page, wear, seed);
  return worn;
}

}  // namespace dorvane::testkit
