/*
 * Reads weighted pairs of strings from a data stream into one table that grows with each load. A
 * load gathers its pairs on the side and moves them over only when the whole section has been
 * read. WordTable gives a view of the table, which the next load or WordTableFree may leave
 * dangling.
 */
#include "engine/classify/word_table.h"

#include "engine/classify/data_reader.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constinit EngineVector<WeightedString> g_word_table;

EngineVector<char> ReadString(DataReader& reader) {
  // One byte gives the length, so a string has at most 255 characters.
  EngineVector<char> text(reader.U8());
  reader.Bytes({reinterpret_cast<uint8_t*>(text.data()), text.size()});
  return text;
}

}  // namespace

int WordTableLoad(EngineStream& stream) {
  DataReader reader(stream);
  reader.U32();
  const int32_t count = reader.I32();
  const auto divisor = static_cast<int16_t>(reader.U16());
  EngineVector<WeightedString> pairs;
  for (int32_t i = 0; i < count && !reader.Failed(); ++i) {
    EngineVector<char> key = ReadString(reader);
    EngineVector<char> value = ReadString(reader);
    const auto numerator = static_cast<int16_t>(reader.U16());
    // The pairs share one divisor: 3 over 4 gives 0.75. A divisor of 0 gives them all the weight
    // 0.
    const float weight = divisor != 0 ? static_cast<float>(numerator) / divisor : 0.0f;
    pairs.push_back({std::move(key), std::move(value), weight});
  }
  if (reader.Failed()) return Result(EngineError::kShortTransfer);
  g_word_table.insert(g_word_table.end(), std::make_move_iterator(pairs.begin()),
                      std::make_move_iterator(pairs.end()));
  return 0;
}

void WordTableFree() {
  VectorFree(g_word_table);
}
std::span<const WeightedString> WordTable() {
  return g_word_table;
}

}  // namespace dorvane
