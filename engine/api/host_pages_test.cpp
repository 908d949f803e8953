// Whole pages as hosts have them read that use the engine's own calls.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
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

// The words of plain text, and how many blanks it has.
struct PlainWords {
  explicit PlainWords(std::string text) {
    for (size_t i = 0; i < text.size(); ++i) blanks += text[i] == '_' && text[i + 1] != '_';
    std::ranges::replace(text, '_', ' ');
    std::istringstream stream(text);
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

// Those of letters and figures, which every format writes alike.
std::string MissingWords(const std::string& words, const std::string& text) {
  std::istringstream stream(words);
  std::string missing;
  for (std::string word; stream >> word;) {
    const auto is_plain = [](unsigned char c) { return c < 128 && std::isalnum(c) != 0; };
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

  // Has the page read, and compares all that comes out with `characters`, those of the page.
  static void ExpectPage(const HostJob& job, const std::string& characters) {
    std::map<OutputFormat, std::string> texts = testkit::ReadAsHost();
    std::string words;
    for (size_t i = 0; i < characters.size(); ++i) {
      if (i > 0 && job.page.chars[i].word != job.page.chars[i - 1].word) words += ' ';
      words += characters[i];
    }
    const PlainWords read(texts[OutputFormat::kPlainText]);
    EXPECT_EQ(read.words, words);
    EXPECT_EQ(read.blanks + Count(texts[OutputFormat::kHtml110], "<U>"), job.rules);
    texts.erase(OutputFormat::kPlainText106);  // two bytes a character
    for (const auto& [format, text] : texts) {
      EXPECT_EQ(MissingWords(read.words, text), "") << static_cast<int>(format);
    }
  }
};

TEST_F(HostPages, AreReadAsTheyWerePrinted) {
  for (const HostJob& job : testkit::DrawHostJobs()) {
    SCOPED_TRACE(job.name);
    testkit::PrepareAsHost(job);
    std::string characters;
    for (const TrueChar& character : job.page.chars) {
      characters += static_cast<char>(character.code);
    }
    ExpectPage(job, characters);
  }
}

// Letters and figures that look alike. The host sees others than the engine does.
char LookAlike(char32_t code) {
  if (getenv("TRUE")) return static_cast<char>(code);
  constexpr std::string_view kLetters = "lIOa\xBA", kOthers = "Il0\xE4\xB0";
  const size_t place = kLetters.find(static_cast<char>(code));
  return place == kLetters.npos ? static_cast<char>(code) : kOthers[place];
}

TEST_F(HostPages, SayWhatTheHostHasAnswered) {
  for (const HostJob& job : testkit::DrawHostJobs()) {
    SCOPED_TRACE(job.name);
    testkit::PrepareAsHost(job);
    std::string characters;
    for (const TrueChar& character : job.page.chars) {
      characters += static_cast<char>(character.code);
    }
    testkit::WordHost host({}, true);
    SettingSet(Setting::kSuspectConfidence, kFullConfidence);
    host.reads = [&] {
      const Rect told = host.WordBox();
      Rect drawn;
      std::string answer;
      for (size_t i = 0; i < characters.size(); ++i) {
        const TrueChar& character = job.page.chars[i];
        if (!RectListContainsPoint({&told, 1}, character.box.MiddleX(), character.box.MiddleY())) continue;
        BoxUnion(drawn, character.box);
        answer += characters[i] = LookAlike(character.code);
      }
      const int off = std::max({std::abs(drawn.left - told.left), std::abs(drawn.top - told.top),
                                std::abs(drawn.right - told.right),
                                std::abs(drawn.bottom - told.bottom)});
      EXPECT_LE(off, 4) << host.questions.back() << " is " << answer;
      return answer;
    };
    ExpectPage(job, characters);
  }
}

}  // namespace
}  // namespace dorvane
