/*
 * Turns a text table of characters into the character section of a code page. PropertyTable parses
 * each line into a PropertyRow, where a row may build on one that stands before it. For a code
 * page, CodePageBuilder keeps the rows that have a code there, replaces references between
 * characters by codes and gathers accented letters into groups under their base letter.
 * WriteCharacterSection then stores the result field by field. Errors in the text are thrown by
 * Refuse, and the constructor of PropertyTable adds the number of the line.
 */
#include "datakit/property_table.h"

#include <wctype.h>

#include <algorithm>
#include <charconv>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "datakit/languages.h"
#include "testkit/source_path.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

using testkit::FromUtf8;

// This and kMaxName are also the lengths given to writer.Text, so changing one changes the stored
// format.
constexpr size_t kMaxSpelling = 4;
constexpr size_t kMaxName = 15;

// --- The words of the text file ---

enum class Field { kClass, kShape, kExtent, kRole };

// A word without a value. Its bits are added to the class, shape or role of the row, but they
// replace its extent.
struct Word {
  std::string_view name;
  Field field;
  uint32_t bits;
};

// Each word for an extent names top and bottom together, because the last one in a line replaces
// both.
constexpr Word kWords[] = {
    {"capital", Field::kClass, kCapital},
    {"small", Field::kClass, kSmallLetter},
    {"digit", Field::kClass, kDigit | kNumbering | kRaisedOrLowered},
    {"mark", Field::kClass, kPunctuation},
    {"opening", Field::kClass, kOpeningMark},
    {"closing", Field::kClass, kClosingMark},
    {"inner", Field::kClass, kInnerMark},
    {"hyphen", Field::kClass, kHyphenMark},
    {"alone", Field::kClass, kStandsAlone},
    {"after-digit", Field::kClass, kAfterDigit},
    {"numbering", Field::kClass, kNumbering},
    {"sentence-end", Field::kClass, kSentenceEnd},
    {"bullet", Field::kClass, kBullet},
    {"leader", Field::kClass, kLeader},
    {"raised", Field::kClass, kRaisedOrLowered},
    {"takes-accent", Field::kClass, kTakesAccentBefore},

    {"narrow", Field::kShape, kNarrow},
    {"normal", Field::kShape, kOrdinaryWidth},
    {"wide", Field::kShape, kWide},
    {"parts", Field::kShape, kSeparateParts},
    {"x-body", Field::kShape, kBodyOfXHeight},
    {"tiny", Field::kShape, kSmallMark},
    {"turns", Field::kShape, kSameUpsideDown},
    {"leans", Field::kShape, kLeansRight},
    {"stroke", Field::kShape, kSingleStroke},

    {"capital/base", Field::kExtent, kTopAtCapitalLine | kBottomAtBaseline},
    {"capital/tail", Field::kExtent, kTopAtCapitalLine | kBottomAtDescender},
    {"capital/any", Field::kExtent, kTopAtCapitalLine | kBottomUndecided},
    {"capital/high", Field::kExtent, kTopAtCapitalLine | kBottomAboveBaseline},
    {"above/base", Field::kExtent, kTopAboveCapital | kBottomAtBaseline},
    {"any/base", Field::kExtent, kTopUndecided | kBottomAtBaseline},
    {"any/any", Field::kExtent, kTopUndecided | kBottomUndecided},
    {"any/tail", Field::kExtent, kTopUndecided | kBottomAtDescender},
    {"x/base", Field::kExtent, kTopAtXLine | kBottomAtBaseline},
    {"x/tail", Field::kExtent, kTopAtXLine | kBottomAtDescender},
    {"x/any", Field::kExtent, kTopAtXLine | kBottomUndecided},
    {"low/base", Field::kExtent, kTopNotAboveXLine | kBottomAtBaseline},
    {"low/any", Field::kExtent, kTopNotAboveXLine | kBottomUndecided},
    {"low/high", Field::kExtent, kTopNotAboveXLine | kBottomAboveBaseline},
    {"below/any", Field::kExtent, kTopBelowBaseline | kBottomUndecided},

    {"like-capital", Field::kRole, kOfferAltCode},
    {"offers-strokes", Field::kRole, kOfferCodeString},
    {"like-digit", Field::kRole, kBlocksDigitNet},
};

