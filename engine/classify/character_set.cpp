/*
 * Builds, changes and selects the character sets that say which codes a language reads, and keeps
 * them in one global state. Sets are loaded from data sections, cut out of a copy of the default
 * set by an alphabet, or merged for several languages when first selected. A zone's filter is laid
 * over the selected set and dropped at the next selection. Accents, single strokes, enabled codes
 * and usable spellings follow from the known codes and are rebuilt after changes. The default
 * section has to be loaded first, because loading it clears the spelling names that the sets
 * share.
 */
#include "engine/classify/character_set.h"

#include <algorithm>
#include <cstring>

#include "engine/classify/charset_table.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/data_reader.h"
#include "engine/classify/languages.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

constexpr uint8_t kSectionVersion = 2;
constexpr int kYenCode = 165;
constexpr std::string_view kMarksOfFewLanguages = "\xA1\xBF\xAA\xBA";  // ¡¿ªº
// Spellings refer to names by a byte, so index 255 is the last.
constexpr size_t kMaxSpellingNames = 256;
// A loaded set with more single strokes is refused as bad data, while sets made from others are
// cut at kMaxCodeString instead.
constexpr int kMaxLoadedCodeString = 9;
constexpr int kFirstPrinted = 6;  // codes below are no characters

struct SpellingName {
  char text[5];
};

// Two characters that read one after the other are really a third.
struct Digraph {
  char first, second, whole;
};

// The list holds each set that the pool has handed out, and current is one of them or null. Names,
// groups and digraphs belong to no single set.
struct CharsetState {
  Pool<CharacterSet> pool{"character set", kLanguagesLifetime, 1};
  EngineVector<CharacterSet*> sets;
  CharacterSet* current = nullptr;
  int code_page = 0;
  bool substitutions = false;
  EngineVector<SpellingName> spelling_names;
  EngineVector<LookalikeGroup> groups;
  EngineVector<Digraph> digraphs;
  // Letters by frequency that arrived before their language had a set.
  struct PendingLetters {
    int language;
    char text[26];
  };
  EngineVector<PendingLetters> pending_letters;
};

constinit CharsetState g_charsets;

// --- Vietnamese ---

struct VietLetter {
  uint8_t code;
  uint16_t unicode;
  // CharsetAddVietLetters copies sizeof info.name bytes from here, so this may not become shorter
  // than that field.
  char name[16];
  uint8_t pieces;
  // CharExtent bits: 0x61 is kTopAtCapitalLine with kBottomUndecided, 0x24 is kTopAtXLine with
  // kBottomAtBaseline.
  uint16_t extent;
  // The base letter, which may itself be from this table: u_horn_grave has key 21, the code of
  // u_horn, and position 7.
  uint8_t key;
  uint8_t position;
};

