// Whole pages as hosts have them read that use the engine's own calls.
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "engine/classify/letter.h"
#include "testkit/engine_host.h"
#include "testkit/engine_reading.h"

namespace dorvane {
namespace {

using testkit::HostJob;
using testkit::TrueChar;

// The words of plain text, and how many blanks it has to be filled in.
struct PlainWords {
  explicit PlainWords(std::string text) {
    // A run of underscores counts once, at its last one: "a ___ b _" gives 2. At the end of the
    // text, text[i + 1] is the terminating zero that std::string lets one read.
    for (size_t i = 0; i < text.size(); ++i) blanks += text[i] == '_' && text[i + 1] != '_';
    std::ranges::replace(text, '_', ' ');
    std::istringstream stream(text);
    // Line breaks and repeated spaces shrink to one space, so that texts can be compared whatever
    // their layout.
    for (std::string word; stream >> word;) words += words.empty() ? word : ' ' + word;
  }
  std::string words;
  int blanks = 0;
};

int Count(const std::string& text, std::string_view part) {
  int count = 0;
  for (size_t i = text.find(part); i != text.npos; i = text.find(part, i + 1)) ++count;
  return count;
}

// Only those of letters and figures, which every format writes alike.
std::string MissingWords(const std::string& words, const std::string& text) {
  // As an unsigned char the argument of isalnum cannot be negative, and the limit of 128 keeps
  // accented letters out whatever the locale.
  const auto is_plain = [](unsigned char c) { return c < 128 && std::isalnum(c) != 0; };
  std::istringstream stream(words);
  std::string missing;
  for (std::string word; stream >> word;) {
    // A word is also found inside a longer one, "tree" in "trees". An empty result means that
    // nothing is missing.
    if (std::ranges::all_of(word, is_plain) && text.find(word) == text.npos) missing += word + ' ';
  }
  return missing;
}

class HostPages : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    ASSERT_EQ(testkit::LoadEnglish(), 0);
  }
  void TearDown() override {
    DeleteZone(kAllZones);
    EngineSessionTest::TearDown();
  }

  // One byte for each drawn character, in the order of page.chars, so that an index into the
  // result also finds the character's box and word. ExpectText relies on that.
  static std::string Characters(const HostJob& job) {
    std::string characters;
    for (const TrueChar& character : job.page.chars) {
      characters += static_cast<char>(character.code);
    }
    return characters;
  }

  // Has the prepared page read. All formats must hold the characters, which may still change
  // meanwhile.
  static void ExpectText(const HostJob& job, const std::string& characters) {
    // Reading comes first: a host that is asked meanwhile may change `characters` through the
    // reference, and the expected words are made from what they are afterwards.
    std::map<OutputFormat, std::string> texts = testkit::ReadAsHost();
    std::string words;
    for (size_t i = 0; i < characters.size(); ++i) {
      if (i > 0 && job.page.chars[i].word != job.page.chars[i - 1].word) words += ' ';
      words += characters[i];
    }
    const PlainWords read(texts[OutputFormat::kPlainText]);
    EXPECT_EQ(read.words, words);
    // A rule may come out as underscores in the plain text or as an underline tag in HTML. The two
    // counts together must give the number of rules.
    EXPECT_EQ(read.blanks + Count(texts[OutputFormat::kHtml110], "<U>"), job.rules);
    texts.erase(OutputFormat::kPlainText106);  // has two bytes a character
    for (const auto& [format, text] : texts) {
      // Compared with the words that were read, not with the printed ones, so a misread word fails
      // above and not again for each format.
      EXPECT_EQ(MissingWords(read.words, text), "") << static_cast<int>(format);
    }
  }
};

TEST_F(HostPages, AreReadAsTheyWerePrinted) {
  for (const HostJob& job : testkit::DrawHostJobs()) {
    SCOPED_TRACE(job.name);
    testkit::PrepareAsHost(job);
    ExpectText(job, Characters(job));
  }
}

