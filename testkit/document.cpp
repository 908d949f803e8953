/*
 * Draws a described document as a picture and gives the text that stands on it. Measures are in
 * points, 72 to an inch, and become pixels by the resolution. All parts are set and placed before
 * the canvas is made, since its height depends on where the lowest one ends. Then the paper is
 * painted, and for each part its ground and its ink, so later parts lie over earlier ones.
 */
#include "testkit/document.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <sstream>

namespace dorvane::testkit {
namespace {

// Empty pieces between separators are kept, but none follows a separator at the very end: "*a*"
// gives "" and "a".
std::vector<std::string> SplitAt(char separator, const std::string& text) {
  std::vector<std::string> pieces;
  std::istringstream stream(text);
  for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
  return pieces;
}

// Asterisks switch the emphasis on and off: "Total *12* due" becomes three runs, with "12" in the
// style for emphasis.
std::vector<TextRun> RunsOf(const std::string& text, const DocumentPart& part,
                            const Document& document) {
  std::vector<TextRun> runs;
  bool emphasised = false;
  for (const std::string& piece : SplitAt('*', text)) {
    const char* style = emphasised ? part.emphasis : part.style;
    // Has to come before empty pieces are skipped. Text that starts with an asterisk has an empty
    // first piece, which must still switch the style.
    emphasised = !emphasised;
    if (piece.empty()) continue;
    runs.push_back(
        {piece,
         {.font = InstalledFont(document.font, style), .points = document.points * part.size}});
  }
  return runs;
}

// Without tabs the whole text is one block. With them each cell is a block of its own, placed by
// its column's tab and its row, and the rows are 1.4 font sizes apart: 14 points for letters of
// 10.
std::vector<TextBlock> BlocksOf(const DocumentPart& part, const Document& document) {
  if (part.tabs.empty()) {
    return {{.runs = RunsOf(part.text, part, document), .alignment = part.alignment}};
  }
  constexpr double kRowHeight = 1.4, kWidestCell = 1000;
  std::vector<TextBlock> cells;
  double top = 0;
  for (const std::string& row : SplitAt('\n', part.text)) {
    const std::vector<std::string> texts = SplitAt('\t', row);
    for (size_t i = 0; i < texts.size(); ++i) {
      // Throws std::out_of_range if a row has more cells than the part has tabs.
      const double tab = part.tabs.at(i);
      TextBlock cell = {.runs = RunsOf(texts[i], part, document), .left = tab, .top = top};
      cell.width = kWidestCell;
      // A negative tab tells where the cell's right edge stands. For -300 the cell goes from -700
      // to 300, and its text is set against the right.
      if (tab < 0) {
        cell.left = -tab - kWidestCell;
        cell.alignment = Alignment::kRight;
      }
      if (!cell.runs.empty()) cells.push_back(cell);
    }
    top += document.points * part.size * kRowHeight;
  }
  return cells;
}

// A part at its place on the picture, in pixels.
struct PlacedPart {
  // Refers to the part in the caller's document, which must outlive it.
  const DocumentPart& part;
  TextPage page;
  int left, top;

  // Edges belong to the area, hence the -1; Paint counts on this.
  Rect Area() const { return {left, top, left + page.ink.width - 1, top + page.ink.height - 1}; }
};

// A share of 0 gives `from`, 1 gives `to`. Shares must lie between them, or the result may not fit
// a byte.
uint8_t Mixed(uint8_t from, uint8_t to, double share) {
  return static_cast<uint8_t>(std::lround(std::lerp(from, to, share)));
}

Colour Mixed(Colour from, Colour to, double share) {
  return {Mixed(from.red, to.red, share), Mixed(from.green, to.green, share),
          Mixed(from.blue, to.blue, share)};
}

// A picture of 32 bits a pixel that is painted on. What lies beyond its edges is cut off.
class Canvas {
 public:
  Canvas(int width, int height, int dpi)
      : picture_(pixCreate(width, height, 32)), width_(width), height_(height), dpi_(dpi) {}

  void Paper(Colour upper, Colour lower) {
    // Goes row by row from the upper colour towards the lower one, which the last row just misses.
    for (int y = 0; y < height_; ++y) {
      Fill({0, y, width_ - 1, y}, Mixed(upper, lower, 1.0 * y / height_));
    }
  }

