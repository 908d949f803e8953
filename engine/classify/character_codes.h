// What each character code is, in the language that is being read.
//
// Every classifier and word pass asks the functions below, which read the current character set. An
// unknown code, and any code while no set is current, answers 0.
#ifndef DORVANE_ENGINE_CLASSIFY_CHARACTER_CODES_H_
#define DORVANE_ENGINE_CLASSIFY_CHARACTER_CODES_H_

#include <cstdint>
#include <string_view>

#include "engine/classify/character_properties.h"

namespace dorvane {

bool CharIsKnown(int code);    // the set recognises it, and the zone's filter allows it
bool CharIsRefused(int code);  // it's known, but the filter has no room for it in the text
bool CharIsUnread(int code);   // so it, or what nobody could read, is shown as no character

// Whether a letter may read so: one known character, or several that the filter allows.
bool TextIsKnown(std::string_view text);

// Otherwise a zone's letters all became capitals, or all small ones, and tell nothing about those
// of other zones.
inline bool MayHaveBothCases() {
  return TextIsKnown("oO");
}

bool CharIsBracket(int code);

// An en dash or an em dash. Vietnamese has a letter in the place of one.
bool CharIsLongDash(int code);

// A hyphen, a dash or an underscore. All are the same stroke to the eye.
bool CharIsFlatStroke(int code);

// Whether it is º or ª. Vietnamese has letters in their places, and many languages have neither.
bool CharIsOrdinal(int code);

// The ordinal that looks like this character, only smaller and raised; 0 for most. Round ones read
// as all that's round.
int OrdinalLike(int code);

// Opening quotes and the like. Brackets may open within a word, too: "word(s)".
bool CharOnlyBeginsWords(int code);

// Of codes that are enabled: known ones and those they bring along.
uint32_t CharClassGet(int code, uint32_t mask);
inline bool CharClassTest(int code, uint32_t mask) {
  return CharClassGet(code, mask) != 0;
}
bool TextHasClass(std::string_view text, uint32_t mask);  // any of its characters
bool CharRoleTest(int code, uint32_t mask);
int CharAltCode(int code);  // the same letter in the other case
// Most accented letters of Vietnamese have one code for both cases.
bool CharIsOfBothCases(int code);

// Of known codes.
uint32_t CharShapeGet(int code, uint32_t mask);
inline bool CharShapeTest(int code, uint32_t mask) {
  return CharShapeGet(code, mask) != 0;
}
uint32_t CharExtentGet(int code, uint32_t mask);  // of digits as the page has them
inline bool CharExtentTest(int code, uint32_t mask) {
  return CharExtentGet(code, mask) != 0;
}

// Old-style figures stand in the line as small letters do: 0 1 2 are as high as an x, 3 4 5 7 9
// hang below the baseline, and 6 8 rise to the capitals. figure_style.h finds out whether the page
// has them.
void SetFiguresAreOldStyle(bool are_old_style);
bool FiguresAreOldStyle();
int OldStyleExtent(int digit);  // of a digit's code

int CharStyleWord(int code);      // CharStyle
int CharStyleCareWord(int code);  // CharStyleCare
int CharLexByte(int code);        // equal for a letter's two cases
int CharWeight(int code);         // pieces that the character is printed in
int CharLookalikeKey(int code);   // the base letter of its accented forms
int CharPlainLetter(int code);    // equal for a letter's cases and accented forms
int CharSecondMapping(int code);  // its accent: the place in that group, 1 to 15
bool CharIsScriptLetter(int code);
int CharFirstSpellingChar(int code);

// The slot of the generator that offers further readings for a text; 0 for none.
int CharCodeOfText(const char* text);

// The group of a base letter; null where there is none.
const LookalikeGroup* LookalikeGroupFind(int key);

// Whether accented letters are there to be told apart: any at all, and any of the language's own.
bool CharsetNetFlag();
bool CharsetOption();

// Walks the spellings of a code whose kind has a bit of the mask.
//
//   CharSpellings spellings(code, kReadingSpelling);
//   while (spellings.Next()) use(spellings.text, spellings.weight);
class CharSpellings {
 public:
  CharSpellings(int code, uint32_t kind_mask) : code_(code), kind_mask_(kind_mask) {}

  bool Next();

  const char* text = nullptr;
  int weight = 0;  // pieces that the spelling is printed in

 private:
  int code_;
  uint32_t kind_mask_;
  int index_ = 0;
  char single_[2] = {};
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CHARACTER_CODES_H_
