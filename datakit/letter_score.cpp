/*
 * Measures a classifier by drawing characters in all upright and italic fonts it is given, at
 * several sizes, resolutions and grid offsets, and counting the right answers. ScoreLetters and
 * ScoreMarks differ only in which characters they take and what they accept as right. Both go
 * through Score to a Counter, which makes a SampleMaker for each size and resolution and passes
 * its samples to the classifier. Counts go to the character and the font family, misses also to a
 * table of confusions, and sorting waits until the end.
 */
#include "datakit/letter_score.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <map>
#include <string>
#include <utility>

namespace dorvane::datakit {
namespace {

using testkit::DrawnText;
using testkit::Font;
using testkit::FontFile;
using testkit::PageImage;

constexpr double kPoints[] = {8, 9, 10, 12, 14};
constexpr int kResolutions[] = {200, 300, 600};
constexpr double kGridShifts[] = {0.2, 0.7};  // a letter falls onto the scanner's grid by chance

int InkHeight(Font& font, char32_t letter) {
  return font.Draw(std::u32string(1, letter)).boxes[0].Height();
}

// Draws the characters with one font at one size.
class SampleMaker {
 public:
  SampleMaker(const FontFile& file, double points, int dpi)
      : font_({.font = file, .points = points}, dpi) {
    sample_.points = points;
    sample_.dpi = dpi;
    // Both heights depend only on font, size and resolution, so they are measured once and stay in
    // the sample while Draw replaces its code, image and baseline.
    sample_.x_height = InkHeight(font_, 'x');
    sample_.capital_height = InkHeight(font_, 'H');
  }

  bool Has(const Character& character) const { return font_.Has(character.info.unicode); }

  // Overwrites the one sample that the maker owns, so a reference from an earlier call shows the
  // new character. The second offset complements the first: 0.2 goes with 0.8, and 0.7 with 0.3.
  const LetterSample& Draw(const Character& character, double shift) {
    const DrawnText drawn =
        font_.Draw(std::u32string(1, character.info.unicode), 1, shift, 1 - shift);
    const PageImage image = drawn.ink.Threshold();
    const Rect box = image.InkBox();
    sample_.code = character.code;
    sample_.image = image.Crop(box);
    // Moves the baseline into the rows of the cropped image: a line at row 40.3 with the topmost
    // ink at row 12 gives 28.
    sample_.baseline = static_cast<int>(std::lround(drawn.baseline)) - box.top;
    return sample_;
  }

 private:
  Font font_;
  LetterSample sample_;
};

// Only the codes 33 to 126 print as themselves. A space comes out as "code 32", an accented letter
// by its number, too.
std::string Printed(int code) {
  if (code == 0) return "nothing";
  return code > ' ' && code < 127 ? std::string(1, static_cast<char>(code))
                                  : "code " + std::to_string(code);
}

bool IsMark(const Character& character) {
  return (character.info.char_class & kLetterOrDigit) == 0;
}

// Counts the samples of the characters that are wanted.
class Counter {
 public:
  using IsWanted = std::function<bool(const Character&)>;
  using IsRight = std::function<bool(int code, std::span<const int> readings)>;

  // The classifier is kept by reference and must outlive the counter.
  Counter(const LetterClassifier& classify, IsWanted is_wanted, IsRight is_right)
      : classify_(classify), is_wanted_(std::move(is_wanted)), is_right_(std::move(is_right)) {}

  void Add(const FontFile& font, const CodePageCharacters& characters) {
    // Compares with the last family only, so the faces of a family must follow each other: A, B, A
    // would make two entries for A.
    if (families_.empty() || families_.back().name != font.family) {
      families_.push_back({{}, font.family});
    }
    for (const double points : kPoints) {
      for (const int dpi : kResolutions) {
        SampleMaker maker(font, points, dpi);
        for (const Character& character : characters.characters) {
          const bool is_measured =
              character.is_read && character.code < kFirstMultiLetterCode && is_wanted_(character);
          // A character that the font lacks adds no sample, so it counts neither as right nor as
          // wrong.
          if (!is_measured || !maker.Has(character)) continue;
          for (const double shift : kGridShifts) Add(maker.Draw(character, shift));
        }
      }
    }
  }