  void Fill(const Rect& area, Colour colour) {
    Paint(area, [&](int, int, Colour) { return colour; });
  }

  // Black dots in aslant rows that are together as dark as `colour`.
  void Screen(const Rect& area, Colour colour) {
    constexpr double kPitch = 1.2;
    // The darkness is read from green alone, so this suits greys.
    const double share = 1 - colour.green / 255.0;
    // Makes the wave repeat every 1.2 points along x and y, which is 5 pixels at 300 dpi.
    const double turn = std::numbers::pi / kPitch * 72 / dpi_;
    Paint(area, [&](int x, int y, Colour) {
      const double wave = std::cos(turn * (x + y)) * std::cos(turn * (x - y));
      return Mixed(kWhite, kBlack, std::clamp(wave + 2 * share - 0.5, 0.0, 1.0));
    });
  }

  void Bars(const Rect& area) {
    constexpr double kWidth = 1.1;
    constexpr uint64_t kBlackOnes = 0x5A64D9C5A6B3659D;
    Paint(area, [&](int x, int, Colour) {
      // Bars are counted from the area's left edge, and each takes its colour from one bit of the
      // pattern, lowest first, starting over after 64. At 300 dpi a bar is about 4.6 pixels wide,
      // so it covers 4 or 5.
      const int bar = static_cast<int>((x - area.left) * 72 / kWidth / dpi_);
      return (kBlackOnes >> bar % 64 & 1) != 0 ? kBlack : kWhite;
    });
  }

  // Shades without an edge, and the grain of a camera.
  void Photograph(const Rect& area) {
    // A fixed start gives the same grain on each run. The numbers follow the order in which Paint
    // visits pixels, and rely on unsigned overflow to wrap.
    uint32_t seed = 1;
    Paint(area, [&](int x, int y, Colour) {
      const double across = 1.0 * (x - area.left) / area.Width();
      const double down = 1.0 * (y - area.top) / area.Height();
      seed = seed * 1664525 + 1013904223;
      // The top byte makes a grain from 0 to 0.1. Together with the waves the light stays between
      // 0.1 and 0.8.
      const double grain = (seed >> 24) / 2550.0;
      const double light = 0.4 + 0.3 * std::sin(9 * across) * std::cos(7 * down) + grain;
      return Mixed(kBlack, kWhite, std::clamp(light, 0.0, 1.0));
    });
  }

  void Disc(const Rect& area, Colour colour) {
    const double radius = std::min(area.Width(), area.Height()) / 2.0;
    Paint(area, [&](int x, int y, Colour ground) {
      const double away = std::hypot(x - area.MiddleX(), y - area.MiddleY());
      // The rim fades into the ground over one pixel: half a pixel inside the radius, both colours
      // count the same.
      return Mixed(ground, colour, std::clamp(radius - away, 0.0, 1.0));
    });
  }

  void Dashes(const Rect& area, Colour colour) {
    constexpr double kPitch = 4;  // points
    const bool is_row = area.Width() > area.Height();
    Paint(area, [&](int x, int y, Colour ground) {
      const int along = is_row ? x - area.left : y - area.top;
      // Counts half pitches, and the even ones are painted. At 144 dpi that is 4 pixels of colour,
      // then 4 of ground. Dashes follow the longer side, and a square has them going down.
      return static_cast<int>(along * 144 / kPitch / dpi_) % 2 == 0 ? colour : ground;
    });
  }

  // Mixes the colour into what is already there by how much of the pixel a letter covers, so the
  // ground must be painted before.
  void Ink(const PlacedPart& place, Colour colour) {
    Paint(place.Area(), [&](int x, int y, Colour ground) {
      const uint8_t covered = place.page.ink.Row(y - place.top)[x - place.left];
      return covered != 0 ? Mixed(ground, colour, covered / 255.0) : ground;
    });
  }

  // Leaves the canvas without a picture; nothing can be painted after this.
  PixPointer Take() { return std::move(picture_); }

 private:
  // Leptonica keeps red in the highest byte of a 32-bit pixel, then green and blue. The lowest
  // byte stays zero.
  static uint32_t PixelOf(Colour colour) {
    return uint32_t{colour.red} << 24 | uint32_t{colour.green} << 16 | uint32_t{colour.blue} << 8;
  }
  static Colour ColourOf(uint32_t pixel) {
    return {static_cast<uint8_t>(pixel >> 24), static_cast<uint8_t>(pixel >> 16),
            static_cast<uint8_t>(pixel >> 8)};
  }

