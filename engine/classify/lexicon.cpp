/*
 * Loads a word list compiled into an automaton, looks words up in it, and adds or hides words at
 * run time. Loading takes the header and tables first and then the automaton from the same stream.
 * A lookup maps each character to codes and descends one arc per code; a failed step yields
 * kNowhere, which later steps can take as an address because reads outside the automaton give 0.
 * Additions go behind loaded_size and are reached through a new root of class 0, so LexiconCommit
 * undoes them by cutting the automaton there and putting the old root back.
 */
#include "engine/classify/lexicon.h"

#include <algorithm>
#include <bit>

#include "engine/classify/data_reader.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr uint32_t kPageSize = 0x10000;  // page links name a page and a place in it
constexpr uint32_t kNowhere = 1u << 30;  // far outside of any automaton
constexpr int kLongestList = 0x10000;    // items to pass in search of an arc
constexpr int kEndOfWord = 0;            // the code that leads to a word's classes
constexpr int kMaxWordCodes = 158;

// The flags take the two low bits of a label. CodeOf clears them, so the codes of arcs go in steps
// of four.
enum LabelFlag : uint8_t { kWordEnds = 1, kMoreArcs = 2 };

// --- Loading ---

// Header and tables of a record. Offsets count from the header's first byte, but tables can't lie
// in the header.
struct RecordTables {
  static constexpr size_t kShortHeader = 72;
  static constexpr size_t kLongHeader = 92;

  // An offset of 0, as of a table that isn't there, fails too, since it lies in the header.
  bool Holds(size_t offset, size_t length) const {
    return offset >= header_length && offset + length <= bytes.size();
  }
  // These readers check nothing: call Holds first, or stay within the header that was read.
  // Numbers have their high byte first.
  uint8_t U8(size_t offset) const { return bytes[offset]; }
  uint16_t U16(size_t offset) const {
    return static_cast<uint16_t>(bytes[offset] << 8 | bytes[offset + 1]);
  }
  uint32_t U24(size_t offset) const {
    return static_cast<uint32_t>(bytes[offset] << 16 | U16(offset + 1));
  }
  uint32_t U32(size_t offset) const {
    return static_cast<uint32_t>(U16(offset)) << 16 | U16(offset + 2);
  }

  EngineVector<uint8_t> bytes;
  size_t header_length = 0;
};

// Reads the short header, which tells the true header length and where the tables end, and then
// the rest up to there. The end has 16 bits, so this takes less than 64 KiB. The stream is left at
// the automaton, where ReadAutomaton goes on.
bool ReadTables(DataReader& reader, RecordTables& tables) {
  EngineVector<uint8_t>& bytes = tables.bytes;
  bytes.resize(RecordTables::kShortHeader);
  reader.Bytes(bytes);
  tables.header_length = tables.U8(0x20);
  const size_t end = tables.U16(0x12);
  const bool is_known = tables.header_length == RecordTables::kShortHeader ||
                        tables.header_length == RecordTables::kLongHeader;
  if (!is_known || end < tables.header_length) return false;
  bytes.resize(end);
  reader.Bytes(std::span(bytes).subspan(RecordTables::kShortHeader));
  return !reader.Failed();
}

// A table of links; an entry outside of the record leads nowhere.
class LinkTable {
 public:
  // Entries have two bytes if the header says 2, and otherwise three. The table keeps a reference,
  // so the tables must outlive it.
  LinkTable(const RecordTables& tables, size_t header_field)
      : tables_(tables), start_(tables.U16(header_field)), is_short_(tables.U8(0x05) == 2) {}

  uint32_t operator[](size_t index) const {
    const size_t size = is_short_ ? 2 : 3;
    const size_t entry = start_ + index * size;
    if (!tables_.Holds(entry, size)) return kNowhere;
    return is_short_ ? tables_.U16(entry) : tables_.U24(entry);
  }

 private:
  const RecordTables& tables_;
  size_t start_;
  bool is_short_;
};

