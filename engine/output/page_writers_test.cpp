/*
 * Feeds pages of random tokens to the writers and checks that they get through them and mostly
 * produce text. Each seed gives one page, which is written in nine formats under settings that
 * change with the seed.
 */
#include "engine/output/page_writers.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/document/veld_tags.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/page_text_taken.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;

// Page text comes from anywhere: tokens in any order, with any numbers.
class AnyTokens {
 public:
  explicit AnyTokens(uint32_t seed) : random_(seed) {}

  // Declares the zones first, then tells 200 tokens with up to four random characters after each,
  // and closes with one 'g' token.
  void Tell(ToldPage& page) {
    constexpr std::string_view kTags = "lllccefrhhhxsssyyyibYwvqRukjnGODUHBS";
    constexpr std::string_view kTexts[] = {"", "_", ".", "T", "HE", "a(b"};
    for (int zone = 1; zone < 5; ++zone) {
      page.Zone(zone, {Number(), Number(), Number(), Number()}, "CTcc"[random_() % 4]);
    }
    for (int i = 0; i < 200; ++i) {
      const char tag = kTags[random_() % kTags.size()];
      EngineVector<VeldArg> args;
      for (size_t k = 0;; ++k) {
        const VeldArgKind kind = VeldTagArgKind(tag, k);
        // Arguments follow the kinds that the tag asks for, so the disorder lies in values and
        // sequence, not in types. The bound ends a list after 13 arguments.
        if (kind == VeldArgKind::kNone || k > 12) break;
        if (kind == VeldArgKind::kNumber) args.push_back(Number());
        if (kind == VeldArgKind::kCharacter) args.push_back("HVRBITstqrCPL"[random_() % 13]);
        if (kind == VeldArgKind::kString) args.push_back(kTexts[random_() % std::size(kTexts)]);
      }
      VeldTokenWrite({tag, args});
      for (uint32_t k = random_() % 5; k > 0; --k) VeldCharAdd(static_cast<uint8_t>(random_()));
    }
    page.Token('g', {kNoSkew, Number(), Number(), Number(), Number()});
  }

 private:
  int32_t Number() {
    const auto number = static_cast<int32_t>(random_());
    // Mixes sizes: a quarter lies within 39,999 of zero on either side, a quarter within 9, and
    // half from 0 to 2999. The remainder is taken before abs, which therefore never meets the
    // smallest int32_t.
    switch (random_() % 4) {
      case 0:
        return number % 40'000;
      case 1:
        return number % 10;
      default:
        return std::abs(number % 3000);
    }
  }

  std::mt19937 random_;
};

TEST(PageWritersTest, AnyPageCanBeWritten) {
  SettingsDefaults();
  int written = 0;
  for (uint32_t seed = 0; seed < 300; ++seed) {
    ToldPage page;
    AnyTokens(seed).Tell(page);
    // Every third page is written just as the tokens left it. The choices by 2, 3 and 5 repeat
    // after 30 seeds, so 300 seeds meet each combination ten times.
    if (seed % 3 != 0) FinalizePageDocument(Finalisation::kAnalysis);
    SettingSet(Setting::kPsFitText, seed % 2);
    SettingSet(Setting::kPsWordPictures, 1);
    SettingSet(Setting::kFormFields, seed % 2);
    SettingSet(Setting::kPdfPageLook, static_cast<int32_t>(seed % 5));
    for (const OutputFormat format :
         {OutputFormat::kVeld, OutputFormat::kVeldLayout, OutputFormat::kPostScript,
          OutputFormat::kPdf, OutputFormat::kPlainText, OutputFormat::kPlainText106,
          OutputFormat::kHtml, OutputFormat::kHtml108, OutputFormat::kHtml110}) {
      WritePageText({.format = format});
      if (!TakePageText().empty()) ++written;
    }
  }
  // Out of 300 pages in nine formats, 2700 texts; some may be empty.
  EXPECT_GT(written, 2000);
  PageDocumentNewPage();
  PageTextBufferFree();
  SettingsDefaults();
  StatusSet(StatusWord::kState, 0);  // bad tokens count as a fatal error
}

}  // namespace
}  // namespace dorvane
