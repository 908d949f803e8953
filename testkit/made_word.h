// A word with letters and readings as a test wants them, alone in its line and without ink.
//
//   MadeWord word({"c 900 e 880", "a 950", "t 700"});
//   VerifyWord(word.get(), 0);
//   EXPECT_EQ(word.Text(), "cat");
#ifndef DORVANE_TESTKIT_MADE_WORD_H_
#define DORVANE_TESTKIT_MADE_WORD_H_

#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "engine/classify/letter.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane::testkit {

class MadeWord {
 public:
  static constexpr int kLetterWidth = 20, kLetterHeight = 30;

  explicit MadeWord(const std::vector<std::string>& letters) {
    word_->line = line_;
    line_->first_word = line_->last_word = word_;
    // Measured from the first pixel to the last, like the boxes: 19 and 29 for letters of 20 by
    // 30.
    line_->spacing = {.letter_width = kLetterWidth - 1, .letter_height = kLetterHeight - 1};
    Letter** link = &word_->letters;
    int left = 0;
    for (const std::string& readings : letters) {
      Letter* letter = LetterAlloc();
      letter->box = {left, 0, left + kLetterWidth - 1, kLetterHeight - 1};
      // Leaves three empty columns between letters: the first covers 0 to 19, the second 23 to 42.
      left += kLetterWidth + 3;
      std::istringstream stream(readings);
      std::string text;
      // Takes pairs of text and confidence until one is incomplete, so an empty string makes a
      // letter without guesses.
      for (int confidence = 0; stream >> text >> confidence;) {
        Guess* guess = GuessAlloc();
        GuessSetText(*guess, text == "~" ? "\x01" : text);
        GuessSetConfidence(*guess, confidence, kFromClassifier);
        LetterInsertGuessChain(*letter, guess);
      }
      *link = letter;
      link = &letter->next;
    }
    // Needs the boxes of all letters, so it comes after the loop. A box that a test changes later
    // doesn't change those of word and line.
    WordBoxFromLetters(*word_);
    line_->box = word_->box;
  }

  // Each character is one letter, read with some certainty.
  static MadeWord Of(std::string_view text) {
    std::vector<std::string> letters;
    // A space becomes a letter without guesses, because the stream skips it, takes "700" for the
    // text and finds no confidence.
    for (const char c : text) letters.push_back(std::string(1, c) + " 700");
    return MadeWord(letters);
  }

  ~MadeWord() {
    // get() hands out the pointer itself, so a function under test may free the word and set it to
    // null. After that, the members that look into the word must not be called.
    if (word_ != nullptr) WordFree(word_);
    LineFree(line_);
  }
  MadeWord(const MadeWord&) = delete;
  MadeWord& operator=(const MadeWord&) = delete;

  WordChunk*& get() { return word_; }
  WordChunk* operator->() { return word_; }
  WordChunk& operator*() { return *word_; }
  TextLineRec& line() { return *line_; }
  // Counts from 0 and doesn't check the end of the chain, so `i` must be less than the number of
  // letters.
  Letter& letter(int i) {
    Letter* letter = word_->letters;
    while (i-- > 0) letter = letter->next;
    return *letter;
  }

  // Takes the first guess of each letter, or "~" for a letter that has none.
  std::string Text() const {
    std::string text;
    for (const Letter* letter = word_->letters; letter != nullptr; letter = letter->next) {
      text += letter->guesses != nullptr ? letter->guesses->Text() : "~";
    }
    return text;
  }

 private:
  WordChunk* word_ = WordAlloc();
  TextLineRec* line_ = LineAlloc();
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_MADE_WORD_H_
