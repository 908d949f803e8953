#include "datakit/restorer_training.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "datakit/fonts.h"
#include "datakit/in_parallel.h"
#include "datakit/thin_scans.h"
#include "pagescan/restored_print.h"

namespace dorvane::datakit {
namespace {

constexpr size_t kNotes = PrintRestorer::kNotes, kAround = PrintRestorer::kAround,
                 kLayers = PrintRestorer::kLayers, kDrawn = PrintRestorer::kDrawn;

// What a layer notes about a square, or what an input adds to that.
struct Notes {
  Notes& operator+=(const Notes& other) {
    for (size_t i = 0; i < kNotes; ++i) values[i] += other.values[i];
    return *this;
  }
  void Add(float times, const Notes& other) {
    for (size_t i = 0; i < kNotes; ++i) values[i] += times * other.values[i];
  }
  // Keeps what belongs to notes above 0.
  void Keep(const Notes& above_zero) {
    for (size_t i = 0; i < kNotes; ++i) values[i] = above_zero.values[i] > 0 ? values[i] : 0;
  }

  std::array<float, kNotes> values = {};
};
using NotesByPlace = std::vector<Notes>;

// The network in floating point.
struct Net {
  Notes ink[PrintRestorer::kInk];
  Notes ink_bias;
  Notes layers[kLayers][kAround][kNotes];  // what each note around a square adds
  Notes biases[kLayers];
  Notes drawn[kDrawn];
  float drawn_biases[kDrawn] = {};
};
constexpr size_t kNumbers = sizeof(Net) / sizeof(float);

float* Numbers(Net& net) {
  return reinterpret_cast<float*>(&net);
}

// --- What happens around a square ---

using Steps = std::array<ptrdiff_t, kAround>;

// From a square to those around it.
Steps StepsAround(ptrdiff_t step, size_t width) {
  Steps steps;
  for (size_t i = 0; i < steps.size(); ++i) {
    const auto down = static_cast<ptrdiff_t>(i / 3) - 1, right = static_cast<ptrdiff_t>(i % 3) - 1;
    steps[i] = step * (down * static_cast<ptrdiff_t>(width) + right);
  }
  return steps;
}

// What the notes around each square near ink add up to.
void SumAround(const std::vector<size_t>& near, const NotesByPlace& inputs, const Steps& steps,
               const Notes (*weights)[kNotes], const Notes& bias, NotesByPlace& sums) {
  constexpr size_t kAtOnce = 4;  // squares for which a weight is fetched once
  for (size_t first = 0; first < near.size(); first += kAtOnce) {
    std::array<Notes, kAtOnce> sum;
    std::array<const Notes*, kAtOnce> at;
    for (size_t i = 0; i < kAtOnce; ++i) {
      sum[i] = bias;
      at[i] = &inputs[near[std::min(first + i, near.size() - 1)]];
    }
    for (size_t place = 0; place < kAround; ++place) {
      for (size_t k = 0; k < kNotes; ++k) {
        for (size_t i = 0; i < kAtOnce; ++i) {
          sum[i].Add(at[i][steps[place]].values[k], weights[place][k]);
        }
      }
    }
    for (size_t i = 0; i < std::min(kAtOnce, near.size() - first); ++i) {
      sums[near[first + i]] = sum[i];
    }
  }
}

// What errors tell about the weights that led to them.
void LearnAround(const std::vector<size_t>& near, const NotesByPlace& inputs,
                 const NotesByPlace& errors, const Steps& steps, Notes (*gradients)[kNotes]) {
  constexpr size_t kAtOnce = 8;
  for (size_t i = 0; i < steps.size(); ++i) {
    for (size_t k = 0; k < kNotes; k += kAtOnce) {
      Notes sums[kAtOnce] = {};
      for (const size_t place : near) {
        const Notes &input = *(&inputs[place] + steps[i]), &error = errors[place];
        for (size_t j = 0; j < kAtOnce; ++j) sums[j].Add(input.values[k + j], error);
      }
      for (size_t j = 0; j < kAtOnce; ++j) gradients[i][k + j] += sums[j];
    }
  }
}

// --- A whole example ---

struct Result {
  void Add(const Result& other) {
    loss += other.loss;
    wrong += other.wrong;
    pixels += other.pixels;
  }