void ReadLinks(const RecordTables& tables, Lexicon& lexicon) {
  const size_t base = tables.U8(0x06);
  lexicon.first_table_link = tables.U8(0x07);
  lexicon.first_page_link = tables.U8(0x08);
  lexicon.first_label = tables.U8(0x09);
  lexicon.links_have_counts = (tables.U8(0x22) & 1) != 0;

  const LinkTable near_links(tables, 0x0C);
  lexicon.near_links.fill(kNowhere);
  // Entry 0 belongs to the link byte `base`: with a base of 1, byte 5 takes entry 4. Byte 0 is
  // left out because it means that there is no list.
  for (size_t link = std::max<size_t>(base, 1); link < lexicon.first_table_link; ++link) {
    lexicon.near_links[link] = near_links[link - base];
  }
  const LinkTable far_links(tables, 0x0E);
  const int far_pages = std::max(0, lexicon.first_page_link - lexicon.first_table_link);
  // Each link byte of this form has 256 entries, one for each value of the byte behind it. Filling
  // them all, even with kNowhere, lets Follow index without a check.
  for (size_t i = 0; i < static_cast<size_t>(far_pages) * 256; ++i) {
    lexicon.far_links.push_back(far_links[i]);
  }
}

// Only the first of a lexicon's maps is ever asked. Without one no character is in the alphabet.
bool ReadCharacterMap(const RecordTables& tables, Lexicon& lexicon) {
  constexpr size_t kEntryFields = 10;
  const size_t directory = tables.U16(0x14);
  if (directory == 0) return false;
  const bool has_maps = tables.header_length == RecordTables::kLongHeader;
  const int maps = has_maps ? tables.U8(0x52) : 0;
  const bool wide_entries = (tables.U8(0x22) & 2) != 0;
  for (size_t i = 0; i < static_cast<size_t>(maps); ++i) {
    if (!tables.Holds(directory, 1)) return false;
    // The directory's first byte is the step from one entry to the next.
    const size_t entry = directory + i * tables.U8(directory);
    if (!tables.Holds(entry, kEntryFields)) return false;
    const int slot = tables.U8(entry + 3);
    if (slot >= maps) return false;
    if (slot != 0) continue;

    const size_t first = tables.U8(entry + 5);
    const size_t count = tables.U16(entry + 6);
    // A last character of 0 means that the count decides: 96 characters from 32 on end at 127.
    const size_t last = tables.U8(entry + 1) != 0 ? tables.U8(entry + 1) : first + count - 1;
    const size_t table = tables.U16(entry + 8);
    lexicon.map = {};
    for (size_t c = first; c < lexicon.map.size() && c <= last; ++c) {
      const size_t place = table + (c - first) * (wide_entries ? 2 : 1);
      if (!tables.Holds(place, wide_entries ? 2 : 1)) break;
      const uint8_t code = tables.U8(place);
      if (code == Lexicon::CharCode::kNone) continue;
      if (wide_entries) {
        lexicon.map[c] = {code, tables.U8(place + 1)};
      } else {
        // One byte holds both: 0x4E is code 0x4C behind two shifts.
        lexicon.map[c] = {static_cast<uint8_t>(code & ~3), static_cast<uint8_t>(code & 3)};
      }
    }
  }
  lexicon.shift_code = tables.U8(0x17);
  lexicon.index_code = tables.U8(0x23);
  return true;
}

// The directory lists 16-bit offsets of records, and their order gives the classes their numbers.
// Unlike a bad link, a record out of bounds refuses the whole lexicon.
bool ReadClasses(const RecordTables& tables, Lexicon& lexicon) {
  constexpr size_t kRecordSize = 32;
  constexpr uint8_t kEditable = 2;
  const size_t directory = tables.U16(0x2A);
  const size_t count = tables.U8(0x2F);
  if (!tables.Holds(directory, 2 * count)) return false;
  for (size_t i = 0; i < count; ++i) {
    const size_t record = tables.U16(directory + 2 * i);
    if (!tables.Holds(record, kRecordSize)) return false;
    lexicon.classes.push_back(
        {{tables.U24(record + 9)}, (tables.U8(record + 19) & kEditable) != 0});
  }
  return true;
}

