// Writes lexicon records as the engine reads them: small ones for tests, and the real ones.
#ifndef DORVANE_TESTKIT_LEXICON_WRITER_H_
#define DORVANE_TESTKIT_LEXICON_WRITER_H_

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "testkit/data_writer.h"

namespace dorvane::testkit {

// The lists of arcs that make up an automaton. Each is there once, however many arcs lead to it.
class ArcLists {
 public:
  static constexpr int kNone = -1;

  struct Arc {
    uint8_t code;
    bool ends_word;
    int below;  // the list of what may follow
  };
  struct List {
    std::vector<Arc> arcs;
    int rest = kNone;  // a list that goes on behind its last arc
  };

  int Add(List list);

  // A list that others may lead to before it is there.
  int Declare();
  void Define(int number, List list);

  // Makes the tree of all words: strings of codes, sorted, each there once. `make_list` makes the
  // list behind what has been read so far.
  using MakeList = std::function<int(std::string_view read, bool ends_word, std::vector<Arc> arcs)>;
  int AddWords(std::span<const std::string> words, const MakeList& make_list);

  // A tree without anything but the words, which are of class 0.
  int AddPlainWords(std::span<const std::string> words);

  const std::vector<List>& lists() const { return lists_; }

 private:
  std::vector<List> lists_;
  std::unordered_map<std::string, int> numbers_;
};

// The code of each character plus the shift codes in front of it, or 255.
using LexiconMap = std::array<uint8_t, 256>;
inline constexpr int kShiftCode = 184;

struct LexiconForm {
  int first_page_link = 48;  // the links below it are short ones, for the lists most used
  bool takes_words = false;
};

// Bytes from address 0 on, and where the most used lists are.
struct Automaton {
  std::string bytes;
  std::vector<uint32_t> near_links;
  uint32_t root = 0;
};
Automaton WriteAutomaton(const ArcLists& lists, int first_letters, int first_page_link);

void WriteLexicon(DataWriter& writer, const ArcLists& lists, int first_letters,
                  const LexiconMap& map, const LexiconForm& form);

// A record of plain words: letters in both cases, e with acute accent, the apostrophe and the dot.
std::string SmallLexicon(std::span<const std::string> words, bool takes_words = false);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_LEXICON_WRITER_H_