  double loss = 0;
  size_t wrong = 0, pixels = 0;  // drawn ones
};

// A scan by the squares that the network goes over.
struct Squares {
  static constexpr size_t kSquare = PrintRestorer::kSquare;

  explicit Squares(const ThinScan& of)
      : scan(of), width(scan.width / kSquare), count(scan.ink.size() / (kSquare * kSquare)) {
    static_assert(PrintRestorer::kNear + 2 * kSquare < ThinScan::kMargin);
    constexpr size_t kNear = PrintRestorer::kNear;
    std::vector<uint8_t> is_near(count);
    for (size_t place = 0; place < scan.ink.size(); ++place) {
      if (!scan.ink[place]) continue;
      const size_t x = place % scan.width, y = place / scan.width;
      for (size_t row = (y - kNear) / kSquare; row <= (y + kNear) / kSquare; ++row) {
        for (size_t column = (x - kNear) / kSquare; column <= (x + kNear) / kSquare; ++column) {
          is_near[row * width + column] = 1;
        }
      }
    }
    for (size_t square = 0; square < count; ++square) {
      if (is_near[square]) near.push_back(square);
    }
  }

  // Calls visit(i) for each black pixel that the first layer sees from a square.
  void ForEachInk(size_t square, auto visit) const {
    constexpr size_t kSide = PrintRestorer::kInkSide, kReach = (kSide - kSquare) / 2;
    const size_t first =
        (square / width * kSquare - kReach) * scan.width + square % width * kSquare - kReach;
    for (size_t i = 0; i < PrintRestorer::kInk; ++i) {
      if (scan.ink[first + i / kSide * scan.width + i % kSide]) visit(i);
    }
  }

  // Where a pixel of a square stands in the print.
  size_t PlaceInPrint(size_t square, size_t i) const {
    constexpr size_t kSide = PrintRestorer::kDrawnSide;
    return (square / width * kSide + i / kSide) * 2 * scan.width + square % width * kSide +
           i % kSide;
  }

