#include "engine/words/settle/marks_by_place.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/number_characters.h"
#include "engine/lines/worn_dot.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/records/letter_choice.h"
#include "engine/words/records/word_records.h"
#include "engine/zones/letter_cells.h"

namespace dorvane {
namespace {

// --- An "i" that reads as a stroke ---

// Only a letter that other readings than "i" take for a stroke. Turkish has one without a dot.
bool OthersReadStroke(const Letter& letter) {
  constexpr std::string_view kStrokes = "1Il|";
  constexpr int kDotlessI = 0xFD;
  const bool is_turkish = StatusGet(StatusWord::kCodePage) == kTurkishCodePage;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    const int code = guess->FirstCode();
    if (!guess->IsSingleChar() || code == 'i' || (is_turkish && code == kDotlessI)) continue;
    return kStrokes.find(guess->text[0]) != std::string_view::npos;
  }
  return false;
}

// There is white between a dot above the mean line and the rest.
bool DotAboveStrokeTest(const Letter& letter, const ReferenceBands& bands) {
  const Rect& box = letter.box;
  const int32_t height = box.Height(), width = box.Width();
  if (width == 0 || 2 * height < 5 * width) return false;
  if (bands.descender.count != 0 && box.bottom > (bands.base.value + bands.descender.value) / 2) {
    return false;
  }
  const int32_t half = (bands.x.value - bands.cap.value) >> 1;
  const int32_t highest = bands.x.value - half, lowest = bands.x.value + (half >> 1);
  if (box.top >= highest) return false;
  const int32_t first = std::max(highest - box.top, 0);
  const int32_t last = std::min(lowest - box.top, height - 1);
  if (first >= last) return false;

  EngineVector<int32_t> ink(static_cast<size_t>(height));
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    for (const Span& span : comb->blob->spans) {
      if (span.row < box.top || span.row > box.bottom) continue;
      ink[static_cast<size_t>(span.row - box.top)] += span.last - span.first + 1;
    }
  }
  const int32_t thin = letter.stroke_width / 3;
  int32_t gap = first;
  while (gap <= last && ink[static_cast<size_t>(gap)] > thin) ++gap;
  if (gap > last || gap == 0) return false;
  const int32_t widest = *std::max_element(ink.begin(), ink.begin() + gap);
  return widest != 0 && 5 * (gap - 1) <= 9 * widest;
}

// --- Underscores ---

// Their shape is that of a hyphen, or of a tilde where they are bent.
void MakeUnderscores(WordChunk& word, const ReferenceBands& bands) {
  if (bands.base.count == 0) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->box.top <= bands.base.lower_limit ||
        !(CharIsFlatStroke(letter->guesses->FirstCode()) || letter->Text() == "~")) {
      continue;
    }
    GuessChangeText(*letter->guesses, "_");
  }
}

void KeepOnly(Letter& letter, Guess* guess) {
  LetterDetachGuess(letter, guess);
  LetterFreeGuesses(letter);
  letter.guesses = guess;
}

// --- Bars and slashes ---

// What hangs below its line is rather a bar or a rule than an I, an l or a 1, and what leans by
// itself between upright words is a slash. Which it is, the page decides (look_alike_judge.h).
void PreferMarks(WordChunk& word) {
  const auto is_upright = [](const WordChunk* other) {
    return other != nullptr && !WordIsItalic(*other);
  };
  const bool is_alone = word.letters != nullptr && word.letters->next == nullptr;
  if (is_alone && LeansFar(*word.letters) && OthersReadStroke(*word.letters) &&
      is_upright(word.previous) && is_upright(word.next)) {
    ReadAs(*word.letters, '/');
  }
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* bar = LetterFindGuess(*letter, "|");
    const int32_t height = letter->box.Height();
    const bool is_thin = 6 * letter->box.Width() <= height;
    if (bar == nullptr || letter->piece_count > 1 || !is_thin || !OthersReadStroke(*letter)) {
      continue;
    }
    const std::optional<int32_t> baseline = BaselineUnder(*word.line, *letter);
    if (baseline && letter->box.bottom - *baseline > height / 10 + 1) {
      LetterMakeFirstGuess(*letter, bar, 0);
    }
  }
}

// --- Daggers ---

