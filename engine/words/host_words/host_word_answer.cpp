/*
 * Fits the host's characters to the letters of a word and rewrites the letters to match.
 * HostWordApplyReply first moves letter numbers off spaces in the map, then builds an AlignGrid,
 * whose constructor finds the cheapest split of both sequences into steps of some letters and some
 * characters. The steps are then walked from the front of the word: several letters in one step
 * are merged into the first, which takes the step's text as its reading. The grid must be complete
 * before the walk, because merging frees letters that its costs come from.
 */
#include "engine/words/host_words/host_word_answer.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/glyph_grid.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/settings.h"
#include "engine/words/building/word_building.h"

namespace dorvane {
namespace {

constexpr int kMostCharacters = 5;  // for one letter
constexpr int kMostJoined = 3;      // letters, when the host answers whole words

// How far the letter is from its nearest neighbour, in letters.
int GapOf(const Letter& letter, std::span<Letter* const> group) {
  int64_t nearest = INT64_MAX;
  int64_t gap = 0;
  for (const Letter* other : group) {
    if (other == &letter) continue;
    const Rect &a = letter.box, &b = other->box;
    const int64_t dx = std::max({a.left - b.right, b.left - a.right, 0});
    const int64_t dy = std::max({a.top - b.bottom, b.top - a.bottom, 0});
    if (dx * dx + dy * dy >= nearest) continue;
    nearest = dx * dx + dy * dy;
    // Whole letter sizes only: with a width of 10, a neighbour 25 columns away gives 2, and one 9
    // columns away gives 0. A letter that is alone keeps the 0 from above.
    gap = dy / std::max(a.Height(), 1) + dx / std::max(a.Width(), 1);
  }
  return static_cast<int>(gap);
}

// What it costs to give a reading up.
int PenaltyOf(const Guess* guess) {
  constexpr int kNothingToLose = 50;
  if (guess == nullptr || guess->FirstCode() == kRejectedCode) return 0;
  // Confidence 50 costs nothing, 51 costs 1, 250 costs 2 and 600 costs 3.
  return guess->confidence <= kNothingToLose ? 0 : guess->confidence / 250 + 1;
}

// The text of some entries. A space behind them ends a word.
struct EntryText {
  explicit EntryText(std::span<const HostWordEntry> entries) {
    for (const HostWordEntry& entry : entries) {
      if (entry.character == ' ') {
        has_space = true;
      } else {
        text += static_cast<char>(entry.character);
      }
    }
  }

  std::string text;
  bool has_space = false;
};

// Cell (i, j) stands for the last i letters as the last j characters, and holds how it begins at
// best: with so many letters for so many characters.
class AlignGrid {
 public:
  struct Step {
    int letters = 0;
    int characters = 0;
  };

  AlignGrid(const EngineVector<Letter*>& letters, std::span<const HostWordEntry> entries)
      : letters_(letters),
        entries_(entries),
        whole_words_(SettingGet(Setting::kHostAnswersWords) == 1),
        columns_(entries.size() + 1),
        cells_((letters.size() + 1) * columns_) {
    for (const Letter* letter : letters) gaps_.push_back(GapOf(*letter, letters));
    // No letters for no characters is the only reachable cell of row 0. Characters left over
    // behind the last letter therefore make an alignment impossible.
    cells_.front().cost = 0;
    HostWordAlign();
  }

  bool IsReachable() const { return cells_.back().cost != kUnreachable; }
  int cost() const { return cells_.back().cost; }
  // Counts the equally cheap first steps of the whole word. Ties that arise only further on are
  // not in this cell.
  bool IsAmbiguous() const { return cells_.back().step_count > 1; }
  Step StepAt(int letters, int characters) const {
    return cells_[Index(letters, characters)].first_step;
  }

 private:
  static constexpr int kUnreachable = INT32_MAX;
  struct Cell {
    int cost = kUnreachable;
    int step_count = 0;  // that are equally good
    Step first_step;
  };

  size_t Index(int letters, int characters) const {
    return static_cast<size_t>(letters) * columns_ + static_cast<size_t>(characters);
  }

  void HostWordAlign() {
    const int letters = static_cast<int>(letters_.size());
    const int characters = static_cast<int>(entries_.size());
    for (int i = 1; i <= letters; ++i) {
      for (int j = 0; j <= characters; ++j) {
        const int most_letters = whole_words_ ? std::min(i, kMostJoined) : i;
        for (int k = 1; k <= most_letters; ++k) {
          // Only a single letter may end up without a character, and only when whole words are
          // answered. In the other mode this also guarantees KeepsItsLetters a first entry to look
          // at.
          const int fewest = whole_words_ && k == 1 ? 0 : 1;
          for (int m = fewest; m <= std::min(j, kMostCharacters); ++m) TryStep(i, j, {k, m});
        }
      }
    }
  }

