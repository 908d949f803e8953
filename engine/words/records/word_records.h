// Making, linking and freeing the records of engine/classify/word.h.
//
// A word owns its blobs and letters, a line its estimate. Lines don't own their words: those go on
// to whoever reads them, while the line may end before or after them.
#ifndef DORVANE_ENGINE_WORDS_RECORDS_WORD_RECORDS_H_
#define DORVANE_ENGINE_WORDS_RECORDS_WORD_RECORDS_H_

#include <string_view>

#include "engine/classify/letter.h"
#include "engine/classify/word.h"
#include "engine/runtime/word_event.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

WordChunk* WordAlloc();
WordChunk* WordCreateFromBlobs(Blob* first);  // takes over the chain

// Takes the word out of its line and out of every place that waits for it, and frees it with all it
// holds.
void WordFree(WordChunk* word);

// Who in the folders above lets go of a word that is freed. Called in this order; hooks that aren't
// set do nothing.
struct WordHooks {
  using LetGo = void (*)(const WordChunk& word);
  static constexpr LetGo kNobody = [](const WordChunk&) {};

  LetGo host_words = kNobody;
  LetGo word_events = kNobody;
  LetGo word_building = kNobody;
};
void SetWordHooks(const WordHooks& hooks);

// The word's neighbours close ranks; its line pointer stays.
void WordUnlinkFromLine(WordChunk& word);

int WordBlobCount(const WordChunk& word);

// The places that a typewritten word's ink takes.
PlaceRange WordPlaces(const WordChunk& word);

// Those that the word was built with; none where it doesn't keep to them, as ordinary print beside
// typed words.
TypedPlaces WordTypedPlaces(const WordChunk& word);

// Nobody needs the exact length of longer words.
inline constexpr int kManyLetters = 101;
int WordLetterCount(const WordChunk& word);  // at most kManyLetters

Letter* LastLetter(const WordChunk& word);  // null without letters

bool LineHasText(const TextLineRec& line);  // not marks alone

// Two words' letters as one list, while this lives.
class LetterSplice {
 public:
  LetterSplice(Letter* last, Letter* next) : last_(last) { last->next = next; }
  ~LetterSplice() { last_->next = nullptr; }
  LetterSplice(const LetterSplice&) = delete;
  LetterSplice& operator=(const LetterSplice&) = delete;

 private:
  Letter* last_;
};

void WordBoxFromLetters(WordChunk& word);

// Tells a host that wants it where on the page the word stands.
void ReportWordBox(WordEventKind kind, const WordChunk& word);

// The letters from `first` to `last` become one, without a reading, in their place.
Letter* WordMergeLetters(WordChunk& word, Letter* first, const Letter* last);

// The same, with a reading. They stay apart when that has a character that isn't known. Returns the
// letter that stands in the place of `first` then.
Letter* WordMergeLettersAs(WordChunk& word, Letter* first, const Letter* last,
                           std::string_view text, int confidence);

// Also makes the words the line's own.
void LineBoxFromWords(TextLineRec& line);

TextLineRec* LineAlloc();
void LineFree(TextLineRec* line);  // with its estimate, but without its words
void LineFreeWithWords(TextLineRec* line);
void LinePoolRelease();  // all lines with their words

// The first of a zone's finished lines. Lines belong to their pool, not to the zone.
inline constexpr ZoneAttachment<TextLineRec> kZoneTextLines(ZoneProperty::kTextLines);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RECORDS_WORD_RECORDS_H_
