/*
 * Sets up made words with their full stops on the baseline or one pixel below it, links each to a
 * next word, and checks which stops RestoreWornTails turns into commas, with years, abbreviations
 * and a closing quote among the cases.
 */
#include "engine/words/worn_tails.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

TEST(WornTails, WhatFollowsTellsACommaFromAFullStop) {
  SetRecognitionResolution(300, 300);
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  reader.SelectEnglish();
  constexpr int kBaseline = 29, kDot = 6;
  const struct {
    const char *read, *next;
    int depth;  // below the baseline
    const char* text;
  } kCases[] = {{"clerks.", "who", 1, "clerks,"}, {"clerks.", "Who", 1, "clerks."},
                {"clerks.", "who", 0, "clerks."}, {"1861.", "when", 1, "1861,"},
                {"etc.", "and", 1, "etc."},       {"Bros.", "v", 1, "Bros."},
                {"e.g.", "when", 1, "e.g."},      {"clerks.\"", "said", 1, "clerks,\""}};
  for (const auto& [read, next_text, depth, text] : kCases) {
    MadeWord word = MadeWord::Of(read), next = MadeWord::Of(next_text);
    word->next = next.get();
    word.line().references = {.is_known = true, .baseline = kBaseline, .x_height = 20};
    // Only the stops are moved, and all of them in \"e.g.\". Edges are inclusive and y grows
    // downwards: at depth 1, a dot of 6 pixels reaches from 25 to 30.
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (letter->Text() != ".") continue;
      letter->box.bottom = kBaseline + depth;
      letter->box.top = letter->box.bottom - kDot + 1;
      letter->box.right = letter->box.left + kDot - 1;
    }
    RestoreWornTails(*word);
    word->next = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
