/*
 * Trains networks of two layers with tanh outputs and rounds them to the 8-bit weights that are
 * stored. Trainer passes batches of examples forward through both Layers, turns the outputs into
 * errors and passes these back; each Layer gathers gradients in its Parameters until Descend uses
 * them up. TrainNetwork first trains both layers, rounds the first and then trains the second on
 * what the rounded one puts out, so that it can make up for the rounding. Numbers that a plan
 * gives are kept as they are, unless the plan goes on learning from them.
 */
#include "datakit/net_trainer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <random>
#include <span>

namespace dorvane::datakit {
namespace {

constexpr float kOne = 512;  // the input that counts as 1
// The largest number an int8_t can hold.
constexpr float kLargestWeight = 127;
constexpr float kActivation = 502 / kOne;  // of a saturated output, as the next layer's input

// Does its own arithmetic on the engine, whose sequence the standard fixes, because the
// distributions and shuffles of the standard library may differ between implementations.
class Random {
 public:
  // `end` must not be 0.
  size_t Below(size_t end) { return engine_() % end; }
  // Maps the 32 bits of the engine to the range from -1 to 1.
  float Symmetric() { return static_cast<float>(engine_()) / 2147483648.0f - 1; }

 private:
  std::mt19937 engine_{1};
};

// Where a matrix of products takes its left factors from: those of its rows lie `row` numbers
// apart, those of one sum `term`.
struct LeftFactors {
  // Factor t of row r is first[r * row + t * term]. Swapping the two steps reads the same matrix
  // transposed, which Layer::Learn uses.
  const float* first;
  size_t row, term;
};

// Numbers that the processor computes side by side.
using Eight [[gnu::vector_size(32)]] = float;

// Adds the sums of `terms` products to some rows and columns of `sums`. They stay in registers, and
// each takes its terms in their order, so that they don't depend on how many are computed at a
// time.
template <typename Number, size_t kRows, size_t kNumbers>
void AddProducts(const LeftFactors& left, const float* right, size_t terms, size_t columns,
                 float* sums) {
  // Copied in and out with memcpy, since the rows needn't be aligned for vectors. The block starts
  // with the present sums, so callers have to fill `sums` beforehand. `columns` is the distance
  // between rows both in `right` and in `sums`.
  Number block[kRows][kNumbers], factors[kNumbers];
  for (size_t r = 0; r < kRows; ++r) std::memcpy(block[r], sums + r * columns, sizeof(block[r]));
  for (size_t term = 0; term < terms; ++term, right += columns) {
    std::memcpy(factors, right, sizeof(factors));
    for (size_t r = 0; r < kRows; ++r) {
      const float factor = left.first[r * left.row + term * left.term];
      for (size_t n = 0; n < kNumbers; ++n) block[r][n] += factor * factors[n];
    }
  }
  for (size_t r = 0; r < kRows; ++r) std::memcpy(sums + r * columns, block[r], sizeof(block[r]));
}

// The same for all rows and columns of `sums`; each term has a row of `right`.
void AddProducts(LeftFactors left, const float* right, size_t terms, size_t rows, size_t columns,
                 float* sums) {
  constexpr size_t kRows = 8, kColumns = 8;
  // Columns are taken by eights and then singly, rows likewise: 19 rows and 20 columns run as 8,
  // 8, 1, 1, 1 rows with 8, 8, 1, 1, 1, 1 columns.
  const size_t whole_columns = columns / kColumns * kColumns;
  while (rows > 0) {
    const bool is_whole = rows >= kRows;
    for (size_t c = 0; c < whole_columns; c += kColumns) {
      const auto add = is_whole ? AddProducts<Eight, kRows, 1> : AddProducts<Eight, 1, 1>;
      add(left, right + c, terms, columns, sums + c);
    }
    for (size_t c = whole_columns; c < columns; ++c) {
      const auto add = is_whole ? AddProducts<float, kRows, 1> : AddProducts<float, 1, 1>;
      add(left, right + c, terms, columns, sums + c);
    }
    const size_t done = is_whole ? kRows : 1;
    // `left` is a copy, so the caller's start doesn't move.
    left.first += done * left.row;
    sums += done * columns;
    rows -= done;
  }
}

// Numbers that descend their gradients, by the rule known as Adam.
class Parameters {
 public:
  explicit Parameters(size_t count)
      : values(count), gradients(count), means_(count), squares_(count) {}