  const ThinScan& scan;
  size_t width, count;       // of a row, and of all
  std::vector<size_t> near;  // those near ink
};

// Restores a scan. What its mistakes tell about the weights goes into `gradients`, if there are
// any.
Result Run(const Net& net, const ThinScan& scan, Net* gradients) {
  const Squares squares(scan);
  const std::vector<size_t>& near = squares.near;
  std::array<NotesByPlace, kLayers + 1> noted;
  for (NotesByPlace& layer : noted) layer.resize(squares.count);
  for (const size_t place : near) {
    Notes& notes = noted[0][place] = net.ink_bias;
    squares.ForEachInk(place, [&](size_t i) { notes += net.ink[i]; });
    notes.Keep(notes);
  }
  for (size_t layer = 0; layer < kLayers; ++layer) {
    const Steps steps = StepsAround(PrintRestorer::kSteps[layer], squares.width);
    SumAround(near, noted[layer], steps, net.layers[layer], net.biases[layer], noted[layer + 1]);
    for (const size_t place : near) noted[layer + 1][place].Keep(noted[layer + 1][place]);
  }

  Result result;
  NotesByPlace errors(squares.count);
  for (const size_t place : near) {
    const Notes& last = noted[kLayers][place];
    for (size_t i = 0; i < kDrawn; ++i) {
      float sum = net.drawn_biases[i];
      for (size_t k = 0; k < kNotes; ++k) sum += last.values[k] * net.drawn[i].values[k];
      const size_t pixel = squares.PlaceInPrint(place, i);
      const bool is_ink = scan.printed[pixel];
      const float weight = scan.weights[pixel],
                  mistake = 1 / (1 + std::exp(-sum)) - static_cast<float>(is_ink),
                  error = weight * mistake;
      result.Add({-weight * std::log(1 - std::abs(mistake) + 1e-7f), (sum > 0) != is_ink, 1});
      if (gradients == nullptr) continue;
      gradients->drawn[i].Add(error, last);
      gradients->drawn_biases[i] += error;
      errors[place].Add(error, net.drawn[i]);
    }
  }
  if (gradients == nullptr) return result;

  const auto learn_bias = [&](const NotesByPlace& outputs, Notes& gradient) {
    for (const size_t place : near) {
      errors[place].Keep(outputs[place]);
      gradient += errors[place];
    }
  };
  for (size_t layer = kLayers; layer-- > 0;) {
    const Steps steps = StepsAround(PrintRestorer::kSteps[layer], squares.width);
    learn_bias(noted[layer + 1], gradients->biases[layer]);
    LearnAround(near, noted[layer], errors, steps, gradients->layers[layer]);
    // What a place told went to those around it, which lie the other way from there.
    Notes back[kAround][kNotes];
    for (size_t i = 0; i < kAround; ++i) {
      for (size_t from = 0; from < kNotes; ++from) {
        for (size_t to = 0; to < kNotes; ++to) {
          back[kAround - 1 - i][to].values[from] = net.layers[layer][i][from].values[to];
        }
      }
    }
    NotesByPlace before(squares.count);
    SumAround(near, errors, steps, back, {}, before);
    errors = std::move(before);
  }
  learn_bias(noted[0], gradients->ink_bias);
  for (const size_t place : near) {
    squares.ForEachInk(place, [&](size_t i) { gradients->ink[i] += errors[place]; });
  }
  return result;
}

// --- Training ---

// No other common print has hairlines as thin as that of TeX, so there is most to learn from it.
std::vector<testkit::FontFile> FontsToRestore() {
  constexpr size_t kTimes = 4;
  constexpr std::string_view kThinFamilies[] = {"Latin Modern Roman", "Latin Modern Roman Slanted",
                                                "Latin Modern Sans", "Latin Modern Mono",
                                                "Latin Modern Mono Slanted"};
  std::vector<testkit::FontFile> fonts = TrainingFonts();
  const size_t others = fonts.size();
  for (const testkit::FontFile& font :
       testkit::FindFonts("/usr/share/texmf/fonts/opentype/public/lm")) {
    if (std::ranges::find(kThinFamilies, font.family) != std::end(kThinFamilies)) {
      fonts.insert(fonts.end(), kTimes, font);
    }
  }
  if (fonts.size() == others) throw std::runtime_error("font not installed: Latin Modern");
  return fonts;
}

Net RandomNet() {
  Net net = {};
  std::mt19937 engine(1);
  const auto set = [&engine](std::span<Notes> weights, double inputs) {
    const double range = std::sqrt(6 / inputs);
    for (Notes& notes : weights) {
      for (float& value : notes.values) {
        const double share = static_cast<double>(engine()) / 4294967296.0;
        value = static_cast<float>(-range + 2 * range * share);
      }
    }
  };
  constexpr double kBlackPixels = 10;
  set(net.ink, kBlackPixels);
  set({net.layers[0][0], kLayers * kAround * kNotes}, kAround * kNotes);
  set(net.drawn, kNotes);
  return net;
}

class Trainer {
 public:
  // Descends the gradients by the rule known as Adam.
  void Learn(uint32_t step, uint32_t steps, const std::vector<testkit::FontFile>& fonts) {
    constexpr double kFirstRate = 0.002, kLastRate = 0.00004, kSlowSteps = 200;
    constexpr float kOfMean = 0.1f, kOfSquare = 0.001f;  // what each step gives to them
    learnt_.Add(RunBatch(step, fonts, true));
    const double rate = kFirstRate *
                        std::pow(kLastRate / kFirstRate, static_cast<double>(step) / steps) *
                        std::min(1.0, step / kSlowSteps) * std::sqrt(1 - std::pow(0.999, step)) /
                        (1 - std::pow(0.9, step));
    double places = 0;
    for (const Part& part : parts_) places += static_cast<double>(part.result.pixels) / kDrawn;
    for (size_t i = 0; i < kNumbers; ++i) {
      float gradient = 0;
      for (Part& part : parts_) gradient += Numbers(part.gradients)[i];
      gradient /= static_cast<float>(places);
      float &mean = Numbers(means_)[i], &square = Numbers(squares_)[i];
      mean += kOfMean * (gradient - mean);
      square += kOfSquare * (gradient * gradient - square);
      Numbers(net_)[i] -= static_cast<float>(rate) * mean / (std::sqrt(square) + 1e-7f);
    }
  }