// A word that is followed by '=' and a spelling. The kind belongs to the spelling, the role to the
// character, which gets it only where the code page can write the spelling.
struct SpellingWord {
  std::string_view name;
  uint16_t kind;
  uint16_t role;
};

constexpr SpellingWord kSpellingWords[] = {
    {"learnt", kTemplateSpelling, kTemplateSpellings},
    {"also", kReadingSpelling, kReadingSpellings},
    {"spelled", kReadingSpelling, 0},
    {"twin", kReadingSpelling | kTemplateSpelling, kTemplateSpellings},
    {"lost-tail", kLostDescenderSpelling, kOfferLostDescender},
    {"pair", kDigraphSpelling, 0},
    {"lexicon", kLexiconFirstSpelling, kLexiconSpelling},
};

// The position counts from 1, as 0 marks a row without an accent. The pieces are the separate
// spots of ink that the accent adds: 0 for a cedilla, which hangs on its letter.
struct Accent {
  std::string_view name;
  int position;  // the engine's number for it
  int pieces;
  bool is_below = false;
};

constexpr int kDotPosition = 13;
// Some accents share a position, as ring and hook do 11; a group has one place for each position.
constexpr Accent kAccents[] = {
    {"acute", 1, 1},
    {"double-acute", 2, 2},
    {"breve", 3, 1},
    {"caron", 4, 1},
    {"cedilla", 5, 0, true},
    {"diaeresis", 6, 2},
    {"grave", 7, 1},
    {"circumflex", 8, 1},
    {"macron", 9, 1},
    {"ogonek", 10, 0, true},
    {"dot-below", 5, 1, true},
    {"ring", 11, 1},
    {"hook", 11, 1},
    {"tilde", 12, 1},
    {"dot", kDotPosition, 1},
    {"tonos", kDotPosition, 1},
    {"diaeresis-tonos", 15, 3},
};

template <typename Table>
auto FindNamed(const Table& table, std::string_view name) {
  // Returns a pointer into the table, so the table has to outlive its use. A name must match as a
  // whole.
  const auto entry = std::find_if(std::begin(table), std::end(table),
                                  [=](const auto& e) { return e.name == name; });
  return entry != std::end(table) ? &*entry : nullptr;
}

// --- Reading a row ---

[[noreturn]] void Refuse(const std::string& what) {
  throw std::runtime_error(what);
}

char32_t OneCharacter(std::string_view text) {
  // Takes the character itself or its number, as in U+00E9. Text after "U+" that isn't wholly
  // hexadecimal falls through and is then refused for having more than one character.
  if (text.starts_with("U+") && text.size() > 2) {
    uint32_t code = 0;
    const auto [end, error] = std::from_chars(text.data() + 2, text.data() + text.size(), code, 16);
    if (error == std::errc() && end == text.data() + text.size()) return code;
  }
  const std::u32string characters = FromUtf8(text);
  if (characters.size() != 1) Refuse("'" + std::string(text) + "' is not one character");
  return characters[0];
}

int Number(std::string_view text, int base, int most) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  // The whole text must be used up, so "12a" is refused, and in base 16 "0x1F" is, too, since
  // reading stops at the x. The callers cast to narrower types and rely on the upper limit.
  if (error != std::errc() || end != text.data() + text.size() || number < 0 || number > most) {
    Refuse("'" + std::string(text) + "' is not a number from 0 to " + std::to_string(most));
  }
  return number;
}

void AddSpelling(PropertyRow& row, const SpellingWord& word, std::string_view text) {
  const std::u32string characters = FromUtf8(text);
  if (characters.empty() || characters.size() > kMaxSpelling) {
    Refuse("a spelling has 1 to 4 characters");
  }
  if (word.kind == kDigraphSpelling && characters.size() != 2) Refuse("a pair is 2 characters");
  // A spelling given twice under different words stays one entry with the kinds and roles of both.
  auto spelling = std::find_if(row.spellings.begin(), row.spellings.end(),
                               [&](const auto& other) { return other.text == characters; });
  if (spelling == row.spellings.end()) {
    if (row.spellings.size() == CharInfo::kMaxSpellings) Refuse("too many spellings");
    spelling = row.spellings.insert(spelling, {characters, 0, 0});
  }
  spelling->kind |= word.kind;
  spelling->role |= word.role;
}

