/*
 * Decodes each row into a list of the columns where the colour changes, and paints the bits from
 * that list. DecodeRow drives the steps: ReadRow for a row, FindEndOfLine after damage. A step
 * that runs out of bits returns kCut, and DecodeRow fetches a block and tries again, so a cut row
 * is read anew from its first code. The finished list becomes row_changes_, to which the next row
 * may refer.
 */
#include "engine/zones/fax_decoder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <span>
#include <string_view>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/zones/fax_codes.h"

namespace dorvane {
namespace {

constexpr int32_t kBlockBytes = 8192;
// Peek loads eight bytes from the byte it stands in, so there must be some to touch at the end and
// a little behind it.
constexpr size_t kBytesBehindEnd = 16;

// Codes are looked up by the bits that come next, as many as the longest code has.
template <typename Meaning, int kBits>
struct CodeTable {
  struct Entry {
    Meaning meaning = {};
    uint8_t length = 0;  // 0 for what is no code
  };

  // Every index that begins with the code gets it: in a table of 7 bits, 001 fills the 16 entries
  // from 16 to 31. The length tells how many of the peeked bits belong to the code.
  constexpr void Add(std::string_view code, Meaning meaning) {
    size_t first = 0;
    for (const char bit : code) first = 2 * first + (bit == '1' ? 1 : 0);
    const size_t free_bits = kBits - code.size();
    for (size_t rest = 0; rest < size_t{1} << free_bits; ++rest) {
      entries[(first << free_bits) + rest] = {meaning, static_cast<uint8_t>(code.size())};
    }
  }

  const Entry& Next(const FaxInput& input) const { return entries[input.Peek(kBits)]; }