constexpr VietLetter kVietLetterTable[] = {
    {6, 0x1EEB, "u_horn_grave", 2, 0x21, 21, 7},
    {19, 0x1EA3, "a_hook", 2, 0x21, 97, 11},
    {20, 0x1EE9, "u_horn_acute", 2, 0x21, 21, 1},
    {21, 0x1B0, "u_horn", 1, 0x24, 21, 0},
    {22, 0x1ED9, "o_circum_dotb", 3, 0x61, 111, 8},
    {23, 0x1EB7, "a_breve_dotb", 3, 0x61, 29, 3},
    {24, 0x1EAD, "a_circum_dotb", 3, 0x61, 29, 8},
    {25, 0x1EDB, "o_horn_acute", 2, 0x21, 135, 1},
    {26, 0x1EC7, "e_circum_dotb", 3, 0x61, 101, 8},
    {27, 0x1EE5, "u_dotb", 2, 0x64, 27, 0},
    {28, 0x1EED, "u_horn_hook", 2, 0x21, 21, 11},
    {29, 0x1EA1, "a_dotb", 2, 0x24, 29, 0},
    {30, 0x1EE3, "o_horn_dotb", 2, 0x64, 111, 0},
    {133, 0x1EE7, "u_hook", 2, 0x21, 117, 11},
    {134, 0x1EEF, "u_horn_tilde", 2, 0x21, 21, 12},
    {135, 0x1A1, "o_horn", 1, 0x24, 135, 0},
    {136, 0x1EDD, "o_horn_grave", 2, 0x21, 135, 7},
    {137, 0x1ECF, "o_hook", 2, 0x21, 111, 11},
    {139, 0x1EDF, "o_horn_hook", 2, 0x21, 135, 11},
    {141, 0x1EC1, "e_circum_grave", 3, 0x22, 234, 7},
    {142, 0x1EBF, "e_circum_acute", 3, 0x22, 234, 1},
    {143, 0x1EC3, "e_circum_hook", 3, 0x22, 234, 11},
    {127, 0x1ED1, "o_circum_acute", 3, 0x22, 244, 1},
    {129, 0x1ED3, "o_circum_grave", 3, 0x22, 244, 7},
    {131, 0x1ED5, "o_circum_hook", 3, 0x22, 244, 11},
    {150, 0x1EA5, "a_circum_acute", 3, 0x22, 226, 1},
    {152, 0x1EA7, "a_circum_grave", 3, 0x22, 226, 7},
    {155, 0x103, "a_breve", 2, 0x21, 155, 0},
    {157, 0x1EAF, "a_breve_acute", 3, 0x22, 155, 1},
    {158, 0x1EB1, "a_breve_grave", 3, 0x22, 155, 7},
    {160, 0x1EB3, "a_breve_hook", 3, 0x22, 155, 11},
    {240, 0x111, "d_cross", 1, 0x21, 100, 0},
};

void AddVietGroups(EngineVector<LookalikeGroup>& groups) {
  // Positions: 1 acute, 7 grave, 11 hook above, 12 tilde.
  const LookalikeGroup added[] = {
      {21, {20, 0, 0, 0, 0, 0, 6, 0, 0, 0, 28, 134}},
      {135, {25, 0, 0, 0, 0, 0, 136, 0, 0, 0, 139}},
      {234, {142, 0, 0, 0, 0, 0, 141, 0, 0, 0, 143}},
      {244, {127, 0, 0, 0, 0, 0, 129, 0, 0, 0, 131}},
      {226, {150, 0, 0, 0, 0, 0, 152}},
      {155, {157, 0, 0, 0, 0, 0, 158, 0, 0, 0, 160}},
  };
  // A member's index is its position less 1, so the 6 at index 6 is the grave at position 7. These
  // places must agree with the positions in kVietLetterTable.
  groups.insert(groups.end(), std::begin(added), std::end(added));
  for (LookalikeGroup& group : groups) {
    uint8_t& hook_above = group.members[11 - 1];
    // The plain vowels already have their groups from the data, which lack just this accent.
    if (group.key == 'a') hook_above = 19;
    if (group.key == 'o') hook_above = 137;
    if (group.key == 'u') hook_above = 133;
  }
}

void CharsetAddVietLetters(CharacterSet& set) {
  for (const VietLetter& letter : kVietLetterTable) {
    CharInfo& info = set.chars[letter.code];
    // A code that has a record keeps it, which also makes a second call harmless.
    if (info.exists) continue;
    info.exists = true;
    info.unicode = letter.unicode;
    std::memcpy(info.name, letter.name, sizeof info.name);
    info.weight = letter.pieces;
    info.extent = letter.extent;
    info.lookalike_key = letter.key;
    info.group_position = letter.position;
    // Says nothing of known: CharsetAlphabetApply decides that in the copy made for a language.
    // The alt code is left alone, which CharIsOfBothCases builds on.
    info.char_class = kDefined | kSmallLetter;
  }
}

// --- What follows from the known codes ---

void EnableWithLinks(CharacterSet& set, int code) {
  // Ends the recursion where links lead back, as when two codes name each other. For this the code
  // is marked before its links are followed.
  if (set.enabled[code]) return;
  set.enabled[code] = true;
  for (const uint8_t linked : set.chars[code].linked_codes) {
    if (linked != 0) EnableWithLinks(set, linked);
  }
}

