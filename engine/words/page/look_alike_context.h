// How likely each of the characters that look alike is between its neighbours: a 1 in "sha1sums",
// an I in "getItem", an l in "hello".
//
// A small network tells it. It has learnt that from manuals, program texts and prose of many
// languages (datakit/look_alike_training.h). Behind a character all that look alike are one to it,
// so that none of them misleads; those before it have been decided.
#ifndef DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_CONTEXT_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace dorvane {

struct LookAlikeNet {
  static constexpr size_t kNeighbours = 6;  // on each side, with blanks
  static constexpr size_t kNotes = 64;
  static constexpr std::string_view kAnswers = "1lIi0Oo58SB";
  static constexpr int kOne = 32;  // stands for 1

  // Characters as the network knows them: those of ASCII from the blank on, and three for all other
  // small letters, capitals and marks.
  static constexpr size_t kAscii = 95, kSymbols = kAscii + 3;
  // Of one behind the answer; the others stand for themselves.
  static constexpr char Folded(char character) {
    if (character == 'l' || character == 'I') return '1';
    return character == 'o' || character == 'O' ? '0' : character;
  }

  // What each neighbour adds to the notes: the one next before the answer first, and then those
  // behind it.
  int8_t neighbours[2 * kNeighbours][kSymbols][kNotes];
  int16_t biases[kNotes];
  int8_t answers[kAnswers.size()][kNotes];
  int16_t answer_biases[kAnswers.size()];
};

// The prices of up to four forms: the less likely, the higher; none where the network hasn't learnt
// one of them. What the sides have less than the network looks at is blank.
std::array<float, 4> PricesOfContext(std::string_view before, std::string_view forms,
                                     std::string_view behind);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_CONTEXT_H_
