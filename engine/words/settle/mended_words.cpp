#include "engine/words/settle/mended_words.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/building/word_building.h"
#include "engine/words/cut/accent_pieces.h"
#include "engine/words/cut/letter_building.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/settle/digit_runs.h"
#include "engine/words/verify/misread_letters.h"
#include "engine/words/verify/print_clarity.h"
#include "engine/words/verify/text_language.h"
#include "engine/words/verify/word_verification.h"

namespace dorvane {
namespace {

// Looks the word up as it reads now. What the lexicons know well is stored at once.
bool StoreIfKnown(WordChunk& word) {
  const WordVerdict verdict = VerifyWordScore(word, kFinalRun);
  if ((verdict.flags & kMatchedLexicon) == 0 ||
      (static_cast<uint32_t>(verdict.word_class) & kFallbackWord) != 0) {
    return false;
  }
  WordChunk* verified = &word;
  VerifyWord(verified, kFinalRun);
  return true;
}

// What a letter hardly looks like is neither its meaning nor a half of another.
bool IsNear(const Guess& guess, const Letter& letter) {
  constexpr int kFarBehind = 200;
  return guess.confidence + kFarBehind >= letter.guesses->confidence;
}

int LettersWithoutMarks(const WordChunk& word) {
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += FirstReadingIs(letter, kLetterOrDigit);
  }
  return count;
}

// --- Two letters that are one, or were cut in the wrong place ---

struct NewReading {
  std::string text;
  StyleMarks style;
  int confidence;
  uint16_t sources;
};
using NewReadings = EngineVector<NewReading>;

void Insert(Letter& letter, const NewReadings& readings) {
  for (const NewReading& reading : readings) {
    GuessInsert(letter, reading.text, &reading.style, reading.confidence, reading.sources);
  }
}

// A letter that reads so clearly has lost nothing.
bool IsWhole(const Letter& letter) {
  constexpr int kClear = 900;
  return LetterTopConfidence(&letter) >= kClear;
}

// What a letter looks like that fell in two where its strokes are thin. Capitals stand first.
struct BrokenLetter {
  char first, second, whole;
  int fewest_letters = 0;  // "IJ" is no "U", and "Ilan" no "Han"
};
constexpr BrokenLetter kBrokenLetters[] = {
    {'t', 'l', 'd'},    {'l', ')', 'D'},    {'I', ')', 'D'},  {'1', ')', 'D'}, {'l', 'l', 'H', 5},
    {'I', 'J', 'U', 3}, {'l', 'J', 'U', 3}, {'\\', 'V', 'W'}, {'(', ')', 'o'},
};

// The bar of a worn H is the first to go. Its stems stand farther apart than those of "IIa".
bool AreStemsOfH(const Letter& left, const Letter& right) {
  const auto is_stem = [](const Letter& letter) {
    return letter.piece_count == 1 && (letter.Text() == "I" || letter.Text() == "l");
  };
  const Rect &a = left.box, &b = right.box;
  return is_stem(left) && is_stem(right) && StandAlike(a, b, a.Height() / 8) &&
         20 * (b.MiddleX() - a.MiddleX()) >= 11 * a.Height();
}

// The letter that two are whose ink lies as no two letters do; 0 for none.
char OneByItsInk(const Letter& left, const Letter& right) {
  const bool is_in_text = right.next == nullptr || FirstReadingIs(right.next, kLetterClass);
  if (is_in_text && AreStemsOfH(left, right)) return 'H';  // "$11.50" has none
  const bool is_stroke_of_w = (left.Text() == "w" || left.Text() == "u") &&
                              (right.Text() == "r" || right.Text() == "'") &&
                              5 * right.box.Width() <= 2 * left.box.Width();  // no r is so narrow
  return is_stroke_of_w ? 'w' : '\0';
}

// Brackets are higher than the word's small letters, but no half of a worn o is: "go()" is no
// "goo".
bool AreAsHighAsBrackets(const WordChunk& word, const Letter& left, const Letter& right) {
  const int32_t height = std::min(left.box.Height(), right.box.Height());
  const Letter* letter = word.letters;
  while (letter != nullptr &&
         !(FirstReadingIs(letter, kSmallLetter) && 5 * letter->box.Height() < 4 * height)) {
    letter = letter->next;
  }
  return letter != nullptr;
}

// "incl." is no "ind.": a letter that broke shows less white there than two letters between them.
bool StandApart(const WordChunk& word, const Letter& left, const Letter& right) {
  const int32_t gap = right.box.left - left.box.right;
  return gap > 0 && 2 * gap >= SpacingOf(word).letter_gap;
}

// The letter that was cut into two characters; 0 for none.
char CutInto(char first, char second) {
  for (const Digraph& digraph : Digraphs()) {
    if (digraph.first == first && digraph.second == second) return static_cast<char>(digraph.code);
  }
  return 0;
}

// The letter that fell into two characters; 0 for none. Only the first two of a word can be a
// broken capital.
char BrokenInto(char first, char second, bool starts_word, int letters) {
  for (const BrokenLetter& letter : kBrokenLetters) {
    if (letter.first == first && letter.second == second && letters >= letter.fewest_letters &&
        (starts_word || !CharClassTest(letter.whole, kCapital))) {
      return letter.whole;
    }
  }
  return 0;
}

// The readings that two neighbours get when the last character of `a` and the first of `b` are
// really one, the `whole`.
void AddJoined(const Guess& a, const Guess& b, char whole, NewReadings& for_a, NewReadings& for_b) {
  const std::string a_text(a.Text()), b_text(b.Text()), joined(1, whole);
  const std::string a_start = a_text.substr(0, a_text.size() - 1), b_end = b_text.substr(1);
  const int a_confidence = std::max(a.confidence - 1, 0);
  const int b_confidence = std::max(b.confidence - 1, 0);
  if (a_start.empty() && b_end.empty()) {
    // Verification passes over the letter behind such a reading.
    for_a.push_back({joined, a.style, a_confidence, kFromVerification});
  } else if (!a_start.empty()) {
    for_a.push_back({a_start, a.style, a_confidence, 0});
    for_b.push_back({joined + b_end, b.style, b_confidence, 0});
  } else {
    for_a.push_back({joined, a.style, a_confidence, 0});
    for_b.push_back({b_end, b.style, b_confidence, 0});
  }
}

// An i that stands apart with its dot is no half of an m.
bool IsDottedAlone(const Letter& letter) {
  return letter.piece_count > 1 && !letter.HasFlags(kCutLeft | kCutRight) &&
         letter.guesses != nullptr && letter.guesses->Text() == "i";
}

bool DigraphResplitPass(WordChunk& word) {
  constexpr int kFewestLetters = 4;  // "IIa" is no "Ha"
  Letter* first = word.letters;
  if (first == nullptr || first->next == nullptr) return false;
  const Letter* second = first->next;
  if (second->next == nullptr && FirstReadingIs(second, kClosingMark)) return false;
  const int letters = LettersWithoutMarks(word);
  bool has_added = false;
  for (Letter* letter = first; letter->next != nullptr; letter = letter->next) {
    Letter* next = letter->next;
    const Letter* behind = next->next;
    const bool ends_in_g =
        behind != nullptr && behind->guesses != nullptr && behind->guesses->text[0] == 'g';
    if (IsDottedAlone(*letter) || IsDottedAlone(*next)) continue;
    if (letter->Text() == "/" || next->Text() == "/") continue;  // "and/or" is no "anchor"
    const bool may_be_cut = !StandApart(word, *letter, *next);
    const bool may_be_broken = !IsWhole(*letter) && !IsWhole(*next);
    NewReadings for_letter, for_next;
    for (const Guess* a = letter->guesses; a != nullptr; a = a->next) {
      for (const Guess* b = next->guesses; b != nullptr; b = b->next) {
        if (a->Text().empty() || b->Text().empty()) continue;
        if (!IsNear(*a, *letter) || !IsNear(*b, *next)) continue;
        if (ends_in_g && a->Text().back() == 'i' && b->text[0] == 'n') continue;  // "ing"
        char whole = may_be_cut ? CutInto(a->Text().back(), b->text[0]) : '\0';
        if (whole == 0 && may_be_broken) {
          const bool starts_word = letter == first && a->IsSingleChar();
          whole = BrokenInto(a->Text().back(), b->text[0], starts_word, letters);
          if (whole == 'o' && AreAsHighAsBrackets(word, *letter, *next)) whole = '\0';
        }
        if (whole != 0) AddJoined(*a, *b, whole, for_letter, for_next);
      }
    }
    const char one = letters >= kFewestLetters ? OneByItsInk(*letter, *next) : '\0';
    if (one != 0) AddJoined(*letter->guesses, *next->guesses, one, for_letter, for_next);
    Insert(*letter, for_letter);
    Insert(*next, for_next);
    has_added |= !for_letter.empty();
  }
  return has_added && StoreIfKnown(word);
}

// --- Single letters ---

// The end of a tail that broke off stands below the letter.
bool HasPieceOfTail(const WordChunk& word, const Letter& letter) {
  const Rect& box = letter.box;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    const Rect& piece = blob->box;
    if (piece.top > box.bottom && 2 * (piece.top - box.bottom) < box.Height() &&
        piece.left + 2 >= box.left && piece.right <= box.MiddleX() + 1) {
      return true;
    }
  }
  return false;
}