// "edition†": it hangs below the baseline, while a t, an upright f and a plus sign stand on it. A t
// of plain strokes looks like a dagger, too.
void SettleDaggers(WordChunk& word) {
  static constexpr std::string_view kLikeDagger = "ft+";
  const auto is_like_dagger = [](const Guess& guess) {
    return guess.IsSingleChar() && kLikeDagger.find(guess.text[0]) != kLikeDagger.npos;
  };
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Guess* dagger = LetterFindGuess(*letter, CodeText(kDagger));
    if (dagger == nullptr || LeansFar(*letter)) continue;
    Guess* other = letter->guesses;
    while (other != nullptr && !is_like_dagger(*other)) other = other->next;
    const std::optional<int32_t> baseline = BaselineUnder(*word.line, *letter);
    if (!baseline) continue;
    const int32_t depth = letter->box.bottom - *baseline;
    if (other == letter->guesses && 8 * depth > letter->box.Height()) {
      LetterPreferGuess(*letter, dagger, letter->guesses, kDagger);
    } else if (dagger == letter->guesses && word.letters->next != nullptr &&
               8 * std::abs(depth) <= letter->box.Height()) {
      LetterPreferGuess(*letter, other, dagger, other != nullptr ? other->FirstCode() : 't');
    }
  }
}

// --- The numbers of notes ---

bool IsRaisedZero(const Letter& letter) {
  return letter.Text() == CodeText(kDegreeSign) || letter.Text() == CodeText(kMasculineOrdinal);
}

// What the letter is if it's a figure; 0 when it looks like none. A bold 8 is as dark as a stroke,
// and a 6 may look like a ring, but neither reads as a 1 or a 0.
char FigureOf(const Letter& letter) {
  const std::string_view text = letter.Text();
  const bool is_stroke = text == "'" || text == CodeText(kClosingSingleQuote);
  const char like = is_stroke ? '1' : IsRaisedZero(letter) ? '0' : char{0};
  if (like == 0 && (!letter.HasFlags(kHasRaisedReading) || text == "[" || text == "]")) return 0;
  if (like != 0 && LetterFindGuess(letter, {&like, 1}) != nullptr) return like;
  const Guess* figure = FindOfClass(letter, kDigit);
  return figure != nullptr ? figure->text[0] : like;
}

// --- Letters without their hairlines ---

// A real backslash is as tall as a capital.
bool IsLowBackslash(const TextLineRec& line, const Letter& letter) {
  if (letter.guesses == nullptr || letter.guesses->FirstCode() != '\\' ||
      line.estimate == nullptr ||
      7 * letter.box.Height() > 6 * EstimateBodyHeight(*line.estimate)) {
    return false;
  }
  const std::optional<int32_t> baseline = BaselineUnder(line, letter);
  return baseline && 4 * std::abs(*baseline - letter.box.bottom) <= letter.box.Height();
}

// In faint print, all that is left of a v is \, and of a w \\.
void MakeVs(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!IsLowBackslash(*word.line, *letter)) continue;
    Letter* next = letter->next;
    int confidence = letter->guesses->confidence;
    const bool is_w = next != nullptr && IsLowBackslash(*word.line, *next) &&
                      next->box.left - letter->box.right < letter->box.Width();
    if (is_w) {
      confidence = std::min(confidence, int{next->guesses->confidence});
      letter = WordMergeLettersAs(word, letter, next, "w", confidence + 1);
    } else {
      GuessInsertCode(*letter, 'v', confidence + 1, kFromClassifier);
      GuessInsertCode(*letter, 'y', confidence, kFromClassifier);
    }
  }
}

// --- Letters that have filled in ---

// A typed e without its opening looks like a full stop or a bullet, but is as high as an x. What it
// is must be told by the word.
void MakeFilledLetters(WordChunk& word) {
  constexpr std::string_view kRoundLetters = "eaosc";  // those that fill in most first
  if (std::ranges::none_of(kRoundLetters, CharIsKnown)) return;
  const int32_t x_height = XHeightOf(word);
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    const int32_t height = letter->box.Height();
    const bool is_dot = letter->Text() == "." || letter->FirstCode() == kBulletMark;
    if (!is_dot || x_height == 0 || 4 * height < 3 * x_height) continue;
    // The x of a line that has little but full stops may be one of them.
    const auto is_letter_beside = [height](const Letter* other) {
      return FirstReadingIs(other, kLetterClass) && other->box.Height() < 2 * height;
    };
    if (!is_letter_beside(before) && !is_letter_beside(letter->next)) continue;
    int confidence = letter->guesses->confidence;
    LetterFreeGuesses(*letter);
    for (const char round : kRoundLetters) {
      GuessInsertCode(*letter, round, confidence--, kFromClassifier);
    }
  }
}

