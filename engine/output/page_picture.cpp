/*
 * Cuts a rectangle out of the page's one-bit image and writes its rows to a stream, as raw bytes
 * or as Ascii85 text. PdfPictureBoxClip fits a box to the page, and PdfPictureData writes nothing
 * for a box that is not wholly within it. Both need a loaded image of depth 1.
 */
#include "engine/output/page_picture.h"

#include <algorithm>
#include <array>

#include "engine/bitmap/bit_rows.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

bool HasPixels() {
  return StateHasAny(EngineState::kImageLoaded) && CurrentPage().pixel_depth == 1;
}

bool IsWithinPage(const Rect& box) {
  const Rect page = CurrentPage().Box();
  return page.left <= box.left && box.left <= box.right && box.right <= page.right &&
         page.top <= box.top && box.top <= box.bottom && box.bottom <= page.bottom;
}

int WriteAll(std::span<const uint8_t> bytes, EngineStream& stream) {
  return static_cast<int>(stream.Write(bytes.data(), 1, static_cast<int32_t>(bytes.size())));
}

}  // namespace

bool PdfPictureBoxClip(Rect& box) {
  if (!HasPixels()) return false;
  const Rect page = CurrentPage().Box();
  box = {std::max(box.left, page.left), std::max(box.top, page.top),
         std::min(box.right, page.right), std::min(box.bottom, page.bottom)};
  // A box beside the page comes out with its edges crossed and fails here, though it has been
  // changed.
  return IsWithinPage(box);
}

int PdfPictureData(const Rect& box, EngineStream& stream, PagePictureForm form,
                   int32_t& bytes_per_row) {
  if (!HasPixels() || !IsWithinPage(box)) return 0;
  // Rows fill whole bytes: 17 pixels take 3.
  bytes_per_row = (box.Width() + 7) / 8;
  EngineVector<uint8_t> rows(static_cast<size_t>(bytes_per_row) *
                             static_cast<size_t>(box.Height()));
  uint8_t* row = rows.data();
  for (int32_t y = box.top; y <= box.bottom; ++y, row += bytes_per_row) {
    BitSpanAdd(CurrentPage().Row(y), box.left, box.right, row, 0);
  }
  if (form.is_inverted) {
    // The unused bits at the end of each row are inverted too.
    for (uint8_t& byte : rows) byte = static_cast<uint8_t>(~byte);
  }
  if (!form.is_ascii85) return WriteAll(rows, stream);
  EngineVector<uint8_t> text;
  Ascii85Encode(rows, text);
  text.insert(text.end(), {'~', '>'});
  return WriteAll(text, stream);
}

void Ascii85Encode(std::span<const uint8_t> bytes, EngineVector<uint8_t>& text) {
  constexpr size_t kGroup = 4;
  text.reserve(text.size() + bytes.size() / kGroup * 5 + 5);
  for (size_t i = 0; i < bytes.size(); i += kGroup) {
    const size_t count = std::min(bytes.size() - i, kGroup);
    uint32_t value = 0;
    for (size_t k = 0; k < kGroup; ++k) value = value << 8 | (k < count ? bytes[i + k] : 0U);
    // Four zero bytes shorten to one letter. A shorter group may not, as its length would be lost.
    if (value == 0 && count == kGroup) {
      text.push_back('z');
      continue;
    }
    std::array<uint8_t, kGroup + 1> digits;
    for (size_t k = digits.size(); k-- > 0; value /= 85) {
      digits[k] = static_cast<uint8_t>('!' + value % 85);
    }
    // A group of n bytes gives n + 1 digits: a last byte of 255 is padded with zeros and becomes
    // "rr".
    text.insert(text.end(), digits.begin(), digits.begin() + static_cast<ptrdiff_t>(count) + 1);
  }
}

}  // namespace dorvane
