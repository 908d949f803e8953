/*
 * Gives a word its font number and carries the font's slant and serifs back to the word's letters.
 * InheritWordFont looks at the fonts beside the word and in the line before, measures the letters
 * into a FontRecord, lets FontChoose decide, adds the measures to the chosen font and has
 * ApplyFontStyle mark the readings. A word that stays undecided before the final run gets no
 * kFontPassDone, so a later run isn't turned away; the final run accepts weaker evidence.
 * LineFontPass keeps a font that still matches and otherwise starts a final run for the word.
 */
#include "engine/words/measure/word_font.h"

#include <algorithm>
#include <cstdlib>

#include "engine/classify/character_codes.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/measure/font_choice.h"
#include "engine/words/measure/font_style.h"
#include "engine/words/measure/type_slant.h"

namespace dorvane {
namespace {

// Raised and lowered readings stay out of the measures, except in the last resort of
// FontStatsOfWord, which takes whatever has a reading.
bool IsUsable(const Guess& guess) {
  return (guess.marks & (kRaisedReading | kLoweredReading)) == 0;
}

// --- Measures of a word ---

// Letters as high as capitals, x-high ones and those with a descender are measured apart. What
// reaches no such height for sure counts as a capital where there is nothing better.
void AddHeight(const Letter& letter, bool takes_doubtful, FontRecord& measured) {
  enum Reach { kNot, kPerhaps, kSurely };
  constexpr uint32_t kTops = kTopMask & ~uint32_t{kTopAboveCapital};
  Reach top = kNot, bottom = kNot;
  for (const char character : letter.guesses->Text()) {
    const int code = static_cast<uint8_t>(character);
    const uint32_t top_kind = CharExtentGet(code, kTops);
    const uint32_t bottom_kind = CharExtentGet(code, kBottomMask);
    if ((top_kind & kTopAtCapitalLine) != 0) {
      // A character that may end at another line as well is only kPerhaps. Among several
      // characters the surest one counts.
      top = std::max(top, top_kind == kTopAtCapitalLine ? kSurely : kPerhaps);
    }
    if (bottom_kind == kBottomAtDescender) bottom = kSurely;
    if (bottom_kind == kBottomUndecided) bottom = std::max(bottom, kPerhaps);
  }
  const int height = letter.box.Height();
  // Heights from x-line to descender are wanted here. A letter that may also reach the capital
  // line gives up a quarter: 40 rows count as 30. With stacked pieces the box is no such measure,
  // and the letter is left to the doubtful ones below.
  if (bottom == kSurely && !letter.HasFlags(kStackedPieces)) {
    measured.small_height.Add(top == kNot ? height : height - height / 4);
  } else if (bottom == kNot && top == kNot) {
    measured.third_height.Add(height);
  } else if ((bottom == kNot && top == kSurely) || takes_doubtful) {
    measured.big_height.Add(height);
  }
}

// Letters of ordinary print may stand at even distances in a short line, so only a line whose
// characters all have their places tells of a fixed pitch.
void AddPitch(const TextLineRec& line, FontVotes& pitch) {
  const auto add = [&pitch](const LineSpacing& spacing) {
    if (spacing.is_typed) pitch.Add({1, 0, 1});
    if (spacing.line_class == kProportionalLine) pitch.Add({0, 1, 1});
  };
  add(line.spacing);
  // A line that is surely proportional needs no second opinion. For others a neighbour votes too:
  // the line before, or the one after if that is missing or undecided.
  if (line.spacing.line_class == kProportionalLine) return;
  const TextLineRec* neighbour = line.previous;
  if (neighbour == nullptr || neighbour->spacing.line_class == kUndecidedLine) {
    neighbour = line.next;
  }
  if (neighbour != nullptr) add(neighbour->spacing);
}

void AddWidth(const TextLineRec* line, const Letter& letter, FontRecord& measured) {
  const int code = letter.guesses->FirstCode();
  const uint32_t shape = CharShapeGet(code, kNarrow | kOrdinaryWidth | kWide);
  if (shape != 0) {
    const size_t width_class = (shape & kNarrow) != 0 ? 2 : (shape & kOrdinaryWidth) != 0 ? 1 : 0;
    measured.widths[width_class].Add(letter.box.Width());
  }
  // This runs once for each letter measured, so a long word weighs more in the pitch votes than a
  // short one.
  if (line != nullptr) AddPitch(*line, measured.pitch);
}

// False when no letter has a height that is sure: nobody knows how high an i or a t is. The heights
// are then those of all letters and digits or, without any, of all marks.
bool FontStatsOfWord(const WordChunk& word, bool takes_all, FontRecord& measured) {
  const auto for_usable = [&word](int least_confidence, auto add) {
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      const Guess* guess = letter->guesses;
      if (guess != nullptr && guess->confidence >= least_confidence && IsUsable(*guess) &&
          CharClassTest(guess->FirstCode(), kLetterOrDigit)) {
        add(*letter);
      }
    }
  };
  // Only this pass adds widths and pitch. The ones below add heights alone, so nothing is counted
  // twice.
  for_usable(takes_all ? 0 : kConfidentForFont, [&](const Letter& letter) {
    AddHeight(letter, takes_all, measured);
    AddWidth(word.line, letter, measured);
  });
  if (measured.HeightSamples() > 0) return true;
  for_usable(0, [&](const Letter& letter) { AddHeight(letter, true, measured); });
  if (measured.HeightSamples() > 0) return false;
  // Reached when no usable letter or digit gave a height, as in a word of marks. AddHeight reads
  // the first guess, hence the test for null.
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses != nullptr) AddHeight(*letter, true, measured);
  }
  return false;
}

