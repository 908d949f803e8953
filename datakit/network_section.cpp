#include "datakit/network_section.h"

#include <cstdint>
#include <vector>

namespace dorvane::datakit {
namespace {

constexpr uint32_t kOnlyConfidenceNets = 101;

struct Layer {
  int inputs;
  std::vector<int8_t> bias;     // one an output
  std::vector<int8_t> weights;  // a row of inputs for each output
  uint16_t scale;
};

struct Net {
  std::vector<Layer> layers;
  std::vector<uint8_t> codes;  // one an output of the last layer
};

void WriteNet(testkit::DataWriter& writer, const Net& net) {
  constexpr uint32_t kKind = 0;  // the engine doesn't use it
  writer.U8(static_cast<uint32_t>(net.layers.size())).U8(kKind);
  for (const Layer& layer : net.layers) {
    writer.U8(kKind).U8(static_cast<uint32_t>(layer.inputs));
    writer.U8(static_cast<uint32_t>(layer.bias.size()));
    for (const int8_t bias : layer.bias) writer.U8(static_cast<uint32_t>(bias));
    for (const int8_t weight : layer.weights) writer.U8(static_cast<uint32_t>(weight));
    writer.U16(layer.scale);
  }
  for (const uint8_t code : net.codes) writer.U8(code);
}

// It keeps the order of the confidences: 400, 600 and 760 become 300, 682 and 886, and in a word
// that a lexicon has 489, 827 and 946.
Net ConfidenceNet() {
  constexpr int kInputs = 61;
  constexpr size_t kFirstReading = 0, kWordIsKnown = 34;
  Layer layer{.inputs = kInputs, .bias = {-33}, .weights = {}, .scale = 4080};
  layer.weights.resize(kInputs);
  layer.weights[kFirstReading] = 64;
  layer.weights[kWordIsKnown] = 8;
  return {.layers = {layer}, .codes = {0}};
}

}  // namespace

void WriteNetworkSection(testkit::DataWriter& writer) {
  writer.U16(kOnlyConfidenceNets);
  WriteNet(writer, ConfidenceNet());
  WriteNet(writer, ConfidenceNet());  // for low resolutions
}

}  // namespace dorvane::datakit
