#include "host/unread_ink.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int32_t kCell = 8;  // pixels: a byte of a row

// The page's ink from afar.
class InkCells {
 public:
  InkCells() {
    const PageRecord& page = CurrentPage();
    cells_.resize(static_cast<size_t>(width_) * static_cast<size_t>(height_));
    for (int32_t y = 0; y < page.height; ++y) {
      const uint8_t* const row = page.Row(y);
      for (int32_t x = 0; x < width_; ++x) At(x, y / kCell) |= row[x] != 0;
    }
  }

  // With the cells that the box touches.
  void Clear(const Rect& box) {
    if (box.IsEmpty()) return;
    for (int32_t y = std::max(box.top / kCell, 0); y <= std::min(box.bottom / kCell, height_ - 1);
         ++y) {
      for (int32_t x = std::max(box.left / kCell, 0); x <= std::min(box.right / kCell, width_ - 1);
           ++x) {
        At(x, y) = 0;
      }
    }
  }

  // Takes the shapes out, one by one; strokes that nearly touch are one. Empty when none is left.
  Rect TakeShape() {
    for (; next_ < cells_.size(); ++next_) {
      if (cells_[next_] != 0) return TakeFrom(static_cast<int32_t>(next_));
    }
    return {};
  }

  bool IsAtEdge(const Rect& shape) const {
    return shape.left < kCell || shape.top < kCell || shape.right >= (width_ - 1) * kCell ||
           shape.bottom >= (height_ - 1) * kCell;
  }

 private:
  uint8_t& At(int32_t x, int32_t y) { return cells_[static_cast<size_t>(y * width_ + x)]; }

  Rect TakeFrom(int32_t cell) {
    constexpr int32_t kNear = 2;  // cells
    Rect shape;
    EngineVector<int32_t> waiting = {cell};
    cells_[static_cast<size_t>(cell)] = 0;
    while (!waiting.empty()) {
      const int32_t x = waiting.back() % width_, y = waiting.back() / width_;
      waiting.pop_back();
      BoxUnion(shape, {x * kCell, y * kCell, x * kCell + kCell - 1, y * kCell + kCell - 1});
      for (int32_t below = std::max(y - kNear, 0); below <= std::min(y + kNear, height_ - 1);
           ++below) {
        for (int32_t aside = std::max(x - kNear, 0); aside <= std::min(x + kNear, width_ - 1);
             ++aside) {
          if (At(aside, below) == 0) continue;
          At(aside, below) = 0;
          waiting.push_back(below * width_ + aside);
        }
      }
    }
    return shape;
  }

  const int32_t width_ = (CurrentPage().width + kCell - 1) / kCell;
  const int32_t height_ = (CurrentPage().height + kCell - 1) / kCell;
  EngineVector<uint8_t> cells_;
  size_t next_ = 0;
};

bool Holds(const Rect& outer, const Rect& inner) {
  return !inner.IsEmpty() && outer.left <= inner.left && inner.right <= outer.right &&
         outer.top <= inner.top && inner.bottom <= outer.bottom;
}

template <class Visit>
void ForEachLine(const DocPage& page, Visit visit) {
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      visit(*line);
    }
  }
}

}  // namespace

Rect LineBox(const DocLine& line) {
  Rect box;
  if (line.IsDeleted()) return box;
  for (const DocChar& character : LineCharacters(line)) {
    if (character.box.left >= 0) BoxUnion(box, character.box);
  }
  return box;
}

StrayLetters::StrayLetters(const DocPage& page) {
  EngineVector<int32_t> heights;
  ForEachLine(page, [&heights](const DocLine& line) { heights.push_back(LineBox(line).Height()); });
  if (!heights.empty()) usual_height_ = Median(heights);
}

bool StrayLetters::Are(const DocLine& line) const {
  constexpr int32_t kMost = 4, kDoubt = 900, kFarLarger = 3;
  int32_t characters = 0, confidence = 0;
  for (const DocChar& character : LineCharacters(line)) {
    ++characters;
    confidence += character.confidence;
  }
  return characters <= kMost &&
         (confidence < kDoubt * characters || LineBox(line).Height() > kFarLarger * usual_height_);
}

std::vector<Rect> FindUnreadInk(const DocPage& page, const std::vector<Rect>& pictures) {
  constexpr int32_t kAround = 4;                          // pixels beside a letter that are its own
  constexpr int32_t kLeastWidth = 30, kLeastHeight = 15;  // hundredths of an inch
  const PageRecord& image = CurrentPage();
  if (!PageHasPixels()) return {};
  InkCells ink;
  const StrayLetters stray(page);
  ForEachLine(page, [&](const DocLine& line) {
    if (stray.Are(line)) return;
    for (const DocChar& letter : LineCharacters(line)) {
      const Rect& box = letter.box;
      if (box.left < 0 || letter.code == kUnrecognisedCode) continue;
      ink.Clear({box.left - kAround, box.top - kAround, box.right + kAround, box.bottom + kAround});
    }
  });
  for (const Rect& picture : pictures) ink.Clear(picture);
  std::vector<Rect> shapes;
  for (Rect shape = ink.TakeShape(); !shape.IsEmpty(); shape = ink.TakeShape()) {
    const bool is_large = 100 * shape.Width() >= kLeastWidth * image.x_resolution &&
                          100 * shape.Height() >= kLeastHeight * image.y_resolution &&
                          shape.Height() > 2 * stray.usual_height();
    if (!is_large || ink.IsAtEdge(shape)) continue;
    bool has_text = false;
    ForEachLine(page, [&](const DocLine& line) {
      has_text |= !stray.Are(line) && Holds(shape, LineBox(line));
    });
    if (!has_text) shapes.push_back(shape);
  }
  return shapes;
}

}  // namespace dorvane
