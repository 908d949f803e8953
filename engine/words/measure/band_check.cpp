#include "engine/words/measure/band_check.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/classify/adaptive_templates.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/number_characters.h"
#include "engine/classify/template_store.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/place_readings.h"
#include "engine/words/measure/raised_print.h"

namespace dorvane {
namespace {

int LetterWidthOf(const WordChunk& word) {
  return word.line != nullptr ? SpacingOf(word).letter_width : 0;
}
bool IsCoarse() {
  return SettingGet(Setting::kResolutionMode) == static_cast<int32_t>(ResolutionMode::kCoarse);
}

// A confidence that shrinks with every rule that the reading breaks.
class Judgement {
 public:
  explicit Judgement(const Guess& guess) : confidence_(guess.confidence) {}

  // All of it is gone at `tolerance`.
  void Cut(int excess, int tolerance) {
    if (excess < 1) return;
    Lower(excess >= tolerance ? 0 : confidence_ - confidence_ * excess / tolerance);
  }
  void Lower(int confidence) {
    confidence_ = confidence;
    is_lowered_ = true;
  }
  void Store(Guess& guess) const {
    if (!is_lowered_) return;
    GuessSetConfidence(guess, confidence_, 0);
    guess.marks |= kLoweredByBands;
  }

  int confidence() const { return confidence_; }

 private:
  int confidence_;
  bool is_lowered_ = false;
};

struct Reading {
  const Guess& guess;
  int kinds;
  int32_t top;
  int32_t bottom;

