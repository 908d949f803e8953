// The engine feeds every character of a word to the automaton, its punctuation too. So the words
// alone aren't enough: lists of marks lead into them and out of them, and numbers are words of a
// class of their own.
#include "datakit/lexicon_compiler.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <unordered_set>
#include <vector>

#include "datakit/word_lists.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/recognition_data.h"
#include "testkit/lexicon_writer.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

using testkit::ArcLists;
using testkit::LexiconMap;

constexpr uint8_t kUnknown = 255;
constexpr int kFirstCharacter = 6;

// --- Characters ---

// Letters take the codes from 4 on. A group of letters shares one: the first as it is, the others
// behind one to three shift codes, so those that occur most come first.
constexpr struct {
  int code_page;
  std::string_view groups;
} kLetters[] = {
    {1252,
     "aáàä b cç d eéèê f g h iíîï j k l m nñ oóöô p q r sš t uüúù v w x yýÿ zž "
     "å â ã æ ë ìð œþ ø õ û ß"},
    {1250,
     "aáąă b cčćç dďđ eéěę f g h iíî j k lłľĺ m nńň oóöő p q rřŕ sšśş tťţ uúůü v w x yý zžżź "
     "âä ë ô ű ß"},
    {1254,
     "aâáà b cç d eéèê f gğ h iîíï ıì j k l m nñ oöóô p q r sşš t uüúû v w x yÿ z "
     "äåãæ ë œøõò ù ß"},
    {1257,
     "aāąä b cčć d eėęē f gģ h iįī j kķ lłļ m nņńñ oóöō p q rŗ sšś t uųūü v w x y zžżź "
     "åæ é õø ß"},
    // Latin letters are the foreign ones here, so they stand behind the others.
    {1253, "αάab βcde γfgh δijk εέlm ζnop ηήqr θstu ιίϊΐ κvwx λyz μ ν ξ οό π ρ σς τ υύϋΰ φ χ ψ ωώ"},
    {1251,
     "аab бcd вef гґѓg дhi еёєj жkl зmn иіїo йpq кќrs лљtu мvw нњxy оz п р сѕ т уў ф х цџ чћ ш щ "
     "ъ ы ь э ю я ђј"},
};
constexpr int kLastLetterCode = 148;

// Marks that may stand in each other's place share a code, too.
enum MarkCode : uint8_t {
  kAt = 152,
  kSign = 156,
  kDigit = 160,
  kHyphen = 164,
  kApostrophe = 168,
  kQuote = 172,
  kClosing = 176,
  kOpening = 180,
};
constexpr struct {
  MarkCode code;
  std::u32string_view characters;
} kMarks[] = {
    {kAt, U"@"},
    {kSign, U"$£€%+/°#&=_"},
    {kDigit, U"0123456789"},
    {kHyphen, U"-–—"},
    {kApostrophe, U"'‘’`´"},
    {kQuote, U"\"“”«»"},
    {kClosing, U")]}.,;:!?…"},
    {kOpening, U"([{„‚¿¡"},
};

std::u32string LetterGroups(int code_page) {
  if (code_page == kVietnamesePage) code_page = 1252;
  for (const auto& letters : kLetters) {
    if (letters.code_page == code_page) return testkit::FromUtf8(letters.groups);
  }
  throw std::runtime_error("no letters for lexicons of code page " + std::to_string(code_page));
}

LexiconMap MapCharacters(int code_page) {
  LexiconMap map;
  map.fill(kUnknown);
  const auto set = [&map, code_page](char32_t character, int code) {
    const int place = CodeInPage(character, code_page);
    if (place != 0) map[static_cast<size_t>(place)] = static_cast<uint8_t>(code);
  };
  int group = 4;
  int shifts = 0;
  for (const char32_t letter : LetterGroups(code_page)) {
    if (letter == ' ') {
      group += 4;
      shifts = 0;
      continue;
    }
    set(letter, group + shifts);
    // σ and ς have the same.
    const char32_t capital = CapitalOf(letter, code_page);
    if (map[static_cast<size_t>(CodeInPage(capital, code_page))] == kUnknown) {
      set(capital, group + shifts);
    }
    ++shifts;
  }
  for (const auto& mark : kMarks) {
    for (const char32_t character : mark.characters) set(character, mark.code);
  }
  return map;
}

