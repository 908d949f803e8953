// Hears of every step in which a word is read, to find the one at which a letter was lost. As a
// rule nobody listens.
#ifndef DORVANE_ENGINE_CLASSIFY_READING_LISTENER_H_
#define DORVANE_ENGINE_CLASSIFY_READING_LISTENER_H_

#include <string_view>

#include "engine/classify/word.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct Letter;
struct WordChunk;

class ReadingListener {
 public:
  virtual ~ReadingListener() = default;

  // The classifiers have read a letter, or what may be one.
  virtual void OnLetterRead(const WordChunk& word, const Letter& letter) = 0;

  // The search for other cuts has read what lies between two of them.
  virtual void OnPieceRead(const WordChunk& word, const Letter& piece) = 0;

  // It has asked the lexicons about a row of pieces, which are the word's letters meanwhile.
  // `average` is what the row is worth.
  virtual void OnRowJudged(const WordChunk& word, int average, bool is_known) = 0;

  // A pass over the word has ended. `mode` is that of the run.
  virtual void OnPass(const WordChunk& word, const char* pass, RunMode mode) = 0;

  // What stands at a place of the page has become another text when all words were read.
  virtual void OnPageRule(const Rect& place, const char* rule, std::string_view text) = 0;
};

// Null for none.
void SetReadingListener(ReadingListener* listener);
ReadingListener* CurrentReadingListener();

inline void ReportPass(const WordChunk& word, const char* pass, RunMode mode) {
  if (ReadingListener* listener = CurrentReadingListener()) listener->OnPass(word, pass, mode);
}

inline void ReportPageRule(const Rect& place, const char* rule, std::string_view text) {
  if (ReadingListener* listener = CurrentReadingListener()) listener->OnPageRule(place, rule, text);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_READING_LISTENER_H_
