/*
 * Reads lists of words from data files and looks words up by binary search. Each load keeps the
 * raw text of its list and appends a view of every line to one vector for all lists, which it then
 * sorts again. The views point into the kept texts, so texts and words have to live and go
 * together.
 */
#include "engine/classify/word_list.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/data_reader.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

struct WordList {
  EngineVector<EngineVector<char>> texts;  // one for each list that was loaded
  EngineVector<std::string_view> words;    // of all of them, sorted
};
constinit WordList g_words;

long ReadDecimal(DataReader& reader) {
  char text[10];
  reader.Text(text);
  return std::strtol(text, nullptr, 10);
}

// Piece by piece, so that a short file can't claim much memory.
EngineVector<char> ReadText(DataReader& reader, long length) {
  constexpr long kPiece = 0x10000;
  EngineVector<char> text;
  for (long left = length; left > 0 && !reader.Failed(); left -= kPiece) {
    const size_t start = text.size();
    text.resize(start + static_cast<size_t>(std::min(left, kPiece)));
    reader.Bytes({reinterpret_cast<uint8_t*>(text.data()) + start, text.size() - start});
  }
  return text;
}

}  // namespace

int WordListLoad(EngineStream& stream) {
  DataReader reader(stream);
  const long length = ReadDecimal(reader);
  ReadDecimal(reader);  // how many words: the line ends tell
  EngineVector<char> text = ReadText(reader, length);
  // Nothing has touched g_words yet, so a short file or a negative length leaves it as it was.
  if (reader.Failed() || length < 0) return Result(EngineError::kBadDataFile);

  g_words.texts.push_back(std::move(text));
  const EngineVector<char>& held = g_words.texts.back();
  // "ab\ncd" gives "ab" and "cd". A line end at the very end adds no empty word.
  for (auto start = held.begin(); start != held.end();) {
    const auto end = std::find(start, held.end(), '\n');
    g_words.words.emplace_back(&*start, static_cast<size_t>(end - start));
    start = end != held.end() ? end + 1 : end;
  }
  // WordListHas searches by halves, so the order must hold across all lists, not just within this
  // one.
  std::sort(g_words.words.begin(), g_words.words.end());
  return 0;
}

bool WordListHas(std::string_view word) {
  return std::binary_search(g_words.words.begin(), g_words.words.end(), word);
}

void WordListFree() {
  g_words = {};
}

}  // namespace dorvane