  void Report(uint32_t step, const std::vector<testkit::FontFile>& others, std::ostream& report) {
    constexpr uint32_t kBatches = 16, kSeed = 1'000'000;
    Result result;
    for (uint32_t i = 0; i < kBatches; ++i) result.Add(RunBatch(kSeed + i, others, false));
    const auto write = [&report](const char* fonts, const Result& of) {
      const auto pixels = static_cast<double>(of.pixels);
      report << "  " << fonts << ": " << 100 * static_cast<double>(of.wrong) / pixels
             << " % of pixels wrong, loss " << of.loss / pixels;
    };
    report << "step " << step;
    write("fonts learnt from", learnt_);
    write("other fonts", result);
    report << std::endl;
    learnt_ = {};
  }

  const Net& net() const { return net_; }

 private:
  struct Part {
    Net gradients;
    Result result;
  };

  Result RunBatch(uint32_t seed, const std::vector<testkit::FontFile>& fonts, bool learn) {
    InParallel(parts_.size(), [&](size_t i) {
      Part& part = parts_[i];
      part = {};
      const auto own_seed = static_cast<uint32_t>(seed * parts_.size() + i);
      part.result = Run(net_, scans_.Draw(fonts, own_seed), learn ? &part.gradients : nullptr);
    });
    Result result;
    for (const Part& part : parts_) result.Add(part.result);
    return result;
  }

  static constexpr size_t kScansAtOnce = 8;

  const ThinScans scans_;
  Net net_ = RandomNet(), means_ = {}, squares_ = {};
  std::vector<Part> parts_ = std::vector<Part>(kScansAtOnce);
  Result learnt_;
};

// The numbers of a PrintRestorer, in its order.
void Write(const Net& net, testkit::DataWriter& writer) {
  // An uncertain stroke is drawn: a letter too thick reads better than one in pieces.
  constexpr float kForInk = 0.3f;
  int written = 0;
  const auto write = [&](float value, int one) {
    constexpr int kNumbersALine = 20, kLargest = 880;  // sums of larger ones could overflow
    const long number = std::lround(value * static_cast<float>(one));
    if (std::abs(number) > kLargest) throw std::runtime_error("a weight is too large");
    writer.Bytes(std::to_string(number) + (++written % kNumbersALine == 0 ? ",\n" : ","));
  };
  const auto write_notes = [&](const Notes& notes, int one) {
    for (const float value : notes.values) write(value, one);
  };
  for (const Notes& notes : net.ink) write_notes(notes, PrintRestorer::kOneOfNote);
  write_notes(net.ink_bias, PrintRestorer::kOneOfNote);
  for (size_t layer = 0; layer < kLayers; ++layer) {
    for (size_t to = 0; to < kNotes; ++to) {
      for (const auto& weights : net.layers[layer]) {
        for (const Notes& from : weights) write(from.values[to], PrintRestorer::kOneOfWeight);
      }
    }
    write_notes(net.biases[layer], PrintRestorer::kOneOfNote);
  }
  for (const Notes& notes : net.drawn) write_notes(notes, PrintRestorer::kOneOfWeight);
  for (const float bias : net.drawn_biases) write(bias + kForInk, PrintRestorer::kOneOfNote);
  writer.Bytes("\n");
}

}  // namespace

void WritePrintRestorer(testkit::DataWriter& writer, std::ostream& report) {
  constexpr uint32_t kSteps = 20'000, kReportEvery = 500;
  const std::vector<testkit::FontFile> fonts = FontsToRestore(), others = HeldOutFonts();
  Trainer trainer;
  for (uint32_t step = 1; step <= kSteps; ++step) {
    trainer.Learn(step, kSteps, fonts);
    if (step % kReportEvery == 0) trainer.Report(step, others, report);
  }
  Write(trainer.net(), writer);
}

}  // namespace dorvane::datakit
