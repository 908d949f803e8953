// A NeuralNet classifies letters or weighs their confidence: one or two fully connected layers of
// 8-bit weights, run in whole numbers.
//
// An output is the squashed sum of a layer's weighted inputs, from -499 to 499. All arithmetic
// wraps at 32 bits, so a net gives the same answers everywhere. Nets don't change while they run.
#ifndef DORVANE_ENGINE_CLASSIFY_NEURAL_NET_H_
#define DORVANE_ENGINE_CLASSIFY_NEURAL_NET_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

// The inputs or outputs of a layer, which has at most 255 of either.
using NnValues = std::array<int32_t, 256>;

struct NnLayer {
  // Of the weights, those behind the last input are 0: whole vectors are multiplied faster.
  int32_t Columns() const { return (inputs + 31) / 32 * 32; }

  int inputs = 0;
  int outputs = 0;
  EngineVector<int8_t> bias;     // one an output
  EngineVector<int8_t> weights;  // a row of all columns for each output
  uint16_t scale = 0;
};

struct NeuralNet {
  bool IsEmpty() const { return layers.empty(); }
  int Inputs() const { return layers.front().inputs; }
  int Outputs() const { return layers.back().outputs; }

  EngineVector<NnLayer> layers;  // the outputs of one are the inputs of the next
  EngineVector<uint16_t> codes;  // what each output stands for
};

// Reads a net of the recognition data: 0, kBadDataFile without one or two layers, kMalformedData
// when it ends early or its layers don't fit together.
int NnNetLoad(EngineStream& stream, NeuralNet& net);

// A net of the program's own, stored as those of the recognition data are, and read when it's first
// asked for.
class BuiltInNet {
 public:
  constexpr explicit BuiltInNet(std::span<const uint8_t> stored) : stored_(stored) {}

  const NeuralNet& Get();
  void Free() { net_ = {}; }

 private:
  std::span<const uint8_t> stored_;
  NeuralNet net_;
};

NnValues NnForward(const NeuralNet& net, const NnValues& input);

// What each output speaks for, 1 in all, as a share of all votes.
inline constexpr float kVoteSoftness = 120;  // of outputs that reach from -499 to 499
void NnVote(const NeuralNet& net, const NnValues& input, std::span<float> votes);
template <size_t kCount>
std::array<float, kCount> NnVote(const NeuralNet& net, const NnValues& input) {
  std::array<float, kCount> votes;
  NnVote(net, input, votes);
  return votes;
}

// The curve that every output passes through: odd, rising from 0 to 499, steepest at 0.
int NnSquash(int value);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NEURAL_NET_H_
