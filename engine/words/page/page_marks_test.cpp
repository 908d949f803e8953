#include "engine/words/page/page_marks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/page/mark_context.h"
#include "engine/zones/page_record.h"
#include "testkit/drawn_line.h"
#include "testkit/word_reader.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;

class PageMarks : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }
  void TearDown() override {
    ReadingState::ForgetAll();
    CurrentPage() = {};
  }

  // Reads a line in which each mark behind a ~ has lost its tail, but for `rest` rows, or reads as
  // if it had one. Returns it as it comes out. Every other full stop lies `stray` rows lower than
  // it should, and colons twice as many. The tails may have only so many rows of `gap`, and go on
  // below it.
  static std::string Read(std::string text, int rest, int stray = 0, int gap = 0,
                          int x_height = 20) {
    std::vector<size_t> worn;  // characters but for blanks
    size_t count = 0;
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '~') text.erase(i, 1), worn.push_back(count);
      count += text[i] != ' ';
    }
    testkit::TextPage page = testkit::DrawText(text, {}, 15 * x_height);
    CurrentPage() = {.data = page.image.Row(0),
                     .stride = static_cast<int32_t>(page.image.stride),
                     .width = page.image.width,
                     .height = page.image.height};
    DrawnLine line(page);
    line.ReadTruly(page);
    TextLineRec& record = line.record();
    record.references.x_height = x_height;
    record.estimate = EstimateCreate();
    size_t place = 0, full_stops = 0;
    for (WordChunk* word = record.first_word; word != nullptr; word = word->next) {
      for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        EstimateAddLetter(*word, *letter, *record.estimate);
        const bool is_second = letter->Text() == "." && ++full_stops % 2 == 0;
        const int lower = letter->Text() == ":" ? 2 * stray : is_second ? stray : 0;
        letter->box.top += lower;
        letter->box.bottom += lower;
        if (std::ranges::find(worn, place++) == worn.end()) continue;
        Rect tail = letter->box;
        tail.top = record.references.baseline + rest + 1;
        if (gap > 0) tail.bottom = tail.top + gap - 1;
        page.image.Fill(tail, false);
        letter->box.bottom = record.references.baseline + rest;
        const char printed = letter->Text()[0];
        if (printed == ',') --letter->box.top;  // its head is larger than a full stop
        letter->guesses->text[0] = printed == ';'   ? ':'
                                   : printed == ':' ? ';'
                                   : printed == '.' ? ','
                                                    : '.';
      }
    }
    ReadingState::ForgetAll();
    NotePageMarks(record);
    std::string read;
    const EngineVector<SettledCharacter> settled = SettlePageMarks();
    for (WordChunk* word = record.first_word; word != nullptr; word = word->next) {
      if (!read.empty()) read += ' ';
      for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
        const auto other = std::ranges::find(settled, letter->box, &SettledCharacter::box);
        read += other != settled.end() ? std::string(1, other->meant) : std::string(letter->Text());
      }
    }
    return read;
  }

  testkit::WordReader reader_;
};

