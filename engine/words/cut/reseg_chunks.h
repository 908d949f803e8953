// The pieces of ink between two cuts: made, read and cleaned.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_CHUNKS_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_CHUNKS_H_

#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// The chunk between two cuts, `width` columns wide. The letter may be null.
ResegChunk& AddChunk(ResegContext& context, int first_cut, int last_cut, Letter* letter, int width);

// Files the chunks with their cuts.
void IndexChunks(ResegContext& context);
ResegChunk* FindChunk(const ResegContext& context, int first_cut, int last_cut);

// What speaks for a chunk as one letter, from 1 down: gaps inside it speak against it.
double ChunkFactor(const ResegContext& context, const ResegChunk& chunk, int broken_class);

struct ChunkReading {
  int confidence = 0;           // of the first reading; 0 without ink, too
  ResegChunk* whole = nullptr;  // the chunk that this one looks like a part of
};

// What is surely no letter is only looked at, unless it has to be read, too.
enum class Scraps { kPassedOver, kRead };
ChunkReading ReadChunk(ResegContext& context, ResegChunk& chunk, RunMode mode, Scraps scraps);

// True when small pieces of the chunk may be dirt; only then does RemoveSmallPieces help. It
// answers whether there is something new to read.
bool HasSmallPieces(ResegContext& context, ResegChunk& chunk);
bool RemoveSmallPieces(ResegContext& context, ResegChunk& chunk);

// A serif that was cut off and looks like a mark, where none can stand or smaller than any.
bool IsCutOffSerif(const ResegContext& context, const ResegChunk& chunk);

// Whether the word does without it. A letter reads as well without its serif, but where letters
// often touch, marks do, too.
bool IsDroppedSerif(const ResegContext& context, const ResegChunk& chunk);

// Letters that touch, read as one; 96 looks like a percent sign.
bool LooksLikePair(const Guess& guess);

// The ü of a language that has it in names alone. It may be "ii", whose feet touch.
bool IsForeignWithDots(const Guess& guess);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_CHUNKS_H_
