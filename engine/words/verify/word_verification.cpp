#include "engine/words/verify/word_verification.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/fraction_sign.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_walk.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/status.h"
#include "engine/words/building/filler_runs.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/verify/line_end_hyphen.h"
#include "engine/words/verify/print_clarity.h"
#include "engine/words/verify/reading_verdict.h"
#include "engine/words/verify/text_language.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kMostLetters = 64;
constexpr std::string_view kRejected = "\x01";

bool Reads(const Letter& letter, char character) {
  return letter.guesses != nullptr && letter.guesses->text[0] == character;
}

uint32_t ClassesOf(const WordChunk* word) {
  return word != nullptr ? static_cast<uint32_t>(std::max(word->verification_class, 0)) : 0;
}

// --- Without lexicons ---

uint16_t WordCharFlags(const WordChunk& word) {
  int flags = kReadByLetters;
  if (word.letters == nullptr) flags |= kNotReadable;
  CharCounts counts;
  int characters = 0;
  bool last_was_letter = false, last_was_digit = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) return kNotReadable;
    for (const char character : letter->guesses->Text()) {
      const int code = static_cast<uint8_t>(character);
      CountCharacter(code, counts);
      ++characters;
      const bool is_letter = CharClassTest(code, kLetterClass);
      const bool is_digit = CharClassTest(code, kDigit);
      if (CharClassTest(code, kCapital) && counts.small_letters > 0) flags |= kMixedCase;
      if ((is_letter && last_was_digit) || (is_digit && last_was_letter)) {
        flags |= kLettersAndDigits;
      }
      last_was_letter = is_letter;
      last_was_digit = is_digit;
    }
  }
  if (characters >= 5 && counts.digits > 0 && counts.capitals > 0 &&
      counts.digits + counts.capitals == characters) {
    flags |= kCodeNumber;
  }
  return static_cast<uint16_t>(flags);
}

// 1'234'567.80: groups of three digits, and at most one letter behind them.
bool IsGroupedNumber(const WordChunk& word) {
  constexpr int kNone = -1;
  int apostrophe = kNone, point = kNone;
  int i = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++i) {
    if (letter->guesses == nullptr) return false;
    const int code = letter->guesses->FirstCode();
    const bool ends_group = apostrophe == kNone || i == apostrophe + 4;
    if (CharClassTest(code, kDigit)) continue;
    if (code == '\'') {
      const bool starts_groups = apostrophe == kNone && i >= 1 && i <= 3;
      if (point != kNone || !(starts_groups || (apostrophe != kNone && ends_group))) return false;
      apostrophe = i;
    } else if (code == '.') {
      if (point != kNone || !ends_group) return false;
      point = i;
    } else if (letter->next != nullptr || !CharClassTest(code, kLetterClass)) {
      return false;
    }
  }
  return apostrophe != kNone;
}

// --- Which readings the walk may try ---

// The number of ways to read the word when each letter has at most `cap` readings; it stops
// counting at the limit.
int64_t CountWays(const std::array<int, kMostLetters>& counts, int letters, int cap,
                  int64_t limit) {
  int64_t ways = 1;
  for (int i = 0; i < letters && ways < limit; ++i) {
    ways *= std::max(std::min(counts[static_cast<size_t>(i)], cap), 1);
  }
  return ways;
}

