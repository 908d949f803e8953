/*
 * Decodes image data that arrives in pieces, row by row, into a one-bit image that the caller
 * provides. ReadRows asks ReadRow for a single row at a time, and that goes to the fax decoder or
 * to one of three byte-wise readers. These keep their place in filled_, run_, count_ and value_,
 * so a row broken off by the end of a piece goes on at the same byte in the next call. ReadRows
 * alone moves on to the next row, by raising rows_read_ and setting filled_ back to 0.
 */
#include "engine/api/row_input.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "engine/bitmap/bit_rows.h"
#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

std::optional<FaxCoding> FaxCodingOf(AcqInputFormat format) {
  switch (format) {
    case AcqInputFormat::kModifiedHuffman:
      return FaxCoding::kModifiedHuffman;
    case AcqInputFormat::kFaxTwoDimensional:
      return FaxCoding::kGroup3TwoDimensional;
    case AcqInputFormat::kFax:
    case AcqInputFormat::kFaxAgain:
      return FaxCoding::kGroup3;
    case AcqInputFormat::kFaxGroup4:
      return FaxCoding::kGroup4;
    default:
      // Without a value the constructor leaves fax_ empty, and ReadRow then goes by format_
      // instead.
      return std::nullopt;
  }
}

}  // namespace

AcqRowInput::AcqRowInput(AcqInputFormat format, const RowLayout& layout, uint8_t* image)
    : format_(format), layout_(layout), image_(image) {
  if (const auto coding = FaxCodingOf(format)) {
    fax_.emplace(*coding, layout.width, layout.rows, layout.reverses_bits);
  }
}

void AcqRowInput::StartStrip() {
  // The byte-wise readers keep their state, so a half-filled row goes on across the border of a
  // strip.
  if (fax_) fax_->Restart();
}

int AcqRowInput::ReadRows(EngineStream& stream, int most) {
  const int rows_before = rows_read_;
  while (rows_read_ - rows_before < most && !IsComplete()) {
    const Read read = ReadRow(stream);
    if (read == Read::kUndecodable) return Result(EngineError::kUndecodableImage);
    // filled_ stays as it is, so the next call goes on within the same row.
    if (read == Read::kPaused) break;
    ++rows_read_;
    filled_ = 0;
  }
  // A run that goes on behind the last row belongs to another image than was announced.
  if (rows_read_ == layout_.rows && run_ > 0) return Result(EngineError::kUndecodableImage);
  return rows_read_ - rows_before;
}

AcqRowInput::Read AcqRowInput::ReadRow(EngineStream& stream) {
  // Fax rows don't pass through FinishRow; the decoder was given the width and the bit order
  // itself.
  if (fax_) return ReadFax(stream);
  Read read = Read::kUndecodable;
  switch (format_) {
    case AcqInputFormat::kRows:
    case AcqInputFormat::kRowsAgain:
    case AcqInputFormat::kRowsBottomUp:
      read = ReadPlain(stream);
      break;
    case AcqInputFormat::kPackBits:
      read = ReadPackBits(stream);
      break;
    case AcqInputFormat::kCountedRuns:
      read = ReadCountedRuns(stream);
      break;
    default:
      break;
  }
  if (read == Read::kRow) FinishRow();
  return read;
}

// Hosts may pad their rows further than the image does; what doesn't fit is dropped.
AcqRowInput::Read AcqRowInput::ReadPlain(EngineStream& stream) {
  uint8_t dropped[256];
  // With a stride of 216 and a source_stride of 500, 216 bytes are stored, then 256 and 28 are
  // read into `dropped`.
  while (filled_ < layout_.source_stride) {
    const int32_t room = layout_.stride - filled_;
    uint8_t* to = room > 0 ? RowAt(rows_read_) + filled_ : dropped;
    const int32_t most = room > 0 ? room : static_cast<int32_t>(sizeof(dropped));
    const int32_t wanted = std::min(layout_.source_stride - filled_, most);
    const auto read = static_cast<int32_t>(stream.Read(to, 1, wanted));
    filled_ += read;
    if (read < wanted) return Read::kPaused;
  }
  // Bits are reversed once the whole row is there; done piece by piece, bytes from before a pause
  // would be turned back again.
  if (layout_.reverses_bits) {
    uint8_t* row = RowAt(rows_read_);
    std::transform(row, row + std::min(filled_, layout_.stride), row, ReverseBits);
  }
  return Read::kRow;
}

