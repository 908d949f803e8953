/*
 * Makes the word lists of a language from dictionaries, plain lists, a thesaurus and texts.
 * ReadForms gives each headword with its forms, while ReadThesaurus and ReadTexts count words
 * through AddWords. ReadWords and ReadCommonWords use these counts to choose among the forms, and
 * IsLexiconWord has its say on what comes from lists and texts. Inside, words are UTF-8, and they
 * are brought to the language's code page only as they go into the result. Dictionaries and the
 * words of texts also pass through outside programs, whose output is read back line by line.
 */
#include "datakit/word_lists.h"

#include <iconv.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <set>
#include <sstream>
#include <stdexcept>
#include <tuple>
#include <unordered_map>

#include "datakit/program_output.h"
#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

// In letters, without a final 's. Words up to this length count only if the language names them in
// its `short_words`.
constexpr size_t kShortWord = 2;

// Without these words the engine would rather read 150 for ISO and 11 for II.
constexpr std::string_view kLikeDigits = "BDGIOQSZ";
constexpr std::string_view kInAllLanguages = "ISO";
// RomanNumeral writes tens as a row of x, which is right up to here; 40 would come out as xxxx.
constexpr int kLastRomanNumeral = 39;

bool HasOnly(std::string_view text, std::string_view characters) {
  return text.find_first_not_of(characters) == text.npos;
}

// Repeated words fall together. std::less<> allows a search by std::string_view without making a
// string of it.
std::set<std::string, std::less<>> Split(std::string_view text) {
  std::istringstream stream{std::string(text)};
  return {std::istream_iterator<std::string>(stream), {}};
}

// The longer ending has to be tried first: with "s" before it, CD's would become CD' and not CD.
std::string_view WithoutEnding(std::string_view word) {
  for (const std::string_view ending : {"'s", "s"}) {
    if (word.ends_with(ending)) return word.substr(0, word.size() - ending.size());
  }
  return word;
}

// With the capitals, and those of foreign words.
const std::u32string& LettersOf(const Language& language) {
  // Kept for each `id`, as IsLexiconWord asks for the letters with every word. The reference stays
  // good, since a std::map doesn't move its entries when others are added.
  static std::map<int, std::u32string> letters;
  std::u32string& known = letters[language.id];
  if (!known.empty()) return known;
  for (const char32_t letter : testkit::FromUtf8(language.alphabet + language.script_letters)) {
    known += letter;
    known += CapitalOf(letter, language.code_page);
  }
  return known;
}

// An apostrophe or a hyphen makes the answer no, so CD-ROM isn't taken for an abbreviation. An
// empty word gives yes.
bool IsInCapitals(std::string_view word, const Language& language) {
  const std::u32string letters = testkit::FromUtf8(word);
  return std::all_of(letters.begin(), letters.end(), [&](char32_t letter) {
    return letter != '\'' && letter != '-' && CapitalOf(letter, language.code_page) == letter;
  });
}

// Letters rather than bytes: œuf has 4 bytes but counts 3.
size_t Length(std::string_view word) {
  return static_cast<size_t>(std::count_if(word.begin(), word.end(), [](char byte) {
    return (byte & 0xC0) != 0x80;  // not for the further bytes of a letter
  }));
}

std::string RomanNumeral(int number) {
  constexpr const char* kOnes[] = {"", "i", "ii", "iii", "iv", "v", "vi", "vii", "viii", "ix"};
  return std::string(static_cast<size_t>(number / 10), 'x') + kOnes[number % 10];
}

std::string ToUtf8(const std::string& text, const std::string& encoding) {
  const iconv_t converter = iconv_open("UTF-8", encoding.c_str());
  if (converter == reinterpret_cast<iconv_t>(-1)) {
    throw std::runtime_error("unknown encoding " + encoding);
  }
  // Twice the size is enough where each byte becomes at most two, as with ISO-8859-1. If the room
  // runs out, iconv fails and this throws, so no text comes back cut short.
  std::string result(2 * text.size(), '\0');
  char* from = const_cast<char*>(text.data());
  char* to = result.data();
  size_t from_left = text.size(), to_left = result.size();
  const size_t status = iconv(converter, &from, &from_left, &to, &to_left);
  iconv_close(converter);
  if (status == static_cast<size_t>(-1)) throw std::runtime_error("text is not " + encoding);
  // `to_left` is the room that iconv didn't use.
  result.resize(result.size() - to_left);
  return result;
}

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("can't read " + path.string());
  return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::string> Lines(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(std::move(line));
  return lines;
}

