#include "engine/words/page/look_alike_context.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

using Net = LookAlikeNet;

// Trained by datakit.
constexpr Net kNet = {
#include "engine/words/page/look_alike_net.inc"
};

// Quotes and dashes of typesetters, whose codes are the same in all code pages, are as plain ones.
char PlainMark(char character) {
  constexpr std::string_view kTypeset = "\x82\x91\x92\x84\x93\x94\x96\x97", kPlain = "'''\"\"\"--";
  const size_t mark = kTypeset.find(character);
  return mark == kTypeset.npos ? character : kPlain[mark];
}

size_t SymbolOf(char character) {
  const auto code = static_cast<uint8_t>(character);
  if (code >= ' ' && code < ' ' + Net::kAscii) return code - ' ';
  if (CharClassTest(code, kSmallLetter)) return Net::kAscii;
  return Net::kAscii + (CharClassTest(code, kCapital) ? 1 : 2);
}

// The characters beside the answer, the next one first, from a text that begins with it. Two single
// quotes are a double one that hasn't been joined yet.
template <typename Text>
std::array<char, Net::kNeighbours> NeighboursIn(const Text& text) {
  std::array<char, Net::kNeighbours> neighbours;
  neighbours.fill(' ');
  auto next = text.begin();
  for (char& neighbour : neighbours) {
    if (next == text.end()) break;
    neighbour = PlainMark(*next++);
    if (neighbour != '\'' || next == text.end() || PlainMark(*next) != '\'') continue;
    neighbour = '"';
    ++next;
  }
  return neighbours;
}

}  // namespace

std::array<float, 4> PricesOfContext(std::string_view before, std::string_view forms,
                                     std::string_view behind) {
  constexpr float kWeight = 0.6f, kMost = 4.2f;  // no form is impossible
  if (forms.find_first_not_of(Net::kAnswers) != forms.npos) return {};
  std::array<int, Net::kNotes> notes;
  std::ranges::copy(kNet.biases, notes.begin());
  const auto add = [&notes](size_t place, char neighbour) {
    const auto& added = kNet.neighbours[place][SymbolOf(neighbour)];
    for (size_t i = 0; i < notes.size(); ++i) notes[i] += added[i];
  };
  const auto last = NeighboursIn(std::views::reverse(before)), next = NeighboursIn(behind);
  for (size_t i = 0; i < Net::kNeighbours; ++i) {
    add(i, last[i]);
    add(Net::kNeighbours + i, Net::Folded(next[i]));
  }
  for (int& note : notes) note = std::max(note, 0);

  std::array<float, 4> prices = {};
  float sum = 0;
  for (size_t form = 0; form < forms.size(); ++form) {
    const size_t answer = Net::kAnswers.find(forms[form]);
    int value = kNet.answer_biases[answer] * Net::kOne;
    for (size_t i = 0; i < notes.size(); ++i) value += notes[i] * kNet.answers[answer][i];
    prices[form] = -static_cast<float>(value) / (Net::kOne * Net::kOne);
    sum += std::exp(-prices[form]);
  }
  for (float& price : prices) price = std::min(kWeight * (price + std::log(sum)), kMost);
  return prices;
}

}  // namespace dorvane