  int TopKind() const { return kinds & kTopKinds; }
  int BottomKind() const { return kinds & kBottomKinds; }
};

// How much lower than ascenders it may end: an old-style 6 is often lower than the d of "6d". An s
// is too low for an 8.
int32_t RoomAboveFigure(const WordChunk& word, const ReferenceBands& bands,
                        const Reading& reading) {
  if (!FiguresAreOldStyle() || !CharClassTest(reading.guess.FirstCode(), kDigit)) return 0;
  const int32_t x_height = word.line != nullptr ? word.line->references.x_height : 0;
  const bool is_high = x_height > 0 && 5 * (reading.bottom - reading.top + 1) >= 6 * x_height;
  return is_high ? (bands.base.value - bands.cap.value) / 8 : 0;
}

bool HasFigure(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (letter != nullptr && !FirstReadingIs(letter, kDigit)) letter = letter->next;
  return letter != nullptr;
}

// The old-style 6 of some types hardly rises above an x. Beside a figure, its shape alone tells it
// from a zero.
bool IsSixOfNumber(const WordChunk& word, const Reading& reading) {
  return FiguresAreOldStyle() && reading.guess.Text() == "6" && HasFigure(word);
}

void JudgeTop(const WordChunk& word, const ReferenceBands& bands, const Reading& reading,
              Judgement& judgement) {
  const RefBand &cap = bands.cap, &x = bands.x, &base = bands.base;
  const int32_t top = reading.top;
  const int code = reading.guess.FirstCode();
  switch (reading.TopKind()) {
    case kTopAtCapitalLine:
      if ((word.flags & kTopsFitUpperLine) != 0 && CharClassTest(code, kCapital)) break;
      if (IsSixOfNumber(word, reading)) break;
      cap.is_excluded ? judgement.Lower(0)
                      : judgement.Cut(top - cap.upper_limit - RoomAboveFigure(word, bands, reading),
                                      cap.tolerance);
      break;
    case kTopAtXLine:
      x.is_excluded
          ? judgement.Lower(0)
          : judgement.Cut(std::max(x.lower_limit - top, top - x.upper_limit), x.tolerance);
      break;
    case kTopNotAboveXLine:
      judgement.Cut(x.value - top, x.tolerance);
      break;
    case kTopUndecided:
      judgement.Cut(top - x.upper_limit, x.tolerance);
      break;
    case kTopBelowBaseline: {
      judgement.Cut(base.lower_limit - top, base.tolerance);
      break;
    }
    default:
      break;
  }
}

void JudgeBottom(const ReferenceBands& bands, const Reading& reading, Judgement& judgement) {
  const RefBand &base = bands.base, &descender = bands.descender;
  const int32_t bottom = reading.bottom;
  switch (reading.BottomKind()) {
    case kBottomAtBaseline:
      base.is_excluded
          ? judgement.Lower(0)
          : judgement.Cut(std::max(bottom - base.upper_limit, base.lower_limit - bottom),
                          base.tolerance);
      if (reading.TopKind() == kTopAtXLine && !IsCoarse()) {
        constexpr int kTooHigh = 8;
        const int32_t x_size = bands.x.size;
        judgement.Cut((bottom - reading.top + 1) - x_size - (x_size >> 3), kTooHigh);
      }
      break;
    case kBottomAtDescender:
      descender.is_excluded ? judgement.Lower(0)
                            : judgement.Cut(descender.lower_limit - bottom, descender.tolerance);
      break;
    case kBottomUndecided:
      judgement.Cut(base.lower_limit - bottom, base.tolerance);
      break;
    case kBottomAboveBaseline:
      judgement.Cut(bottom - base.lower_limit, base.tolerance);
      break;
    default:
      break;
  }
}

// The E of TeX and of all names that are made from it stands lower as a whole.
bool IsLoweredE(const ReferenceBands& bands, const Reading& reading) {
  if (reading.guess.Text() != "E" || bands.cap.count == 0) return false;
  const int32_t height = bands.base.value - bands.cap.value;
  const int32_t above = reading.top - bands.cap.value, below = reading.bottom - bands.base.value;
  return 8 * std::abs(above - below) <= height && 8 * below > height && 3 * below < height;
}

// An old-style 1 is as low as an x. A number tells whether its figures are such ones, but a 1 by
// itself, or with a mark behind it, can't.
bool IsLoneOldStyleOne(const WordChunk& word, const ReferenceBands& bands, const Letter& letter,
                       const Reading& reading) {
  if (reading.guess.Text() != "1" || bands.x.count == 0 || bands.base.count == 0) return false;
  const int32_t x_height = bands.base.value - bands.x.value;
  return 6 * std::abs(reading.top - bands.x.value) <= x_height &&
         6 * std::abs(reading.bottom - bands.base.value) <= x_height &&
         letter.box.left <= word.box.left &&
         4 * (word.box.right - letter.box.right) <= 3 * x_height;
}

// Small letters and marks that are too large.
void JudgeSize(const ReferenceBands& bands, const Reading& reading, Judgement& judgement) {
  const bool is_mark = CharShapeTest(reading.guess.FirstCode(), kSmallMark);
  const bool is_small_letter =
      reading.TopKind() == kTopAtXLine && reading.BottomKind() == kBottomAtBaseline;
  if (!is_mark && !is_small_letter) return;
  const int32_t size = bands.x.size;
  const int32_t most = std::max(is_mark ? (size >> 1) - (size >> 4) : size + (size >> 3), 1);
  const int32_t excess = (reading.bottom - reading.top) - most;
  if (judgement.confidence() != 0 && excess >= 1 && 8 * excess >= most) {
    judgement.Cut(4 * excess, most);
  }
}

// Readings that stand on only one line, like quotes, are no larger than half a letter.
void JudgeHalfLetter(const ReferenceBands& bands, const Reading& reading, bool has_marked_neighbour,
                     Judgement& judgement) {
  const bool has_top = (reading.kinds & kReachesTopLine) != 0 ||
                       CharExtentTest(reading.guess.FirstCode(), kTopAboveCapital);
  const bool has_bottom = (reading.kinds & kReachesBottomLine) != 0;
  if (has_top == has_bottom || judgement.confidence() == 0) return;
  if (has_marked_neighbour) {
    judgement.Lower(0);
    return;
  }
  const int32_t body = bands.base.upper_limit - bands.x.lower_limit;
  const int32_t most = (body >> 2) + (body >> 1);
  const int32_t height = reading.bottom - reading.top;
  if (0 < most && most < height) {
    judgement.Lower(judgement.confidence() * most / height);
  }
}

// Takes the guesses with these marks out of the letter.
Guess* SetAside(Letter& letter, uint16_t marks) {
  Guess* first = nullptr;
  Guess** end = &first;
  Guess* cursor = nullptr;
  while (Guess* guess = LetterNextGuess(letter, cursor)) {
    if ((guess->marks & marks) == 0) continue;
    LetterUnlinkGuess(letter, cursor);
    *end = guess;
    end = &guess->next;
  }
  return first;
}

// Low ink is a mark, and other ink a letter or a digit.
bool SuitsItsHeight(const Guess& guess, const Letter& letter, const WordChunk& word) {
  return CharClassTest(guess.FirstCode(), kLetterOrDigit) ==
         (2 * letter.box.Height() > word.box.Height());
}

// Puts them back at their new places. What is known from the page's own glyphs keeps some trust.
// Below the last floor, one stays where the letter has no other: nobody will read it again.
void RescoredGuessesMerge(Guess* guesses, const WordChunk& word, Letter& letter, int floor) {
  constexpr int kLoneRaisedReading = 120, kFarBehind = 4;
  Guess* best_dropped = nullptr;
  while (guesses != nullptr) {
    Guess* guess = guesses;
    guesses = guess->next;
    guess->next = nullptr;
    const bool is_punctuation =
        guess->IsSingleChar() && CharClassTest(guess->FirstCode(), kPunctuation);
    int confidence = guess->confidence;
    if ((guess->sources & kFromSteadiestTemplate) != 0 && !is_punctuation) {
      const MpdAlter* alter = MpdFindAlter(*guess);
      const int known =
          alter != nullptr ? MpdMatchConfidence(guess->match_distance, *alter, floor) : floor;
      if (confidence < known) confidence = (known + confidence) / 2;
    } else if ((guess->marks & (kRaisedReading | kLoweredReading)) != 0) {
      // What the ink hardly shows is no better for standing on a line.
      const int other = LetterTopConfidence(&letter);
      confidence =
          kFarBehind * other < confidence ? std::max(kLoneRaisedReading, other + 1) : other / 2;
    } else if (confidence < floor) {
      if (CharClassTest(guess->FirstCode(), kCapital)) letter.flags |= kCapitalDropped;
      if (SuitsItsHeight(*guess, letter, word) &&
          (best_dropped == nullptr || confidence > best_dropped->confidence)) {
        std::swap(guess, best_dropped);
      }
      if (guess != nullptr) GuessFree(guess);
      continue;
    }
    GuessSetConfidence(*guess, confidence, 0);
    LetterMergeGuess(letter, guess);
  }
  // A mark that doesn't stand there is no reading, either. In a number, and where it's low, such
  // ink is rather dirt.
  const bool is_unread =
      letter.guesses == nullptr ||
      (letter.Text().empty() && best_dropped != nullptr &&
       CharClassTest(best_dropped->FirstCode(), kLetterOrDigit) && !HasFigure(word));
  if (best_dropped != nullptr && is_unread && floor == kLastBandFloor) {
    GuessSetConfidence(*best_dropped, floor, 0);
    LetterMergeGuess(letter, best_dropped);
  } else if (best_dropped != nullptr) {
    GuessFree(best_dropped);
  }
  if (letter.guesses == nullptr) letter.flags |= kClassifyAgain;
}

// --- Letters of re-segmentation ---

// The lines of the word, and the rows halfway between them.
struct LetterRows {
  LetterRows(const WordChunk& word, const ReferenceBands& bands)
      : mean_line(bands.x.value),
        baseline(bands.base.value),
        descender(bands.descender.value),
        middle((baseline + mean_line) / 2) {
    const int32_t x_height = baseline - mean_line + 1;
    if (bands.cap.count != 0 && bands.cap.value < mean_line) {
      above_mean_line = (bands.cap.value + mean_line) / 2;
    }
    if (bands.descender.count != 0 && descender > baseline) {
      below_baseline = (descender + baseline) / 2;
    }
    if (above_mean_line == 0 || mean_line - above_mean_line > x_height ||
        below_baseline - baseline > x_height) {
      // What the word says is no use; the line it came from says how high its letters are.
      below_baseline = 0;
      above_mean_line = 0;
      if (word.line != nullptr && word.line->references.is_known) {
        const LineReferences& line = word.line->references;
        above_mean_line = (line.top - line.baseline - 1 + mean_line + baseline) / 2;
      }
    }
    if (below_baseline <= baseline) below_baseline = 0;
  }