// Words that come at run time may be Vietnamese, which puts letters where the code page has no
// characters or rare ones, or Catalan, which has a dot inside of words: "col·legi".
void MapFurtherLetters(LexiconMap& map, int code_page) {
  const size_t last = code_page == kVietnamesePage ? 255 : 160;
  const auto middle_dot = static_cast<size_t>(CodeInPage(U'·', code_page));
  std::array<bool, 256> is_taken{};
  for (const uint8_t code : map) is_taken[code] = true;
  size_t code = 4;
  for (size_t c = kFirstCharacter; c < map.size(); ++c) {
    if (c > last && c != middle_dot) continue;
    if ((c >= ' ' && c < 127) || map[c] != kUnknown) continue;
    while (is_taken[code]) ++code;
    if (code > kLastLetterCode + 3) return;
    map[c] = static_cast<uint8_t>(code);
    is_taken[code] = true;
  }
  // Of these letters only this one has a capital: "Điện" is "điện".
  constexpr size_t kCapitalD = 0xD0, kSmallD = 0xF0;
  if (code_page == kVietnamesePage) map[kCapitalD] = map[kSmallD];
}

// Empty when the alphabet lacks a character.
std::string CodesOf(std::string_view word, const LexiconMap& map) {
  std::string codes;
  for (const char character : word) {
    const uint8_t code = map[static_cast<uint8_t>(character)];
    if (code == kUnknown) return {};
    codes.append(code & 3, static_cast<char>(testkit::kShiftCode));
    codes.push_back(static_cast<char>(code & ~3));
  }
  return codes;
}

// --- Words ---

constexpr char kHyphenCode = static_cast<char>(kHyphen);
constexpr char kApostropheCode = static_cast<char>(kApostrophe);
constexpr char kClosingCode = static_cast<char>(kClosing);

bool IsClosingMark(char code) {
  const auto mark = static_cast<uint8_t>(code);
  return mark == kApostrophe || mark == kQuote || mark == kClosing;
}

// The words as sorted strings of codes.
class WordCodes {
 public:
  WordCodes(std::span<const std::string> words, const LexiconMap& map) {
    for (const std::string& word : words) {
      std::string codes = CodesOf(word, map);
      if (!codes.empty()) known_.insert(std::move(codes));
    }
    for (const std::string& word : known_) {
      if (IsMadeOfWords(word)) continue;
      sorted_.push_back(word);
      // With "it" and "it's" there, the way to "it's" hides the one to a quoted 'it'.
      for (size_t i = 1; i < word.size(); ++i) {
        if (IsClosingMark(word[i]) && Has(word.substr(0, i))) {
          sorted_.push_back(word.substr(0, i + 1));
        }
      }
    }
    std::sort(sorted_.begin(), sorted_.end());
    sorted_.erase(std::unique(sorted_.begin(), sorted_.end()), sorted_.end());
  }

  bool Has(std::string_view codes) const { return known_.contains(std::string(codes)); }
  // Those are in the list with their full stop.
  bool IsAbbreviation(std::string_view codes) const {
    return codes.ends_with(kClosingCode) && Has(codes);
  }
  // Whether another word may follow without a space: l'eau.
  bool IsElided(std::string_view codes) const {
    return codes.ends_with(kApostropheCode) && Has(codes);
  }
  const std::vector<std::string>& sorted() const { return sorted_; }

 private:
  // Words joined by hyphens are accepted anyway.
  bool IsMadeOfWords(std::string_view word) const {
    size_t hyphen = word.find(kHyphenCode);
    if (hyphen == word.npos) return false;
    for (; hyphen != word.npos; hyphen = word.find(kHyphenCode)) {
      if (!Has(word.substr(0, hyphen))) return false;
      word.remove_prefix(hyphen + 1);
    }
    return Has(word);
  }

