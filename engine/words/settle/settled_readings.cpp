#include "engine/words/settle/settled_readings.h"

#include <string_view>

#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/reading_listener.h"
#include "engine/words/cut/accent_pieces.h"
#include "engine/words/cut/touching_marks.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/settle/bracket_pairs.h"
#include "engine/words/settle/fractions.h"
#include "engine/words/settle/letter_context.h"
#include "engine/words/settle/marks_by_place.h"
#include "engine/words/settle/measure_signs.h"
#include "engine/words/settle/mended_words.h"
#include "engine/words/settle/numbers.h"
#include "engine/words/settle/ordinals.h"
#include "engine/words/settle/specks.h"
#include "engine/words/settle/word_script.h"

namespace dorvane {
namespace {

enum class For { kEveryWord, kUnknownWords };  // unknown to the lexicons

struct Settling {
  const char* name;  // in the story of a word (testkit/word_story.h)
  void (*settle)(WordChunk& word);
  For words = For::kEveryWord;
};

constexpr Settling kSettlings[] = {
    // One character or several?
    {"specks", DropSpecks},                                 // "net.work"
    {"second accent", SettleSecondAccents},                 // "e'" is a Vietnamese letter
    {"fractions", SettleFractions},                         // "21/2" is 2½
    {"underscores", ReadTouchingUnderscores},               // "_init_" is __init__
    {"masks", ReadStarsOfMask},                             // "****A***1234"
    {"cut letters", RejoinCutLetters, For::kUnknownWords},  // "rn" is an m

    // A letter, a digit or a mark?
    {"rules", DropRulesBesideNumber},                        // "300.001"
    {"dates", ReadSlashesOfDate},                            // "21}05/2018"
    {"numbers", ReadNumbers},                                // "6S,336"
    {"figures", ReadFiguresAsShown, For::kUnknownWords},     // "13.27" is 73.27, and "28" 2B
    {"brackets", SettleBrackets, For::kUnknownWords},        // "[1J"
    {"ordinals", SettleOrdinals},                            // "2°" is "2º"
    {"plus-minus", SettlePlusMinus},                         // "20 + 2"
    {"neighbours", SettleByNeighbours, For::kUnknownWords},  // "12/24", "feel"
    {"ticks", ReadTicks},                                    // "Yes I No"
    {"list marks", ReadListMark},                            // "1 Close the door"

    // Of which alphabet?
    {"alphabet", WordScriptDecide},

    // With an accent?
    {"Greek accent", SettleGreekAccents},
    {"acute or grave", TellAcutesFromGraves, For::kUnknownWords},
    {"strange accents", DropStrangeAccents},

    // A letter to all passes above
    {"micro", SettleMicro, For::kUnknownWords},  // "5 pmol"
    {"raised figures", SettleRaisedFigures},     // "12 m2", and the note of "1,104.73"
};

bool HasAtSign(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->Text().find('@') != std::string_view::npos) return true;
  }
  return false;
}

// Patterns prove little, as of numbers and addresses, and without lexicons every word counts as
// known.
bool IsInLexicon(const WordChunk& word) {
  return LexiconsLoaded() && (word.flags & kVerdictOpen) == 0 &&
         (static_cast<uint32_t>(word.verification_class) & ~kUnprovenWord) != 0 && !HasAtSign(word);
}

}  // namespace

void SettleReadings(WordChunk& word) {
  if (IsHostsWord(word)) return;
  const bool is_known = IsInLexicon(word);
  for (const Settling& settling : kSettlings) {
    if (is_known && settling.words == For::kUnknownWords) continue;
    settling.settle(word);
    ReportPass(word, settling.name, kFinalRun);
  }
}

}  // namespace dorvane
