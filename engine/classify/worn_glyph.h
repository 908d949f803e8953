// Reads the characters of bad print: filled in, broken, or touching their neighbours.
//
// Templates compare a glyph with clean ones pixel by pixel, and a 3 with a flat top whose openings
// have filled in is nearer to a 5 than to any 3. Networks of the program's own have learnt which
// parts of a worn glyph to look at. They have a say only where the templates are in doubt.
#ifndef DORVANE_ENGINE_CLASSIFY_WORN_GLYPH_H_
#define DORVANE_ENGINE_CLASSIFY_WORN_GLYPH_H_

#include <array>
#include <cstddef>
#include <string_view>

#include "engine/classify/letter.h"
#include "engine/classify/neural_net.h"
#include "engine/classify/signature_candidates.h"

namespace dorvane {

// --- Letters ---

// What their network tells apart. Of characters with the same shape it knows one: "o" stands for O
// and 0, too, and "l" for I and 1.
inline constexpr std::string_view kWornLetters =
    "abcdefghijklmnopqrstuvwxyzABDEFGHJKLMNPQRTY23456789";

// The place of the character or its twin among them; npos when neither is there.
size_t WornLetterOf(int code);

// Lets the network weigh weak candidates. The best confidence stays as it is: how much a glyph
// looks like a character at all is for the templates to say.
void WeighWornLetter(SignatureCandidateList& list, const Letter& letter);

// A letter takes the reading that the network is sure of when that sees nothing of its own: what a
// page has taught mixes up c and e, or b and h, where many of them are worn. What the page and the
// templates agree on stands. It knows no italics, nor whether a stem is an l or an I.
void SettleWornLetter(Letter& letter);

// A digit learnt from the page gives way to the letters that templates offer, where the glyph shows
// them: in small type an S fills the same few cells as an 8. Which case they have, others tell.
void SettleLearntDigit(Letter& letter);

// What the ink of a figure or a capital surely shows, if that is a figure or a capital that the
// templates have offered, too; null where it reads as that. It never chooses between two capitals,
// nor between 0 and O. What tells whether it's italics must be settled.
Guess* FigureOrCapitalShownInstead(const Letter& letter);

// Whether the letter's ink shows what it reads as first, and next to nothing of another reading.
// Wear takes thin strokes, so that an r may be a t, but an o is no a. A reading that was offered
// only since such letters are often mixed up has no other proof than the ink. How high an x is in
// the letter's line tells an l from an i; 0 where it isn't known.
bool InkRefutes(const Guess& reading, const Letter& letter, int x_height);

// --- Digits ---

// What speaks for each digit, and last for a sign that is none: 1 in all.
inline constexpr size_t kNoDigit = 10;
using DigitVotes = std::array<float, kNoDigit + 1>;

size_t BestDigit(const DigitVotes& votes);

DigitVotes VoteForDigits(const ByteMap& glyph);

// Whether two figures that touch may both be ones: neither half surely shows another figure.
bool MayBeTwoOnes(const Letter& letter);

// A letter that may be a digit, but was read weakly, takes the one that it really shows.
void SettleWornDigit(Letter& letter);

// --- Money signs ---

// What their network tells apart. Behind them stand two more: for figures, and for all else.
inline constexpr std::u16string_view kMoneySigns = u"$£€¥";
inline constexpr size_t kFigureForSign = kMoneySigns.size(), kOtherForSign = kFigureForSign + 1;
using MoneySignVotes = std::array<float, kOtherForSign + 1>;

// What speaks for each: 1 in all.
MoneySignVotes VoteForMoneySigns(const ByteMap& glyph);

// --- All of them ---

// What the networks see: the density of the ink in a grid of cells, and the glyph's proportions.
// The glyph must not be empty.
inline constexpr int kWornGlyphInputs = 10 * 14 + 1;
NnValues WornGlyphInput(const ByteMap& glyph);
NnValues WornGlyphInput(const Letter& letter);

// --- Pieces of words ---

// What the network's outputs stand for: the l also for 1, I and a bar, the O for 0, and "~" for any
// letter with an accent. Behind them stand two more: for whole letters that touch, and for all that
// is none.
inline constexpr std::string_view kPieceLetters =
    "abcdefghijklmnopqrstuvwxyzABCDEFGHJKLMNOPQRSTUVWXYZ23456789~.,:;'\"-()?!&$/%@*+=#[]_\xb5";
inline constexpr size_t kSeveralLetters = kPieceLetters.size(), kNoLetter = kSeveralLetters + 1;

inline constexpr int kPieceInputs = 245;

// The output for a character of the engine's western page; npos for one that has none.
size_t PieceLetterOf(int code);

using PieceVotes = std::array<float, kNoLetter + 1>;

// What speaks for each output: 1 in all.
PieceVotes VoteForPiece(const NnValues& input);

void WornGlyphNetsFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_WORN_GLYPH_H_