void CharsetEnabledRebuild(CharacterSet& set) {
  // Starts from nothing, so codes that were brought along by one no longer known go too. It also
  // wipes what EnableLookAlikes added.
  set.enabled = {};
  const CharFlags& known = set.Known();
  for (int code = 0; code < kCharCodes; ++code) {
    if (known[code]) EnableWithLinks(set, code);
  }
}

// Notes which accents the given codes have.
template <typename IsOwn>
void CollectAccents(CharacterSet& set, const CharFlags& codes, IsOwn is_own) {
  set.positions = {};
  set.has_accents = set.has_own_accents = false;
  for (int code = 0; code < kCharCodes; ++code) {
    const CharInfo& info = set.chars[code];
    if (!codes[code] || !info.exists || info.group_position == 0) continue;
    set.positions[info.group_position] = true;
    // The i takes its position, but its dot alone doesn't make a set one with accents.
    if (code == 'i') continue;
    set.has_accents = true;
    if (is_own(code)) set.has_own_accents = true;
  }
}

auto IsOwnLetter(const CharacterSet& set) {
  // The function refers to the set and must not outlive it.
  return [&set](int code) { return (set.chars[code].char_class & kScriptLetter) == 0; };
}

bool CharsetCodeStringRebuild(CharacterSet& set, int most) {
  int count = 0;
  std::memset(set.code_string, 0, sizeof set.code_string);
  // Code 0 ends the string and can't be in it. The strokes come in order of code, as in "1Il".
  for (int code = 1; code < kFirstMultiLetterCode; ++code) {
    // Asks known rather than Known(), so the string doesn't depend on a filter; who walks it has
    // to check.
    if (!set.known[code] || (set.chars[code].shape & kSingleStroke) == 0) continue;
    // What fitted so far stays in the string, and the caller decides whether too many are an
    // error.
    if (count == most) return false;
    set.code_string[count++] = static_cast<char>(code);
  }
  return true;
}

// A spelling is of no use when the set doesn't know one of its characters.
void CharsetSpellingAvailability(CharacterSet& set) {
  const CharFlags& known = set.Known();
  // Multi-letter codes are left out, so their spellings are not marked here.
  for (int code = kFirstPrinted; code < kFirstMultiLetterCode; ++code) {
    for (CharInfo::Spelling& spelling : set.chars[code].Spellings()) {
      const std::string_view text = SpellingText(spelling.name);
      const bool available =
          std::all_of(text.begin(), text.end(), [&](char c) { return known[uint8_t(c)]; });
      // Sets the mark or clears it, so that the check can be repeated whenever the known codes
      // change.
      spelling.kind = static_cast<uint16_t>(available ? spelling.kind & ~kSpellingUnavailable
                                                      : spelling.kind | kSpellingUnavailable);
    }
  }
}

void CharsetSpellingsReset(CharacterSet& set) {
  for (int code = kFirstPrinted; code < kFirstMultiLetterCode; ++code) {
    for (CharInfo::Spelling& spelling : set.chars[code].Spellings()) {
      // Used before a merge: another language may know the characters that the first one lacked.
      spelling.kind = static_cast<uint16_t>(spelling.kind & ~kSpellingUnavailable);
    }
  }
}

void DigraphTableBuild(const CharacterSet& set) {
  g_charsets.digraphs.clear();
  for (int code = kFirstPrinted; code < kFirstMultiLetterCode; ++code) {
    for (const CharInfo::Spelling& spelling : set.chars[code].Spellings()) {
      if ((spelling.kind & kDigraphSpelling) == 0) continue;
      const char* text = SpellingText(spelling.name);
      // For a spelling "rn" of m the entry would be r, n, m: the parts first, then the code that
      // owns the spelling.
      g_charsets.digraphs.push_back({text[0], text[1], static_cast<char>(code)});
    }
  }
}

// --- The sets ---

CharacterSet* FindSet(int language) {
  for (CharacterSet* set : g_charsets.sets) {
    if (set->language == language) return set;
  }
  return nullptr;
}