  std::unordered_set<std::string> known_;
  std::vector<std::string> sorted_;
};

// The arcs behind the end of a word name its classes, with 4 times the class as code.
constexpr ArcLists::Arc kClassWord{0, true, ArcLists::kNone};
constexpr ArcLists::Arc kClassNumber{8, true, ArcLists::kNone};
constexpr ArcLists::Arc kClassAbbreviation{32, true, ArcLists::kNone};

// Numbers, with their signs and marks. Signs alone are none.
struct NumberLists {
  explicit NumberLists(ArcLists& lists) : number(lists.Declare()), signs(lists.Declare()) {
    const int end = lists.Declare();  // of quotations, feet and inches
    const ArcLists::Arc is_number{0, false, lists.Add({{kClassNumber}})};
    // Thousands may be parted by apostrophes: 12'500.
    const int last_of_thousand = lists.Add({{{kDigit, true, number}}});
    const int thousand = lists.Add({{{kDigit, false, last_of_thousand}}});
    const int behind_apostrophe = lists.Add({{{kDigit, false, thousand}}, end});
    lists.Define(number, {{is_number,
                           {kSign, true, number},
                           {kDigit, true, number},
                           {kHyphen, false, number},
                           {kApostrophe, true, behind_apostrophe},
                           {kQuote, true, end},
                           {kClosing, true, number}}});
    lists.Define(
        end, {{is_number, {kApostrophe, true, end}, {kQuote, true, end}, {kClosing, true, end}}});
    lists.Define(signs,
                 {{{kSign, false, signs}, {kDigit, true, number}, {kClosing, false, signs}}});
  }
  int number;
  int signs;
};

// All that a text between two spaces may be: words in their marks, and numbers.
int AddLanguage(ArcLists& lists, const WordCodes& words) {
  const NumberLists numbers(lists);
  const int start = lists.Declare();
  const int word_end = lists.Declare();
  lists.Define(word_end, {{{0, false, lists.Add({{kClassWord}})},
                           {kClosing, true, word_end},
                           {kQuote, true, word_end},
                           {kApostrophe, true, word_end},
                           {kHyphen, false, start}}});
  const int abbreviation_end = lists.Declare();
  lists.Define(abbreviation_end, {{{0, false, lists.Add({{kClassWord, kClassAbbreviation}})},
                                   {kClosing, true, abbreviation_end},
                                   {kQuote, true, abbreviation_end},
                                   {kApostrophe, true, abbreviation_end}}});

  const auto make_list = [&](std::string_view read, bool ends_word,
                             std::vector<ArcLists::Arc> arcs) {
    if (words.IsElided(read)) {
      arcs.insert(arcs.begin(), {0, false, lists.Add({{kClassWord}})});
      return lists.Add({std::move(arcs), start});
    }
    if (ends_word) {
      const int end = words.IsAbbreviation(read) ? abbreviation_end : word_end;
      return arcs.empty() ? end : lists.Add({std::move(arcs), end});
    }
    const bool is_behind_word =
        read.ends_with(kHyphenCode) && words.Has(read.substr(0, read.size() - 1));
    return lists.Add({std::move(arcs), is_behind_word ? start : ArcLists::kNone});
  };
  const int first_letters = lists.AddWords(words.sorted(), make_list);
  lists.Define(start, {{{kOpening, false, start},
                        {kQuote, false, start},
                        {kApostrophe, false, start},
                        {kSign, false, numbers.signs},
                        {kDigit, true, numbers.number}},
                       first_letters});
  return start;
}