  LetterScores Scores() const {
    LetterScores result;
    result.families = families_;
    for (const auto& [code, count] : characters_) result.characters.push_back({count, code});
    for (const auto& [codes, times] : confusions_) {
      result.confusions.push_back({codes.first, codes.second, times});
    }
    // The maps gave their entries in the order of the codes, and a stable sort keeps that order
    // among equals.
    std::stable_sort(result.characters.begin(), result.characters.end(),
                     [](const auto& a, const auto& b) { return a.Share() < b.Share(); });
    std::stable_sort(result.confusions.begin(), result.confusions.end(),
                     [](const auto& a, const auto& b) { return a.count > b.count; });
    return result;
  }

 private:
  void Add(const LetterSample& sample) {
    const std::vector<int> readings = classify_(sample);
    const bool is_right = is_right_(sample.code, readings);
    // Each sample counts for its character and for the family added last. The cast gives both
    // pointers one type, which the braced list needs.
    for (LetterScores::Count* count :
         {&characters_[sample.code], static_cast<LetterScores::Count*>(&families_.back())}) {
      ++count->samples;
      count->right += is_right;
    }
    // Only the best reading is noted, even for marks, where all of them were searched.
    if (!is_right) ++confusions_[{sample.code, readings.empty() ? 0 : readings[0]}];
  }

  const LetterClassifier& classify_;
  IsWanted is_wanted_;
  IsRight is_right_;
  std::vector<LetterScores::Family> families_;
  std::map<int, LetterScores::Count> characters_;
  std::map<std::pair<int, int>, int> confusions_;
};

LetterScores Score(std::span<const FontFile> fonts, const CodePageCharacters& characters,
                   Counter counter) {
  for (const FontFile& font : fonts) {
    // Bold faces are skipped before a family is opened for them, so a family with no other faces
    // doesn't appear.
    if (!font.bold) counter.Add(font, characters);
  }
  return counter.Scores();
}

}  // namespace

LetterScores ScoreLetters(std::span<const FontFile> fonts, const CodePageCharacters& characters,
                          const LetterClassifier& classify) {
  const auto is_right = [&](int code, std::span<const int> readings) {
    // The list must be known to have a reading before the first is looked at. A right code further
    // back doesn't help.
    return !readings.empty() && (readings[0] == code || characters.LookAlike(readings[0], code));
  };
  return Score(fonts, characters, {classify, std::not_fn(IsMark), is_right});
}

LetterScores ScoreMarks(std::span<const FontFile> fonts, const CodePageCharacters& characters,
                        const LetterClassifier& classify) {
  const auto is_right = [&](int code, std::span<const int> readings) {
    return std::ranges::any_of(readings, [&](int read) {
      // LookAlike is asked first, so Find is dereferenced only for codes that passed it.
      return read == code || (characters.LookAlike(read, code) && IsMark(*characters.Find(read)));
    });
  };
  return Score(fonts, characters, {classify, IsMark, is_right});
}

// Adds up the samples before dividing, so larger families weigh more: 90 of 100 and 150 of 300
// give 0.6, where the mean of the shares would be 0.7. Without samples it is 0.
double LetterScores::Share() const {
  Count all;
  for (const Family& family : families) {
    all.samples += family.samples;
    all.right += family.right;
  }
  return all.Share();
}

void PrintScores(std::string_view title, const LetterScores& scores, std::ostream& out) {
  constexpr size_t kShown = 12;
  // These settings stay on the stream after the call.
  out << std::fixed << std::setprecision(2);
  out << title << ": " << 100 * scores.Share() << " %, of";
  for (const LetterScores::Family& family : scores.families) {
    out << "  " << family.name << ' ' << 100 * family.Share();
  }
  out << "\nweakest:";
  // The worst stand first, so the cut after 12 drops the better ones; a shorter list is printed
  // whole.
  for (size_t i = 0; i < std::min(kShown, scores.characters.size()); ++i) {
    const LetterScores::Character& character = scores.characters[i];
    out << "  " << Printed(character.code) << ' ' << 100 * character.Share();
  }
  out << "\nconfusions:";
  for (size_t i = 0; i < std::min(kShown, scores.confusions.size()); ++i) {
    const LetterScores::Confusion& confusion = scores.confusions[i];
    out << "  " << Printed(confusion.code) << " as " << Printed(confusion.read_as) << ' '
        << confusion.count;
  }
  out << '\n';
}

}  // namespace dorvane::datakit