CharacterSet* NewSet(int language, const CharacterSet* base = nullptr) {
  // Makes room first, so that no set leaves the pool without a place in the list it is freed from.
  g_charsets.sets.reserve(g_charsets.sets.size() + 1);
  CharacterSet* set = base != nullptr ? g_charsets.pool.New(*base) : g_charsets.pool.New();
  // A copy brings the language of its base, which has to be replaced before FindSet can tell the
  // two apart.
  set->language = language;
  g_charsets.sets.push_back(set);
  for (auto& pending : g_charsets.pending_letters) {
    if (pending.language != language) continue;
    // The entry stays in the list, so a later set of the same language gets its letters as well.
    std::memcpy(set->letters_by_frequency, pending.text, sizeof pending.text);
  }
  return set;
}

void FreeSet(CharacterSet* set) {
  // Otherwise current would point to freed memory.
  if (g_charsets.current == set) g_charsets.current = nullptr;
  std::erase(g_charsets.sets, set);
  g_charsets.pool.Free(set);
}

// --- Section 's' ---

// Maps the section's spelling names to the table that all sets share.
bool ReadSpellingNames(DataReader& reader, bool is_default, EngineVector<uint8_t>& indices) {
  const int count = reader.U8();
  auto& names = g_charsets.spelling_names;
  for (int i = 0; i < count && !reader.Failed(); ++i) {
    SpellingName name;
    reader.Text(name.text);
    // The default section appends its names without a search. For others an equal name is reused:
    // with "fi" and "ll" in the table, a section's "ll" and "rn" become 1 and 2.
    size_t index = names.size();
    if (!is_default) {
      const auto same = [&](const SpellingName& other) {
        return std::strcmp(other.text, name.text) == 0;
      };
      index = static_cast<size_t>(std::find_if(names.begin(), names.end(), same) - names.begin());
    }
    if (index == names.size()) {
      // A further index wouldn't fit into the byte, so the section is refused.
      if (names.size() == kMaxSpellingNames) return false;
      names.push_back(name);
    }
    indices.push_back(static_cast<uint8_t>(index));
  }
  return !reader.Failed();
}

void ReadGroups(DataReader& reader, int code_page, EngineVector<LookalikeGroup>& groups) {
  groups.resize(reader.U8());
  for (LookalikeGroup& group : groups) {
    group.key = reader.U8();
    reader.Bytes(group.members);
  }
  // Must precede the records, whose group positions are looked up in these groups.
  if (code_page == kWesternCodePage && VietnameseEnabled()) AddVietGroups(groups);
}

// The last place at which the code stands in the group of its key.
uint8_t GroupPosition(int code, uint8_t key, const EngineVector<LookalikeGroup>& groups) {
  uint8_t position = 0;
  for (const LookalikeGroup& group : groups) {
    if (group.key != key) continue;
    for (uint8_t i = 0; i < 15; ++i) {
      if (group.members[i] == code) position = i + 1;
    }
    // Just the first group of a key counts. The base letter is no member of its own group and gets
    // 0.
    break;
  }
  return position;
}

bool ReadRecord(DataReader& reader, const EngineVector<uint8_t>& names,
                const EngineVector<LookalikeGroup>& groups, CharacterSet& set) {
  // The fields are read in the order in which the section stores them, so no read may be moved
  // without a change of the data.
  const int code = reader.U16();
  if (code >= kCharCodes) return false;
  CharInfo& info = set.chars[code];
  info.exists = true;
  info.unicode = reader.U16();
  info.second_value = reader.U16();
  info.alt_code = reader.U8();
  reader.Bytes(info.linked_codes);
  info.lookalike_key = reader.U8();
  reader.Text(info.name);
  info.shape = reader.U16();
  info.style = reader.U16();
  info.extent = reader.U16();
  info.role = reader.U16();
  info.char_class = reader.U32();
  const int spellings = reader.U8();
  if (spellings > CharInfo::kMaxSpellings) return false;
  // Must be set before the loops below, as Spellings() covers this many entries.
  info.spelling_count = static_cast<uint8_t>(spellings);
  for (CharInfo::Spelling& spelling : info.Spellings()) {
    const uint8_t name = reader.U8();
    if (name >= names.size()) return false;
    spelling.name = names[name];
  }
  // The kinds follow after all the names, so they need a loop of their own.
  for (CharInfo::Spelling& spelling : info.Spellings()) spelling.kind = reader.U16();
  info.generator_slot = reader.U8();
  info.lexicon_byte = reader.U8();
  info.weight = reader.U8();
  // Not stored in the record, but found from the groups.
  info.group_position =
      info.lookalike_key != 0 ? GroupPosition(code, info.lookalike_key, groups) : 0;
  return !reader.Failed();
}

