#include "engine/classify/charset_table.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"

// The table is a text:
//
//   A=S B=1
//   "English" 0, 1, 0,
//   41, A          one hexadecimal code a line; the rest of the line is a comment
//   " alphabet ends "
//   E9, e acute
//   "German" 0, 2, 0,       the quote that ends one record opens the next
//   ...
//   "

namespace dorvane {
namespace {

constexpr int kRows = 90;
constexpr size_t kMaxName = 29;
constexpr size_t kMaxNumber = 255;
constexpr size_t kMaxLetters = 255;
constexpr int kEnd = -1;

constinit std::array<CharsetTableRow, kRows> g_rows;

class TableReader {
 public:
  explicit TableReader(EngineStream& stream) : stream_(stream) {}

  // A byte of 255 stands for the end too.
  int Next() {
    if (next_ == end_) {
      next_ = 0;
      end_ = stream_.Read(block_.data(), 1, static_cast<int32_t>(block_.size()));
      if (end_ == 0) return kEnd;
    }
    const int byte = block_[next_++];
    return byte == 255 ? kEnd : byte;
  }

  // Reads up to the given byte and past it; keeps what fits. False at the end of the text.
  bool Until(int stop, EngineVector<char>* text = nullptr, size_t most = 0, int first = 0) {
    for (int byte = first != 0 ? first : Next(); byte != stop; byte = Next()) {
      if (byte == kEnd) return false;
      if (text != nullptr && text->size() < most) text->push_back(static_cast<char>(byte));
    }
    return true;
  }

  bool Number(long& number) {
    int byte = Next();
    while (byte > 0 && byte <= ' ') byte = Next();
    if (byte == kEnd) return false;
    EngineVector<char> text;
    if (!Until(',', &text, kMaxNumber, byte)) return false;
    text.push_back(0);
    number = std::strtol(text.data(), nullptr, 10);
    return true;
  }

  // Up to the quote that ends the list. False at the end of the text; the letters read so far stay.
  bool Letters(EngineVector<char>& letters) {
    int letter = 0;
    for (int byte = Next(); byte != '"'; byte = Next()) {
      if (byte == kEnd) return false;
      if (byte <= ' ') continue;
      if (byte != ',') {
        letter = letter << 4 | (byte <= '9' ? byte - '0' : (byte - 'A' + 10) & 15);
        continue;
      }
      if (letters.size() < kMaxLetters) letters.push_back(static_cast<char>(letter));
      letter = 0;
      do byte = Next();
      while (byte >= ' ' || byte == '\t');
      if (byte == kEnd) return false;
    }
    return true;
  }

 private:
  EngineStream& stream_;
  std::array<uint8_t, 4096> block_;
  size_t next_ = 0, end_ = 0;
};

bool ReadHeader(TableReader& reader) {
  return reader.Until('=') && reader.Next() == 'S' && reader.Until('=') && reader.Next() != kEnd &&
         reader.Until('"');
}

void Store(CharsetTableRow row) {
  if (row.language < 0 || row.language >= kRows) return;
  // A letter of code 0 would end the text that the list is.
  for (EngineVector<char>* letters : {&row.alphabet, &row.script_letters}) {
    letters->erase(std::find(letters->begin(), letters->end(), '\0'), letters->end());
    if (row.kind == 1) letters->clear();
  }
  g_rows[static_cast<size_t>(row.language)] = std::move(row);
}

// Returns whether the table was read to a proper end.
bool ReadRecords(TableReader& reader) {
  for (;;) {
    const int first = reader.Next();
    if (first <= 0 || first >= 128) return true;
    CharsetTableRow row;
    long kind, language, value;
    if (!reader.Until('"', &row.name, kMaxName, first) || !reader.Number(kind) ||
        !reader.Number(language) || !reader.Number(value)) {
      return true;
    }
    row.kind = static_cast<int>(kind & 0xFFFF);
    row.language = language >= 0 && language < kRows ? static_cast<int>(language) : -1;
    row.value = static_cast<uint32_t>(value);
    if (!reader.Letters(row.alphabet) || !reader.Until('"')) return false;
    const bool goes_on = reader.Letters(row.script_letters);
    Store(std::move(row));
    if (!goes_on) return true;
  }
}

}  // namespace

int LoadCharsetTable(EngineStream& stream) {
  if (StateHasAny(EngineState::kCharsetTableLoaded))
    return Result(EngineError::kCharsetTableLoaded);
  TableReader reader(stream);
  if (!ReadHeader(reader)) return Result(EngineError::kBadCharsetTable);
  if (ReadRecords(reader)) StateSet(EngineState::kCharsetTableLoaded);
  return 0;
}

const CharsetTableRow* CharsetTableFind(int language) {
  if (language < 1 || language >= kRows) return nullptr;
  const CharsetTableRow& row = g_rows[static_cast<size_t>(language)];
  return row.language != 0 ? &row : nullptr;
}

void CharsetTableFree() {
  g_rows = {};
}

}  // namespace dorvane