  // `colour_at(x, y, colour)` answers what becomes of a pixel's colour.
  template <class ColourAt>
  void Paint(const Rect& area, const ColourAt& colour_at) {
    // Only the loops are cut to the picture. `colour_at` gets places on the whole canvas, so a
    // pattern cut at the edge keeps its course.
    for (int y = std::max(area.top, 0); y <= std::min(area.bottom, height_ - 1); ++y) {
      uint32_t* row =
          pixGetData(picture_.get()) + static_cast<ptrdiff_t>(y) * pixGetWpl(picture_.get());
      for (int x = std::max(area.left, 0); x <= std::min(area.right, width_ - 1); ++x) {
        row[x] = PixelOf(colour_at(x, y, ColourOf(row[x])));
      }
    }
  }

  PixPointer picture_;
  int width_, height_, dpi_;
};

void PaintGround(const PlacedPart& place, Colour paper, int line, Canvas& canvas) {
  const DocumentPart& part = place.part;
  const Rect area = place.Area();
  if (part.frame) {
    // A solid box, `line` pixels larger on each side. What is painted on the area next leaves that
    // rim.
    canvas.Fill({area.left - line, area.top - line, area.right + line, area.bottom + line},
                *part.frame);
  }
  if (part.filling == Filling::kDots) {
    canvas.Screen(area, part.ground.value_or(paper));
  } else if (part.filling == Filling::kBars) {
    canvas.Bars(area);
  } else if (part.filling == Filling::kPhotograph) {
    canvas.Photograph(area);
  } else if (part.filling == Filling::kDisc) {
    canvas.Disc(area, part.ground.value_or(kBlack));
  } else if (part.filling == Filling::kDashes) {
    canvas.Dashes(area, part.ground.value_or(kBlack));
  } else if (part.ground || part.frame) {
    // A frame without a ground of its own gets the paper's colour inside, or it would remain a
    // solid box.
    canvas.Fill(area, part.ground.value_or(paper));
  }
}

}  // namespace

DrawnDocument Draw(const Document& document, int dpi) {
  const auto pixels = [&](double points) {
    // At 300 dpi, 12 points are 50 pixels.
    return static_cast<int>(std::lround(points * dpi / 72));
  };
  std::vector<PlacedPart> placed;
  int bottom = pixels(document.margin);
  for (const DocumentPart& part : document.parts) {
    const double width =
        part.width > 0 ? part.width : document.width - 2 * document.margin - part.left;
    // A place of its own counts from the margin and comes first. A part beside another shares the
    // top of the one before, so there must be one. The rest go below all that is placed so far.
    const int top = part.top      ? pixels(document.margin + *part.top)
                    : part.beside ? placed.back().top
                                  : bottom + pixels(part.space);
    placed.push_back(
        {part,
         DrawPage({.width = width, .margin = part.padding, .dpi = dpi}, BlocksOf(part, document)),
         pixels(document.margin + part.left), top});
    // Keeps the lowest end, so a short part beside a tall one doesn't pull the next part up into
    // it. The 1 is there because an area includes its last row.
    bottom = std::max(bottom, placed.back().Area().bottom + 1);
  }

  Canvas canvas(pixels(document.width),
                std::max(pixels(document.least_height), bottom + pixels(document.margin)), dpi);
  canvas.Paper(document.paper, document.lower_paper.value_or(document.paper));
  DrawnDocument drawn;
  for (const PlacedPart& place : placed) {
    // Frames are 0.75 points thick, 3 pixels at 300 dpi, but at least one pixel at low
    // resolutions.
    PaintGround(place, document.paper, std::max(1, pixels(0.75)), canvas);
    canvas.Ink(place, place.part.ink.value_or(document.ink));
    // The text to expect has no asterisks, as they aren't drawn. Tabs and line breaks stay, and
    // each part ends its line.
    std::ranges::remove_copy(place.part.text + '\n', std::back_inserter(drawn.text), '*');
  }
  drawn.picture = canvas.Take();
  return drawn;
}

}  // namespace dorvane::testkit