bool ReadSet(DataReader& reader, int code_page, CharacterSet& set) {
  const bool is_default = set.language == kDefaultLanguage;
  EngineVector<uint8_t> names;
  EngineVector<LookalikeGroup> groups;
  if (reader.U8() != kSectionVersion || !ReadSpellingNames(reader, is_default, names)) return false;
  ReadGroups(reader, code_page, groups);
  const int records = reader.U16();
  for (int i = 0; i < records; ++i) {
    if (!ReadRecord(reader, names, groups, set)) return false;
  }
  if (reader.Failed()) return false;

  for (int code = 0; code < kCharCodes; ++code) {
    set.known[code] = (set.chars[code].char_class & kDefined) != 0;
  }
  const CharInfo& yen = set.chars[kYenCode];  // in some code pages a letter
  // It is the currency sign only if its Unicode value is 165 as well, and then a setting decides
  // whether it is read.
  if (yen.exists && yen.unicode == kYenCode) {
    set.known[kYenCode] = SettingGet(Setting::kYenSign) != 0;
  }
  CollectAccents(set, set.known, IsOwnLetter(set));
  if (!CharsetCodeStringRebuild(set, kMaxLoadedCodeString)) return false;
  // Comes before the enabled codes are rebuilt, so that these two are enabled as well.
  set.known[kRejectedCode] = set.known[kUnrecognisedCode] = true;
  CharsetEnabledRebuild(set);
  if (is_default) {
    // The groups of other languages serve to find their own positions and are then dropped;
    // LookalikeGroups() gives those of the default set.
    g_charsets.groups = std::move(groups);
    DigraphTableBuild(set);
  } else {
    CharsetSpellingAvailability(set);
  }
  return true;
}

// --- Sets made from others ---

// Cuts a set down to an alphabet; `script` are letters that occur in it without being its own.
void CharsetAlphabetApply(CharacterSet& set, std::string_view alphabet, std::string_view script) {
  CharFlags own = {};
  CharFlags listed = {};
  for (const char c : alphabet) own[uint8_t(c)] = listed[uint8_t(c)] = true;
  for (const char c : script) listed[uint8_t(c)] = true;
  // A letter in both lists counts as one of the script, since this loop comes last.
  for (const char c : script) own[uint8_t(c)] = false;

  for (int code = 0; code < kCharCodes; ++code) {
    CharInfo& info = set.chars[code];
    // Codes without a record keep what the copy brought.
    if (!info.exists) continue;
    const bool is_letter = code >= kFirstPrinted && code < kFirstMultiLetterCode &&
                           (info.char_class & kLetterClass) != 0;
    // Digits, common marks and multi-letter codes stay known without being listed. Letters have to
    // be in one of the lists, and so do the four marks, the latter in the Western code page only.
    const bool needs_listing =
        is_letter || (g_charsets.code_page == kWesternCodePage &&
                      kMarksOfFewLanguages.find(static_cast<char>(code)) != std::string_view::npos);
    // A yen sign that the setting turned off must not come back by not needing a listing.
    const bool is_off = code == kYenCode && !set.known[code];
    set.known[code] = !is_off && (!needs_listing || listed[code]);
    info.char_class &= ~uint32_t{kScriptLetter};
    if (listed[code] && !own[code]) info.char_class |= kScriptLetter;
  }
  CollectAccents(set, set.known, [&own](int code) { return own[code]; });
  CharsetCodeStringRebuild(set, CharacterSet::kMaxCodeString);
  CharsetEnabledRebuild(set);
  CharsetSpellingAvailability(set);
}