// Marks the readings that the walk may try, as many as it can try in reasonable time.
bool ChooseReadings(const WordChunk& word, const VerifyCandidate& work, bool& has_at_sign) {
  constexpr int kFairAtSign = 250;  // a bracket that touches its letter reads worse: "(dir"
  std::array<int, kMostLetters> counts{};
  int letters = 0, largest = 0;
  size_t longest_text = 0;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letters == kMostLetters) return false;
    size_t longest = 0;
    int count = 0;
    for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next, ++count) {
      guess->marks =
          static_cast<uint16_t>((guess->marks | kLexiconMayTry) & ~uint32_t{kInsertedHyphen});
      longest = std::max(longest, guess->Text().size());
      if (guess->text[0] == '@' && guess->confidence >= kFairAtSign) has_at_sign = true;
    }
    counts[static_cast<size_t>(letters++)] = count;
    largest = std::max(largest, count);
    longest_text += longest;
  }

  const int64_t limit = (work.options & kOnlyLexiconWords) != 0 ? 1 << 22 : 1 << 18;
  int cap = largest;
  while (cap > 1 && CountWays(counts, letters, cap, limit) >= limit) --cap;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    int count = 0;
    for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
      if (++count > cap) guess->marks &= static_cast<uint16_t>(~kLexiconMayTry);
    }
  }
  return longest_text < kMostLetters;
}

// No lexicon knows which number is right: of the figures that a letter may be, only the one that
// looks most like it counts.
void TryOnlyBestFigure(Letter& letter) {
  const Guess* best = nullptr;
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (!CharClassTest(guess->FirstCode(), kDigit) || !guess->IsSingleChar()) continue;
    if (best == nullptr) best = guess;
    if (guess->Text() != best->Text()) guess->marks &= static_cast<uint16_t>(~kLexiconMayTry);
  }
}

void TryOnlyFirst(Letter& letter) {
  for (Guess* guess = letter.guesses->next; guess != nullptr; guess = guess->next) {
    guess->marks &= static_cast<uint16_t>(~kLexiconMayTry);
  }
}

void TryOnlyNear(Letter& letter, int near = kNear) {
  for (Guess* guess = letter.guesses->next; guess != nullptr; guess = guess->next) {
    if (guess->confidence + near < letter.guesses->confidence) {
      guess->marks &= static_cast<uint16_t>(~kLexiconMayTry);
    }
  }
}

// "x[i]" is no "xiii": clear brackets of which one closes the other are no letters. Nor is the
// clear one that begins "[-o file]", where any letter may stand before the dash.
void KeepBrackets(const WordChunk& word) {
  constexpr int kClear = 700;
  Letter* opening = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->guesses->confidence < kClear) continue;
    if (Reads(*letter, '[')) {
      opening = letter;
      if (letter == word.letters) TryOnlyNear(*letter);
    } else if (Reads(*letter, ']') && opening != nullptr) {
      TryOnlyFirst(*opening);
      TryOnlyFirst(*letter);
      opening = nullptr;
    }
  }
}

// "(jo@example.org)" has no "C": any name makes an address.
void KeepBracketOfAddress(Letter& first) {
  if (Reads(first, '(')) TryOnlyFirst(first);
}

// "B12" is no "812", nor "20M" a "208": any number fits the pattern of one, so it proves nothing
// against a capital that looks little like a figure.
void KeepCapitalOfCode(const WordChunk& word) {
  Letter* capital = nullptr;
  int figures = 0;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->next == nullptr && FirstReadingIs(letter, kPunctuation)) break;  // "B12."
    if (FirstReadingIs(letter, kDigit)) {
      ++figures;
    } else if (capital == nullptr && FirstReadingIs(letter, kCapital)) {
      capital = letter;
    } else {
      return;
    }
  }
  if (capital == nullptr || figures == 0) return;
  if (capital != word.letters && FirstReadingIs(capital->next, kDigit)) return;
  for (const Guess* guess = capital->guesses; guess != nullptr; guess = guess->next) {
    constexpr int kHardlyBehind = 60;
    const bool is_near = guess->confidence + kHardlyBehind >= capital->guesses->confidence;
    if (is_near && !CharClassTest(guess->FirstCode(), kLetterClass)) return;  // "$12", too
  }
  TryOnlyFirst(*capital);
}

// "8 am–6 pm" has no "am–O": any word may stand before a dash, so a single letter behind it proves
// nothing against a figure that looks little like one.
void KeepFigureBehindDash(const WordChunk& word) {
  const auto is_dash = [](const Letter* letter) {
    return letter != nullptr && letter->guesses != nullptr && CharIsFlatStroke(letter->FirstCode());
  };
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (is_dash(before) && FirstReadingIs(letter, kDigit) &&
        !FirstReadingIs(letter->next, kLetterOrDigit)) {
      TryOnlyNear(*letter);
    }
  }
}

