/*
 * Turns the quotation marks read in one word into the marks its language uses, and joins
 * neighbouring halves into one double mark or angle quote. A mark opens until the first letter or
 * digit has passed and closes after it, so the letters must be walked from left to right. Half
 * angles are paired up ahead of that walk. During it each character is first replaced and then
 * compared with the result to its left, and a join may free a letter and carry on from the one
 * before it. Marks that end up double are last checked for being low enough to be angle quotes.
 */
#include "engine/words/settle/quote_marks.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/runtime/settings.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/reference_bands.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

bool IsEnabled(int code) {
  return CharClassTest(code, kDefined) && CharIsKnown(code);
}

// 0 where the language doesn't have it, or the zone's filter refuses it.
uint8_t KnownMark(Setting setting) {
  const uint8_t mark = LanguageMark(setting);
  return CharIsKnown(mark) ? mark : uint8_t{0};
}

bool IsLetterOrDigit(uint8_t code) {
  return CharClassTest(code, kLetterOrDigit);
}

// Up to this mark, as in `mount -a`, `so' or DIR=`pwd`.
bool HasOpeningGrave(const WordChunk& last, const Letter& mark) {
  constexpr std::string_view kBeforeCode = "=([{,:+";
  // The word itself is searched only up to the mark, earlier words in full, since the mark never
  // turns up in them.
  for (const WordChunk* word = &last; word != nullptr; word = word->previous) {
    std::string_view before;
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      const bool may_open = letter == word->letters ||
                            (before.size() == 1 && kBeforeCode.find(before) != kBeforeCode.npos);
      if (may_open && letter->Text() == "`") return true;
      // The mark is tested before the loop stops, so it can count as the opening one itself: the
      // first grave in DIR=`pwd` follows a lone "=" and is found here.
      if (letter == &mark) break;
      before = letter->Text();
    }
  }
  return false;
}

// The signs of "a << 2" take more room than the halves of a quotation mark. `first` may be the
// same.
bool AreSignsOfComparison(const Letter& first, const Letter& last) {
  // With a height of 20 the limit is 27.2, so a span of 28 pixels means signs and one of 27 still
  // means a quotation mark.
  return 100 * (last.box.right - first.box.left + 1) > 136 * last.box.Height();
}

class QuoteFixer {
 public:
  QuoteFixer(WordChunk& word, int join_gap) : word_(word), join_gap_(join_gap) {}

  void Run();

 private:
  bool IsComma(uint8_t code, const Letter& letter) const;
  bool IsSingle(uint8_t code) const;
  bool IsDouble(uint8_t code) const;
  bool IsWornQuote(uint8_t code, const Letter& letter) const;
  bool IsOfTwoStrokes(const Letter& letter) const;
  void FollowHeight(const Letter& letter);
  uint8_t Replace(uint8_t code, const Letter& letter);
  uint8_t JoinOf(uint8_t before, uint8_t code) const;
  bool Join(Letter*& letter, size_t& place, std::string& text, uint8_t code);
  void FindHalfAngles();
  void TurnIntoAngles(Letter& letter);

  // These four are 0 when there is no usable mark. FollowHeight may change the opening pair, and
  // the change lasts for the rest of the word.
  uint8_t single_open_ = KnownMark(Setting::kOpeningSingleQuote);
  uint8_t single_close_ = KnownMark(Setting::kClosingSingleQuote);
  uint8_t double_open_ = KnownMark(Setting::kOpeningDoubleQuote);
  uint8_t double_close_ = KnownMark(Setting::kClosingDoubleQuote);

  WordChunk& word_;
  // Two letters join only when the distance between their boxes is smaller than this.
  int join_gap_;
  bool in_text_ = false;  // behind the first letter or digit
  // Holds the character after replacement, not as it was read; 0 at the start of the word and
  // after an unreadable letter.
  uint8_t before_ = 0;    // the character to the left
  // Needed only while before_ isn't 0, and then it is the direct left neighbour of the current
  // letter.
  Letter* letter_before_ = nullptr;
};