bool ReadAutomaton(const RecordTables& tables, DataReader& reader, Lexicon& lexicon) {
  const int pages = lexicon.first_label - lexicon.first_page_link;
  const uint32_t size = tables.U32(0x44);
  // Each page link byte reaches 64 KiB, so four of them address 0x40000 bytes at most. The same
  // limit later bounds what words may be added, which keeps the links that SetLink writes below
  // first_label.
  if (pages < 0 || size > static_cast<uint32_t>(pages) * kPageSize) return false;
  lexicon.size_limit = static_cast<uint32_t>(pages) * kPageSize;
  lexicon.loaded_size = size;
  // A page at a time, so that a short file can't claim much memory.
  EngineVector<uint8_t>& automaton = lexicon.automaton;
  while (automaton.size() < size && !reader.Failed()) {
    const size_t start = automaton.size();
    automaton.resize(std::min<size_t>(size, start + kPageSize));
    reader.Bytes(std::span(automaton).subspan(start));
  }
  return !reader.Failed();
}

// --- Reading arcs ---

uint8_t ByteAt(const Lexicon& lexicon, uint32_t address) {
  return address < lexicon.automaton.size() ? lexicon.automaton[address] : 0;
}

// With first_label 16, label 27 is 11 above it: code 8 with both flags set. The label must not lie
// below first_label.
int CodeOf(const Lexicon& lexicon, uint8_t label) {
  return (label - lexicon.first_label) & ~3;
}

// Where a link leads. A label in its place is the first arc of the list itself.
uint32_t Follow(const Lexicon& lexicon, uint32_t address) {
  const uint8_t link = ByteAt(lexicon, address);
  if (link >= lexicon.first_label) return address;
  // Also the way out for addresses outside the automaton, where the byte reads as 0.
  if (link == 0) return kNowhere;
  if (link >= lexicon.first_page_link) {
    return static_cast<uint32_t>((link - lexicon.first_page_link) << 16 |
                                 ByteAt(lexicon, address + 1) << 8 | ByteAt(lexicon, address + 2));
  }
  if (link >= lexicon.first_table_link) {
    // The second link byte of this form with 5 behind it takes entry 1 * 256 + 5 = 261.
    return lexicon.far_links[static_cast<size_t>((link - lexicon.first_table_link) << 8 |
                                                 ByteAt(lexicon, address + 1))];
  }
  return lexicon.near_links[link];
}

uint32_t LinkLength(const Lexicon& lexicon, uint32_t address) {
  const uint8_t link = ByteAt(lexicon, address);
  if (link == 0 || link < std::min(lexicon.first_table_link, lexicon.first_page_link)) return 1;
  if (link < lexicon.first_page_link) return 2;
  if (!lexicon.links_have_counts) return 3;
  // How many words lie behind the link, in one, two or three bytes with zeros in front.
  if (ByteAt(lexicon, address + 3) != 0) return 4;
  // A count of 5 is stored as 05, 300 as 00 01 2C and 70000 as 00 00 01 11 70, which with the
  // three bytes of the link makes 4, 6 or 8.
  return ByteAt(lexicon, address + 4) != 0 ? 6 : 8;
}

// The next arc of the list. The list below an arc may stand right behind it and is passed over: of
// the items still to be passed each link is the last part of one, and each arc that has others
// behind it adds one.
uint32_t NextArc(const Lexicon& lexicon, uint32_t address, int& patience) {
  ++address;
  // Say the list B, C stands right behind arc A. B has others behind it, so open rises to 2; B's
  // link takes it to 1, C leaves it there, and C's link ends the loop in front of what follows A.
  for (int open = 1; open > 0 && patience > 0; --patience) {
    const uint8_t byte = ByteAt(lexicon, address);
    if (byte >= lexicon.first_label) {
      open += (byte & kMoreArcs) != 0;
      ++address;
    } else {
      address += LinkLength(lexicon, address);
      --open;
    }
  }
  return Follow(lexicon, address);
}

