#include "engine/words/run/word_boundaries.h"

#include <algorithm>
#include <string>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/figure_style.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/number_characters.h"
#include "engine/runtime/median.h"
#include "engine/words/building/word_building.h"
#include "engine/words/building/zone_text_lines.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/words/run/word_merge.h"
#include "engine/words/run/word_noise.h"
#include "engine/words/run/word_split.h"
#include "engine/words/verify/hyphen_join.h"
#include "engine/words/verify/word_verification.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

bool HasFlags(const WordChunk& word, uint32_t flags) {
  return (word.flags & flags) != 0;
}

// The host sees the word while it is being cut and joined, and once more as it comes out.
class ReportWord {
 public:
  explicit ReportWord(const WordChunk& word) : word_(word) {}
  ~ReportWord() {
    if (is_on_) ReportWordBox(WordEventKind::kInWork, word_);
  }
  ReportWord(const ReportWord&) = delete;
  ReportWord& operator=(const ReportWord&) = delete;

  void Start() {
    is_on_ = true;
    ReportWordBox(WordEventKind::kInWork, word_);
  }

 private:
  const WordChunk& word_;
  bool is_on_ = false;
};

// --- Cutting and joining in the line ---

bool MayBeSeveralWords(const WordChunk& word) {
  constexpr uint32_t kIsSettled =
      kMatchedLexicon | kSpecialOrJoined | kKeepPassResults | kCommaRefused | kVerdictOpen;
  if (!HasFlags(word, kIsSettled)) {
    return word.verification_class <= 0 ||
           (word.verification_class & (kWordWithMarks | kCompoundWord)) == 0;
  }
  return HasFlags(word, kVerdictOpen) && word.verification_class == kBesideNumbers &&
         word.verification_flags == kLettersAndDigits;
}

bool IsOfSingleLetters(const TextLineRec& line) {
  const auto is_wide_beside = [](const WordChunk* neighbour, const WordChunk& word) {
    return neighbour != nullptr && 3 * neighbour->box.Width() > 2 * word.box.Width();
  };
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    const int letters = WordLetterCount(*word);
    if (letters == 1) continue;
    if (letters != 2 ||
        (!is_wide_beside(word->previous, *word) && !is_wide_beside(word->next, *word))) {
      return false;
    }
  }
  return true;
}

bool MayBeJoined(const WordChunk& word) {
  if ((word.marks & kCutFromWord) != 0 || HasFlags(word, kSpecialOrJoined | kKeepPassResults)) {
    return false;
  }
  const bool is_word = (word.flags & (kMatchedLexicon | kFitsPattern)) == kMatchedLexicon;
  return !is_word || (word.verification_flags & kCodeNumber) != 0;
}

void JoinNeighbours(WordChunk& word, RunMode mode) {
  constexpr int kEnoughLetters = 3;
  SpacingStats stats;
  WideSides sides;
  if (WordLetterCount(word) >= kEnoughLetters && LetterSpacingStats(word, stats)) {
    sides = WordGapSides(word, stats);
  }
  GapLimits limits = GapLimitsOf(word);
  if (!sides.right) MergeWithNext(word, limits, mode);
  if (!sides.left) MergeWithPrevious(word, limits, mode);
}

// Letters of a special kind may be one word with what follows, as an initial is.
void TryWithNextWord(WordChunk& word, RunMode mode) {
  WordChunk* next = word.next;
  if (!HasFlags(word, kSpecialOrJoined) || next == nullptr || HasFlags(*next, kSpecialOrJoined) ||
      IsHostsWord(*next) ||
      (word.previous != nullptr && HasFlags(*word.previous, kSpecialOrJoined))) {
    return;
  }
  if (next->letters == nullptr) {  // not read yet
    if (mode != kFinalRun) word.flags &= ~kLetterPassDone;
    return;
  }
  constexpr uint32_t kIsPart = kPassesDone | kMatchedLexicon | kKeepPassResults;
  WordChunk joined = word;
  const LetterSplice splice(LastLetter(word), next->letters);
  if ((VerifyWordScore(joined, mode).flags & kMatchedLexicon) == 0) {
    if (mode != kFinalRun && !HasFlags(*next, kMatchedLexicon)) word.flags &= ~kLetterPassDone;
    return;
  }
  WordChunk* verified = &joined;
  VerifyWord(verified, mode);
  word.flags |= kIsPart | kSpecialOrJoined;
  next->flags = (next->flags & ~kSpecialOrJoined) | kIsPart;
  for (WordChunk* part : {&word, next}) {
    part->verification_signature = joined.verification_signature;
    part->verification_class = joined.verification_class;
    part->verification_flags = 0;
  }
}