// --- The fonts around a word ---

int FontInLine(const WordChunk& word, const WordChunk* other) {
  return other != nullptr && other->line == word.line ? other->font_id : 0;
}

int NearestFont(const WordChunk& word, const WordChunk* from, WordChunk* WordChunk::*onward) {
  for (; from != nullptr && from->line == word.line; from = from->*onward) {
    if (from->font_id != 0) return from->font_id;
  }
  return 0;
}

// 0 where the words on both sides differ.
int NeighbourFont(const WordChunk& word, bool is_last) {
  const int before = FontInLine(word, word.previous);
  const int after = FontInLine(word, word.next);
  int font = 0;
  // Fonts 3 and 3 give 3, 3 and 0 give 3, but 3 and 5 give 0.
  if (before == after || after == 0) {
    font = before;
  } else if (before == 0) {
    font = after;
  }
  if (font != 0 || !is_last) return font;
  // The next word is skipped, for it has no font or is at odds with the previous one. The way back
  // does begin at the previous word, so in such a conflict its font wins if none is found further
  // on.
  if (word.next != nullptr) font = NearestFont(word, word.next->next, &WordChunk::next);
  return font != 0 ? font : NearestFont(word, word.previous, &WordChunk::previous);
}

int FontOfLineBefore(const WordChunk& word) {
  const TextLineRec* line = word.line != nullptr ? word.line->previous : nullptr;
  if (line == nullptr) return 0;
  for (const WordChunk* other = line->first_word; other != nullptr; other = other->next) {
    // The first word with a font decides, even if its number is below kFirstFont; the search
    // doesn't go on to a better one.
    if (other->font_id != 0) return other->font_id >= kFirstFont ? other->font_id : 0;
  }
  return 0;
}

// --- What a font says of its words ---

// 1 when the first of two votes wins clearly, -1 when the second does.
int ClearLead(const FontVotes& votes) {
  // Against no votes it takes 2, against 4 it takes 8 (more than 4 + 2 + 1). Anything closer is no
  // lead and leaves the marks as they are.
  const auto wins = [](uint32_t a, uint32_t b) { return a > b + b / 2 + 1; };
  return wins(votes.first, votes.second) ? 1 : wins(votes.second, votes.first) ? -1 : 0;
}

