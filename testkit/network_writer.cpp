/*
 * Writes a network as one run of bytes: its sizes, each layer's bias, weights and scale, then the
 * codes. The numbers of weights and codes aren't written, so they have to follow from the sizes.
 */
#include "testkit/network_writer.h"

#include <algorithm>

namespace dorvane::testkit {

void WriteNetwork(DataWriter& writer, const Network& network) {
  constexpr uint32_t kKind = 0;  // the engine doesn't use it
  constexpr uint32_t kTwoByteCodes = 100;
  const bool two_bytes = std::any_of(network.codes.begin(), network.codes.end(),
                                     [](uint16_t code) { return code > UINT8_MAX; });
  // Without this mark the number of layers comes first, so a network of 100 layers would seem to
  // start with it.
  if (two_bytes) writer.U8(kTwoByteCodes);
  writer.U8(static_cast<uint32_t>(network.layers.size())).U8(kKind);
  for (const NetworkLayer& layer : network.layers) {
    writer.U8(kKind).U8(static_cast<uint32_t>(layer.inputs));
    writer.U8(static_cast<uint32_t>(layer.bias.size()));
    for (const int8_t bias : layer.bias) writer.U8(static_cast<uint32_t>(bias));
    for (const int8_t weight : layer.weights) writer.U8(static_cast<uint32_t>(weight));
    writer.U16(layer.scale);
  }
  for (const uint16_t code : network.codes) two_bytes ? writer.U16(code) : writer.U8(code);
}

}  // namespace dorvane::testkit