  std::array<Entry, size_t{1} << kBits> entries = {};
};

constexpr int kLongestRunCode = 13;
using RunTable = CodeTable<int16_t, kLongestRunCode>;

// The place in the lists gives the run: short codes count by 1, long ones by 64 from where the
// short ones end. A list out of order would give wrong lengths.
constexpr RunTable MakeRunTable(const FaxRunCodes& codes) {
  RunTable table;
  int16_t run = 0;
  for (const std::string_view code : codes.short_runs) table.Add(code, run++);
  for (const std::span<const std::string_view> long_runs :
       {std::span<const std::string_view>(codes.long_runs),
        std::span<const std::string_view>(kFaxLongestRuns)}) {
    for (const std::string_view code : long_runs) {
      table.Add(code, run);
      run += 64;
    }
  }
  return table;
}
constexpr std::array<RunTable, 2> kRuns = {MakeRunTable(kFaxWhiteRuns),
                                           MakeRunTable(kFaxBlackRuns)};

struct Mode {
  enum Kind : int8_t { kPass, kHorizontal, kVertical } kind;
  int8_t offset;
};
using ModeTable = CodeTable<Mode, 7>;

constexpr ModeTable MakeModeTable() {
  ModeTable table;
  table.Add(kFaxPass, {Mode::kPass, 0});
  table.Add(kFaxHorizontal, {Mode::kHorizontal, 0});
  int8_t offset = -3;
  for (const std::string_view code : kFaxVertical) table.Add(code, {Mode::kVertical, offset++});
  return table;
}
constexpr ModeTable kModes = MakeModeTable();

constexpr size_t kZerosOfEndOfLine = kFaxEndOfLine.size() - 1;

}  // namespace

// --- The input ---

void FaxInput::Clear() {
  bytes_.assign(kBytesBehindEnd, 0);
  position_ = end_ = 0;
}

bool FaxInput::Read(EngineStream& stream) {
  const size_t used = std::min(position_, end_) / 8;
  bytes_.erase(bytes_.begin(), bytes_.begin() + static_cast<ptrdiff_t>(used));
  position_ -= 8 * used;
  const size_t kept = end_ / 8 - used;
  bytes_.resize(kept + kBlockBytes + kBytesBehindEnd);
  const uint32_t read = std::min<uint32_t>(stream.Read(&bytes_[kept], 1, kBlockBytes), kBlockBytes);
  bytes_.resize(kept + read);
  if (reverses_bits_) {
    std::transform(bytes_.begin() + static_cast<ptrdiff_t>(kept), bytes_.end(),
                   bytes_.begin() + static_cast<ptrdiff_t>(kept), ReverseBits);
  }
  end_ = 8 * bytes_.size();
  bytes_.resize(bytes_.size() + kBytesBehindEnd);
  return read > 0;
}

uint32_t FaxInput::Peek(int count) const {
  uint64_t bits;
  std::memcpy(&bits, &bytes_[position_ / 8], sizeof(bits));
  // The swap puts the first byte highest. At position 10, loading starts with the second byte and
  // 2 bits are shifted out. `count` must not be 0, as a shift by 64 is undefined.
  return static_cast<uint32_t>(__builtin_bswap64(bits) << position_ % 8 >> (64 - count));
}

size_t FaxInput::CountZeros() const {
  size_t bit = position_;
  while (bit < end_) {
    const auto rest = static_cast<uint8_t>(bytes_[bit / 8] << bit % 8);
    if (rest != 0) return bit + static_cast<size_t>(std::countl_zero(rest)) - position_;
    bit = (bit / 8 + 1) * 8;
  }
  return std::max(end_, position_) - position_;
}

// --- Rows ---

CcittFaxDecoder::CcittFaxDecoder(FaxCoding coding, int32_t width, int32_t rows, bool reverses_bits)
    : coding_(coding), width_(width), damaged_rows_left_(rows / 2), input_(reverses_bits) {
  Restart();
}

// Leaves a white row as the one above, with no change before the width. The count of damaged rows
// isn't renewed: it holds for all strips together.
void CcittFaxDecoder::Restart() {
  input_.Clear();
  is_lost_ = false;
  is_one_dimensional_ = true;
  changes_.clear();
  FinishRow();
}

bool CcittFaxDecoder::HasEndsOfLines() const {
  return coding_ == FaxCoding::kGroup3 || coding_ == FaxCoding::kGroup3TwoDimensional;
}

FaxResult CcittFaxDecoder::DecodeRow(EngineStream& stream, uint8_t* row, const uint8_t* row_above) {
  const size_t row_bytes = static_cast<size_t>(width_ + 7) / 8;
  is_at_end_ = false;
  for (;;) {
    switch (is_lost_ ? FindEndOfLine() : ReadRow()) {
      case Step::kDone:
        if (!std::exchange(is_lost_, false)) {
          Paint(row);
        } else if (row_above != nullptr) {
          std::memcpy(row, row_above, row_bytes);
        } else {
          std::memset(row, 0, row_bytes);
        }
        return FaxResult::kRow;
      case Step::kEnd:
        return FaxResult::kEnd;
      case Step::kDamaged:
        if (!HasEndsOfLines() || damaged_rows_left_-- <= 0) return FaxResult::kUndecodable;
        is_lost_ = true;
        break;
      case Step::kCut:
        if (input_.Read(stream)) break;
        // A pause keeps the input and is_lost_ for the next call. At the true end, the same step
        // runs again and takes missing bits as zeros.
        if (!stream.AtEnd()) return FaxResult::kPaused;
        is_at_end_ = true;
    }
  }
}

// Where zeros reach the end of what has arrived, an end of line may go on in the next block. Of
// long fill only as much is kept as makes one.
CcittFaxDecoder::Step CcittFaxDecoder::WaitForMore(size_t zeros) {
  if (is_at_end_) return Step::kEnd;
  // Of 20 zeros, 9 are dropped and 11 stay, which still make an end of line when the 1 arrives.
  input_.Skip(zeros - std::min(zeros, kZerosOfEndOfLine));
  return Step::kCut;
}

CcittFaxDecoder::Step CcittFaxDecoder::SkipEndsOfLines() {
  for (;;) {
    const size_t zeros = input_.CountZeros();
    const size_t behind = input_.position() + zeros + 1;
    const bool has_tag = coding_ == FaxCoding::kGroup3TwoDimensional;
    if (behind > input_.end()) return WaitForMore(zeros);
    if (zeros < kZerosOfEndOfLine) return Step::kDone;
    // The tag bit is still to come, so the whole end of line is kept and read again.
    if (has_tag && behind == input_.end()) return WaitForMore(0);
    input_.GoTo(behind);
    if (has_tag) {
      is_one_dimensional_ = input_.Peek(1) == 1;
      input_.Skip(1);
    }
  }
}

// Stops in front of an end of line after which a row can be read without the one above it.
CcittFaxDecoder::Step CcittFaxDecoder::FindEndOfLine() {
  for (;;) {
    const size_t zeros = input_.CountZeros();
    const size_t behind = input_.position() + zeros + 1;
    if (behind > input_.end()) return WaitForMore(zeros);
    if (zeros >= kZerosOfEndOfLine) {
      if (coding_ == FaxCoding::kGroup3) return Step::kDone;
      if (behind == input_.end()) return WaitForMore(0);
      const size_t end_of_line = input_.position();
      input_.GoTo(behind);
      // A tag of 0 announces a row coded by the one above, which is lost, so the search goes on.
      // At a tag of 1 it steps back, for ReadRow to read the tag again.
      if (input_.Peek(1) == 1) {
        input_.GoTo(end_of_line);
        return Step::kDone;
      }
    }
    input_.GoTo(behind);
  }
}

CcittFaxDecoder::Step CcittFaxDecoder::ReadRow() {
  if (HasEndsOfLines()) {
    if (const Step step = SkipEndsOfLines(); step != Step::kDone) return step;
  } else if (input_.position() + input_.CountZeros() >= input_.end()) {
    return is_at_end_ ? Step::kEnd : Step::kCut;
  }
  const size_t start = input_.position();
  const bool is_by_row_above =
      coding_ == FaxCoding::kGroup4 ||
      (coding_ == FaxCoding::kGroup3TwoDimensional && !is_one_dimensional_);
  changes_.clear();
  const bool is_whole = is_by_row_above ? ReadByRowAbove() : ReadRuns();

  // Bits that haven't arrived may be what makes a code wrong.
  const size_t needed = input_.position() + (is_whole ? 0 : kLongestRunCode);
  // A code that failed counts as wrong only when as many bits as the longest code has were there
  // to see.
  if (needed > input_.end() && !is_at_end_) {
    input_.GoTo(start);
    return Step::kCut;
  }
  if (!is_whole) {
    // The 11 zeros of an end of line are no mode. They end the data only where a row would begin;
    // after the first code of a row they are damage.
    const bool is_end_of_block = coding_ == FaxCoding::kGroup4 && input_.position() == start &&
                                 input_.CountZeros() == kZerosOfEndOfLine;
    return is_end_of_block ? Step::kEnd : Step::kDamaged;
  }
  if (coding_ == FaxCoding::kModifiedHuffman) input_.GoTo((input_.position() + 7) / 8 * 8);
  FinishRow();
  return Step::kDone;
}

void CcittFaxDecoder::FinishRow() {
  // ReadByRowAbove may look two entries beyond the first change behind x, so three widths keep it
  // inside the list.
  changes_.insert(changes_.end(), 3, width_);
  std::swap(changes_, row_changes_);
}

void CcittFaxDecoder::Paint(uint8_t* row) const {
  std::memset(row, 0, static_cast<size_t>(width_ + 7) / 8);
  // Black goes from each even change to the odd one after it, or to the added width if none
  // follows.
  for (size_t i = 0; row_changes_[i] < width_; i += 2) {
    BitSpanSet(row, row_changes_[i], row_changes_[i + 1] - 1);
  }
}

// Two changes in one place are none. The changes that are left tell the colour by their number.
void CcittFaxDecoder::AddChange(int32_t x) {
  // 4 white, 0 black and 4 white leave only the change at 8, as the second 4 removes the first.
  // Adding or removing, the count turns between even and odd, so the next colour is right.
  if (!changes_.empty() && changes_.back() == x) {
    changes_.pop_back();
  } else {
    changes_.push_back(x);
  }
}

// Moves x behind a run of the colour that is due.
bool CcittFaxDecoder::ReadRun(int32_t& x) {
  const RunTable& runs = kRuns[changes_.size() % 2];
  int16_t run;
  // A run of 200 comes as 192 and 8: codes of 64 and more are followed by another of the same
  // colour, and one below 64 ends the run.
  do {
    const RunTable::Entry& code = runs.Next(input_);
    run = code.meaning;
    if (code.length == 0 || x + run > width_) return false;
    input_.Skip(code.length);
    x += run;
  } while (run >= 64);
  AddChange(x);
  return true;
}

// Runs and changes of no length are allowed, but no more codes than a row can have.
bool CcittFaxDecoder::ReadRuns() {
  int32_t x = 0;
  for (int32_t codes = 0; x < width_; ++codes) {
    if (codes > width_ || !ReadRun(x)) return false;
  }
  return true;
}

bool CcittFaxDecoder::ReadByRowAbove() {
  int32_t x = -1;    // in front of the row, so that a change at column 0 lies ahead
  size_t above = 0;  // the first change of the row above that lies behind x
  // x is less than the width here, so the search ends at the first added width at the latest.
  // While white is due, the change taken has an even index, where the row above turns black, too.
  for (int32_t codes = 0; x < width_; ++codes) {
    while (above > 0 && row_changes_[above - 1] > x) --above;
    while (row_changes_[above] <= x) ++above;
    // The first one to the colour that is due next here, too.
    const int32_t* change = &row_changes_[above + (above + changes_.size()) % 2];

    const ModeTable::Entry& code = kModes.Next(input_);
    if (code.length == 0 || codes > width_) return false;
    switch (code.meaning.kind) {
      case Mode::kPass:
        input_.Skip(code.length);
        // A run of the row above is passed over. No change is added, so the colour stays.
        x = change[1];
        break;
      case Mode::kHorizontal:
        input_.Skip(code.length);
        x = std::max(x, 0);
        if (!ReadRun(x) || !ReadRun(x)) return false;
        break;
      case Mode::kVertical: {
        const int32_t next = change[0] + code.meaning.offset;
        // Changes can't go back. With x at 4 and the change above at 5, an offset of -3 gives 2,
        // and the row is damaged.
        if (next < std::max(x, 0) || next > width_) return false;
        input_.Skip(code.length);
        AddChange(next);
        x = next;
      }
    }
  }
  return true;
}

}  // namespace dorvane