// An underline that was cut off may have had the tail of a y with it. A whole v in a short word is
// one: lexicons know "Prey", but not the "Prev" of many pages.
bool MayHaveLostItsTail(const WordChunk& word, const Letter& letter) {
  constexpr int kShortWord = 4;
  return letter.combs == nullptr || letter.HasFlags(kHoldsSplitPiece) ||
         WordLetterCount(word) > kShortWord;
}

bool OfferYForV(WordChunk& word) {
  bool is_known = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* v = LetterFindGuess(*letter, "v");
    if (v == nullptr) continue;
    const bool has_piece = HasPieceOfTail(word, *letter);
    const bool is_offered = LetterFindGuess(*letter, "y") != nullptr;
    if (!has_piece && (is_offered || !MayHaveLostItsTail(word, *letter))) continue;
    const StyleMarks style = v->style;
    GuessInsert(*letter, "y", &style, v->confidence * 9 / 10, v->sources);
    is_known |= StoreIfKnown(word);
  }
  return is_known;
}

// Hairlines are the first to go in faint print: the bars of an e and an f, the foot of a b, the
// arch of an n. Where such print was mended, some stand at the wrong end, and the letter reads
// well as its twin. So only the word tells, and a short one only among others that lexicons know:
// French has an "ont".
struct Twin {
  char read, meant;
  bool in_short_words;
};
constexpr Twin kTwins[] = {{'c', 'e', true}, {'e', 'c', true},  {'u', 'n', true},
                           {'n', 'u', true}, {'h', 'b', false}, {'l', 'f', false}};

