/*
 * Compares nets with a slow model in plain arithmetic, and checks the curve of the outputs and the
 * refusal of broken data. Nets are written to bytes and read back with Load, so the reader is
 * tested along with the arithmetic. RunPlainly takes its curve from NnSquash, which therefore has
 * a table of expected values of its own.
 */
#include "engine/classify/neural_net.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/runtime/error.h"
#include "testkit/network_writer.h"

namespace dorvane {
namespace {

using testkit::Network;

int Load(const std::string& bytes, NeuralNet& net) {
  testkit::DataStream stream(bytes);
  const int result = NnNetLoad(stream, net);
  // A net that loads must have used up the stream; one that is refused may leave bytes unread.
  EXPECT_TRUE(result != 0 || stream.AtEnd());
  return result;
}

std::string Written(const Network& network) {
  testkit::DataWriter writer;
  WriteNetwork(writer, network);
  return writer.bytes;
}

int32_t Wrap(int64_t value) {
  return static_cast<int32_t>(static_cast<uint32_t>(value));
}

// The same net in plain arithmetic.
std::vector<int32_t> RunPlainly(const Network& network, std::vector<int32_t> values) {
  for (const testkit::NetworkLayer& layer : network.layers) {
    std::vector<int32_t> outputs;
    for (size_t o = 0; o < layer.bias.size(); ++o) {
      int32_t sum = 512 * layer.bias[o];
      for (size_t i = 0; i < values.size(); ++i) {
        // A product may need more than 32 bits, so it's formed in 64. Wrapping at each step gives
        // the same as wrapping once at the end.
        sum = Wrap(sum + int64_t{layer.weights[o * values.size() + i]} * values[i]);
      }
      const int sixth = Wrap(int64_t{sum} * layer.scale) / 6;
      // Division rounds towards 0 but the net's shift rounds down, so negative values are treated
      // apart: -1 gives -(32768 / 32768) = -1, and -32769 gives -2.
      outputs.push_back(NnSquash(sixth >= 0 ? sixth / 32768 : -((32767 - sixth) / 32768)));
    }
    values = outputs;
  }
  return values;
}

TEST(NeuralNet, AgreesWithPlainArithmetic) {
  std::mt19937 random(1);
  const auto number = [&random](int first, int last) {
    return std::uniform_int_distribution<int>(first, last)(random);
  };
  for (int round = 0; round < 200; ++round) {
    Network network;
    std::vector<int32_t> values(static_cast<size_t>(number(1, 255)));
    const int largest = round % 4 == 0 ? INT32_MAX : 510;  // the sums of large ones wrap
    for (int32_t& value : values) value = number(-largest, largest);
    int inputs = static_cast<int>(values.size());
    for (int layers = number(1, 2); layers > 0; --layers) {
      testkit::NetworkLayer& layer = network.layers.emplace_back();
      layer.inputs = inputs;
      layer.scale = static_cast<uint16_t>(number(0, round % 3 == 0 ? 65535 : 600));
      layer.bias.resize(static_cast<size_t>(number(1, 255)));
      layer.weights.resize(layer.bias.size() * static_cast<size_t>(inputs));
      for (int8_t& bias : layer.bias) bias = static_cast<int8_t>(number(-128, 127));
      for (int8_t& weight : layer.weights) weight = static_cast<int8_t>(number(-128, 127));
      inputs = static_cast<int>(layer.bias.size());
    }
    // At most 254 * 199 = 50546, which fits 16 bits but not a byte.
    for (int i = 0; i < inputs; ++i) network.codes.push_back(static_cast<uint16_t>(i * round));
    NeuralNet net;
    ASSERT_EQ(Load(Written(network), net), 0);
    EXPECT_TRUE(std::equal(net.codes.begin(), net.codes.end(), network.codes.begin()));
    NnValues input{};
    std::copy(values.begin(), values.end(), input.begin());
    const NnValues outputs = NnForward(net, input);
    const std::vector<int32_t> expected = RunPlainly(network, values);
    ASSERT_EQ(std::vector(outputs.begin(), outputs.begin() + net.Outputs()), expected);
  }
}

TEST(NeuralNet, SquashesEvenlyToBothSides) {
  // The curve reaches 499 at 496; 5000 lies outside the table and has to be clamped first.
  const int expected[][2] = {{0, 0},     {1, 2},     {2, 5},     {10, 29},   {25, 73},
                             {50, 143},  {100, 264}, {150, 354}, {200, 414}, {250, 451},
                             {300, 473}, {400, 492}, {495, 498}, {496, 499}, {5000, 499}};
  for (const auto& [value, squashed] : expected) {
    EXPECT_EQ(NnSquash(value), squashed);
    EXPECT_EQ(NnSquash(-value), -squashed);
  }
}

TEST(NeuralNet, BrokenOnesAreRefused) {
  Network network{{{.inputs = 2, .bias = {1}, .weights = {0, 0}, .scale = 384},
                   {.inputs = 1, .bias = {0}, .weights = {0}, .scale = 384}},
                  {300}};
  const std::string sound = Written(network);
  NeuralNet net;
  for (size_t length = 0; length < sound.size(); ++length) {
    EXPECT_EQ(Load(sound.substr(0, length), net), Result(EngineError::kMalformedData));
  }
  // The second layer now takes two inputs from a first that gives one. Its weights grow too, so
  // the bytes are complete and only the fit is wrong.
  network.layers[1].inputs = 2;
  network.layers[1].weights = {0, 0};
  EXPECT_EQ(Load(Written(network), net), Result(EngineError::kMalformedData));
  // Three layers are refused by their number, before the misfit among them is seen.
  network.layers.push_back(network.layers[1]);
  EXPECT_EQ(Load(Written(network), net), Result(EngineError::kBadDataFile));
  // The net has been through the failed loads, so this also shows that loading starts afresh.
  EXPECT_EQ(Load(sound, net), 0);
}

}  // namespace
}  // namespace dorvane
