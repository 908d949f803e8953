// Counts what each pass over a word, and each rule of the whole page, does to words: how many it
// changes, how many of them come nearer to the true text or farther from it, and which later rule
// puts them back. So it shows which rules do more harm than good.
//
//   RuleEffects effects;
//   SetReadingListener(&effects);
//   ... read a page, and score it ...
//   effects.AddPage(reading, truth, score, x_scale, y_scale);
//   effects.Print(std::cout);
//
// A program that includes this links the engine's folder of words.
#ifndef DORVANE_TESTKIT_RULE_EFFECTS_H_
#define DORVANE_TESTKIT_RULE_EFFECTS_H_

#include <algorithm>
#include <cstddef>
#include <iomanip>
#include <map>
#include <ostream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/letter.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/word.h"
#include "testkit/overlay_layers.h"
#include "testkit/read_page.h"
#include "testkit/reading_score.h"

namespace dorvane::testkit {

// Follows words through the passes and page rules that change them and sums up, rule by rule, what
// the changes did. OnPass keeps a word's letters as they stand after a pass and notes a change
// where the text differs from before; OnPageRule does so for finished words. AddPage then finds
// the true words at each changed word's place, judges the changes by their distance from these,
// and forgets the words. It has to be called for each page before the next one is heard; the
// effects add up until Print shows them.
class RuleEffects final : public ReadingListener {
 public:
  void OnLetterRead(const WordChunk&, const Letter&) override {}
  void OnPieceRead(const WordChunk&, const Letter&) override {}
  void OnRowJudged(const WordChunk&, int, bool) override {}

  void OnPass(const WordChunk& word, const char* pass, RunMode) override {
    const std::string_view name = pass;
    // A new word gets the index that it will have once it's added below. The address alone doesn't
    // tell words apart, as another word may come at the same one.
    auto [found, is_new] = places_.try_emplace(&word, words_.size());
    const Rect box = BoxOnPage(word, word.box);
    if (!is_new) {
      Word& known = words_[found->second];
      const bool is_read = name == "recognition";
      // A finished word stays in words_ for AddPage; only the index for this address moves on to a
      // new entry. An unfinished one that is recognized again starts over, without its changes so
      // far.
      if (known.is_finished && (is_read || !HasMiddleOf(known.box, box))) {
        is_new = true;  // another word where a finished one was
        found->second = words_.size();
      } else if (is_read) {
        known = {};  // once more
      }
    }
    if (is_new) words_.emplace_back();
    Word& noted = words_[found->second];
    // Without letters from an earlier pass there's nothing to compare with, so the first text
    // heard isn't a change.
    const bool is_first = noted.letters.empty();
    const std::string before = noted.Text();
    noted.box = box;
    noted.letters.clear();
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      const bool has_reading = letter->guesses != nullptr;
      noted.letters.push_back({BoxOnPage(word, letter->box),
                               has_reading ? ReadingToUtf8(letter->guesses->Text()) : "~"});
    }
    if (!is_first) noted.Note(pass, before);
    noted.is_finished |= name == "end";
  }

  void OnPageRule(const Rect& place, const char* rule, std::string_view text) override {
    for (Word& word : words_) {
      if (!word.is_finished || !HasMiddleOf(word.box, place)) continue;
      const std::string before = word.Text();
      std::string now = ReadingToUtf8(text);
      for (PlacedText& letter : word.letters) {
        // The first letter in the place takes the whole text and the others become empty: "m" put
        // for "r" and "n" leaves "m" and nothing.
        if (HasMiddleOf(place, letter.box)) letter.text = std::exchange(now, {});
      }
      word.Note(rule, before);
    }
  }

