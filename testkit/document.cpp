#include "testkit/document.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <sstream>

namespace dorvane::testkit {
namespace {

std::vector<std::string> SplitAt(char separator, const std::string& text) {
  std::vector<std::string> pieces;
  std::istringstream stream(text);
  for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
  return pieces;
}

std::vector<TextRun> RunsOf(const std::string& text, const DocumentPart& part,
                            const Document& document) {
  std::vector<TextRun> runs;
  bool emphasised = false;
  for (const std::string& piece : SplitAt('*', text)) {
    const char* style = emphasised ? part.emphasis : part.style;
    emphasised = !emphasised;
    if (piece.empty()) continue;
    runs.push_back(
        {piece,
         {.font = InstalledFont(document.font, style), .points = document.points * part.size}});
  }
  return runs;
}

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
      const double tab = part.tabs.at(i);
      TextBlock cell = {.runs = RunsOf(texts[i], part, document), .left = tab, .top = top};
      cell.width = kWidestCell;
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
  const DocumentPart& part;
  TextPage page;
  int left, top;

  int Right() const { return left + page.ink.width; }
  int Bottom() const { return top + page.ink.height; }
};

uint8_t Mixed(uint8_t from, uint8_t to, double share) {
  return static_cast<uint8_t>(std::lround(std::lerp(from, to, share)));
}

Colour Mixed(Colour from, Colour to, double share) {
  return {Mixed(from.red, to.red, share), Mixed(from.green, to.green, share),
          Mixed(from.blue, to.blue, share)};
}

// A picture of 32 bits a pixel that is painted on.
class Canvas {
 public:
  Canvas(int width, int height) : picture_(pixCreate(width, height, 32)) {}

  void Paper(Colour upper, Colour lower) {
    const int height = pixGetHeight(picture_.get());
    for (int y = 0; y < height; ++y) {
      Fill(0, y, pixGetWidth(picture_.get()), y + 1, Mixed(upper, lower, 1.0 * y / height));
    }
  }

  void Fill(int left, int top, int right, int bottom, Colour colour) {
    for (int y = std::max(top, 0); y < std::min(bottom, pixGetHeight(picture_.get())); ++y) {
      std::fill(Row(y) + std::max(left, 0), Row(y) + std::min(right, pixGetWidth(picture_.get())),
                PixelOf(colour));
    }
  }

  // Black dots whose rows lie aslant and `pitch` apart; together they are as dark as `colour`.
  void Screen(int left, int top, int right, int bottom, Colour colour, double pitch) {
    const double share = 1 - colour.green / 255.0;
    const double turn = std::numbers::pi / pitch;
    for (int y = top; y < bottom; ++y) {
      for (int x = left; x < right; ++x) {
        const double wave = std::cos(turn * (x + y)) * std::cos(turn * (x - y));
        Row(y)[x] = PixelOf(Mixed(kWhite, kBlack, std::clamp(wave + 2 * share - 0.5, 0.0, 1.0)));
      }
    }
  }

  void Ink(const GreyImage& ink, int left, int top, Colour colour) {
    for (int y = 0; y < ink.height; ++y) {
      uint32_t* to = Row(top + y) + left;
      for (int x = 0; x < ink.width; ++x) {
        const uint8_t covered = ink.Row(y)[x];
        if (covered != 0) to[x] = PixelOf(Mixed(ColourOf(to[x]), colour, covered / 255.0));
      }
    }
  }

  PixPointer Take() { return std::move(picture_); }

 private:
  static uint32_t PixelOf(Colour colour) {
    return uint32_t{colour.red} << 24 | uint32_t{colour.green} << 16 | uint32_t{colour.blue} << 8;
  }
  static Colour ColourOf(uint32_t pixel) {
    return {static_cast<uint8_t>(pixel >> 24), static_cast<uint8_t>(pixel >> 16),
            static_cast<uint8_t>(pixel >> 8)};
  }

  uint32_t* Row(int y) {
    return pixGetData(picture_.get()) + static_cast<ptrdiff_t>(y) * pixGetWpl(picture_.get());
  }

  PixPointer picture_;
};

}  // namespace

DrawnDocument Draw(const Document& document, int dpi) {
  constexpr double kScreenPitch = 1.2;
  const auto pixels = [&](double points) {
    return static_cast<int>(std::lround(points * dpi / 72));
  };
  std::vector<PlacedPart> placed;
  int bottom = pixels(document.margin);
  for (const DocumentPart& part : document.parts) {
    const double width =
        part.width > 0 ? part.width : document.width - 2 * document.margin - part.left;
    const int top = part.beside ? placed.back().top : bottom + pixels(part.space);
    placed.push_back(
        {part,
         DrawPage({.width = width, .margin = part.padding, .dpi = dpi}, BlocksOf(part, document)),
         pixels(document.margin + part.left), top});
    bottom = std::max(bottom, placed.back().Bottom());
  }

  Canvas canvas(pixels(document.width),
                std::max(pixels(document.least_height), bottom + pixels(document.margin)));
  canvas.Paper(document.paper, document.lower_paper.value_or(document.paper));
  DrawnDocument drawn;
  for (const PlacedPart& place : placed) {
    const int line = std::max(1, pixels(0.75));
    if (place.part.frame) {
      canvas.Fill(place.left - line, place.top - line, place.Right() + line, place.Bottom() + line,
                  *place.part.frame);
    }
    if (place.part.ground || place.part.frame) {
      canvas.Fill(place.left, place.top, place.Right(), place.Bottom(),
                  place.part.ground.value_or(document.paper));
    }
    if (place.part.is_screened) {
      canvas.Screen(place.left, place.top, place.Right(), place.Bottom(), *place.part.ground,
                    kScreenPitch * dpi / 72);
    }
    canvas.Ink(place.page.ink, place.left, place.top, place.part.ink.value_or(document.ink));
    std::ranges::remove_copy(place.part.text + '\n', std::back_inserter(drawn.text), '*');
  }
  drawn.picture = canvas.Take();
  return drawn;
}

}  // namespace dorvane::testkit
