#include "engine/document/veld_text_reader.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

class VeldTextReader : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusInit();
    PageDocumentNewPage();
    VeldTextReaderReset();
  }
  void TearDown() override {
    PageDocumentNewPage();
    StatusInit();
    SettingsDefaults();
  }

  // How often the page was complete.
  static int Read(std::string_view text) {
    int pages = 0;
    for (const char byte : text) pages += VeldTextRead(static_cast<uint8_t>(byte));
    return pages;
  }

  // What becomes of a line's text between its records; "!" when a fault was reported.
  static std::string ReadLine(std::string_view text) {
    StatusInit();
    PageDocumentNewPage();
    VeldTextReaderReset();
    Read(kStart);
    Read(text);
    std::string line = StatusGet(StatusWord::kFatalStep) != 0 ? "!" : "";
    for (const DocChar& character : ZoneOne().characters) line += static_cast<char>(character.code);
    return line;
  }

  static const DocZone& ZoneOne() { return *DocZoneById(CurrentDocument().page, 1); }

  static constexpr std::string_view kStart =
      "\n[a;\"VELD.12.0\";L;\"DVN12.6f\"]\n[d;\"\"]\n[p;3;P;0;S;0;0;300;300;0;0;2000;3000;1;1;2]"
      "\n[t;1;1;100;400;C;\"\";\"a \"\"b\"\"\";\"name; "
      "[x]\";100;90;900;500;0;0;0;0;0][s;1;90;10;1]";
};

TEST_F(VeldTextReader, TurnsRecordsIntoTokens) {
  EXPECT_EQ(Read(kStart), 0);
  EXPECT_EQ(Read("[f;2;\"T\";B;q;2000;V;30;20;0;12;100][b;1;2;30;40;41;0][Y;1;2;3;4][q;-12]a[c;2]b["
                 "y;900;10;140]\r\n[g;3810;0;0;20;30"),
            0);
  EXPECT_EQ(Read("]"), 1);
  const DocZone& zone = ZoneOne();
  EXPECT_EQ(zone.end_mark, "a \"b\"");
  EXPECT_EQ(zone.name, "name; [x]");
  EXPECT_EQ(zone.box, Rect({90, 100, 900, 500}));
  ASSERT_EQ(zone.characters.size(), 2u);
  EXPECT_EQ(zone.characters[0].box, Rect({1, 2, 3, 4}));
  EXPECT_EQ(zone.characters[0].confidence, -12);
  const DocLine& line = *zone.lines.first;
  EXPECT_EQ(line.right, 890);
  EXPECT_EQ(line.first_word.box, Rect({1, 2, 30, 40}));
  EXPECT_EQ(FontAtPosition(zone, 1), 2);
  EXPECT_EQ(CurrentDocument().page.box, Rect({0, 0, 20, 30}));
  EXPECT_EQ(StatusGet(StatusWord::kFatalStep), 0);
}

TEST_F(VeldTextReader, TextAndFaults) {
  const struct {
    std::string_view text, expected;
  } cases[] = {
      {"a b\tc\r\nd", "abcd"},
      {"a[[b]", "a[b]"},
      {"a[Eb",
       "a\x02"
       "b"},
      {"[U;a[U", ";a"},
      {"[w;-]a", "a"},
      {"[w;]a", "a"},
      {"[w]a", "a"},
      {"[w;99999999999999999999]a", "a"},
      {"[w;1;2;x]a", "a"},
      {"[i\"x\"]a", "a"},
      {"[i\"x]\"]a", "a"},
      {"[w;1-]a", "!a"},
      {"[w; 1]a", "!a"},
      {"[N;SH]a", "!a"},
      {"[N;]a", "!a"},
      {"[i]a", "!a"},
      {"[ix]a", "!a"},
      {"[i\"x\"y]a", "!a"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(ReadLine(text), expected) << text;
}

// Neither the strings nor the arguments of a record pass what there is room for.
TEST_F(VeldTextReader, LongRecordsAreCut) {
  EXPECT_EQ(ReadLine("[i\"" + std::string(256, 'x') + "\"]a"), "a");
  EXPECT_EQ(ZoneOne().lines.first->events.first->text.size(), 256u);
  EXPECT_EQ(ReadLine("[i\"" + std::string(257, 'x') + "\"]a"), "!a");
  EXPECT_EQ(ZoneOne().lines.first->events.first->text.size(), 256u);

  const auto numbers = [](int count) {
    std::string record = "[O";
    for (int i = 0; i < count; ++i) record += ";7";
    return record + "]a";
  };
  EXPECT_EQ(ReadLine(numbers(2000)), "a");
  EXPECT_EQ(ReadLine(numbers(2001)), "!a");
  EXPECT_EQ(ZoneOne().languages.size(), 89u);
}

}  // namespace
}  // namespace dorvane
