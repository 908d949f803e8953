// Turns fax data (ITU-T T.4 and T.6) into rows of pixels, one row at a call.
//
// The data may arrive in pieces that end anywhere: the decoder pauses, and the next call reads the
// row from its beginning. Where the coding marks the ends of lines, a damaged row shows the one
// above it, and reading goes on with the next.
#ifndef DORVANE_ENGINE_ZONES_FAX_DECODER_H_
#define DORVANE_ENGINE_ZONES_FAX_DECODER_H_

#include <cstddef>
#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/stream.h"

namespace dorvane {

enum class FaxCoding {
  kModifiedHuffman = 1,  // rows begin with a byte
  kGroup3TwoDimensional = 2,
  kGroup3 = 3,
  kGroup4 = 5,
};

enum class FaxResult {
  kRow,
  kPaused,  // until the stream has more
  kEnd,
  kUndecodable,
};

// The data that has arrived and isn't used up yet, as bits, the highest of a byte first. The bits
// behind it read as zeros.
class FaxInput {
 public:
  explicit FaxInput(bool reverses_bits) : reverses_bits_(reverses_bits) { Clear(); }

  void Clear();
  bool Read(EngineStream& stream);  // the next block; false when there is nothing now

  uint32_t Peek(int count) const;  // at most 32 bits
  void Skip(size_t count) { position_ += count; }
  size_t CountZeros() const;  // to the next 1, or to the end

  size_t position() const { return position_; }
  void GoTo(size_t position) { position_ = position; }
  size_t end() const { return end_; }

 private:
  bool reverses_bits_;
  EngineVector<uint8_t> bytes_;  // zeros behind the end
  size_t position_ = 0;
  size_t end_ = 0;
};

class CcittFaxDecoder {
 public:
  // Up to half of the rows may be damaged. `reverses_bits`: the data has the lowest bit first.
  CcittFaxDecoder(FaxCoding coding, int32_t width, int32_t rows, bool reverses_bits = false);

  // Writes the bytes that hold the row's pixels, 1 for black. `row_above` is null for the first.
  FaxResult DecodeRow(EngineStream& stream, uint8_t* row, const uint8_t* row_above);

  // At a new strip, which is coded by itself. What is left of the old one is dropped.
  void Restart();

 private:
  enum class Step { kDone, kCut, kDamaged, kEnd };

  bool HasEndsOfLines() const;
  Step ReadRow();
  Step SkipEndsOfLines();
  Step FindEndOfLine();
  Step WaitForMore(size_t zeros);
  bool ReadRuns();
  bool ReadByRowAbove();
  bool ReadRun(int32_t& x);
  void AddChange(int32_t x);
  void FinishRow();
  void Paint(uint8_t* row) const;

  FaxCoding coding_;
  int32_t width_;
  int32_t damaged_rows_left_;
  FaxInput input_;
  bool is_at_end_ = false;             // of the stream: missing bits are zeros
  bool is_lost_ = false;               // in a damaged row, looking for the next one
  bool is_one_dimensional_ = true;     // the next row of kGroup3TwoDimensional
  EngineVector<int32_t> changes_;      // where the colour changes in this row, white first
  EngineVector<int32_t> row_changes_;  // in the row before; the width follows three times
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_FAX_DECODER_H_
