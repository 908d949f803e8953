/*
 * Takes JPEGs apart at their markers and puts them together anew without decoding a pixel.
 * TakeJpegPart cuts one part after another from the front of a span, and both ways through the
 * code rest on it. StoredJpeg copies a whole JPEG without its notes and gathers size, colours and
 * profile on the way. JoinedJpeg makes one JPEG of several strips: JpegStrip splits each into head
 * and pixels, and the pixels are strung together behind a single head. Parts only point into the
 * bytes they were taken from, so these must outlive them.
 */
#include <algorithm>
#include <string_view>

#include "pictures/file_numbers.h"
#include "pictures/jpeg_orientation.h"
#include "pictures/stored_picture.h"

namespace dorvane {
namespace {

constexpr uint8_t kJpegMarker = 0xFF;

// A JPEG consists of parts that begin with a marker.
struct JpegPart {
  enum Kind : uint8_t {  // stands behind it
    kBaseline = 0xC0,
    kProgressive = 0xC2,
    kHuffmanTables = 0xC4,
    kReserved = 0xC8,
    kArithmeticTables = 0xCC,
    kLastFrame = 0xCF,
    kFirstRestart = 0xD0,
    kLastRestart = 0xD7,
    kStart = 0xD8,
    kEnd = 0xD9,
    kPixels = 0xDA,
    kRestarts = 0xDD,
    kResolution = 0xE0,
    kColourProfile = 0xE2,
    kInks = 0xEE,
    kLastNotes = 0xEF,
    kComment = 0xFE,
  };

  // The size and the colours of the picture.
  bool IsFrame() const {
    // 0xC4, 0xC8 and 0xCC lie in the midst of the frames' range without being frames.
    return kind >= kBaseline && kind <= kLastFrame && kind != kHuffmanTables && kind != kReserved &&
           kind != kArithmeticTables;
  }
  bool IsNote() const {
    // Colour profiles count as notes, too, so they have to be taken before notes are skipped.
    // Resolution and inks stay in the data.
    return kind == kComment || (kind > kResolution && kind <= kLastNotes && kind != kInks);
  }