void MergeInfo(CharInfo& info, const CharInfo& other) {
  info.role |= other.role;
  info.char_class |= other.char_class;
  for (const CharInfo::Spelling& spelling : other.Spellings()) {
    // Taken anew for each spelling, because the list grows in this loop and the next one must be
    // compared with what was just added.
    const auto spellings = info.Spellings();
    if (info.spelling_count == CharInfo::kMaxSpellings ||
        std::find(spellings.begin(), spellings.end(), spelling) != spellings.end()) {
      continue;
    }
    info.spellings[info.spelling_count++] = spelling;
  }
}

void CharsetMerge(CharacterSet& set, const CharacterSet& other) {
  set.has_accents |= other.has_accents;
  set.has_own_accents |= other.has_own_accents;
  for (size_t i = 0; i < set.positions.size(); ++i) set.positions[i] |= other.positions[i];

  for (int code = kFirstPrinted; code < kCharCodes; ++code) {
    const CharInfo& theirs = other.chars[code];
    CharInfo& ours = set.chars[code];
    if (!theirs.exists) continue;
    const auto is_own = [code](const CharacterSet& s) {
      return s.known[code] && (s.chars[code].char_class & kScriptLetter) == 0;
    };
    // Asked before MergeInfo, which joins the class bits: a letter that is own in one language and
    // of the script in the other would otherwise end up as a script letter.
    const bool own = is_own(set) || is_own(other);
    if (ours.exists) {
      MergeInfo(ours, theirs);
    } else {
      ours = theirs;
    }
    if (own) ours.char_class &= ~uint32_t{kScriptLetter};
    set.known[code] |= other.known[code];
  }
  CharsetCodeStringRebuild(set, CharacterSet::kMaxCodeString);
  CharsetEnabledRebuild(set);
}

// Adds to a filter what its characters may be spelled as, and what may be spelled with them.
void CharsetFilterSpellings(CharacterSet& set) {
  // Collected apart and added at the end, so that one addition doesn't lead to the next within the
  // pass.
  CharFlags added = {};
  for (int code = kFirstPrinted; code < kCharCodes; ++code) {
    bool allowed = set.filtered[code];
    for (const CharInfo::Spelling& spelling : set.chars[code].Spellings()) {
      const std::string_view text = SpellingText(spelling.name);
      for (size_t i = 0; i < text.size(); ++i) {
        const bool char_allowed = set.filtered[uint8_t(text[i])];
        if (allowed) {
          if (!char_allowed) added[uint8_t(text[i])] = true;
        } else if (char_allowed) {
          // Given "fi" and a filter with i alone, f is passed over first, then i admits the
          // ligature and the loop below adds the f. With f alone, the i is added by the branch
          // above on the next round.
          allowed = added[code] = true;
          for (size_t k = 0; k < i; ++k) added[uint8_t(text[k])] = true;
        }
      }
    }
  }
  for (int code = 0; code < kCharCodes; ++code) set.filtered[code] |= added[code];
}

// What a filter refuses still offers what it allows and looks the same: one stroke another, and a
// small letter its capital.
void EnableLookAlikes(CharacterSet& set) {
  const std::string_view strokes = set.code_string;
  const auto is_allowed = [&set](char c) { return set.filtered[uint8_t(c)]; };
  const bool has_stroke = std::ranges::any_of(strokes, is_allowed);
  for (int code = kFirstPrinted; code < kFirstMultiLetterCode; ++code) {
    const CharInfo& info = set.chars[code];
    const bool has_other_case = (info.role & kOfferAltCode) != 0 && set.filtered[info.alt_code];
    const bool is_stroke = strokes.find(static_cast<char>(code)) != strokes.npos;
    set.enabled[code] |= set.known[code] && (has_other_case || (has_stroke && is_stroke));
  }
}