// It looks like a low quotation mark, which only opens words.
bool QuoteFixer::IsComma(uint8_t code, const Letter& letter) const {
  if (code != ',' && code != kLowSingleQuote) return false;
  const bool is_doubled =
      before_ == ',' || before_ == kLowSingleQuote || before_ == kLowDoubleQuote;
  // In ",,Haus" the first comma has nothing before it and the second has its double, so neither
  // counts as a comma; in "a," the letter before it settles that it is one.
  const bool may_open = before_ == 0 || is_doubled || CharClassTest(before_, kOpeningMark);
  return !may_open || (letter.next == nullptr && !is_doubled && letter.guesses->IsSingleChar());
}

// The test against 0 keeps a missing mark from matching. A comma passes only ahead of the text,
// and only while double quotations open low.
bool QuoteFixer::IsSingle(uint8_t code) const {
  return code == '\'' || code == kOpeningSingleQuote || code == kClosingSingleQuote ||
         (code != 0 && (code == single_open_ || code == single_close_)) ||
         (code == ',' && !in_text_ && double_open_ == kLowDoubleQuote);
}

bool QuoteFixer::IsDouble(uint8_t code) const {
  return code == '"' || code == kOpeningDoubleQuote || code == kClosingDoubleQuote ||
         (code != 0 && (code == double_open_ || code == double_close_));
}

// All that is left of a quotation mark may look like a grave accent. But one that stands by itself
// opens something, or closes what another one opened.
bool QuoteFixer::IsWornQuote(uint8_t code, const Letter& letter) const {
  if (code != '`') return false;
  const auto may_be_half = [this](int other) {
    return other == '`' || IsSingle(static_cast<uint8_t>(other));
  };
  const Letter* next = letter.next;
  // The left neighbour has already been replaced, while the right one is still as read, so a grave
  // must count as a half on either side.
  const bool is_half = may_be_half(before_) || (next != nullptr && next->Text().size() == 1 &&
                                                may_be_half(next->FirstCode()));
  return is_half || (in_text_ && !HasOpeningGrave(word_, letter));
}

// Both strokes may have run together until they look like one, but that one is wider than high.
bool QuoteFixer::IsOfTwoStrokes(const Letter& letter) const {
  const int32_t x_height = XHeightOf(word_);
  const bool is_apostrophe = in_text_ && FirstReadingIs(letter.next, kLetterClass);
  // With an x-height of 20 a mark must be at least 10 wide, as 20 * 10 exceeds 180 and 20 * 9
  // doesn't. Without an x-height nothing counts as two strokes.
  return x_height > 0 && !is_apostrophe && letter.guesses->IsSingleChar() &&
         20 * letter.box.Width() > 9 * x_height && letter.box.Width() > letter.box.Height();
}

// Some languages open quotations on the baseline, and some texts do otherwise.
void QuoteFixer::FollowHeight(const Letter& letter) {
  if (word_.baseline_row <= 0) return;
  // Rows grow downwards. With the baseline at 50, a mark ending at 38 is high and one ending at 56
  // is low; one ending right at 50 changes nothing.
  const bool is_high = letter.box.bottom < word_.baseline_row;
  const bool is_low = letter.box.bottom > word_.baseline_row;
  const auto change = [this](uint8_t single, uint8_t twice) {
    if (IsEnabled(single)) single_open_ = single;
    if (IsEnabled(twice)) double_open_ = twice;
  };
  if (single_open_ == kLowSingleQuote && is_high) {
    change(kOpeningSingleQuote, kOpeningDoubleQuote);
  } else if (single_open_ == kOpeningSingleQuote && is_low) {
    change(kLowSingleQuote, kLowDoubleQuote);
  }
}