// "50L" is no "SOL", nor "5EX" "SEX": figures before capitals are rather a number with its unit or
// the end of a postcode than one of the many short words, unless the first one is hardly readable.
void KeepNumberWithUnit(const WordChunk& word) {
  constexpr int kLongest = 3, kHardlyBehind = 60, kFair = 400;
  const Letter* letter = word.letters;
  if (LetterTopConfidence(letter) < kFair) return;
  while (FirstReadingIs(letter, kDigit)) letter = letter->next;
  if (letter == word.letters || letter == nullptr || WordLetterCount(word) > kLongest) return;
  while (FirstReadingIs(letter, kCapital)) letter = letter->next;
  if (letter == nullptr) TryOnlyNear(*word.letters, kHardlyBehind);
}

// "10½" is no "10%", nor is "day-1" a "day…1": any number may stand before a percent sign, and any
// word before an ellipsis, so that they prove nothing.
void KeepSign(const Letter& letter) {
  if (letter.guesses == nullptr) return;
  const int code = letter.FirstCode();
  Guess* strange = nullptr;
  if (IsFractionSign(code)) strange = LetterFindGuess(letter, "%");
  if (CharIsFlatStroke(code)) strange = LetterFindGuess(letter, CodeText(kEllipsis));
  if (strange != nullptr) strange->marks &= static_cast<uint16_t>(~kLexiconMayTry);
}

// Fills in what the walk compares readings with.
bool StartReading(const WordChunk& word, VerifyCandidate& work) {
  int letters = 0, first_loss = 0, length = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next, ++letters) {
    const Guess* guess = letter->guesses;
    while (guess != nullptr && (guess->marks & kLexiconMayTry) == 0) guess = guess->next;
    if (guess == nullptr) return false;
    first_loss += letter->guesses->confidence - guess->confidence;
    for (const char character : guess->Text()) {
      if (CharClassTest(static_cast<uint8_t>(character), kLetterOrDigit)) ++length;
    }
  }
  work.cost = static_cast<uint32_t>(1 + 1000 * letters);
  work.first_loss = static_cast<uint16_t>(first_loss);
  work.length = static_cast<uint8_t>(length);
  return true;
}

// --- Two names printed as one word ---

// "SmithJones" may be looked up with a hyphen between its parts. While this lives, a letter that
// reads as nothing or as a hyphen stands there.
class CompoundLetter {
 public:
  explicit CompoundLetter(WordChunk& word) {
    before_ = FindPlace(word);
    if (before_ == nullptr) return;
    GuessSetText(nothing_, kRejected);
    nothing_.confidence = kFullConfidence;
    nothing_.marks = kLexiconMayTry;
    nothing_.next = &hyphen_;
    GuessSetText(hyphen_, CodeText(kSoftHyphen));
    hyphen_.confidence = 62;
    hyphen_.marks = kLexiconMayTry | kInsertedHyphen;
    letter_.guesses = &nothing_;
    letter_.next = before_->next;
    before_->next = &letter_;
  }
  ~CompoundLetter() {
    if (before_ != nullptr) before_->next = letter_.next;
  }
  CompoundLetter(const CompoundLetter&) = delete;
  CompoundLetter& operator=(const CompoundLetter&) = delete;

 private:
  // The last letter of the first part: a capital and small letters, then the same again.
  static Letter* FindPlace(const WordChunk& word) {
    Letter* place = nullptr;
    int length = 0;
    bool in_second_part = false;
    for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      if (FirstReadingIs(letter, kPunctuation | kDigit)) {
        length = 0;
      } else if (FirstReadingIs(letter, kCapital)) {
        if (length == 1) return nullptr;
        if (length > 1) in_second_part = true;
        length = 1;
      } else if (FirstReadingIs(letter, kSmallLetter) && length > 0) {
        ++length;
        if (!in_second_part) place = letter;
        if (in_second_part && length == 4) return place;
      } else {
        return nullptr;
      }
    }
    return nullptr;
  }

  Letter* before_ = nullptr;
  Letter letter_;
  Guess nothing_;
  Guess hyphen_;
};

