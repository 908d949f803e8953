/*
 * Collects stroke widths and votes on slant and serifs from the confidently read letters of a
 * word. Where the classifier left both marks on a letter, these are its votes; the other letters
 * are cut into runs of ink and measured together by StrokeStyle, whose answer then speaks for all
 * letters that the marks didn't decide. The heights must be in the record before FontStyleEstimate
 * is called, because strokes are judged against them; without heights only marks and widths are
 * taken.
 */
#include "engine/words/measure/font_style.h"

#include <algorithm>
#include <array>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/words/measure/stroke_style.h"

namespace dorvane {
namespace {

constexpr int kPixel = 1024;  // stroke widths are in 1024ths of a pixel

// The first number is for italic or serif, the second against it, and the third counts the letters
// that voted.
constexpr FontVotes kFirst{1, 0, 1}, kSecond{0, 1, 1};

// Tall letters are measured on every 2nd, 4th, 8th... row and column.
int ScaleShift(int tallest) {
  // Up to a height of 1600, the shift leaves at most 100 rows: 250 falls into the third hundred,
  // gets shift 2 and keeps every 4th row. Beyond the table it is 8.
  constexpr std::array<int, 17> kShifts = {0, 0, 1, 2, 2, 3, 3, 3, 3, 4, 4, 4, 4, 4, 4, 4, 4};
  const auto hundreds = static_cast<size_t>((tallest + 99) / 100);
  return hundreds < kShifts.size() ? kShifts[hundreds] : 8;
}

void AddStrokeWidth(const Letter& letter, FontRecord& measured) {
  measured.stroke_weight.Add(letter.stroke_width * kPixel);
}

bool HasBothMarks(const Guess& guess) {
  return guess.style.italic != 0 && guess.style.serif != 0;
}

void AddMark(uint8_t mark, FontVotes& votes) {
  // A mark that is neither yes nor no adds nothing, not even to the count of voters.
  if (mark == kMarkYes) votes.Add(kFirst);
  if (mark == kMarkNo) votes.Add(kSecond);
}

// What the classifier has seen already.
void StyleFromMarks(const Letter& letter, FontRecord& measured) {
  AddMark(letter.guesses->style.italic, measured.slant);
  AddMark(letter.guesses->style.serif, measured.serif);
  AddStrokeWidth(letter, measured);
}

// The runs of its largest piece: dots and accents say nothing.
void TakeRuns(const Letter& letter, int shift, EngineVector<StrokeRun>& runs) {
  runs.clear();
  const Rect& box = letter.box;
  const Blob* tallest = nullptr;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Rect& piece = comb->blob->box;
    if (piece.left > box.right || piece.right < box.left) continue;
    if (tallest == nullptr || piece.Height() > tallest->box.Height()) tallest = comb->blob;
  }
  if (tallest == nullptr) return;
  const int top = std::max(tallest->box.top, box.top);
  for (const Span& span : tallest->spans) {
    // A span that reaches beyond the letter's box is dropped whole, not cut off. Rows are counted
    // from the top, so that the first one is kept at any shift.
    if (span.row < top || span.row > box.bottom || span.first < box.left || span.last > box.right ||
        (span.row - top) % (1 << shift) != 0) {
      continue;
    }
    const int left = (span.first - box.left) >> shift;
    const int right = (span.last + 1 - box.left) >> shift;
    // The right end is exclusive. At shift 2, columns 5 and 6 give left 1 and right 7 >> 2 = 1,
    // and the least width of one pixel saves the thin stroke.
    runs.push_back({left, std::max(right, left + 1), (span.row - top) >> shift});
  }
}

// Heights are those of the word's font, in the pixels that are measured.
struct Measuring {
  int shift;
  int x_height, capital_height;
  EngineVector<const Letter*> letters = {};  // whose strokes must tell
  FontVotes marks = {};                      // of slant, from letters whose serifs are unknown
  int decided = 0;                           // letters that need no measuring
};

int StyleOf(const Guess& guess) {
  // Several characters in one piece have no style of their own, so they are measured for all three
  // features.
  constexpr int kSeveralCharacters = kUprightStrokes | kTopSerifs | kBottomSerifs;
  return guess.IsSingleChar() ? CharStyleWord(guess.FirstCode()) : kSeveralCharacters;
}

// The height is taken from the last run, which relies on spans that are ordered by row.
void MeasureStrokes(const Measuring& measuring, StrokeStyle& strokes) {
  EngineVector<StrokeRun> runs;
  for (const Letter* letter : measuring.letters) {
    TakeRuns(*letter, measuring.shift, runs);
    if (runs.empty()) continue;
    const Guess& guess = *letter->guesses;
    const bool is_several = !guess.IsSingleChar();
    strokes.Add({.runs = runs,
                 .height = runs.back().row + 1,
                 .x_height = measuring.x_height,
                 .capital_height = measuring.capital_height,
                 .style = StyleOf(guess),
                 .care = is_several ? 0 : CharStyleCareWord(guess.FirstCode()),
                 .is_several = is_several});
  }
}

void AddMeasures(const Measuring& measuring, int letters, FontRecord& measured) {
  constexpr int kHeaviest = 35 * kPixel;
  StrokeStyle strokes;
  MeasureStrokes(measuring, strokes);
  // Of 8 letters with 3 decided, a clear answer adds 5 votes to its side and 5 to the count. An
  // unclear one raises only the count, which makes the lead weaker.
  const auto count = static_cast<uint32_t>(std::max(letters - measuring.decided, 0));
  // The mean comes from the full picture and must shrink like the runs: 12 pixels at shift 2
  // become 3.
  const int stroke_width = measured.stroke_weight.mean >> measuring.shift;
  const StyleVote italic = strokes.Italic();
  // Slant is settled first, because the judgement of serifs depends on it.
  const StyleVote serif = strokes.Serif(stroke_width > kHeaviest ? 0 : stroke_width, italic);
  const auto add = [count](StyleVote vote, FontVotes& votes) {
    votes.Add({vote == StyleVote::kYes ? count : 0, vote == StyleVote::kNo ? count : 0, count});
  };
  // When the strokes leave the slant open, the marks set aside by FontStyleEstimate vote with
  // their own number.
  if (italic == StyleVote::kUnclear && measuring.marks.third > 0) {
    measured.slant.Add(measuring.marks);
  } else {
    add(italic, measured.slant);
  }
  add(serif, measured.serif);
}

}  // namespace

