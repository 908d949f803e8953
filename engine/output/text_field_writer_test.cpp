/*
 * Tells small pages through ToldPage, finalises their lines, and compares the complete text that
 * the writer leaves with the one expected. The first tests cover layout, distances, and field
 * marks; the last sends nearly all codes through each output format and takes iconv as the measure
 * for Unicode. Finalise has to come between telling a page and writing it, and settings have to be
 * made before Write, because the writer reads them when it is constructed.
 */
#include "engine/output/text_field_writer.h"

#include <gtest/gtest.h>
#include <iconv.h>

#include <string>

#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;

class TextFieldWriterTest : public testkit::PageWriterFixture {
 protected:
  // Takes the text away after each call, so that two calls in one test can be compared separately.
  // Without zones the whole page is written.
  static std::string Write(OutputFormat format = OutputFormat::kPlainText,
                           std::span<const OutputZone> zones = {}) {
    TextFieldWriter({.format = format, .zones = zones});
    return TakePageText();
  }
  static void Finalise() { testkit::FinaliseLines(); }
  static void SetText(Setting setting, const char* text) {
    PropertyRequest request{setting, text};
    // A failed ASSERT leaves only this helper; the test itself goes on and is reported as failed.
    ASSERT_EQ(SettingsSetList({&request, 1}), 0);
  }
};

TEST_F(TextFieldWriterTest, Layout) {
  using Tell = void (*)(ToldPage&);
  const struct {
    const char* what;
    Tell tell;
    std::string expected;
  } cases[] = {
      {"words and lines",
       [](ToldPage& page) {
         page.Line(1, 140).Word("one").Gap().Word("two").EndLine();
         page.Line(1, 180).Word("three").EndLine();
       },
       "one two\nthree\n\n"},
      {"indents and columns",
       [](ToldPage& page) {
         // At 20 for a character, both second words begin at 340: 100 + 40 + 200 here, and 100 +
         // 120 + 20 + 100 in the next line. They therefore share a column, although the gaps
         // differ.
         page.Line(1, 140).Word("ab").Gap(200).Word("12").EndLine();
         page.Line(1, 180, 120).Word("c").Gap(100).Word("3").EndLine();
       },
       "ab        12\n"
       "     c    3\n\n"},
      {"leaders fill their gap",
       [](ToldPage& page) {
         page.Line(1, 140).Word("ab").Leader('.', 200).Word("7").EndLine();
         page.Line(1, 180).Word("cd").Leader('_', 200).Word("8").EndLine();
       },
       "ab........7\n"
       "cd        8\n\n"},
      {"brackets are characters like others",
       [](ToldPage& page) { page.Line(1, 140).Word("a[[b[").EndLine(); }, "a[[b[\n\n"},
      {"a hyphen at the line's end",
       [](ToldPage& page) {
         page.Line(1, 140).Word("hy").Token('H').EndLine();
         page.Line(1, 180).Word("phen").EndLine();
       },
       "hy-\nphen\n\n"},
      {"words that were not read",
       [](ToldPage& page) {
         // Confidence 0 hides a whole word, one mark for each character, while an unrecognised
         // code hides only itself. The literal is split because "\x02d" would be read as one
         // hexadecimal escape.
         page.Line(1, 140)
             .Word("ab", 0)
             .Gap()
             .Word(
                 "c\x02"
                 "d")
             .EndLine();
       },
       "~~ c~d\n\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500});
    tell(page);
    page.End();
    Finalise();
    EXPECT_EQ(Write(), expected) << what;
    // The same text can only come again while lines that are flagged as written are repeated.
    EXPECT_EQ(Write(), expected) << what << ", once more";
  }
}

TEST_F(TextFieldWriterTest, EmptyLinesStandForDistance) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 1500});
  int baseline = 140;
  const int height = CurrentDocument().fonts[0].line_height;
  // Each number is the distance to the following line in line heights. One to three give as many
  // line ends; nine is cut to three.
  for (const int lines : {1, 2, 3, 9}) {
    page.Line(1, baseline).Word("a").EndLine();
    baseline += lines * height;
  }
  page.Line(1, baseline).Word("b").EndLine().End();
  Finalise();
  EXPECT_EQ(Write(), "a\na\n\na\n\n\na\n\n\nb\n\n");
}

