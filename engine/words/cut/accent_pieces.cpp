#include "engine/words/cut/accent_pieces.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/known_word.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/lines/line_measures.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/letter_building.h"
#include "engine/words/page/case_judge.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

int BaseLetter(int code) {
  const int base = CharLookalikeKey(code);
  return base != 0 ? base : code;
}

bool IsHigherThanX(const LineReferences& line, int height) {
  return 16 * height > 17 * LeastXHeight(line);
}

// Ink in one piece, and no higher than an x: there is no place for an accent.
bool HasNoRoomForAccent(const WordChunk& word, const Letter& letter) {
  const TextLineRec* line = word.line;
  return letter.piece_count == 1 && line != nullptr && line->references.is_known &&
         !IsHigherThanX(line->references, letter.box.Height()) &&
         CharShapeTest(letter.guesses->FirstCode(), kBodyOfXHeight);
}

// Ink in one piece, and no higher than other capitals: the top of an A looks like a circumflex.
bool IsPlainCapital(const WordChunk& word, const Letter& letter) {
  return letter.piece_count == 1 && CharExtentTest(letter.FirstCode(), kTopAboveCapital) &&
         IsAsHighAsCapitals(word, letter);
}

// Ink above an x may be in one piece with its letter, but is no part of an "a" or an "o".
bool StandsOut(const WordChunk& word, const Letter& letter, int code) {
  const TextLineRec* line = word.line;
  return line != nullptr && line->references.is_known && CharExtentTest(code, kTopAtXLine) &&
         IsHigherThanX(line->references, line->references.baseline - letter.box.top + 1);
}

constexpr int kAcute = 1, kGrave = 7;  // positions of a group

// The letter with an accent that stands beside its top; 0 when it is no such accent.
int WithAccentBeside(const Letter& letter, const Letter& accent) {
  constexpr std::string_view kLikeAcutes = "'/\x92";
  if (letter.guesses == nullptr || accent.guesses == nullptr || !accent.guesses->IsSingleChar() ||
      2 * accent.box.bottom >= letter.box.top + letter.box.bottom ||
      std::max(letter.box.left, accent.box.left) > std::min(letter.box.right, accent.box.right)) {
    return 0;
  }
  const char mark = accent.guesses->text[0];
  const int position = mark == '`'                                  ? kGrave
                       : kLikeAcutes.find(mark) != kLikeAcutes.npos ? kAcute
                                                                    : 0;
  const LookalikeGroup* group = LookalikeGroupFind(letter.guesses->FirstCode());
  return position != 0 && group != nullptr ? group->AtPosition(position) : 0;
}

// An i with a dot below is three pieces, and no other letter of its shape is.
void ReadDotBelow(Letter& letter) {
  constexpr int kDotBelow = 5, kPieces = 3;  // its position in a group
  const LookalikeGroup* group = letter.Text() == "i" ? LookalikeGroupFind('i') : nullptr;
  const int code = group != nullptr ? group->AtPosition(kDotBelow) : 0;
  if (code != 0 && letter.piece_count == kPieces) GuessChangeText(*letter.guesses, CodeText(code));
}

// How far the ink on top of the letter leans to the right, as a part of its height; 0 where nothing
// stands clear of the letter.
double LeanOfAccent(const Letter& letter) {
  constexpr int kFewestRows = 4;
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const auto end = std::ranges::find_if_not(rows, &InkExtent::HasInk);
  const auto height = static_cast<int>(end - rows.begin());
  if (end == rows.end() || height < kFewestRows || 2 * height > std::ssize(rows)) return 0;
  double lean = 0;
  for (int upper = 0, lower = height - 1; upper < lower; ++upper, --lower) {
    const InkExtent &above = rows[static_cast<size_t>(upper)],
                    &below = rows[static_cast<size_t>(lower)];
    lean += (above.first + above.last - below.first - below.last) / 2.0;
  }
  return lean / (height / 2) / height;
}

bool HasAccent(const Letter& letter) {
  if (!FirstReadingIs(&letter, kLetterClass)) return false;
  const int code = letter.guesses->FirstCode();
  return letter.guesses->IsSingleChar() && BaseLetter(code) != code;
}

