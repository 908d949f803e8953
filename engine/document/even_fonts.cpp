/*
 * Rewrites the font changes of a page zone by zone, so that a line keeps to one main font and its
 * runs depart from it in style, pitch or clearly different size. Each zone is read twice: first to
 * count the letters of each font, then line by line to cut runs, split them by word weight, merge
 * fonts that are alike and settle each run against the main font. New changes are gathered apart
 * and replace the old list last, since both passes read the old one. The latest main font carries
 * over to the next line, even into the next zone.
 */
#include "engine/document/even_fonts.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <tuple>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/word_weights.h"

namespace dorvane {
namespace {

// A run with fewer letters takes the main font whole, style included; one of exactly three is
// judged by its own font.
constexpr int32_t kFewLetters = 3;

struct FontRun {
  int32_t font;
  int32_t position;  // where it begins
  int32_t letters;
};

bool IsProportional(const DocFont& font) {
  return font.pitch == DocFont::kProportional;
}

// One is at most a third larger than the other.
bool AreLengthsAlike(int32_t a, int32_t b) {
  const auto [small, large] = std::minmax(a, b);
  return 3 * large <= 4 * small;
}

bool AreSizesAlike(const DocFont& a, const DocFont& b) {
  return AreLengthsAlike(a.point_size, b.point_size);
}

// Changes boldness alone and keeps the slant. Any weight but kBold counts as not bold, so
// SetWeights sorts out kUnknown before calling this.
DocFontStyle WithWeight(DocFontStyle style, Weight weight) {
  const bool is_italic = style == DocFontStyle::kItalic || style == DocFontStyle::kBoldItalic;
  if (weight == Weight::kBold) return is_italic ? DocFontStyle::kBoldItalic : DocFontStyle::kBold;
  return is_italic ? DocFontStyle::kItalic : DocFontStyle::kRoman;
}

// They may be one font that was measured twice.
bool AreAlike(const DocFont& a, const DocFont& b) {
  // Name and face class are not compared, so two faces of 11 and 12 points can merge, but 10 and
  // 12 can't.
  return a.style == b.style && IsProportional(a) == IsProportional(b) &&
         std::abs(a.point_size - b.point_size) <= 1;
}

class LineFonts {
 public:
  explicit LineFonts(PageDocument& document) : document_(document) {}

  void EvenOut(DocZone& zone, ZoneWeights weights);

 private:
  void CountLetters(const DocZone& zone);
  int32_t CommonFont(int32_t font) const;
  void FindRuns(const DocZone& zone, const DocLine& line);
  void SetWeights(const DocLine& line);
  bool IsAsHigh(const DocLine& line, int32_t font) const;
  int32_t MainFont(const DocLine& line) const;
  int32_t FontOf(const FontRun& run, int32_t main_font);
  int32_t Styled(int32_t font, DocFontStyle style);

  PageDocument& document_;
  // Shares its index with document_.fonts. Run fonts index it unchecked, so they must lie between
  // 0 and kLastDocFont.
  std::array<int32_t, kLastDocFont + 1> letters_ = {};  // of a zone, by their font
  EngineVector<FontRun> runs_;                          // of one line
  ZoneWeights weights_;
  int32_t last_main_font_ = kDocUnset;
};

void LineFonts::EvenOut(DocZone& zone, ZoneWeights weights) {
  weights_ = std::move(weights);
  CountLetters(zone);
  DocList<FontChange> changes;
  int32_t font = kDocUnset;
  for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    FindRuns(zone, *line);
    for (FontRun& run : runs_) run.font = CommonFont(run.font);
    last_main_font_ = line->main_font = MainFont(*line);
    // The old changes are freed below, so no line may go on pointing at them. A line that
    // continues in the font before it keeps null here.
    line->first_font_change = line->last_font_change = nullptr;
    for (const FontRun& run : runs_) {
      const int32_t run_font = FontOf(run, line->main_font);
      if (run_font == font) continue;
      font = run_font;
      FontChange* const change = FontChangeNew();
      change->font = font;
      change->position = run.position;
      change->line = line;
      changes.Append(change);
      if (line->first_font_change == nullptr) line->first_font_change = change;
      line->last_font_change = change;
    }
  }
  if (changes.IsEmpty()) return;
  zone.font_changes.Clear(FontChangeFree);
  zone.font_changes = changes;
  zone.font = changes.first->font;
}

void LineFonts::CountLetters(const DocZone& zone) {
  letters_.fill(0);
  for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
    FindRuns(zone, *line);
    for (const FontRun& run : runs_) letters_[static_cast<size_t>(run.font)] += run.letters;
  }
}

int32_t LineFonts::CommonFont(int32_t font) const {
  const DocFont& own = DocFontOrDefault(font);
  auto common = static_cast<size_t>(font);
  for (size_t i = 0; i < letters_.size(); ++i) {
    // Likeness is tested against the font asked for, not the best so far, so sizes can't creep
    // from 10 over 11 to 12. At equal counts the font asked for stays.
    if (letters_[i] > letters_[common] && AreAlike(own, document_.fonts[i])) common = i;
  }
  return static_cast<int32_t>(common);
}

