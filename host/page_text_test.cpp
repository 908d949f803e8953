// The engine's page text and the host's parser must agree on every record: whatever letter stands
// in the document reaches the host with its box and its confidence.
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/veld_page_writer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "host/veld_letters.h"
#include "hostkit/host_page.h"
#include "testkit/page_image.h"
#include "testkit/read_page.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::ToldPage;

// The zones below end at x 1400 and y 1800, so the page leaves room around them.
constexpr int32_t kWidth = 1500, kHeight = 2000;

// Settings, document and text buffer are shared by the whole process, so the destructor clears the
// last two and puts the defaults back; otherwise one test's records would reach the next one.
class PageTextTest : public testing::Test {
 protected:
  PageTextTest() : host_page_(testkit::ScanOf(PageImage(kWidth, kHeight), ToldPage::kResolution)) {
    // As the host asks for it.
    SettingsDefaults();
    SettingSet(Setting::kRecordSeparator, 3);
    for (const Setting setting : {Setting::kCharacterConfidences, Setting::kWordBoxes,
                                  Setting::kCharacterBoxes, Setting::kBoxesInPixels}) {
      SettingSet(setting, 1);
    }
  }
  ~PageTextTest() override {
    PageDocumentNewPage();
    PageTextBufferFree();
    SettingsDefaults();
  }

  // Goes the engine's whole way out: finalises the document, writes its records into the page text
  // buffer, copies them to memory and parses them as the host would. The vector is a copy, while
  // container_ keeps the same letters for TextOf.
  std::vector<LETTER> ReadLetters() {
    FinalizePageDocument(Finalisation::kAnalysis);
    VeldPageWriter({.page = 1});
    // Sized before the copy, as the stream writes into these bytes.
    std::vector<uint8_t> bytes(static_cast<size_t>(PageTextPending()));
    MemStream stream(bytes);
    PageTextCopyTo(stream);
    container_ = {};
    EXPECT_TRUE(ParseVELD({reinterpret_cast<const char*>(bytes.data()), bytes.size()},
                          host_page_.Handle(), container_, ToldPage::kResolution));
    int32_t count = 0;
    const LETTER* letters = container_.GetText(&count);
    return {letters, letters + count};
  }

  HostPage host_page_;
  CLetterCont container_;
};

TEST_F(PageTextTest, EveryLetterReachesTheHost) {
  host_page_.AddZone({0, 0, kWidth, kHeight});
  std::mt19937 random(5);
  ToldPage page;
  std::string expected_text;
  std::vector<Rect> boxes;
  std::vector<int> confidences;
  // The code 2 stands for an unread character, which the host must get as U+FFFD with confidence
  // 255, whatever the confidence of its word.
  const std::string characters = "aBc[]7;\"_\x02";
  for (int zone = 1; zone <= 3; ++zone) page.Zone(zone, {100, zone * 600 - 500, 1400, zone * 600});
  for (int zone = 1; zone <= 3; ++zone) {
    for (int line = 0; line < 8; ++line) {
      // Its letters are as wide as those of listings, whose indentation would show in the text.
      const int indent = static_cast<int>(random() % (ToldPage::kPitch / 2));
      page.Line(zone, zone * 600 - 450 + line * 50, indent);
      for (int word = 0; word < 5; ++word) {
        if (word > 0) page.Gap(20 + static_cast<int>(random() % 30));
        if (word > 0) expected_text += ' ';
        const bool is_underlined = random() % 3 == 0;
        if (is_underlined) page.Token('U');
        const int confidence = 80 + static_cast<int>(random() % 731);
        const std::string text = [&] {
          std::string made = "x";
          for (size_t i = random() % 6; i > 0; --i)
            made += characters[random() % characters.size()];
          return made;
        }();
        for (size_t i = 0; i < text.size(); ++i) {
          const int left = page.x() + static_cast<int>(i) * ToldPage::kPitch;
          const int baseline = zone * 600 - 450 + line * 50;
          boxes.push_back(
              {left, baseline - ToldPage::kHeight, left + ToldPage::kWidth - 1, baseline});
          // The engine counts from 80 to 810 and the host from 100 down to 0: 80 gives 730 * 100 /
          // 730 = 100, 445 gives 50 and 810 gives 0.
          confidences.push_back(text[i] == 2 ? 255 : (810 - confidence) * 100 / 730);
          expected_text += text[i] == 2 ? std::string("\uFFFD") : std::string(1, text[i]);
        }
        // Written only after its boxes are worked out, since they start from the x() at which the
        // word begins.
        page.Word(text, confidence);
        if (is_underlined) page.Token('U');
      }
      page.EndLine();
      expected_text += '\n';
    }
  }
  page.End();

  const std::vector<LETTER> letters = ReadLetters();
  EXPECT_EQ(TextOf(container_), expected_text);
  size_t at = 0;
  for (const LETTER& letter : letters) {
    if (letter.code <= u' ') continue;
    ASSERT_LT(at, boxes.size());
    // Rect includes its last column and row, so a letter at 100 that is 20 wide ends at 119.
    const Rect box = {letter.x, letter.y, letter.x + letter.width - 1,
                      letter.y + letter.height - 1};
    EXPECT_EQ(box, boxes[at]) << at;
    EXPECT_EQ(letter.confidence, confidences[at]) << at;
    ++at;
  }
  // ASSERT_LT above stops at a letter too many; this finds one too few.
  EXPECT_EQ(at, boxes.size());
}

}  // namespace
}  // namespace dorvane