// --- The lexicons ---

// The classes of words that the zone takes from lexicons.
uint32_t AcceptedClasses(const ZoneLexicons& lexicons) {
  // Those that need no neighbours: no halves, names of places or abbreviations.
  constexpr uint32_t kWordsByThemselves =
      kOrdinaryWord | kWeakFragment | kPatternWord | kSpecialWords | kPostcode | kMarkedWords;
  return lexicons.mode == 1 ? kWordsByThemselves : 0;
}

class LexiconPasses {
 public:
  LexiconPasses(const WordChunk& word, Guess& wildcard, VerifyCandidate& work)
      : first_(*word.letters), wildcard_(wildcard), work_(work) {}

  // True when some lexicon knows the word.
  bool Run(const ZoneLexicons& zone, RunMode mode, bool has_at_sign) {
    for (const Lexicon* lexicon : zone.lexicons) Walk(*lexicon, 0, false);
    if (work_.word_class == 0 && has_at_sign) {
      if (const Lexicon* addresses = LexiconMapFind(kAddressLexicon)) Walk(*addresses, 0, true);
    }
    if (mode == kFinalRun && work_.word_class == 0 &&
        (work_.accepted_classes & kFallbackWord) != 0) {
      for (const Lexicon* lexicon : zone.lexicons) {
        if (work_.word_class != 0 || work_.negated_class != 0) break;
        Walk(*lexicon, 1, true);
      }
    }
    if (!LexiconsLoaded() && work_.word_class == 0) {
      work_.word_class = 1;
      work_.signature = 1;
    }
    return found_;
  }

 private:
  void Walk(const Lexicon& lexicon, int number, bool is_strict) {
    const std::optional<LexiconCursor> start = LexiconCursorAtClass(lexicon, number);
    if (!start) return;
    const LexiconSearch search{lexicon, *start, CandidateKeepBest, wildcard_, is_strict};
    if (LexiconWalkRun(first_, search, work_)) found_ = true;
  }

  const Letter& first_;
  Guess& wildcard_;
  VerifyCandidate& work_;
  bool found_ = false;
};

// Whether the first letter is a capital, or may be one: "Osler" may read "0sler" by now, and an I
// like an l, but hardly a word begins with two small strokes.
bool MayBeginWithCapital(const WordChunk& word, const VerifyCandidate& found) {
  const Letter* const first = FirstBehindOpeningMarks(word);
  if (first == nullptr || FirstReadingIs(first, kCapital)) return first != nullptr;
  std::string start(first->Text());
  if (first->next != nullptr) start += first->next->Text();
  constexpr size_t kStrokes = 2;
  if (start.size() >= kStrokes && std::all_of(start.begin(), start.begin() + kStrokes, [](char c) {
        return CharShapeTest(static_cast<uint8_t>(c), kSingleStroke);
      })) {
    return true;
  }
  size_t place = 0;
  for (const Letter* letter = word.letters; letter != first; letter = letter->next) ++place;
  return CharClassTest(found.guesses[place]->FirstCode(), kCapital);
}

// "Tilly" is no "Ally", though some template sees the least of an A in a T.
bool IsFarFromCapital(const Guess& guess, const Letter& letter) {
  constexpr int kTimesBetter = 20;
  return FirstReadingIs(&letter, kCapital) && CharClassTest(guess.FirstCode(), kCapital) &&
         kTimesBetter * guess.confidence < letter.guesses->confidence;
}