void SetMark(int lead, uint8_t& mark) {
  if (lead != 0) mark = lead > 0 ? kMarkYes : kMarkNo;
}

// Puts "/" first among the readings of a stroke that leans, with 2 more confidence than the
// reading it replaces. Readings from the host are left alone, and a "/" that nobody proposed is
// added only if the letter leans far.
void PreferSlash(Letter& letter) {
  const bool is_hosts = (letter.guesses->sources & kFromHost) != 0;
  if (is_hosts || letter.guesses->style.italic != kMarkYes || !MayBeSlash(letter)) return;
  const int confidence = std::min(letter.guesses->confidence + 2, kFullConfidence);
  Guess* slash = LetterFindGuess(letter, "/");
  if (slash == nullptr && LeansFar(letter)) slash = GuessInsert(letter, "/", nullptr, 0, 0);
  if (slash == nullptr) return;
  GuessSetConfidence(*slash, confidence, kFromFontPass);
  // The guess has to leave the list before its `next` is overwritten; otherwise the list would
  // lose its rest or run in a circle.
  LetterDetachGuess(letter, slash);
  slash->next = letter.guesses;
  letter.guesses = slash;
}

// Between two marks the type stays the same, but "--file=NAME" has two. There its letters tell, and
// a single stroke that leans in upright print is a slash.
void ApplyFontStyle(WordChunk& word, int font) {
  constexpr int kClear = 2;
  const FontRecord* record = FontRecordGet(font);
  if (record == nullptr) return;
  const int italic = ClearLead(record->slant);
  const int serif = ClearLead(record->serif);
  // Taken before the loop, which overwrites the marks that this sum is made of.
  const int in_word = SlantOf(word.letters, nullptr);
  const int least_upright = italic > 0 ? kClear : 1;  // some letters of italics look upright
  for (Letter* first = word.letters; first != nullptr;) {
    Letter* const end = EndOfRun(*first);
    const int own = SlantOf(first, end);
    // The run's own letters come first, then the whole word, then the font. In an italic font a
    // sum of -1 isn't enough for upright, -2 is.
    const bool is_upright = own != 0       ? own <= -least_upright
                            : in_word != 0 ? in_word < 0
                                           : italic < 0;
    const bool is_part = first != word.letters || end != nullptr;
    // Only a run that is part of the word can overrule the font, and only with a lead of 2. A word
    // without marks is one run and follows the font.
    const int slant = is_part && std::abs(own) >= kClear ? own : italic;
    for (; first != end; first = first->next) {
      if (first->guesses == nullptr) continue;
      // Must come before SetMark: it asks how the letter itself was seen to lean, and that mark is
      // about to be replaced. The marks then go to the slash if it has become the first reading.
      if (is_upright) PreferSlash(*first);
      SetMark(slant, first->guesses->style.italic);
      SetMark(serif, first->guesses->style.serif);
    }
  }
  if (italic != 0) word.italic = static_cast<int8_t>(italic);
  if (serif != 0) word.serif = static_cast<int8_t>(serif);
}

// --- The pass ---

struct LetterCounts {
  int letters = 0;
  int confident = 0;
  int usable = 0;      // of these
  int characters = 0;  // letters and digits in them
  int tallest = 0;
};

// Characters are counted in raised and lowered readings too, and the tallest letter is sought
// among all, whatever their confidence.
LetterCounts CountLetters(const WordChunk& word, bool takes_all) {
  LetterCounts counts;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++counts.letters;
    counts.tallest = std::max(counts.tallest, letter->box.Height());
    const Guess* guess = letter->guesses;
    if (guess == nullptr || (!takes_all && guess->confidence < kConfidentForFont)) continue;
    ++counts.confident;
    if (IsUsable(*guess)) ++counts.usable;
    for (const char character : guess->Text()) {
      if (CharClassTest(static_cast<uint8_t>(character), kLetterOrDigit)) ++counts.characters;
    }
  }
  return counts;
}

