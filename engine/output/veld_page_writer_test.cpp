#include "engine/output/veld_page_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class VeldPageWriterTest : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    for (const Setting setting : {Setting::kCharacterConfidences, Setting::kWordBoxes,
                                  Setting::kCharacterBoxes, Setting::kBoxesInPixels}) {
      SettingSet(setting, 1);
    }
  }
  void TearDown() override {
    PageDocumentNewPage();
    PageTextBufferFree();
    SettingsDefaults();
  }

  static std::string Write(const PageTextRequest& request = {}) {
    VeldPageWriter(request);
    std::vector<uint8_t> bytes(static_cast<size_t>(PageTextPending()));
    MemStream stream(bytes);
    PageTextCopyTo(stream);
    return {bytes.begin(), bytes.end()};
  }

  // Only the text, without the records of the page.
  static std::string WriteText(const PageTextRequest& request = {}) {
    const std::string text = Write(request);
    const size_t begin = text.find("[e;"), end = text.rfind("\n[g;");
    return text.substr(begin, end - begin);
  }

  static void Finalise() { FinalizePageDocument(Finalisation::kAnalysis); }
};

// What the host gets, to the byte.
TEST_F(VeldPageWriterTest, PageForTheHost) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("a[").Gap().Word("\x02", 0).EndLine();
  page.Line(1, 190).Word("b").EndLine();
  page.End();
  Finalise();
  EXPECT_EQ(Write({.page = 3}),
            "\n[a;\"VELD.12.0\";E;\"DVN12.6f\"]\n[d;\"\"]"
            "\n[p;3;P;0;S;0;0;254;254;0;0;2000;3000;1;1;2]"
            "\n[t;1;1;116;79;C;\"\";\"\";\"\";116;100;180;195;0;0;0;0;0]"
            "\n[f;0;\"<DEFAULT>\";R;s;2540;F;0;0;0;10;100]"
            "[e;1][O;1252;0]"
            "[s;1;100;0;0;140;p;0][c;0]"
            "[b;100;116;138;140;140;0][q;700][Y;100;116;117;140]a[q;700][Y;120;116;137;140][["
            "[h;140;20;2][b;160;116;178;140;140;0][Y;160;116;177;140][E"
            "[y;180;0;140;1;H]\n"
            "[s;1;100;0;1;190;p;0]"
            "[b;100;166;118;190;190;0][q;700][Y;100;166;117;190]b"
            "[y;180;60;190;0;H]\n"
            "\n[g;3810;0;0;2000;3000;R]\n");
}

// The text with its marks; gaps are blanks, and all other records are left out.
std::string Plain(const std::string& text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool is_record = text[i] == '[' && i + 2 < text.size() && text[i + 2] == ';';
    if (!is_record) {
      plain += text[i];
      continue;
    }
    if (text[i + 1] == 'h' || text[i + 1] == 'l') plain += ' ';
    i = text.find(']', i);
  }
  return plain;
}

TEST_F(VeldPageWriterTest, UnderliningIsBalancedAndStaysWithTheText) {
  using Tell = void (*)(ToldPage&);
  const struct {
    const char* what;
    Tell tell;
    std::string expected;
  } cases[] = {
      {"a word between others",
       [](ToldPage& page) {
         page.Line(1, 140).Word("ab").Gap().Token('U').Word("cd").Token('U').Gap().Word("ef");
         page.EndLine();
       },
       "ab [Ucd[U ef\n"},
      {"gaps are left out",
       [](ToldPage& page) {
         page.Line(1, 140).Token('U').Word("ab").Gap().Word("cd").Token('U').EndLine();
       },
       "[Uab[U [Ucd[U\n"},
      {"two words that are underlined by themselves",
       [](ToldPage& page) {
         page.Line(1, 140).Token('U').Word("ab").Token('U').Gap().Token('U').Word("cd").Token('U');
         page.EndLine();
       },
       "[Uab[U [Ucd[U\n"},
      {"over the end of a line",
       [](ToldPage& page) {
         page.Line(1, 140).Token('U').Word("ab").EndLine();
         page.Line(1, 190).Word("cd").Token('U').EndLine();
       },
       "[Uab[U\n[Ucd[U\n"},
      {"underscores need none",
       [](ToldPage& page) { page.Line(1, 140).Token('U').Word("_a_b").Token('U').EndLine(); },
       "_[Ua[U_[Ub[U\n"},
      {"a part of a word",
       [](ToldPage& page) {
         page.Line(1, 140).Word("ab").Token('U').Word("cd").Token('U').Word("ef").EndLine();
       },
       "ab[Ucd[Uef\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500});
    tell(page);
    page.End();
    Finalise();
    EXPECT_EQ(Plain(WriteText()), expected) << what;
    EXPECT_EQ(Plain(WriteText()), expected) << what << ", once more";
  }
}

TEST_F(VeldPageWriterTest, WhatIsToldOfWordsAndCharacters) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("a", 600).Gap().Word("b", 0).Gap().Word("c", 1000).EndLine();
  page.End();
  Finalise();
  SettingSet(Setting::kCharacterBoxes, 0);
  const std::string start = "[e;1][O;1252;0][s;1;100;0;0;140;p;0][c;0]";
  const std::string end = "[h;160;20;3]c[y;200;0;140;0;H]\n";
  const std::string first =
      "[b;100;116;118;140;140;0][q;600]a[h;120;20;2][b;140;116;158;140;140;0]";
  EXPECT_EQ(WriteText(), start + first + "[E" + end) << "a word without any confidence";
  SettingSet(Setting::kWordConfidences, 1);
  SettingSet(Setting::kWordBoxes, 0);
  SettingSet(Setting::kLowestConfidence, 100);
  EXPECT_EQ(WriteText(), start + "[w;600][q;600]a[h;120;20;2][w;0]b[h;160;20;3][w;1000]c" +
                             "[y;200;0;140;0;H]\n");
}

