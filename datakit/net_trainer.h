// Trains networks of two layers, in the form that the engine runs.
//
// Training goes on in floating point; then the weights become 8-bit numbers, the first layer's
// before the second one has finished, so that it learns to live with what rounding did. The same
// examples give the same network.
#ifndef DORVANE_DATAKIT_NET_TRAINER_H_
#define DORVANE_DATAKIT_NET_TRAINER_H_

#include <cstdint>
#include <vector>

#include "engine/classify/neural_net.h"
#include "testkit/network_writer.h"

namespace dorvane::datakit {

// What a network shall learn: inputs as the engine gives them, and which output is to answer.
class Examples {
 public:
  explicit Examples(int inputs) : inputs_(static_cast<size_t>(inputs)) {}

  void Add(const NnValues& input, int answer);

  size_t size() const { return answers_.size(); }
  size_t inputs() const { return inputs_; }
  const float* Input(size_t i) const { return values_.data() + i * inputs_; }
  int Answer(size_t i) const { return answers_[i]; }

 private:
  size_t inputs_;
  std::vector<float> values_;  // 1 for an input of 512
  std::vector<int> answers_;
};

// At this scale of a layer, a stored weight of 1 is a weight of 1.
inline constexpr float kUnitScale = 65472;

struct TrainingPlan {
  int hidden = 0;               // outputs of the first layer
  std::vector<uint16_t> codes;  // of the outputs
  int epochs = 30;
  float target = 0.95f;  // of the output that is to answer; 1 where outputs are probabilities
  // Whether outputs are votes, which only count against each other: they then tell best how sure
  // the answer is.
  bool learns_votes = false;
  // Parts of the layers that are given and stay: a scale, biases, the first of the weights.
  testkit::NetworkLayer given[2] = {};
  // Whether those are all there is, and learn on instead.
  bool learns_on = false;
};

testkit::Network TrainNetwork(const Examples& examples, const TrainingPlan& plan);

// The number of the output that answers.
int Answer(const NeuralNet& net, const NnValues& input);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_NET_TRAINER_H_
