// A word list, compiled into an automaton that is read letter by letter.
//
// The automaton is a tree of arcs whose equal branches are stored once. An arc is a label, the code
// of a letter with a mark when a word ends there, and a link to the list of arcs that may follow. A
// map turns characters into codes; both cases of a letter share one. Behind the last arc of a word
// an arc of code 0 leads to the classes that the word belongs to.
//
// Addresses count from the automaton's first byte. Whatever lies outside reads as 0, "no more", and
// no search goes on for ever: a damaged lexicon knows fewer words, and that is all.
#ifndef DORVANE_ENGINE_CLASSIFY_LEXICON_H_
#define DORVANE_ENGINE_CLASSIFY_LEXICON_H_

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

// The arc that was taken last. At the start it is the root of a class.
struct LexiconCursor {
  uint32_t address = 0;
};

// A lexicon may hold several automata over the same arcs: the first is the one of its words.
struct LexiconClass {
  LexiconCursor root;
  bool is_editable = false;
};

// What a lexicon says of a word. The address lexicons name the parts of an address, which are
// expected in their order.
enum WordClass : uint32_t {
  kOrdinaryWord = 0x1,
  kWeakFragment = 0x2,
  kPatternWord = 0x4,      // by its form, as numbers are
  kBesideNumbers = 0x8,    // keeps its distance from a number behind it
  kWordWithMarks = 0x20,   // has marks within that end other words
  kCompoundWord = 0x80,    // isn't joined with another one
  kSpecialWords = 0xf8,    // these and others that are words as they stand, even fragments
  kAbbreviation = 0x100,   // stands before a full stop
  kPlaceName = 0x1000,     // stands before a region
  kRegionName = 0x2000,    // stands before a postcode
  kAddressNames = 0x7c00,  // these and others that begin with a capital
  kCapitalisedWord = 0x8000,
  kWordOfOneCase = 0x10000,
  kFirstHalf = 0x20000,  // of words that are printed apart
  kSecondHalf = 0x40000,
  kFallbackWord = 0x80000,  // counts only where nothing else fits
  kUnprovenWord = kWeakFragment | kPatternWord | kFallbackWord,  // as of numbers and addresses
  kPostcode = 0x100000,
  kMarkedWords = 0x600000,     // page text marks them, and their letters teach nothing
  kExactSpelling = 0x1000000,  // in the word list (word_list.h)
};

struct Lexicon {
  // An accented letter may share the code of its base letter, behind that many shift codes.
  struct CharCode {
    static constexpr uint8_t kNone = 255;
    uint8_t code = kNone;
    uint8_t shifts = 0;
  };

  // Bytes from first_label on are labels; those below are links, in three forms.
  uint8_t first_label = 0;
  uint8_t first_page_link = 0;   // with the address in the two bytes behind it
  uint8_t first_table_link = 0;  // with one more byte, to an entry of far_links
  bool links_have_counts = false;
  std::array<uint32_t, 256> near_links;  // the address behind each one-byte link
  EngineVector<uint32_t> far_links;

  uint8_t shift_code = 0;
  uint8_t index_code = 0;  // its arc leads to a table with an entry for each code
  std::array<CharCode, 256> map;

  EngineVector<uint8_t> automaton;
  uint32_t loaded_size = 0;  // what lies behind was added at run time
  uint32_t size_limit = 0;
  EngineVector<LexiconClass> classes;
  LexiconCursor loaded_root;  // of the words, while words are added
};

// Nothing when the record is damaged or ends early.
std::optional<Lexicon> LexiconLoad(EngineStream& stream);

std::optional<LexiconCursor> LexiconCursorAtClass(const Lexicon& lexicon, int number);

// Reads one more character. The cursor stays where it is when no word goes on like this.
bool LexiconCursorStep(const Lexicon& lexicon, int character, LexiconCursor& cursor);

// The classes of the word that ends here, one bit for each; negative for a word that was added at
// run time, 0 when no word ends.
int32_t LexiconCursorAccept(const Lexicon& lexicon, LexiconCursor cursor);

// The same for a whole text.
int32_t LexiconFind(const Lexicon& lexicon, std::string_view text);

// Adds a word until the next commit, or gives it other classes; without any it is no word any
// more. 0, or kOutOfMemory for a word that can't be written in the alphabet or has no room.
int LexiconInsertWord(Lexicon& lexicon, std::string_view text, uint32_t classes);

// Drops every word that was added.
void LexiconCommit(Lexicon& lexicon);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LEXICON_H_
