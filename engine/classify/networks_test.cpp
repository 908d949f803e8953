/*
 * Writes whole sections in memory, loads them and asks the getters what came out. The nets have
 * zero weights and differ in their codes, so the first code tells which one a getter returned.
 * Sound sections, short ones, broken ones and randomly damaged ones are tried in turn. As the
 * loader ignores a section while another is loaded, tests free the model between loads that should
 * count.
 */
#include "engine/classify/networks.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/runtime/error.h"
#include "testkit/network_writer.h"

namespace dorvane {
namespace {

using testkit::DataWriter;
using testkit::Network;

constexpr int kMalformed = Result(EngineError::kMalformedData);

// One layer without weights. Nets are told apart by their codes.
Network Net(int inputs, std::vector<uint16_t> codes) {
  testkit::NetworkLayer layer{.inputs = inputs, .bias = {}, .weights = {}, .scale = 1};
  layer.bias.resize(codes.size());
  layer.weights.resize(codes.size() * static_cast<size_t>(inputs));
  return {{layer}, std::move(codes)};
}

// The loader's own constant is private to its file, so the value is repeated and has to stay equal
// to it.
constexpr uint16_t kDecides = 0x8000;

// Writes the parts in the order the loader reads them. The defaults make a complete section, so a
// test names only what it changes.
struct Section {
  std::string Bytes() const {
    DataWriter writer;
    writer.U16(kind);
    if (kind <= 100) writer.U32(0).U16(!general.codes.empty()).U16(of_codes.size());
    WriteNetwork(writer, confidence);
    WriteNetwork(writer, low_resolution);
    if (kind >= 2 && kind <= 3) WriteNetwork(writer, pass_one);
    if (kind == 3) WriteNetwork(writer, digit);
    if (!general.codes.empty()) WriteNetwork(writer.U8(0), general);
    for (const Network& net : of_codes) {
      writer.U8(named);
      // A name of two letters, the set 9 and a list of one template, 7. The loader has to step
      // over all of it to find the net.
      if (named) writer.U8(2).Bytes("ab").U8(9).U16(1).U16(7);
      WriteNetwork(writer, net);
    }
    return writer.bytes;
  }

  uint32_t kind = 3;
  // 61 inputs are the fewest a confidence net may have, and the 70 below show that more are fine.
  Network confidence = Net(61, {1});
  Network low_resolution = Net(70, {2});
  Network pass_one = Net(91, {3});
  Network digit = Net(91, {4});
  Network general = Net(91, {5});
  bool named = false;
  // The first net decides a and c and lists b just to tell it apart; the second decides b. 276 is
  // the highest code accepted, as 277 fails below.
  std::vector<Network> of_codes = {Net(91, {'a' | kDecides, 'b', 'c' | kDecides}),
                                   Net(91, {'b' | kDecides, 'a', 276 | kDecides})};
};

class Networks : public testing::Test {
 protected:
  void TearDown() override { NnModelFree(); }

