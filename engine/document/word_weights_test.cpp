/*
 * Tests WeighWords on a page that is made twice over: letters are told as tokens and drawn as
 * strokes into an image at the same places. Lines are added first; then Weighed ends the page,
 * loads the image and returns one mark for each word. An unknown word and a regular one look the
 * same in that string, so the tests tell only bold from the rest.
 */
#include "engine/document/word_weights.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// Letters are two upright strokes. Bold words are told, and come back, as "*this"; the last one of
// a line may be a command in a typewriter's type, "=this", which is heavier and wider.
class PrintedPage {
 public:
  ~PrintedPage() { PageDocumentNewPage(); }

  // Each letter takes one pitch, and each word one more for the gap behind it. `thicker` widens
  // all strokes of the line but a command's: with 2, a plain letter has strokes of 4 + 2 = 6, as
  // wide as a bold one's.
  void Line(const std::string& text, int thicker = 0) {
    told_.Line(1, baseline_ += 50);
    std::istringstream words(text);
    int x = kLeft;
    for (std::string word; words >> word; x += testkit::ToldPage::kPitch) {
      if (x > kLeft) told_.Gap();
      if (word.front() == '=') {
        AddCommand(word.substr(1), x);
        break;
      }
      const bool is_bold = word.front() == '*';
      if (is_bold) word.erase(0, 1);
      told_.Word(word);
      for (size_t i = 0; i < word.size(); ++i, x += testkit::ToldPage::kPitch) {
        const int stroke = (is_bold ? 6 : 4) + thicker,
                  top = baseline_ - testkit::ToldPage::kHeight;
        image_.Fill({x, top, x + stroke - 1, baseline_});
        image_.Fill({x + 9, top, x + 9 + stroke - 1, baseline_});
      }
    }
    told_.EndLine();
  }

  void AddText() {
    for (int line = 0; line < 6; ++line) Line("another captain does not care to read");
  }

  std::string Weighed() {
    told_.End();
    // Lives until the end of the method, as WeighWords needs the image.
    const testkit::ZonedPage loaded(image_);
    DocFont& font = CurrentDocument().fonts[1];
    font.char_width = 2000;
    font.pitch = DocFont::kProportional;
    for (DocLine& line : CurrentDocument().page.zones.first->lines) line.main_font = 1;
    const DocZone& zone = *CurrentDocument().page.zones.first;
    std::string text;
    const EngineVector<ZoneWeights> weights = WeighWords(CurrentDocument().page);
    for (const WeighedWord& word : weights.front()) {
      text += word.weight == Weight::kBold ? " *" : " ";
      text += static_cast<char>(zone.characters[static_cast<size_t>(word.first)].code);
    }
    return text;
  }

 private:
  static constexpr int kLeft = 100;

  // Strokes are 6 wide, as in bold words, but the cells are 30 wide. x is a copy here and Line
  // stops after a command, so nothing can follow it.
  void AddCommand(const std::string& word, int x) {
    constexpr int kCell = 30;
    const int top = baseline_ - testkit::ToldPage::kHeight;
    for (const char letter : word) {
      told_.Token('Y', {x, top, x + testkit::ToldPage::kWidth - 1, baseline_});
      VeldCharAdd(static_cast<uint8_t>(letter));
      image_.Fill({x, top, x + 5, baseline_});
      image_.Fill({x + 9, top, x + 14, baseline_});
      x += kCell;
    }
  }

  const testkit::WordReader reader_;
  testkit::ToldPage told_ = std::move(testkit::ToldPage().Zone(1, {kLeft, 100, 1900, 900}));
  testkit::PageImage image_{2000, 1000};
  int baseline_ = 100;
};

TEST(WordWeights, BoldWordsAreHeavierThanTheirLike) {
  PrintedPage page;
  page.AddText();
  page.Line("the captain and *Dr *Rodert *Lane came to a town");
  page.Line("no other name is on the *anchor there");
  const std::string weighed = page.Weighed();
  // Only the last two lines are compared; the six of AddText are there to give the letters their
  // like.
  EXPECT_TRUE(weighed.ends_with(" t c a *D *R *L c t a t n o n i o t *a t")) << weighed;
}

TEST(WordWeights, CommandsAreComparedWithCommands) {
  PrintedPage page;
  page.AddText();
  page.Line("the captain does not care to =reada");
  page.Line("the captain does not care to *reada");
  const std::string weighed = page.Weighed();
  // Both words have strokes 6 wide, but only the one in the type of the text may come back as
  // bold.
  EXPECT_TRUE(weighed.ends_with(" t c d n c t r t c d n c t *r")) << weighed;
}

// As where more ink or less light was: nothing is told of it.
TEST(WordWeights, DarkParagraphsAreNotBold) {
  PrintedPage page;
  page.AddText();
  for (int line = 0; line < 4; ++line) page.Line("another captain does not care to read", 2);
  EXPECT_EQ(page.Weighed().find('*'), std::string::npos);
}

}  // namespace
}  // namespace dorvane