  // Not a Kind, since files may have others than those listed.
  uint8_t kind;
  std::span<const uint8_t> bytes, content;  // all of them, and those of its header
};

// Markers of some kinds stand between pixels.
size_t SizeOfPixels(std::span<const uint8_t> jpeg) {
  // A 0xFF among pixels is followed by 0, and restarts belong to them as well. In FF FF D9 the
  // first FF still counts as pixels, and the search ends at the second. Without a marker all that
  // is left are pixels.
  for (auto i = jpeg.begin();; ++i) {
    i = std::find(i, jpeg.end(), kJpegMarker);
    if (jpeg.end() - i < 2) return jpeg.size();
    const uint8_t kind = i[1];
    const bool goes_on = kind == 0 || kind == kJpegMarker ||
                         (kind >= JpegPart::kFirstRestart && kind <= JpegPart::kLastRestart);
    if (!goes_on) return static_cast<size_t>(i - jpeg.begin());
  }
}

// The first one of what is left; the end where there is none.
JpegPart TakeJpegPart(std::span<const uint8_t>& left) {
  constexpr size_t kMarkerSize = 2, kHeader = 4;
  while (left.size() > 1 && left[0] == kJpegMarker && left[1] == kJpegMarker) {
    left = left.subspan(1);  // filled up
  }
  // Anything that can't be a part ends the JPEG, so callers need no other check for damage.
  if (left.size() < kHeader || left[0] != kJpegMarker || left[1] < JpegPart::kBaseline) {
    return {JpegPart::kEnd, {}, {}};
  }
  // The stated size counts its own two bytes but not the marker: FF DD 00 04 and two more bytes
  // make 6.
  size_t size = kMarkerSize + NumberAt(left, kMarkerSize, 2, ByteOrder::kHighFirst);
  // At least the header is taken, so that a stated size of 0 can't keep callers at the same place
  // forever; at most what is left.
  size = std::clamp(size, kHeader, left.size());
  JpegPart part = {left[1], {}, left.subspan(kHeader, size - kHeader)};
  // The stated size covers only the header of the pixels. Where they end has to be searched.
  if (part.kind == JpegPart::kPixels) size += SizeOfPixels(left.subspan(size));
  part.bytes = left.first(size);
  left = left.subspan(size);
  return part;
}

void TakeFrame(const JpegPart& frame, StoredPicture& picture) {
  const auto number = [&frame](size_t place, size_t size) {
    return static_cast<int32_t>(NumberAt(frame.content, place, size, ByteOrder::kHighFirst));
  };
  picture.bits = number(0, 1);
  picture.height = number(1, 2);
  picture.width = number(3, 2);
  picture.channels = number(5, 1);
  // Kinds from 0xC0 to 0xC2 pass. With any other, or a height of 0, the coding stays as it was,
  // which is kOther at first.
  const bool is_known = frame.kind <= JpegPart::kProgressive && picture.bits == 8 &&
                        picture.height > 0 && picture.channels != 2 && picture.channels <= 4;
  if (is_known) picture.coding = PictureCoding::kJpeg;
}

// A part of the profile stands behind its number and how many there are.
void TakeProfile(std::span<const uint8_t> content, std::vector<uint8_t>& profile) {
  // The length is given because the name ends with a zero, which would be lost otherwise.
  constexpr std::string_view kName("ICC_PROFILE\0", 12);
  constexpr size_t kHeader = kName.size() + 2;
  if (content.size() < kHeader || !std::equal(kName.begin(), kName.end(), content.begin())) return;
  content = content.subspan(kHeader);
  profile.insert(profile.end(), content.begin(), content.end());
}

// A strip of a picture that is a JPEG of its own.
struct JpegStrip {
  // Collects every part up to the pixels' header in the head, and what follows that header as the
  // pixels.
  explicit JpegStrip(std::span<const uint8_t> jpeg) {
    constexpr size_t kStart = 2, kHeight = 1, kFirstSampling = 7, kChannel = 3;
    std::span<const uint8_t> left = jpeg.subspan(std::min(kStart, jpeg.size()));
    for (JpegPart part = TakeJpegPart(left); part.kind != JpegPart::kEnd;
         part = TakeJpegPart(left)) {
      // The joined JPEG sets its own restarts, so a strip with some can't go in, nor one with
      // further parts behind its pixels. Having no pixels tells JoinedJpeg to give up.
      if (part.kind == JpegPart::kRestarts || !pixels.empty()) {
        pixels = {};
        return;
      }
      const uint8_t* const header_end = part.content.data() + part.content.size();
      head.insert(head.end(), part.bytes.data(), header_end);
      if (part.kind == JpegPart::kPixels) pixels = {header_end, &part.bytes.back() + 1};
      if (part.kind != JpegPart::kBaseline || part.content.size() < kFirstSampling) continue;
      TakeFrame(part, frame);
      // The frame's content was added last, so counting back from the head's end finds it; its
      // height stands behind one byte.
      height_place = head.size() - part.content.size() + kHeight;
      // Strips may differ in height, the last one above all. With zeros there, their heads can be
      // compared as a whole.
      std::fill_n(&head[height_place], 2, 0);
      for (size_t i = kFirstSampling; frame.channels > 1 && i < part.content.size();
           i += kChannel) {
        // The high half is the sampling across, the low half down: 0x22 makes blocks of 16 x 16.
        // With a single channel they stay 8 x 8.
        block_width = std::max(block_width, 8 * (part.content[i] >> 4));
        block_height = std::max(block_height, 8 * (part.content[i] & 15));
      }
    }
  }

  // Rounded up, as a block that is partly filled is coded whole: 30 rows in blocks of 16 are 2.
  int32_t RowsOfBlocks(int32_t height) const { return (height + block_height - 1) / block_height; }

