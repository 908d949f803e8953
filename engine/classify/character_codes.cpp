/*
 * Answers what a character code is by looking it up in the current character set at the time of
 * the call, so selecting another set changes the answers at once. KnownInfo serves questions about
 * codes that may be read, EnabledInfo those that also concern codes brought along by others. Both
 * give null without a set, for a code out of range or for one without a record, and FieldOr0 turns
 * that into 0. The old-style flag is kept here rather than in the set and overrides the extents of
 * digits.
 */
#include "engine/classify/character_codes.h"

#include <algorithm>
#include <cstring>

#include "engine/classify/character_set.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

bool g_figures_are_old_style = false;
const ReadingState g_figures_state(g_figures_are_old_style);

const CharInfo* InfoAmong(const CharFlags& codes, const CharacterSet& set, int code) {
  // The range is tested first, since both arrays are indexed by the code.
  const bool is_there = code >= 0 && code < kCharCodes && codes[code] && set.chars[code].exists;
  return is_there ? &set.chars[code] : nullptr;
}

const CharInfo* KnownInfo(int code) {
  const CharacterSet* set = CurrentCharacterSet();
  return set != nullptr ? InfoAmong(set->Known(), *set, code) : nullptr;
}

const CharInfo* EnabledInfo(int code) {
  const CharacterSet* set = CurrentCharacterSet();
  return set != nullptr ? InfoAmong(set->enabled, *set, code) : nullptr;
}

template <typename T>
T FieldOr0(const CharInfo* info, T CharInfo::*field) {
  return info != nullptr ? info->*field : T{};
}

}  // namespace

bool CharIsKnown(int code) {
  const CharacterSet* set = CurrentCharacterSet();
  // Doesn't ask for a record, unlike KnownInfo: kRejectedCode and kUnrecognisedCode are marked as
  // known when a set is loaded, whether or not it describes them.
  return set != nullptr && code >= 0 && code < kCharCodes && set->Known()[code];
}

bool CharIsRefused(int code) {
  const CharacterSet* set = CurrentCharacterSet();
  return set != nullptr && set->has_filter && code >= 0 && code < kCharCodes && set->refused[code];
}

bool CharIsUnread(int code) {
  return code == kUnrecognisedCode || CharIsRefused(code);
}

bool TextIsKnown(std::string_view text) {
  const CharacterSet* set = CurrentCharacterSet();
  // Without a filter a text of several characters passes unchecked, as does an empty one; a single
  // character is looked up either way.
  if (text.size() != 1 && (set == nullptr || !set->has_filter)) return true;
  return std::ranges::all_of(text, [](char c) { return CharIsKnown(static_cast<uint8_t>(c)); });
}

bool CharIsOrdinal(int code) {
  // The class is needed because the same codes may be letters in some sets.
  return (code == kMasculineOrdinal || code == kFeminineOrdinal) && CharIsKnown(code) &&
         CharClassTest(code, kPunctuation);
}

int OrdinalLike(int code) {
  constexpr std::string_view kRound = "oO0";
  if (code == 'a') return kFeminineOrdinal;
  // The cast folds codes 256 to 276 onto 0 to 20, so no ligature is taken for a round character.
  // CharIsBracket relies on the same.
  return kRound.find(static_cast<char>(code)) != kRound.npos ? kMasculineOrdinal : 0;
}

bool CharIsLongDash(int code) {
  // With Vietnamese letters code 150 can be an a with circumflex and acute, which must not pass
  // for a dash.
  return (code == kEnDash || code == kEmDash) && !CharClassTest(code, kLetterClass);
}

bool CharIsFlatStroke(int code) {
  return code == '-' || code == '_' || CharIsLongDash(code);
}

bool CharIsBracket(int code) {
  constexpr std::string_view kBrackets = "()[]{}";
  return kBrackets.find(static_cast<char>(code)) != std::string_view::npos;
}

bool CharOnlyBeginsWords(int code) {
  return !CharIsBracket(code) && CharClassTest(code, kOpeningMark) &&
         !CharClassTest(code, kClosingMark | kInnerMark | kAfterDigit);
}

uint32_t CharClassGet(int code, uint32_t mask) {
  return FieldOr0(EnabledInfo(code), &CharInfo::char_class) & mask;
}
bool TextHasClass(std::string_view text, uint32_t mask) {
  return std::any_of(text.begin(), text.end(),
                     [mask](char c) { return CharClassTest(static_cast<uint8_t>(c), mask); });
}
bool CharRoleTest(int code, uint32_t mask) {
  return (FieldOr0(EnabledInfo(code), &CharInfo::role) & mask) != 0;
}
int CharAltCode(int code) {
  return FieldOr0(EnabledInfo(code), &CharInfo::alt_code);
}
bool CharIsOfBothCases(int code) {
  // The added Vietnamese letters are entered as small ones without an alt code, which is how they
  // are told here.
  return VietnameseEnabled() && CharClassTest(code, kSmallLetter) && CharAltCode(code) == 0;
}