// What was told word by word yields to what the whole page tells.
void LineFonts::SetWeights(const DocLine& line) {
  EngineVector<FontRun> runs;
  const auto add = [&](int32_t font, int32_t position) {
    if (runs.empty() || runs.back().font != font) runs.push_back({font, position, 0});
  };
  // The weight begins as unknown on each line, so characters before the first weighed word keep
  // their measured style. After that it holds across run borders until the next word.
  auto word = std::ranges::lower_bound(weights_, line.first_position, {}, &WeighedWord::first);
  Weight weight = Weight::kUnknown;
  for (size_t i = 0; i < runs_.size(); ++i) {
    const int32_t end = i + 1 < runs_.size() ? runs_[i + 1].position : line.last_position + 1;
    const auto font = [&] {
      const DocFontStyle style = DocFontOrDefault(runs_[i].font).style;
      return weight == Weight::kUnknown ? runs_[i].font
                                        : Styled(runs_[i].font, WithWeight(style, weight));
    };
    int32_t position = runs_[i].position;
    for (; word != weights_.end() && word->first < end; ++word) {
      // What stands before the word is added while the old weight still holds. In a run from 0 to
      // 9 with a bold word at 0 and a lighter one at 6, this adds the bold run at 0, and the rest
      // follows after the loop.
      if (word->first > position) add(font(), position);
      weight = word->weight;
      position = word->first;
    }
    if (position < end) add(font(), position);
  }
  if (!runs.empty()) runs_ = std::move(runs);  // or else the line has no characters
}

void LineFonts::FindRuns(const DocZone& zone, const DocLine& line) {
  runs_.clear();
  // The font in force may stem from a change in an earlier line, so it is looked up by position.
  // This entry also keeps runs_ from being empty, which MainFont relies on.
  runs_.push_back({FontAtPosition(zone, line.first_position), line.first_position, 0});
  const FontChange* change = zone.font_changes.first;
  for (; change != nullptr && change->position <= line.last_position; change = change->next) {
    if (change->position <= line.first_position || DocFontGet(change->font) == nullptr) continue;
    runs_.push_back({change->font, change->position, 0});
  }
  // Must come before the counting, since it replaces the runs with new ones of 0 letters.
  SetWeights(line);
  size_t run = 0;
  for (int32_t position = line.first_position; position <= line.last_position; ++position) {
    while (run + 1 < runs_.size() && runs_[run + 1].position <= position) ++run;
    const uint8_t code = zone.characters[static_cast<size_t>(position)].code;
    if (CharClassTest(code, kLetterClass)) ++runs_[run].letters;
  }
}

// Of the tallest character. A dash alone may have told the size of the font.
bool LineFonts::IsAsHigh(const DocLine& line, int32_t font) const {
  constexpr int32_t kMicronsInInch = 25'400;
  const DocPage& page = document_.page;
  int32_t height = 0;
  for (const DocChar& character : LineCharacters(line)) {
    height = std::max(height, character.box.Height());
  }
  if (page.y_resolution > 0) height = height * kMicronsInInch / page.y_resolution;
  return AreLengthsAlike(height, DocFontOrDefault(font).heights.front());
}

// A line without letters takes after the one above.
int32_t LineFonts::MainFont(const DocLine& line) const {
  int32_t main_font = runs_.front().font, most = 0;
  for (const FontRun& run : runs_) {
    int32_t letters = 0;
    // Sums all runs of the font, so one that other words interrupt counts in full. At a tie the
    // earlier font stays; without letters, the first.
    for (const FontRun& other : runs_) letters += other.font == run.font ? other.letters : 0;
    if (letters > most) {
      most = letters;
      main_font = run.font;
    }
  }
  // Figures of 9 points below a line of 12 take its font. At 7 points they do so only if their
  // tallest character fits that font's height.
  const bool takes_after =
      most == 0 && last_main_font_ != kDocUnset &&
      (AreSizesAlike(DocFontOrDefault(main_font), DocFontOrDefault(last_main_font_)) ||
       IsAsHigh(line, last_main_font_));
  return takes_after ? last_main_font_ : main_font;
}

int32_t LineFonts::FontOf(const FontRun& run, int32_t main_font) {
  if (run.letters < kFewLetters || run.font == main_font) return main_font;
  const DocFont& own = DocFontOrDefault(run.font);
  const DocFont& common = DocFontOrDefault(main_font);
  // Another pitch or a clearly different size keeps the run's font. Otherwise only its style
  // survives: bold sans of 11 points in a serif line of 12 becomes bold serif of 12.
  if (IsProportional(own) != IsProportional(common) || !AreSizesAlike(own, common)) return run.font;
  return Styled(main_font, own.style);
}

// A font that differs only in its style. What the page doesn't have becomes one of the last fonts,
// whose numbers are hardly ever reached.
int32_t LineFonts::Styled(int32_t font, DocFontStyle style) {
  DocFont wanted = DocFontOrDefault(font);
  if (wanted.style == style) return font;
  wanted.style = style;
  const auto key = [](const DocFont& known) {
    return std::tuple(known.name, known.face_class, known.style, known.pitch, known.point_size);
  };
  auto& fonts = document_.fonts;
  const auto known = std::ranges::find(fonts, key(wanted), key);
  if (known != fonts.end()) return static_cast<int32_t>(known - fonts.begin());
  const auto free = std::find_if(fonts.rbegin(), fonts.rend(),
                                 [](const DocFont& candidate) { return !candidate.IsSet(); });
  // With no free slot the style is given up and the font returned as it came.
  if (free == fonts.rend()) return font;
  *free = wanted;
  // For the last of 10 slots rend() - free is 10, which gives index 9.
  return static_cast<int32_t>(fonts.rend() - free) - 1;
}

}  // namespace

void EvenOutFonts(PageDocument& document) {
  LineFonts fonts(document);
  EngineVector<ZoneWeights> weights = WeighWords(document.page);
  auto of_zone = weights.begin();
  for (DocZone& zone : document.page.zones) {
    // Weights are matched to zones by order; zones left over get an empty list and keep their
    // measured styles.
    fonts.EvenOut(zone, of_zone == weights.end() ? ZoneWeights() : std::move(*of_zone++));
  }
}

}  // namespace dorvane