void SetValue(PropertyRow& row, std::string_view key, std::string_view value) {
  if (const SpellingWord* spelling = FindNamed(kSpellingWords, key)) {
    AddSpelling(row, *spelling, value);
  } else if (key == "touching") {
    AddSpelling(row, *FindNamed(kSpellingWords, "spelled"), value);
    row.pairs.push_back(row.spellings.back().text);
    if (row.pairs.back().size() != 2) Refuse("a pair is 2 characters");
    // Only a default: name= sets the name whether it stands before or after.
    if (row.name.empty()) row.name = value;
  } else if (key == "drawn") {
    row.also_drawn += OneCharacter(value);
  } else if (key == "style") {
    row.style = static_cast<uint16_t>(Number(value, 16, 0xFFFF));
  } else if (key == "pieces") {
    row.pieces = static_cast<uint8_t>(Number(value, 10, 9));
  } else if (key == "slot") {
    row.slot = static_cast<uint8_t>(Number(value, 10, 13));
  } else if (key == "code") {
    // 0 means that no code is fixed, and the builder then looks the character up in the code page.
    row.fixed_code = Number(value, 10, kCharCodes - 1);
  } else if (key == "name") {
    // The size counts bytes of UTF-8, not characters.
    if (value.size() > kMaxName) Refuse("a name has at most 15 characters");
    row.name = value;
  } else if (key == "like") {
    row.looks_like = OneCharacter(value);
  } else if (key == "dotted") {
    // Only links the letter to its form without a dot. Unlike an accent after "=", it takes over
    // no properties, and the other letter needs no earlier row.
    row.base = OneCharacter(value);
    row.position = kDotPosition;
  } else {
    Refuse("unknown word '" + std::string(key) + "='");
  }
}

void AddWord(PropertyRow& row, std::string_view text) {
  if (text == "written") {
    row.is_read = false;
    return;
  }
  if (const Word* word = FindNamed(kWords, text)) {
    if (word->field == Field::kClass) row.char_class |= word->bits;
    if (word->field == Field::kShape) row.shape |= static_cast<uint16_t>(word->bits);
    if (word->field == Field::kExtent) row.extent = static_cast<uint16_t>(word->bits);
    if (word->field == Field::kRole) row.role |= static_cast<uint16_t>(word->bits);
    return;
  }
  // Splits at the first equals sign, so "also==" gives the spelling "=".
  const size_t equals = text.find('=');
  if (equals == text.npos) Refuse("unknown word '" + std::string(text) + "'");
  SetValue(row, text.substr(0, equals), text.substr(equals + 1));
}

char32_t OtherCase(char32_t letter) {
  // A fixed locale makes the result independent of the user's settings. It is made once and kept
  // while the program runs.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  const auto character = static_cast<wint_t>(letter);
  const auto upper = towupper_l(character, unicode);
  // 'é' gives 'É' at once; 'É' is its own capital and so gets the small form. A character without
  // case comes back unchanged, which callers use as the sign that there is no other case.
  return static_cast<char32_t>(upper != character ? upper : towlower_l(character, unicode));
}

// What an accented letter takes from its base letter. An accent above may be a speck, so the base
// letter is offered, too, and where its small form has the same shape, that as well.
void AddAccent(PropertyRow& row, const PropertyRow& base, const Accent& accent) {
  // The fields assigned here lose what earlier words of the line gave them, while words after the
  // accent add to the result.
  const bool is_small = (base.char_class & kSmallLetter) != 0;
  row.base = base.character;
  row.position = accent.position;
  row.char_class = base.char_class & kLetterClass;
  // Parts, x-body and the other marks of shape are left behind, as the accent changes them.
  row.shape = base.shape & (kNarrow | kOrdinaryWidth | kWide | kLeansRight);
  row.style = base.style;
  row.role = base.role & kOfferAltCode;
  row.spellings = {{{base.character}, kReadingSpelling, 0}};
  if (!is_small && (base.role & kOfferAltCode) != 0) {
    row.spellings.push_back({{OtherCase(base.character)}, kReadingSpelling, 0});
  }
  const bool has_x_body = (base.extent & kTopMask) != kTopAtCapitalLine;
  if (accent.is_below) {
    // What hangs below may be cut off or missed, so the bottom stays open while the top is still
    // that of the base letter.
    row.extent = (base.extent & kTopMask) | kBottomUndecided;
    row.pieces = static_cast<uint8_t>(base.pieces + accent.pieces);
  } else {
    // A base letter of x/base with 1 piece gives, with an acute, any/base and 2 pieces if it is
    // small. A capital of capital/base gives above/base, as its accent surely rises over the
    // capital line.
    row.role |= kReadingSpellings;
    row.shape |= is_small && has_x_body ? kSeparateParts | kBodyOfXHeight : kSeparateParts;
    row.extent = (is_small ? kTopUndecided : kTopAboveCapital) | (base.extent & kBottomMask);
    // The accent takes the place of the dot: a dotted letter of 2 pieces with a diaeresis has 2 +
    // 2 - 1 = 3.
    const int lost_dots = base.position == kDotPosition ? 1 : 0;
    row.pieces = static_cast<uint8_t>(base.pieces + accent.pieces - lost_dots);
  }
}