std::string ReadList(std::string_view path) {
  const std::string words = ReadFile(path);
  try {
    testkit::FromUtf8(words);
    return words;
  } catch (const std::invalid_argument&) {
    // In ISO-8859-1 every byte is a character, so this second reading can't fail on the contents
    // of a list.
    return ToUtf8(words, "ISO-8859-1");
  }
}

// A word with all its forms; itself is the first of them.
using Forms = std::vector<std::string>;

// The second file of a dictionary tells the endings of its words, and the encoding of both.
std::vector<Forms> ReadDictionary(std::filesystem::path path) {
  // Has to be copied first, as replace_extension changes `path` itself.
  const std::string words = path;
  const std::string endings = path.replace_extension(".aff");
  std::string encoding;
  for (const std::string& line : Lines(ReadFile(endings))) {
    // Reading through a stream leaves out blanks and a carriage return after the name, which
    // iconv_open would take as part of it.
    if (line.starts_with("SET ")) std::istringstream(line.substr(4)) >> encoding;
  }
  std::vector<Forms> result;
  const std::vector<std::string> headwords = Lines(ToUtf8(ReadFile(words), encoding));
  for (size_t i = 1; i < headwords.size(); ++i) {  // the first line is their number
    // Cuts off the flags: abbey/SM becomes abbey. A line without any is taken whole.
    result.push_back({headwords[i].substr(0, headwords[i].find_first_of("/\t"))});
  }
  // Nothing comes of dictionaries whose endings unmunch doesn't understand.
  const std::string command = "unmunch " + words + " " + endings + " 2>/dev/null || true";
  // Takes the output to be headwords in the dictionary's order, each followed by its forms. A line
  // equal to the next headword moves on to it, and any other goes to the headword before. Without
  // output each headword just keeps itself.
  size_t next = 0;
  for (std::string& form : Lines(ToUtf8(OutputOf(command), encoding))) {
    if (next < result.size() && form == result[next].front()) {
      ++next;
    } else if (next > 0) {
      result[next - 1].push_back(std::move(form));
    }
  }
  return result;
}

// In a plain list each line is a word with no other forms. Either way no entry is empty, which
// callers rely on when they take front().
std::vector<Forms> ReadForms(std::string_view path) {
  if (path.ends_with(".dic")) return ReadDictionary(path);
  std::vector<Forms> result;
  for (std::string& word : Lines(ReadList(path))) result.push_back({std::move(word)});
  return result;
}

// The words of a text, and how often each one stands there.
using Words = std::unordered_map<std::string, int>;
void AddWords(std::string_view text, const std::u32string& letters, Words& words) {
  std::string word;
  // The added space ends the last word, which would otherwise be lost at the end of the text.
  for (const char32_t character : testkit::FromUtf8(text) + U' ') {
    if (letters.find(character) != letters.npos) {
      testkit::AppendUtf8(word, character);
    } else if (!word.empty()) {
      ++words[std::move(word)];
      // A string that was moved from may hold anything, so it's emptied before the next word.
      word.clear();
    }
  }
}

// The first line of a thesaurus names its encoding.
Words ReadThesaurus(const Language& language) {
  Words words;
  // With no thesaurus no word counts as common, and ReadWords then holds all forms to
  // `longest_rare_word`.
  if (language.thesaurus.empty()) return words;
  std::string text = ReadFile(language.thesaurus);
  std::string encoding = text.substr(0, text.find_first_of("\r\n"));
  if (!encoding.ends_with("UTF-8")) text = ToUtf8(text, encoding);
  AddWords(text, LettersOf(language), words);
  return words;
}

std::string WithoutTags(std::string_view page) {
  std::string text;
  while (!page.empty()) {
    const size_t tag = std::min(page.find('<'), page.size());
    // The space stands for the tag, so that words on both sides of it don't run together: a<br>b
    // becomes "a b ".
    text.append(page.substr(0, tag)) += ' ';
    // Goes on after the closing bracket. If there is none, find gives npos, the minimum picks the
    // last character, and the page ends up empty, which ends the loop.
    page.remove_prefix(std::min(page.find('>', tag), page.size() - 1) + 1);
  }
  return text;
}

