/*
 * Trains a small network on the exclusive-or of two coordinates, stores it, loads it back through
 * the engine's own loader and asks it about the points it learnt from.
 */
#include "datakit/net_trainer.h"

#include <gtest/gtest.h>

namespace dorvane::datakit {
namespace {

TEST(NetTrainer, LearnsWhatNoSingleLayerCan) {
  // Two kinds of corners of a square.
  Examples examples(2);
  const auto for_all = [](auto use) {
    for (const int left : {0, 400}) {
      for (const int top : {0, 400}) {
        for (int i = 0; i < 64; ++i) use(left + i % 8 * 10, top + i / 8 * 10, left == top ? 0 : 1);
      }
    }
  };
  for_all([&](int x, int y, int answer) { examples.Add({x, y}, answer); });

  TrainingPlan plan{.hidden = 8, .codes = {'=', '#'}, .epochs = 300};
  // Gives both biases but only 2 of the 8 × 2 weights; the others are learnt around them.
  plan.given[1] = {.inputs = 8, .bias = {-7, 3}, .weights = {5, -9}, .scale = 1500};
  const testkit::Network network = TrainNetwork(examples, plan);
  EXPECT_EQ(network.layers[1].bias, plan.given[1].bias);
  EXPECT_EQ(network.layers[1].weights[1], -9);

  testkit::DataWriter writer;
  WriteNetwork(writer, network);
  testkit::DataStream stream(writer.bytes);
  NeuralNet net;
  ASSERT_EQ(NnNetLoad(stream, net), 0);
  for_all([&](int x, int y, int answer) {
    const NnValues outputs = NnForward(net, {x, y});
    EXPECT_EQ(outputs[1] > outputs[0], answer == 1) << x << ", " << y;
  });

  // Comparing stored bytes rather than answers shows a difference in even one weight.
  testkit::DataWriter again;
  WriteNetwork(again, TrainNetwork(examples, plan));
  EXPECT_EQ(writer.bytes, again.bytes);
}

}  // namespace
}  // namespace dorvane::datakit
