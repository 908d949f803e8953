/*
 * Loads small nets from a stream and runs them in whole numbers. NnNetLoad reads the number of
 * layers, each layer and then the codes, in the order they are stored, and checks last that the
 * layers fit together. NnForward passes values through the layers, where each sum is scaled,
 * clamped and looked up in a table; NnVote turns the outputs into shares. Both tables cover -511
 * to 511, so a value must be within that range before it becomes an index.
 */
#include "engine/classify/neural_net.h"

#include <algorithm>
#include <cmath>

#include "engine/bitmap/image_library.h"
#include "engine/classify/data_reader.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/stream.h"
#include "ipcore/ip_matrix.h"

namespace dorvane {
namespace {

constexpr int kLastValue = 511;  // beyond it, the curve of the activations is flat

int Within(int value) {
  return std::clamp(value, -kLastValue, kLastValue);
}

// From -kLastValue on.
const auto g_activations = [] {
  std::array<int16_t, 2 * kLastValue + 1> table;
  for (int value = 0; value <= kLastValue; ++value) {
    // The cast drops the fraction, 499.5 at 511 becoming 499, and the mirrored entry is negated
    // afterwards, so both sides match exactly.
    const auto activation = static_cast<int16_t>(502 * std::tanh(value / 170.5));
    table[static_cast<size_t>(kLastValue + value)] = activation;
    table[static_cast<size_t>(kLastValue - value)] = static_cast<int16_t>(-activation);
  }
  return table;
}();

// By output, from -kLastValue on.
const auto g_vote_weights = [] {
  std::array<float, 2 * kLastValue + 1> table;
  for (size_t i = 0; i < table.size(); ++i) {
    table[i] = std::exp(static_cast<float>(static_cast<int>(i) - kLastValue) / kVoteSoftness);
  }
  return table;
}();

int ActivationOf(int value) {
  return g_activations[static_cast<size_t>(value + kLastValue)];
}

NnLayer ReadLayer(DataReader& reader) {
  NnLayer layer;
  reader.U8();  // its kind
  layer.inputs = reader.U8();
  layer.outputs = reader.U8();
  const auto read = [&reader](int8_t* values, int count) {
    reader.Bytes({reinterpret_cast<uint8_t*>(values), static_cast<size_t>(count)});
  };
  layer.bias.resize(static_cast<size_t>(layer.outputs));
  read(layer.bias.data(), layer.outputs);
  // Rows are stored without padding but kept with it: for 40 inputs a row takes 64 columns, and
  // the next one starts at 64, not at 40.
  const auto stride = static_cast<size_t>(layer.Columns());
  layer.weights.resize(stride * layer.bias.size());
  for (size_t row = 0; row < layer.bias.size(); ++row) {
    read(layer.weights.data() + row * stride, layer.inputs);
  }
  layer.scale = reader.U16();
  return layer;
}

bool LayersFit(const NeuralNet& net) {
  int inputs = net.Inputs();
  for (const NnLayer& layer : net.layers) {
    if (layer.inputs != inputs || inputs == 0) return false;
    inputs = layer.outputs;
  }
  return inputs != 0;
}

int32_t ScaleSum(int32_t sum, int8_t bias, uint16_t scale) {
  // Unsigned, as signed overflow is undefined. The division rounds towards 0 and the shift rounds
  // down: a bias of 1 with scale 384 gives 196608 / 6 >> 15 = 1, but a quotient of -1 stays -1.
  const uint32_t with_bias =
      static_cast<uint32_t>(int32_t{bias} * 512) + static_cast<uint32_t>(sum);
  return static_cast<int32_t>(with_bias * scale) / 6 >> 15;
}

NnValues NnLayerForward(const NnLayer& layer, const NnValues& input) {
  NnValues values{};
  IpMatVecS8(EngineIpContext(), layer.weights.data(), input.data(), values.data(), layer.outputs,
             layer.Columns());
  for (size_t i = 0; i < layer.bias.size(); ++i) {
    values[i] = Within(ScaleSum(values[i], layer.bias[i], layer.scale));  // several at a time
  }
  for (int32_t& value : std::span(values).first(layer.bias.size())) value = ActivationOf(value);
  return values;
}

}  // namespace

int NnNetLoad(EngineStream& stream, NeuralNet& net) {
  constexpr int kTwoByteCodes = 100;  // from here on a first byte isn't the number of layers
  DataReader reader(stream);
  int layers = reader.U8();
  const bool two_byte_codes = layers >= kTwoByteCodes;
  if (two_byte_codes) layers = reader.U8();
  // Asked before the count is judged, so that a stream that ends here is malformed rather than a
  // bad data file.
  if (reader.Failed()) return Result(EngineError::kMalformedData);
  if (layers != 1 && layers != 2) return Result(EngineError::kBadDataFile);
  reader.U8();  // its kind
  net = {};
  for (int i = 0; i < layers; ++i) net.layers.push_back(ReadLayer(reader));
  net.codes.resize(static_cast<size_t>(net.Outputs()));
  for (uint16_t& code : net.codes) code = two_byte_codes ? reader.U16() : reader.U8();
  return reader.Failed() || !LayersFit(net) ? Result(EngineError::kMalformedData) : 0;
}

const NeuralNet& BuiltInNet::Get() {
  if (net_.IsEmpty()) {
    // Must stand before the net's vectors are allocated, as they are kept from one page to the
    // next until Free.
    const PartitionScope outlives_the_page(Partition::kPermanent);
    EngineVector<uint8_t> bytes(stored_.begin(), stored_.end());
    MemStream stream(bytes, bytes.size());
    NnNetLoad(stream, net_);
  }
  return net_;
}

NnValues NnForward(const NeuralNet& net, const NnValues& input) {
  NnValues values = NnLayerForward(net.layers.front(), input);
  // front and back are the whole net only because NnNetLoad accepts no more than two layers.
  if (net.layers.size() > 1) values = NnLayerForward(net.layers.back(), values);
  return values;
}

void NnVote(const NeuralNet& net, const NnValues& input, std::span<float> votes) {
  const NnValues outputs = NnForward(net, input);
  float sum = 0;
  for (size_t i = 0; i < votes.size(); ++i) {
    // The weights are above 0, so the sum is too. Outputs of 120 and 0 weigh e to 1, which makes
    // shares of 0.73 and 0.27.
    sum += votes[i] = g_vote_weights[static_cast<size_t>(outputs[i] + kLastValue)];
  }
  for (float& vote : votes) vote /= sum;
}

int NnSquash(int value) {
  return ActivationOf(Within(value));
}

}  // namespace dorvane