bool OfferTwin(Letter& letter, bool is_short) {
  constexpr int kBehind = 170;  // so that a word of three letters changes in one at most
  const Twin* twin = std::ranges::find_if(kTwins, [&](const Twin& t) {
    return letter.Text() == std::string_view(&t.read, 1) && (t.in_short_words || !is_short);
  });
  if (twin == std::end(kTwins) || IsWhole(letter)) return false;
  const std::string_view meant(&twin->meant, 1);
  Guess* guess = LetterFindGuess(letter, meant);
  if (guess == nullptr) {
    const StyleMarks style = letter.guesses->style;
    guess = GuessInsert(letter, meant, &style, 0, kFromConfusables);
    if (guess == nullptr) return false;
    guess->marks |= kRestrictedReading;
  }
  const int confidence = letter.guesses->confidence - kBehind;
  if (confidence > guess->confidence) {  // what templates saw counts for nothing beside it
    guess->confidence = static_cast<uint16_t>(confidence);
    guess->sources = kFromConfusables;
  }
  return true;
}

bool RestoreHairlines(WordChunk& word) {
  constexpr int kLongWord = 5;
  if ((word.flags & kMatchedLexicon) != 0) return false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // "png-width" is no "pug-width".
    if (letter->guesses != nullptr && CharIsFlatStroke(letter->FirstCode())) return false;
  }
  const bool is_short = LettersWithoutMarks(word) < kLongWord;
  if (is_short && !StandsAmongKnownWords(word)) return false;
  bool is_offered = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    is_offered |= OfferTwin(*letter, is_short);
  }
  if (is_offered && StoreIfKnown(word)) return true;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    LetterRemoveGuessesByMask(*letter, kRestrictedReading);
  }
  return false;
}

