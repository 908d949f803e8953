/*
 * Checks that what the engine learns while reading pages can be saved as an archive of bytes,
 * loaded into a restarted engine and put to use there. The fixture draws worn pages, reads them
 * through the whole sequence of load, reset, recognise and end, and passes archives through memory
 * in both directions. The learnt state lives in the engine and not in the fixture, so it carries
 * over from one page to the next, and tests that need a clean one restart the engine or clear its
 * tables. Later tests load archives that are cut, altered or too large.
 */
#include "engine/api/learned_state.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "engine/api/recognition.h"
#include "engine/classify/font_table.h"
#include "engine/classify/template_store.h"
#include "engine/document/page_document.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "testkit/engine_fixture.h"
#include "testkit/engine_reading.h"
#include "testkit/reading_score.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

constexpr int kMalformed = Result(EngineError::kMalformedData);

class LearnedState : public testkit::EngineSessionTest {
 protected:
  void SetUp() override {
    EngineSessionTest::SetUp();
    ASSERT_EQ(testkit::LoadEnglish(), 0);
  }

  // A new engine, as on another day.
  static void StartAnew() {
    EngineShutdown();
    ASSERT_EQ(D_StartupIcr({}), 0);
    ASSERT_EQ(D_StartSession(), 0);
    ASSERT_EQ(testkit::LoadEnglish(), 0);
  }

  static testkit::TextPage DrawWorn(const std::string& text, int dpi = 300) {
    testkit::TextStyle style;
    style.font = testkit::InstalledFont("Caladea", "Italic");
    style.points = 11;
    return testkit::Worn(testkit::DrawText(text, style, dpi), testkit::kOfficeScan, 1);
  }

  static std::string ReadPage(const testkit::TextPage& page) {
    Bitmap image(page.image.width, page.image.height);
    // Goes row by row, since the two images need not share a stride. The bytes of a row are
    // rounded up: 61 pixels take (61 + 7) / 8 = 8.
    for (int y = 0; y < image.height(); ++y) {
      std::copy_n(page.image.Row(y), (image.width() + 7) / 8, image.Row(y));
    }
    EXPECT_EQ(testkit::LoadPage(image, page.dpi), 0);
    EXPECT_EQ(D_ResetRecognition(1), 0);
    EXPECT_EQ(D_Recognize(), 0);
    std::string text;
    for (const DocZone& zone : CurrentDocument().page.zones) {
      for (const DocLine& line : zone.lines) {
        const WhiteMarkup* white = line.whites.first;
        for (int32_t i = line.first_position; i <= line.last_position; ++i) {
          // Writes a space for each white at or before this character. The pointer only moves
          // forward, so a white is written once, and two whites at one position give two spaces.
          // This needs the list in ascending order of position.
          for (; white != nullptr && white->position <= i; white = white->next) text += ' ';
          text += static_cast<char>(zone.characters[static_cast<size_t>(i)].code);
        }
        text += '\n';
      }
    }
    // Comes after the text has been gathered from the current document. What was learnt outlasts
    // the end of the page: Save() is called after this method returns.
    EXPECT_EQ(EndPage(), 0);
    return text;
  }

  // Takes the archive in blocks of 1000 bytes, so 2500 bytes arrive as 1000, 1000 and 500. A
  // negative size leaves the string empty and the loop unused.
  static std::string Save() {
    const int size = DocStateSave();
    std::vector<uint8_t> bytes(static_cast<size_t>(std::max(size, 0)));
    for (int taken = 0; taken < size;) {
      MemStream stream(std::span<uint8_t>(bytes).subspan(static_cast<size_t>(taken)));
      const int more = DocStateRead(1000, stream);
      EXPECT_EQ(more, std::min(1000, size - taken));
      // Moves on by at least one byte, so that a read that gives nothing or an error fails the
      // test without looping forever.
      taken += std::max(more, 1);
    }
    return {bytes.begin(), bytes.end()};
  }

  static int Load(const std::string& archive) {
    testkit::DataStream stream(archive);
    return DocStateLoad(static_cast<int32_t>(archive.size()), stream);
  }

