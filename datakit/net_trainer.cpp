#include "datakit/net_trainer.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <span>

namespace dorvane::datakit {
namespace {

constexpr float kOne = 512;  // the input that counts as 1
constexpr float kLargestWeight = 127;
constexpr float kActivation = 502 / kOne;  // of a saturated output, as the next layer's input

class Random {
 public:
  size_t Below(size_t end) { return engine_() % end; }
  float Symmetric() { return static_cast<float>(engine_()) / 2147483648.0f - 1; }

 private:
  std::mt19937 engine_{1};
};

// Numbers that descend their gradients, by the rule known as Adam.
class Parameters {
 public:
  explicit Parameters(size_t count)
      : values(count), gradients(count), means_(count), squares_(count) {}

  void Descend(float rate) {
    constexpr float kKeepMean = 0.9f, kKeepSquare = 0.999f;
    mean_share_ *= kKeepMean;
    square_share_ *= kKeepSquare;
    const float step = rate * std::sqrt(1 - square_share_) / (1 - mean_share_);
    for (size_t i = fixed; i < values.size(); ++i) {
      means_[i] += (1 - kKeepMean) * (gradients[i] - means_[i]);
      squares_[i] += (1 - kKeepSquare) * (gradients[i] * gradients[i] - squares_[i]);
      values[i] = std::clamp(values[i] - step * means_[i] / (std::sqrt(squares_[i]) + 1e-7f),
                             -limit, limit);
    }
    std::fill(gradients.begin(), gradients.end(), 0.0f);
  }

  std::vector<float> values;
  std::vector<float> gradients;
  size_t fixed = 0;  // the first ones stay as they are
  float limit = 8;

 private:
  std::vector<float> means_;
  std::vector<float> squares_;
  float mean_share_ = 1;
  float square_share_ = 1;
};

// Weights stand by inputs, so that the loops over the outputs run side by side.
class Layer {
 public:
  Layer(size_t inputs, size_t outputs, const testkit::NetworkLayer& given, Random& random)
      : inputs_(inputs),
        outputs_(outputs),
        weights_(inputs * outputs),
        bias_(outputs),
        given_(given) {
    const float range = std::sqrt(3 / static_cast<float>(inputs));
    for (float& weight : weights_.values) weight = range * random.Symmetric();
    if (given.scale == 0) return;
    weights_.limit = kLargestWeight * given.scale / kUnitScale;
    for (size_t i = 0; i < given.bias.size(); ++i)
      bias_.values[i] = Value(given.bias[i], given.scale);
    bias_.fixed = given.bias.size();
    RestoreGiven();
  }

  void Forward(const float* input, float* output) const {
    std::copy(bias_.values.begin(), bias_.values.end(), output);
    const float* weights = weights_.values.data();
    for (size_t i = 0; i < inputs_; ++i, weights += outputs_) {
      if (input[i] == 0) continue;  // as paper is
      for (size_t o = 0; o < outputs_; ++o) output[o] += input[i] * weights[o];
    }
    for (size_t o = 0; o < outputs_; ++o) output[o] = std::tanh(output[o]);
  }

  // Takes the errors of the sums that the outputs come from.
  void Learn(const float* input, const float* errors) {
    float* gradients = weights_.gradients.data();
    for (size_t i = 0; i < inputs_; ++i, gradients += outputs_) {
      if (input[i] == 0) continue;
      for (size_t o = 0; o < outputs_; ++o) gradients[o] += input[i] * errors[o];
    }
    for (size_t o = 0; o < outputs_; ++o) bias_.gradients[o] += errors[o];
  }
  float ErrorOfInput(size_t input, const float* errors) const {
    const float* weights = weights_.values.data() + input * outputs_;
    return std::inner_product(errors, errors + outputs_, weights, 0.0f);
  }

  void Descend(float rate) {
    weights_.Descend(rate);
    bias_.Descend(rate);
    RestoreGiven();
  }

  // The engine's sums must not wrap, whatever the inputs are, so no output may ask for too much.
  void LimitSums() {
    constexpr float kLargestSum = 55;
    for (size_t o = 0; o < outputs_; ++o) {
      float sum = std::abs(bias_.values[o]);
      for (size_t i = 0; i < inputs_; ++i) sum += std::abs(weights_.values[i * outputs_ + o]);
      if (sum <= kLargestSum) continue;
      for (size_t i = 0; i < inputs_; ++i) weights_.values[i * outputs_ + o] *= kLargestSum / sum;
    }
    RestoreGiven();
  }

  // The layer as it's stored. From now on it computes with the rounded numbers.
  testkit::NetworkLayer Round() {
    testkit::NetworkLayer stored{static_cast<int>(inputs_), {}, {}, given_.scale};
    if (stored.scale == 0) {
      const auto smaller = [](float a, float b) { return std::abs(a) < std::abs(b); };
      const float largest = std::max(
          std::abs(*std::max_element(weights_.values.begin(), weights_.values.end(), smaller)),
          std::abs(*std::max_element(bias_.values.begin(), bias_.values.end(), smaller)));
      stored.scale = static_cast<uint16_t>(std::ceil(largest * kUnitScale / kLargestWeight));
    }
    const auto round = [&stored](float& value) {
      const auto number = static_cast<int8_t>(std::lround(value * kUnitScale / stored.scale));
      value = Value(number, stored.scale);
      return number;
    };
    for (float& bias : bias_.values) stored.bias.push_back(round(bias));
    for (size_t o = 0; o < outputs_; ++o) {
      for (size_t i = 0; i < inputs_; ++i) {
        stored.weights.push_back(round(weights_.values[i * outputs_ + o]));
      }
    }
    return stored;
  }

