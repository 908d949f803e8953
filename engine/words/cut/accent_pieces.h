// An accent is printed apart from its letter: the pieces of the ink tell o, ó and ö from each
// other.
#ifndef DORVANE_ENGINE_WORDS_CUT_ACCENT_PIECES_H_
#define DORVANE_ENGINE_WORDS_CUT_ACCENT_PIECES_H_

#include "engine/classify/word.h"

namespace dorvane {

// Prefers the form of the letter that has as many pieces as were printed, if it looks nearly as
// well as the first one.
void PreferFormOfItsPieces(const WordChunk& word, Letter& letter);

// The stem of an i that lost a serif, or touches something, may look like any letter; but only an i
// has a dot.
void ReadDottedStem(const WordChunk& word, Letter& letter);

// Worn acutes and graves look alike to the classifiers, but lean to different sides. For a word
// that no lexicon knows.
void TellAcutesFromGraves(WordChunk& word);

// In a language that hardly has accents, specks above letters look like some. A word that lexicons
// know only without them has none, unless it's quoted from another language.
void DropStrangeAccents(WordChunk& word);

// Whether the letter is printed in as many pieces as its accent needs.
bool HasInkOfAccent(const Letter& letter);

// Vietnamese letters have up to two accents. The second stands beside the first, where it may have
// been read as a mark of its own, or below.
void SettleSecondAccents(WordChunk& word);

// The accent of a Greek capital stands before it and looks like an apostrophe.
void SettleGreekAccents(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_ACCENT_PIECES_H_