  static constexpr char kFirstPage[] =
      "The old mill at Quarry Lane had not turned since\n"
      "1987, and nobody in the village expected it to turn\n"
      "again. Flour comes in paper bags now; it costs 65\n"
      "pence a pound, and the bags are clean.";
  static constexpr char kSecondPage[] =
      "By June she had cleared the channel, oiled the shaft\n"
      "and hung a new gate. It took 3 men, 14 days, and more\n"
      "luck than she liked to admit: the first gate broke.";
};

TEST_F(LearnedState, OfNothingIsShort) {
  const std::string archive = Save();
  // The length stands in front as seven characters, aligned to the right, and a zero byte. It
  // counts these 8 bytes too. The explicit sizes keep the zero bytes inside both strings.
  const std::string prefix("     72\0", 8);
  const std::string start("\0\0\xEA\xFC\0\0\0\4\0\0\0\0", 12);
  EXPECT_EQ(archive.size(), 72u);
  EXPECT_EQ(archive.substr(0, 20), prefix + start);
  EXPECT_EQ(archive.substr(68), std::string("\0\0\xAB\x7F", 4));
  EXPECT_EQ(Load(archive), 0);
  std::vector<uint8_t> room(10);
  MemStream stream(room);
  EXPECT_EQ(DocStateRead(10, stream), 0) << "it is gone with its last byte";
}

TEST_F(LearnedState, HelpsTheNextPageAsMuchAsTheDocumentItself) {
  const testkit::TextPage first = DrawWorn(kFirstPage), second = DrawWorn(kSecondPage);
  const auto mistakes = [](const std::string& read) {
    return testkit::ScoreReading(kSecondPage, read).wrong;
  };
  ReadPage(first);
  // Saved before the second page is read, so that both readings of it start from the same
  // learning, one from the live state and one from the archive.
  const std::string archive = Save();
  const int classes = StatusGet(StatusWord::kTemplateClasses);
  const int fonts = FontFirstFree();
  EXPECT_GT(classes, 10);
  EXPECT_GT(fonts, kFirstFont);
  const std::string in_document = ReadPage(second);

  StartAnew();
  ASSERT_EQ(Load(archive), 0);
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), classes);
  EXPECT_EQ(FontFirstFree(), fonts);
  const std::string again = Save();
  EXPECT_EQ(again.size(), archive.size());
  const std::string after_loading = ReadPage(second);
  EXPECT_LE(mistakes(after_loading), mistakes(in_document)) << after_loading << in_document;
  EXPECT_GT(StatusGet(StatusWord::kTemplateClasses), classes) << "it goes on learning";

  // A restart without a load starts from nothing, which shows that the counts above came from the
  // archive and did not survive the restart.
  StartAnew();
  EXPECT_EQ(StatusGet(StatusWord::kTemplateClasses), 0);
  EXPECT_EQ(FontFirstFree(), kFirstFont) << "another document";
}

// A headline has strokes of 50 pixels; some letters were read two million times.
TEST_F(LearnedState, HoldsWhatLongDocumentsHaveTaught) {
  ReadPage(DrawWorn("Three tall trees"));
  constexpr int kStroke = 50 * 1024, kLetters = 2'000'000;
  // Sum, mean and count agree with each other: 51,200 * 2,000,000 = 102,400,000,000. That is too
  // much for 32 bits, hence the cast before the multiplication.
  FontRecordGet(kFirstFont)->stroke_weight = {int64_t{kStroke} * kLetters, kStroke, kLetters};
  const auto first_alter = [] {
    for (const MpdSlot::Bucket& bucket : MpdCurrentSlot().buckets) {
      if (!bucket.empty()) return bucket[0].learnt->alters;
    }
    // The cast gives both returns one type, as a deduced return type requires.
    return static_cast<MpdAlter*>(nullptr);
  };
  first_alter()->lexicon_count = kLetters;
  const std::string archive = Save();
  StartAnew();
  ASSERT_EQ(Load(archive), 0);
  EXPECT_EQ(FontRecordGet(kFirstFont)->stroke_weight.mean, kStroke);
  EXPECT_EQ(first_alter()->lexicon_count, kLetters);
}

TEST_F(LearnedState, ComesInPieces) {
  ReadPage(DrawWorn("Three tall trees"));
  const std::string archive = Save();
  const auto size = static_cast<int>(archive.size());
  testkit::DataStream short_stream(archive);
  EXPECT_EQ(DocStateLoad(8, short_stream), kMalformed);
  testkit::DataStream stream(archive);
  // The result is the number of bytes still missing. The next call may offer more than is left: it
  // names the full size although 100 bytes are already taken.
  EXPECT_EQ(DocStateLoad(100, stream), size - 100);
  EXPECT_EQ(DocStateLoad(size, stream), 0);
  EXPECT_EQ(DocStateLoad(100, stream), kMalformed) << "nothing is left";
}

