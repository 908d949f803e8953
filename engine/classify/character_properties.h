// Character codes, and what a character set can say of each: its class, its shape, its style.
// character_codes.h tells what holds in the language that is being read.
//
// A code from 0 to 276 names a character of the engine's code page; codes from 256 on are ligatures
// and other letters that print as one ("fi"), and are spelled out when they become readings.
#ifndef DORVANE_ENGINE_CLASSIFY_CHARACTER_PROPERTIES_H_
#define DORVANE_ENGINE_CLASSIFY_CHARACTER_PROPERTIES_H_

#include <cstdint>
#include <string_view>

namespace dorvane {

inline constexpr int kCharCodes = 277;
inline constexpr int kFirstMultiLetterCode = 256;

// Codes that are no characters.
inline constexpr int kRejectedCode = 1;
inline constexpr int kUnrecognisedCode = 2;
inline constexpr int kLeftPieceCode = 4;  // of a broken character
inline constexpr int kRightPieceCode = 5;

// Marks that rules name. All code pages have them in the same places.
enum MarkCode : uint8_t {
  kLowSingleQuote = 130,
  kLowDoubleQuote = 132,
  kEllipsis = 133,
  kDagger = 134,
  kOpeningSingleQuote = 145,
  kClosingSingleQuote = 146,  // the apostrophe, too
  kOpeningDoubleQuote = 147,
  kClosingDoubleQuote = 148,
  kBulletMark = 149,
  kEnDash = 150,
  kEmDash = 151,
  kOpeningAngleQuote = 171,
  kSoftHyphen = 173,  // joins the halves of a word that a line's end cuts
  kDegreeSign = 176,
  kMiddleDot = 183,
  kClosingAngleQuote = 187,
};

// In the code pages that have them; CharClassTest(code, kAfterDigit) tells.
enum FractionCode : uint8_t { kQuarter = 188, kHalf = 189, kThreeQuarters = 190 };
enum OrdinalCode : uint8_t { kFeminineOrdinal = 170, kMasculineOrdinal = 186 };  // ª º

// Of the Cyrillic code page; elsewhere another character has the code.
inline constexpr int kNumeroSign = 185;

// A code as a text of one character, for readings: GuessSetText(guess, CodeText(kEmDash)).
class CodeText {
 public:
  constexpr explicit CodeText(int code) : character_(static_cast<char>(code)) {}
  constexpr operator std::string_view() const { return {&character_, 1}; }

 private:
  char character_;
};

enum CharClass : uint32_t {
  kOpeningMark = 0x1,  // CharOnlyBeginsWords tells whether only there
  kClosingMark = 0x2,
  kInnerMark = 0x4,  // may stand inside a word
  kHyphenMark = 0x8,
  kStandsAlone = 0x20,  // may be a word by itself
  kAfterDigit = 0x40,   // joins a digit across a wide gap
  kNumbering = 0x80,    // digits and what stands before numbers
  kSentenceEnd = 0x200,
  kBullet = 0x400,
  kCapital = 0x800,
  kSmallLetter = 0x1000,
  kLetterClass = kCapital | kSmallLetter,
  kDigit = 0x2000,
  kLetterOrDigit = kLetterClass | kDigit,
  kPunctuation = 0x4000,
  kRaisedOrLowered = 0x8000,  // may be printed so
  kLeader = 0x10000,
  kScriptLetter = 0x20000,  // of a second alphabet, not the language's own
  kDefined = 0x40000,
  kTakesAccentBefore = 0x80000,
};

enum CharShape : uint16_t {
  kSeparateParts = 0x1,
  kBodyOfXHeight = 0x2,
  kSmallMark = 0x4,
  kNarrow = 0x8,
  kOrdinaryWidth = 0x10,
  kWide = 0x20,
  kSameUpsideDown = 0x80,
  kLeansRight = 0x100,
  kSingleStroke = 0x200,  // I l 1 and the like: CharacterSet::code_string
};

enum CharExtent : uint16_t {
  kTopAtCapitalLine = 0x1,
  kTopAboveCapital = 0x2,
  kTopAtXLine = 0x4,
  kTopUndecided = 0x5,
  kTopNotAboveXLine = 0x8,
  kTopBelowBaseline = 0x10,
  kTopMask = 0x1f,
  kBottomAtBaseline = 0x20,
  kBottomAtDescender = 0x40,
  kBottomUndecided = 0x60,
  kBottomAboveBaseline = 0x80,
  kBottomMask = 0xe0,
};

// Where a character's print shows whether it is italic and has serifs.
enum CharStyle : int {
  kUprightStrokes = 0x1,  // straight ones, that lean in italics only
  kSymmetric = 0x2,       // its top stands above its bottom
  kStraightLeftEdge = 0x4,
  kStraightRightEdge = 0x8,
  kTopSerifs = 0x10,
  kBottomSerifs = 0x20,
  kOneSerif = 0x80,  // only the widest end of its strokes may be one
};

// And where that needs more care.
enum CharStyleCare : int {
  kTopSerifsMeet = 0x10,  // those of two strokes
  kBottomSerifsMeet = 0x20,
  kBottomNeverPlain = 0x40,  // wide without serifs, too
};

enum CharRole : uint16_t {
  kTemplateSpellings = 0x1,  // readings of adaptive templates bring their kTemplateSpelling
  kReadingSpellings = 0x2,   // readings of the classifier bring their kReadingSpelling
  kOfferAltCode = 0x4,
  kOfferCodeString = 0x8,
  kOfferLostDescender = 0x10,  // after an underline was removed
  kBlocksDigitNet = 0x40,
  kLexiconSpelling = 0x80,
};

// Kinds of spellings.
enum CharSpelling : uint16_t {
  kTemplateSpelling = 0x1,
  kReadingSpelling = 0x2,
  kCodeStringSpelling = 0x8,  // asks for the set's code_string instead
  kLostDescenderSpelling = 0x10,
  kDigraphSpelling = 0x20,  // two characters that together look like this one
  kLexiconFirstSpelling = 0x80,
  kSpellingUnavailable = 0x1000,
};

// A base letter and its accented forms at positions 1 to 15; 0 where there is none.
struct LookalikeGroup {
  uint8_t key;
  uint8_t members[15];

  uint8_t AtPosition(int position) const { return position == 0 ? key : members[position - 1]; }
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CHARACTER_PROPERTIES_H_