// The capital with the accent that stands before it; 0 when it has none. Only one letter of a Greek
// word has an accent, so that 'Αθήνα' is a quotation. Where a lexicon has already given the letter
// its accent, there's still no second piece of ink in it.
int WithAccentBefore(const Letter& accent, const Letter& letter) {
  constexpr int kTonos = 13;  // its position in a group
  constexpr std::string_view kLikeTonos = "'\x91\x92";
  if (accent.Text().size() != 1 || kLikeTonos.find(accent.Text()[0]) == kLikeTonos.npos ||
      !FirstReadingIs(&letter, kLetterClass) ||
      3 * (letter.box.left - accent.box.right) > letter.box.Width()) {
    return 0;
  }
  const bool is_accented = HasAccent(letter) && letter.piece_count == 1;
  int capital = letter.FirstCode();
  if (is_accented && CharClassTest(capital, kSmallLetter)) capital = CharAltCode(capital);
  capital = BaseLetter(capital);
  if (!CharClassTest(capital, kTakesAccentBefore)) return 0;
  for (const Letter* other = letter.next; !is_accented && FirstReadingIs(other, kLetterClass);
       other = other->next) {
    if (HasAccent(*other)) return 0;
  }
  const LookalikeGroup* group = LookalikeGroupFind(capital);
  return group != nullptr ? group->AtPosition(kTonos) : 0;
}

// Whether letters with accents are among the usual ones of the zone's language.
bool LanguageHasAccents() {
  const CharacterSet* set = CurrentCharacterSet();
  return set == nullptr || set->has_own_accents;
}

// A dot, which is round or nearly gone, over a stem that is no higher than an x.
bool IsDottedStem(const WordChunk& word, const Letter& letter) {
  if (word.line == nullptr || !word.line->references.is_known || letter.piece_count != 2 ||
      letter.combs == nullptr || letter.combs->next == nullptr) {
    return false;
  }
  const LineReferences& line = word.line->references;
  const Blob *dot = letter.combs->blob, *stem = letter.combs->next->blob;
  if (stem->box.top < dot->box.top) std::swap(dot, stem);
  const Rect& box = dot->box;
  const int slack = line.x_height / 6;
  const bool is_stem = 2 * stem->box.Width() <= line.x_height + 1 &&
                       std::abs(stem->box.Height() - line.x_height) <= slack &&
                       std::abs(stem->box.bottom - line.baseline) <= slack;
  const bool is_over = box.bottom + 1 < stem->box.top && box.MiddleX() >= stem->box.left &&
                       box.MiddleX() <= stem->box.right;
  return is_stem && is_over && BlobIsRound(*dot) && 3 * box.Height() <= line.x_height;
}

// Two dots side by side over the letter, and nothing else.
bool HasDiaeresis(const Letter& letter) {
  constexpr int kPieces = 3;
  if (letter.piece_count != kPieces || LetterCombCount(letter) != kPieces) return false;
  std::array<const Blob*, kPieces> blobs = {letter.combs->blob, letter.combs->next->blob,
                                            letter.combs->next->next->blob};
  std::ranges::sort(blobs, {}, [](const Blob* blob) { return blob->box.Height(); });
  const auto [dot, other, body] = blobs;
  return BlobIsRound(*dot) && BlobIsRound(*other) && dot->box.bottom < body->box.top &&
         StandAlike(dot->box, other->box, dot->box.Height() / 4 + 1);
}

// Blurred accents touch their letters, or each other. Or it's another letter.
bool HasTouchingPieces(const Letter& letter) {
  return letter.piece_count < CharWeight(letter.FirstCode());
}

// Where pieces may touch, an ö that has two is no ô of another language, and an ó of one is no o,
// nor a 6 where the language has it.
bool ExplainsInk(const WordChunk& word, const Letter& letter, int code) {
  if (!HasTouchingPieces(letter)) return true;
  const bool is_strange = CharIsScriptLetter(code) || CharClassTest(code, kDigit);
  return (!is_strange || CharIsScriptLetter(letter.FirstCode())) && !StandsOut(word, letter, code);
}

// An Ü may read as a small u, and ü as U.
bool IsOtherCaseWithAccent(int code, int base) {
  return BaseLetter(code) != code && BaseLetter(CharAltCode(code)) == base;
}

// The form of the letter that has as many pieces as were printed, if it looks nearly as well as the
// first reading; 0 when that has as many, or there is none.
int FormOfItsPieces(const WordChunk& word, const Letter& letter) {
  constexpr int kFarBehind = 250, kDiaeresis = 6;  // its position in a group
  const Guess* first = letter.guesses;
  if (first == nullptr || !first->IsSingleChar() || letter.HasFlags(kCutLeft | kCutRight) ||
      !CharClassTest(first->FirstCode(), kLetterClass)) {
    return 0;
  }
  const int pieces = letter.piece_count, base = BaseLetter(first->FirstCode());
  if (CharWeight(first->FirstCode()) == pieces || base == 'i' || base == 'j' ||
      CharClassTest(base, kTakesAccentBefore)) {
    return 0;
  }
  if (HasNoRoomForAccent(word, letter) || IsPlainCapital(word, letter)) return base;
  for (const Guess* guess = first->next; guess != nullptr; guess = guess->next) {
    if (guess->confidence + kFarBehind < first->confidence) break;
    const int code = guess->FirstCode();
    const bool may_be_meant = BaseLetter(code) == base || IsOtherCaseWithAccent(code, base) ||
                              CharClassTest(code, kDigit);
    if (guess->IsSingleChar() && may_be_meant && CharWeight(code) == pieces &&
        ExplainsInk(word, letter, code)) {
      return code;
    }
  }
  const LookalikeGroup* group = HasDiaeresis(letter) ? LookalikeGroupFind(base) : nullptr;
  const int code = group != nullptr ? group->AtPosition(kDiaeresis) : 0;
  return CharIsKnown(code) ? code : 0;
}

