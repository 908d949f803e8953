// Writes down how the word at a place of the page is read: what the classifiers made of each piece
// of its ink, and its letters after every pass that changed them. So it shows at which step the
// right letter was lost.
//
//   WordStory story(std::cout, x, y);
//   SetReadingListener(&story);
//
//   word 812-901, rows 340-372; blobs: 812-830 831-901
//     812-830   t 790, l 120                 a letter read: its columns and readings
//     831-850|  h 610, b 400                 a piece up to a cut through ink
//     831-850|  in the word: h 610           what its place in the line left of that
//     row of pieces worth 700, known: "th~"  a way to cut the word, and whether lexicons know it
//   first run, recognition: "th~"  t 790, l 120 / h 812 / -
//
// A program that includes this links the engine's folder of words.
#ifndef DORVANE_TESTKIT_WORD_STORY_H_
#define DORVANE_TESTKIT_WORD_STORY_H_

#include <array>
#include <ostream>
#include <string>
#include <utility>

#include "engine/classify/letter.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/word.h"
#include "testkit/overlay_layers.h"

namespace dorvane::testkit {

class WordStory final : public ReadingListener {
 public:
  // The place is one of the engine's image.
  WordStory(std::ostream& out, int x, int y) : out_(out), x_(x), y_(y) {}

  void OnLetterRead(const WordChunk& word, const Letter& letter) override {
    if (!Follow(word)) return;
    as_letter_ = &letter;
    readings_ = Readings(letter, kAll);
    out_ << "  " << Columns(letter.box) << "   " << readings_ << '\n';
  }

  // Its readings once more when its neighbours or its place in the line changed them.
  void OnPieceRead(const WordChunk& word, const Letter& piece) override {
    if (!Follow(word)) return;
    const std::string readings = Readings(piece, kAll);
    const bool is_told = std::exchange(as_letter_, nullptr) == &piece && readings == readings_;
    if (is_told) return;
    out_ << "  " << (piece.HasFlags(kCutLeft) ? '|' : ' ') << Columns(piece.box)
         << (piece.HasFlags(kCutRight) ? '|' : ' ') << " in the word: " << readings << '\n';
  }

  void OnRowJudged(const WordChunk& word, int average, bool is_known) override {
    if (!Follow(word)) return;
    out_ << "  row of pieces worth " << average << (is_known ? ", known: " : ": ") << Letters(word)
         << '\n';
  }

  void OnPass(const WordChunk& word, const char* pass, RunMode mode) override {
    if (!Follow(word)) return;
    std::string letters = Letters(word);
    if ((word.flags & kMatchedLexicon) != 0) letters += "  (known)";
    if (letters == letters_) return;
    constexpr std::array kRuns = {"first run", "later run", "final run"};
    out_ << kRuns[static_cast<size_t>(mode)] << ", " << pass << ": " << letters << '\n';
    letters_ = std::move(letters);
  }

  void OnPageRule(const Rect& place, const char* rule, std::string_view text) override {
    if (x_ < place.left || x_ > place.right || y_ < place.top || y_ > place.bottom) return;
    out_ << "whole page, " << rule << ": " << Columns(place) << " is \"" << ReadingToUtf8(text)
         << "\"\n";
  }

  bool HasWord() const { return !box_.IsEmpty(); }  // whether one was at the place

 private:
  static constexpr int kAll = 100;
  static constexpr int kBest = 2;

  // Whether it's the word at the place. Tells when that was cut or joined with another.
  bool Follow(const WordChunk& word) {
    const Rect& box = word.box;
    if (x_ < box.left || x_ > box.right || y_ < box.top || y_ > box.bottom) return false;
    if (box == box_) return true;
    out_ << (box_.IsEmpty() ? "word " : "now the word is ") << Columns(box) << ", rows " << box.top
         << '-' << box.bottom << "; blobs:";
    for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
      out_ << ' ' << Columns(blob->box);
    }
    out_ << '\n';
    box_ = box;
    return true;
  }

  static std::string Columns(const Rect& box) {
    return std::to_string(box.left) + '-' + std::to_string(box.right);
  }

  static std::string Readings(const Letter& letter, int most) {
    std::string text;
    for (const Guess* guess = letter.guesses; guess != nullptr && most > 0; guess = guess->next) {
      if (!text.empty()) text += ", ";
      text += ReadingToUtf8(guess->Text()) + ' ' + std::to_string(guess->confidence);
      --most;
    }
    return text.empty() ? "-" : text;
  }

  static std::string Letters(const WordChunk& word) {
    std::string text, readings;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      text += letter->guesses != nullptr ? ReadingToUtf8(letter->guesses->Text()) : "~";
      readings += (readings.empty() ? "" : " / ") + Readings(*letter, kBest);
    }
    return '"' + text + "\"  " + readings;
  }

  std::ostream& out_;
  const int x_, y_;
  Rect box_;
  const Letter* as_letter_ = nullptr;  // read last, with these readings
  std::string readings_;
  std::string letters_;  // after the last pass that changed them
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_WORD_STORY_H_