  int32_t mean_line;
  int32_t baseline;
  int32_t descender;
  int32_t middle;
  int32_t above_mean_line = 0;  // these two are 0 when they are not known
  int32_t below_baseline = 0;
};

// Two dots above each other, each about as wide as high.
bool HasTwoDots(const Letter& letter, int32_t x_height) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const auto has_ink = [](const InkExtent& row) { return row.HasInk(); };
  const auto upper_end = std::ranges::find_if_not(rows, has_ink);
  const auto lower = std::find_if(upper_end, rows.end(), has_ink);
  if (lower == rows.end() || !std::all_of(lower, rows.end(), has_ink)) return false;
  const int width = letter.box.Width();
  const auto upper_height = static_cast<int>(upper_end - rows.begin());
  const auto lower_height = static_cast<int>(rows.end() - lower);
  const auto is_round = [width, x_height](int height) {
    return 6 * height >= x_height && 3 * height >= 2 * width && 2 * height <= 3 * width;
  };
  return is_round(upper_height) && is_round(lower_height) &&
         std::abs(upper_height - lower_height) <= 1;
}

// A colon may touch the letters beside it. The serifs of a letter that was cut are thinner.
bool MayBeTouchingColon(const Letter& letter, int32_t x_height) {
  if (letter.HasFlags(kCutRight)) return HasTwoDots(letter, x_height);
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const auto ink_rows =
      std::count_if(rows.begin(), rows.end(), [](const InkExtent& row) { return row.HasInk(); });
  return 2 * ink_rows >= 3 * letter.stroke_width;
}

// Each typeface sets an asterisk, a caret, a tilde and an "@" at another height. And two dots above
// each other are a colon at any, as two bars are an equals sign and a dot above a comma is a
// semicolon: the lines of a word are uncertain beside old figures, which have several, and where
// the mark is of another type than the word. The £ of many italics hangs below the line, and the
// point of raised pence stands at the foot of these.
bool MayStandAnywhere(const Guess& guess, const Letter& letter) {
  constexpr std::string_view kSigns = "*^~@", kOfTwoPieces = ":;=";
  constexpr int kClear = 700;
  if (!guess.IsSingleChar()) return false;
  const bool is_before_digit = FirstReadingIs(letter.next, kDigit);
  // Those of "****1234" may touch each other, but what is cut from a letter is no sign.
  const bool is_of_mask = guess.text[0] == '*' && letter.next != nullptr &&
                          (is_before_digit || letter.next->Text() == "*");
  if (letter.HasFlags(kCutLeft | kCutRight) && !is_of_mask) return false;
  if (is_before_digit) {
    if (guess.text[0] == '.' && IsPointOfRaised(letter.box, letter.next->box)) return true;
    if (IsMoneySign(guess.text[0])) return true;
  }
  return kSigns.find(guess.text[0]) != kSigns.npos ||
         (kOfTwoPieces.find(guess.text[0]) != kOfTwoPieces.npos && guess.confidence >= kClear &&
          letter.piece_count == 2);
}

// A mark at a place where none of its kind stands.
bool IsMisplaced(const Guess& guess, const Letter& letter, const LetterRows& rows) {
  const int32_t top = letter.box.top, bottom = letter.box.bottom;
  const bool is_cut = letter.HasFlags(kCutLeft | kCutRight);
  const bool starts_low = rows.above_mean_line != 0 && top > rows.above_mean_line;
  switch (guess.FirstCode()) {
    case ',':
    case '\'':
    case kOpeningSingleQuote:
    case kClosingSingleQuote:
      return IsEndOfSerif(letter.box, rows.mean_line, rows.baseline);
    case '"':
    case '`':
      return bottom > rows.middle;
    case '^':
      return is_cut && bottom > rows.middle;
    case '~':  // in some fonts an accent, in others as high as a hyphen
      return bottom > (rows.middle + rows.baseline) / 2;
    case '(':
    case ')':
    case '{':
    case '}':
      return starts_low && rows.below_baseline != 0 && bottom < rows.below_baseline;
    case '=': {  // up to the mean line in many fonts, but it doesn't stand on the baseline
      const int32_t margin = (rows.baseline - rows.mean_line) / 8;
      return top < rows.mean_line - margin || top > rows.middle || bottom < rows.middle ||
             bottom > rows.baseline - margin;
    }
    case '-':
      return top <= rows.mean_line || bottom >= rows.baseline ||
             bottom < (rows.middle + rows.mean_line) / 2 || top > (rows.middle + rows.baseline) / 2;
    case ':':
    case ';':
      if (MayStandAnywhere(guess, letter)) return false;
      return (is_cut && !MayBeTouchingColon(letter, rows.baseline - rows.mean_line + 1)) ||
             (rows.above_mean_line != 0 && top < rows.above_mean_line);
    case '[':
    case ']':
      return starts_low && bottom < rows.baseline;
    case kBulletMark:
      return is_cut || bottom <= rows.middle;
    default:
      return false;
  }
}

// Marks whose place says little, and codes that are no characters.
bool IsJudgedByPlace(int code) {
  constexpr std::string_view kLooseMarks = "\"';^_`";
  constexpr int kLastCommonCode = 125;
  if (code <= kRightPieceCode || kLooseMarks.find(static_cast<char>(code)) != kLooseMarks.npos) {
    return false;
  }
  return code <= kLastCommonCode || StatusGet(StatusWord::kCodePage) != kCyrillicCodePage;
}

// In percent, what is left of a reading whose sides lie off its lines.
int PlacePercent(const Guess& guess, const Letter& letter, const LetterRows& rows) {
  const int32_t top = letter.box.top, bottom = letter.box.bottom;
  const int code = guess.FirstCode();
  // As high as a small letter it is a stem.
  if (code == ',') return 2 * top < rows.mean_line + rows.middle && bottom > rows.middle ? 20 : 100;
  const int kinds = guess.IsSingleChar()
                        ? static_cast<int>(CharExtentGet(code, kTopMask | kBottomMask))
                        : TextExtentKinds(guess.Text());
  const auto starts_below_capitals = [&] {
    return rows.above_mean_line != 0 && top > rows.above_mean_line + 1;
  };
  if (guess.IsSingleChar() && code == 'j') {
    const bool ends_early =
        rows.below_baseline != 0 && bottom < (rows.baseline + 2 * rows.descender) / 3;
    return starts_below_capitals() || ends_early ? 50 : 100;
  }

  int percent = 100;
  const int32_t above_baseline =
      std::min(rows.baseline + 3, (rows.mean_line + 2 * rows.baseline) / 3);
  if ((kinds & kBottomMask) != 0 && (kinds & kBottomAboveBaseline) == 0 &&
      bottom < above_baseline && !CharClassTest(code, kRaisedOrLowered)) {
    if (bottom < rows.middle) return 0;
    percent = 50;
  } else if ((kinds & kBottomMask) == kBottomAtDescender) {
    const int32_t early = (rows.descender + 2 * rows.baseline) / 3;
    if (rows.below_baseline != 0 && bottom < early) percent = 50;
  } else if ((kinds & kBottomAtDescender) == 0 && rows.below_baseline != 0 &&
             bottom > rows.below_baseline) {
    percent = 8 * (bottom - top + 1) >= 100 * (bottom - rows.below_baseline) ? 80 : 50;
  }

  if ((kinds & kReachesTopLine) != 0 && (kinds & kTopNotAboveXLine) == 0 && top > rows.middle) {
    return percent / 2;
  }
  if ((kinds & kReachesTopLine) == kReachesTopLine) return percent;  // a t may be of any height
  if ((kinds & (kTopAtCapitalLine | kTopAboveCapital)) != 0) {
    return starts_below_capitals() ? percent / 2 : percent;
  }
  const bool starts_high = rows.above_mean_line != 0 && top <= rows.above_mean_line;
  return starts_high ? percent * 7 / 10 : percent;
}

// A stroke below the baseline is an underscore, which has the shape of a hyphen. One that is cut
// off a letter is still as wide as others, but no half of one.
bool IsUnderscore(const WordChunk& word, const Letter& letter, const Guess& guess,
                  const LetterRows& rows) {
  if (!guess.IsSingleChar() || !CharIsFlatStroke(guess.FirstCode()) ||
      letter.box.top <= rows.baseline) {
    return false;
  }
  return !letter.HasFlags(kCutLeft | kCutRight) ||
         4 * letter.box.Width() >= 3 * LetterWidthOf(word);
}

// The number of a note stands above the baseline and ends its word. Before that, a figure that
// stands high may be a part of a Y. A 0 may be a degree sign, and what is short an apostrophe.
bool IsOfNoteNumber(const WordChunk& word, const ReferenceBands& bands, const Letter& letter) {
  if (!FirstReadingIs(&letter, kDigit) || letter.Text() == "0") return false;
  if (bands.base.count == 0 || bands.x.count == 0) return false;
  const Rect& box = letter.box;
  const int32_t baseline = bands.base.value;
  return 3 * (baseline - box.bottom) > baseline - bands.x.value && box.top < bands.x.value &&
         2 * box.Height() >= baseline - box.top && word.box.right - box.right <= 3 * box.Height();
}

}  // namespace