// --- White that is no blank ---

// An I or an l that reads as a 1 in type without serifs. Those of other types are as wide as a 1.
bool IsPlainBar(const TextLineRec& line, const Letter& letter) {
  const Rect box = line.references.level.OnPage(letter.box);
  if (!PageHasPixels() || RectIntersection(box, CurrentPage().Box()) != box) return false;
  int64_t ink = 0;
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    for (int32_t x = box.left; x <= box.right; ++x) ink += BitRowTest(CurrentPage().Row(y), x);
  }
  return 8 * ink > 7 * RectArea(box);
}

// Figures take places of one width, and a 1 leaves columns free on both sides that are no blank.
// That of a raised number of a note is another matter.
double FreeBeside(const TextLineRec& line, const Letter& letter) {
  constexpr double kBesideOthers = 0.06;                                            // of the height
  const bool may_be_letter = letter.next != nullptr && letter.next->Text() == "'";  // "l'11"
  const bool is_one =
      letter.Text() == "1" || (ReadsAsStroke(&letter) && FirstReadingIs(letter.next, kDigit));
  if (!is_one || may_be_letter || !StandsOnBaseline(line, letter) || IsPlainBar(line, letter)) {
    return 0;
  }
  const int height = FigureHeight(letter);
  const double place = (FigureStep('1', '1') - 2 * kBesideOthers) * height;
  return std::max((place - letter.box.Width()) / 2, 0.0);
}

// A slanted apostrophe stands further right than it would in the rows of the letter before it.
double LeanOfApostrophe(const WordChunk& left, const WordChunk& right) {
  constexpr double kSlant = 0.25;
  if (!TextHasClass(right.letters->Text(), kPunctuation) ||
      CharIsFlatStroke(right.letters->FirstCode()) || !WordIsItalic(left)) {
    return 0;
  }
  const double rows = LastLetter(left)->box.MiddleY() - right.letters->box.MiddleY();
  return std::max(kSlant * rows, 0.0);
}

// One that begins a word looks like a low quotation mark.
bool IsComma(const Letter& letter) {
  return letter.Text() == "," ||
         (letter.Text().size() == 1 && letter.FirstCode() == kLowSingleQuote);
}

// "http://": slashes lean away from the colon, and nobody prints a blank there.
bool AreOfAddress(const WordChunk& left, const WordChunk& right) {
  const Letter& slash = *right.letters;
  return LastLetter(left)->Text() == ":" && slash.Text() == "/" && slash.next != nullptr &&
         slash.next->Text() == "/";
}

bool StandClose(const WordChunk& left, const WordChunk& right) {
  // Dust may have gone from between them, and the blank was that before it.
  const int widest = std::max(left.box.Height(), right.box.Height());
  return right.box.left - left.box.right < widest && !HasFlags(left, kSpecialOrJoined) &&
         left.letters != nullptr && right.letters != nullptr &&
         ((left.marks | right.marks) & kLeaderWord) == 0 && !IsHostsWord(left) &&
         !IsHostsWord(right);
}

// The pence of a price, or the number of a note.
bool AreRaisedFigures(const WordChunk& left, const WordChunk& right) {
  const Letter& last = *LastLetter(left);
  return FirstReadingIs(&last, kDigit) && IsRaisedBehind(last, *right.letters) &&
         !MayStandBesideHanging(last, *right.letters);
}