// A control byte n from 0 to 127 brings n + 1 literal bytes, one from -1 to -127 repeats the next
// byte 1 - n times.
AcqRowInput::Read AcqRowInput::ReadPackBits(EngineStream& stream) {
  while (filled_ < layout_.source_stride) {
    const int byte = stream.GetByte();
    if (byte < 0) return Read::kPaused;
    if (run_ == 0) {
      const auto control = static_cast<int8_t>(byte);
      if (control == -128) continue;
      // Control 2 gives run_ = -3, which three literal bytes count up to 0. Control -2 gives 3,
      // and the next byte is stored three times at once.
      run_ = control >= 0 ? -(control + 1) : 1 - control;
      // Unlike counted runs, these must end within their row.
      if (std::abs(run_) > layout_.source_stride - filled_) return Read::kUndecodable;
    } else if (run_ < 0) {
      Put(byte, 1);
      ++run_;
    } else {
      Put(byte, run_);
      run_ = 0;
    }
  }
  return Read::kRow;
}

// Runs may go on from one row into the next.
AcqRowInput::Read AcqRowInput::ReadCountedRuns(EngineStream& stream) {
  constexpr int kCountMark = 0xC0;
  while (filled_ < layout_.source_stride) {
    if (run_ > 0) {
      // With 2 bytes left in the row, a run of 5 gives 2 here and keeps 3 for the next row.
      const int32_t count = std::min(run_, layout_.source_stride - filled_);
      // 0 is black as it arrives but blank in the image, so 0x00 is stored as 0xFF.
      Put(~value_, count);
      run_ -= count;
      continue;
    }
    const int byte = stream.GetByte();
    if (byte < 0) return Read::kPaused;
    // 0xC5 sets count_ to 5. The byte after it is then the value, even with both top bits set,
    // because count_ is no longer negative. A count of 0 uses up its value and stores nothing.
    if (count_ < 0 && (byte & kCountMark) == kCountMark) {
      count_ = byte & ~kCountMark;
      continue;
    }
    run_ = count_ < 0 ? 1 : count_;
    count_ = -1;
    value_ = byte;
  }
  return Read::kRow;
}

AcqRowInput::Read AcqRowInput::ReadFax(EngineStream& stream) {
  const uint8_t* above = rows_read_ > 0 ? RowAt(rows_read_ - 1) : nullptr;
  switch (fax_->DecodeRow(stream, RowAt(rows_read_), above)) {
    case FaxResult::kRow:
      return Read::kRow;
    case FaxResult::kUndecodable:
      return Read::kUndecodable;
    case FaxResult::kEnd:
      // The end is reported as a pause, and IsComplete then keeps ReadRows from asking for more.
      has_ended_ = true;
      break;
    case FaxResult::kPaused:
      break;
  }
  return Read::kPaused;
}

void AcqRowInput::Put(int value, int32_t count) {
  const int32_t stored = std::min(count, layout_.stride - filled_);
  if (stored > 0) {
    std::memset(RowAt(rows_read_) + filled_, value, static_cast<size_t>(stored));
  }
  // Bytes beyond the stride count too, as the readers measure a row by source_stride.
  filled_ += count;
}

// Behind the last pixel the margin begins, which is blank.
void AcqRowInput::FinishRow() {
  // A width of 1700 with a stride of 216 clears the bits 1700 to 1727.
  const int32_t end = 8 * layout_.stride;
  if (layout_.width < end) BitSpanClear(RowAt(rows_read_), layout_.width, end - 1);
}

uint8_t* AcqRowInput::FirstRow() const {
  // Bottom-up rows fill the image from its end: after 40 of 100 rows, the top one is at index 60.
  return format_ == AcqInputFormat::kRowsBottomUp ? RowAt(rows_read_ - 1) : image_;
}

uint8_t* AcqRowInput::RowAt(int row) const {
  if (format_ == AcqInputFormat::kRowsBottomUp) row = layout_.rows - 1 - row;
  // The product is formed in 64 bits, so the offset of a large image doesn't overflow.
  return image_ + int64_t{row} * layout_.stride;
}

}  // namespace dorvane