uint32_t FindArc(const Lexicon& lexicon, uint32_t address, int code) {
  // NextArc spends at least one item of the same patience on each call, so links that run in a
  // circle end the search too.
  for (int patience = kLongestList; patience > 0;) {
    const uint8_t label = ByteAt(lexicon, address);
    if (label < lexicon.first_label) return kNowhere;
    const int found = CodeOf(lexicon, label);
    if (found == code) return address;
    if (found == lexicon.index_code) {
      // The index arc leads to a table in which the label for a code stands `code` bytes from the
      // start. Arcs in front of the index arc are compared first, which is how an added arc hides
      // an indexed one.
      const uint32_t entry = Follow(lexicon, address + 1) + static_cast<uint32_t>(code);
      const uint8_t indexed = ByteAt(lexicon, entry);
      // A slot can hold something other than this code's arc, so its label has to match.
      const bool is_there = indexed >= lexicon.first_label && CodeOf(lexicon, indexed) == code;
      return is_there ? entry : kNowhere;
    }
    if ((label & kMoreArcs) == 0) return kNowhere;
    address = NextArc(lexicon, address, patience);
  }
  return kNowhere;
}

// The arc of a code in the list below an arc.
uint32_t Descend(const Lexicon& lexicon, uint32_t address, int code) {
  return FindArc(lexicon, Follow(lexicon, address + 1), code);
}

// --- Adding words ---
//
// Loaded bytes are never written. On the way to a new word each arc that isn't of the added part
// yet gets a copy there, put in front of its list, where it hides the loaded one. An added arc is a
// label, the page link to its own list and, when there were arcs before it, another one to those.

std::optional<EngineVector<uint8_t>> LexiconMapWord(const Lexicon& lexicon, std::string_view text) {
  EngineVector<uint8_t> codes;
  for (const char character : text) {
    const Lexicon::CharCode& entry = lexicon.map[static_cast<uint8_t>(character)];
    if (entry.code == Lexicon::CharCode::kNone) return std::nullopt;
    // Shifts come before the code: code 0x4C with two shifts gives shift, shift, 0x4C.
    codes.insert(codes.end(), entry.shifts, lexicon.shift_code);
    codes.push_back(entry.code);
    if (codes.size() > kMaxWordCodes) return std::nullopt;
  }
  return codes;
}

// Writes the form that Follow reads back: target 0x12345 becomes first_page_link + 1, 0x23, 0x45.
// The three bytes must exist already and belong to the added part.
void SetLink(Lexicon& lexicon, uint32_t place, uint32_t target) {
  uint8_t* link = &lexicon.automaton[place];
  link[0] = static_cast<uint8_t>(lexicon.first_page_link + (target >> 16));
  link[1] = static_cast<uint8_t>(target >> 8);
  link[2] = static_cast<uint8_t>(target);
}

void AppendLink(Lexicon& lexicon, uint32_t target) {
  const size_t place = lexicon.automaton.size();
  lexicon.automaton.resize(place + 3);
  // For kNowhere the bytes stay 0 until SetLink fills them in. That has to happen before a search
  // passes over the arc, as LinkLength takes an empty link for one byte.
  if (target != kNowhere) SetLink(lexicon, static_cast<uint32_t>(place), target);
  // The count is 1 so that LinkLength, which needs it only to find the end, sees the form of four
  // bytes.
  if (lexicon.links_have_counts) lexicon.automaton.push_back(1);
}

// The arc of a code below an added arc, as an added arc itself.
uint32_t AddArc(Lexicon& lexicon, uint32_t parent, int code) {
  const uint32_t list = Follow(lexicon, parent + 1);
  const uint32_t found = FindArc(lexicon, list, code);
  // An arc added earlier is used again. kNowhere passes the first test as well, and the second one
  // sorts it out.
  if (found >= lexicon.loaded_size && found + 4 <= lexicon.automaton.size()) return found;

  const auto arc = static_cast<uint32_t>(lexicon.automaton.size());
  const int ends = ByteAt(lexicon, found) & kWordEnds;
  const int more = list != kNowhere ? kMoreArcs : 0;
  // The copy leads to the same list as the loaded arc, so the words below it stay. For a new arc
  // this is kNowhere.
  const uint32_t below = Follow(lexicon, found + 1);
  lexicon.automaton.push_back(static_cast<uint8_t>((lexicon.first_label + code) | ends | more));
  AppendLink(lexicon, below);
  if (more != 0) AppendLink(lexicon, list);
  // The parent must be an added arc, whose link has three bytes to overwrite. The old list was
  // read above and stays within reach through the second link: with "car" loaded, adding "cat"
  // puts t in front of r.
  SetLink(lexicon, parent + 1, arc);
  return arc;
}

