#include "datakit/network_section.h"

#include <gtest/gtest.h>

#include "engine/classify/networks.h"

namespace dorvane::datakit {
namespace {

TEST(NetworkSection, ConfidenceKeepsItsOrderAndTrustsKnownWords) {
  testkit::DataWriter writer;
  WriteNetworkSection(writer);
  testkit::DataStream stream(writer.bytes);
  ASSERT_EQ(NnModelLoad(stream), 0);
  EXPECT_TRUE(stream.AtEnd());
  struct Case {
    int confidence, expected, expected_known;
  };
  for (const bool low_resolution : {false, true}) {
    const NeuralNet& net = *NnConfidenceNet(low_resolution);
    for (const auto& [confidence, expected, expected_known] :
         {Case{400, 300, 489}, Case{600, 682, 827}, Case{760, 886, 946}}) {
      NnValues inputs;
      inputs.fill(51);  // "no" to every question
      inputs[0] = confidence * 512 / 1000;
      EXPECT_EQ(NnForward(net, inputs)[0] + 500, expected);
      inputs[34] = 460;
      EXPECT_EQ(NnForward(net, inputs)[0] + 500, expected_known);
    }
  }
  NnModelFree();
}

TEST(NetworkSection, HoldsTheNetForAccents) {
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