// Letters of a second alphabet may be meant as those that look the same in the language's own.
bool ReplaceScriptLetters(WordChunk& word) {
  bool is_kept = false;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (HasInkOfAccent(*letter)) continue;
    for (size_t i = 0; letter->guesses != nullptr && i < letter->guesses->Text().size(); ++i) {
      Guess* guess = letter->guesses;
      const char character = guess->text[i];
      const int code = static_cast<uint8_t>(character);
      CharSpellings spellings(code, kReadingSpelling);
      if (!CharIsScriptLetter(code) || !spellings.Next()) continue;
      const Guess* own = LetterFindGuess(*letter, spellings.text);
      if (own != nullptr && !IsNear(*own, *letter)) continue;  // a clear n is no п
      guess->text[i] = spellings.text[0];
      is_kept = StoreIfKnown(word);
      if (!is_kept) guess->text[i] = character;
    }
  }
  return is_kept;
}

// --- Letters that were cut ---

// The one letter that two halves of a blob look like, if it's far more frequent than both together.
std::string_view CutLetter(const Letter& left, const Letter& right) {
  constexpr std::string_view kCutLetters[][3] = {{"r", "n", "m"}, {"c", "l", "d"}, {"v", "v", "w"}};
  if (!left.HasFlags(kCutRight) || !right.HasFlags(kCutLeft)) return {};
  for (const auto& [first, second, whole] : kCutLetters) {
    if (left.Text() == first && right.Text() == second) return whole;
  }
  return {};
}

bool AreHalvesOfW(const Letter& left, const Letter& right) {
  return left.Text() == "V" && right.Text() == "V" && left.HasFlags(kCutRight) &&
         right.HasFlags(kCutLeft);
}

// Whether the bracket stands in the word or before it.
bool IsOpened(const WordChunk* word, std::string_view bracket) {
  for (; word != nullptr; word = word->previous) {
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (letter->Text() == bracket) return true;
    }
  }
  return false;
}

// The stem of a capital, and what reads as a mark where the rest of it stands apart.
struct HalvesOfCapital {
  char mark, whole;
  int widest_gap;          // in percent of its height
  uint32_t behind;         // what else the word has before it
  std::string_view opens;  // what closes with such a mark
};
// A worn D has lost its thin strokes. The arms of a K stand apart in some types, but nearer than a
// "less than" sign, which is lower, too.
constexpr HalvesOfCapital kHalvesOfCapitals[] = {{')', 'D', 40, kCapital, "("},
                                                 {'<', 'K', 12, kCapital | kDigit, ""}};

// Null for none.
const HalvesOfCapital* FindHalves(const WordChunk& word, const Letter& stem, const Letter& rest) {
  if (stem.Text() != "I" && stem.Text() != "l") return nullptr;
  const auto* halves = std::ranges::find_if(kHalvesOfCapitals, [&rest](const HalvesOfCapital& h) {
    return rest.Text() == std::string_view(&h.mark, 1);
  });
  if (halves == std::end(kHalvesOfCapitals)) return nullptr;
  // Brackets reach below the line.
  const int32_t height = stem.box.Height();
  if (!StandAlike(stem.box, rest.box, height / 8) ||
      100 * (rest.box.left - stem.box.right) > halves->widest_gap * height) {
    return nullptr;
  }
  for (const Letter* letter = word.letters; letter != &stem; letter = letter->next) {
    if (!FirstReadingIs(letter, halves->behind)) return nullptr;
  }
  return halves->opens.empty() || !IsOpened(word.previous, halves->opens) ? halves : nullptr;
}

