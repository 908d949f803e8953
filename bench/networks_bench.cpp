// A letter network, beside the same one with its sums taken number by number, and the features that
// it sees.
#include <benchmark/benchmark.h>

#include <random>

#include "engine/classify/net_features.h"
#include "testkit/font.h"
#include "testkit/network_writer.h"

namespace dorvane {
namespace {

// Builds a two-layer network of random weights and times it twice, once through NnForward and once
// through a plain loop over the same layers. The fixed seed gives both the same weights, and both
// get the same input. The last benchmark times feature vectors of the letters a to z, drawn
// beforehand.
NeuralNet LetterNet() {
  std::mt19937 random(1);
  testkit::Network network;
  // The 32 outputs of the first layer are the inputs of the second.
  for (const auto& [inputs, outputs] : {std::pair{91, 32}, {32, 20}}) {
    testkit::NetworkLayer layer{.inputs = inputs, .bias = {}, .weights = {}, .scale = 300};
    for (int i = 0; i < outputs; ++i) layer.bias.push_back(static_cast<int8_t>(random()));
    for (int i = 0; i < inputs * outputs; ++i) {
      layer.weights.push_back(static_cast<int8_t>(random()));
    }
    network.layers.push_back(layer);
  }
  // One code for each output of the last layer.
  network.codes.resize(20);
  return LoadedNetwork(network);
}

void NetForward(benchmark::State& state) {
  const NeuralNet net = LetterNet();
  NnValues input{};
  input.fill(200);
  for (auto _ : state) benchmark::DoNotOptimize(NnForward(net, input));
}
BENCHMARK(NetForward);

// GCC may not vectorise this loop, and noinline keeps it out of callers that are compiled without
// that limit.
[[gnu::noinline, gnu::optimize("no-tree-vectorize")]] int32_t PlainSum(const int8_t* weights,
                                                                       const int32_t* values,
                                                                       int count) {
  int32_t sum = 0;
  for (int i = 0; i < count; ++i) sum += weights[i] * values[i];
  return sum;
}

void NetForwardPlainly(benchmark::State& state) {
  const NeuralNet net = LetterNet();
  NnValues input{};
  input.fill(200);
  for (auto _ : state) {
    // A fresh copy, since each layer's outputs replace the values that it read.
    NnValues values = input;
    for (const NnLayer& layer : net.layers) {
      NnValues outputs{};
      for (int o = 0; o < layer.outputs; ++o) {
        // The weights of output o start at o * Columns(), though only layer.inputs of them are
        // summed.
        const int8_t* weights = layer.weights.data() + static_cast<size_t>(layer.Columns()) * o;
        const int32_t sum = 512 * layer.bias[o] + PlainSum(weights, values.data(), layer.inputs);
        // Multiplied, divided and only then shifted. At a scale of 300, a sum of 65,536 becomes
        // 19,660,800, then 3,276,800, then 100.
        outputs[o] = NnSquash(sum * layer.scale / 6 >> 15);
      }
      values = outputs;
    }
    benchmark::DoNotOptimize(values);
  }
}
BENCHMARK(NetForwardPlainly);

void GlyphFeatures(benchmark::State& state) {
  testkit::Font font({.points = 10}, static_cast<double>(state.range(0)));
  std::vector<ByteMap> glyphs;
  // Exactly 26 glyphs, which the modulus in the timed loop relies on.
  for (char32_t letter = 'a'; letter <= 'z'; ++letter) {
    const testkit::PageImage image = font.Draw(std::u32string(1, letter)).ink.Threshold();
    ByteMap& glyph = glyphs.emplace_back(image.width, image.height);
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) glyph.Row(y)[x] = image.Get(x, y);
    }
  }
  size_t i = 0;
  NnFeatures features;
  for (auto _ : state) benchmark::DoNotOptimize(NnFeatureVector(glyphs[i++ % 26], features));
}
BENCHMARK(GlyphFeatures)->Arg(300)->Arg(600);

}  // namespace
}  // namespace dorvane