// The first word is the character; the others are applied from left to right. "=" takes the next
// two words, a base letter and an accent, and fills the row from the base letter's row.
PropertyRow ReadRow(std::istringstream& line, const std::vector<PropertyRow>& rows_before) {
  PropertyRow row;
  std::string word;
  line >> word;
  row.character = OneCharacter(word);
  const auto find = [&](char32_t character) {
    return std::find_if(rows_before.begin(), rows_before.end(),
                        [=](const PropertyRow& other) { return other.character == character; });
  };
  // Later lookups go by character and would find only one of two rows.
  if (find(row.character) != rows_before.end()) Refuse("'" + word + "' has a row already");

  while (line >> word) {
    if (word != "=") {
      AddWord(row, word);
      continue;
    }
    std::string accent_name;
    // If the line ends too early, accent_name stays empty, matches no accent and the row is
    // refused.
    line >> word >> accent_name;
    const auto base = find(OneCharacter(word));
    const Accent* accent = FindNamed(kAccents, accent_name);
    if (base == rows_before.end()) Refuse("the row of '" + word + "' must come first");
    if (accent == nullptr) Refuse("unknown accent '" + accent_name + "'");
    AddAccent(row, *base, *accent);
  }
  return row;
}

// --- Working it out for a code page ---

class CodePageBuilder {
 public:
  // Keeps pointers to the rows, so they must outlive the builder.
  CodePageBuilder(const std::vector<PropertyRow>& rows, int code_page) {
    result_.code_page = code_page;
    for (const PropertyRow& row : rows) {
      const int code = row.fixed_code != 0 ? row.fixed_code : CodeInPage(row.character, code_page);
      // Characters that the code page lacks have code 0 and drop out here. Where two rows claim
      // one code, the later one holds it.
      if (code != 0) rows_[code] = &row;
    }
    // Goes through rows_ rather than rows, so that a row which lost its code to another can't be
    // found by its character.
    for (const auto& [code, row] : rows_) codes_[row->character] = code;
  }

  CodePageCharacters Build() {
    // Groups come first because Describe looks them up for each character. The result is moved out
    // at the end, so a builder builds once.
    BuildGroups();
    for (const auto& [code, row] : rows_) result_.characters.push_back(Describe(code, *row));
    return std::move(result_);
  }

 private:
  int CodeOf(char32_t character) const {
    const auto code = codes_.find(character);
    // 0 is the answer for a character outside the code page, and callers test for it.
    return code != codes_.end() ? code->second : 0;
  }

  // The letter that stands for a letter and its accented forms. A dotted letter does so itself
  // where the code page has none without a dot.
  int KeyOf(int code) const {
    const int base = CodeOf(rows_.at(code)->base);
    if (base == 0) return code;
    const PropertyRow& base_row = *rows_.at(base);
    // Suppose í has the base i, and i is marked as dotted=ı. With ı in the code page, the key of í
    // is ı; without it, i.
    return base_row.position == kDotPosition && CodeOf(base_row.base) != 0 ? CodeOf(base_row.base)
                                                                           : base;
  }