// --- Marks on the baseline ---

// A full stop may reach a little below the baseline, but is no longer than wide, nor does it lean.
bool HangsFromBaseline(const TextLineRec& line, const Letter& letter) {
  const int32_t height = letter.box.Height();
  if (line.estimate == nullptr || (height <= letter.box.Width() + 1 && !LeansFar(letter))) {
    return false;
  }
  if (16 * height > 9 * EstimateBodyHeight(*line.estimate)) return false;
  const ReferenceValue baseline = EstimateValueAt(kBaseline, *line.estimate, letter.box.left);
  return baseline.weight > 0 && letter.box.top <= baseline.value &&
         5 * (letter.box.bottom - baseline.value) > height;
}

// In some fonts they are straight strokes, and everywhere they look like apostrophes. Those that
// are printed in dots look like an r, which no number has.
void MakeCommas(WordChunk& word) {
  const auto may_be_comma = [](const Letter* before, const Letter& letter) {
    const int code = letter.guesses != nullptr ? letter.guesses->FirstCode() : 0;
    return code == '\'' || code == kOpeningSingleQuote || code == kClosingSingleQuote ||
           code == '/' || OthersReadStroke(letter) ||
           (code == 'r' && FirstReadingIs(before, kDigit) && FirstReadingIs(letter.next, kDigit)) ||
           (code == kRejectedCode && LetterFindGuess(letter, ","));
  };
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (!may_be_comma(before, *letter) || !HangsFromBaseline(*word.line, *letter)) continue;
    GuessInsert(*letter, ",", nullptr, letter->guesses->confidence + 1, kFromClassifier);
  }
}

// In worn print a bar may read as a comma, but that is no taller than small letters.
void MakeStrokes(WordChunk& word) {
  if (word.line->estimate == nullptr) return;
  const int32_t body = EstimateBodyHeight(*word.line->estimate);
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->Text() != "," || body == 0 || 8 * letter->box.Height() < 7 * body ||
        !StandsOnBaseline(*word.line, *letter)) {
      continue;
    }
    const int confidence = letter->guesses->confidence;
    for (const char stroke : {'l', '1', 'I'}) {
      GuessInsertCode(*letter, stroke, confidence + 1, kFromClassifier);
    }
  }
}

// About as high as wide, and nearly full of ink. Nothing else on a baseline is so small and so
// plain.
bool IsSolidDot(const TextLineRec& line, const Letter& letter) {
  const int32_t width = letter.box.Width(), height = letter.box.Height();
  if (line.estimate == nullptr) return false;
  const int32_t body = EstimateBodyHeight(*line.estimate);
  const bool is_square = 4 * std::abs(width - height) <= std::max(width, height);
  if (3 * height > body || !is_square) return false;
  const int64_t ink = LetterPixelCount(letter), area = int64_t{width} * height;
  return 10 * ink >= 7 * area && ink <= area;
}

// Small dots read as bullets, apostrophes and plus signs, too, and worn ones as dirt; those on the
// baseline are none.
void MakeFullStops(WordChunk& word) {
  constexpr int kSure = 700;
  const Estimate* estimate = word.line->estimate;
  const int32_t body = estimate != nullptr ? EstimateBodyHeight(*estimate) : 0;
  const auto may_be_full_stop = [body](const Letter& letter) {
    const int code = letter.guesses != nullptr ? letter.guesses->FirstCode() : 0;
    return code == kBulletMark || (code == '+' && 3 * letter.box.Height() <= body) ||
           (code == kRejectedCode && LetterFindGuess(letter, ".") != nullptr &&
            !FirstReadingIs(letter.next, kSmallLetter)) ||
           (code == '\'' && letter.box.Height() <= letter.box.Width() + 1);
  };
  const bool is_alone = word.letters != nullptr && word.letters->next == nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const bool is_sure = letter->guesses != nullptr && letter->guesses->confidence >= kSure &&
                         !ReadsAsStroke(letter);  // none is so low
    const bool is_dot = !is_alone && !is_sure && IsSolidDot(*word.line, *letter);
    if ((!is_dot && !may_be_full_stop(*letter)) || !StandsOnBaseline(*word.line, *letter)) continue;
    if (is_dot) {
      const int confidence = std::max(kSure, LetterTopConfidence(letter) + 1);
      GuessInsert(*letter, ".", nullptr, confidence, kFromClassifier);
      continue;
    }
    Guess* full_stop = LetterFindGuess(*letter, ".");
    if (is_alone && full_stop == nullptr) continue;
    LetterPreferGuess(*letter, full_stop, letter->guesses, '.');
  }
}

