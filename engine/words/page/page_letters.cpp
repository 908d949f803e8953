#include "engine/words/page/page_letters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <span>
#include <string>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/words/page/letter_shade.h"

namespace dorvane {
namespace {

struct PageLetter {
  Rect box;
  char reading;
  bool is_italic;
  size_t place;  // in the text of its word
  LetterShade shade;
};

struct PageWord {
  std::string text;
  EngineVector<PageLetter> letters;
};

constexpr size_t kLetters = 'z' - 'a' + 1;

struct PageLetters {
  size_t& CountOf(char reading, bool is_italic) {
    return counts[is_italic][static_cast<size_t>(reading - 'a')];
  }

  EngineVector<PageLetter> proven;  // by the words that they stand in
  std::array<std::array<size_t, kLetters>, 2> counts{};
  EngineVector<PageWord> open;
};
PageLetters g_letters;
const ReadingState g_letters_state(g_letters);

struct Change {
  const PageLetter* letter;
  char meant;
  float odds;
  int own_kind;  // how many proven letters show its reading in this type
};

// Bold letters look like others of plain type: an i like an l.
bool AreOfOneWeight(const LetterShade& a, const LetterShade& b) {
  return 4 * std::max(a.weight, b.weight) < 5 * std::min(a.weight, b.weight);
}

// What the few proven letters that look most like it are. It means the letter itself where those
// are of its own kind.
Change ChangeOf(const PageLetter& letter) {
  constexpr size_t kNearest = 5;
  constexpr float kFade = 10, kNone = 0.2f;
  struct Peer {
    int difference;
    char reading;
  };
  std::array<Peer, kNearest> peers;
  peers.fill({INT32_MAX, letter.reading});
  int own_kind = 0;
  const Rect& box = letter.box;
  const int reach = std::max(box.Height() / 6, 2);
  for (const PageLetter& other : g_letters.proven) {
    if (other.is_italic != letter.is_italic ||
        std::abs(other.box.Height() - box.Height()) > reach ||
        std::abs(other.box.Width() - box.Width()) > reach) {
      continue;
    }
    own_kind += other.reading == letter.reading && AreOfOneWeight(other.shade, letter.shade);
    const int difference = letter.shade.DifferenceFrom(other.shade);
    if (difference >= peers.back().difference) continue;
    size_t at = kNearest - 1;
    for (; at > 0 && peers[at - 1].difference > difference; --at) peers[at] = peers[at - 1];
    peers[at] = {difference, other.reading};
  }
  std::array<float, kLetters> votes{};
  const auto vote_for = [&votes](char reading) -> float& {
    return votes[static_cast<size_t>(reading - 'a')];
  };
  for (const Peer& peer : peers) {
    vote_for(peer.reading) += std::exp(-kFade * static_cast<float>(peer.difference) /
                                       static_cast<float>(letter.shade.weight + 1));
  }
  const auto best = std::ranges::max_element(votes);
  return {&letter, static_cast<char>('a' + (best - votes.begin())),
          *best / (vote_for(letter.reading) + kNone), own_kind};
}

// Whether a lexicon knows the word with these letters changed.
bool MakeWord(const PageWord& word, std::span<const Change> changes) {
  std::string text = word.text;
  for (const Change& change : changes) text[change.letter->place] = change.meant;
  return LexiconsAcceptString(text);
}

// Those that make it a word, or another word. Names are in no lexicon: there only what looks like
// no other of its kind is another letter, and nothing speaks for one that stands alone, as in
// "12(b)".
EngineVector<Change> ChangesIn(const PageWord& word) {
  constexpr float kPossible = 1, kLikely = 6, kSure = 10;
  constexpr int kFewProven = 3;
  constexpr size_t kLongWord = 5;  // hardly any such word is another by chance
  const float least_odds = word.letters.size() >= kLongWord ? kPossible : kLikely;
  EngineVector<Change> changes;
  for (const PageLetter& letter : word.letters) {
    // Where the page shows none of its own kind, the next best proves nothing.
    if (g_letters.CountOf(letter.reading, letter.is_italic) == 0) continue;
    const Change change = ChangeOf(letter);
    if (change.meant != letter.reading && change.odds >= least_odds) changes.push_back(change);
  }
  std::ranges::sort(changes, std::greater<>(), &Change::odds);
  for (size_t count = changes.size(); count > 0; --count) {
    if (!MakeWord(word, std::span(changes).first(count))) continue;
    changes.resize(count);
    return changes;
  }
  if (word.letters.size() == 1 || LexiconsAcceptString(word.text)) return {};
  std::erase_if(changes, [](const Change& change) {
    return change.odds < kSure || change.own_kind < kFewProven;
  });
  return changes;
}

bool IsRejected(const Letter* letter) {
  return letter != nullptr && letter->FirstCode() == kRejectedCode;
}

// What follows without a reading is a part of it.
bool IsPlainLetter(const Letter& letter) {
  return letter.Text().size() == 1 && letter.Text()[0] >= 'a' && letter.Text()[0] <= 'z' &&
         !IsRejected(letter.next) && letter.HasInk();
}

// The letters from `first` up to `end`.
void NoteRun(const WordChunk& word, const Letter* first, const Letter* end) {
  constexpr int kFewLetters = 3;  // many words of fewer are other words, too
  constexpr float kCellsOfXHeight = 7;
  constexpr size_t kEnoughProven = 40;  // of a letter, to show how it's printed
  // Letters of all sizes compare.
  const float cell_size = static_cast<float>(word.line->references.x_height) / kCellsOfXHeight;
  PageWord noted;
  int letters = 0;
  for (const Letter* letter = first; letter != end; letter = letter->next) {
    if (!IsRejected(letter)) noted.text += letter->Text();
    letters += FirstReadingIs(letter, kLetterClass);
  }
  const bool is_proven = letters >= kFewLetters && LexiconsAcceptString(noted.text);
  const bool is_italic = WordIsItalic(word);
  EngineVector<PageLetter>& noted_letters = is_proven ? g_letters.proven : noted.letters;
  size_t place = 0;
  for (const Letter* letter = first; letter != end; letter = letter->next) {
    if (IsRejected(letter)) continue;
    const size_t at = std::exchange(place, place + letter->Text().size());
    if (!IsPlainLetter(*letter)) continue;
    const char reading = letter->Text()[0];
    if (is_proven && ++g_letters.CountOf(reading, is_italic) > kEnoughProven) continue;
    ByteMap scratch;
    noted_letters.push_back({BoxOnPage(word, letter->box), reading, is_italic, at,
                             LetterShade(LetterGlyph(*letter, scratch), cell_size)});
  }
  if (!noted.letters.empty()) g_letters.open.push_back(std::move(noted));
}

// Between the words of "--print-cache" and "lib/locale".
bool PartsWords(const Letter& letter) {
  return FirstReadingIs(&letter, kPunctuation) && letter.Text() != "'";
}

}  // namespace

void NotePageLetters(const WordChunk& word) {
  if (word.line == nullptr || word.line->references.x_height <= 0) return;
  const Letter* first = word.letters;
  for (const Letter* letter = first; letter != nullptr; letter = letter->next) {
    if (!PartsWords(*letter)) continue;
    NoteRun(word, first, letter);
    first = letter->next;
  }
  NoteRun(word, first, nullptr);
}

EngineVector<SettledCharacter> SettlePageLetters() {
  EngineVector<SettledCharacter> settled;
  for (const PageWord& word : g_letters.open) {
    for (const Change& change : ChangesIn(word)) {
      settled.push_back({change.letter->box, change.letter->reading, change.meant});
    }
  }
  return settled;
}

}  // namespace dorvane