  void BuildGroups() {
    std::map<int, LookalikeGroup> groups;
    for (const auto& [code, row] : rows_) {
      // Position 0 is a letter without an accent. It may be the key of a group but takes no place
      // among its members.
      if (row->position == 0) continue;
      const int key = KeyOf(code);
      LookalikeGroup& group = groups.try_emplace(key, LookalikeGroup{}).first->second;
      group.key = static_cast<uint8_t>(key);
      // An acute has position 1 and so goes to members[0].
      group.members[row->position - 1] = static_cast<uint8_t>(code);
    }
    for (const auto& [key, group] : groups) result_.groups.push_back(group);
  }

  uint8_t GroupKey(int code) const {
    const int key = KeyOf(code);
    const auto& groups = result_.groups;
    // KeyOf gives a letter without accented forms its own code, although no group exists for it.
    // Such a letter gets 0.
    const bool has_group =
        std::any_of(groups.begin(), groups.end(),
                    [=](const LookalikeGroup& group) { return group.key == key; });
    return static_cast<uint8_t>(has_group ? key : 0);
  }

  Character Describe(int code, const PropertyRow& row) {
    Character character{.code = code,
                        .is_read = row.is_read,
                        .pairs = row.pairs,
                        .also_drawn = row.also_drawn,
                        .looks_like = row.looks_like,
                        .info = {}};
    const bool is_letter = (row.char_class & kLetterClass) != 0;
    const char32_t other_case = is_letter ? OtherCase(row.character) : row.character;
    const bool is_small = (row.char_class & kSmallLetter) != 0;
    // A value from like= wins. Otherwise a small letter marked like-capital takes its capital
    // here, so that LookAlike finds the two equal.
    if (character.looks_like == 0) {
      const bool like_capital = is_small && (row.role & kOfferAltCode) != 0;
      character.looks_like = like_capital ? other_case : row.character;
    }

    CharInfo& info = character.info;
    info.exists = true;
    info.unicode = static_cast<uint16_t>(row.character);
    info.shape = row.shape;
    info.style = row.style;
    info.extent = row.extent;
    info.role = row.role;
    info.char_class = row.char_class | kDefined;
    info.generator_slot = row.slot;
    // The engine's weight is the number of pieces of ink.
    info.weight = row.pieces;
    info.lookalike_key = GroupKey(code);
    info.group_position = static_cast<uint8_t>(row.position);
    // Without a name, the name is the character's single byte in this code page, not its UTF-8
    // form.
    const std::string name = row.name.empty() ? std::string(1, static_cast<char>(code)) : row.name;
    // copy adds no zero at the end, so the whole array is cleared first.
    std::fill(std::begin(info.name), std::end(info.name), '\0');
    name.copy(info.name, kMaxName);

    // A small letter whose capital the code page can't write is read for both.
    if (is_small && other_case != row.character && CodeOf(other_case) == 0) {
      character.also_drawn += other_case;
      // It now stands for two heights, so its top can't be told.
      info.extent = static_cast<uint16_t>((info.extent & ~kTopMask) | kTopUndecided);
    }
    // Both fields below hold one byte, and codes from kFirstMultiLetterCode on have no single
    // letter to put there.
    if (code < kFirstMultiLetterCode) {
      const int other_code = other_case != row.character ? CodeOf(other_case) : 0;
      info.alt_code = static_cast<uint8_t>(other_code);
      if (is_letter || (row.char_class & kDigit) != 0) {
        // Capitals and small letters share the small one's code: 'A', 65, gets 97. A digit, or a
        // capital whose small form the page lacks, keeps its own.
        info.lexicon_byte = static_cast<uint8_t>(is_small || other_code == 0 ? code : other_code);
      }
    }
    for (const PropertyRow::Spelling& spelling : row.spellings) AddSpelling(info, spelling);
    return character;
  }

  // Leaves out a spelling that the code page can't write.
  void AddSpelling(CharInfo& info, const PropertyRow::Spelling& spelling) {
    std::string text;
    for (const char32_t character : spelling.text) {
      const int code = CodeOf(character);
      // One character that can't be written, or that stands for several letters, drops the whole
      // spelling and its role with it.
      if (code == 0 || code >= kFirstMultiLetterCode) return;
      text += static_cast<char>(code);
    }
    auto& names = result_.spelling_names;
    const auto name = std::find(names.begin(), names.end(), text);
    // Characters share one list of names and refer to it by index. The index is taken before
    // push_back, which may move the list; for a new name it is the old size, just where the name
    // then goes.
    const auto index = static_cast<uint8_t>(name - names.begin());
    if (name == names.end()) names.push_back(text);
    // The index and the stored count of names are single bytes.
    if (names.size() > UINT8_MAX) Refuse("more than 255 different spellings");
    info.spellings[info.spelling_count++] = {index, spelling.kind};
    info.role |= spelling.role;
  }