bool MayBeOneWord(const WordChunk& left, const WordChunk& right) {
  // An initial stands apart without any.
  return left.blank_behind.value_or(0) > 0 && StandClose(left, right) &&
         !AreRaisedFigures(left, right);
}

bool MayBeFigure(const Letter* letter) {
  return FirstReadingIs(letter, kDigit) || ReadsAsStroke(letter);
}

bool IsOfNumber(const Letter& letter) {
  return MayBeFigure(&letter) || IsMarkWithinNumbers(letter) || IsMoneySign(letter);
}

// As an amount in a column does, while the pages of an index follow a word or each other.
bool StandApart(const WordChunk& left, const WordChunk& right) {
  const int least = 2 * left.box.Height();
  return (left.previous == nullptr || left.box.left - left.previous->box.right > least) &&
         (right.next == nullptr || right.next->box.left - right.box.right > least);
}

// "28, 052.46", "8,640. 16" and, where decimals begin with a comma, "22, 10": behind its mark, an
// amount goes on with a thousand or its cents. There is much white beside a mark in wide type, and
// a word that was cut there had no blank at all.
bool GoesOnBehindMark(const WordChunk& left, const WordChunk& right) {
  const Letter* before = nullptr;
  const Letter* mark = left.letters;
  for (; mark->next != nullptr; mark = mark->next) {
    if (!IsOfNumber(*mark)) return false;
    before = mark;
  }
  if (!MayBeFigure(before) || (mark->Text() != "." && !IsComma(*mark))) return false;
  size_t figures = 0;
  bool has_digit = false;  // "1. Il" has none
  const Letter* letter = right.letters;
  for (; MayBeFigure(letter); letter = letter->next) {
    figures += letter->Text().size();
    has_digit |= FirstReadingIs(letter, kDigit);
  }
  if (!has_digit) return false;
  // The pages of an index may be "18, 165-167".
  const bool has_more =
      letter != nullptr && (letter->Text() == "." || IsComma(*letter)) && MayBeFigure(letter->next);
  const bool are_apart = StandApart(left, right);
  const bool is_thousand =
      figures == 3 && (has_more || IsMoneySign(*left.letters) || (letter == nullptr && are_apart));
  const bool is_end =
      letter == nullptr || (letter->next == nullptr && FirstReadingIs(letter, kPunctuation));
  const bool may_part_cents = mark->Text() == "." || (!LanguageIsEnglish() && are_apart);
  const bool are_cents = figures == 2 && (is_end || has_more) && may_part_cents;
  const double height = before->box.Height(), blank = left.blank_behind.value_or(0);
  return (is_thousand && 4 * blank < height) || (are_cents && (are_apart ? 4 : 6) * blank < height);
}

// "1 ,839": nobody prints a blank there, but a thin 1 leaves much white.
bool AreOfNumber(const WordChunk& left, const WordChunk& right) {
  const Letter* last = left.letters;
  while (last->next != nullptr) last = last->next;
  const Letter* first = right.letters;
  // "23 .50" are two numbers, though.
  const bool may_be_point = first->Text() == "." && ReadsAsStroke(last);
  return MayBeFigure(last) && (IsComma(*first) || may_be_point) &&
         FirstReadingIs(first->next, kDigit) && 6 * *left.blank_behind < last->box.Height();
}

bool BeginsWithNumber(const WordChunk& word) {
  const Letter* next = word.letters->next;
  return MayBeFigure(word.letters) &&
         (next == nullptr || FirstReadingIs(next, kDigit) || IsMarkWithinNumbers(*next));
}

// Or with that of a code, but not as "until" does before its number.
bool EndsWithNumber(const WordChunk& word) {
  const Letter* before = nullptr;
  const Letter* last = word.letters;
  for (; last->next != nullptr; last = last->next) before = last;
  return MayBeFigure(last) && !FirstReadingIs(before, kSmallLetter);
}

// What is left of a rule beside an amount is higher than its figures, or lies elsewhere.
bool StandsOnRowsOf(const Letter& figure, const Letter& stroke) {
  const int margin = FigureHeight(figure) / 8 + 1;
  return stroke.box.top >= figure.box.top - margin &&
         stroke.box.bottom <= figure.box.bottom + margin;
}