// Where only figures are allowed, the comma of "1,250" would be taken for a part of one. So common
// marks are read as what they are, unless the filter allows one that looks the same. Rare signs are
// not: worn figures look like them.
void ReadRefusedMarks(CharacterSet& set) {
  constexpr std::string_view kAlike[] = {".",          ",", ":", ";", "'`\x91\x92", "\"\x93\x94",
                                         "-\x96\x97_", "/", "%", "$", "(",          ")"};
  set.refused = {};
  for (const std::string_view marks : kAlike) {
    // With the filter "0123456789," the comma is read as itself and the full stop is refused. One
    // allowed dash spares its whole group.
    if (std::ranges::any_of(marks, [&set](char c) { return set.filtered[uint8_t(c)]; })) continue;
    for (const char c : marks) {
      // In some code pages a letter has one of these codes, and that is left to the filter.
      const bool is_mark = (set.chars[uint8_t(c)].char_class & kLetterOrDigit) == 0;
      // Both flags are needed: through filtered the mark is recognised, through refused
      // CharIsUnread keeps it out of the text.
      set.filtered[uint8_t(c)] = set.refused[uint8_t(c)] = is_mark && set.known[uint8_t(c)];
    }
  }
}

void CharsetFilterApply(CharacterSet& set, std::string_view filter) {
  set.has_filter = true;
  set.filtered = {};
  for (int code = 1; code <= kLeftPieceCode; ++code) set.filtered[code] = true;
  // A character that the language doesn't know isn't added by naming it in the filter.
  for (const char c : filter) set.filtered[uint8_t(c)] = set.known[uint8_t(c)];
  CollectAccents(set, set.filtered, IsOwnLetter(set));
  // Before ReadRefusedMarks, so that a mark let in as part of a spelling isn't refused.
  if (g_charsets.substitutions) CharsetFilterSpellings(set);
  ReadRefusedMarks(set);
  CharsetEnabledRebuild(set);
  // Must follow the rebuild, which would clear what is enabled here.
  EnableLookAlikes(set);
  CharsetSpellingAvailability(set);
}

void CharsetFilterDrop(CharacterSet& set) {
  if (!set.has_filter) return;
  // The flags of the old filter stay behind and no longer count. The known codes were not touched
  // by it, so the rest can be rebuilt from them.
  set.has_filter = false;
  CollectAccents(set, set.known, IsOwnLetter(set));
  CharsetEnabledRebuild(set);
  CharsetSpellingAvailability(set);
}

CharacterSet* MergedSet(int language_set) {
  const std::span<const int> languages = LanguageSetLanguages(language_set);
  if (languages.size() < 2) return nullptr;
  const auto set_or_default = [](int language) {
    CharacterSet* set = FindSet(language);
    return set != nullptr ? set : FindSet(kDefaultLanguage);
  };
  const CharacterSet* first = set_or_default(languages[0]);
  if (first == nullptr) return nullptr;
  // Entered under the id of the language set, so FindSet finds it the next time and the merge is
  // done once.
  CharacterSet* merged = NewSet(language_set, first);
  // The copied set may still carry the filter of the zone it was last selected for.
  CharsetFilterDrop(*merged);
  CharsetSpellingsReset(*merged);
  for (const int language : languages.subspan(1)) CharsetMerge(*merged, *set_or_default(language));
  return merged;
}

}  // namespace

int CharsetSectionLoad(int language, int code_page, EngineStream& stream) {
  // Lower numbers stand for the default set.
  language = std::max(language, kDefaultLanguage);
  // Asked before NewSet, after which the language would be found in any case.
  const bool is_known = FindSet(language) != nullptr;
  if (language == kDefaultLanguage && !is_known) {
    g_charsets.code_page = code_page;
    g_charsets.spelling_names.clear();
  }
  DataReader reader(stream);
  CharacterSet* set = NewSet(language);
  CharacterSet* before = g_charsets.current;
  // A section for a language that has its set already is read and checked as well, and then thrown
  // away. That is no error: 0 is returned if it was sound.
  const bool is_sound = ReadSet(reader, code_page, *set);
  if (is_known || !is_sound) {
    FreeSet(set);
    g_charsets.current = before;
  } else {
    g_charsets.current = set;
  }
  return is_sound ? 0 : Result(EngineError::kBadDataFile);
}

int CharsetOptionStringLoad(int language, EngineStream& stream) {
  DataReader reader(stream);
  CharsetState::PendingLetters letters{language, {}};
  reader.Text(letters.text);
  if (reader.Failed()) return Result(EngineError::kBadDataFile);
  // The letters and the set may arrive in either order; those that come first wait for NewSet.
  if (CharacterSet* set = FindSet(language)) {
    std::memcpy(set->letters_by_frequency, letters.text, sizeof letters.text);
  } else {
    g_charsets.pending_letters.push_back(letters);
  }
  return 0;
}

