// A line of words as the word passes get them, cut from drawn text without the search for lines.
//
//   DrawnLine line(DrawText("Hello, world"));
//   WordRecognizeStage(line.word(0), 0);
//   EXPECT_EQ(DrawnLine::TextOf(*line.word(0)), "Hello,");
#ifndef DORVANE_TESTKIT_DRAWN_LINE_H_
#define DORVANE_TESTKIT_DRAWN_LINE_H_

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/median.h"
#include "engine/words/building/gap_stats.h"
#include "engine/words/records/word_records.h"
#include "testkit/letter_art.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

// Holds a line record and its words, built from the page's true word boxes. The constructor deals
// the pieces of ink out to the words, links each word into the line, and only then works out the
// box, the spacing and the references, which all need the finished words.
class DrawnLine {
 public:
  explicit DrawnLine(const TextPage& page, int zone = 0) {
    DrawnLetter ink(page.image);
    const std::vector<Rect> boxes = page.Boxes(&TrueChar::word);
    std::vector<std::vector<Blob*>> blobs(boxes.size());
    std::vector<int> runs;
    for (const Blob& found : ink.blobs) {
      const int middle = found.box.MiddleX();
      // A piece goes to the first word whose right edge isn't left of its middle, which relies on
      // the boxes running from left to right. With words at 10 to 50 and 70 to 120, a middle of 60
      // goes to the second.
      const auto box = std::find_if(boxes.begin(), boxes.end(),
                                    [middle](const Rect& word) { return middle <= word.right; });
      // The pieces of ink end with this constructor, so each word gets blobs of its own from the
      // engine's allocator.
      Blob* blob = BlobAlloc();
      *blob = found;
      // The copy brings the link of its old list along. AddWord links all but the last blob of a
      // word anew, so the last would still point into that list.
      blob->next = nullptr;
      blob->zone_id = static_cast<uint16_t>(zone);
      // Both sides must reach the least size for the current resolution; a piece that is long but
      // too flat stays unmarked.
      if (found.box.Height() >= CurrentResolution().min_char_height &&
          found.box.Width() >= CurrentResolution().min_char_width) {
        blob->flags |= kBlobLetterSize;
      }
      blobs[static_cast<size_t>(box - boxes.begin())].push_back(blob);
      // Both ends count: a run from 5 to 8 is 4 pixels long. The median of all runs becomes the
      // line's stroke width.
      for (const Span& run : found.spans) runs.push_back(run.last - run.first + 1);
    }
    for (std::vector<Blob*>& chain : blobs) AddWord(chain);
    line_->box = kUnknownBox;
    LineBoxFromWords(*line_);
    // The blobs of all words in one sequence, so that the gaps between words are measured along
    // with those inside them.
    std::vector<const Blob*> letters;
    for (const WordChunk* word = line_->first_word; word != nullptr; word = word->next) {
      for (const Blob* blob = word->blobs; blob != nullptr; blob = blob->next) {
        letters.push_back(blob);
      }
    }
    double known_blank = 0;
    GapStats({std::span<const Blob* const>(letters)}, {}, known_blank, line_->spacing);
    line_->references = {.is_known = true,
                         .top = line_->box.top,
                         .bottom = line_->box.bottom,
                         .baseline = static_cast<int32_t>(std::lround(page.chars[0].baseline)),
                         .median_stroke_width = Median(runs)};
  }
  // An entry that a pass has set to null through word() is already freed and is passed over.
  ~DrawnLine() {
    for (WordChunk* word : words_) {
      if (word != nullptr) WordFree(word);
    }
    LineFree(line_);
  }
  DrawnLine(const DrawnLine&) = delete;
  DrawnLine& operator=(const DrawnLine&) = delete;

  TextLineRec& record() { return *line_; }
  size_t size() const { return words_.size(); }

  // Null once a pass has freed it.
  WordChunk*& word(size_t i) { return words_[i]; }

  // Gives every character a letter that reads as what was drawn.
  void ReadTruly(const TextPage& page, int confidence = 900) {
    // For each word, the pointer where its next letter is to be hung: first the head of the chain,
    // later the next field of the last letter. Letters of different words may therefore come in
    // any order.
    std::vector<Letter**> ends;
    for (WordChunk* word : words_) {
      // Earlier readings go first, so a second call replaces them instead of adding to them.
      LetterFreeChain(word->letters);
      word->letters = nullptr;
      ends.push_back(&word->letters);
    }
    for (const TrueChar& character : page.chars) {
      const auto word = static_cast<size_t>(character.word);
      Letter* letter = *ends[word] = LetterAlloc();
      ends[word] = &letter->next;
      letter->box = character.box;
      for (Blob* blob = words_[word]->blobs; blob != nullptr; blob = blob->next) {
        // A blob belongs to the character whose box holds its middle, edges included. Only columns
        // count, so the dot of an i joins its stem.
        const int middle = blob->box.MiddleX();
        if (middle < letter->box.left || middle > letter->box.right) continue;
        LetterAddComb(*letter, blob);
        ++letter->piece_count;
      }
      GuessInsertCode(*letter, static_cast<int>(character.code), confidence, kFromClassifier);
    }
  }

  // What its letters read as; "~" for one without a reading.
  static std::string TextOf(const WordChunk& word) {
    std::string text;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      text += letter->guesses != nullptr ? letter->guesses->Text() : "~";
    }
    return text;
  }

 private:
  // Needs at least one blob. Sorts and links them from left to right, makes a word of the chain
  // and hangs it at the end of the line.
  void AddWord(std::vector<Blob*>& blobs) {
    std::sort(blobs.begin(), blobs.end(),
              [](const Blob* a, const Blob* b) { return a->box.left < b->box.left; });
    for (size_t i = 1; i < blobs.size(); ++i) blobs[i - 1]->next = blobs[i];
    WordChunk* word = WordCreateFromBlobs(blobs[0]);
    word->box = {};
    for (const Blob* blob : blobs) BoxUnion(word->box, blob->box);
    word->line = line_;
    // Has to read last_word before that moves on to the new word.
    word->previous = line_->last_word;
    (line_->last_word != nullptr ? line_->last_word->next : line_->first_word) = word;
    line_->last_word = word;
    words_.push_back(word);
  }

  TextLineRec* line_ = LineAlloc();
  // In the order of the page's words. Freed words leave a null behind, so the indices of the
  // others stay as they are.
  std::vector<WordChunk*> words_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DRAWN_LINE_H_
