// What the ink between two cuts is, and whether it's a letter at all. Templates find some letter in
// any ink: each half of an m is an i to them, and letters that touch have the outlines of others.
//
// A network has seen drawn letters in all stages of wear, cut in right places and in wrong ones. It
// knows a piece by its shape, by how it stands in its line, and by the ink behind its cuts.
#ifndef DORVANE_ENGINE_WORDS_CUT_PIECE_JUDGE_H_
#define DORVANE_ENGINE_WORDS_CUT_PIECE_JUDGE_H_

#include <optional>

#include "engine/classify/letter.h"
#include "engine/classify/neural_net.h"
#include "engine/classify/worn_glyph.h"
#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// What the network sees in the chunk's letter. Nothing where the word's line isn't known, or where
// letters may be other than those of western Europe.
std::optional<PieceVotes> JudgePiece(ResegContext& context, const ResegChunk& chunk);

// Whether the piece is so surely no letter, as most between any two cuts are, or so surely several
// that hardly anything else needs to look at it. Several only wide ones are, and only where letters
// often touch.
bool IsSurelyNone(const PieceVotes& votes);
bool IsSurelySeveral(const ResegContext& context, const Letter& letter, const PieceVotes& votes);

// Weighs the letter's readings, and adds what the network sees instead.
void WeighReadings(Letter& letter, PieceVotes votes);

// Gets every piece that would be judged, which stays as it was read then, so that the network can
// be trained. Null otherwise.
using PieceWitness = void (*)(const Letter& piece, const NnValues& input);
void SetPieceWitness(PieceWitness witness);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_PIECE_JUDGE_H_