void TakeFont(WordChunk& word, int font) {
  word.font_id = static_cast<uint16_t>(font);
  word.flags |= kFontPassDone;
}

}  // namespace

void InheritWordFont(WordChunk*& word_ref, RunMode mode) {
  WordChunk& word = *word_ref;
  const bool is_last = mode == kFinalRun;
  // The final run passes over both flags, so it also decides words that already have a font.
  if (!is_last && ((word.flags & kFontPassDone) != 0 ||
                   ((word.flags & kVerdictOpen) != 0 && !PageIsCoarse()))) {
    return;
  }
  // Such a word is judged by itself: fonts around it are ignored, and its letters count whatever
  // their confidence.
  const bool takes_all = (word.flags & kSpecialOrJoined) != 0;
  int neighbour_font = takes_all ? 0 : NeighbourFont(word, is_last);
  int likely_font = neighbour_font;
  if (neighbour_font == 0 && !takes_all) likely_font = FontOfLineBefore(word);
  if (neighbour_font == 1) neighbour_font = likely_font = 0;  // beside the text that is read
  // Takes the font unmeasured: the word adds nothing to the font's record, and its readings keep
  // their marks.
  if (likely_font != 0 && (word.marks & kLeaderWord) != 0) {
    TakeFont(word, likely_font);
    return;
  }

  LetterCounts counts = CountLetters(word, takes_all);
  // More than half must be confident: 4 of 7, and also 4 of 6. A word without letters ends here as
  // well.
  if (!is_last && counts.confident <= counts.letters / 2) return;
  // Only the usable letters are counted anew; the number of characters remains that of the
  // confident ones.
  if (counts.usable == 0 && is_last) counts.usable = CountLetters(word, true).usable;
  int font = kFirstFont;
  if (counts.usable > 0) {
    FontRecord measured;
    const bool has_sure_heights = FontStatsOfWord(word, takes_all, measured);
    FontStyleEstimate(word, counts.usable, counts.tallest, measured);
    font = FontChoose({.word = word,
                       .measured = measured,
                       .neighbour_font = neighbour_font,
                       .likely_font = likely_font,
                       .usable_letters = counts.usable,
                       .characters = counts.characters,
                       .takes_all_letters = takes_all,
                       .has_sure_heights = has_sure_heights,
                       .is_last = is_last});
    if (font == 0) return;
    // FontChoose has seen the doubtful heights, but they mustn't blur a font that already has a
    // record. They are kept only where there is none yet.
    if (!has_sure_heights && FontRecordGet(font) != nullptr) {
      measured.big_height = measured.small_height = measured.third_height = {};
    }
    FontRecordAddWord(word, font, measured);
  } else if (likely_font != 0) {
    TakeFont(word, likely_font);
    return;
  } else if (!is_last) {
    return;
  } else if (FontRecordGet(kFirstFont) == nullptr) {
    FontRecordInit(kFirstFont);
    StatusSet(StatusWord::kFontRecords, 1);
  }
  TakeFont(word, font);
  // The record already holds this word's own measures by now, so they have a say in the style that
  // comes back.
  ApplyFontStyle(word, font);
}

void LineFontPass(WordChunk& word) {
  if (const FontRecord* font = word.font_id != 0 ? FontRecordGet(word.font_id) : nullptr) {
    FontRecord measured;
    FontStatsOfWord(word, (word.flags & kSpecialOrJoined) != 0, measured);
    // A positive score keeps the font and leaves its record untouched. Without a font, without a
    // record or with a lower score the word is decided again.
    if (FontMatchScore(measured, *font, true) > 0) return;
  }
  // InheritWordFont takes a reference to a pointer, so it needs a variable to refer to.
  WordChunk* reference = &word;
  InheritWordFont(reference, kFinalRun);
}

}  // namespace dorvane
