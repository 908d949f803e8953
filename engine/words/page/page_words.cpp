/*
 * Records how finished words read and look, so that characters can be compared across the page and
 * corrected. NotePageWord builds a word's text and characters side by side, one character for each
 * byte, then splits the text into runs, looks these up and keeps samples of ink. The samples lie
 * in the shared g_words, and a character holds just their index. ReadAs later changes a text in
 * place, logs the change and brings the runs up to date. Both g_words and the counts in g_shown,
 * which limit the samples, are registered as reading state.
 */
#include "engine/words/page/page_words.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/page/amounts.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

PageWords g_words;
const ReadingState g_words_state(g_words);

// How many known words show each character, upright and in italics, in type of each size: only
// letters of about one size are compared.
constexpr size_t kSizes = 32;
std::array<std::array<std::array<uint16_t, 256>, kSizes>, 2> g_shown;
const ReadingState g_shown_state(g_shown);

// Each is a fifth larger than the one before.
size_t SizeOf(const PageWord& word) {
  // An x-height of 20 gives 4 * 4.32, so size 17, and 24 gives size 18. Heights below 1 count as
  // 1, as the logarithm of 0 couldn't become an index, and those from 216 up share the last size.
  constexpr float kSizesToDouble = 4;
  const float size = kSizesToDouble * std::log2(static_cast<float>(std::max(word.x_height, 1)));
  return std::min(static_cast<size_t>(size), kSizes - 1);
}

// What reads as nothing will be taken out of the text.
bool IsSpeck(const Letter* letter) {
  // Null is no speck, so the letter after the last one may be asked about, too.
  return letter != nullptr && letter->FirstCode() == kRejectedCode;
}

// A letter that nobody could read has its place in the text, too.
std::string_view NotedText(const Letter& letter) {
  // Static, as the returned view points at this byte after the call has ended.
  static constexpr char kUnread = static_cast<char>(kRejectedCode);
  return letter.guesses == nullptr ? std::string_view(&kUnread, 1) : letter.Text();
}

// A dot or a bar within a ring, as the zeros of many types for programs have.
bool HasMarkWithin(const Letter& letter) {
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  // In a glyph of 30 by 30, columns 10 to 19 are looked at. Rows 12 to 17 must be more than a
  // quarter ink, and rows 6 to 23 less than three quarters, or the ring is just filled.
  const int left = glyph.width / 3, right = glyph.width - left;
  const auto share_of_ink = [&](int top, int bottom) {
    int ink = 0;
    for (int y = top; y < bottom; ++y) {
      const uint8_t* row = glyph.Row(y);
      ink += static_cast<int>(right - left - std::count(row + left, row + right, 0));
    }
    return static_cast<float>(ink) /
           static_cast<float>(std::max((right - left) * (bottom - top), 1));
  };
  constexpr float kMarked = 0.25f, kFilled = 0.75f;
  const int height = glyph.height;
  return share_of_ink(height * 2 / 5, height - height * 2 / 5) > kMarked &&
         share_of_ink(height / 5, height - height / 5) < kFilled;
}

// Others than strokes may be slashes.
bool MayBeMark(const Letter& letter) {
  constexpr std::string_view kLikeMarks = "|/\\]";
  const std::string_view text = letter.Text();
  return text.size() == 1 &&
         (kLikeMarks.find(text[0]) != kLikeMarks.npos || LetterFindGuess(letter, "/") != nullptr);
}

// One of those that the letter reads as, if strokes touch.
PageCharacter CharacterOf(const WordChunk& word, const Letter& letter, size_t part) {
  // Such a letter keeps its box alone. Its confidence stays 0, which makes it doubtful, and it has
  // neither guesses nor a profile.
  if (letter.guesses == nullptr) return {.box = BoxOnPage(word, letter.box)};
  const std::string_view text = letter.Text();
  PageCharacter character{.box = BoxOfPart(BoxOnPage(word, letter.box), part, text.size()),
                          .confidence = letter.guesses->confidence,
                          .is_one_kind = text.find_first_not_of(text[0]) == text.npos,
                          .has_dot = letter.piece_count > text.size()};
  auto next = character.guesses.begin();
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (next == character.guesses.end()) break;
    // A guess of another length has no character that matches this part: for "ll", a guess of "u"
    // is passed over.
    if (guess->Text().size() != text.size()) continue;
    // A guess at 650 behind a first one at 900 is noted as 200 behind, not 250. LeadOver gives the
    // same 200 for characters that aren't among the guesses.
    const int behind = letter.guesses->confidence - guess->confidence;
    *next++ = {guess->Text()[part],
               static_cast<int16_t>(std::min(behind, PageCharacter::kLargestLead))};
  }
  const std::optional<LookAlike> look = LookAlikeOf(text[part]);
  if (character.is_one_kind && (look || MayBeMark(letter)) && letter.HasInk()) {
    character.profile = StrokeProfileOf(letter, BoxOfPart(letter.box, part, text.size()));
    character.has_mark_within =
        text.size() == 1 && look && look->family == kRounds && HasMarkWithin(letter);
  }
  return character;
}

void FindRuns(PageWord& word) {
  word.runs.clear();
  size_t begin = 0;
  // Goes one past the last character, so that a run at the end of the text is closed, too. "A-12,"
  // gives the runs 0 to 1 and 2 to 4, and the empty one after the comma is dropped.
  for (size_t end = 0; end <= word.text.size(); ++end) {
    if (end < word.text.size() && IsLetterOrFigure(word.text[end])) {
      continue;
    }
    PageRun run{begin, end, false};
    begin = end + 1;
    if (run.begin == run.end) continue;
    run.is_known = IsKnownWord(word.TextOf(run));
    word.runs.push_back(run);
  }
}

