#include "datakit/network_section.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/classify/data_reader.h"

namespace dorvane::datakit {
namespace {

// A net of one layer with one output, as the engine runs it, in plain arithmetic.
struct SmallNet {
  explicit SmallNet(DataReader& reader) {
    EXPECT_EQ(reader.U8(), 1) << "layers";
    reader.U16();  // kinds
    weights.resize(reader.U8());
    EXPECT_EQ(reader.U8(), 1) << "outputs";
    bias = reader.I8();
    for (int& weight : weights) weight = reader.I8();
    scale = reader.U16();
    reader.U8();  // code
  }
  int Run(const std::vector<int>& inputs) const {
    int sum = bias * 512;
    for (size_t i = 0; i < inputs.size(); ++i) sum += weights[i] * inputs[i];
    const int y = (sum * scale / 6) >> 15;
    const int squashed = static_cast<int>(502 * std::tanh(std::min(std::abs(y), 511) / 170.5));
    return y < 0 ? -squashed : squashed;
  }

  std::vector<int> weights;
  int bias = 0;
  int scale = 0;
};

TEST(NetworkSection, ConfidenceKeepsItsOrderAndTrustsKnownWords) {
  testkit::DataWriter writer;
  WriteNetworkSection(writer);
  testkit::DataStream stream(writer.bytes);
  DataReader reader(stream);
  EXPECT_GT(reader.U16(), 100) << "no nets but those for confidence";
  struct Case {
    int confidence, expected, expected_known;
  };
  for (int net_number = 0; net_number < 2; ++net_number) {
    const SmallNet net(reader);
    ASSERT_EQ(net.weights.size(), 61u);
    for (const auto& [confidence, expected, expected_known] :
         {Case{400, 300, 489}, Case{600, 682, 827}, Case{760, 886, 946}}) {
      std::vector<int> inputs(61, 51);  // "no" to every question
      inputs[0] = confidence * 512 / 1000;
      EXPECT_EQ(net.Run(inputs) + 500, expected);
      inputs[34] = 460;
      EXPECT_EQ(net.Run(inputs) + 500, expected_known);
    }
  }
  EXPECT_TRUE(stream.AtEnd() && !reader.Failed());
}

}  // namespace
}  // namespace dorvane::datakit