Words ReadTexts(const Language& language) {
  Words words;
  if (language.texts.empty()) return words;
  for (const auto& file : std::filesystem::recursive_directory_iterator(language.texts)) {
    const std::filesystem::path type = file.path().extension();
    // Files without an extension are read as they are and pages without their tags; all others are
    // passed over.
    const bool is_plain = type.empty(), is_page = type == ".html" || type == ".page";
    if (!file.is_regular_file() || (!is_plain && !is_page)) continue;
    const std::string text = ReadFile(file.path());
    AddWords(is_plain ? text : WithoutTags(text), LettersOf(language), words);
  }
  return words;
}

std::vector<std::string> SoundWords(const Words& words, std::string_view checker) {
  if (checker.empty()) return {};
  // The process number keeps programs that run at the same time from writing to the same list.
  const std::filesystem::path list =
      std::filesystem::temp_directory_path() / ("datakit-words-" + std::to_string(getpid()));
  std::ofstream file(list);
  for (const auto& [word, count] : words) file << word << '\n';
  // Closed before the checker starts, as words still in the buffer would be missing from its
  // input.
  file.close();
  std::vector<std::string> sound = Lines(OutputOf(std::string(checker) + " < " + list.string()));
  std::filesystem::remove(list);
  // One of the programs tells of each word whether it's correct: "C: sana".
  std::erase_if(sound, [](const std::string& line) { return line.starts_with("W: "); });
  for (std::string& word : sound) {
    if (word.starts_with("C: ")) word.erase(0, 3);
  }
  return sound;
}

}  // namespace

// Expects UTF-8. An empty word is refused as a short one, since Split never yields it, so blank
// lines of lists end here. Of longer words, those in capitals go unless all their letters look
// like digits: USA's is refused, DOS and GIs may stay.
bool IsLexiconWord(std::string_view word, const Language& language) {
  const std::u32string letters = testkit::FromUtf8(word);
  if (letters.find_first_not_of(LettersOf(language) + U"'-") != letters.npos) return false;

  const std::string_view stem = word.ends_with("'s") ? word.substr(0, word.size() - 2) : word;
  if (testkit::FromUtf8(stem).size() <= kShortWord) {
    return Split(language.short_words).contains(stem);
  }
  // Compared with its ending, so leaving out a word doesn't leave out its form with 's.
  if (Split(language.left_out).contains(word)) return false;
  const std::string_view abbreviation = WithoutEnding(word);
  return !IsInCapitals(abbreviation, language) || HasOnly(abbreviation, kLikeDigits);
}

std::vector<std::string> ReadWords(const Language& language) {
  std::set<std::string> words;
  const std::set<std::string, std::less<>> elided = Split(language.elided_words);
  const bool writes_ligature = language.alphabet.find("œ") != std::string::npos;
  const auto add = [&](std::string_view word) {
    // Any word may follow an elided one, so it's enough to have both.
    const size_t apostrophe = word.find('\'');
    // If l is an elided word, l'eau is entered as eau. A word that ends in the apostrophe stays
    // whole, which the loop over `elided` below needs.
    if (apostrophe != word.npos && apostrophe + 1 < word.size() &&
        elided.contains(word.substr(0, apostrophe))) {
      word.remove_prefix(apostrophe + 1);
    }
    words.insert(ToCodePage(word, language.code_page));
    // French lists are written as on typewriters: coeur.
    const size_t ligature = writes_ligature ? word.find("oe") : word.npos;
    if (ligature != word.npos) {
      // Both spellings are kept, so coeur stands beside cœur.
      words.insert(ToCodePage(std::string(word).replace(ligature, 2, "œ"), language.code_page));
    }
  };
  const Words common = ReadThesaurus(language);
  for (const std::string_view path : language.word_lists) {
    for (const Forms& forms : ReadForms(path)) {
      // Asked of the headword, so that all forms of a common word may be long, even those that the
      // thesaurus doesn't have.
      const bool is_common = common.contains(forms.front());
      for (const std::string& form : forms) {
        if ((is_common || Length(form) <= language.longest_rare_word) &&
            IsLexiconWord(form, language)) {
          add(form);
        }
      }
    }
  }
  for (const std::string& word : SoundWords(ReadTexts(language), language.checker)) {
    if (IsLexiconWord(word, language)) add(word);
  }
  // The language's own lists go in without asking IsLexiconWord, which would refuse many
  // abbreviations.
  for (const std::string& word : Split(language.short_words)) add(word);
  for (const std::string& word : Split(language.names)) add(word);
  for (const std::string& word : Split(language.technical)) add(word);
  for (const std::string& word : Split(language.abbreviations)) {
    // The form with its last character replaces the one without: etc. puts out etc. The sources
    // above have to be read first, or they would bring it back.
    words.erase(word.substr(0, word.size() - 1));
    add(word);
  }
  for (const std::string& word : elided) add(word + "'");
  add(kInAllLanguages);
  for (int number = 2; number <= kLastRomanNumeral; ++number) {
    // Starting at 2 leaves out i, and the test of the size leaves out v and x, which are single
    // letters.
    const std::string numeral = RomanNumeral(number);
    if (numeral.size() > 1) add(numeral);
  }
  // Sorted by the bytes of the code page, without repeats.
  return {words.begin(), words.end()};
}