// A y whose arms parted from its tail. Lexicons know "the}'", as they pass over marks.
bool AreHalvesOfY(const WordChunk& word, const Letter& before, const Letter& arms,
                  const Letter& tail) {
  return FirstReadingIs(&before, kSmallLetter) && arms.Text() == "}" &&
         (tail.Text() == "'" || tail.Text() == "\x92") && !IsOpened(&word, "{");
}

Blob* FindBlob(const WordChunk& word, int32_t left, int32_t right) {
  Blob* blob = word.blobs;
  while (blob != nullptr && (blob->box.left != left || blob->box.right != right)) blob = blob->next;
  return blob;
}

// --- Greek ---

bool IsAccentLetter(const Letter& letter) {
  if (letter.guesses == nullptr) return false;
  const int code = letter.guesses->FirstCode();
  const LexiconHeaderTable& header = LexiconHeader();
  return code != 0 && (code == '\'' || code == header.opening_single_quote ||
                       code == header.closing_single_quote);
}

// The letter with the accent that was printed before it; 0 when there is none.
int AccentedForm(const Letter& letter) {
  constexpr int kAccentPosition = 13;
  if (letter.guesses == nullptr) return 0;
  const int code = letter.guesses->FirstCode();
  const LookalikeGroup* group =
      CharClassTest(code, kTakesAccentBefore) ? LookalikeGroupFind(code) : nullptr;
  const int accented = group != nullptr ? group->AtPosition(kAccentPosition) : 0;
  return CharIsKnown(accented) ? accented : 0;
}

void SetCode(Guess& guess, int code) {
  const char text = static_cast<char>(code);
  GuessChangeText(guess, {&text, 1});
}

// An accent in front of a capital is a letter of its own until it is joined with it.
void GreekAccentJoin(WordChunk& word) {
  Letter* letter = word.letters;
  while (letter != nullptr && letter->guesses == nullptr) letter = letter->next;
  if (letter == nullptr || !IsAccentLetter(*letter)) return;

  for (; letter != nullptr; letter = letter->next) {
    if (!IsAccentLetter(*letter)) continue;
    if (letter->next != nullptr) {
      Letter* accented = letter->next;
      if (accented->guesses == nullptr || IsAccentLetter(*accented)) continue;
      const int code = AccentedForm(*accented);
      if (code == 0) return;
      SetCode(*letter->guesses, code);
      letter->guesses->confidence = accented->guesses->confidence;
      WordRemoveLetter(word, accented);
      return;
    }
    // The accent stands alone at the end; it belongs to the next word.
    Letter* accented = word.next != nullptr ? word.next->letters : nullptr;
    const int code =
        accented != nullptr && !IsAccentLetter(*accented) ? AccentedForm(*accented) : 0;
    if (code == 0) return;
    SetCode(*accented->guesses, code);
    WordRemoveLetter(word, letter);
    return;
  }
}

// "Illes" is no "flies", and no "Hies" either: letters that have lost their hairlines don't leave
// three strokes at the start of a word. Nor is "Ilves" "lives", where the second one has no dot.
bool BeginsWithStrokesOfName(const WordChunk& word) {
  const Letter* const first = FirstBehindOpeningMarks(word);
  if (!ReadsSingleStroke(first) || !ReadsSingleStroke(first->next)) return false;
  const Letter& second = *first->next;
  return ReadsSingleStroke(second.next) || LacksDotOrBar("i", second, XHeightWithin(word));
}

}  // namespace