  size_t outputs() const { return outputs_; }

 private:
  static float Value(int8_t number, uint16_t scale) { return number * scale / kUnitScale; }

  void RestoreGiven() {
    for (size_t i = 0; i < given_.weights.size(); ++i) {
      weights_.values[i % inputs_ * outputs_ + i / inputs_] =
          Value(given_.weights[i], given_.scale);
    }
  }

  size_t inputs_;
  size_t outputs_;
  Parameters weights_;
  Parameters bias_;
  testkit::NetworkLayer given_;
};

class Trainer {
 public:
  Trainer(const Examples& examples, const TrainingPlan& plan)
      : examples_(examples),
        first_(examples.inputs(), static_cast<size_t>(plan.hidden), plan.given[0], random_),
        second_(first_.outputs(), plan.codes.size(), plan.given[1], random_),
        order_(examples.size()),
        target_(plan.target),
        learns_votes_(plan.learns_votes) {
    std::iota(order_.begin(), order_.end(), size_t{0});
  }

  void Train(int epochs, bool both_layers) {
    constexpr float kFirstRate = 0.003f, kLastRate = 0.0001f;
    for (int epoch = 0; epoch < epochs; ++epoch) {
      const float done = static_cast<float>(epoch) / static_cast<float>(epochs);
      RunEpoch(kFirstRate * std::pow(kLastRate / kFirstRate, done), both_layers);
    }
  }

  Layer& first() { return first_; }
  Layer& second() { return second_; }

 private:
  void RunEpoch(float rate, bool both_layers) {
    constexpr size_t kBatch = 32;
    for (size_t i = order_.size(); i > 1; --i) std::swap(order_[i - 1], order_[random_.Below(i)]);
    for (size_t i = 0; i < order_.size(); ++i) {
      LearnExample(order_[i], both_layers);
      if ((i + 1) % kBatch != 0) continue;
      if (both_layers) first_.Descend(rate);
      second_.Descend(rate);
    }
    if (both_layers) first_.LimitSums();
    second_.LimitSums();
  }

  void LearnExample(size_t example, bool both_layers) {
    std::array<float, 256> hidden, outputs, hidden_errors;
    const float* input = examples_.Input(example);
    first_.Forward(input, hidden.data());
    for (size_t i = 0; i < first_.outputs(); ++i) hidden[i] *= kActivation;
    second_.Forward(hidden.data(), outputs.data());
    std::array<float, 256>& errors = outputs;
    const auto answer = static_cast<size_t>(examples_.Answer(example));
    if (learns_votes_) {
      TakeErrorsOfVotes(std::span(outputs).first(second_.outputs()), answer);
    } else {
      for (size_t o = 0; o < second_.outputs(); ++o) errors[o] -= o == answer ? target_ : -target_;
    }
    second_.Learn(hidden.data(), errors.data());
    if (!both_layers) return;
    for (size_t i = 0; i < first_.outputs(); ++i) {
      const float output = hidden[i] / kActivation;
      hidden_errors[i] =
          second_.ErrorOfInput(i, errors.data()) * kActivation * (1 - output * output);
    }
    first_.Learn(input, hidden_errors.data());
  }

  // The votes are those that NnVote() counts.
  static void TakeErrorsOfVotes(std::span<float> outputs, size_t answer) {
    constexpr float kWeight = 502 / kVoteSoftness;
    float sum = 0;
    for (const float output : outputs) sum += std::exp(kWeight * output);
    for (size_t o = 0; o < outputs.size(); ++o) {
      const float vote = std::exp(kWeight * outputs[o]) / sum;
      outputs[o] = (vote - (o == answer ? 1.0f : 0.0f)) * kWeight * (1 - outputs[o] * outputs[o]);
    }
  }

  const Examples& examples_;
  Random random_;
  Layer first_;
  Layer second_;
  std::vector<size_t> order_;
  float target_;
  bool learns_votes_;
};

}  // namespace

void Examples::Add(const NnValues& input, int answer) {
  for (size_t i = 0; i < inputs_; ++i) values_.push_back(static_cast<float>(input[i]) / kOne);
  answers_.push_back(answer);
}

testkit::Network TrainNetwork(const Examples& examples, const TrainingPlan& plan) {
  Trainer trainer(examples, plan);
  trainer.Train(plan.epochs, true);
  testkit::Network network;
  network.layers.push_back(trainer.first().Round());
  trainer.Train(plan.epochs / 4, false);
  network.layers.push_back(trainer.second().Round());
  network.codes = plan.codes;
  return network;
}

int Answer(const NeuralNet& net, const NnValues& input) {
  const NnValues outputs = NnForward(net, input);
  const auto best = std::max_element(outputs.begin(), outputs.begin() + net.Outputs());
  return static_cast<int>(best - outputs.begin());
}

}  // namespace dorvane::datakit