// Addresses of mail: anything with one "@" inside.
int AddAddresses(ArcLists& lists, const LexiconMap& map) {
  const int name = lists.Declare();
  const int host = lists.Declare();
  ArcLists::List name_list;
  ArcLists::List host_list{{{0, false, lists.Add({{kClassWord}})}}};
  const auto add = [&](int code) {
    name_list.arcs.push_back({static_cast<uint8_t>(code), false, name});
    host_list.arcs.push_back({static_cast<uint8_t>(code), true, host});
  };
  const std::string letters = CodesOf("abcdefghijklmnopqrstuvwxyz", map);
  for (const uint8_t code : std::set<uint8_t>(letters.begin(), letters.end())) add(code);
  for (const int mark : {kSign, kDigit, kHyphen, kApostrophe, kClosing}) add(mark);
  name_list.arcs.push_back({kAt, false, host});
  lists.Define(name, std::move(name_list));
  lists.Define(host, std::move(host_list));
  return lists.Add({{{kOpening, false, name}, {kQuote, false, name}}, name});
}

// --- Files ---

// How the language separates digits and quotes.
void WriteMarks(testkit::DataWriter& writer, const Language& language) {
  constexpr int kFields = 23;
  constexpr int kCommaBeforeSmallLetter = 7;
  const Language::Marks& marks = language.marks;
  const char32_t characters[] = {marks.thousands,    marks.decimal,     marks.open_single,
                                 marks.close_single, marks.open_double, marks.close_double};
  for (int field = 0; field < kFields; ++field) {
    int value = field == kCommaBeforeSmallLetter;
    if (field < 6) value = CodeInPage(characters[field], language.code_page);
    writer.Text(std::to_string(value), 16);
  }
}

// A list of words for the user lexicon. That one has no marks of its own, but the dot stands for
// all that may close a word.
void WriteWordList(testkit::DataWriter& writer, const Language& language, std::ostream& report) {
  constexpr size_t kMostWords = 40000;
  const std::vector<std::string> words = ReadCommonWords(language, kMostWords);
  for (const std::string& word : words) writer.Bytes(word).Bytes("\n").Bytes(word).Bytes(".\n");
  report << words.size() << " words\n";
}

}  // namespace

void WriteLexiconRecord(testkit::DataWriter& writer, int code_page,
                        std::span<const std::string> words) {
  const LexiconMap map = MapCharacters(code_page);
  ArcLists lists;
  const int start = AddLanguage(lists, WordCodes(words, map));
  WriteLexicon(writer, lists, start, map, {});
}

void WriteUserLexicon(testkit::DataWriter& writer, int code_page) {
  LexiconMap map = MapCharacters(code_page);
  const std::string only_word = CodesOf("internet", map);
  MapFurtherLetters(map, code_page);
  ArcLists lists;
  const int start = lists.AddPlainWords({&only_word, 1});
  writer.U32(kUserLexicon);
  WriteLexicon(writer, lists, start, map, {.first_page_link = 2, .takes_words = true});
}

void WriteLanguageFile(testkit::DataWriter& writer, const Language& language,
                       std::ostream& report) {
  if (language.file.ends_with(".txt")) return WriteWordList(writer, language, report);
  constexpr size_t kLettersByFrequency = 25;
  const auto id = static_cast<uint32_t>(language.id);
  writer.U32(0).U32(kLexiconFileKind).U32(kLexiconFileFormat).U32(0);
  writer.U32(static_cast<uint32_t>(language.code_page)).U32(id);
  writer.U32('f').Text(ToCodePage(language.letters_by_frequency, language.code_page),
                       kLettersByFrequency);
  WriteMarks(writer.U32('q'), language);

  const std::vector<std::string> words = ReadWords(language);
  const size_t start = writer.bytes.size();
  WriteLexiconRecord(writer.U32('m').U32(id), language.code_page, words);
  const size_t size = writer.bytes.size() - start;
  report << words.size() << " words, " << static_cast<double>(size) / words.size()
         << " bytes a word\n";

  ArcLists addresses;
  const LexiconMap map = MapCharacters(language.code_page);
  const int name = AddAddresses(addresses, map);
  WriteLexicon(writer.U32(kAddressLexicon), addresses, name, map, {});
  writer.Text("000000000", 9).Text("000000000", 9);  // no words in exact spelling
}

}  // namespace dorvane::datakit