  // Judges what was heard since the last call. The scales lead from the reading's boxes to the
  // engine's image.
  void AddPage(const PageReading& reading, std::string_view truth, const ReadingScore& score,
               double x_scale = 1, double y_scale = 1) {
    const std::u32string true_text = ComparedText(truth), read = ComparedText(reading.text);
    const bool is_in_capitals = InCapitals(true_text) == true_text;  // as true texts of receipts
    std::vector<size_t> letter_places;  // in the true text
    for (size_t i = 0; i < read.size() && i < score.places.size(); ++i) {
      // White space gets no entry, as letter_places and reading.letters are paired by index below.
      // The score has to be of this very reading, since its places are looked up by character.
      if (!IsBlank(read[i])) letter_places.push_back(score.places[i]);
    }
    for (const Word& word : words_) {
      if (!word.is_finished || word.changes.empty()) continue;
      size_t begin = true_text.size(), end = 0;
      for (size_t i = 0; i < std::min(letter_places.size(), reading.letters.size()); ++i) {
        const HostRect& box = reading.letters[i].box;
        const double x = (box.left + box.right) * x_scale / 2;
        const double y = (box.top + box.bottom) * y_scale / 2;
        if (x < word.box.left || x > word.box.right || y < word.box.top || y > word.box.bottom) {
          continue;
        }
        begin = std::min(begin, letter_places[i]);
        end = std::max(end, letter_places[i]);
      }
      // No letter read has its middle in the word's box, so there's no true text to judge by.
      if (begin > end) continue;
      while (begin > 0 && !IsBlank(true_text[begin - 1])) --begin;
      while (end < true_text.size() && !IsBlank(true_text[end])) ++end;
      // By now the range covers whole words: letters at places 8 to 11 of "modern corner" have
      // widened it to 7 and 13, which is "corner".
      Judge(word, true_text.substr(begin, end - begin), is_in_capitals);
    }
    // Words and their addresses belong to one page; effects_ stays, for the sum over pages.
    words_.clear();
    places_.clear();
  }

  void Print(std::ostream& out) const {
    out << "\nchanged helped harmed  by\n";
    for (const Effect& effect : effects_) {
      out << std::setw(7) << effect.changed << std::setw(7) << effect.helped << std::setw(7)
          << effect.harmed << "  " << effect.rule;
      for (const auto& [rule, count] : effect.put_back) {
        out << "; " << count << " put back by " << rule;
      }
      out << '\n';
      for (const auto& [example, count] : effect.harm) {
        out << std::setw(26) << count << "  " << example << '\n';
      }
    }
  }

 private:
  struct PlacedText {
    Rect box;
    std::string text;
  };
  struct Change {
    std::string rule, before, after;
  };
  struct Word {
    std::string Text() const {
      std::string text;
      for (const PlacedText& letter : letters) text += letter.text;
      return text;
    }
    void Note(const char* rule, const std::string& before) {
      std::string after = Text();
      if (after != before) changes.push_back({rule, before, std::move(after)});
    }

    Rect box;
    std::vector<PlacedText> letters;
    std::vector<Change> changes;
    bool is_finished = false;
  };
  // Changes that bring a word neither nearer nor farther count in `changed` alone. `put_back`
  // counts by the later rule, `harm` by example, such as "modern became modem".
  struct Effect {
    std::string rule;
    int changed = 0, helped = 0, harmed = 0;
    std::map<std::string, int> put_back, harm;
  };

  static std::u32string InCapitals(std::u32string text) {
    for (char32_t& code : text) {
      if (code >= U'a' && code <= U'z') code -= U'a' - U'A';
    }
    return text;
  }

  static bool IsBlank(char32_t code) { return code == U' ' || code == U'\n'; }

  // Whether the middle of `box` lies in `place`, edges included; the two can't be exchanged.
  static bool HasMiddleOf(const Rect& place, const Rect& box) {
    return box.MiddleX() >= place.left && box.MiddleX() <= place.right &&
           box.MiddleY() >= place.top && box.MiddleY() <= place.bottom;
  }

  // The reference holds only until a new rule makes the vector grow, so it has to be used before
  // the next call.
  Effect& EffectOf(const std::string& rule) {
    const auto found = std::ranges::find(effects_, rule, &Effect::rule);
    if (found != effects_.end()) return *found;
    effects_.emplace_back().rule = rule;
    return effects_.back();
  }

  void Judge(const Word& word, const std::u32string& truth, bool is_in_capitals) {
    const auto distance = [&](const std::string& text) {
      const std::u32string compared = ComparedText(text);
      return ScoreReading(truth, is_in_capitals ? InCapitals(compared) : compared).wrong;
    };
    for (size_t i = 0; i < word.changes.size(); ++i) {
      const auto& [rule, before, after] = word.changes[i];
      Effect& effect = EffectOf(rule);
      // Positive when the word came nearer: beside "modern", going from "modem" to "modern" gives
      // 2 - 0 = 2.
      const int gain = distance(before) - distance(after);
      ++effect.changed;
      effect.helped += gain > 0;
      effect.harmed += gain < 0;
      if (gain < 0) ++effect.harm[before + " became " + after];
      // Only the first later change that restores the text counts, so a change is put back at most
      // once.
      for (size_t later = i + 1; later < word.changes.size(); ++later) {
        if (word.changes[later].after != before) continue;
        ++effect.put_back[word.changes[later].rule];
        break;
      }
    }
  }

  std::map<const WordChunk*, size_t> places_;  // in words_
  std::vector<Word> words_;
  std::vector<Effect> effects_;  // in the order in which they were heard of first
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_RULE_EFFECTS_H_