TEST_F(TextFieldWriterTest, FieldsAndMarks) {
  SettingSet(Setting::kFormFields, 1);
  // The limit itself is not suspect, so of the two letters in zone 1 only "a", with 100, gets a
  // mark.
  SettingSet(Setting::kLowestConfidence, 200);
  // Only the first character of the setting serves as the mark, as the expected "?ab*" shows.
  SetText(Setting::kSuspectMark, "?x");
  SetText(Setting::kRejectMark, "*");
  ToldPage page;
  for (const int zone : {1, 2, 3}) page.Zone(zone, {100, 200 * zone, 900, 200 * zone + 150});
  page.Line(1, 240).Word("a", 100).Word("b", 200).Word("\x02").EndLine();
  page.Line(2, 440).Word("c").EndLine();
  page.End();
  Finalise();
  // Zone 2 has its own opening mark but no closing one, so the general mark has to stand in for
  // the latter. Zone 3 has no lines and shows that an empty field keeps both marks.
  DocZoneById(CurrentDocument().page, 2)->begin_mark = "<name>";
  const std::string first = "<beginfield>\n?ab*\n<endfield>\n\n";
  const std::string second = "<name>\nc\n<endfield>\n\n";
  const std::string empty = "<beginfield>\n<endfield>\n\n";
  EXPECT_EQ(Write(), first + second + empty);

  // Zone 2 comes first because the list says so; 7 does not exist, and 3 is listed but not
  // selected.
  const OutputZone wanted[] = {{2, 1}, {7, 1}, {3, 0}, {1, 1}};
  EXPECT_EQ(Write(OutputFormat::kPlainText, wanted), second + first);

  StateSet(EngineState::kOutputCloseRequested);
  EXPECT_EQ(Write(), "");
  // The state belongs to the engine and not to the test, so it has to be taken back.
  StateClear(EngineState::kOutputCloseRequested);
}

// What iconv makes of a byte, in UTF-16.
char16_t ByIconv(int code_page, char byte) {
  // The name with LE fixes the byte order, so iconv puts no byte order mark in front, and the two
  // bytes of `unit` are enough.
  iconv_t converter = iconv_open("UTF-16LE", ("CP" + std::to_string(code_page)).c_str());
  char16_t unit = 0;
  char *in = &byte, *out = reinterpret_cast<char*>(&unit);
  size_t in_left = 1, out_left = sizeof(unit);
  // iconv fails for a byte that the code page leaves undefined; the writer is expected to give
  // U+FFFD there.
  const bool is_known = iconv(converter, &in, &in_left, &out, &out_left) != size_t(-1);
  iconv_close(converter);
  return is_known ? unit : u'\uFFFD';
}

TEST_F(TextFieldWriterTest, Characters) {
  std::string all;
  for (int code = 33; code < 256; ++code) all += static_cast<char>(code);
  ToldPage page;
  // Wide enough for 226 characters in one line: the 223 codes from 33 to 255 and three more in
  // front.
  page.Zone(1, {100, 100, 9000, 500});
  page.Line(1, 140).Word("\x10\x11\x12" + all).EndLine().End();
  Finalise();
  DocZone& zone = *CurrentDocument().page.zones.first;

  std::string printable = "!=\xAB=\xBB=";
  for (int code = 33; code < 127; ++code) printable += static_cast<char>(code);
  // The 34 codes from 127 to 160 leave just these nine characters in the printable format; the
  // others vanish.
  printable += ",\"`'\"\"*--";
  for (int code = 161; code < 256; ++code) printable += static_cast<char>(code);
  EXPECT_EQ(Write(), printable + "\n\n");
  EXPECT_EQ(Write(OutputFormat::kPlainText105), "!=\xAB=\xBB=" + all + "\n\n");

  const auto units = [](const std::string& bytes) {
    return std::u16string(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2);
  };
  for (const int code_page : {1250, 1251, 1252, 1253, 1254, 1257}) {
    // Changed after finalisation, which works because the writer asks the zone for its code page
    // on each run.
    zone.code_page = code_page;
    std::u16string expected = u"\u2260\u2264\u2265";
    for (const char code : all) expected += ByIconv(code_page, code);
    // This format begins with a byte order mark and ends lines with \r; the next has no mark and
    // uses \n.
    EXPECT_EQ(units(Write(OutputFormat::kPlainText106)), u"\uFEFF" + expected + u"\r\r")
        << code_page;
    EXPECT_EQ(units(Write(OutputFormat::kPlainText0)), expected + u"\n\n");
  }
}

}  // namespace
}  // namespace dorvane
