// Fax rows after ITU-T T.4 and T.6. A row is coded from the places where its colour changes.
#include <algorithm>
#include <array>
#include <string_view>

#include "engine/bitmap/bit_rows.h"
#include "engine/output/picture_coders.h"
#include "engine/zones/fax_codes.h"

namespace dorvane {
namespace {

struct FaxCode {
  constexpr FaxCode() = default;
  constexpr FaxCode(std::string_view code) : length(static_cast<int>(code.size())) {
    for (const char bit : code) bits = bits << 1 | (bit == '1');
  }

  uint32_t bits = 0;
  int length = 0;
};

constexpr int32_t kLongRun = 64;       // runs from here on take more than one code
constexpr int32_t kLongestRun = 2560;  // that has a code

struct RunCodes {
  constexpr explicit RunCodes(const FaxRunCodes& codes) {
    std::ranges::copy(codes.short_runs, short_runs.begin());
    // Entry i is for 64 * i pixels.
    std::ranges::copy(codes.long_runs, long_runs.begin() + 1);
    std::ranges::copy(kFaxLongestRuns, long_runs.begin() + 1 + codes.long_runs.size());
  }

  std::array<FaxCode, kLongRun> short_runs;
  std::array<FaxCode, kLongestRun / kLongRun + 1> long_runs;
};

constexpr RunCodes kWhiteRuns(kFaxWhiteRuns), kBlackRuns(kFaxBlackRuns);
constexpr FaxCode kPass(kFaxPass), kHorizontal(kFaxHorizontal), kEndOfLine(kFaxEndOfLine);
constexpr auto kVertical = [] {
  std::array<FaxCode, kFaxVertical.size()> codes;
  std::ranges::copy(kFaxVertical, codes.begin());
  return codes;
}();

class BitWriter {
 public:
  explicit BitWriter(EngineVector<uint8_t>& bytes) : bytes_(bytes) {}

  void Add(FaxCode code) {
    bits_ = bits_ << code.length | code.bits;
    pending_ += code.length;
    for (; pending_ >= 8; pending_ -= 8) {
      bytes_.push_back(static_cast<uint8_t>(bits_ >> (pending_ - 8)));
    }
  }

  // Fills the last byte with zeros.
  void FaxBitsFlush() { AddZeros((8 - pending_) % 8); }

  // So that it ends with a byte.
  void FaxEolAlignedWrite() {
    AddZeros((16 - (pending_ + kEndOfLine.length) % 8) % 8);
    Add(kEndOfLine);
  }

 private:
  void AddZeros(int count) {
    FaxCode zeros;
    zeros.length = count;
    Add(zeros);
  }

  EngineVector<uint8_t>& bytes_;
  uint64_t bits_ = 0;
  int pending_ = 0;  // of the lowest bits
};

// Where a row changes its colour, white first: even entries begin black runs, odd ones white runs.
// The width follows three times, for whoever looks ahead.
using Changes = EngineVector<int32_t>;

void EndChanges(Changes& changes, int32_t width) {
  changes.insert(changes.end(), 3, width);
}

void RowRunsExtract(const uint8_t* row, int32_t width, Changes& changes) {
  changes.clear();
  BitRowVisitRuns(row, 0, width, [&](int32_t first, int32_t last) {
    changes.push_back(first);
    if (last + 1 < width) changes.push_back(last + 1);
  });
  EndChanges(changes, width);
}

void FaxRunCode(BitWriter& bits, bool is_black, int32_t length) {
  const RunCodes& codes = is_black ? kBlackRuns : kWhiteRuns;
  for (; length >= kLongestRun; length -= kLongestRun) bits.Add(codes.long_runs.back());
  if (length >= kLongRun) bits.Add(codes.long_runs[static_cast<size_t>(length / kLongRun)]);
  bits.Add(codes.short_runs[static_cast<size_t>(length % kLongRun)]);
}

void FaxRow(BitWriter& bits, const Changes& changes, int32_t width) {
  int32_t x = 0;
  for (size_t i = 0; x < width; x = changes[i++]) FaxRunCode(bits, i % 2 == 1, changes[i] - x);
}

// The next change in the row above: the first one behind x that begins a run of the other colour.
size_t FindAbove(const Changes& above, size_t i, int32_t x, bool is_black, int32_t width) {
  while (i > 0 && above[i - 1] > x) --i;
  while (above[i] <= x && above[i] < width) ++i;
  return i % 2 == size_t{is_black} ? i : i + 1;
}

// Codes the row by how far its changes are from those of the row above.
void FaxT6Row(BitWriter& bits, const Changes& changes, const Changes& above, int32_t width) {
  constexpr int32_t kReach = kVertical.size() / 2;
  int32_t x = -1;  // a change at column 0 lies behind it
  bool is_black = false;
  for (size_t next = 0, i = 0; x < width;) {
    i = FindAbove(above, i, x, is_black, width);
    const int32_t change = changes[next];
    const int32_t offset = change - above[i];
    if (above[i + 1] < change) {
      bits.Add(kPass);
      x = above[i + 1];
    } else if (-kReach <= offset && offset <= kReach) {
      bits.Add(kVertical[static_cast<size_t>(offset + kReach)]);
      x = change;
      is_black = !is_black;
      ++next;
    } else {
      bits.Add(kHorizontal);
      FaxRunCode(bits, is_black, change - std::max(x, 0));
      FaxRunCode(bits, !is_black, changes[next + 1] - change);
      x = changes[next + 1];
      next += 2;
    }
  }
}

}  // namespace

void FaxStripEncode(const PackedRows& strip, PictureCompression compression,
                    EngineVector<uint8_t>& coded) {
  BitWriter bits(coded);
  Changes changes, above;
  EndChanges(above, strip.width);  // a white row
  if (compression == PictureCompression::kGroup3) bits.Add(kEndOfLine);
  if (compression == PictureCompression::kGroup3Aligned) bits.FaxEolAlignedWrite();
  for (int32_t y = 0; y < strip.count; ++y) {
    RowRunsExtract(strip.Row(y), strip.width, changes);
    switch (compression) {
      case PictureCompression::kGroup4:
        FaxT6Row(bits, changes, above, strip.width);
        changes.swap(above);
        break;
      case PictureCompression::kGroup3:
        FaxRow(bits, changes, strip.width);
        bits.Add(kEndOfLine);
        break;
      case PictureCompression::kGroup3Aligned:
        FaxRow(bits, changes, strip.width);
        bits.FaxEolAlignedWrite();
        break;
      default:
        FaxRow(bits, changes, strip.width);
        bits.FaxBitsFlush();
        break;
    }
  }
  if (compression == PictureCompression::kGroup4) {
    bits.Add(kEndOfLine);
    bits.Add(kEndOfLine);
  }
  bits.FaxBitsFlush();
}

}  // namespace dorvane