// Lexicons know few names, and most short ones have a known word beside them. So the ink of each
// letter of what may be one must bear the word out: takes those readings out of the search that it
// refutes. True when there was one.
bool DropRefutedReadings(const WordChunk& word, const VerifyCandidate& found) {
  constexpr int kLongName = 9;
  constexpr uint16_t kOfItsInk = static_cast<uint16_t>(~kFromVerification);  // not of two letters'
  if (found.length >= kLongName || !MayBeginWithCapital(word, found)) return false;
  const int x_height = XHeightWithin(word);
  bool has_dropped = false;
  size_t i = 0;
  const Letter* previous = nullptr;
  for (const Letter* letter = word.letters; letter != nullptr;
       previous = letter, letter = letter->next) {
    Guess& guess = *found.guesses[i++];
    if (&guess == letter->guesses) continue;
    // An I behind a small letter becomes an i.
    const bool is_i = guess.Text() == "I" && FirstReadingIs(previous, kSmallLetter);
    const bool is_refuted =
        ((guess.sources & kOfItsInk) != 0 &&
         (IsFarFromCapital(guess, *letter) || InkRefutes(guess, *letter, x_height))) ||
        IsClearlyOther(guess, *letter) ||
        LacksDotOrBar(is_i ? "i" : guess.Text(), *letter, x_height);
    if (!is_refuted) continue;
    guess.marks &= static_cast<uint16_t>(~kLexiconMayTry);
    has_dropped = true;
  }
  return has_dropped;
}

// --- The verdict ---

enum class Verdict { kNone, kOpen, kAccepted };

Verdict Decide(VerifyCandidate& kept, RunMode mode) {
  const auto classes = static_cast<uint32_t>(kept.word_class);
  const bool has_pattern = (classes & (kWeakFragment | kPatternWord)) != 0;
  const bool is_half =
      (kept.next_word_class & kSecondHalf) != 0 || (kept.previous_word_class & kFirstHalf) != 0;
  if (!has_pattern && is_half) kept.match_flags &= static_cast<uint16_t>(~kClassRefused);
  const std::string_view text(kept.text.data(), kept.text.size());
  if ((classes == 0 && kept.negated_class == 0) || text.starts_with("MAO")) return Verdict::kNone;
  // "5." is no better known than the "S." that it looks more like.
  const bool is_initial =
      has_pattern && kept.length < 2 && kept.cost != kept.first_loss && text.find('.') != text.npos;
  if (mode == kFinalRun) return is_initial ? Verdict::kNone : Verdict::kAccepted;
  if (kept.length < 2 && kept.cost != kept.first_loss) return Verdict::kOpen;
  if (mode == kLaterRun) {
    return (kept.match_flags & kMixedCase) != 0 ? Verdict::kOpen : Verdict::kAccepted;
  }
  if (kept.length > 3)
    kept.match_flags &= static_cast<uint16_t>(~(kMixedSlant | kLettersAndDigits));
  return kept.match_flags != 0 || has_pattern ? Verdict::kOpen : Verdict::kAccepted;
}

// A dotted and a dotless capital I are told apart by the templates alone.
bool IsOtherTurkishI(const Guess& guess, const Guess& chosen) {
  constexpr int kDottedCapitalI = 221;
  const int code = guess.FirstCode(), other = chosen.FirstCode();
  return ((code == kDottedCapitalI && other == 'I') || (code == 'I' && other == kDottedCapitalI)) &&
         StatusGet(StatusWord::kCodePage) == kTurkishCodePage;
}

void PutFirst(Letter& letter, Guess& chosen) {
  if (letter.guesses == &chosen) return;
  // Whether ink is one letter or several doesn't change with the word: "Sami" is no "Sarni".
  const bool is_split = letter.guesses->IsSingleChar() && !chosen.IsSingleChar();
  if (is_split || GoesAgainstLook(chosen, letter)) {
    chosen.marks |= kAgainstItsLook;
  }
  const auto below = static_cast<uint16_t>(std::max(chosen.confidence - 1, 0));
  for (Guess* guess = letter.guesses; guess != &chosen; guess = guess->next) {
    if (!IsOtherTurkishI(*guess, chosen)) guess->confidence = below;
  }
  LetterDetachGuess(letter, &chosen);
  chosen.next = letter.guesses;
  letter.guesses = &chosen;
}

