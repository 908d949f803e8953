/*
 * Corrects and verifies the letters of a page in place, in two passes that share only the letters.
 * FixCyrillicLookalikes judges runs of Latin letters by their length and surroundings and swaps
 * the misread ones for Cyrillic. CheckWords cuts the letters at their word ends, has WordLookUp
 * find a dictionary for each character of a word, and writes the result back as flags. The look-up
 * sees the codes as they stand, so look-alikes must be replaced before words are checked.
 */
#include "host/word_pass.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <string_view>

#include "engine/classify/languages.h"
#include "host/customisation.h"
#include "host/host_log.h"
#include "host/language_setup.h"
#include "host/zones.h"

namespace dorvane {
namespace {

// ---- Look-alikes ----

constexpr int32_t kSerbian = 30;  // as the host numbers them
constexpr int32_t kMacedonian = 31;

// Letters that some Cyrillic alphabets lack have a condition.
enum class Alphabet { kAny, kWithI, kWithJ, kWithS };
struct Lookalike {
  char latin;
  char16_t cyrillic;
  Alphabet alphabet = Alphabet::kAny;
};
// Pairs go by shape, not by sound: 'm', 'n', 'r' and 'u' stand for т, п, г and и. A letter that is
// missing here, such as 'W' or 'd', speaks for a Latin word in IsForeignRun and
// BeginsWithLatinWord.
constexpr Lookalike kCyrillicLookalikeTable[] = {
    {'A', 0x0410},
    {'B', 0x0412},
    {'C', 0x0421},
    {'E', 0x0415},
    {'H', 0x041D},
    {'I', 0x0406, Alphabet::kWithI},
    {'J', 0x0408, Alphabet::kWithJ},
    {'K', 0x041A},
    {'M', 0x041C},
    {'O', 0x041E},
    {'P', 0x0420},
    {'S', 0x0405, Alphabet::kWithS},
    {'T', 0x0422},
    {'X', 0x0425},
    {'Y', 0x0423},
    {'a', 0x0430},
    {'c', 0x0441},
    {'e', 0x0435},
    {'i', 0x0456, Alphabet::kWithI},
    {'j', 0x0458, Alphabet::kWithJ},
    {'m', 0x0442},
    {'n', 0x043F},
    {'o', 0x043E},
    {'p', 0x0440},
    {'r', 0x0433},
    {'s', 0x0455, Alphabet::kWithS},
    {'u', 0x0438},
    {'x', 0x0445},
    {'y', 0x0443},
};
constexpr char16_t kSmallZe = 0x0437;  // stands for 's' where there is no such letter
constexpr char16_t kSmallI = 0x0456, kSmallJ = 0x0458;
constexpr ptrdiff_t kLongestForeignRun = 3;

const Lookalike* FindLookalike(char16_t character) {
  const Lookalike* found = std::ranges::find(kCyrillicLookalikeTable, character, &Lookalike::latin);
  return found == std::end(kCyrillicLookalikeTable) ? nullptr : found;
}

struct CyrillicAlphabets {
  bool with_i = IsLanguageEnabled(34) || IsLanguageEnabled(35) || IsLanguageEnabled(37) ||
                IsLanguageEnabled(38);
  bool with_j = IsLanguageEnabled(kSerbian) || IsLanguageEnabled(kMacedonian);
  bool with_s = IsLanguageEnabled(kMacedonian);

