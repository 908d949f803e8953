/*
 * Tells DropNoiseLines pages of known words and confidences, and checks which lines are deleted.
 * The first test puts a single line on each page, so that it stays or goes by its own characters.
 * The second puts a doubtful cell beside a sure one, where nothing but its place in the row can
 * keep it.
 */
#include "engine/document/noise_lines.h"

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

struct Word {
  std::string_view text;
  int confidence;
};

TEST(NoiseLines, OnlyLinesWithoutAnyProofGo) {
  // LineProof maps these to 98, 57 and 9 percent. So kFair is just short of the 60 that make a
  // whole line fair, but above the 50 that a sure word asks of its letters.
  constexpr int kSure = 800, kFair = 500, kUnsure = 150;
  const struct {
    const char* what;
    std::vector<Word> words;
    // 0 for plain gaps.
    char leader;  // between and behind them
    bool stays;
  } cases[] = {
      {"hatching", {{"/|'x", kUnsure}, {"-r.J", kUnsure}}, 0, false},
      {"a zigzag", {{"vvvvvvvvvvvvvv", kSure}}, 0, false},
      {"a place to be filled in", {{"XXXXXXXXXXXXXX", kSure}}, 0, true},
      {"specks", {{"r", kUnsure}}, 0, false},
      {"a faint line, whose letters are level", {{"PUSAT", kUnsure}, {"KELANG", kUnsure}}, 0, true},
      {"a plait", {{"eoeeveeoee", kUnsure}}, 0, false},
      {"a sure word among others", {{"/|'x", kUnsure}, {"boat", kSure}}, 0, true},
      {"an amount behind worn words",
       {{"5F:=C-/|'x", kUnsure}, {"-r.J'`~", kUnsure}, {"0.26", kSure}},
       0,
       true},
      {"letters that are fairly sure", {{"f1g", kFair}, {"A-7x", kFair}}, 0, true},
      {"a time with many ones",
       {{"11:1", kUnsure}, {"0", kSure}, {"-11:", kUnsure}, {"5", kSure}},
       0,
       true},
      {"the number of a page", {{"-", kUnsure}, {"8", kUnsure}, {"-", kUnsure}}, 0, true},
      {"a sum to be done", {{"7)", kSure}, {"6x9=", kFair}, {"______", 0}}, 0, true},
      {"stars that part paragraphs", {{"*****", kUnsure}}, 0, true},
      {"the number of a card", {{"************72~6", kUnsure}}, 0, true},
      {"one whose stars stand apart", {{"***", kUnsure}, {"1~6", kUnsure}}, 0, true},
      {"a dotted frame", {{"I", kSure}, {"I", kSure}}, '.', false},
      {"an entry of a list", {{"York", kSure}, {"11", kSure}}, '.', true},
  };
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [what, words, leader, stays] : cases) {
    testkit::ToldPage page;
    page.Zone(1, {100, 100, 1400, 500}).Line(1, 200);
    for (const auto& [text, confidence] : words) {
      if (leader != 0) {
        page.Word(text, confidence).Leader(leader, 100);
      } else {
        page.Word(text, confidence).Gap();
      }
    }
    // The last word comes once more, behind the last gap or leader. That gives the dotted frame
    // its two leaders between three strokes, and makes two specks out of one.
    page.Word(words.back().text, words.back().confidence).EndLine().End();
    DropNoiseLines();
    // A dropped line stays in its zone's list with its positions set to -1, so it can still be
    // asked.
    const DocLine& line = *CurrentDocument().page.zones.first->lines.first;
    EXPECT_EQ(!line.IsDeleted(), stays) << what;
  }
  PageDocumentNewPage();
}

// A worn cell of a table has no other proof than its place, and may be read with a rule below it.
TEST(NoiseLines, WhatStandsInARowOfTextStays) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Letters may be off by a quarter of their fellow's height. The same baseline passes, 15 pixels
  // lower is another row.
  for (const int baseline : {200, 215}) {
    testkit::ToldPage page;
    // The sure word has a zone of its own, because a sure line speaks for the others of its zone.
    page.Zone(1, {100, 100, 700, 500}).Line(1, 200).Word("Amount(RM)").EndLine();
    // The underscores outnumber the ten letters behind them. If they counted as characters, the
    // letters in the row would be no majority and the cell would go.
    page.Zone(2, {800, 100, 1400, 500}).Line(2, baseline).Word("____________", 150).Gap();
    page.Word("eoeeveeoee", 150).EndLine().End();
    DropNoiseLines();
    const DocLine& cell = *CurrentDocument().page.zones.last->lines.first;
    EXPECT_EQ(cell.IsDeleted(), baseline != 200);
  }
  PageDocumentNewPage();
}

}  // namespace
}  // namespace dorvane