// Writes one arc of two bytes for each class, with 0 for the list below it. Classes 0x9 give code
// 0, marked as having more behind it, and code 12. A list that the word had before is no longer
// linked.
void AddClassList(Lexicon& lexicon, uint32_t word_end, uint32_t classes) {
  SetLink(lexicon, word_end + 1, static_cast<uint32_t>(lexicon.automaton.size()));
  while (classes != 0) {
    const int label = lexicon.first_label + 4 * std::countr_zero(classes);
    classes &= classes - 1;
    const int more = classes != 0 ? kMoreArcs : 0;
    lexicon.automaton.push_back(static_cast<uint8_t>(label | kWordEnds | more));
    lexicon.automaton.push_back(0);
  }
}

// Whether every code has a label and the word surely fits. Nothing can fail after this.
bool MakeRoom(Lexicon& lexicon, const EngineVector<uint8_t>& codes, uint32_t classes) {
  // A label and two links of three bytes, each with a count. The class list below has 32 arcs of
  // two bytes at most.
  constexpr size_t kLargestArc = 9;
  constexpr size_t kLargestClassList = 64;
  // The codes must not be empty here. Without classes the second value is -4, and the word's own
  // codes decide.
  const int top_code = std::max<int>(*std::max_element(codes.begin(), codes.end()),
                                     4 * (std::bit_width(classes) - 1));
  const size_t arcs = codes.size() + 2;  // with the root and the end of the word
  const size_t room = lexicon.automaton.size() + arcs * kLargestArc + kLargestClassList;
  if (lexicon.first_label + top_code > 255 || room > lexicon.size_limit) return false;
  const size_t capacity = lexicon.automaton.capacity();
  // Growing by half keeps a series of insertions from moving the automaton each time.
  if (room > capacity) lexicon.automaton.reserve(std::max(room, capacity + capacity / 2));
  return true;
}

// Gives class 0 a root in the added part, whose three-byte link AddArc can overwrite, and keeps
// the old one for LexiconCommit. The new root leads to the loaded list, so the known words are
// still found.
void BeginEdit(Lexicon& lexicon) {
  LexiconCursor& root = lexicon.classes[0].root;
  lexicon.loaded_root = root;
  const auto added = static_cast<uint32_t>(lexicon.automaton.size());
  const uint32_t list = Follow(lexicon, root.address + 1);
  lexicon.automaton.push_back(lexicon.first_label);
  AppendLink(lexicon, list);
  root.address = added;
}

}  // namespace

std::optional<Lexicon> LexiconLoad(EngineStream& stream) {
  DataReader reader(stream);
  RecordTables tables;
  std::optional<Lexicon> lexicon(std::in_place);
  if (!ReadTables(reader, tables) || !ReadCharacterMap(tables, *lexicon) ||
      !ReadClasses(tables, *lexicon)) {
    return std::nullopt;
  }
  // Must come before ReadAutomaton, which works out its size limit from the first label and the
  // first page link.
  ReadLinks(tables, *lexicon);
  if (!ReadAutomaton(tables, reader, *lexicon)) return std::nullopt;
  return lexicon;
}

std::optional<LexiconCursor> LexiconCursorAtClass(const Lexicon& lexicon, int number) {
  if (number < 0 || static_cast<size_t>(number) >= lexicon.classes.size()) return std::nullopt;
  return lexicon.classes[static_cast<size_t>(number)].root;
}

bool LexiconCursorStep(const Lexicon& lexicon, int character, LexiconCursor& cursor) {
  // The cast turns a negative char into its byte: -23 becomes 233.
  const Lexicon::CharCode& entry = lexicon.map[static_cast<uint8_t>(character)];
  if (entry.code == Lexicon::CharCode::kNone) return false;
  uint32_t address = cursor.address;
  // The steps work on a copy, so a failure halfway through the shifts leaves the cursor alone.
  // kNowhere needs no test in between, as Descend finds nothing from there.
  for (int i = 0; i < entry.shifts; ++i) address = Descend(lexicon, address, lexicon.shift_code);
  address = Descend(lexicon, address, entry.code);
  if (address == kNowhere) return false;
  cursor.address = address;
  return true;
}

