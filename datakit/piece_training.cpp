/*
 * Makes its own training data: it draws pages of random text, wears them down and lets the
 * engine's word reader look for cuts in them. While the reader works, a witness function receives
 * each piece with the very inputs that the engine computes, and Truth labels it by comparing its
 * box with the characters that were drawn. ReadPages runs this loop twice, first with fonts to
 * learn from and then with others to judge the result. WritePieceNet trains between the two runs,
 * reports the score and writes the stored network as numbers.
 */
#include "datakit/piece_training.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "datakit/babble.h"
#include "datakit/fonts.h"
#include "datakit/net_trainer.h"
#include "datakit/random.h"
#include "datakit/source_numbers.h"
#include "engine/classify/worn_glyph.h"
#include "engine/words/cut/piece_judge.h"
#include "testkit/text_page.h"
#include "testkit/utf8.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane::datakit {
namespace {

// What the search for cuts reads on a drawn page, and what each piece truly is.
class Truth {
 public:
  struct Sample {
    NnValues input;
    // A place in kPieceLetters, or kSeveralLetters or kNoLetter.
    size_t answer;
  };

  // `size` is that of the type, in pixels.
  static std::vector<Sample> Read(testkit::WordReader& reader, const testkit::TextPage& page,
                                  double size) {
    // The witness is a plain function without an object, so page, size and samples pass through
    // static members. Only one Read may therefore run at a time, and the page must live until it
    // returns.
    page_ = &page;
    size_ = size;
    samples_.clear();
    const testkit::ZonedPage zoned(page.image, page.dpi);
    SetPieceWitness(Take);
    reader.Read(zoned.AddPageZone());
    // Taken away again so that later reading doesn't add samples for a page that may be gone.
    SetPieceWitness(nullptr);
    // A static member isn't moved by a plain return. What the move leaves behind is cleared at the
    // start of the next call.
    return std::move(samples_);
  }

 private:
  static void Take(const Letter& piece, const NnValues& input) {
    if (const auto answer = AnswerFor(piece.box)) samples_.push_back({input, *answer});
  }

  // None where a letter has lost or gained so much that nobody could say.
  static std::optional<size_t> AnswerFor(const Rect& piece) {
    constexpr double kSame = 0.05, kOther = 0.12;
    // For type of 40 pixels, ends within 2 pixels count as the same and ends more than 4.8 away as
    // different. The minimum of 1 and 2 pixels keeps small type from needing an exact match.
    const double same = std::max(kSame * size_, 1.0), other = std::max(kOther * size_, 2.0);
    const testkit::TrueChar *first = nullptr, *last = nullptr;
    int before = 0, behind = 0;  // from the piece's ends to theirs
    for (const testkit::TrueChar& character : page_->chars) {
      constexpr int kNearRows = 4;
      const Rect& box = character.box;
      // Skips characters of other lines, whose left and right ends could match by chance.
      if (box.bottom + kNearRows < piece.top || box.top - kNearRows > piece.bottom) continue;
      const int left = std::abs(box.left - piece.left), right = std::abs(box.right - piece.right);
      // The nearest left end and the nearest right end are sought apart, so a piece that holds
      // several letters finds its first and its last one.
      if (first == nullptr || left < before) {
        first = &character;
        before = left;
      }
      if (last == nullptr || right < behind) {
        last = &character;
        behind = right;
      }
    }
    const int distance = std::max(before, behind);
    // The characters lie in one array, so comparing pointers compares their order. A sliver
    // between two letters may be nearest to the left end of the second and the right end of the
    // first; then first comes after last.
    if (first == nullptr || first > last || distance > other) return kNoLetter;
    if (distance > same) return std::nullopt;
    // Ink that runs across a gap between words isn't letters to be cut apart.
    if (first != last) return first->word == last->word ? kSeveralLetters : kNoLetter;
    const size_t answer = PieceLetterOf(PlainCode(first->code));
    // A character that the network has no output for gives no sample, rather than a wrong one.
    return answer != kPieceLetters.npos ? std::optional(answer) : std::nullopt;
  }

  // A raised figure is one, too.
  static int PlainCode(char32_t code) {
    constexpr std::u32string_view kRaised = U"¹²³";
    // '³' is at place 2 and so becomes '1' + 2, which is '3'.
    const size_t place = kRaised.find(code);
    return static_cast<int>(place != kRaised.npos ? U'1' + place : code);
  }