std::vector<std::string> ReadCommonWords(const Language& language, size_t most) {
  struct Candidate {
    std::string word;
    int in_texts, in_thesaurus;
  };
  const Words texts = ReadTexts(language);
  const Words thesaurus = ReadThesaurus(language);
  const auto count = [](const Words& words, const std::string& word) {
    const auto found = words.find(word);
    return found != words.end() ? found->second : 0;
  };
  std::vector<Candidate> candidates;
  for (const std::string_view path : language.word_lists) {
    for (const Forms& forms : ReadForms(path)) {
      const int in_thesaurus = count(thesaurus, forms.front());
      for (const std::string& form : forms) {
        // The texts are asked for the form itself but the thesaurus for its headword, so a form
        // that no text has may still come in by its headword.
        const int in_texts = count(texts, form);
        if (in_texts + in_thesaurus > 0 && IsLexiconWord(form, language)) {
          candidates.push_back({form, in_texts, in_thesaurus});
        }
      }
    }
  }
  std::sort(candidates.begin(), candidates.end(), [](const Candidate& a, const Candidate& b) {
    // The counts of a and b are swapped and the words aren't: higher counts come first, and equal
    // ones go by the alphabet. 5 in texts and 0 in the thesaurus comes before 4 and 9.
    return std::tie(b.in_texts, b.in_thesaurus, a.word) <
           std::tie(a.in_texts, a.in_thesaurus, b.word);
  });
  const std::set<std::string, std::less<>> elided = Split(language.elided_words);
  std::set<std::string> words;
  const auto add = [&](const std::string& word) {
    // A set, so a repeated word takes no room. Once `most` is reached nothing more goes in.
    if (words.size() < most) words.insert(word);
    // Only before a vowel or h are elided words put in front. Accented letters of this list have
    // two bytes in UTF-8, and there a char below zero shows that both are needed.
    if (std::string_view("aàeèéhiíoòóuú").find(word.substr(0, word[0] < 0 ? 2 : 1)) ==
        std::string_view::npos) {
      return;
    }
    for (const std::string& before : elided) {
      if (words.size() < most) words.insert(before + "'" + word);
    }
  };
  // Short words go first, so that they have their place before the candidates fill the list.
  for (const std::string& word : Split(language.short_words)) add(word);
  for (const Candidate& candidate : candidates) add(candidate.word);
  std::vector<std::string> result;
  // The set has put the words in order of their bytes, so the result no longer tells which is the
  // more frequent.
  for (const std::string& word : words) result.push_back(ToCodePage(word, language.code_page));
  return result;
}

std::string VietnameseWords() {
  const Words texts = ReadTexts(Vietnamese());
  std::string words;
  for (const Forms& forms : ReadForms(Vietnamese().word_lists.front())) {
    const std::string& word = forms.front();
    // Each word that the texts have is written twice, alone and with a full stop, on lines of
    // their own. The result stays in UTF-8.
    if (texts.contains(word)) words += word + '\n' + word + ".\n";
  }
  return words;
}

}  // namespace dorvane::datakit