TEST_F(LearnedState, RefusesWhatIsNotItsOwn) {
  ReadPage(DrawWorn("Three tall trees"));
  const std::string archive = Save();
  const auto with = [&archive](size_t place, char byte) {
    std::string changed = archive;
    changed[place] = byte;
    return changed;
  };
  // Places count from the start of the archive, length included. In the archive of
  // OfNothingIsShort, 8 + 3 = 11 holds \xFC and 8 + 7 = 15 holds the version, 4.
  constexpr size_t kTag = 11, kVersion = 15, kCodePage = 23;
  EXPECT_EQ(Load(with(kTag, 0)), kMalformed);
  EXPECT_EQ(Load(with(kVersion, 5)), kMalformed);
  EXPECT_EQ(Load(with(kCodePage, 0)), Result(EngineError::kWrongCodePage));
  EXPECT_EQ(Load("      7" + archive.substr(7)), kMalformed);
  EXPECT_EQ(Load("abcdefg" + archive.substr(7)), kMalformed);

  // More fonts than a document can have.
  const size_t font = archive.find("\xAB\x01") - 2, letters = archive.find("\xAB\x02") - 2;
  std::string many = archive.substr(0, font);
  for (int i = 0; i < 1001; ++i) many += archive.substr(font, letters - font);
  many += archive.substr(letters);
  const std::string size = std::to_string(many.size());
  // Writes the new length over the old one, aligned to the right, so that the archive is refused
  // for its fonts and not for a wrong length.
  EXPECT_EQ(Load(many.replace(7 - size.size(), size.size(), size)), kMalformed);

  // Each resolution that has learnt something keeps its place.
  for (const int dpi : {200, 250, 400}) ReadPage(DrawWorn("Three tall trees", dpi));
  constexpr size_t kXResolution = 63;
  EXPECT_EQ(Load(with(kXResolution, 1)), Result(EngineError::kNoResolutionSlot));
  EXPECT_EQ(Load(archive), 0);
}

// Whoever sends it: pages can be read with what was taken of a damaged archive.
TEST_F(LearnedState, DamagedArchivesDoNoHarm) {
  const testkit::TextPage page = DrawWorn("Three tall trees");
  ReadPage(page);
  const std::string archive = Save();
  // Cuts the archive and corrects its length to match, so that the refusal has to come from the
  // contents.
  const auto shortened = [&archive](size_t length) {
    std::string size = std::to_string(length);
    return std::string(7 - size.size(), ' ') + size + archive.substr(7, length - 7);
  };
  for (size_t length = 8; length < archive.size(); length += length < 1000 ? 1 : 7) {
    EXPECT_EQ(Load(shortened(length)), kMalformed) << length;
  }
  std::mt19937 random(1);
  const auto below = [&random](size_t count) { return random() % count; };
  const bool is_long = std::getenv("DORVANE_LONG") != nullptr;
  const int changes = is_long ? 100'000 : 1'000;
  const int page_every = is_long ? 200 : 100;
  for (int change = 0; change < changes; ++change) {
    std::string changed = archive;
    // The bound is drawn anew on each pass, which gives one to three changed bytes: one in 3 of 9
    // cases, two in 4 of 9, three in 2 of 9.
    for (size_t i = 0; i <= below(3); ++i) {
      constexpr char kBytes[] = {0, 1, 2, 127, -128, -1};
      // Starts at 24, behind the length, tag, version and code page, whose damage would have the
      // archive refused before the rest is looked at.
      changed[24 + below(changed.size() - 24)] =
          below(2) == 0 ? kBytes[below(std::size(kBytes))] : static_cast<char>(below(256));
    }
    // The result does not matter: the archive may be refused or taken, as long as the engine can
    // still read a page afterwards.
    Load(changed);
    if (change % page_every == 0) {
      ReadPage(page);
      FontTableFinalise();
    }
    MpdSessionEnd();
    FontTableClear();
  }
}

}  // namespace
}  // namespace dorvane