  bool Has(Alphabet alphabet) const {
    switch (alphabet) {
      case Alphabet::kWithI:
        return with_i;
      case Alphabet::kWithJ:
        return with_j;
      case Alphabet::kWithS:
        return with_s;
      default:
        return true;
    }
  }
};

bool IsLatin(const LETTER& letter) {
  return (letter.code >= u'A' && letter.code <= u'Z') ||
         (letter.code >= u'a' && letter.code <= u'z');
}
// The range has no gap, so the six characters between 'Z' and 'a', such as '[' and '_', belong to
// runs too; IsOfCode drops them from the front of a name.
bool IsLatinOrSpace(const LETTER& letter) {
  return (letter.code >= u'A' && letter.code <= u'z') || letter.code == u' ';
}

// Longer runs are words of a Latin language.
bool IsForeignRun(std::span<const LETTER> run) {
  // Spaces don't count, and at least half of the letters must have a look-alike: "VAT" passes with
  // 2 of 3, "Fig" fails with 1 of 3. A run of spaces alone has length 0 and fails.
  const auto spaces = std::ranges::count(run, u' ', &LETTER::code);
  const auto lookalikes = std::ranges::count_if(
      run, [](const LETTER& letter) { return FindLookalike(letter.code) != nullptr; });
  const ptrdiff_t length = std::ssize(run) - spaces;
  return length > 0 && length <= kLongestForeignRun && 2 * lookalikes >= length;
}

// Whether the first word with letters from `letter` to `end` has Latin ones that no Cyrillic letter
// looks like. Both may be reverse iterators.
template <typename Iterator>
bool BeginsWithLatinWord(Iterator letter, Iterator end) {
  constexpr char16_t kFirstCyrillic = 0x400;
  const auto is_cyrillic = [](const LETTER& l) { return l.code >= kFirstCyrillic; };
  letter = std::find_if(letter, end, [&](const LETTER& l) { return IsLatin(l) || is_cyrillic(l); });
  const auto word_end = std::find_if(letter, end, [](const LETTER& l) { return l.code == u' '; });
  return std::none_of(letter, word_end, is_cyrillic) &&
         std::any_of(letter, word_end, [](const LETTER& l) {
           return IsLatin(l) && FindLookalike(l.code) == nullptr;
         });
}

// "AB-410" and "X5", but "Т-34": the engine has told which alphabet a code has.
bool IsOfCode(std::span<const LETTER> name, const LETTER* end) {
  const auto is_capital = [](const LETTER& l) { return l.code >= u'A' && l.code <= u'Z'; };
  while (!name.empty() && !IsLatin(name.front())) name = name.subspan(1);  // a bracket
  const LETTER* next = name.data() + name.size();
  // Only a name of two letters or more may have a hyphen: in "AB-410" `next` moves on to '4', in
  // "T-34" it stays at '-' and the digit test fails.
  if (next != end && next->code == u'-' && name.size() > 1) ++next;
  return next != end && next->code >= u'0' && next->code <= u'9' &&
         std::ranges::all_of(name, is_capital);
}

// "com" behind "mail.", "IPC" and "°C": the word around the run has more Latin letters, or such as
// no Cyrillic one looks like.
bool IsOfLatinWord(std::span<const LETTER> letters, std::span<const LETTER> run,
                   const CyrillicAlphabets& alphabets) {
  constexpr char16_t kLastPlainCode = 0x7F;
  // The degree sign must stay first: the loop below excepts kBeforeLatin[0] from the codes above
  // 0x7F that it takes for Cyrillic, or "°C" would be dismissed before its mark is looked at.
  constexpr std::u16string_view kBeforeLatin = u"\u00B0-/_=";
  const auto ends_word = [](const LETTER& letter) {
    return letter.code == u' ' || (letter.flags & (kLetterWordEnd | kLetterLineEnd)) != 0;
  };
  // A run may hold several words; its first one tells.
  const auto run_end = letters.begin() + (run.data() - letters.data()) + std::ssize(run);
  // IsForeignRun must have passed the run: with spaces alone `first` would be its end, which may
  // be the end of all letters and must not be read.
  const auto first = std::ranges::find_if_not(
      run_end - std::ssize(run), run_end, [](const LETTER& letter) { return letter.code == u' '; });
  const auto last = std::ranges::find(first, run_end, u' ', &LETTER::code);
  // Widened to the whole word, for instance from "com" back over "mail." to its 'm'. The run's own
  // letters are skipped below, as they are what is in doubt.
  auto begin = first, end = last;
  while (begin != letters.begin() && begin->code != u' ' && !ends_word(begin[-1])) --begin;
  while (end != letters.end() && end->code != u' ' && !ends_word(end[-1])) ++end;

  bool has_cyrillic = false;
  for (auto letter = begin; letter != end; ++letter) {
    if (letter >= first && letter < last) continue;
    if (IsLatin(*letter)) return true;
    has_cyrillic |= letter->code > kLastPlainCode && letter->code != kBeforeLatin[0];
  }
  if (has_cyrillic) return false;
  const bool is_behind_mark =
      begin != first && kBeforeLatin.find(first[-1].code) != kBeforeLatin.npos;
  // "Windows, Mac" and "RW 858H", but "ОС Windows": many short words are Russian.
  const bool is_beside_latin = (last - first > 2 || begin != first) &&
                               (BeginsWithLatinWord(end, letters.end()) ||
                                BeginsWithLatinWord(std::reverse_iterator(begin), letters.rend()));
  return is_behind_mark || is_beside_latin || IsOfCode({first, last}, std::to_address(end)) ||
         std::ranges::any_of(run, [&alphabets](const LETTER& letter) {
           // An 's' never tells, since ReplaceLookalikes has a letter for it in every alphabet. An
           // 'I' tells only if no enabled alphabet has it, which is how "IPC" is then kept.
           const Lookalike* found = FindLookalike(letter.code);
           return IsLatin(letter) && letter.code != u's' &&
                  (found == nullptr || !alphabets.Has(found->alphabet));
         });
}

void ReplaceLookalikes(std::span<LETTER> run, const CyrillicAlphabets& alphabets,
                       const CPage& page) {
  for (LETTER& letter : run) {
    const Lookalike* found = FindLookalike(letter.code);
    if (found == nullptr) continue;
    // With Macedonian enabled 's' becomes 0x0455, without it 0x0437. Other letters whose alphabet
    // isn't enabled keep their code, and the assignment below changes nothing.
    const char16_t cyrillic = alphabets.Has(found->alphabet) ? found->cyrillic
                              : found->latin == 's'          ? kSmallZe
                                                             : letter.code;
    if (ZoneAllows(page, letter, cyrillic)) letter.code = cyrillic;
  }
}

// ---- Words ----

constexpr size_t kLongestWord = 127;
// Less than kLongestWord, so a compound of, say, 80 characters fails as a whole but can still be
// known by its parts between hyphens.
constexpr size_t kLongestKnownWord = 63;
constexpr char16_t kSoftHyphen = 0xAD;  // a hyphen at the end of a line
constexpr int32_t kUnknownWord = -1;
// Counts as known in SetIds, but CheckWord writes no dictionary for it.
constexpr int32_t kUncheckedWord = -2;
constexpr int32_t kKnownStatus = 3;
// Five bits from bit 5 on: MarkUnverified turns 0xFFFF into 0xFC1F and then, with 12 << 5 = 0x180,
// into 0xFD9F.
constexpr uint32_t kWordBitsMask = 0x3E0, kWordBits = 12 << 5;

// A part of a word, with the dictionary that knows each of its characters. Where a part ends, its
// hyphen becomes a space.
struct WordPart {
  std::span<char16_t> text;
  std::span<int32_t> ids;