void BuildCharacterSets(bool select) {
  CharacterSet* base = FindSet(kDefaultLanguage);
  if (base == nullptr) return;
  for (const int language : RegisteredLanguages()) {
    const CharsetTableRow* row = CharsetTableFind(language);
    // Languages that have a set are passed over, so a repeated call adds just the missing ones.
    if (row == nullptr || row->alphabet.empty() || FindSet(language) != nullptr) continue;
    // Goes into the default set, and before the copy is made, since the alphabet can only pick
    // from codes that have a record.
    if (VietnameseEnabled() && language == kVietnameseId) CharsetAddVietLetters(*base);
    CharacterSet* set = NewSet(language, base);
    CharsetFilterDrop(*set);
    CharsetAlphabetApply(*set, {row->alphabet.data(), row->alphabet.size()},
                         {row->script_letters.data(), row->script_letters.size()});
    // With several languages the last one built ends up as the current set.
    if (select) g_charsets.current = set;
  }
}

void CharacterSetSelect(int language, std::string_view filter) {
  CharacterSet* set = FindSet(language);
  // An id in this range names several languages, whose set is made on first use.
  if (set == nullptr && language >= kFirstLanguageSet) set = MergedSet(language);
  if (set == nullptr) set = FindSet(kDefaultLanguage);
  g_charsets.current = set;
  if (set == nullptr) return;
  // The filter is kept in the set itself, so without this the last zone's filter would hold for
  // this one.
  CharsetFilterDrop(*set);
  if (!filter.empty()) CharsetFilterApply(*set, filter);
}

bool CharacterSetSelectById(int language) {
  CharacterSet* set = FindSet(language);
  // Unlike CharacterSetSelect this leaves the filter as it is, builds nothing, and keeps the
  // current set if the language has none.
  if (set != nullptr) g_charsets.current = set;
  return set != nullptr;
}

bool HasDefaultCharacterSet() {
  return FindSet(kDefaultLanguage) != nullptr;
}

void CharacterSetsFree() {
  while (!g_charsets.sets.empty()) FreeSet(g_charsets.sets.back());
  // The sets are gone by now; FreeSet has taken each from the list and cleared current.
  VectorFree(g_charsets.sets);
  VectorFree(g_charsets.spelling_names);
  VectorFree(g_charsets.groups);
  VectorFree(g_charsets.digraphs);
  VectorFree(g_charsets.pending_letters);
  g_charsets.code_page = 0;
}

void SetEnableSubstitutions(bool enable) {
  // Looked at when a filter is applied, so a filter in force doesn't change until the next
  // selection.
  g_charsets.substitutions = enable;
}
const CharacterSet* CurrentCharacterSet() {
  return g_charsets.current;
}

bool LanguageIsEnglish() {
  const CharacterSet* characters = CurrentCharacterSet();
  return characters != nullptr &&
         (characters->language == kEnglishId || characters->language == kPlainEnglishId);
}
bool HasCharacterFilter() {
  const CharacterSet* characters = CurrentCharacterSet();
  return characters != nullptr && characters->has_filter;
}
int CharsetCodePage() {
  return g_charsets.code_page;
}
char LetterLikeBoth(char first, char second) {
  const auto is_of_both = [first, second](const Digraph& digraph) {
    // The order counts, and a pair without an entry gives '\0'.
    return digraph.first == first && digraph.second == second;
  };
  const auto found = std::ranges::find_if(g_charsets.digraphs, is_of_both);
  return found != g_charsets.digraphs.end() ? found->whole : '\0';
}
std::span<const LookalikeGroup> LookalikeGroups() {
  return g_charsets.groups;
}
const char* SpellingText(uint8_t name) {
  // Points into the shared table, which may move when another section adds names, so the text
  // should not be kept across a load.
  return g_charsets.spelling_names[name].text;
}

}  // namespace dorvane
