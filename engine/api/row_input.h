// Turns the image data that a host delivers into the page's rows.
//
// The data may come in pieces that end anywhere, also in the middle of a row: reading pauses there
// and goes on with the next piece.
#ifndef DORVANE_ENGINE_API_ROW_INPUT_H_
#define DORVANE_ENGINE_API_ROW_INPUT_H_

#include <cstdint>
#include <optional>

#include "engine/zones/fax_decoder.h"

namespace dorvane {

class EngineStream;

enum class AcqInputFormat : int32_t {
  kModifiedHuffman = 1,
  kFaxTwoDimensional = 2,
  kFax = 3,
  kFaxAgain = 4,
  kFaxGroup4 = 5,
  kRows = 6,  // uncompressed, the top one first
  kRowsAgain = 7,
  kPackBits = 8,
  kCountedRuns = 11,  // a byte with both top bits set counts the next one; 0 is black
  kRowsBottomUp = 13,
};

struct RowLayout {
  int32_t width = 0;
  int32_t rows = 0;
  int32_t source_stride = 0;  // bytes of a row as it arrives
  int32_t stride = 0;         // bytes from one row of the image to the next
  bool reverses_bits = false;
};

class AcqRowInput {
 public:
  // `image` has room for all rows and is blank.
  AcqRowInput(AcqInputFormat format, const RowLayout& layout, uint8_t* image);

  // Reads up to `most` rows, as far as the stream goes. Returns their number, or kUndecodableImage.
  int ReadRows(EngineStream& stream, int most);

  int rows_read() const { return rows_read_; }

  // All rows are there, or the data has said that no more come.
  bool IsComplete() const { return has_ended_ || rows_read_ == layout_.rows; }

  // The next rows begin a new strip, which faxes code by itself.
  void StartStrip();

  // The top row of what has arrived.
  uint8_t* FirstRow() const;

 private:
  enum class Read { kRow, kPaused, kUndecodable };

  Read ReadRow(EngineStream& stream);
  Read ReadPlain(EngineStream& stream);
  Read ReadPackBits(EngineStream& stream);
  Read ReadCountedRuns(EngineStream& stream);
  Read ReadFax(EngineStream& stream);
  void Put(int value, int32_t count);
  void FinishRow();
  uint8_t* RowAt(int row) const;

  AcqInputFormat format_;
  RowLayout layout_;
  uint8_t* image_;
  int rows_read_ = 0;
  bool has_ended_ = false;

  int32_t filled_ = 0;  // bytes of the next row that have arrived
  int32_t run_ = 0;     // bytes that the current run still gives; below 0: literal ones
  int32_t count_ = -1;  // of a run whose value has not arrived; -1: there is none
  int value_ = 0;       // of the current run
  std::optional<CcittFaxDecoder> fax_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_ROW_INPUT_H_