void LetterBandCheck(WordChunk& word, Letter& first, int floor, const ReferenceBands& bands,
                     bool is_close, bool is_unmatched) {
  constexpr uint16_t kRaisedOrLoweredMarks = kRaisedReading | kLoweredReading;
  const int32_t usual_width = LetterWidthOf(word);
  bool previous_is_marked = false;
  for (Letter* letter = &first; letter != nullptr; letter = letter->next) {
    if (letter->HasFlags(kBandChecked)) continue;
    letter->flags |= kBandChecked;
    if (letter->HasFlags(kStackedPieces) && letter->combs == nullptr) continue;
    if (IsOfNoteNumber(word, bands, *letter) || IsVerseNumber(word, *letter) ||
        IsInRaisedPrint(word, letter->box) || IsInIndex(word, *letter)) {
      continue;
    }
    OfferReadingsByPlace(word, bands, *letter);
    const bool has_marked_neighbour =
        previous_is_marked && letter->next != nullptr && letter->HasFlags(kHasRaisedReading);
    for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
      if ((guess->marks & (kLoweredByBands | kRaisedOrLoweredMarks)) != 0) continue;
      if (MayStandAnywhere(*guess, *letter)) continue;
      const Reading reading{*guess, GuessExtentKinds(*guess, *letter),
                            LetterCorrectedTop(*letter, guess->Text()), letter->box.bottom};
      if (IsLoweredE(bands, reading) || IsLoneOldStyleOne(word, bands, *letter, reading)) continue;
      Judgement judgement(*guess);
      JudgeTop(word, bands, reading, judgement);
      if (reading.TopKind() == kTopBelowBaseline && guess->Text() == "_" &&
          3 * letter->box.Width() < 2 * usual_width) {
        judgement.Lower(0);
      }
      JudgeBottom(bands, reading, judgement);
      if (is_unmatched) JudgeSize(bands, reading, judgement);
      JudgeHalfLetter(bands, reading, has_marked_neighbour, judgement);
      if (guess->IsSingleChar() && guess->FirstCode() == kBulletMark &&
          (letter != &first || is_close)) {
        judgement.Lower(judgement.confidence() / 4);
      }
      judgement.Store(*guess);
    }
    Guess* lowered = SetAside(*letter, kLoweredByBands | kRaisedOrLoweredMarks);
    previous_is_marked = has_marked_neighbour;
    if (lowered == nullptr) continue;
    RescoredGuessesMerge(lowered, word, *letter, floor);
    previous_is_marked =
        letter->guesses != nullptr && (letter->guesses->marks & kRaisedOrLoweredMarks) != 0;
  }
}

