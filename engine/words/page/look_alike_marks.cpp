/*
 * Decides whether a stroke is a bar, a slash or a letter by weighing signs of its shape and its
 * surroundings. MarkShownAt measures width, lean and ends on the profile, gets from ReachOf how
 * far the stroke sticks out of its line, and asks IsAmongItalics and MakesKnownWord what the text
 * says. Each sign adds to a score for a bar and one for a slash, while a letter keeps the fixed
 * score of 0 that either must beat.
 */
#include "engine/words/page/look_alike_marks.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "engine/classify/known_word.h"
#include "engine/classify/text_characters.h"
#include "engine/lines/line_measures.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// The words around one that tell about its print.
constexpr size_t kWordsNear = 6;
// The min keeps the unsigned difference from wrapping: word 2 gives 0, word 10 gives 4.
size_t FirstNear(size_t word) {
  return word - std::min(word, kWordsNear);
}
// One past the last word near, cut at the end of the list: of 12 words, word 3 gives 10 and word
// 10 gives 12.
size_t EndOfNear(const EngineVector<PageWord>& words, size_t word) {
  return std::min(word + kWordsNear + 1, words.size());
}

bool ShareRows(const Rect& a, const Rect& b) {
  return a.top <= b.bottom && b.top <= a.bottom;
}

// How far the character reaches below and above the letters and figures near it, in their height; 0
// without any.
struct Reach {
  float below = 0, above = 0;
};

Reach ReachOf(const EngineVector<PageWord>& words, size_t word, const Rect& box) {
  // I, l and 1 are in neither list, as they may be misread bars; J, Q, g or p may hang below the
  // baseline and would pull it down.
  constexpr std::string_view kTall = "ABCDEFGHKLMNOPRSTUVWXYZbdfhk023456789",
                             kLow = "aceimnorsuvwxz";  // on the baseline, too
  constexpr float kHighest = 0.6f, kDeep = 0.15f, kMostAbove = 0.8f;
  EngineVector<int32_t> bottoms, heights;
  std::optional<Rect> stroke;  // that hangs least below the line
  for (size_t i = FirstNear(word); i < EndOfNear(words, word); ++i) {
    if (words[i].zone != words[word].zone) continue;
    for (size_t place = 0; place < words[i].text.size(); ++place) {
      const Rect& other = words[i].characters[place].box;
      const char character = words[i].text[place];
      const bool is_tall = kTall.find(character) != kTall.npos;
      // A raised figure ends above the baseline and would lift it.
      if (!ShareRows(other, box) || (IsFigure(character) && IsRaisedBeside(other, box))) continue;
      // Rows count downwards, so the smallest bottom hangs least. The character in question may be
      // chosen itself, but a 1 beside a bar ends higher and is taken instead.
      if (words[i].characters[place].profile && (!stroke || other.bottom < stroke->bottom)) {
        stroke = other;
      }
      if (!is_tall && kLow.find(character) == kLow.npos) continue;
      bottoms.push_back(other.bottom);
      if (is_tall) heights.push_back(other.Height());
    }
  }
  if (bottoms.empty()) {  // "1 | 11 | 111"
    if (!stroke) return {};
    bottoms.push_back(stroke->bottom);
    heights.push_back(stroke->Height());
  }
  // Only low letters were near, so the height is estimated: an x-height of 20 gives 28.
  if (heights.empty()) heights.push_back(words[word].x_height * 7 / 5);
  const auto baseline = static_cast<float>(Median(bottoms)),
             height = static_cast<float>(Median(heights));
  // With a baseline of 100 and a height of 30, a box from row 65 to row 106 has 6 / 30 = 0.2
  // below, cut to 0.15, and 36 / 30 - 1 = 0.2 above. The limits keep one stray box from
  // outweighing all other signs.
  return {std::clamp((static_cast<float>(box.bottom) - baseline) / height, -kHighest, kDeep),
          std::clamp((baseline + 1 - static_cast<float>(box.top)) / height - 1, -kMostAbove,
                     kMostAbove)};
}