TEST_F(HostPages, ZonesAreReadOneByOne) {
  const testkit::TextPage page = testkit::DrawText("Three tall trees\nNobody knows");
  // The first zone ends four pixels above the second line and the other begins one pixel below
  // that, so they meet without overlapping.
  const int32_t right = page.image.width - 1, middle = page.Boxes(&TrueChar::line)[1].top - 4;
  testkit::PrepareAsHost(
      {.name = "two zones",
       .page = page,
       .preparations = {PrepOption::kMeasureZones},
       .zones = {{{0, 0, right, middle}}, {{0, middle + 1, right, page.image.height - 1}}}});
  // The second zone is read before the first, and the first twice: neither the order nor an
  // earlier reading may change the text.
  for (const int zone : {2, 1, 1}) {
    const PlainWords read(testkit::ReadAsHost(zone)[OutputFormat::kPlainText]);
    EXPECT_EQ(read.words, zone == 1 ? "Three tall trees" : "Nobody knows");
  }
}

// Whatever form the engine was started for, and however far beyond the page they reach.
TEST_F(HostPages, ZonesMayHaveEitherForm) {
  using enum ZoneShapeForm;
  const testkit::TextPage page = testkit::DrawText("Three tall trees\nNobody knows\nCome home");
  const std::vector<Rect> lines = page.Boxes(&TrueChar::line);
  const Rect everywhere = {-30'000, -30'000, 30'000, 30'000};
  // Holds the second line alone, from just above it to just above the third.
  const Rect second = {0, lines[1].top - 4, page.image.width - 1, lines[2].top - 5};
  const int32_t form_before = StatusGet(StatusWord::kZoneShapeForm);
  for (const ZoneShapeForm engine : {kPolygon, kBoxes}) {
    // With both forms of the engine this makes six rounds. Two zones of boxes are not among the
    // pairs.
    for (const auto& [below, above] : {std::pair(kPolygon, kPolygon), std::pair(kPolygon, kBoxes),
                                       std::pair(kBoxes, kPolygon)}) {
      StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(engine));
      testkit::PrepareAsHost({.name = "a zone over another",
                              .page = page,
                              .preparations = {},
                              .zones = {{everywhere, "", below}, {second, "", above}}});
      const PlainWords read(testkit::ReadAsHost()[OutputFormat::kPlainText]);
      // The upper zone takes its line out of the lower one, which keeps the first and third. The
      // lower zone's text comes first, so "Nobody knows" moves to the end.
      EXPECT_EQ(read.words, "Three tall trees Come home Nobody knows");
    }
  }
  StatusSet(StatusWord::kZoneShapeForm, form_before);
}

// However far apart they stand.
TEST_F(HostPages, RowsOfATableStayTogetherInAZoneOfTheHost) {
  constexpr double kApart = 2.2;
  // Both blocks have six lines at the same spacing, so each amount stands level with its goods,
  // far to the right of them.
  const testkit::TextPage page = testkit::DrawPage(
      {.width = 380, .height = 200},
      {{.runs = {{"Apples and pears from the garden\nBread, baked this morning\n"
                  "Cheese of the farms\nEggs, a dozen\nFlour, two pounds\nHoney"}},
        .line_spacing = kApart},
       {.runs = {{"12.50\n13.20\n18.75\n4.10\n2.95\n9.80"}},
        .width = 300,
        .line_spacing = kApart,
        .alignment = testkit::Alignment::kRight}});
  testkit::PrepareAsHost({.name = "a table",
                          .page = page,
                          .preparations = {PrepOption::kFindZones},
                          .zones = {{{0, 0, page.image.width - 1, page.image.height - 1}}}});
  const PlainWords read(testkit::ReadAsHost()[OutputFormat::kPlainText]);
  EXPECT_EQ(read.words,
            "Apples and pears from the garden 12.50 Bread, baked this morning 13.20 "
            "Cheese of the farms 18.75 Eggs, a dozen 4.10 Flour, two pounds 2.95 Honey 9.80");
}

