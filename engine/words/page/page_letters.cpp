#include "engine/words/page/page_letters.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <compare>
#include <cstdint>
#include <functional>
#include <iterator>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/known_word.h"
#include "engine/classify/text_characters.h"
#include "engine/classify/zone_language.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/page_alphabet.h"

namespace dorvane {
namespace {

// For each character code.
template <typename T>
using PerCharacter = std::array<T, 256>;
using CharacterCodes = std::bitset<256>;

// All their ink tells too little where only a flag or the height differs: l and I, s and S. Other
// judges know these (look_alike_judge.h, case_judge.h).
bool LookTheSame(char a, char b) {
  const std::optional<LookAlike> one = LookAlikeOf(a), other = LookAlikeOf(b);
  const bool is_dotted = a == kUndottedI || b == kUndottedI;
  if (one && other && one->family == other->family && !is_dotted) return true;
  return CharAltCode(static_cast<uint8_t>(a)) == static_cast<uint8_t>(b) &&
         CharRoleTest(static_cast<uint8_t>(a), kOfferAltCode);
}

// As what letters of a kind are often misread, upright and in italics.
struct Misread {
  CharacterCodes& As(char reading, bool is_italic) {
    return kinds[is_italic][static_cast<uint8_t>(reading)];
  }
  std::array<PerCharacter<CharacterCodes>, 2> kinds;
};

struct Change {
  size_t place;
  char meant;
  float odds;
  int own_kind;  // how many proven letters show its reading in this type
};

// Lexicons know few names, and most short ones are a word as soon as one letter is another: "Timo"
// and "Brio" with an e. So these don't show how a page prints its letters.
bool MayBeName(std::string_view run) {
  constexpr size_t kLongName = 8;
  return run.size() > 1 && run.size() < kLongName && IsCapital(run[0]) &&
         IsOfClass(run[1], kSmallLetter);
}

// Bold letters look like others of plain type: an i like an l.
bool AreOfOneWeight(const LetterShade& a, const LetterShade& b) {
  return 4 * std::max(a.weight, b.weight) < 5 * std::min(a.weight, b.weight);
}

// What the few proven letters that look most like it are. It means the letter itself where those
// are of its own kind.
Change ChangeOf(const PageLetter& letter, const PageAlphabet& alphabet) {
  constexpr float kFade = 10, kNone = 0.2f;
  const auto own_kind = std::ranges::count_if(
      alphabet.Of(letter.Reading(), letter.word->is_italic), [&letter](const PageLetter& other) {
        return letter.MayCompareWith(other) && AreOfOneWeight(*other.shade, *letter.shade);
      });
  PerCharacter<float> votes{};
  const auto vote_for = [&votes](char reading) -> float& {
    return votes[static_cast<uint8_t>(reading)];
  };
  for (const NearLetter& peer : alphabet.NearestTo(letter)) {
    const bool is_own = LookTheSame(peer.kind, letter.Reading());
    vote_for(is_own ? letter.Reading() : peer.kind) +=
        std::exp(-kFade * static_cast<float>(peer.difference) /
                 static_cast<float>(letter.shade->weight + 1));
  }
  const auto best = std::ranges::max_element(votes);
  return {letter.place, static_cast<char>(best - votes.begin()),
          *best / (vote_for(letter.Reading()) + kNone), static_cast<int>(own_kind)};
}

// --- Letters that the page gets wrong in one word after another ---
//
// In some types an h looks like the b of others, and hardly any h is proven then. No word alone
// tells that from a strange name, but several do that lexicons know as soon as the same letter is
// another, if it looks the same in all of them and not as it does elsewhere.

struct Misreading {
  bool is_italic;
  char read, meant;