void StoreReading(const WordChunk& word, const VerifyCandidate& kept, const Guess& wildcard) {
  size_t i = 0;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* guess = kept.guesses[i++];
    if (guess == &wildcard) {
      GuessInsert(*letter, kRejected, nullptr, letter->guesses->confidence + 1, kFromVerification);
    } else {
      PutFirst(*letter, *guess);
    }
  }
}

// Whether it may be the small letter: most look like their capitals, and an i whose dot has run
// into its stem looks like an I. "LaTeX" has a T that looks like no t.
bool MayBeSmall(const Guess& capital) {
  return capital.FirstCode() == 'I' || CharRoleTest(capital.FirstCode(), kOfferAltCode);
}

// The lexicons know "village" and accept "vIllage", as cases may be hard to tell. A capital between
// small letters is none.
void MakeInnerCapitalsSmall(const WordChunk& word) {
  const Letter* previous = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; previous = letter, letter = letter->next) {
    const Letter* next = letter->next;
    const Guess& guess = *letter->guesses;
    if (previous == nullptr || !guess.IsSingleChar() || !FirstReadingIs(letter, kCapital) ||
        !FirstReadingIs(previous, kSmallLetter) || !MayBeSmall(guess) ||
        (next != nullptr && !FirstReadingIs(next, kSmallLetter))) {
      continue;
    }
    const char small = static_cast<char>(CharAltCode(guess.FirstCode()));
    const int confidence = std::min(guess.confidence + 1, kFullConfidence);
    GuessInsert(*letter, {&small, 1}, &guess.style, confidence, kFromVerification);
  }
}

enum class CommaTest { kNoComma, kRefused, kComma };

// A worn comma loses its tail, and is no good full stop either. "etc. and" has a clean dot.
bool MayBeComma(const Letter& mark) {
  constexpr int kCleanDot = 650;
  return LetterFindGuess(mark, ",") != nullptr || mark.guesses->confidence < kCleanDot;
}

// Whether the mark at the word's end is a comma, by the word behind it: "Salem, Oregon".
CommaTest CommaBeforeWordTest(const WordChunk& word, VerifyCandidate& kept, bool has_reading) {
  Letter* last = word.letters;
  if (last == nullptr || last->next == nullptr || word.next == nullptr) return CommaTest::kNoComma;
  size_t index = 0;
  const Letter* before = nullptr;
  for (; last->next != nullptr; last = last->next, ++index) before = last;
  if (!Reads(*last, ',') && !Reads(*last, '.')) return CommaTest::kNoComma;
  if (Reads(*before, '.')) return CommaTest::kNoComma;  // "Wait... what"

  const WordChunk& next = *word.next;
  constexpr uint32_t kWasLookedUp = kMatchedLexicon | kVerdictOpen;
  if ((next.flags & kWasLookedUp) == 0) return CommaTest::kRefused;
  if (next.verification_class == 0) return CommaTest::kNoComma;
  const auto classes = static_cast<uint32_t>(kept.word_class);
  const WordChunk* behind = next.next;
  const bool is_address =
      (ClassesOf(&next) & kRegionName) != 0 &&
      ((classes & kPlaceName) != 0 || (behind != nullptr && (behind->flags & kWasLookedUp) != 0 &&
                                       (ClassesOf(behind) & kPostcode) != 0));
  if (!is_address) {
    const bool runs_on = LexiconHeader().comma_before_small_letter && classes == kOrdinaryWord &&
                         next.verification_class == kept.word_class && kept.length >= 3 &&
                         next.letters != nullptr && FirstReadingIs(next.letters, kSmallLetter) &&
                         MayBeComma(*last);
    if (!runs_on) return CommaTest::kNoComma;
  }

  const StyleMarks style = last->guesses->style;
  Guess* comma =
      GuessInsert(*last, ",", &style, last->guesses->confidence + 1, kFromClassifier | kFromNet);
  if (comma != nullptr) {
    comma->marks |= kLexiconMayTry;
    if (has_reading) kept.guesses[index] = comma;
  }
  return CommaTest::kComma;
}