  void Descend(float rate) {
    constexpr float kKeepMean = 0.9f, kKeepSquare = 0.999f;
    mean_share_ *= kKeepMean;
    square_share_ *= kKeepSquare;
    // Makes up for means and squares that start at 0. In the first step the mean is a tenth of the
    // gradient and the square a thousandth of its square; with this factor the number moves by
    // about `rate`, whatever the size of the gradient.
    const float step = rate * std::sqrt(1 - square_share_) / (1 - mean_share_);
    for (size_t i = fixed; i < values.size(); ++i) {
      means_[i] += (1 - kKeepMean) * (gradients[i] - means_[i]);
      squares_[i] += (1 - kKeepSquare) * (gradients[i] * gradients[i] - squares_[i]);
      // The small summand keeps the division defined where the gradients have been 0. The clamp
      // holds after each step, so no number leaves the limit on the way.
      values[i] = std::clamp(values[i] - step * means_[i] / (std::sqrt(squares_[i]) + 1e-7f),
                             -limit, limit);
    }
    // Learn adds to the gradients, so the next batch has to start from 0.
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
    // Uniform numbers of this range have a variance of 1 / inputs, so the sums start at a similar
    // size however many inputs there are. For 300 inputs the range is 0.1.
    const float range = std::sqrt(3 / static_cast<float>(inputs));
    for (float& weight : weights_.values) weight = range * random.Symmetric();
    // A scale of 0 means that no numbers are given. The biases then start at 0.
    if (given.scale == 0) return;
    // The given scale stays in use, so no weight may grow beyond what 127 stands for at that
    // scale.
    weights_.limit = kLargestWeight * given.scale / kUnitScale;
    for (size_t i = 0; i < given.bias.size(); ++i)
      bias_.values[i] = Value(given.bias[i], given.scale);
    // Given numbers belong to the first outputs, so their biases are the first ones, and
    // Parameters can skip them.
    bias_.fixed = given.bias.size();
    RestoreGiven();
  }

  // Of several examples, each with a row of inputs and outputs.
  void Forward(const float* inputs, size_t examples, float* outputs) const {
    // AddProducts adds to what is there, so the biases go in first.
    for (size_t e = 0; e < examples; ++e) {
      std::ranges::copy(bias_.values, outputs + e * outputs_);
    }
    AddProducts({inputs, inputs_, 1}, weights_.values.data(), inputs_, examples, outputs_, outputs);
    for (size_t i = 0; i < examples * outputs_; ++i) outputs[i] = std::tanh(outputs[i]);
  }

  // Takes the errors of the sums that the outputs come from.
  void Learn(const float* inputs, size_t examples, const float* errors) {
    // The gradient of a weight is the sum, over the examples, of its input times the error of its
    // output. Reading the inputs transposed gives one row for each input, as in `weights_`.
    AddProducts({inputs, 1, inputs_}, errors, examples, inputs_, outputs_,
                weights_.gradients.data());
    for (size_t e = 0; e < examples; ++e) {
      for (size_t o = 0; o < outputs_; ++o) bias_.gradients[o] += errors[e * outputs_ + o];
    }
  }
  void ErrorsOfInputs(const float* errors, size_t examples, float* errors_of_inputs) const {
    std::vector<float> by_outputs(weights_.values.size());
    for (size_t i = 0; i < by_outputs.size(); ++i) {
      // Turns the weights around to stand by outputs. With 2 inputs and 3 outputs, number 4
      // belongs to input 1 and output 1 and moves to 1 * 2 + 1 = 3.
      by_outputs[i % outputs_ * inputs_ + i / outputs_] = weights_.values[i];
    }
    std::fill_n(errors_of_inputs, examples * inputs_, 0.0f);
    AddProducts({errors, outputs_, 1}, by_outputs.data(), outputs_, examples, inputs_,
                errors_of_inputs);
  }

  void Descend(float rate) {
    weights_.Descend(rate);
    bias_.Descend(rate);
    // Given weights belong to the first outputs and are therefore scattered over the rows, where
    // `fixed` can't cover them. They move with the rest and are put back.
    RestoreGiven();
  }

