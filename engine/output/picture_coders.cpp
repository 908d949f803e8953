#include "engine/output/picture_coders.h"

#include <algorithm>

namespace dorvane {
namespace {

constexpr size_t kLongestPacket = 128;

// A packet begins with one less than its number of bytes.
void WriteLiterals(std::span<const uint8_t> bytes, EngineVector<uint8_t>& coded) {
  while (!bytes.empty()) {
    const auto packet = bytes.first(std::min(bytes.size(), kLongestPacket));
    coded.push_back(static_cast<uint8_t>(packet.size() - 1));
    coded.insert(coded.end(), packet.begin(), packet.end());
    bytes = bytes.subspan(packet.size());
  }
}

// The same, negative. What is left of a long run may be a single byte, which is a literal.
void WriteRepeats(uint8_t byte, size_t count, EngineVector<uint8_t>& coded) {
  while (count > 0) {
    const size_t length = std::min(count, kLongestPacket);
    coded.push_back(static_cast<uint8_t>(1 - static_cast<int>(length)));
    coded.push_back(byte);
    count -= length;
  }
}

}  // namespace

void PackBitsRow(std::span<const uint8_t> row, EngineVector<uint8_t>& coded) {
  size_t written = 0;
  for (size_t i = 0; i < row.size();) {
    size_t end = i + 1;
    while (end < row.size() && row[end] == row[i]) ++end;
    if (end - i > 1) {
      WriteLiterals(row.subspan(written, i - written), coded);
      WriteRepeats(row[i], end - i, coded);
      written = end;
    }
    i = end;
  }
  WriteLiterals(row.subspan(written), coded);
}

}  // namespace dorvane
