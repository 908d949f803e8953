/*
 * Judges one way of cutting a word by the first readings and confidences of its letters, so that a
 * search can pass over a row or stop at a good one. The tests keep no state here, and some weigh a
 * row against the best one. IsClearName and LeastAverage both build on MayBeName. Chunks run from
 * the end of the word to its start, so the back of the vector holds the first letter.
 */
#include "engine/words/cut/reseg_row.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/words/records/sentence_start.h"
#include "engine/words/verify/print_clarity.h"

namespace dorvane {

bool HasUnread(const ResegRow& row) {
  return std::ranges::any_of(row.chunks, [](const ResegChunk* chunk) {
    return chunk->letter->FirstCode() == kRejectedCode;
  });
}

bool HasNumber(const ResegRow& row) {
  // A run needs at least as many figures as letters, and any other character ends it. In "file-1"
  // the 1 gives a lead of 1 before the hyphen, so there is a number; "a1b" comes to -1 and has
  // none.
  int figures = 0, lead = 0;  // over the letters beside them
  for (const ResegChunk* chunk : row.chunks) {
    const bool is_figure = FirstReadingIs(chunk->letter, kDigit);
    if (!is_figure && !FirstReadingIs(chunk->letter, kLetterClass)) {
      if (figures > 0 && lead >= 0) return true;
      figures = lead = 0;
      continue;
    }
    figures += is_figure;
    lead += is_figure ? 1 : -1;
  }
  return figures > 0 && lead >= 0;
}

bool LosesPoint(const ResegRow& row, const ResegRow& best) {
  constexpr int kClear = 900;
  // Chunks are compared by address, so a point in another chunk of the row doesn't stand in for
  // this one.
  return HasNumber(best) && std::ranges::any_of(best.chunks, [&row](ResegChunk* chunk) {
           return chunk->letter->Text() == "." && LetterTopConfidence(chunk->letter) >= kClear &&
                  std::ranges::find(row.chunks, chunk) == row.chunks.end();
         });
}

bool IsAddress(const ResegRow& row) {
  return std::ranges::any_of(row.chunks,
                             [](const ResegChunk* chunk) { return chunk->letter->Text() == "@"; });
}

bool LosesCapital(const ResegRow& row, const ResegRow& best) {
  const auto is_figure = [](const ResegChunk* chunk) {
    return FirstReadingIs(chunk->letter, kDigit) || ReadsSingleStroke(chunk->letter);
  };
  const auto is_of_code = [](const ResegChunk* chunk) {
    return FirstReadingIs(chunk->letter, kDigit | kCapital);
  };
  // "13376" is all figures, while the G of "G376" is a capital and no figure, so a capital is
  // lost.
  return std::ranges::all_of(row.chunks, is_figure) &&
         std::ranges::all_of(best.chunks, is_of_code) &&
         !std::ranges::all_of(best.chunks, is_figure);
}

bool IsOfStrokes(const ResegRow& row) {
  constexpr int kFewestStrokes = 2, kFewestOthers = 2;
  int strokes = 0, others = 0;
  for (const ResegChunk* chunk : row.chunks) {
    const bool is_stroke = ReadsSingleStroke(chunk->letter);
    strokes += is_stroke;
    others += !is_stroke && FirstReadingIs(chunk->letter, kLetterClass);
  }
  return strokes >= kFewestStrokes && others < kFewestOthers;
}

bool MayBeName(const WordChunk& word, const ResegRow& row) {
  const bool starts_text = word.previous == nullptr && StartsSentence(word);
  if (starts_text || row.chunks.size() < 2) return false;
  const Letter* first = row.chunks.back()->letter;
  const Letter* second = row.chunks[row.chunks.size() - 2]->letter;
  // Whether a stroke or a ring is a capital isn't known yet, but hardly a word begins with two
  // small strokes. What was read anew may have no letter left.
  const bool is_stroke = ReadsSingleStroke(second);
  // Text() needs a letter, so the null check comes first.
  const bool is_ring = first != nullptr && first->Text() == "0";
  const bool is_capital =
      FirstReadingIs(first, kCapital) || is_ring || (ReadsSingleStroke(first) && is_stroke);
  return is_capital && (is_stroke || FirstReadingIs(second, kSmallLetter));
}

bool IsClearName(const WordChunk& word, const ResegRow& row) {
  constexpr int kFair = 600;
  const auto is_unclear = [](const ResegChunk* chunk) {
    return !chunk->letter->guesses->IsSingleChar() ||
           (FirstReadingIs(chunk->letter, kDigit) && !ReadsSingleStroke(chunk->letter));
  };
  return row.lowest >= kFair && std::ranges::none_of(row.chunks, is_unclear) &&
         MayBeName(word, row) && PrintIsClear();
}

EngineVector<ResegChunk*> OpenChunks(const ResegContext& context, const ResegRow& row) {
  constexpr int kClear = 800;
  EngineVector<ResegChunk*> open;
  for (size_t i = 0; i < row.chunks.size(); ++i) {  // the last one first
    ResegChunk* const chunk = row.chunks[i];
    const int confidence = LetterTopConfidence(chunk->letter);
    if (confidence >= kClear) continue;
    // Below kReadable both neighbours are opened; from there up to 799, only those across a cut
    // that has ink.
    const auto shares_ink = [&](int cut) {
      return confidence < kReadable || context.Cut(cut).ink_rows > 0;
    };
    // A chunk may come in twice, for itself and as a neighbour, so callers must not count on
    // distinct ones.
    open.push_back(chunk);
    if (i > 0 && shares_ink(chunk->last_cut)) open.push_back(row.chunks[i - 1]);
    if (i + 1 < row.chunks.size() && shares_ink(chunk->first_cut)) {
      open.push_back(row.chunks[i + 1]);
    }
  }
  return open;
}

int LeastAverage(const WordChunk& word, const ResegRow& best, int percent) {
  constexpr int kPercentOfName = 94, kFairLetter = 350;
  const bool is_name = best.lowest >= kFairLetter && MayBeName(word, best);
  // With an average of 700 a likely name asks for 658, and a percent of 84 for 588.
  return best.average * (is_name ? kPercentOfName : percent) / 100;
}

}  // namespace dorvane