// The usual one of the other blanks in the word's line; nothing where few are known.
std::optional<double> UsualOfOtherBlanks(const WordChunk& word) {
  constexpr size_t kFew = 3;
  EngineVector<double> blanks;
  for (const WordChunk* other = word.line->first_word; other != nullptr; other = other->next) {
    if (other != &word && other->blank_behind) blanks.push_back(*other->blank_behind);
  }
  return blanks.size() >= kFew ? std::optional(Median(blanks)) : std::nullopt;
}

// How far the middles of the letters on both sides of the white lie apart.
double StepBetween(const Letter& last, const Letter& first) {
  return (first.box.left + first.box.right - last.box.left - last.box.right) / 2.0;
}

// "1.2 l", "85 l". Where the line has other blanks, they tell.
bool AreLitres(const WordChunk& left, const WordChunk& right) {
  return !UsualOfOtherBlanks(left) && IsUnitBehind(left, right);
}

// In narrow type, blanks are hardly wider than the white around a 1.
bool IsAsWideAsOtherBlanks(const WordChunk& word) {
  const std::optional<double> usual = UsualOfOtherBlanks(word);
  return usual && 5 * word.blank_behind.value_or(0) > 4 * *usual;
}

// "1 1.50", "85 l", "SEI 3": at the end of a word, a 1 may read as another stroke, and it has much
// white around it. But where it stands in the place of the next figure, there's no room for a
// blank.
bool IsOneInNextPlace(const WordChunk& left, const WordChunk& right) {
  if (IsAsWideAsOtherBlanks(left)) return false;
  constexpr double kLittle = 0.07;  // litres stand farther behind their number
  const Letter &last = *LastLetter(left), &first = *right.letters;
  if (!EndsWithNumber(left) || !BeginsWithNumber(right)) return false;
  const bool is_stroke_last = ReadsAsStroke(&last), is_stroke_first = ReadsAsStroke(&first);
  if ((!is_stroke_last && !is_stroke_first) || (is_stroke_last && !StandsOnRowsOf(first, last)) ||
      (is_stroke_first && !StandsOnRowsOf(last, first))) {
    return false;
  }
  const int height = FigureHeight(is_stroke_last ? first : last);  // an l may be higher
  return StepBetween(last, first) <= height * (FigureStep('0', '0') + kLittle);
}

// What a 1 leaves free on one side, as the blank on its other side shows: that's so much wider than
// others. Between columns there is more.
double FreeBesideOne(const Letter& letter, std::optional<double> outer_blank, double usual_blank) {
  constexpr double kMost = 0.35;  // of the height
  const double free = outer_blank.value_or(0) - usual_blank;
  return ReadsAsStroke(&letter) && free < kMost * FigureHeight(letter) ? std::max(free, 0.0) : 0;
}

// "lth", whose 1 still reads as an l.
bool BeginsAsOrdinal(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (ReadsAsStroke(letter)) letter = letter->next;
  return letter != word.letters && FirstReadingIs(letter, kSmallLetter) &&
         FirstReadingIs(letter->next, kSmallLetter) &&
         !FirstReadingIs(letter->next->next, kLetterOrDigit);
}

// "193 1", "118 5": a blank would come on top of what the figures leave free.
bool HasOnlyWhiteOfFigures(const WordChunk& left, const WordChunk& right) {
  constexpr double kNothing = 0.02, kWidestBlank = 0.5;  // of the height; in tables there's more
  const Letter &last = *LastLetter(left), &first = *right.letters;
  if ((!FirstReadingIs(&last, kDigit) && !FirstReadingIs(&first, kDigit)) ||
      !EndsWithNumber(left) || (!BeginsWithNumber(right) && !BeginsAsOrdinal(right))) {
    return false;
  }
  const int height = FigureHeight(last, first);
  const std::optional<double> usual = UsualOfOtherBlanks(left);
  if (!usual || *usual > kWidestBlank * height) return false;
  double free = 0;
  if (&last == left.letters && left.previous != nullptr) {
    free = FreeBesideOne(last, left.previous->blank_behind, *usual);
  }
  if (first.next == nullptr) {
    free = std::max(free, FreeBesideOne(first, right.blank_behind, *usual));
  }
  // Both leave some, but hardly twice as much.
  const bool are_ones = free > 0 && ReadsAsStroke(&last) && ReadsAsStroke(&first);
  return *left.blank_behind < free + (are_ones ? *usual / 3 : kNothing * height);
}