void WordPartialBandCheck(WordChunk& word, int floor, const ReferenceBands& bands) {
  const TextLineRec* line = word.line;
  if (line == nullptr || line->first_word == line->last_word || bands.top.count == 0 ||
      bands.bottom.count == 0) {
    return;
  }
  const int32_t usual_height = SpacingOf(word).letter_height;
  if (word.box.Down() <= usual_height - (usual_height >> 3) - 1) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsInRaisedPrint(word, letter->box)) continue;
    OfferReadingsByPlace(word, bands, *letter);
    for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
      if ((guess->marks & kLoweredByBands) != 0 || MayStandAnywhere(*guess, *letter)) continue;
      const int kinds = GuessExtentKinds(*guess, *letter);
      Judgement judgement(*guess);
      if ((kinds & kTopKinds) == kTopNotAboveXLine) {
        judgement.Cut(bands.x.value - LetterCorrectedTop(*letter, guess->Text()),
                      bands.x.tolerance);
      }
      if ((kinds & kBottomKinds) == kBottomAboveBaseline) {
        judgement.Cut(letter->box.bottom - bands.base.lower_limit, bands.base.tolerance);
      }
      judgement.Store(*guess);
    }
    if (Guess* lowered = SetAside(*letter, kLoweredByBands)) {
      RescoredGuessesMerge(lowered, word, *letter, floor);
    }
  }
}