void FontStyleEstimate(const WordChunk& word, int letters, int tallest, FontRecord& measured) {
  constexpr int kLowestMeasured = 10;
  const int shift = ScaleShift(tallest);
  int x_height = measured.third_height.mean >> shift;
  int capital_height = measured.big_height.mean >> shift;
  const bool has_heights = x_height > 0 || capital_height > 0;
  // Each height can stand in for the other: an x-height of 20 gives capitals of 30, and capitals
  // of 30 give an x-height of 21. If both are missing, both stay 0.
  if (capital_height <= 0) capital_height = x_height * 15 / 10;
  if (x_height <= 0) x_height = capital_height * 7 / 10;

  Measuring measuring{shift, x_height, capital_height};
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr || guess->confidence < kConfidentForFont ||
        !CharClassTest(guess->FirstCode(), kLetterOrDigit)) {
      continue;
    }
    if (!has_heights) {
      if (HasBothMarks(*guess)) {
        StyleFromMarks(*letter, measured);
      } else {
        AddStrokeWidth(*letter, measured);
      }
      continue;
    }
    if ((guess->marks & (kRaisedReading | kLoweredReading)) != 0) continue;
    // A letter without combs has no ink to measure. It counts as decided even without marks, so
    // that the measured answer isn't extended to it.
    if (HasBothMarks(*guess) || letter->combs == nullptr) {
      StyleFromMarks(*letter, measured);
      ++measuring.decided;
      continue;
    }
    AddStrokeWidth(*letter, measured);
    if (guess->IsSingleChar()) AddMark(guess->style.italic, measuring.marks);
    // Letters that are too low or have no style to look for aren't measured, but they stay among
    // those the answer speaks for.
    if (StyleOf(*guess) != 0 && letter->box.Height() >= kLowestMeasured) {
      measuring.letters.push_back(letter);
    }
  }
  if (!measuring.letters.empty()) AddMeasures(measuring, letters, measured);
}

}  // namespace dorvane
