#include "engine/classify/neural_net.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/bitmap/image_library.h"
#include "engine/classify/data_reader.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/stream.h"
#include "ipcore/ip_matrix.h"

namespace dorvane {
namespace {

using ActivationTable = std::array<int16_t, 512>;

const ActivationTable g_activations = [] {
  ActivationTable table;
  for (size_t i = 0; i < table.size(); ++i) {
    table[i] = static_cast<int16_t>(502 * std::tanh(static_cast<double>(i) / 170.5));
  }
  return table;
}();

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
  const size_t stride = IpMatrixStride(layer.inputs);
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
  const uint32_t with_bias =
      static_cast<uint32_t>(int32_t{bias} * 512) + static_cast<uint32_t>(sum);
  return static_cast<int32_t>(with_bias * scale) / 6 >> 15;
}

NnValues NnLayerForward(const NnLayer& layer, const NnValues& input) {
  NnValues values{};
  // With the zeros behind each row there are no values left that would be multiplied one by one.
  const auto columns = static_cast<int32_t>(IpMatrixStride(layer.inputs));
  IpMatVecS8(EngineIpContext(), layer.weights.data(), input.data(), values.data(), layer.outputs,
             columns);
  for (size_t i = 0; i < layer.bias.size(); ++i) {
    values[i] = NnSquash(ScaleSum(values[i], layer.bias[i], layer.scale));
  }
  return values;
}

}  // namespace

int NnNetLoad(EngineStream& stream, NeuralNet& net) {
  constexpr int kTwoByteCodes = 100;  // from here on a first byte isn't the number of layers
  DataReader reader(stream);
  int layers = reader.U8();
  const bool two_byte_codes = layers >= kTwoByteCodes;
  if (two_byte_codes) layers = reader.U8();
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
    const PartitionScope outlives_the_page(Partition::kPermanent);
    EngineVector<uint8_t> bytes(stored_.begin(), stored_.end());
    MemStream stream(bytes, bytes.size());
    NnNetLoad(stream, net_);
  }
  return net_;
}

NnValues NnForward(const NeuralNet& net, const NnValues& input) {
  NnValues values = NnLayerForward(net.layers.front(), input);
  if (net.layers.size() > 1) values = NnLayerForward(net.layers.back(), values);
  return values;
}

int NnSquash(int value) {
  const int last = static_cast<int>(g_activations.size()) - 1;
  const int activation = g_activations[static_cast<size_t>(std::min(std::abs(value), last))];
  return value < 0 ? -activation : activation;
}

}  // namespace dorvane
