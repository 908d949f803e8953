// The words of the page as they read by now, and how their characters look.
//
// Each is noted when it's finished. When all are there, those who decide what only the whole page
// tells go over them, one after another (page_comparisons.h). What one of them has corrected is
// what the next one reads.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PAGE_WORDS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PAGE_WORDS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/page/figure_ink.h"
#include "engine/words/page/letter_shade.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/stroke_profile.h"

namespace dorvane {

struct PageCharacter {
  static constexpr int kLargestLead = 200;
  struct Guess {
    char reading = 0;
    int16_t behind = 0;  // the first one
  };

  // By how much the classifiers prefer what they read first.
  int LeadOver(char other) const;

  // Nearly all letters of clean pages are surer.
  bool IsDoubtful() const { return confidence < 500; }

  Rect box = {};  // on the page
  int32_t confidence = 0;
  bool is_one_kind = false;      // of letters that touch and were read as one: "ll", but not "fi"
  bool has_dot = false;          // or other pieces of its own
  bool has_mark_within = false;  // as dotted zeros; known of those that look like others
  std::array<Guess, 6> guesses = {};          // the best of the classifiers
  std::optional<StrokeProfile> profile = {};  // of those that look like others
  int32_t shade = -1, figure = -1;            // in PageWords, where they are needed
};

// Letters and figures between two marks.
struct PageRun {
  // Many words of fewer letters are other words, too.
  bool ProvesLetters() const {
    constexpr size_t kFewLetters = 3;
    return is_known && end - begin >= kFewLetters;
  }

  size_t begin, end;  // its characters
  bool is_known;      // to the lexicons
};

// A character that stands where amounts have their sign, and what its ink shows.
struct MoneySignPlace {
  size_t place;  // in its word
  MoneySignVotes votes;
};

struct PageWord {
  // Words are finished in no order, but judged as they are read.
  std::array<int32_t, 3> Order() const { return {line.top, line.left, box.left}; }
  std::string_view TextOf(const PageRun& run) const {
    return std::string_view(text).substr(run.begin, run.end - run.begin);
  }
  // In the shades of its letters, so that those of all sizes compare.
  float CellSize() const {
    constexpr float kCellsOfXHeight = 7;
    return static_cast<float>(x_height) / kCellsOfXHeight;
  }
  // Nothing where its ink shows that it's no other.
  std::optional<LookAlike> LookAlikeAt(size_t place) const;

  int zone;
  Rect line, box;
  int32_t x_height;
  bool is_typed, is_italic;
  bool is_final = false;  // only shows what others are
  std::string text = {};  // as it reads by now
  EngineVector<PageCharacter> characters = {};
  EngineVector<PageRun> runs = {};
  EngineVector<MoneySignPlace> money_signs = {};
};

struct PageWords {
  // But for final words, and for what the word's zone can't have.
  void ReadAs(PageWord& word, size_t place, char meant, const char* rule);

  // Null where it wasn't kept.
  const LetterShade* ShadeOf(const PageCharacter& character) const {
    return character.shade < 0 ? nullptr : &shades[static_cast<size_t>(character.shade)];
  }
  const FigureInk* FigureInkOf(const PageCharacter& character) const {
    return character.figure < 0 ? nullptr : &figures[static_cast<size_t>(character.figure)];
  }

  EngineVector<PageWord> words;
  EngineVector<LetterShade> shades;
  EngineVector<FigureInk> figures;
  EngineVector<SettledCharacter> settled;  // what was read as another character, in this order
  EngineVector<RecutLetters> recut;        // behind all these
};

// Until the page ends.
PageWords& NotedWords();

// For each finished word, while its letters still have their other readings.
void NotePageWord(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PAGE_WORDS_H_
