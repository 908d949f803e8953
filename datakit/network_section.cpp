/*
 * Writes a leading number that tells whether a net for accents follows, then the two confidence
 * nets as ready bytes built into the program, then the accent net if there is one.
 */
#include "datakit/network_section.h"

#include <cstdint>

namespace dorvane::datakit {
namespace {

constexpr uint32_t kOnlyConfidenceNets = 101, kAccentNetToo = 2;

// The network for ordinary pages, then that for coarse ones (confidence_training.cpp).
constexpr uint8_t kConfidenceNets[] = {
#include "datakit/confidence_nets.inc"
};

}  // namespace

void WriteNetworkSection(testkit::DataWriter& writer, const testkit::Network* accents) {
  if (accents == nullptr) {
    writer.U16(kOnlyConfidenceNets);
  } else {
    constexpr uint32_t kSpare = 0, kNetForAllLetters = 0, kNetsForSome = 0;
    writer.U16(kAccentNetToo).U32(kSpare).U16(kNetForAllLetters).U16(kNetsForSome);
  }
  // Copied as they are, so they must already have the stored form.
  for (const uint8_t byte : kConfidenceNets) writer.U8(byte);
  if (accents != nullptr) WriteNetwork(writer, *accents);
}

}  // namespace dorvane::datakit