TEST_F(PageMarks, AWornTailHangsLowerThanAFullStop) {
  const struct {
    const char *printed, *read;  // ~ stands before a worn tail
    int rest;                    // of tails, in rows
  } kCases[] = {
      {"Leeds, York~, Bath. Mr. Lee saw hail~, snow; rain~; fog. No wind, no sun. So",
       "Leeds, York, Bath. Mr. Lee saw hail, snow; rain; fog. No wind, no sun. So", 3},
      // Without a rest only the words tell.
      {"Leeds~, York. Mr. Lee saw hail~, snow~, etc. and rain. No wind~, no sun",
       "Leeds. York. Mr. Lee saw hail, snow, etc. and rain. No wind, no sun", 0},
      {"\"Then~,\" said she", "\"Then,\" said she", 2},
      // Full stops read as commas, too, so the reading tells nothing.
      {"wind~, rain~, snow~, hail~, frost~, fire~, and mist. No sun~. We left~. It fell",
       "wind, rain, snow, hail, frost, fire, and mist. No sun. We left. It fell", 0},
      // The stump of a tail tells more than the words, which may end a sentence.
      {"hail~, snow~, rain~, fog~, wind and Leeds~, York. Mr. Lee saw it. Of course~, Tom fell",
       "hail, snow, rain, fog, wind and Leeds, York. Mr. Lee saw it. Of course, Tom fell", 3},
      // But a full stop may hang a little, too, where tails reach far deeper.
      {"hail, snow, rain, sun, and Mr~. Lee fell", "hail, snow, rain, sun, and Mr. Lee fell", 2},
      {"At 13~:37 rain; then hail; so: we left", "At 13:37 rain; then hail; so: we left", 0},
      {"by hand, e.g. when cold", "by hand, e.g. when cold", 0},
      // Where no other tail is worn, a mark without one is a full stop, whatever the words say.
      {"York vs~. the sun, the wind, the rain, hail, snow, ice, frost, mist, and the fog",
       "York vs. the sun, the wind, the rain, hail, snow, ice, frost, mist, and the fog", 0},
      // A list has no sentences in which commas could stand.
      {"rain ca. ten hail approx. wide sun resp. low fog esp. cold mist ca. small",
       "rain ca. ten hail approx. wide sun resp. low fog esp. cold mist ca. small", 0},
      // Marks of the size of full stops are none that have lost their tails.
      {"On 3 Sept. at noon. The Dept. of rain left. Approx. half fell. Misc. ice. So, York",
       "On 3 Sept. at noon. The Dept. of rain left. Approx. half fell. Misc. ice. So, York", 0},
      // A dictionary has more full stops before small letters than commas.
      {"leap n. a jump. v. to go. 1. by foot. 2. on a horse. (c. 1850) lee n. a side",
       "leap n. a jump. v. to go. 1. by foot. 2. on a horse. (c. 1850) lee n. a side", 0},
      // Nor has an index full stops.
      {"churches~, 8~, 19~, 56~, 130; wardens~, 37~, 41~, 60; So. No. It",
       "churches, 8, 19, 56, 130; wardens, 37, 41, 60; So. No. It", 3},
      {"Harris~, J. S. Wind. London~, 1887~, pp. 4. Rain 34 (5)~, 17",
       "Harris, J. S. Wind. London, 1887, pp. 4. Rain 34 (5), 17", 3}};
  for (const auto& [printed, read, rest] : kCases) EXPECT_EQ(Read(printed, rest), read);
}

// No letter has what is left of it, but the page does.
TEST_F(PageMarks, ATailMayBeBroken) {
  EXPECT_EQ(Read("Leeds~, York. Mr. Lee saw hail", 0, 0, 2), "Leeds, York. Mr. Lee saw hail");
}

// Typists strike the bar twice behind a sentence.
TEST_F(PageMarks, SentencesMayStandFurtherApartThanWords) {
  const std::string worn = "hail~, snow~, rain~, frost~, and mist fell on Leeds~,";
  EXPECT_EQ(Read(worn + " Tom ran", 2), "hail, snow, rain, frost, and mist fell on Leeds, Tom ran");
  EXPECT_EQ(Read(worn + "  Tom ran", 2),
            "hail, snow, rain, frost, and mist fell on Leeds. Tom ran");
}