// --- Letters that the verdict makes doubtful ---

// The kinds of characters that are the fewer ones in the reading, of two; both when equal.
uint32_t Minority(uint32_t kind, int count, uint32_t other_kind, int other_count) {
  return (count <= other_count ? kind : 0) | (other_count <= count ? other_kind : 0);
}

void LetterSuspectMarks(WordChunk& word, const VerifyCandidate& kept) {
  constexpr int kManyRuns = 3;
  const int flags = kept.match_flags;
  if ((flags & kNotReadable) != 0 || word.pass_count >= kManyRuns || kept.negated_class != 0) {
    return;
  }
  uint32_t suspects = 0;
  const int letters = kept.depth + 1;
  if ((flags & (kMixedCase | kLettersAndDigits)) != 0) {
    CharCounts counts;
    for (int i = 0; i < letters; ++i) {
      for (const char character : kept.guesses[static_cast<size_t>(i)]->Text()) {
        CountCharacter(static_cast<uint8_t>(character), counts);
      }
    }
    if ((flags & kLettersAndDigits) != 0 && kept.word_class == 0) {
      suspects = Minority(kDigit, counts.digits, kLetterClass, counts.Letters());
    }
    if ((flags & kMixedCase) != 0) {
      suspects |= Minority(kSmallLetter, counts.small_letters, kCapital, counts.capitals);
    }
  } else if (kept.word_class != 0) {
    return;
  }

  bool is_marked = false;
  int i = 0;
  const Letter* previous = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; previous = letter, letter = letter->next) {
    if (i < letters && suspects != 0) {
      const std::string_view text = kept.guesses[static_cast<size_t>(i++)]->Text();
      if (TextHasClass(text, suspects)) {
        letter->flags |= kMinorityKind;
        is_marked = true;
      }
    }
    // Together they may be one broken round letter.
    if (kept.word_class == 0 && previous != nullptr && Reads(*previous, '(') &&
        Reads(*letter, ')')) {
      letter->flags |= kMergeRequested;
      is_marked = true;
    }
  }
  if (is_marked) word.marks |= kRunPassesAgain;
}

// --- Verification ---

void Accept(WordChunk& word, const VerifyCandidate& kept) {
  const auto classes = static_cast<uint32_t>(kept.word_class);
  word.verification_signature = kept.signature;
  word.verification_class =
      kept.negated_class != 0 ? -static_cast<int32_t>(kept.negated_class) : kept.word_class;
  if ((classes & ~kFallbackWord) != 0 || kept.negated_class != 0) word.flags |= kMatchedLexicon;
  if ((classes & (kWeakFragment | kPatternWord)) != 0) word.flags |= kFitsPattern;
  word.flags &= ~kVerdictOpen;
  word.verification_flags = kept.match_flags;
}