  std::vector<uint8_t> head;  // all before the pixels; it tells no height
  size_t height_place = 0;    // in the head; 0: not a baseline JPEG
  StoredPicture frame;
  int32_t block_width = 8, block_height = 8;  // of the pixels that are coded together
  std::span<const uint8_t> pixels;            // none where they can't be joined with others
};

}  // namespace

// Where a strip begins, a marker tells that its pixels don't go on from those before.
std::vector<uint8_t> JoinedJpeg(std::span<const std::vector<uint8_t>> strips, int32_t height) {
  if (strips.size() < 2) return strips.empty() ? std::vector<uint8_t>() : strips.front();
  const JpegStrip first(strips.front());
  const int32_t strip_height = first.frame.height;
  // How many blocks lie between two restarts, one strip's worth: 100 x 32 pixels in blocks of 16 x
  // 16 are 7 * 2 = 14.
  const int32_t blocks = (first.frame.width + first.block_width - 1) / first.block_width *
                         first.RowsOfBlocks(strip_height);
  // Strips must end where blocks do, or filling would show between them. Both the number of blocks
  // and the height have just two bytes in the file.
  if (first.height_place == 0 || strip_height % first.block_height != 0 ||
      std::max(blocks, height) > UINT16_MAX) {
    return {};
  }
  const auto high = [](int32_t number) { return static_cast<uint8_t>(number >> 8); };
  const auto low = [](int32_t number) { return static_cast<uint8_t>(number); };
  std::vector<uint8_t> joined = {kJpegMarker, JpegPart::kStart, kJpegMarker, JpegPart::kRestarts, 0,
                                 4,           high(blocks),     low(blocks)};
  // The place was counted within the head, which now stands behind the start and the restarts.
  const size_t height_place = joined.size() + first.height_place;
  joined.insert(joined.end(), first.head.begin(), first.head.end());
  joined[height_place] = high(height);
  joined[height_place + 1] = low(height);
  uint8_t restart = JpegPart::kFirstRestart;
  for (const std::vector<uint8_t>& bytes : strips) {
    const JpegStrip strip(bytes);
    const int32_t rows = std::min(height, strip_height);
    // One head serves all strips, so their tables, width and channels must be the same. A last
    // strip may state more rows than are needed, but not more rows of blocks: for 4 rows in blocks
    // of 8 it may state 8, not 32.
    if (rows == 0 || strip.pixels.empty() || strip.head != first.head ||
        strip.RowsOfBlocks(strip.frame.height) != strip.RowsOfBlocks(rows)) {
      return {};
    }
    joined.insert(joined.end(), strip.pixels.begin(), strip.pixels.end());
    height -= rows;
    // Nothing stands between the last pixels and the end, which StoredJpeg adds.
    if (height == 0) continue;
    joined.insert(joined.end(), {kJpegMarker, restart});
    // Restarts count from 0xD0 to 0xD7 and begin again.
    restart = restart == JpegPart::kLastRestart ? JpegPart::kFirstRestart : restart + 1;
  }
  return joined;
}

// Files of telephones go on behind the picture, with others that have notes of their own.
StoredPicture StoredJpeg(std::span<const uint8_t> jpeg) {
  StoredPicture picture = {.orientation = JpegOrientation(jpeg), .has_loss = true};
  picture.data.reserve(jpeg.size());
  picture.data = {kJpegMarker, JpegPart::kStart};
  bool has_inks = false, has_pixels = false;
  // The data hold just the start so far, so their size is also what to skip in the file.
  std::span<const uint8_t> left = jpeg.subspan(std::min(picture.data.size(), jpeg.size()));
  for (JpegPart part = TakeJpegPart(left); part.kind != JpegPart::kEnd; part = TakeJpegPart(left)) {
    if (part.IsFrame()) TakeFrame(part, picture);
    // Has to come before notes are skipped, as the profile is one of them and goes on only in its
    // own field.
    if (part.kind == JpegPart::kColourProfile) TakeProfile(part.content, picture.profile);
    has_inks |= part.kind == JpegPart::kInks;
    has_pixels |= part.kind == JpegPart::kPixels;
    if (part.IsNote()) continue;
    picture.data.insert(picture.data.end(), part.bytes.begin(), part.bytes.end());
  }
  picture.data.insert(picture.data.end(), {kJpegMarker, JpegPart::kEnd});
  picture.is_negative = has_inks && picture.channels == 4;
  // The frame comes before the pixels and may have set the coding already; damage in between ends
  // the loop early.
  if (!has_pixels) picture.coding = PictureCoding::kOther;
  return picture;
}

}  // namespace dorvane
