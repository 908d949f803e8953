/*
 * Reads the section of networks and hands out pointers to them by task. Loading fills a local
 * Networks, which becomes the shared one only if the whole section was good and nothing was loaded
 * before. To replace a model, NnModelFree has to come before the next load. A net that the data
 * lacks stays empty, and the getters turn that into null.
 */
#include "engine/classify/networks.h"

#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/confusable_net.h"
#include "engine/classify/data_reader.h"
#include "engine/classify/net_features.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int kMalformed = Result(EngineError::kMalformedData);

// Marks the codes of a net that it is asked for; the others it only tells them from.
constexpr uint16_t kDecides = 0x8000;

struct Networks {
  NeuralNet confidence;
  NeuralNet confidence_low_resolution;
  NeuralNet pass_one;
  NeuralNet digit;
  NeuralNet general;
  EngineVector<NeuralNet> of_codes;
  std::array<uint8_t, kCharCodes> net_of_code{};  // its number in `of_codes`, from 1; 0 for none
};
// The getters return pointers into this object, so they're good only until NnModelFree.
constinit Networks g_networks;

const NeuralNet* IfLoaded(const NeuralNet& net) {
  return net.IsEmpty() ? nullptr : &net;
}

// Clears the mark so that users of these nets see plain codes.
int LoadNet(EngineStream& stream, NeuralNet& net) {
  const int result = NnNetLoad(stream, net);
  for (uint16_t& code : net.codes) code &= static_cast<uint16_t>(~kDecides);
  return result;
}

// More inputs than the 33 + 28 = 61 are accepted here, while letter nets must match their count
// exactly.
int LoadConfidenceNet(EngineStream& stream, NeuralNet& net) {
  if (const int result = LoadNet(stream, net)) return result;
  return net.Inputs() < kNnLetterInputs + kNnWordInputs ? kMalformed : 0;
}

int LoadLetterNet(EngineStream& stream, NeuralNet& net) {
  if (const int result = LoadNet(stream, net)) return result;
  return net.Inputs() != kNnFeatures ? kMalformed : 0;
}

// A net with a name also lists templates that it belongs to. Nothing asks for either.
int SkipNamedNet(EngineStream& stream) {
  DataReader reader(stream);
  for (int length = reader.U8(); length > 0; --length) reader.U8();
  reader.U8();  // the set of the templates
  for (int count = reader.U16(); count > 0; --count) reader.U16();
  // Loaded only to move the stream to the next net, then dropped. A broken one still fails the
  // section.
  NeuralNet net;
  return reader.Failed() ? kMalformed : LoadLetterNet(stream, net);
}

int LoadNetOfCodes(EngineStream& stream, Networks& networks) {
  // Added before it's read, so the size of the list is already this net's number, counted from 1.
  NeuralNet& net = networks.of_codes.emplace_back();
  if (const int result = NnNetLoad(stream, net)) return result;
  // Numbers are kept in one byte and 0 means none, so 255 nets fit and the 256th is refused.
  if (net.Inputs() != kNnFeatures || networks.of_codes.size() > UINT8_MAX) return kMalformed;
  for (uint16_t& code : net.codes) {
    if ((code & kDecides) == 0) continue;
    code &= static_cast<uint16_t>(~kDecides);
    if (code >= kCharCodes) return kMalformed;
    // If two nets decide the same code, the later one gets it.
    networks.net_of_code[code] = static_cast<uint8_t>(networks.of_codes.size());
  }
  return 0;
}

int LoadNetsOfCodes(EngineStream& stream, int count, Networks& networks) {
  bool all_named = false;
  for (int i = 0; i < count; ++i) {
    DataReader reader(stream);
    const bool named = reader.U8() != 0;
    // The first net settles whether all of them have names; a mixture is malformed.
    if (i == 0) all_named = named;
    if (reader.Failed() || named != all_named) return kMalformed;
    const int result = named ? SkipNamedNet(stream) : LoadNetOfCodes(stream, networks);
    if (result != 0) return result;
  }
  return 0;
}

int LoadNetworks(EngineStream& stream, Networks& networks) {
  constexpr int kLastHeader = 100;  // a section that begins with more has the confidence nets only
  DataReader reader(stream);
  const int kind = reader.U16();
  const bool has_header = kind <= kLastHeader;
  if (has_header) reader.U32();
  const bool has_general = has_header && reader.U16() != 0;
  // Without a header the count is 0, so the loop over these nets does nothing.
  const int nets_of_codes = has_header ? reader.U16() : 0;
  if (reader.Failed()) return kMalformed;

  // The order of these steps is the order in the data. Kind 2 adds the accent net, kind 3 the
  // digit net as well, and after the first failure nothing more is read.
  int result = LoadConfidenceNet(stream, networks.confidence);
  if (result == 0) result = LoadConfidenceNet(stream, networks.confidence_low_resolution);
  if (result == 0 && has_header && kind >= 2) result = LoadLetterNet(stream, networks.pass_one);
  if (result == 0 && kind == 3) result = LoadLetterNet(stream, networks.digit);
  if (result == 0 && has_general) {
    reader.U8();
    result = LoadLetterNet(stream, networks.general);
  }
  return result == 0 ? LoadNetsOfCodes(stream, nets_of_codes, networks) : result;
}

}  // namespace

int NnModelLoad(EngineStream& stream) {
  Networks networks;
  const int result = LoadNetworks(stream, networks);
  // A good section has a confidence net, so an empty one here means that nothing is loaded yet. A
  // second section is still read to its end and its result returned, but its nets are dropped.
  if (result == 0 && g_networks.confidence.IsEmpty()) g_networks = std::move(networks);
  return result;
}

// The nets for confusable letters and worn glyphs go too, though they're kept elsewhere.
void NnModelFree() {
  g_networks = {};
  ConfusableNetFree();
  WornGlyphNetsFree();
}

const NeuralNet* NnConfidenceNet(bool low_resolution) {
  return IfLoaded(low_resolution ? g_networks.confidence_low_resolution : g_networks.confidence);
}
const NeuralNet* NnPassOneNet() {
  return IfLoaded(g_networks.pass_one);
}
const NeuralNet* NnDigitNet() {
  return IfLoaded(g_networks.digit);
}

// With `general` set the code isn't looked at. Otherwise a code out of range is treated like one
// without a net.
const NeuralNet* NnNetForCode(int code, bool general) {
  if (general) return IfLoaded(g_networks.general);
  const bool has_code = code >= 0 && code < kCharCodes;
  const int number = has_code ? g_networks.net_of_code[static_cast<size_t>(code)] : 0;
  return number == 0 ? nullptr : &g_networks.of_codes[static_cast<size_t>(number) - 1];
}

}  // namespace dorvane