// Without any figure, they may be two letters: "PART II."
bool AreFigures(const WordChunk& left, const WordChunk& right) {
  const WordChunk* before = left.previous;
  return FirstReadingIs(LastLetter(left), kDigit) || FirstReadingIs(right.letters, kDigit) ||
         (before != nullptr && before->letters != nullptr &&
          !FirstReadingIs(LastLetter(*before), kCapital));
}

void ReadOnesBetween(const WordChunk& left, const WordChunk& right) {
  Letter *last = LastLetter(left), *first = right.letters;
  const bool are_in_places = IsOneInNextPlace(left, right) && AreFigures(left, right);
  if (ReadsAsStroke(last) && (are_in_places || AreOfNumber(left, right))) ReadAs(*last, '1');
  if (ReadsAsStroke(first) && are_in_places) ReadAs(*first, '1');
}

// "7- 11": a range has blanks on both sides of its dash or on none, but a 1 leaves white there.
bool IsRangeUpToOne(const WordChunk& left, const WordChunk& right) {
  const Letter* before = left.letters;
  if (before->next == nullptr) return false;
  while (before->next->next != nullptr) before = before->next;
  const Letter& dash = *before->next;
  return FirstReadingIs(before, kDigit) && CharIsFlatStroke(dash.FirstCode()) &&
         right.letters->Text() == "1" && 6 * *left.blank_behind < right.letters->box.Height();
}

bool AreOneWord(const WordChunk& left, const WordChunk& right) {
  if (StandClose(left, right) && GoesOnBehindMark(left, right)) return true;
  if (!MayBeOneWord(left, right) || AreLitres(left, right)) return false;
  if (AreOfAddress(left, right) || AreOfNumber(left, right) || IsOneInNextPlace(left, right) ||
      IsRangeUpToOne(left, right) || HasOnlyWhiteOfFigures(left, right)) {
    return true;
  }
  const Letter& last = *LastLetter(left);
  double free = 0;
  if (last.Text() != "f") {  // it hides much of a blank
    free = FreeBeside(*left.line, last) + FreeBeside(*left.line, *right.letters);
  }
  // The l before its word is known. And beside a word or a unit, a narrow blank is as likely as
  // much white around a 1.
  const bool is_in_number = FirstReadingIs(&last, kDigit) &&
                            FirstReadingIs(right.letters, kDigit) &&
                            (ReadsAsStroke(&last) || !ReadsAsStroke(right.letters));
  if (last.Text() != ".") free *= is_in_number ? 2.0 / 3 : 1.0 / 2;
  return *left.blank_behind < free + LeanOfApostrophe(left, right);
}

// --- Torn words ---

double UsualBlank(const TextLineRec& line) {
  EngineVector<double> blanks;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (word->blank_behind) blanks.push_back(*word->blank_behind);
  }
  return blanks.empty() ? 0 : Median(blanks);
}

// Without the marks behind them; nothing where others stand among them.
std::string LettersOf(const WordChunk& word) {
  std::string text;
  const Letter* letter = word.letters;
  for (; FirstReadingIs(letter, kLetterClass); letter = letter->next) text += letter->Text();
  while (FirstReadingIs(letter, kPunctuation)) letter = letter->next;
  return letter == nullptr ? text : std::string();
}