void LetterPositionCheck(const WordChunk& word, const ReferenceBands& bands, Letter& letter) {
  constexpr int kLeastXHeight = 5;
  if (letter.guesses == nullptr || bands.x.count == 0 || bands.base.count == 0 ||
      bands.base.value - bands.x.value + 1 < kLeastXHeight) {
    return;
  }
  const LetterRows rows(word, bands);
  letter.flags |= kPositionChecked;
  if (IsInRaisedPrint(word, letter.box)) {
    Guess* stop = LetterFindGuess(letter, ".");
    const bool is_cut = letter.HasFlags(kCutLeft | kCutRight);
    if (stop != nullptr && is_cut) LetterRemoveGuess(letter, stop);  // it's half of a dash
    return;
  }
  if (IsInIndex(word, letter)) return;
  OfferReadingsByPlace(word, bands, letter);
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (IsUnderscore(word, letter, *guess, rows)) GuessChangeText(*guess, "_");
    if (!IsMisplaced(*guess, letter, rows)) continue;
    GuessSetText(*guess, {});
    GuessSetConfidence(*guess, 0, 0);
  }
  if (letter.guesses->confidence == 0) return;

  const bool has_capitals_alone = (word.flags & kTopsFitUpperLine) != 0;
  bool has_changed = false;
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    const int code = guess->FirstCode();
    if (!IsJudgedByPlace(code) || CharIsOfBothCases(code) || MayStandAnywhere(*guess, letter)) {
      continue;
    }
    const int percent = !has_capitals_alone                 ? PlacePercent(*guess, letter, rows)
                        : CharClassTest(code, kSmallLetter) ? 50
                                                            : 100;
    if (percent == 100) continue;
    GuessSetConfidence(*guess, guess->confidence * percent / 100, 0);
    has_changed = true;
  }
  if (has_changed) LetterSortGuesses(letter);
}

}  // namespace dorvane
