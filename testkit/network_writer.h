// Writes neural networks as the engine reads them: small ones for tests, and the real ones.
#ifndef DORVANE_TESTKIT_NETWORK_WRITER_H_
#define DORVANE_TESTKIT_NETWORK_WRITER_H_

#include <cstdint>
#include <vector>

#include "engine/classify/neural_net.h"
#include "testkit/data_writer.h"

namespace dorvane::testkit {

struct NetworkLayer {
  int inputs = 0;
  std::vector<int8_t> bias;     // one an output
  std::vector<int8_t> weights;  // a row of inputs for each output
  uint16_t scale = 0;
};

struct Network {
  std::vector<NetworkLayer> layers;
  std::vector<uint16_t> codes;  // one an output of the last layer
};

// Codes take two bytes each when one of them needs it.
void WriteNetwork(DataWriter& writer, const Network& network);

// The same network as the engine uses it. A program that calls this links engine/classify.
inline NeuralNet LoadedNetwork(const Network& network) {
  DataWriter writer;
  WriteNetwork(writer, network);
  DataStream stream(writer.bytes);
  NeuralNet net;
  NnNetLoad(stream, net);
  return net;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_NETWORK_WRITER_H_