uint8_t QuoteFixer::Replace(uint8_t code, const Letter& letter) {
  if (IsLetterOrDigit(code)) {
    in_text_ = true;
    return code;
  }
  // Has to come before IsSingle, which would accept a comma or a low mark as a quotation mark.
  if (IsComma(code, letter)) return ',';
  const bool is_quote = IsSingle(code) || IsWornQuote(code, letter);
  const bool is_single = is_quote && !IsOfTwoStrokes(letter);
  const bool is_double = !is_single && (is_quote || IsDouble(code));
  // Must run before the mark is chosen, because it may swap the opening marks that are read below.
  if (!in_text_ && (is_single || is_double)) FollowHeight(letter);
  uint8_t mark = 0;
  if (is_single) mark = in_text_ ? single_close_ : single_open_;
  if (is_double) mark = in_text_ ? double_close_ : double_open_;
  // Where the language has no such mark, the character stays as it was read.
  return mark != 0 ? mark : code;
}

// The character that two are together, or 0.
uint8_t QuoteFixer::JoinOf(uint8_t before, uint8_t code) const {
  if (before == 0) return 0;
  // Without a double closing mark, two singles needn't be equal to become a plain double one.
  // Otherwise only equal characters join.
  if (double_close_ == 0 && IsSingle(before) && IsSingle(code)) return IsEnabled('"') ? '"' : 0;
  if (before == code) {
    if (code == single_open_) return double_open_;
    if (code == single_close_) return double_close_;
    const int joined = code == '>'               ? kClosingAngleQuote
                       : code == '<'             ? kOpeningAngleQuote
                       : code == kLowSingleQuote ? kLowDoubleQuote
                                                 : 0;
    return joined != 0 && IsEnabled(joined) ? static_cast<uint8_t>(joined) : 0;
  }
  return 0;
}

void SetFirstText(Letter& letter, const std::string& text) {
  GuessChangeText(*letter.guesses, text);
}

// `letter` must directly follow `target`, and it is freed here, so no pointer to it may be used
// afterwards. Its combs go to the end of the target's list, and it no longer holds them when it is
// freed.
void MergeInto(Letter& target, Letter* letter) {
  target.box.top = std::min(target.box.top, letter->box.top);
  target.box.bottom = std::max(target.box.bottom, letter->box.bottom);
  target.box.right = std::max(target.box.right, letter->box.right);
  LetterComb** end = &target.combs;
  while (*end != nullptr) end = &(*end)->next;
  *end = std::exchange(letter->combs, nullptr);
  target.next = letter->next;
  LetterFree(letter);
}

// The character at `place` and the one to its left become `code`. False when they are too far
// apart.
bool QuoteFixer::Join(Letter*& letter, size_t& place, std::string& text, uint8_t code) {
  // Both characters belong to one letter, so no gap is measured. Stepping back lets the caller's
  // loop go on with the character behind the pair.
  if (place > 0) {
    text.replace(place - 1, 2, 1, static_cast<char>(code));
    SetFirstText(*letter, text);
    --place;
    return true;
  }
  Letter& left = *letter_before_;
  // Checked before anything is changed, so a refused join leaves both letters as they were.
  if (letter->box.left - left.box.right >= join_gap_) return false;
  std::string left_text(left.guesses->Text());
  left_text.back() = static_cast<char>(code);
  SetFirstText(left, left_text);
  if (text.size() > 1) {
    text.erase(0, 1);
    SetFirstText(*letter, text);
    return true;
  }
  // The letter held nothing but this character, so it disappears. The caller's letter, text and
  // place are moved to the end of the left one, from where its walk continues.
  MergeInto(left, letter);
  letter = &left;
  text = std::move(left_text);
  place = text.size() - 1;
  return true;
}

// Half of an angle quote, when the letter may be one: brackets are twice as high.
char HalfAngle(const Letter* letter, int32_t x_height) {
  constexpr std::string_view kLikeOpening = "<({", kLikeClosing = ">)}";
  // A missing letter gives 0, so the caller may ask about the neighbour of the last one.
  if (letter == nullptr || letter->guesses == nullptr || letter->guesses->Text().size() != 1 ||
      letter->box.Height() > x_height) {
    return 0;
  }
  const char mark = letter->guesses->text[0];
  return kLikeOpening.find(mark) != kLikeOpening.npos   ? '<'
         : kLikeClosing.find(mark) != kLikeClosing.npos ? '>'
                                                        : 0;
}

