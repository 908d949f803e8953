#include "engine/api/row_input.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

uint8_t AcqReverseBits(uint8_t byte) {
  // Spreads the byte over 64 bits and gathers its bits from the other end.
  return static_cast<uint8_t>((byte * 0x0202020202ull & 0x010884422010ull) % 1023);
}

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
      return std::nullopt;
  }
}

}  // namespace

AcqRowInput::AcqRowInput(AcqInputFormat format, const RowLayout& layout, uint8_t* image)
    : format_(format), layout_(layout), image_(image) {
  if (const auto coding = FaxCodingOf(format)) {
    fax_.emplace(*coding, layout.width, layout.rows, layout.reverses_bits);
  } else {
    row_.resize(static_cast<size_t>(layout.source_stride));
  }
}

void AcqRowInput::StartStrip() {
  if (fax_) fax_->Restart();
}

int AcqRowInput::ReadRows(EngineStream& stream, int most) {
  int rows = 0;
  for (; rows < most && rows_read_ < layout_.rows; ++rows) {
    const Read read = ReadRow(stream);
    if (read == Read::kUndecodable) return Result(EngineError::kUndecodableImage);
    if (read == Read::kPaused) break;
    ++rows_read_;
  }
  // A run that goes on behind the last row belongs to another image than was announced.
  if (rows_read_ == layout_.rows && run_ > 0) return Result(EngineError::kUndecodableImage);
  return rows;
}

AcqRowInput::Read AcqRowInput::ReadRow(EngineStream& stream) {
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
  if (read != Read::kRow) return read;
  // Hosts may pad their rows further than the image does.
  std::memcpy(RowAt(rows_read_), row_.data(),
              static_cast<size_t>(std::min(layout_.source_stride, layout_.stride)));
  filled_ = 0;
  return read;
}

AcqRowInput::Read AcqRowInput::ReadPlain(EngineStream& stream) {
  const int32_t missing = layout_.source_stride - filled_;
  filled_ += static_cast<int32_t>(stream.Read(row_.data() + filled_, 1, missing));
  if (filled_ < layout_.source_stride) return Read::kPaused;
  if (layout_.reverses_bits) std::ranges::transform(row_, row_.begin(), AcqReverseBits);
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
      run_ = control >= 0 ? -(control + 1) : 1 - control;
      if (std::abs(run_) > layout_.source_stride - filled_) return Read::kUndecodable;
    } else if (run_ < 0) {
      row_[static_cast<size_t>(filled_++)] = static_cast<uint8_t>(byte);
      ++run_;
    } else {
      std::memset(row_.data() + filled_, byte, static_cast<size_t>(run_));
      filled_ += run_;
      run_ = 0;
    }
  }
  return Read::kRow;
}

// Runs may go on from one row into the next.
AcqRowInput::Read AcqRowInput::ReadCountedRuns(EngineStream& stream) {
  constexpr int kCountMark = 0xC0;
  while (filled_ < layout_.source_stride) {
    if (run_ > 0 && value_ >= 0) {
      const int32_t count = std::min(run_, layout_.source_stride - filled_);
      std::memset(row_.data() + filled_, ~value_, static_cast<size_t>(count));
      filled_ += count;
      run_ -= count;
      continue;
    }
    const int byte = stream.GetByte();
    if (byte < 0) return Read::kPaused;
    if (run_ == 0 && (byte & kCountMark) == kCountMark) {
      run_ = byte & ~kCountMark;
      value_ = -1;
    } else {
      run_ = std::max(run_, 1);
      value_ = byte;
    }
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
    default:
      return Read::kPaused;
  }
}

uint8_t* AcqRowInput::RowAt(int row) const {
  if (format_ == AcqInputFormat::kRowsBottomUp) row = layout_.rows - 1 - row;
  return image_ + int64_t{row} * layout_.stride;
}

}  // namespace dorvane