  static int Load(const std::string& bytes) {
    testkit::DataStream stream(bytes);
    const int result = NnModelLoad(stream);
    // Success must also mean that the section was read to its last byte.
    EXPECT_TRUE(result != 0 || stream.AtEnd());
    return result;
  }
  static int FirstCode(const NeuralNet* net) { return net == nullptr ? -1 : net->codes[0]; }
};

TEST_F(Networks, EachHasItsTask) {
  ASSERT_EQ(Load(Section().Bytes()), 0);
  EXPECT_EQ(FirstCode(NnConfidenceNet(false)), 1);
  EXPECT_EQ(FirstCode(NnConfidenceNet(true)), 2);
  EXPECT_EQ(FirstCode(NnPassOneNet()), 3);
  EXPECT_EQ(FirstCode(NnDigitNet()), 4);
  EXPECT_EQ(FirstCode(NnNetForCode('a', true)), 5);
  EXPECT_EQ(FirstCode(NnNetForCode('a', false)), 'a');
  EXPECT_EQ(FirstCode(NnNetForCode('c', false)), 'a');
  EXPECT_EQ(FirstCode(NnNetForCode(276, false)), 'b');
  EXPECT_EQ(FirstCode(NnNetForCode('d', false)), -1);

  EXPECT_EQ(Load(Section{.kind = 3, .confidence = Net(61, {9})}.Bytes()), 0);
  EXPECT_EQ(FirstCode(NnConfidenceNet(false)), 1) << "the first section stays";
}

TEST_F(Networks, ShortSectionsHaveFewer) {
  Section section{.kind = 101, .general = {}, .of_codes = {}};
  ASSERT_EQ(Load(section.Bytes()), 0);
  EXPECT_EQ(FirstCode(NnConfidenceNet(true)), 2);
  EXPECT_EQ(NnPassOneNet(), nullptr);
  // Without this the next section would be read and dropped, and the old nets would answer.
  NnModelFree();
  section = {.kind = 2, .named = true};
  ASSERT_EQ(Load(section.Bytes()), 0);
  EXPECT_EQ(FirstCode(NnPassOneNet()), 3);
  EXPECT_EQ(NnDigitNet(), nullptr);
  EXPECT_EQ(NnNetForCode('a', false), nullptr) << "nets with names serve no code";
}

TEST_F(Networks, BrokenSectionsLeaveNone) {
  const Network net = Net(91, {1});
  DataWriter mixed;  // its second net of codes has a name
  mixed.Bytes(Section{.of_codes = {net}}.Bytes());
  // Byte 9 belongs to the count of nets of codes, which comes after 2 + 4 + 2 bytes. Raising it
  // makes the loader go on to the net appended below, whose flag is 1 where the first had 0.
  mixed.bytes[9] = 2;
  WriteNetwork(mixed.U8(1).U8(0).U8(0).U16(0), net);
  // Sizes miss by one: 60 inputs where 61 are needed, 90 or 92 where it must be 91. Then come a
  // code one too high and 256 nets where 255 fit.
  const std::string broken[] = {
      Section{.confidence = Net(60, {1})}.Bytes(),
      Section{.low_resolution = Net(60, {1})}.Bytes(),
      Section{.pass_one = Net(90, {1})}.Bytes(),
      Section{.digit = Net(92, {1})}.Bytes(),
      Section{.general = Net(90, {1})}.Bytes(),
      Section{.of_codes = {Net(90, {1})}}.Bytes(),
      Section{.of_codes = {Net(91, {277 | kDecides})}}.Bytes(),
      Section{.of_codes = std::vector(256, net)}.Bytes(),
      mixed.bytes,
  };
  for (const std::string& bytes : broken) {
    EXPECT_EQ(Load(bytes), kMalformed);
    EXPECT_EQ(NnConfidenceNet(false), nullptr);
  }
}

TEST_F(Networks, DamagedSectionsDoNoHarm) {
  const std::string sound = Section().Bytes();
  // The fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    // Even rounds cut the section short, odd ones keep its length. Up to three bytes are then
    // overwritten among the first 400, where the header lies.
    std::string damaged = sound.substr(0, round % 2 == 0 ? random() % sound.size() : sound.npos);
    for (unsigned changes = random() % 4; changes > 0 && !damaged.empty(); --changes) {
      damaged[random() % std::min<size_t>(damaged.size(), 400)] = static_cast<char>(random());
    }
    testkit::DataStream stream(damaged);
    const int result = NnModelLoad(stream);
    EXPECT_TRUE(result == 0 || result == kMalformed || result == Result(EngineError::kBadDataFile));
    // Damage may go unnoticed, so success is allowed, but nets must be there exactly when the load
    // reports it.
    EXPECT_EQ(result == 0, NnConfidenceNet(false) != nullptr);
    NnModelFree();
  }
  // After all those failures a sound section still has to load.
  EXPECT_EQ(Load(sound), 0);
}

}  // namespace
}  // namespace dorvane