  // The engine's sums must not wrap, whatever the inputs are, so no output may ask for too much.
  void LimitSums() {
    constexpr float kLargestSum = 55;
    for (size_t o = 0; o < outputs_; ++o) {
      // Adds up sizes without their signs, the worst that inputs between -1 and 1 can bring about.
      // At a sum of 110 the weights of that output are halved; at 55 or less they stay.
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
      // The smallest whole scale at which the largest number still fits. If it is 1000 in units of
      // 1 / kUnitScale, 1000 / 127 gives 7.9 and so a scale of 8, and the number is stored as 125.
      stored.scale = static_cast<uint16_t>(std::ceil(largest * kUnitScale / kLargestWeight));
    }
    const auto round = [&stored](float& value) {
      const auto number = static_cast<int8_t>(std::lround(value * kUnitScale / stored.scale));
      // Writes the rounded value back, so that Forward computes with what is stored.
      value = Value(number, stored.scale);
      return number;
    };
    for (float& bias : bias_.values) stored.bias.push_back(round(bias));
    // The stored weights stand by outputs, unlike those in memory. RestoreGiven does the reverse.
    for (size_t o = 0; o < outputs_; ++o) {
      for (size_t i = 0; i < inputs_; ++i) {
        stored.weights.push_back(round(weights_.values[i * outputs_ + o]));
      }
    }
    return stored;
  }

  // What is given learns like the rest.
  void FreeGiven() {
    bias_.fixed = 0;
    // Without weights RestoreGiven does nothing. The scale stays, and with it the limit and the
    // scale that Round uses.
    given_.weights.clear();
  }

  size_t outputs() const { return outputs_; }

 private:
  static float Value(int8_t number, uint16_t scale) { return number * scale / kUnitScale; }