int32_t LexiconCursorAccept(const Lexicon& lexicon, LexiconCursor cursor) {
  if ((ByteAt(lexicon, cursor.address) & kWordEnds) == 0) return 0;
  const uint32_t word_end = Descend(lexicon, cursor.address, kEndOfWord);
  uint32_t arc = Follow(lexicon, word_end + 1);
  uint32_t classes = 0;
  for (int patience = kLongestList; patience > 0;) {
    const uint8_t label = ByteAt(lexicon, arc);
    if (label < lexicon.first_label) break;
    const int number = CodeOf(lexicon, label) / 4;
    // Labels can give numbers up to 63, and shifting by 32 or more is undefined.
    if (number < 32) classes |= 1u << number;
    if ((label & kMoreArcs) == 0) break;
    arc = NextArc(lexicon, arc, patience);
  }
  // The place of the class list decides, not that of the letters: a loaded word reached through
  // copied arcs still has its loaded list and stays positive. An added word with classes 0x5 gives
  // -5.
  const bool is_added = arc >= lexicon.loaded_size;
  return static_cast<int32_t>(is_added ? 0 - classes : classes);
}

int32_t LexiconFind(const Lexicon& lexicon, std::string_view text) {
  std::optional<LexiconCursor> cursor = LexiconCursorAtClass(lexicon, 0);
  if (!cursor) return 0;
  for (const char character : text) {
    if (!LexiconCursorStep(lexicon, character, *cursor)) return 0;
  }
  return LexiconCursorAccept(lexicon, *cursor);
}

// Every refusal comes before the first write, so a refused word leaves the lexicon as it was. An
// empty text succeeds without a change.
int LexiconInsertWord(Lexicon& lexicon, std::string_view text, uint32_t classes) {
  constexpr int kRefused = Result(EngineError::kOutOfMemory);
  if (lexicon.classes.empty() || !lexicon.classes[0].is_editable) return kRefused;
  const std::optional<EngineVector<uint8_t>> codes = LexiconMapWord(lexicon, text);
  if (!codes) return kRefused;
  if (codes->empty()) return 0;
  // Removing a word that isn't there is no error and doesn't start an edit.
  if (classes == 0 && LexiconFind(lexicon, text) == 0) return 0;
  if (!MakeRoom(lexicon, *codes, classes)) return kRefused;

  // True for the first word since loading or the last commit; the new root makes the automaton
  // longer, so this runs once per edit.
  if (lexicon.automaton.size() == lexicon.loaded_size) BeginEdit(lexicon);
  uint32_t arc = lexicon.classes[0].root.address;
  for (const uint8_t code : *codes) arc = AddArc(lexicon, arc, code);
  if (classes == 0) {
    // The arc is an added copy, so no loaded byte changes. LexiconCursorAccept stops at the
    // missing flag, while longer words below stay: without "car", "cars" is still found.
    lexicon.automaton[arc] &= static_cast<uint8_t>(~kWordEnds);
  } else {
    lexicon.automaton[arc] |= kWordEnds;
    // For a word added before, AddArc returns the same end arc, and its link turns to the new
    // classes.
    AddClassList(lexicon, AddArc(lexicon, arc, kEndOfWord), classes);
  }
  return 0;
}

void LexiconCommit(Lexicon& lexicon) {
  // Without this, a lexicon that was never edited would get a loaded_root that BeginEdit hasn't
  // set.
  if (lexicon.automaton.size() == lexicon.loaded_size) return;
  lexicon.automaton.resize(lexicon.loaded_size);
  lexicon.automaton.shrink_to_fit();
  // Cursors on added arcs are void from here on; new ones have to start at this root.
  lexicon.classes[0].root = lexicon.loaded_root;
}

}  // namespace dorvane