// What the host sees where the engine sees something else.
char SeenByHost(char character) {
  constexpr std::string_view kPrinted = "lIOa\xBA", kSeen = "Il0\xE4\xB0";
  const size_t place = kPrinted.find(character);
  return place == kPrinted.npos ? character : kSeen[place];
}

TEST_F(HostPages, SayWhatTheHostHasAnswered) {
  for (const HostJob& job : testkit::DrawHostJobs()) {
    SCOPED_TRACE(job.name);
    testkit::PrepareAsHost(job);
    std::string characters = Characters(job);
    testkit::WordHost host({}, true);
    // With the threshold at full confidence, words that were read well come up for question too.
    SettingSet(Setting::kSuspectConfidence, kFullConfidence);
    // Runs while ExpectText has the page read, and changes the very string that ExpectText
    // compares with afterwards.
    host.reads = [&] {
      const Rect told = host.WordBox();
      Rect drawn;
      std::string answer;
      for (size_t i = 0; i < characters.size(); ++i) {
        const Rect& box = job.page.chars[i].box;
        // The middle of a character decides whether it belongs to the word, so a box that is a few
        // pixels off still finds the right ones.
        if (!RectListContainsPoint({&told, 1}, box.MiddleX(), box.MiddleY())) continue;
        BoxUnion(drawn, box);
        answer += characters[i] = SeenByHost(characters[i]);
      }
      constexpr int kWorn = 4;
      // The box told to the host may differ from the union of the drawn boxes by up to four pixels
      // at either side.
      EXPECT_TRUE(StandAlike(drawn, told, kWorn) && std::abs(drawn.left - told.left) <= kWorn &&
                  std::abs(drawn.right - told.right) <= kWorn)
          << host.questions.back() << " is at " << answer;
      return answer;
    };
    ExpectText(job, characters);
  }
}

// However sure the others are: nobody could read the Ω, and the zone has no room for a comma. What
// the host answers stands, though the zone refuses it.
TEST_F(HostPages, OfferWordsWithUnreadLetters) {
  // In the questions ~ stands for the letter that was not read. The filter of the second case
  // holds figures alone, so the comma is the one that is missing.
  const struct {
    const char *filter, *printed, *question, *answer, *text;
  } cases[] = {{"", "The 12Ω garden", "[12~]", "12W", "The 12W garden"},
               {"0123456789", "48 1,250 77350", "[1~250]", "1,250", "48 1,250 77350"}};
  for (const auto& [filter, printed, question, answer, text] : cases) {
    const testkit::TextPage page = testkit::DrawText(printed);
    testkit::PrepareAsHost(
        {.name = question,
         .page = page,
         .preparations = {},
         .zones = {{{0, 0, page.image.width - 1, page.image.height - 1}, filter}}});
    testkit::WordHost host({}, true);
    SettingSet(Setting::kSuspectConfidence, 300);
    host.reads = [answer] { return std::string(answer); };
    EXPECT_EQ(PlainWords(testkit::ReadAsHost()[OutputFormat::kPlainText]).words, text);
    // The whole list is compared, so a question about any of the other words fails the test as
    // well.
    EXPECT_EQ(host.questions, std::vector<std::string>{question});
  }
}

// Blanks of all kinds stand between characters, not among them.
TEST_F(HostPages, BlanksThatTheHostAnswersAreNoCharacters) {
  testkit::PrepareAsHost(
      {.name = "tabs", .page = testkit::DrawText("Three tall trees"), .preparations = {}});
  testkit::WordHost host({}, true);
  SettingSet(Setting::kSuspectConfidence, kFullConfidence);
  host.reads = [] { return std::string("\t\n\r\t\n"); };
  const PlainWords read(testkit::ReadAsHost()[OutputFormat::kPlainText]);
  // Had the answer been dropped and the engine's own reading kept, letters of the printed words
  // would turn up here.
  EXPECT_EQ(read.words.find_first_not_of("~ "), std::string::npos) << read.words;  // ~: unread
}

}  // namespace
}  // namespace dorvane