void PreferForm(Letter& letter, int code) {
  Guess* first = letter.guesses;
  if (Guess* form = LetterFindGuess(letter, CodeText(code))) {
    form->confidence = first->confidence;
    first->confidence /= 2;
    LetterSortGuesses(letter);
    return;
  }
  const StyleMarks style = first->style;
  GuessInsert(letter, CodeText(code), &style, std::min(first->confidence + 1, kFullConfidence),
              first->sources);
}

}  // namespace

bool HasInkOfAccent(const Letter& letter) {
  const int code = letter.FirstCode();
  const bool may_tell = CharWeight(code) > 1 || CharSecondMapping(code) != 0;  // as a cedilla
  return may_tell && letter.piece_count == CharWeight(code);
}

void ReadDottedStem(const WordChunk& word, Letter& letter) {
  constexpr int kBadReading = 400;
  const Guess* first = letter.guesses;
  const bool is_well_read =
      first != nullptr && ((first->confidence >= kBadReading && first->Text() != "t") ||
                           CharWeight(first->FirstCode()) == letter.piece_count);
  if (is_well_read || !IsDottedStem(word, letter)) return;
  const int confidence = first != nullptr ? std::min(first->confidence + 1, kFullConfidence) : 0;
  GuessInsertCode(letter, 'i', std::max(confidence, kBadReading), kFromClassifier);
}

void SettleSecondAccents(WordChunk& word) {
  if (!VietnameseEnabled()) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ReadDotBelow(*letter);
  }
  for (Letter* letter = word.letters; letter != nullptr && letter->next != nullptr;
       letter = letter->next) {
    Letter* next = letter->next;
    int code = WithAccentBeside(*next, *letter);
    if (code == 0) code = WithAccentBeside(*letter, *next);
    if (code == 0) continue;
    const int confidence = std::min(letter->guesses->confidence, next->guesses->confidence);
    letter = WordMergeLettersAs(word, letter, next, CodeText(code), confidence);
  }
}

void SettleGreekAccents(WordChunk& word) {
  if (StatusGet(StatusWord::kCodePage) != kGreekCodePage) return;
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr && letter->next != nullptr;
       before = letter, letter = letter->next) {
    const int code =
        FirstReadingIs(before, kLetterClass) ? 0 : WithAccentBefore(*letter, *letter->next);
    if (code == 0) continue;
    letter = WordMergeLettersAs(word, letter, letter->next, CodeText(code),
                                letter->next->guesses->confidence);
  }
}

void PreferFormOfItsPieces(const WordChunk& word, Letter& letter) {
  if (const int code = FormOfItsPieces(word, letter)) PreferForm(letter, code);
}

void TellAcutesFromGraves(WordChunk& word) {
  constexpr double kClear = 0.15;
  if (VietnameseEnabled()) return;  // its second accents stand beside the first
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!HasAccent(*letter)) continue;
    const int code = letter->FirstCode();
    const LookalikeGroup* group = LookalikeGroupFind(BaseLetter(code));
    if (group == nullptr) continue;
    const int acute = group->AtPosition(kAcute), grave = group->AtPosition(kGrave);
    if (code != acute && code != grave) continue;
    const double lean = LeanOfAccent(*letter);
    const int meant = lean > kClear ? acute : lean < -kClear ? grave : code;
    if (meant != code && CharIsKnown(meant)) PreferForm(*letter, meant);
  }
}

void DropStrangeAccents(WordChunk& word) {
  if (VietnameseEnabled() || LanguageHasAccents()) return;
  std::string text, plain_text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!FirstReadingIs(letter, kLetterOrDigit)) {
      if (text.empty()) continue;  // a quote before the word
      break;
    }
    text += letter->Text();
    const CodeText plain(BaseLetter(letter->FirstCode()));
    plain_text += HasAccent(*letter) ? std::string_view(plain) : letter->Text();
  }
  if (plain_text == text || LexiconsAcceptString(text) || !LexiconsAcceptString(plain_text)) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!HasAccent(*letter) || (HasInkOfAccent(*letter) && !StandsAmongKnownWords(word))) continue;
    const int base = BaseLetter(letter->FirstCode());
    LetterPreferGuess(*letter, LetterFindGuess(*letter, CodeText(base)), letter->guesses, base);
  }
}

}  // namespace dorvane