TEST_F(VeldPageWriterTest, LeadersAndSoftHyphens) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("ab").Leader('.', 200).Word("7").EndLine();
  page.Line(1, 190).Word("cd").Token('H').EndLine();
  page.End();
  Finalise();
  for (const Setting setting :
       {Setting::kCharacterConfidences, Setting::kWordBoxes, Setting::kCharacterBoxes}) {
    SettingSet(setting, 0);
  }
  EXPECT_EQ(WriteText(),
            "[e;1][O;1252;0][s;1;100;0;0;140;p;0][c;0]ab[l;\".\";140;200]7[y;360;0;140;1;H]\n"
            "[s;1;100;0;1;190;p;0]cd[H[y;360;220;190;0;H]\n");
  const std::string for_reading = Write({.format = OutputFormat::kVeldLayout});
  EXPECT_NE(for_reading.find("[c;0]ab.......7[N;H]\n"), std::string::npos) << for_reading;
}

TEST_F(VeldPageWriterTest, HeaderAndPageAreWrittenOnceAndLinesAsAsked) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word("a").EndLine().End();
  Finalise();
  const auto has = [](const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
  };
  SettingSet(Setting::kRecordSeparator, 3);
  const std::string first = Write();
  EXPECT_TRUE(has(first, "\r\n[a;") && has(first, "\r\n[p;") && has(first, "]a["));
  const std::string second = Write();
  EXPECT_FALSE(has(second, "[a;") || has(second, "[p;"));
  EXPECT_TRUE(has(second, "[t;") && has(second, "]a["));
  SettingSet(Setting::kRepeatLines, 0);
  SettingSet(Setting::kRecordSeparator, 2);
  const std::string third = Write();
  EXPECT_TRUE(has(third, "\r[t;") && !has(third, "\n") && !has(third, "]a["));
}

// Zones in the order of their kinds, or as the caller lists them.
TEST_F(VeldPageWriterTest, ZonesAndTheirOrder) {
  ToldPage page;
  for (int zone = 1; zone <= 4; ++zone) {
    const int top = zone * 200;
    page.Zone(zone, {100, top, 900, top + 100});
    page.Line(zone, top + 40).Word({"abcd" + zone - 1, 1}).EndLine();
  }
  page.End();
  DocPage& told = CurrentDocument().page;
  DocZoneById(told, 1)->kind = DocZoneKind::kFooterLeft;
  DocZoneById(told, 3)->kind = DocZoneKind::kHeaderRight;
  Finalise();
  EXPECT_EQ(Plain(WriteText()), "c\nb\nd\na\n");
  const OutputZone zones[] = {{4, 1}, {7, 1}, {2, 2}, {1, 1}};
  const std::string listed = Write({.zones = zones});
  EXPECT_NE(listed.find("\n[t;4;0;"), std::string::npos);
  EXPECT_NE(listed.find("\n[t;1;3;"), std::string::npos);
  EXPECT_EQ(Plain(listed.substr(listed.find("[e;"))), "d\na\n\n\n");
}

}  // namespace
}  // namespace dorvane