uint32_t CharShapeGet(int code, uint32_t mask) {
  return FieldOr0(KnownInfo(code), &CharInfo::shape) & mask;
}
uint32_t CharExtentGet(int code, uint32_t mask) {
  // Replaces the set's extent for digits: a 3 gives kTopAtXLine | kBottomAtDescender, 0x44, of
  // which kTopMask leaves 0x04.
  if (FiguresAreOldStyle() && CharClassTest(code, kDigit)) {
    return static_cast<uint32_t>(OldStyleExtent(code)) & mask;
  }
  return FieldOr0(KnownInfo(code), &CharInfo::extent) & mask;
}

void SetFiguresAreOldStyle(bool are_old_style) {
  g_figures_are_old_style = are_old_style;
}
bool FiguresAreOldStyle() {
  return g_figures_are_old_style;
}
int OldStyleExtent(int digit) {
  switch (digit) {
    case '0':
    case '1':
    case '2':
      return kTopAtXLine | kBottomAtBaseline;
    case '6':
    case '8':
      return kTopAtCapitalLine | kBottomAtBaseline;
    // Stands for 3, 4, 5, 7 and 9. Other codes would land here too, so callers test for a digit
    // first.
    default:
      return kTopAtXLine | kBottomAtDescender;
  }
}

int CharStyleWord(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::style);
}
int CharStyleCareWord(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::second_value);
}
int CharLexByte(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::lexicon_byte);
}
int CharWeight(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::weight);
}
int CharLookalikeKey(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::lookalike_key);
}
int CharPlainLetter(int code) {
  const int base = CharLookalikeKey(code);
  // An accented letter goes to its base letter, and one without a key stands for itself. The
  // lexicon byte then makes the two cases equal.
  return CharLexByte(base != 0 ? base : code);
}
int CharSecondMapping(int code) {
  return FieldOr0(KnownInfo(code), &CharInfo::group_position);
}

bool CharIsScriptLetter(int code) {
  const uint32_t char_class = FieldOr0(KnownInfo(code), &CharInfo::char_class);
  if ((char_class & kScriptLetter) != 0) return true;
  const bool second_alphabet =
      CharsetCodePage() == kCyrillicCodePage || CharsetCodePage() == kGreekCodePage;
  // Where the code page is Cyrillic or Greek, the ASCII letters are the second alphabet, even if
  // the set doesn't mark them.
  return second_alphabet && code < 128 && (char_class & kLetterClass) != 0;
}

int CharFirstSpellingChar(int code) {
  const CharInfo* info = KnownInfo(code);
  if (info == nullptr) return 0;
  for (const CharInfo::Spelling& spelling : info->Spellings()) {
    if ((spelling.kind & kLexiconFirstSpelling) != 0) {
      return static_cast<uint8_t>(SpellingText(spelling.name)[0]);
    }
  }
  return 0;
}

int CharCodeOfText(const char* text) {
  if (text[0] == 0) return 0;
  if (text[1] == 0) return FieldOr0(KnownInfo(uint8_t(text[0])), &CharInfo::generator_slot);
  // Longer texts are looked up by the names of the multi-letter codes, and just those that begin
  // with f.
  if (text[0] != 'f' || CurrentCharacterSet() == nullptr) return 0;
  for (int code = kFirstMultiLetterCode; code < kCharCodes; ++code) {
    const CharInfo& info = CurrentCharacterSet()->chars[code];
    if (info.exists && info.generator_slot != 0 && std::strcmp(info.name, text) == 0) {
      return info.generator_slot;
    }
  }
  return 0;
}

const LookalikeGroup* LookalikeGroupFind(int key) {
  // The groups are shared by all sets, so the current one has to know the base letter.
  if (!CharIsKnown(key)) return nullptr;
  for (const LookalikeGroup& group : LookalikeGroups()) {
    if (group.key == key) return &group;
  }
  return nullptr;
}

bool CharsetNetFlag() {
  return CurrentCharacterSet() != nullptr && CurrentCharacterSet()->has_accents;
}
bool CharsetOption() {
  return CurrentCharacterSet() != nullptr && CurrentCharacterSet()->has_own_accents;
}

bool CharSpellings::Next() {
  const CharacterSet* set = CurrentCharacterSet();
  if (set == nullptr) return false;
  // Compares the whole mask: the strokes come only when this kind is asked for alone, and code_
  // then plays no part.
  if (kind_mask_ == kCodeStringSpelling) {
    while (set->code_string[index_] != 0) {
      single_[0] = set->code_string[index_++];
      const int code = static_cast<uint8_t>(single_[0]);
      // The string is built without regard to a filter, so a stroke that the filter forbids is
      // skipped here.
      if (!CharIsKnown(code)) continue;
      // Points into this object, so the next call overwrites it.
      text = single_;
      weight = CharWeight(code);
      return true;
    }
    return false;
  }
  const CharInfo* info = KnownInfo(code_);
  if (info == nullptr) return false;
  while (index_ < info->spelling_count) {
    const CharInfo::Spelling& spelling = info->spellings[index_++];
    if ((spelling.kind & kind_mask_) == 0 || (spelling.kind & kSpellingUnavailable) != 0) continue;
    text = SpellingText(spelling.name);
    weight = 0;
    for (const char* c = text; *c != 0; ++c) weight += CharWeight(uint8_t(*c));
    // A ligature is printed in its own number of pieces, not in the sum of its letters': with f 1
    // and i 2 the sum would be 3.
    if (code_ >= kFirstMultiLetterCode) weight = info->weight;
    return true;
  }
  return false;
}

}  // namespace dorvane
