#include "engine/words/settle/tick_marks.h"

#include <string_view>

#include "engine/classify/character_properties.h"
#include "engine/classify/letter.h"
#include "engine/lines/tick_shape.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// An x has the shape of a cross, and so have letters of other alphabets. They stay what they are.
bool ReadsAsLetter(const WordChunk& word) {
  constexpr std::string_view kLikeStrokes = "1Iil|/\\vVyYJtr'`.,";
  const std::string_view text = word.letters->Text();
  return word.letters->next == nullptr && text.size() == 1 &&
         word.letters->FirstCode() != kRejectedCode && kLikeStrokes.find(text[0]) == text.npos;
}

}  // namespace

bool IsTickMark(const WordChunk& word) {
  const Blob* const ink = word.blobs;
  if (ink == nullptr || ink->next != nullptr || word.letters == nullptr || word.line == nullptr) {
    return false;
  }
  const int32_t height = ink->box.Height(), letter_height = SpacingOf(word).letter_height;
  if (2 * height < letter_height || height > 2 * letter_height) return false;
  const WordChunk *before = word.previous, *behind = word.next;
  const bool is_explained = before == nullptr && behind != nullptr && behind->letters != nullptr &&
                            behind->letters->Text() == "=";
  // Before the text of a line it would be the mark of a list, or a number.
  const bool stands_apart =
      (before == nullptr ? behind == nullptr : word.box.left - before->box.right > letter_height) &&
      (behind == nullptr || behind->box.left - word.box.right > letter_height);
  return (is_explained || stands_apart) && (BlobIsTick(*ink) || BlobIsCross(*ink));
}

void ReadTickMark(WordChunk& word) {
  if (!IsTickMark(word)) return;
  const bool is_tick = BlobIsTick(*word.blobs);
  const bool was_in_box = word.letters->Text() == "x";  // as either is read there
  if (was_in_box || (!is_tick && ReadsAsLetter(word))) return;
  WordMergeLettersAs(word, word.letters, LastLetter(word), is_tick ? "/" : "X", kFullConfidence);
}

}  // namespace dorvane