// A line of marks alone, as "});", doesn't tell how high small letters are.
void QuoteFixer::FindHalfAngles() {
  if (!IsEnabled(kOpeningAngleQuote) || word_.line == nullptr || !LineHasText(*word_.line)) return;
  const int32_t x_height = XHeightOf(word_);
  for (Letter* letter = word_.letters; letter != nullptr; letter = letter->next) {
    const char half = HalfAngle(letter, x_height);
    // Both neighbours must point the same way: a small "((" becomes "<<", which JoinOf can turn
    // into an angle quote, while "()" stays. Three in a row all change, since a rewritten half
    // still counts.
    if (half == 0 || HalfAngle(letter->next, x_height) != half) continue;
    GuessChangeText(*letter->guesses, {&half, 1});
    GuessChangeText(*letter->next->guesses, {&half, 1});
  }
}

// Marks as low as small letters are angle quotes.
void QuoteFixer::TurnIntoAngles(Letter& letter) {
  ReferenceBands bands;
  // The top must lie below the lowest row in the band: with a maximum of 30, a mark starting at 31
  // changes and one starting at 30 doesn't.
  if (!IsEnabled(kOpeningAngleQuote) || !ReferenceBandsFromEstimate(word_, bands) ||
      bands.x.count == 0 || letter.box.top <= bands.x.max) {
    return;
  }
  Guess& guess = *letter.guesses;
  if (guess.FirstCode() == kOpeningDoubleQuote)
    guess.text[0] = static_cast<char>(kOpeningAngleQuote);
  if (guess.FirstCode() == kClosingDoubleQuote)
    guess.text[0] = static_cast<char>(kClosingAngleQuote);
}

void QuoteFixer::Run() {
  // Goes first because JoinOf knows angle halves only as "<" and ">", not as brackets.
  FindHalfAngles();
  for (Letter* letter = word_.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->guesses->Text().empty()) {
      before_ = 0;  // nothing joins across a letter that nobody could read
      continue;
    }
    // A working copy, written back to the letter's guess after each change so that the two stay
    // alike.
    std::string text(letter->guesses->Text());
    bool is_quote = false;
    for (size_t place = 0; place < text.size(); ++place) {
      const auto read = static_cast<uint8_t>(text[place]);
      uint8_t code = Replace(read, *letter);
      if (code != read) {
        text[place] = static_cast<char>(code);
        SetFirstText(*letter, text);
      }
      // Works on the replaced code, so two halves that were read differently can still join once
      // they have become the same mark.
      uint8_t joined = JoinOf(before_, code);
      // A join at place 0 implies that before_ is set, so letter_before_ isn't null here. Within
      // one letter, its own box is measured alone.
      if (joined != 0 && (code == '<' || code == '>') &&
          AreSignsOfComparison(place > 0 ? *letter : *letter_before_, *letter)) {
        joined = 0;
      }
      if (joined != 0 && Join(letter, place, text, joined)) {
        code = joined;
        is_quote = true;
      }
      is_quote |= code == double_open_ || code == double_close_;
      // After a join this is the double mark, so a third single mark no longer equals it and stays
      // by itself.
      before_ = code;
    }
    // After a merge this is the left letter, with the box that spans both halves.
    if (is_quote) TurnIntoAngles(*letter);
    letter_before_ = letter;
  }
}

}  // namespace

// Each word gets a new fixer, so it starts ahead of its text with the language's own marks.
// Pointers to the word's letters that were kept from before the call may be stale afterwards.
void QuoteMarksFix(WordChunk& word, int join_gap) {
  QuoteFixer(word, join_gap).Run();
}

}  // namespace dorvane