// A number tells little of whether print leans, as its strokes may be slashes.
bool IsAmongItalics(const EngineVector<PageWord>& words, size_t word) {
  const auto has_letters = [&words](size_t i) {
    return std::ranges::any_of(words[i].text, [](char character) {
      return IsOfClass(character, kLetterClass) && !LookAlikeOf(character);
    });
  };
  // Both searches start at the word itself, so if it has clear letters, its own print decides
  // alone. Otherwise each stops at the nearest word with some, or at the edge of the window.
  size_t before = word, behind = word;
  while (before > FirstNear(word) && !has_letters(before)) --before;
  while (behind + 1 < EndOfNear(words, word) && !has_letters(behind)) ++behind;
  return words[before].is_italic || words[behind].is_italic;
}

// With the stroke as a letter, a word that lexicons know.
bool MakesKnownWord(const PageWord& word, size_t place) {
  constexpr size_t kShortest = 3;
  std::string text = word.text;
  // Only a mark is replaced; a letter or figure is looked up as it was read.
  if (!IsLetterOrFigure(text[place])) text[place] = 'l';
  const std::string_view run = RunAround(text, place);
  return run.size() >= kShortest && IsKnownWord(run);
}

}  // namespace

char MarkShownAt(const EngineVector<PageWord>& words, size_t word, size_t place) {
  constexpr float kUpright = 0.2f, kNoFlag = 0.1f;  // beyond which no more is told
  constexpr float kLargestLead = PageCharacter::kLargestLead;
  const PageCharacter& character = words[word].characters[place];
  const StrokeProfile& profile = *character.profile;
  // A band has two values, one for each side: 0.1 and 0.3 make a width of 0.4 and a middle 0.1 off
  // the axis.
  const auto width = [&profile](size_t band) { return profile[2 * band] + profile[2 * band + 1]; };
  const auto middle = [&profile](size_t band) {
    return (profile[2 * band + 1] - profile[2 * band]) / 2;
  };
  const Reach reach = ReachOf(words, word, character.box);
  const float stem = (width(2) + width(3) + width(4) + width(5)) / 4;
  // Positive where the first two bands lie farther to the second side than the last two, as in a
  // slash. Only this direction is capped below, so a lean the other way counts in full against
  // one.
  const float lean = (middle(0) + middle(1) - middle(6) - middle(7)) / 2;
  const float ends = std::max(width(0), width(7)) - stem;  // flags, feet and serifs
  // Fitted to printed pages, as how much likelier they make a bar or a slash than a letter.
  const struct {
    // The weights are what a sign of 1 adds to each score; the first row, whose sign is constant,
    // sets where the scores start.
    float sign, of_bar, of_slash;
  } kSigns[] = {
      {1, -6.9f, 1.1f},
      {reach.below, 55.6f, -8.4f},
      {reach.above, 11.6f, 0.2f},
      {stem, -44.5f, -17.9f},
      {std::min(lean, kUpright), 8.5f, 40.4f},
      {std::min(ends, kNoFlag), -18.7f, -15.6f},
      {IsAmongItalics(words, word) ? 1.0f : 0.0f, -0.9f, -4.8f},
      {static_cast<float>(character.LeadOver('/')) / kLargestLead, 5.1f, -4.9f},
      {words[word].text.size() == 1 ? 1.0f : 0.0f, 1.6f, 1.6f},
      {MakesKnownWord(words[word], place) ? 1.0f : 0.0f, -1.4f, -6},
  };
  // A stem of 0.2 with all other signs 0 gives a slash 1.1 - 3.6 = -2.5, so it's a letter; a lean
  // of 0.2 adds 8.1 and makes it a slash.
  float bar = 0, slash = 0;
  for (const auto& [sign, of_bar, of_slash] : kSigns) {
    bar += sign * of_bar;
    slash += sign * of_slash;
  }
  if (std::max(bar, slash) <= 0) return 0;
  return bar > slash ? '|' : '/';
}

}  // namespace dorvane
