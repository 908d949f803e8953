#include "datakit/network_section.h"

#include <cstdint>

#include "engine/classify/networks.h"

namespace dorvane::datakit {
namespace {

constexpr uint32_t kOnlyConfidenceNets = 101, kAccentNetToo = 2;

// It keeps the order of the confidences: 400, 600 and 760 become 300, 682 and 886, and in a word
// that a lexicon has 489, 827 and 946.
testkit::Network ConfidenceNet() {
  constexpr size_t kFirstReading = 0, kWordIsKnown = kNnLetterInputs + 1;
  testkit::NetworkLayer layer{
      .inputs = kNnLetterInputs + kNnWordInputs, .bias = {-33}, .weights = {}, .scale = 4080};
  layer.weights.resize(static_cast<size_t>(layer.inputs));
  layer.weights[kFirstReading] = 64;
  layer.weights[kWordIsKnown] = 8;
  return {.layers = {layer}, .codes = {0}};
}

}  // namespace

void WriteNetworkSection(testkit::DataWriter& writer, const testkit::Network* accents) {
  if (accents == nullptr) {
    writer.U16(kOnlyConfidenceNets);
  } else {
    constexpr uint32_t kSpare = 0, kNetForAllLetters = 0, kNetsForSome = 0;
    writer.U16(kAccentNetToo).U32(kSpare).U16(kNetForAllLetters).U16(kNetsForSome);
  }
  WriteNetwork(writer, ConfidenceNet());
  WriteNetwork(writer, ConfidenceNet());  // for low resolutions
  if (accents != nullptr) WriteNetwork(writer, *accents);
}

}  // namespace dorvane::datakit