// With `store` the reading that the lexicons know becomes the first one of every letter.
void VerifyWordCandidates(WordChunk& word, RunMode mode, bool store) {
  word.flags = (word.flags & ~(kMatchedLexicon | kFitsPattern | kVerdictOpen)) | kWordVerified;
  word.verification_class = 0;
  word.verification_flags = WordCharFlags(word);
  if (mode == kFinalRun && IsGroupedNumber(word)) {
    word.flags = (word.flags | kFitsPattern) & ~(kVerdictOpen | kCommaRefused);
    word.verification_flags &= static_cast<uint16_t>(~kReadByLetters);
    return;
  }
  const ZoneLexicons* lexicons = CurrentZoneLexicons();
  if (lexicons == nullptr || (word.verification_flags & kNotReadable) != 0) return;

  VerifyCandidate work;
  work.user_classes = lexicons->user_classes;
  work.accepted_classes = AcceptedClasses(*lexicons);
  work.previous_word_class = ClassesOf(word.previous);
  work.next_word_class = ClassesOf(word.next);
  constexpr int kWordsOfLexiconOnly = 2;
  if (ZoneGetInt(word.zone_id, ZoneProperty::kWordChecking) == kWordsOfLexiconOnly) {
    work.options = kOnlyLexiconWords;
  } else if ((work.accepted_classes & kOrdinaryWord) != 0 && LexiconsLoaded()) {
    work.accepted_classes |= kFallbackWord;
  }

  if (!LexiconsKnowLanguage()) work.options |= kStrangeLanguage;

  bool has_at_sign = false;
  if (!ChooseReadings(word, work, has_at_sign)) return;
  if (mode == kFirstRun && IsCutByLineEnd(word)) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    TryOnlyBestFigure(*letter);
    KeepSign(*letter);
  }
  KeepBrackets(word);
  if (has_at_sign) KeepBracketOfAddress(*word.letters);
  KeepCapitalOfCode(word);
  KeepFigureBehindDash(word);
  KeepNumberWithUnit(word);
  if (!StartReading(word, work)) return;
  Guess wildcard;
  GuessSetText(wildcard, kRejected);
  std::optional<CompoundLetter> compound;
  if (mode == kFinalRun) compound.emplace(word);
  const VerifyCandidate unread = work;
  bool has_reading = false;
  do {
    work = unread;
    has_reading = LexiconPasses(word, wildcard, work).Run(*lexicons, mode, has_at_sign);
  } while (has_reading && DropRefutedReadings(word, work));

  if (store && mode == kFirstRun) {
    const bool is_known = (static_cast<uint32_t>(work.word_class) & ~kUnprovenWord) != 0;
    NoteWordOfText(word, is_known);
    if (has_reading && is_known) NoteFoundWord(word, work);
  }
  const Verdict verdict = Decide(work, mode);
  const CommaTest comma =
      LexiconsLoaded() ? CommaBeforeWordTest(word, work, has_reading) : CommaTest::kNoComma;
  if (verdict == Verdict::kOpen) {
    word.flags |= kVerdictOpen;
    word.verification_class = work.word_class;
  } else if (verdict == Verdict::kAccepted) {
    Accept(word, work);
    if (store && has_reading) StoreReading(word, work, wildcard);
    if (store && has_reading && (work.match_flags & kMixedCase) != 0) MakeInnerCapitalsSmall(word);
    word.flags &= ~kCommaRefused;
    if (comma == CommaTest::kRefused) word.flags |= kCommaRefused;
  }
  if (store) LetterSuspectMarks(word, work);
}

// A leader reads as such a mark, whatever else its letter looks like.
void VerifyLeader(Letter& letter) {
  Guess* leader = LeaderReading(letter);
  if (leader == nullptr || leader == letter.guesses) return;
  const int lead = 1 + letter.guesses->confidence - leader->confidence;
  Guess* taken = letter.guesses;
  letter.guesses = leader;
  while (taken != leader) {
    Guess* next = taken->next;
    taken->confidence = static_cast<uint16_t>(std::max(taken->confidence - lead, 0));
    LetterMergeGuess(letter, taken);
    taken = next;
  }
}

}  // namespace

void VerifyWord(WordChunk*& word, RunMode mode) {
  if ((word->marks & kLeaderWord) != 0 && word->letters != nullptr &&
      word->letters->guesses != nullptr) {
    word->flags |= kWordVerified | kMatchedLexicon;
    VerifyLeader(*word->letters);
    return;
  }
  VerifyWordCandidates(*word, mode, true);
}

WordVerdict VerifyWordScore(const WordChunk& word, RunMode mode) {
  if (!LexiconsLoaded()) return {};
  WordChunk copy = word;
  VerifyWordCandidates(copy, mode, false);
  return {copy.flags, copy.verification_class, copy.verification_flags,
          copy.verification_signature};
}

}  // namespace dorvane