  void TryStep(int i, int j, Step step) {
    // A step takes at least one letter, so `rest` lies in an earlier row and is already final.
    const Cell& rest = cells_[Index(i - step.letters, j - step.characters)];
    Cell& cell = cells_[Index(i, j)];
    // The test for kUnreachable also keeps the sums below from overflowing. An equal cost goes on,
    // since a step that costs 0 can still tie.
    if (rest.cost == kUnreachable || rest.cost > cell.cost) return;
    const std::optional<int> cost = HostWordCost(i, j, step);
    if (!cost.has_value() || rest.cost + *cost > cell.cost) return;
    // A cheaper step restarts the count, which the next line makes 1. On a tie the earlier step
    // stays, the one with fewer letters, then with fewer characters.
    if (rest.cost + *cost < cell.cost) cell = {rest.cost + *cost, 0, step};
    ++cell.step_count;
  }

  std::optional<int> HostWordCost(int i, int j, Step step) const {
    const auto letters = std::span(letters_).last(static_cast<size_t>(i));
    const auto entries = entries_.last(static_cast<size_t>(j)).first(step.characters);
    if (!whole_words_) {
      // Letters are numbered from 1 in the map. Of 5 letters with the last 2 still to place, the
      // step begins at letter 4.
      const int number = static_cast<int>(letters_.size()) + 1 - i;
      return KeepsItsLetters(entries, number) ? std::optional(0) : std::nullopt;
    }
    // One space at the end is allowed, as the end of a word. A space on its own isn't stripped, so
    // the check below refuses it as a reading.
    const bool ends_with_space = entries.size() > 1 && entries.back().character == ' ';
    const auto characters = ends_with_space ? entries.first(entries.size() - 1) : entries;
    if (std::ranges::find(characters, ' ', &HostWordEntry::character) != characters.end()) {
      return std::nullopt;
    }
    const std::string text = EntryText(characters).text;
    return step.letters > 1 ? JoinCost(letters.first(step.letters))
                            : LetterCost(*letters.front(), gaps_[gaps_.size() - i], text);
  }

  // When the host answers for groups of letters, it is known which characters are theirs.
  static bool KeepsItsLetters(std::span<const HostWordEntry> entries, int first_letter) {
    return entries.front().letter == first_letter &&
           std::ranges::all_of(entries, [first_letter](const HostWordEntry& entry) {
             return entry.letter == 0 || entry.letter == first_letter;
           });
  }

  static int JoinCost(std::span<Letter* const> group) {
    constexpr int kCostOfJoining = 4;
    // Joining two touching letters of confidence 600 costs 8 + 3 + 3 = 14, so it wins only where
    // reading them one by one costs more. Gaps count within the group only.
    int cost = kCostOfJoining * static_cast<int>(group.size());
    for (const Letter* letter : group) cost += GapOf(*letter, group) + PenaltyOf(letter->guesses);
    return cost;
  }

  static int LetterCost(const Letter& letter, int gap, const std::string& text) {
    constexpr int kCostOfChange = 4;
    const Guess* guess = LetterFindGuess(letter, text);
    // A reading that the engine had itself gets cheaper with its confidence: at 600 it costs 4 - 3
    // = 1. A new one costs more the surer the engine was of its first guess, here 4 + 3 = 7.
    const int cost = guess != nullptr ? std::max(kCostOfChange - PenaltyOf(guess), 0)
                                      : kCostOfChange + PenaltyOf(letter.guesses);
    const bool has_one_guess = letter.guesses != nullptr && letter.guesses->next == nullptr;
    // With no alternative guess, a letter that stands close to others costs 2 more, and one more
    // than two letters away costs less.
    return has_one_guess ? std::max(cost - gap + 2, 0) : cost;
  }