// An underscore lies below the baseline.
void MakeDashes(WordChunk& word) {
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr || letter->guesses->FirstCode() != '_') continue;
    const std::optional<int32_t> baseline = BaselineUnder(*word.line, *letter);
    if (!baseline || letter->box.bottom >= *baseline) continue;
    LetterPreferGuess(*letter, FindOfClass(*letter, kHyphenMark), letter->guesses, '-');
  }
}

// Hyphens of small type may be so short that they look like dots, but within a word no dot is as
// wide. Worn ones are as uneven as a tilde, but look like a hyphen, too, as none does in "Fig.~1".
bool MayBeHyphen(const Letter& letter) {
  const int code = letter.guesses != nullptr ? letter.guesses->FirstCode() : 0;
  if (code != '~') {
    return (code == kMiddleDot || code == kBulletMark) &&
           5 * letter.box.Width() > 6 * letter.box.Height();
  }
  const Guess* guess = letter.guesses;
  while (guess != nullptr && !CharIsFlatStroke(guess->FirstCode())) guess = guess->next;
  return guess != nullptr;
}

void MakeHyphens(WordChunk& word) {
  const Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; before = letter, letter = letter->next) {
    if (MayBeHyphen(*letter) && FirstReadingIs(before, kLetterOrDigit | kHyphenMark) &&
        FirstReadingIs(letter->next, kLetterOrDigit)) {
      LetterPreferGuess(*letter, FindOfClass(*letter, kHyphenMark), letter->guesses, '-');
    }
  }
}

}  // namespace

void TellMarksByPlace(WordChunk& word, const ReferenceBands& bands) {
  MakeUnderscores(word, bands);
  if (word.line == nullptr) return;
  PreferMarks(word);
  SettleDaggers(word);
  MakeVs(word);
  MakeFilledLetters(word);
  MakeCommas(word);
  MakeStrokes(word);
  MakeFullStops(word);
  MakeDashes(word);
  MakeHyphens(word);
}

void ReadTouchingUnderscores(WordChunk& word) {
  if (word.letters == nullptr || word.letters->next == nullptr || word.line == nullptr) return;
  const int32_t usual_width = SpacingOf(word).letter_width;
  const int32_t x_height = XHeightOf(word);
  EngineVector<Letter*> wide;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const int32_t width = letter->box.Width();
    const bool is_double =
        width > 2 * usual_width && 5 * width > 7 * x_height && 2 * width < 7 * usual_width;
    if (is_double && letter->Text() == "_") wide.push_back(letter);
  }
  if (wide.size() != 2) return;  // pieces of a rule
  for (Letter* letter : wide) LetterReadAs(*letter, "__", kFromVerification);
}

void ReadStarsOfMask(WordChunk& word) {
  std::string text;  // a character for each letter
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    text += letter->Text().size() == 1 ? letter->Text()[0] : ' ';
  }
  size_t masked = CountMasked(text);
  if (masked == 0) return;
  const Letter* star = word.letters;
  while (star->Text() != "*") star = star->next;
  for (Letter* letter = word.letters; masked > 0; letter = letter->next, --masked) {
    if (letter->Text() == "*") {
      star = letter;
    } else if (StandAlike(letter->box, star->box, star->box.Height() / 4 + 1)) {
      LetterReadAs(*letter, "*", kFromVerification);
    }
  }
}

void ReadStrokesWithDots(WordChunk& word, const ReferenceBands& bands) {
  if (StatusGet(StatusWord::kCodePage) == kGreekCodePage || bands.base.count == 0 ||
      bands.x.count == 0 || bands.cap.count == 0) {
    return;
  }
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->combs == nullptr || !OthersReadStroke(*letter) || letter->guesses->Text() == "i" ||
        !DotAboveStrokeTest(*letter, bands)) {
      continue;
    }
    const Guess* known = LetterFindGuess(*letter, "i");
    const Guess& like = known != nullptr ? *known : *letter->guesses;
    const StyleMarks style = like.style;
    Guess* inserted =
        GuessInsert(*letter, "i", &style, letter->guesses->confidence + 1, like.sources);
    if (inserted != nullptr) inserted->marks |= kGuessLearnt;
  }
}