void VyConfusionPass(WordChunk& word) {
  if (SettingGet(Setting::kSecondOpinion) == 0) return;
  if (LexiconsLoaded() && LexiconsKnowLanguage() && !BeginsWithStrokesOfName(word) &&
      (DigraphResplitPass(word) || OfferYForV(word) || RestoreHairlines(word) ||
       ReplaceScriptLetters(word) || (MendMisreadLetters(word) && StoreIfKnown(word)))) {
    return;
  }
  if (!WordDigitRunPass(word) || StatusGet(StatusWord::kCodePage) != kGreekCodePage) return;
  GreekAccentJoin(word);
  GreekMapInnerLetters(word);
}

void RejoinHalvesOfCapitals(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr && letter->next != nullptr;
       letter = letter->next) {
    const HalvesOfCapital* halves = FindHalves(word, *letter, *letter->next);
    if (halves == nullptr) continue;
    letter = WordMergeLettersAs(word, letter, letter->next, {&halves->whole, 1},
                                letter->next->guesses->confidence);
  }
}

void RejoinHalvesOfY(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr && letter->next != nullptr;
       letter = letter->next) {
    Letter *arms = letter->next, *tail = arms->next;
    if (tail == nullptr || !AreHalvesOfY(word, *letter, *arms, *tail)) continue;
    WordMergeLettersAs(word, arms, tail, "y", arms->guesses->confidence);
  }
}

void RejoinCutLetters(WordChunk& word) {
  const LetterLimits limits = LetterLimitsFor(word, kFinalRun);
  for (Letter** link = &word.letters; *link != nullptr && (*link)->next != nullptr;
       link = &(*link)->next) {
    Letter *left = *link, *right = left->next;
    // Names that no lexicon knows: "IIamid".
    if (left == word.letters && left->Text() == "I" && right->Text() == "I" &&
        FirstReadingIs(right->next, kSmallLetter) &&
        FirstReadingIs(right->next->next, kSmallLetter) && AreStemsOfH(*left, *right)) {
      WordMergeLettersAs(word, left, right, "H", left->guesses->confidence);
      continue;
    }
    if (AreHalvesOfW(*left, *right)) {
      WordMergeLettersAs(word, left, right, "W", left->guesses->confidence);
      continue;
    }
    const std::string_view meant = CutLetter(*left, *right);
    Blob* blob = meant.empty() ? nullptr : FindBlob(word, left->box.left, right->box.right);
    if (blob == nullptr) continue;
    LetterPointer whole = LetterFromBlobs(word, *blob, 1, 1, limits);
    RecognizeLetter(word, *whole, kFinalRun, true);
    if (whole->Text() != meant) continue;
    whole->next = std::exchange(right->next, nullptr);
    LetterFreeChain(std::exchange(*link, whole.release()));
  }
}

void JoinWsOfAddresses(WordChunk& word) {
  constexpr int kStrokePairs = 6;  // of "www", where a v has one
  int pairs = 0;
  const Letter* end = word.letters;
  for (; end != nullptr && (end->Text() == "w" || end->Text() == "v"); end = end->next) {
    pairs += end->Text() == "w" ? 2 : 1;
  }
  if (pairs != kStrokePairs || end == nullptr || end->Text() != "." ||
      !FirstReadingIs(end->next, kLetterOrDigit)) {
    return;
  }
  for (Letter* letter = word.letters; letter != end && letter->next != end; letter = letter->next) {
    if (letter->Text() != "v" || letter->next->Text() != "v") continue;
    letter = WordMergeLettersAs(word, letter, letter->next, "w", letter->guesses->confidence);
  }
}

void GreekMapInnerLetters(WordChunk& word) {
  Letter* first = word.letters;
  while (first != nullptr && !FirstReadingIs(first, kLetterOrDigit)) first = first->next;
  if (first == nullptr) return;
  for (Letter* letter = first->next; letter != nullptr; letter = letter->next) {
    Guess* guess = letter->guesses;
    if (guess == nullptr || !CharClassTest(guess->FirstCode(), kCapital)) continue;
    if (const int key = CharLookalikeKey(guess->FirstCode())) SetCode(*guess, key);
  }
}

}  // namespace dorvane