  static inline const testkit::TextPage* page_ = nullptr;
  static inline double size_ = 0;
  static inline std::vector<Sample> samples_;
};

// From print that has lost its hairlines to letters so heavy that they touch.
testkit::Wear AnyWear(Random& random, double size) {
  constexpr double kUsualSize = 42;
  // Lengths grow with the type, so that wear looks alike at any resolution: at 84 pixels the blur
  // reaches 1.8 instead of 0.9. Roughness and patch stay as they are.
  const double scale = size / kUsualSize;
  testkit::Wear wear = {.blur = random.Between(0.3, 0.9) * scale,
                        .spread = random.Between(-0.6, 0.9) * scale,
                        .roughness = random.Between(0.08, 0.35),
                        .unevenness = random.Between(0, 0.6) * scale,
                        .patch = random.Below(2) == 0 ? 15 : 200};
  if (random.Below(2) == 0) wear.specks = random.Between(0, 40);
  if (random.Below(2) == 0) wear.holes = random.Between(0, 100);
  return wear;
}

// Some bold faces have no accents.
bool HasAccents(const testkit::FontFile& file) {
  const testkit::Font font({.font = file}, 72);
  // One missing character in this range is enough to refuse the font.
  char32_t letter = U'À';
  while (letter <= U'ÿ' && font.Has(letter)) ++letter;
  return letter > U'ÿ';
}

// Books were set in few faces, which count more.
std::vector<testkit::FontFile> PrintedFonts() {
  constexpr int kTimesBooks = 3;
  std::vector<testkit::FontFile> fonts = TrainingFonts();
  const std::vector<testkit::FontFile> books = BookFonts();
  // ReadPages picks from this list evenly, so a font's chance grows with the number of its
  // entries.
  for (int i = 0; i < kTimesBooks; ++i) fonts.insert(fonts.end(), books.begin(), books.end());
  std::erase_if(fonts, [](const testkit::FontFile& font) { return !HasAccents(font); });
  return fonts;
}

// Sums, dates and numbers of parts, with the signs that words lack.
std::string Figures(Random& random, size_t words) {
  constexpr std::string_view kForms[] = {
      "0,000.00", "0.00",  "00",  "-00.0", "00-00-0000", "A-000", "(000)", "0000",
      "$0.00",    "00:00", "00.", "A0B0",  "&",          "A&A",   "'00",   "\"A.\"",
      "(A);",     "0/0",   "A/B", "+00",   "#00",        "[00]",  "A_B",   "00 %",
      "A@B",      "0 = 0", "* A", "00 µA", "to¹",        "end²³", "it.³"};
  std::string text;
  for (size_t i = 0; i < words; ++i) {
    for (const char sign : kForms[random.Below(std::size(kForms))]) {
      // A '0' becomes any digit, and 'A' or 'B' any capital, so "A-000" may give "K-407". This
      // goes byte by byte, which is harmless to 'µ' or '¹', as no byte of a longer UTF-8 sequence
      // equals an ASCII sign.
      const char first = sign == '0' ? '0' : 'A';
      const bool varies = sign == '0' || sign == 'A' || sign == 'B';
      text += varies ? static_cast<char>(first + random.Below(sign == '0' ? 10 : 26)) : sign;
    }
    text += ' ';
  }
  return text;
}

// Old faces lack some signs.
std::string WithLettersOf(const testkit::FontFile& file, std::string_view text) {
  const testkit::Font font({.font = file}, 72);
  std::string kept;
  for (const char32_t code : testkit::FromUtf8(text)) {
    if (font.Has(code)) testkit::AppendUtf8(kept, code);
  }
  return kept;
}

// Calls use(sample) for every fourth piece, as many are nearly the same.
template <typename Use>
void ReadPages(const std::vector<testkit::FontFile>& fonts, int pages, Use use) {
  constexpr size_t kWordsOnPage = 120, kMostFigures = 60;
  constexpr std::array kDpi = {300, 300, 300, 400, 200};
  constexpr int kPointsPerInch = 72, kOneOf = 4;
  Babble babble(Babble::Accents::kForeign);
  testkit::WordReader reader;
  // The fixed seed makes each run draw the same pages, as long as the order of the draws below
  // stays the same.
  Random random(1);
  for (int i = 0; i < pages; ++i) {
    const int dpi = kDpi[random.Below(kDpi.size())];
    const testkit::TextStyle style{.font = fonts[random.Below(fonts.size())],
                                   .points = random.Between(8, 13),
                                   .stretch = random.Between(0.9, 1.15),
                                   .weight = random.Between(-0.1, 0.2),
                                   .tracking = random.Between(-0.5, 0.2)};
    // Type of 10 points at 300 dpi is about 41.7 pixels high.
    const double size = style.points * dpi / kPointsPerInch;
    const std::string text = WithLettersOf(
        style.font, babble.Text(kWordsOnPage) + Figures(random, random.Below(kMostFigures)));
    const testkit::TextPage page =
        testkit::DrawPage({.width = 500, .margin = 20, .dpi = dpi}, {{.runs = {{text, style}}}});
    const testkit::Wear wear = AnyWear(random, size);
    const testkit::TextPage worn = Worn(page, wear, random.Below(1U << 31));
    for (const Truth::Sample& sample : Truth::Read(reader, worn, size)) {
      // Draws once for each sample, kept or not, so a change in how many pieces the reader finds
      // also changes the pages that follow.
      if (random.Below(kOneOf) == 0) use(sample);
    }
  }
}

}  // namespace

void WritePieceNet(testkit::DataWriter& writer, std::ostream& report) {
  constexpr int kPages = 700, kPagesToJudge = 40;
  Examples examples(kPieceInputs);
  ReadPages(PrintedFonts(), kPages, [&](const Truth::Sample& sample) {
    examples.Add(sample.input, static_cast<int>(sample.answer));
  });
  report << examples.size() << " pieces" << std::endl;
  std::vector<uint16_t> codes(kPieceLetters.begin(), kPieceLetters.end());
  codes.resize(kNoLetter + 1);  // the last two stand for no character
  const testkit::Network network =
      TrainNetwork(examples, {.hidden = 128, .codes = codes, .epochs = 10, .learns_votes = true});

  // The score is taken with the network in the engine's form, so it includes what rounding of the
  // weights costs.
  const NeuralNet net = LoadedNetwork(network);
  int right = 0, all = 0;
  ReadPages(HeldOutFonts(), kPagesToJudge, [&](const Truth::Sample& sample) {
    right += Answer(net, sample.input) == static_cast<int>(sample.answer);
    ++all;
  });
  report << "other fonts: " << right << " of " << all << " pieces\n";
  // Stored in memory first, since what goes to the writer is the list of its bytes as numbers.
  testkit::DataWriter stored;
  WriteNetwork(stored, network);
  WriteNumbers(writer, stored.bytes);
}

}  // namespace dorvane::datakit