void MakeRaisedFigures(WordChunk& word) {
  const auto is_figure_beside = [](const Letter* figure, const Letter& letter) {
    return figure != nullptr && (FirstReadingIs(figure, kDigit) || IsRaisedZero(*figure)) &&
           StandAlike(figure->box, letter.box, letter.box.Height() / 8 + 1);
  };
  const Letter* previous = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; previous = letter, letter = letter->next) {
    const char figure = FigureOf(*letter);
    if (figure == 0 || FirstReadingIs(letter, kDigit) ||
        !(is_figure_beside(previous, *letter) || is_figure_beside(letter->next, *letter))) {
      continue;
    }
    Guess* reading = letter->guesses;
    if (GuessChangeText(*reading, {&figure, 1})) KeepOnly(*letter, reading);
  }
}

void ReadTicks(WordChunk& word) {
  const auto is_like_tick = [](const Letter& letter) {
    constexpr std::string_view kLikeTick = "1Iil|/\\vVyYJ-~'`.,\x95";
    const std::string_view text = letter.Text();
    return text.empty() || letter.FirstCode() == kRejectedCode ||
           (text.size() == 1 && kLikeTick.find(text[0]) != kLikeTick.npos);
  };
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    Letter* last = nullptr;  // it may have been cut into its strokes
    Rect box;
    for (Letter* part = letter;
         part != nullptr && is_like_tick(*part) && StandsInTickBox(BoxOnPage(word, part->box));
         part = part->next) {
      BoxUnion(box, part->box);
      last = part;
    }
    if (last == nullptr) continue;
    // No stroke of a letter or a figure is so wide.
    if (3 * box.Width() < 2 * box.Height()) {
      letter = last;
    } else {
      letter = WordMergeLettersAs(word, letter, last, "x", LetterTopConfidence(letter));
    }
  }
}

void ReadListMark(WordChunk& word) {
  constexpr int kClear = 400;
  const Blob* const ink = word.blobs;
  if (ink == nullptr || ink->next != nullptr || word.letters == nullptr ||
      word.previous != nullptr || word.next == nullptr || !CharIsKnown(kBulletMark)) {
    return;
  }
  const int32_t width = ink->box.Width(), height = ink->box.Height();
  if (5 * width < 4 * height || 5 * height < 4 * width || 3 * height < XHeightOf(word)) return;
  if (3 * (word.next->box.left - word.box.right) < height) return;  // "V E0514" is one code
  const bool is_square = 8 * int64_t{ink->pixel_count} > 7 * int64_t{width} * height;
  const auto is_unlike_letters = [is_square](const Letter& letter) {
    constexpr std::string_view kLikeTick = "1Il|vVz";
    const std::string_view text = letter.Text();
    return LetterTopConfidence(&letter) < kClear &&
           (is_square || text.empty() || letter.FirstCode() == kRejectedCode ||
            (text.size() == 1 && kLikeTick.find(text[0]) != kLikeTick.npos));
  };
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!is_unlike_letters(*letter)) return;
  }
  // A tick may have been cut into its strokes.
  WordMergeLettersAs(word, word.letters, LastLetter(word), CodeText(kBulletMark),
                     LetterTopConfidence(word.letters));
}

void ReadDotBetweenWords(WordChunk& word) {
  const Blob* const dot = word.blobs;
  const LineReferences& line = word.line->references;
  if (dot == nullptr || dot->next != nullptr || LetterTopConfidence(word.letters) == 0 ||
      word.previous == nullptr || word.next == nullptr || !line.is_known ||
      !CharIsKnown(kMiddleDot)) {
    return;
  }
  Rect before = word.previous->box, behind = word.next->box;
  before.bottom = behind.bottom = line.baseline;  // some letters hang below it
  if (!PartsWords(dot->box, dot->pixel_count, before, behind, line)) return;
  GuessChangeText(*word.letters->guesses, CodeText(kMiddleDot));
  word.flags |= kWordFinished | kMatchedLexicon;
}

}  // namespace dorvane