  void RestoreGiven() {
    for (size_t i = 0; i < given_.weights.size(); ++i) {
      // Number i belongs to input i % inputs_ and output i / inputs_. With 3 inputs and 2 outputs,
      // number 4 goes to 1 * 2 + 1 = 3.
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

// Keeps a reference to the examples, which have to outlive it. The buffers are made once for a
// whole batch and used again for each.
class Trainer {
 public:
  Trainer(const Examples& examples, const TrainingPlan& plan)
      : examples_(examples),
        first_(examples.inputs(), static_cast<size_t>(plan.hidden), plan.given[0], random_),
        second_(first_.outputs(), plan.codes.size(), plan.given[1], random_),
        order_(examples.size()),
        inputs_(kBatch * examples.inputs()),
        hidden_(kBatch * first_.outputs()),
        hidden_errors_(hidden_.size()),
        errors_(kBatch * second_.outputs()),
        target_(plan.target),
        learns_votes_(plan.learns_votes),
        learns_on_(plan.learns_on) {
    std::iota(order_.begin(), order_.end(), size_t{0});
    // Layers start from the given numbers in either case. When learning on, these are just a
    // beginning and may change.
    if (!learns_on_) return;
    first_.FreeGiven();
    second_.FreeGiven();
  }

  void Train(int epochs, bool both_layers) {
    constexpr float kNewRate = 0.003f, kRateOfLearnt = 0.001f, kLastRate = 0.0001f;
    const float first_rate = learns_on_ ? kRateOfLearnt : kNewRate;
    for (int epoch = 0; epoch < epochs; ++epoch) {
      const float done = static_cast<float>(epoch) / static_cast<float>(epochs);
      // The rate falls by the same factor in each epoch. For a new network of 10 epochs it starts
      // at 0.003 and is about 0.00055 at epoch 5. A second call starts high again.
      RunEpoch(first_rate * std::pow(kLastRate / first_rate, done), both_layers);
    }
  }

  Layer& first() { return first_; }
  Layer& second() { return second_; }

 private:
  static constexpr size_t kBatch = 32;

  void RunEpoch(float rate, bool both_layers) {
    // Shuffles the order left by the epoch before, so that the batches differ each time.
    for (size_t i = order_.size(); i > 1; --i) std::swap(order_[i - 1], order_[random_.Below(i)]);
    for (size_t i = 0; i < order_.size(); i += kBatch) {
      const size_t count = std::min(kBatch, order_.size() - i);
      LearnExamples(std::span(order_).subspan(i, count), both_layers);
      // An incomplete batch at the end makes no step of its own. Its gradients stay and join those
      // of the next step.
      if (count < kBatch) continue;
      if (both_layers) first_.Descend(rate);
      second_.Descend(rate);
    }
    // The first layer must stay untouched when it doesn't learn, because it has already been
    // rounded and stored by then.
    if (both_layers) first_.LimitSums();
    second_.LimitSums();
  }

  void LearnExamples(std::span<const size_t> batch, bool both_layers) {
    const size_t count = batch.size(), outputs = second_.outputs();
    for (size_t e = 0; e < count; ++e) {
      std::copy_n(examples_.Input(batch[e]), examples_.inputs(), &inputs_[e * examples_.inputs()]);
    }
    first_.Forward(inputs_.data(), count, hidden_.data());
    for (float& value : hidden_) value *= kActivation;
    // `errors_` receives the outputs first; TakeErrors then turns them into errors in place.
    second_.Forward(hidden_.data(), count, errors_.data());
    for (size_t e = 0; e < count; ++e) {
      const auto answer = static_cast<size_t>(examples_.Answer(batch[e]));
      TakeErrors(std::span(errors_).subspan(e * outputs, outputs), answer);
    }
    second_.Learn(hidden_.data(), count, errors_.data());
    if (!both_layers) return;
    // Uses the weights that gave the outputs, so it has to come before the second layer descends.
    second_.ErrorsOfInputs(errors_.data(), count, hidden_errors_.data());
    for (size_t i = 0; i < hidden_.size(); ++i) {
      // Undoes the factor to get the output of tanh, whose slope is 1 - output². An output of 0.8
      // passes on 0.36 of its error, times kActivation for the scaling on the way forward.
      const float output = hidden_[i] / kActivation;
      hidden_errors_[i] = hidden_errors_[i] * kActivation * (1 - output * output);
    }
    first_.Learn(inputs_.data(), count, hidden_errors_.data());
  }

  // Of outputs, in their place.
  void TakeErrors(std::span<float> outputs, size_t answer) const {
    if (learns_votes_) return TakeErrorsOfVotes(outputs, answer);
    // The difference goes to the sum without the slope of tanh, so an output that is saturated on
    // the wrong side still learns. With a target of 0.9 and outputs of 0.4, the answer gets -0.5
    // and another 1.3.
    for (size_t o = 0; o < outputs.size(); ++o) outputs[o] -= o == answer ? target_ : -target_;
  }

  // The votes are those that NnVote() counts.
  static void TakeErrorsOfVotes(std::span<float> outputs, size_t answer) {
    constexpr float kWeight = 502 / kVoteSoftness;
    float sum = 0;
    for (const float output : outputs) sum += std::exp(kWeight * output);
    for (size_t o = 0; o < outputs.size(); ++o) {
      const float vote = std::exp(kWeight * outputs[o]) / sum;
      // Each output's share of the votes minus the share it should have, carried back through the
      // weight and tanh to the sum. Of two equal outputs, each has half the votes: the answer gets
      // -0.5 and the other 0.5, before these factors.
      outputs[o] = (vote - (o == answer ? 1.0f : 0.0f)) * kWeight * (1 - outputs[o] * outputs[o]);
    }
  }

  const Examples& examples_;
  // The layers draw their first weights from it while they are constructed, so it has to be
  // declared before them, and the first layer before the second, which asks it for its outputs.
  Random random_;
  Layer first_;
  Layer second_;
  std::vector<size_t> order_;
  std::vector<float> inputs_, hidden_, hidden_errors_, errors_;  // of the examples of a batch
  float target_;
  bool learns_votes_, learns_on_;
};

}  // namespace

// Takes the first `inputs_` values, so 256 becomes 0.5, and appends them as one row. The answer is
// the index of an output, in the order of the codes of the plan.
void Examples::Add(const NnValues& input, int answer) {
  for (size_t i = 0; i < inputs_; ++i) values_.push_back(static_cast<float>(input[i]) / kOne);
  answers_.push_back(answer);
}

testkit::Network TrainNetwork(const Examples& examples, const TrainingPlan& plan) {
  Trainer trainer(examples, plan);
  trainer.Train(plan.epochs, true);
  testkit::Network network;
  network.layers.push_back(trainer.first().Round());
  // The first layer is fixed from here on. The division drops the remainder, so 10 epochs give 2
  // more, and fewer than 4 give none.
  trainer.Train(plan.epochs / 4, false);
  network.layers.push_back(trainer.second().Round());
  network.codes = plan.codes;
  return network;
}

// Compares just the outputs that the network has. Of equal ones the first wins.
int Answer(const NeuralNet& net, const NnValues& input) {
  const NnValues outputs = NnForward(net, input);
  const auto best = std::max_element(outputs.begin(), outputs.begin() + net.Outputs());
  return static_cast<int>(best - outputs.begin());
}

}  // namespace dorvane::datakit