// A capital over several lines and the rest of its word: "M ost", "M arit". It's a word by itself
// only before one that the lexicons know, and with which they know it not: "A bird".
bool IsInitialOf(const WordChunk& initial, const WordChunk& word) {
  const Letter* capital = initial.letters;
  if (capital == nullptr || capital->next != nullptr || !FirstReadingIs(capital, kCapital) ||
      !FirstReadingIs(word.letters, kSmallLetter) || IsHostsWord(initial) || IsHostsWord(word) ||
      initial.box.Height() <= 2 * word.box.Height() ||
      2 * (word.box.left - initial.box.right) > initial.box.Height()) {
    return false;
  }
  const std::string rest = LettersOf(word);
  return !rest.empty() && (!IsKnownWord(rest) || IsKnownWord(LettersOf(initial) + rest));
}

void JoinInitial(const TextLineRec& line) {
  WordChunk* initial = line.first_word;
  if (initial == nullptr || initial->next == nullptr || !IsInitialOf(*initial, *initial->next)) {
    return;
  }
  // Joined with its word, its height would be that of the line.
  initial->flags |= kSpecialOrJoined | kKeepPassResults;
}

// "wa s", "n o w": loosely set letters. The last word of those that lexicons only know together,
// or null. Between them there is less white than this.
WordChunk* EndOfTornWord(WordChunk& first, double narrowest_blank) {
  std::string text = LettersOf(first);
  bool is_torn = !IsKnownWord(text);
  WordChunk* end = nullptr;
  for (WordChunk* word = &first; !text.empty() && word->next != nullptr; word = word->next) {
    const std::string part = LettersOf(*word->next);
    if (part.empty() || !MayBeOneWord(*word, *word->next) ||
        *word->blank_behind >= narrowest_blank ||
        !FirstReadingIs(LastLetter(*word), kLetterClass)) {
      break;
    }
    text += part;
    is_torn |= !IsKnownWord(part);
    if (is_torn && IsKnownWord(text)) end = word->next;
  }
  return end;
}

void JoinThrough(WordChunk& word, const WordChunk& end) {
  for (bool is_end = false; !is_end;) {
    WordChunk* next = word.next;
    is_end = next == &end;
    WordJoinKeepFont(word, next);
  }
}

}  // namespace

void JoinWordsWithoutBlank(TextLineRec& line) {
  JoinInitial(line);
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    while (word->next != nullptr && AreOneWord(*word, *word->next)) {
      WordChunk* next = word->next;
      if (IsComma(*next->letters)) ReadAs(*next->letters, ',');
      ReadOnesBetween(*word, *next);
      WordJoinKeepFont(*word, next);
      if (word->previous != nullptr) word = word->previous;
    }
  }
  const double narrowest_blank = UsualBlank(line) / 3;
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (const WordChunk* end = EndOfTornWord(*word, narrowest_blank)) JoinThrough(*word, *end);
  }
}

void WordLetterPass(WordChunk*& word_reference, RunMode mode) {
  WordChunk& word = *word_reference;
  if (word.line == nullptr || word.line->estimate == nullptr) WordAttachToLine(word, 0);
  if (word.letters == nullptr || word.line == nullptr) return;
  word.flags |= kLetterPassDone;
  if ((word.marks & kLeaderWord) != 0) return;

  ReportWord report(word);
  // Its places have told already where a typed word ends.
  const bool is_typed = SpacingOf(word).is_typed;
  if (!is_typed && MayBeSeveralWords(word)) {
    report.Start();
    SplitWord(word, LetterGapTableOf(word), mode);
  }
  if (mode != kFirstRun && word.line->first_word == &word) {
    word.line->spacing.line_class =
        IsOfSingleLetters(*word.line) ? kLineOfSingleLetters : kOrdinaryLine;
  }
  if (!is_typed && MayBeJoined(word)) JoinNeighbours(word, mode);
  if (word.letters == nullptr) return;

  TryWithNextWord(word, mode);
  if (!HasFlags(word, kSpecialOrJoined | kKeepPassResults)) HyphenJoinLines(word, mode);
  if (!HasFlags(word, kMatchedLexicon | kSegmented | kSpecialOrJoined | kKeepPassResults)) {
    WordNoisePass(word, mode);
  }
}

}  // namespace dorvane