// No lexicon knows whether "212,29" should have a point, but an invoice writes all its sums alike.
TEST_F(PageMarks, APageWritesItsNumbersAlike) {
  const struct {
    const char *printed, *read;
    int rest;
  } kCases[] = {
      {"Paid 1~,150.00 by hand", "Paid 1,150.00 by hand", 2},
      {"Paid 1,150~.00 by hand", "Paid 1,150.00 by hand", 0},
      {"Paid 1.150~,00 by hand", "Paid 1.150,00 by hand", 3},
      {"Sums 21.29 34.50 18.70 66.10 51.05 22~.40", "Sums 21.29 34.50 18.70 66.10 51.05 22.40", 0},
      {"Sums 21.29 34.50 18.70 66.10 51.05 22,40", "Sums 21.29 34.50 18.70 66.10 51.05 22,40", 0},
      {"Margins 25.0% 33.1% 4.8% 51.0 45.0 10.1 and 19~.7%",
       "Margins 25.0% 33.1% 4.8% 51.0 45.0 10.1 and 19.7%", 0},
      {"Paid $276~,000 by hand", "Paid $276,000 by hand", 0},
      {"Paid $1.200 or $12.375", "Paid $1.200 or $12.375", 0},
      {"On 12.11.20 see 2.150.7", "On 12.11.20 see 2.150.7", 0},
      {"On 24~.12.2020 at home", "On 24.12.2020 at home", 0},
      {"Rooms 12,14,18 and 20,22,24", "Rooms 12,14,18 and 20,22,24", 0}};
  for (const auto& [printed, read, rest] : kCases) EXPECT_EQ(Read(printed, rest), read);
}

// What looks like thousands may be a measure, however many amounts there are.
TEST_F(PageMarks, AClearPointOutweighsOtherNumbers) {
  std::string text = "Mr. Lee and I,";
  for (int i = 0; i < 20; ++i) text += " 1,250";
  text += " at 4.133";
  EXPECT_EQ(Read(text, 0, 1, 0, 22), text);
}

TEST_F(PageMarks, TypedMarksStray) {
  for (const char* text :
       {"A. Lee, B. Fox, C. Dee, D. May and E. Roe saw: tea. York was far. So. It",
        "A. Lee, B. Fox and C. Dee saw tea. York was far"}) {
    EXPECT_EQ(Read(text, 0, 2), text);
  }
}

TEST_F(PageMarks, FullStopsOfSmallPrintMayHangARowOrTwo) {
  const std::string text = "FIG. 12. CANING OF STEPS";
  EXPECT_EQ(Read(text, 0, 2, 0, 13), text);
}

// Where no full stop hangs so low, the tails of small commas are no more than a row.
TEST_F(PageMarks, AShortTailCountsWhereFullStopsDoNotStray) {
  std::string printed = "We saw 52~,555 men, and 88~,984 fell. ",
              read = "We saw 52,555 men, and 88,984 fell.";
  for (int i = 0; i < 30; ++i) {
    printed += " So we ran.";
    read += " So we ran.";
  }
  EXPECT_EQ(Read(printed, 1, 0, 0, 10), read);
  EXPECT_EQ(Read(printed, 2, 0, 0, 24), read) << "a stump that leans is no dot";
}

// The small letter behind it begins another paragraph, or an item of a list, however short that is.
TEST_F(PageMarks, AFullStopMayEndAShortLineBeforeASmallLetter) {
  const testkit::TextPage page = testkit::DrawText("and then we left York");
  const testkit::ZonedPage zoned(page.image, page.dpi);
  const std::vector<Rect> words = page.Boxes(&testkit::TrueChar::word);
  const int column = zoned.AddZone({0, 0, words.back().right, page.image.height - 1});
  for (const auto& [text, may_end] :
       {std::pair("We saw rain and hail", false), {"We saw rain", true}}) {
    for (const char* behind : {"and then we left York", "and so"}) {
      SCOPED_TRACE(std::string(text) + ", " + behind);
      const testkit::TextPage next_page = testkit::DrawText(behind);
      DrawnLine line(testkit::DrawText(text), column), next(next_page, column);
      next.ReadTruly(next_page);
      line.record().next = &next.record();
      line.record().references.x_height = 20;
      const std::string last = std::string(text).substr(std::string_view(text).rfind(' ') + 1);
      EXPECT_EQ(TailOddsByWords(*line.record().last_word, last, false) <= 0, may_end);
    }
  }
}

}  // namespace
}  // namespace dorvane