  WordPart First(size_t count) const { return {text.first(count), ids.first(count)}; }
  WordPart From(size_t position) const { return {text.subspan(position), ids.subspan(position)}; }
  bool SetIds(int32_t id) const {
    std::ranges::fill(ids, id);
    return id != kUnknownWord;
  }
};

// The page and the checker are borrowed. SplitWordByDictionary and CheckWordInDictionary call each
// other; this ends because a cut is made at position 1 or later, so both parts are shorter than
// the whole.
class WordLookUp {
 public:
  WordLookUp(PageHandle page, int32_t zone, WordChecker* checker)
      : page_(page), zone_(zone), checker_(checker) {}

  bool SplitWordByDictionary(const WordPart& word) const;

 private:
  bool CheckWordInDictionary(const WordPart& word) const;
  int32_t FindDictionary(std::u16string word) const;

  PageHandle page_;
  int32_t zone_;
  WordChecker* checker_;
};

bool WordLookUp::SplitWordByDictionary(const WordPart& word) const {
  if (checker_ == nullptr) return word.SetIds(kUncheckedWord);
  if (CheckWordInDictionary(word)) return true;
  const std::u16string_view text(word.text.data(), word.text.size());
  // Starts at 1 because the rest of an earlier cut begins with its hyphen, which would be found
  // again without end.
  const size_t hyphen = text.find(u'-', 1);
  if (hyphen == text.npos) return false;
  // Both parts are looked up before either result is used; a short-circuited '||' would leave the
  // ids of the rest unknown. In "well-qwerty" the first 4 characters get an id and position 4
  // becomes a space.
  const bool first = CheckWordInDictionary(word.First(hyphen));
  const bool rest = SplitWordByDictionary(word.From(hyphen));
  if (first || rest) word.text[hyphen] = u' ';
  return first || rest;
}

// A hyphen at a line's end may belong to the word or not.
bool WordLookUp::CheckWordInDictionary(const WordPart& word) const {
  if (word.text.size() > kLongestKnownWord) return word.SetIds(kUnknownWord);
  const std::u16string text(word.text.begin(), word.text.end());
  // Three readings are tried in turn: for "well" and "known" on two lines, "wellknown", then
  // "well-known", and last the two parts by themselves. A word that was merely broken at the
  // line's end is thus found before it's taken for a compound.
  std::u16string joined = text;
  std::erase(joined, kSoftHyphen);
  int32_t id = FindDictionary(joined);
  if (id != kUnknownWord) return word.SetIds(id);
  const size_t line_end = text.rfind(kSoftHyphen);
  if (line_end == text.npos || line_end == 0) return word.SetIds(kUnknownWord);

  std::u16string hyphenated = text;
  std::ranges::replace(hyphenated, kSoftHyphen, u'-');
  id = FindDictionary(hyphenated);
  if (id != kUnknownWord) return word.SetIds(id);
  const size_t hyphen = text.rfind(u'-');
  if (hyphen != text.npos && hyphen != 0) return word.SetIds(kUnknownWord);

  const WordPart copy = {hyphenated, word.ids};
  const bool first = SplitWordByDictionary(copy.First(line_end));
  const bool rest = CheckWordInDictionary(copy.From(line_end));
  if (first || rest) word.text[line_end] = u' ';
  return first || rest;
}

int32_t WordLookUp::FindDictionary(std::u16string word) const {
  // CheckWords cuts right behind a word's last letter, so a space that follows leads the next
  // word.
  if (word.starts_with(u' ')) word.erase(0, 1);
  int32_t status = 0;
  const Dictionary* dictionary = nullptr;
  ChkZoneWord(page_, zone_, checker_, -2, word.c_str(), &status, &dictionary, 1);
  if (dictionary == nullptr || status < kKnownStatus) return kUnknownWord;
  DICT_DESC description = {.unused_0 = 0, .id = kUnknownWord, .unused_12 = 0};
  ChkGetDictDesc(dictionary, &description);
  // With that setting on and Vietnamese enabled, words of up to 3 characters don't count as known
  // when dictionary 0 has them; one of 4 does.
  const bool is_suspect = dvn_vie_suspectshorteng != 0 && VietnameseEnabled() && word.size() <= 3 &&
                          description.id == 0;
  return is_suspect ? kUnknownWord : description.id;
}

void MarkUnverified(LETTER& letter) {
  letter.confidence |= kLetterUnverified;
  letter.dictionary = letter.second_dictionary = kLetterNoDictionary;
  letter.word_bits = (letter.word_bits & ~kWordBitsMask) | kWordBits;
}

// False when neither the word nor a part of it is known.
bool CheckWord(std::span<LETTER> letters, const WordLookUp& look_up) {
  if (letters.size() > kLongestWord) return false;
  std::array<char16_t, kLongestWord> text;
  std::array<int32_t, kLongestWord> ids;
  for (size_t i = 0; i < letters.size(); ++i) {
    // Only the copy gets the soft hyphen; the letter keeps its '-'.
    const bool is_soft = letters[i].code == u'-' && (letters[i].flags & kLetterLineEnd) != 0;
    text[i] = is_soft ? kSoftHyphen : letters[i].code;
  }
  const WordPart word = {std::span(text).first(letters.size()),
                         std::span(ids).first(letters.size())};
  if (!look_up.SplitWordByDictionary(word)) return false;
  for (size_t i = 0; i < letters.size(); ++i) {
    // A space at 0 is the letter that leads the word. A later one marks a cut, so "well-qwerty",
    // cut at 4, gets its word end on letter 3.
    if (i > 0 && text[i] == u' ') letters[i - 1].flags |= kLetterWordEnd;
    if (ids[i] == kUnknownWord) continue;
    letters[i].confidence &= static_cast<uint8_t>(~kLetterUnverified);
    if (ids[i] != kUncheckedWord) letters[i].dictionary = static_cast<uint16_t>(ids[i]);
  }
  return true;
}

void NoteUnknownWord(std::span<const LETTER> letters, std::FILE* file) {
  std::u16string word;
  for (const LETTER& letter : letters.first(std::min(letters.size(), kLongestWord + 1))) {
    word += letter.code;
  }
  if (word.starts_with(u' ')) word.erase(0, 1);
  std::fprintf(file, "%s\n", ToUtf8(word).c_str());
}

}  // namespace

void FixCyrillicLookalikes(std::span<LETTER> letters, const CPage& page) {
  bool is_cyrillic = false;
  for (int32_t language = 30; language <= 38; ++language) {
    is_cyrillic |= IsLanguageEnabled(language);
  }
  if (!is_cyrillic) return;
  const CyrillicAlphabets alphabets;
  for (auto letter = letters.begin(); letter != letters.end();) {
    const auto run_end = std::find_if_not(letter, letters.end(), IsLatinOrSpace);
    if (run_end == letter) {
      // The letter ј becomes і only if an enabled alphabet has і and none has ј; with both it
      // could be either and stays.
      if (letter->code == kSmallJ && !alphabets.with_j && alphabets.with_i) letter->code = kSmallI;
      ++letter;
      continue;
    }
    const std::span<LETTER> run(letter, run_end);
    // Runs are settled from left to right, so later ones see the letters replaced here as
    // Cyrillic.
    if (IsForeignRun(run) && !IsOfLatinWord(letters, run, alphabets)) {
      ReplaceLookalikes(run, alphabets, page);
    }
    letter = run_end;
  }
}

void CheckWords(std::span<LETTER> letters, PageHandle page, WordChecker* checker,
                std::FILE* unknown_words) {
  std::ranges::for_each(letters, MarkUnverified);
  size_t begin = 0;
  for (size_t i = 0; i < letters.size(); ++i) {
    // Letters behind the last word end are never looked up and stay unverified.
    if ((letters[i].flags & kLetterWordEnd) == 0) continue;
    const std::span<LETTER> word = letters.subspan(begin, i + 1 - begin);
    // Word ends that CheckWord adds lie before i, so the parts aren't taken as words again.
    begin = i + 1;
    const bool is_known = CheckWord(word, WordLookUp(page, letters[i].zone, checker));
    if (!is_known && unknown_words != nullptr) NoteUnknownWord(word, unknown_words);
  }
}

}  // namespace dorvane