  const EngineVector<Letter*>& letters_;
  const std::span<const HostWordEntry> entries_;
  const bool whole_words_;
  const size_t columns_;
  EngineVector<Cell> cells_;
  EngineVector<int> gaps_;
};

// ---- The letters ----

// Takes the others over, and forgets what was read.
void HostWordMergeLetters(Letter& letter, std::span<Letter* const> others) {
  // `box` stays apart from letter.box until everything is pasted, because the first letter's own
  // place in the new glyph is computed from its old box.
  Rect box = letter.box;
  for (const Letter* other : others) BoxUnion(box, other->box);
  ByteMap glyph(box.Width(), box.Height());
  const auto paste = [&](const Letter& part) {
    ByteMap scratch;
    ByteMapPaste(LetterGlyph(part, scratch), glyph, part.box.left - box.left,
                 part.box.top - box.top);
  };
  paste(letter);
  // `end` moves on through the joined list. The combs are taken from each letter before it is
  // freed, so that they live on here.
  LetterComb** end = &letter.combs;
  for (Letter* other : others) {
    paste(*other);
    letter.ink_count += other->ink_count;
    letter.piece_count = static_cast<uint16_t>(letter.piece_count + other->piece_count);
    while (*end != nullptr) end = &(*end)->next;
    *end = std::exchange(other->combs, nullptr);
    // Unlinks the letter before it is freed. This relies on `others` following `letter` directly
    // in the word's list, in the same order.
    letter.next = other->next;
    LetterFree(other);
  }
  letter.box = box;
  letter.glyph = std::move(glyph);
  LetterFreeGuesses(letter);
  MpdTemplateFree(std::exchange(letter.learnt_template, nullptr));
}

// Only the host's reading stays. What is no character, or unknown to the character set, changes
// nothing. Without text it's ink that reads as nothing, and no gap beside the word.
void ReadAs(Letter& letter, std::string text) {
  if (text.empty()) {
    text = static_cast<char>(kRejectedCode);
  } else if (static_cast<uint8_t>(text[0]) <= kUnrecognisedCode) {
    return;
  }
  Guess* kept = LetterFindGuess(letter, text);
  if (kept == nullptr) kept = GuessInsert(letter, text, nullptr, kFullConfidence, kFromHost);
  if (kept == nullptr) return;
  // The guess must leave the list first, or LetterFreeGuesses would free it with the rest.
  LetterDetachGuess(letter, kept);
  LetterFreeGuesses(letter);
  letter.guesses = kept;
  GuessSetConfidence(*kept, kFullConfidence, kFromHost);
}

// A space belongs to the character before it, the letter that it was read as to the one behind it.
void FreeSpacesOfLetters(std::span<HostWordEntry> entries) {
  int letter = 0;
  for (size_t i = 0; i < entries.size(); ++i) {
    HostWordEntry& entry = entries[i];
    // With a as letter 1, a space as letter 2 and b without a number, b becomes letter 2 and the
    // space gets 0. The space then counts with letter 1. A last space keeps its number, having
    // nothing to pass it to.
    if (entry.character == ' ' && entry.letter != 0 && entry.letter != letter &&
        i + 1 < entries.size()) {
      entries[i + 1].letter = std::exchange(entry.letter, int16_t{0});
    }
    if (entry.letter != 0) letter = entry.letter;
  }
}

}  // namespace

void HostWordDropCombs(Letter& letter) {
  while (letter.combs != nullptr) {
    LetterCombFree(std::exchange(letter.combs, letter.combs->next));
  }
}

bool HostWordApplyReply(WordChunk& word, HostWordMap& map, HostWordCode answer) {
  constexpr int kHighCost = 40;  // ten times that of a letter
  FreeSpacesOfLetters(map.entries());
  const std::span<const HostWordEntry> entries = map.entries();
  EngineVector<Letter*> letters;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    letters.push_back(letter);
  }
  const AlignGrid grid(letters, entries);
  // Nothing in the word has been changed up to here, only the numbers in the map. Without letters
  // and entries the grid is reachable, hence the second test.
  if (!grid.IsReachable() || letters.empty()) return false;

  const int count = static_cast<int>(letters.size());
  // The limit is an average of 4 per letter: three letters at cost 12 give 40 and pass, at 13 they
  // give 43 and are strained.
  const bool is_strained = SettingGet(Setting::kHostAnswersWords) == 1 && count >= 2 &&
                           grid.cost() * 10 / count > kHighCost;
  const bool teaches_nothing = answer == HostWordCode::kCancel ||
                               answer == HostWordCode::kNotTold || is_strained ||
                               grid.IsAmbiguous();
  // Both count what is left at the end of the word. When `i` reaches 0, so does `j`, as no other
  // cell of that row is reachable.
  int i = count, j = static_cast<int>(entries.size());
  while (i > 0) {
    const auto [letter_count, character_count] = grid.StepAt(i, j);
    const auto group = std::span(letters).last(i).first(letter_count);
    const EntryText read(entries.last(j).first(character_count));
    i -= letter_count;
    j -= character_count;
    Letter& letter = *group.front();
    // The pointers to the merged letters dangle after this. The walk has already moved past them
    // and doesn't use them again.
    if (letter_count > 1) HostWordMergeLetters(letter, group.subspan(1));
    ReadAs(letter, read.text);
    if (teaches_nothing) HostWordDropCombs(letter);
    // There may be no guess: merging frees them all, and ReadAs adds none when it turns the text
    // down.
    if (letter.guesses != nullptr && read.has_space) {
      letter.guesses->marks |= kSplitMark;
      letter.guesses->marks &= static_cast<uint16_t>(~kGuessLearnt);
    }
    letter.flags &= ~kSuspect;
  }
  word.flags |= kMatchedLexicon;
  return true;
}

}  // namespace dorvane
