/*
 * Turns the letters of a word into a flat list of characters and swaps stretches of it for what
 * the host reads. Build makes the list, Answer rewrites the part in focus, and the lookups walk it
 * by letter number. Answer numbers only its first character and gives the rest 0, so apart from
 * the zeros the numbers never fall along the list, and the lookups depend on that.
 */
#include "engine/words/host_words/host_word_map.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"

namespace dorvane {

bool HostWordMap::Build(const WordChunk& word) {
  constexpr int kMostLetters = 100;
  constexpr int kGoodEnough = 330;
  entries_.clear();
  letter_count_ = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter_count_ == kMostLetters) {
      entries_.clear();
      return false;
    }
    const auto number = static_cast<int16_t>(++letter_count_);
    const Guess* guess = letter->guesses;
    const bool is_doubtful =
        letter->HasFlags(kSuspect) || guess == nullptr || guess->FirstCode() <= kRejectedCode;
    // A rejected first guess gives way to the second one from a confidence of 330 on, but the
    // letter stays doubtful, as that was settled before.
    if (is_doubtful && guess != nullptr && guess->FirstCode() == kRejectedCode &&
        guess->next != nullptr && guess->next->confidence >= kGoodEnough) {
      guess = guess->next;
    }
    if (guess == nullptr || guess->Text().empty() || CharIsUnread(guess->FirstCode())) {
      entries_.push_back({is_doubtful, number, kUnrecognisedCode});
      continue;
    }
    for (const char character : guess->Text()) {
      entries_.push_back({is_doubtful, number, static_cast<uint8_t>(character)});
    }
  }
  return !entries_.empty();
}

void HostWordMap::Answer(const HostWordFocus& focus, std::span<const uint8_t> characters) {
  const auto begin = std::ranges::find(entries_, focus.first, &HostWordEntry::letter);
  // Entries numbered 0 are not above focus.last, so the rest of an earlier answer is replaced
  // together with its first character.
  const auto end = std::find_if(begin, entries_.end(), [&focus](const HostWordEntry& entry) {
    return entry.letter > focus.last;
  });
  if (begin == end) return;
  if (characters.empty()) {
    for (HostWordEntry& entry : std::span(begin, end)) entry.is_doubtful = false;
    return;
  }
  EngineVector<HostWordEntry> answered(entries_.begin(), begin);
  // The answer goes under the first letter in focus: "m" for letters 3 and 4 is stored under 3,
  // and GroupEnd(3) then gets 4 from the next entry, 5.
  int16_t letter = begin->letter;
  for (const uint8_t character : characters) {
    answered.push_back({false, letter, character});
    letter = 0;
  }
  answered.insert(answered.end(), end, entries_.end());
  entries_ = std::move(answered);
}

int HostWordMap::FirstDoubtful(int from) const {
  for (const HostWordEntry& entry : entries_) {
    if (entry.is_doubtful && entry.letter >= from) return entry.letter;
  }
  return 0;
}

int HostWordMap::GroupAfter(int letter) const {
  for (const HostWordEntry& entry : entries_) {
    if (entry.letter > letter) return entry.letter;
  }
  return 0;
}

int HostWordMap::GroupBefore(int letter) const {
  int found = 0;
  for (const HostWordEntry& entry : entries_) {
    if (entry.letter >= letter) break;
    if (entry.letter != 0) found = entry.letter;
  }
  return found;
}

int HostWordMap::GroupEnd(int first) const {
  const int next = GroupAfter(first);
  return next != 0 ? next - 1 : letter_count_;
}

}  // namespace dorvane