  CodePageCharacters result_;
  std::map<int, const PropertyRow*> rows_;  // by code
  std::map<char32_t, int> codes_;
};

}  // namespace

PropertyTable::PropertyTable(std::string_view text) {
  std::istringstream lines{std::string(text)};
  std::string line;
  for (int number = 1; std::getline(lines, line); ++number) {
    // Skipped lines still count, so the number in an error is that of the line in the file.
    if (line.starts_with("//") || line.find_first_not_of(" \t\r") == line.npos) continue;
    try {
      std::istringstream words(line);
      // ReadRow sees only the rows above, as the new one is added after it returns.
      rows_.push_back(ReadRow(words, rows_));
    } catch (const std::exception& error) {
      Refuse("characters.txt:" + std::to_string(number) + ": " + error.what());
    }
  }
}

PropertyTable PropertyTable::Read() {
  const std::string path = testkit::SourcePath("datakit/characters.txt");
  std::ifstream file(path, std::ios::binary);
  if (!file) Refuse("can't read " + path);
  std::ostringstream text;
  text << file.rdbuf();
  return PropertyTable(text.str());
}

CodePageCharacters PropertyTable::ForCodePage(int code_page) const {
  // Starts a new builder each time, so one table can serve any number of code pages.
  return CodePageBuilder(rows_, code_page).Build();
}

const Character* CodePageCharacters::Find(int code) const {
  // The binary search needs characters in ascending order of code, which they have because Build
  // walks a map sorted by code.
  const auto character = std::lower_bound(characters.begin(), characters.end(), code,
                                          [](const Character& c, int k) { return c.code < k; });
  return character != characters.end() && character->code == code ? &*character : nullptr;
}

bool CodePageCharacters::LookAlike(int code, int other) const {
  const Character* first = Find(code);
  const Character* second = Find(other);
  // A code outside the page is like nothing, not even itself.
  return first != nullptr && second != nullptr && first->looks_like == second->looks_like;
}

void WriteCharacterSection(testkit::DataWriter& writer, const CodePageCharacters& characters) {
  constexpr int kVersion = 2;
  // Spelling names come before the characters, whose spellings are stored as places in this list.
  // The order of fields from here on is the format, so a loader must read them in the same order.
  writer.U8(kVersion).U8(static_cast<uint32_t>(characters.spelling_names.size()));
  for (const std::string& name : characters.spelling_names) writer.Text(name, kMaxSpelling);

  writer.U8(static_cast<uint32_t>(characters.groups.size()));
  for (const LookalikeGroup& group : characters.groups) {
    writer.U8(group.key);
    for (const uint8_t member : group.members) writer.U8(member);
  }

  // The number of characters takes two bytes, as do their codes, which may lie above 255.
  writer.U16(static_cast<uint32_t>(characters.characters.size()));
  for (const Character& character : characters.characters) {
    const CharInfo& info = character.info;
    writer.U16(static_cast<uint32_t>(character.code)).U16(info.unicode).U16(info.second_value);
    writer.U8(info.alt_code).U8(info.linked_codes[0]).U8(info.linked_codes[1]);
    writer.U8(info.lookalike_key).Text(info.name, kMaxName);
    writer.U16(info.shape).U16(info.style).U16(info.extent).U16(info.role).U32(info.char_class);
    writer.U8(info.spelling_count);
    // All indexes come first, then all kinds, not in pairs: 2 spellings take 2 bytes and then 4.
    for (const CharInfo::Spelling& spelling : info.Spellings()) writer.U8(spelling.name);
    for (const CharInfo::Spelling& spelling : info.Spellings()) writer.U16(spelling.kind);
    writer.U8(info.generator_slot).U8(info.lexicon_byte).U8(info.weight);
  }
}

}  // namespace dorvane::datakit
