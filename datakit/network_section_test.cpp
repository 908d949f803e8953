/*
 * Writes the section with and without a net for accents and loads it through the engine, to show
 * that writer and loader agree on the layout. Loading fills a model that the whole process shares,
 * so each test frees it at its end.
 */
#include "datakit/network_section.h"

#include <gtest/gtest.h>

#include "engine/classify/networks.h"

namespace dorvane::datakit {
namespace {

// An ordinary letter that the classifier read with `confidence`.
int ConfidenceOf(const NeuralNet& net, int confidence) {
  constexpr int kNo = 51;
  NnValues inputs;
  inputs.fill(kNo);
  // Inputs count 512 as 1, so a confidence of 300 in 1000 becomes 153 and one of 900 becomes 460.
  inputs[0] = inputs[3] = confidence * 512 / 1000;
  inputs[1] = 128;
  inputs[2] = 60 * 512 / 100;
  return NnForward(net, inputs)[0] + 500;
}

TEST(NetworkSection, SurerReadingsAreTrustedMore) {
  testkit::DataWriter writer;
  WriteNetworkSection(writer);
  testkit::DataStream stream(writer.bytes);
  ASSERT_EQ(NnModelLoad(stream), 0);
  // A loader that stopped early would leave bytes unread.
  EXPECT_TRUE(stream.AtEnd());
  for (const bool low_resolution : {false, true}) {
    const NeuralNet& net = *NnConfidenceNet(low_resolution);
    EXPECT_LT(ConfidenceOf(net, 300), ConfidenceOf(net, 900));
  }
  NnModelFree();
}

TEST(NetworkSection, HoldsTheNetForAccents) {
  // 91 inputs for each of 2 outputs make 182 weights.
  const testkit::Network accents = {
      .layers = {{.inputs = 91, .bias = {1, 2}, .weights = std::vector<int8_t>(182), .scale = 500}},
      .codes = {0, 8}};
  testkit::DataWriter writer;
  WriteNetworkSection(writer, &accents);
  testkit::DataStream stream(writer.bytes);
  ASSERT_EQ(NnModelLoad(stream), 0);
  EXPECT_TRUE(stream.AtEnd());
  ASSERT_NE(NnPassOneNet(), nullptr);
  EXPECT_EQ(NnPassOneNet()->codes, (EngineVector<uint16_t>{0, 8}));
  EXPECT_EQ(NnDigitNet(), nullptr);
  NnModelFree();
}

}  // namespace
}  // namespace dorvane::datakit