// Those that are read surely in known words only show how the page prints them, which some of each
// kind do.
std::optional<LetterShade> ShadeOf(const PageWord& noted, const PageRun& run, size_t place,
                                   const Letter& letter) {
  constexpr uint16_t kEnoughShown = 40;
  const auto reading = static_cast<uint8_t>(noted.text[place]);
  if (letter.Text().size() != 1 || !letter.HasInk() || !CharClassTest(reading, kLetterClass) ||
      IsSpeck(letter.next)) {  // which is a part of it
    return std::nullopt;
  }
  // Only letters in proving runs are counted. After 40 of one character in one size and slant,
  // sure ones get no shade any more, but doubtful ones still do, as do letters of all other runs,
  // which may themselves need a comparison.
  if (run.ProvesLetters()) {
    uint16_t& shown = g_shown[noted.is_italic][SizeOf(noted)][reading];
    if (shown == kEnoughShown && !noted.characters[place].IsDoubtful()) return std::nullopt;
    shown = std::min<uint16_t>(shown + 1, kEnoughShown);
  }
  return LetterShade(letter, noted.CellSize());
}

// The network knows upright signs alone.
MoneySignVotes MoneySignVotesOf(const Letter& letter, bool is_italic) {
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  return is_italic ? VoteForMoneySigns(TightUprightGlyph(glyph)) : VoteForMoneySigns(glyph);
}

// Walks the letters and the runs together, both from left to right. Specks must be skipped here
// just as in NotePageWord, or the places would no longer match the text and the characters.
void KeepInk(const WordChunk& word, PageWord& noted) {
  auto run = noted.runs.begin();
  size_t end = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsSpeck(letter)) continue;
    // Moves on before any letter is passed over: an unread one still takes one place, and two that
    // touch take two. What is kept of touching letters goes to the first of their characters.
    const size_t place = std::exchange(end, end + NotedText(*letter).size());
    if (letter->Text().empty()) continue;
    while (run != noted.runs.end() && run->end <= place) ++run;
    PageCharacter& character = noted.characters[place];
    if (letter->Text().size() == 1 && letter->HasInk() && MayBeMoneySign(noted.text, place)) {
      noted.money_signs.push_back({place, MoneySignVotesOf(*letter, noted.is_italic)});
    }
    if (std::optional<FigureInk> figure = FigureInkOf(word, *letter)) {
      // The size before the push is the index of the new sample. Indices stay right when the
      // vector grows, where pointers might not.
      character.figure = static_cast<int32_t>(g_words.figures.size());
      g_words.figures.push_back(std::move(*figure));
    } else if (run != noted.runs.end() && place >= run->begin && noted.x_height > 0) {
      const std::optional<LetterShade> shade = ShadeOf(noted, *run, place, *letter);
      if (!shade) continue;
      character.shade = static_cast<int32_t>(g_words.shades.size());
      g_words.shades.push_back(*shade);
    }
  }
}

}  // namespace

int PageCharacter::LeadOver(char other) const {
  const auto found = std::ranges::find(guesses, other, &Guess::reading);
  return found == guesses.end() ? kLargestLead : found->behind;
}

// Leaves the zone's language selected, even if nothing is changed. The character keeps its
// guesses, profile and samples, which still describe the ink as it was noted.
void PageWords::ReadAs(PageWord& word, size_t place, char meant, const char* rule) {
  SelectZoneLanguage(word.zone, word.box);
  if (word.is_final || !TextIsKnown({&meant, 1})) return;
  const char read = std::exchange(word.text[place], meant);
  settled.push_back({word.characters[place].box, read, meant, rule});
  // A letter that turns into a mark, or a mark into a letter, moves the borders of runs. The list
  // is then built anew, so references to the word's runs don't outlive this call.
  if (IsLetterOrFigure(read) != IsLetterOrFigure(meant)) FindRuns(word);
  // With the borders unchanged, only the run around this place can have become known or unknown.
  for (PageRun& run : word.runs) {
    if (place >= run.begin && place < run.end) run.is_known = IsKnownWord(word.TextOf(run));
  }
}

// Goes by the text as it reads now, so the answer may change after ReadAs, while the dot and the
// kind come from when the word was noted.
std::optional<LookAlike> PageWord::LookAlikeAt(size_t place) const {
  const PageCharacter& character = characters[place];
  const std::optional<LookAlike> read = LookAlikeOf(text[place]);
  if (!read || !character.is_one_kind) return std::nullopt;
  // Its dot makes an i, but a zero may have one, too.
  if (read->family == kStrokes && character.has_dot) return std::nullopt;
  return read;
}

PageWords& NotedWords() {
  return g_words;
}

// A word without a line uses its own box as the line's and has an x-height of 0, for which KeepInk
// keeps no shades, as their cells would have no size.
void NotePageWord(const WordChunk& word) {
  const TextLineRec* line = word.line;
  PageWord noted{.zone = word.zone_id,
                 .line = line != nullptr ? line->box : word.box,
                 .box = word.box,
                 .x_height = line != nullptr ? line->references.x_height : 0,
                 .is_typed = line != nullptr && SpacingOf(word).is_typed,
                 .is_italic = WordIsItalic(word)};
  noted.characters.reserve(static_cast<size_t>(WordLetterCount(word)));
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsSpeck(letter)) continue;
    const std::string_view text = NotedText(*letter);
    for (size_t part = 0; part < text.size(); ++part) {
      noted.characters.push_back(CharacterOf(word, *letter, part));
    }
    noted.text += text;
  }
  // Needs the whole text, and KeepInk after it needs the runs to tell which letters are proven.
  FindRuns(noted);
  KeepInk(word, noted);
  g_words.words.push_back(std::move(noted));
}

}  // namespace dorvane