  auto operator<=>(const Misreading&) const = default;
};

// A word that the lexicons know when that is mended.
struct Witness {
  Misreading misreading;
  const PageWord* word;
  const PageRun* run;
};

// What the classifiers have held possible anywhere on the page. What was learnt from other letters
// has often no second reading.
EngineVector<Misreading> LikelyMisreadings(const PageWords& page) {
  EngineVector<Misreading> likely;
  std::array<PerCharacter<CharacterCodes>, 2> seen;
  for (const PageWord& word : page.words) {
    for (size_t place = 0; place < word.text.size(); ++place) {
      const char read = word.text[place];
      for (const PageCharacter::Guess& guess : word.characters[place].guesses) {
        const auto meant = static_cast<uint8_t>(guess.reading);
        auto is_seen = seen[word.is_italic][static_cast<uint8_t>(read)][meant];
        if (is_seen || !CharClassTest(meant, kLetterClass)) continue;
        is_seen = true;
        if (guess.reading != read && !LookTheSame(read, guess.reading)) {
          likely.push_back({word.is_italic, read, guess.reading});
        }
      }
    }
  }
  return likely;
}

EngineVector<Witness> WitnessesOn(const PageWords& page) {
  constexpr size_t kShortest = 3;
  const EngineVector<Misreading> likely = LikelyMisreadings(page);
  EngineVector<Witness> witnesses;
  for (const PageWord& word : page.words) {
    for (const PageRun& run : word.runs) {
      if (run.is_known || run.end - run.begin < kShortest || MayBeName(word.TextOf(run))) continue;
      SelectZoneLanguage(word.zone, word.box);
      for (const Misreading& misreading : likely) {
        const std::string_view read = word.TextOf(run);
        if (misreading.is_italic != word.is_italic || read.find(misreading.read) == read.npos) {
          continue;
        }
        std::string text(read);
        std::ranges::replace(text, misreading.read, misreading.meant);
        if (IsKnownWord(text)) witnesses.push_back({misreading, &word, &run});
      }
    }
  }
  std::ranges::stable_sort(witnesses, {}, &Witness::misreading);
  return witnesses;
}

// Adds their letters as what they mean, if enough different words agree in how these look.
void Prove(const PageWords& page, std::span<const Witness> witnesses, PageAlphabet& alphabet,
           Misread& misread) {
  constexpr size_t kFewWords = 3;
  if (witnesses.size() < kFewWords) return;
  const auto [is_italic, read, meant] = witnesses[0].misreading;
  EngineVector<PageLetter>& proven = alphabet.Of(meant, is_italic);
  const size_t before = proven.size();
  for (const Witness& witness : witnesses) {
    std::ranges::copy_if(LettersOf(page, *witness.word, *witness.run), std::back_inserter(proven),
                         [read](const PageLetter& letter) { return letter.Reading() == read; });
  }
  EngineVector<std::string_view> agreeing;
  for (const PageLetter& letter : std::span(proven).subspan(before)) {
    if (std::ranges::find(agreeing, letter.text) == agreeing.end() &&
        ChangeOf(letter, alphabet).meant == meant) {
      agreeing.push_back(letter.text);
    }
  }
  if (agreeing.size() < kFewWords) {
    proven.resize(before);
  } else {
    misread.As(read, is_italic).set(static_cast<uint8_t>(meant));
  }
}

Misread ProveMisreadings(const PageWords& page, PageAlphabet& alphabet) {
  Misread misread;
  const EngineVector<Witness> witnesses = WitnessesOn(page);
  for (std::span<const Witness> left = witnesses; !left.empty();) {
    const auto [first, last] =
        std::ranges::equal_range(left, left[0].misreading, {}, &Witness::misreading);
    const std::span<const Witness> alike(first, last);
    Prove(page, alike, alphabet, misread);
    left = left.subspan(alike.size());
  }
  return misread;
}

// --- What they are ---

// Whether a lexicon knows the word with these letters changed.
bool MakeWord(const PageWord& word, const PageRun& run, std::span<const Change> changes) {
  std::string text(word.TextOf(run));
  for (const Change& change : changes) text[change.place - run.begin] = change.meant;
  return IsKnownWord(text);
}

// Whether it's worth a look. In words that are known, few letters are.
bool IsOpen(const PageWord& word, const PageRun& run, size_t place, Misread& misread) {
  return !run.ProvesLetters() || word.characters[place].IsDoubtful() ||
         misread.As(word.text[place], word.is_italic).any();
}

bool HasOpenLetter(const PageWord& word, const PageRun& run, Misread& misread) {
  for (size_t place = run.begin; place < run.end; ++place) {
    if (word.characters[place].shade >= 0 && IsOpen(word, run, place, misread)) return true;
  }
  return false;
}

// Those that make it a word, or another word. Names are in no lexicon: there only what looks like
// no other of its kind is another letter, and nothing speaks for one that stands alone, as in
// "12(b)".
EngineVector<Change> ChangesIn(const PageWords& page, const PageWord& word, const PageRun& run,
                               const PageAlphabet& alphabet, Misread& misread) {
  constexpr float kPossible = 1, kLikely = 4, kSure = 10;
  constexpr int kFewProven = 3;
  constexpr size_t kLongWord = 5;  // hardly any such word is another by chance
  const EngineVector<PageLetter> letters = LettersOf(page, word, run);
  const bool is_proven = run.ProvesLetters();
  EngineVector<Change> changes;
  for (const PageLetter& letter : letters) {
    if (!IsOpen(word, run, letter.place, misread)) continue;
    // Where the page shows none of its own kind, the next best proves nothing.
    if (alphabet.Of(letter.Reading(), word.is_italic).empty()) continue;
    const Change change = ChangeOf(letter, alphabet);
    const bool is_often_meant =
        misread.As(letter.Reading(), word.is_italic).test(static_cast<uint8_t>(change.meant));
    const bool is_shown = change.own_kind >= kFewProven || is_often_meant;
    if (is_proven && !is_shown) continue;
    // A dot that touches its letter tells no i from the word "I".
    const int other_case = CharAltCode(static_cast<uint8_t>(letter.Reading()));
    if (letters.size() == 1 && static_cast<uint8_t>(change.meant) == other_case) continue;
    const bool is_likely = !run.is_known && (is_often_meant || letters.size() >= kLongWord);
    const float least_odds = is_likely ? kPossible : run.is_known && !is_shown ? kSure : kLikely;
    if (change.meant != letter.Reading() && change.odds >= least_odds) changes.push_back(change);
  }
  std::ranges::sort(changes, std::greater<>(), &Change::odds);
  for (size_t count = changes.size(); count > 0; --count) {
    if (!MakeWord(word, run, std::span(changes).first(count))) continue;
    changes.resize(count);
    return changes;
  }
  if (letters.size() == 1 || run.is_known) return {};
  std::erase_if(changes, [](const Change& change) {
    return change.odds < kSure || change.own_kind < kFewProven;
  });
  return changes;
}

}  // namespace

void SettlePageLetters(PageWords& page, PageAlphabet& alphabet) {
  Misread misread = ProveMisreadings(page, alphabet);
  for (PageWord& word : page.words) {
    for (const PageRun& run : word.runs) {
      if (!HasOpenLetter(word, run, misread)) continue;
      SelectZoneLanguage(word.zone, word.box);
      for (const Change& change : ChangesIn(page, word, run, alphabet, misread)) {
        page.ReadAs(word, change.place, change.meant, "page letters");
      }
    }
  }
}

}  // namespace dorvane
