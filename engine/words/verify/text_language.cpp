#include "engine/words/verify/text_language.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <iterator>
#include <string>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"

namespace dorvane {
namespace {

constexpr int kEnough = 12, kMany = 48;  // words
constexpr int kShortest = 3;

// Of the latest words.
struct WordCounts {
  void Add(bool is_known, bool is_mixed) {
    if (all == kMany) *this = {all / 2, known / 2, mixed / 2};
    ++all;
    known += is_known;
    mixed += is_mixed;
  }

  int all = 0;
  int known = 0;
  int mixed = 0;
};
WordCounts g_ordinary, g_words;
const ReadingState g_ordinary_state(g_ordinary), g_words_state(g_words);

// Of small letters, and maybe a capital in front and a mark behind: no name in capitals, no number.
bool IsOrdinary(const WordChunk& word) {
  int letters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kLetterClass) &&
        (letters == 0 || FirstReadingIs(letter, kSmallLetter))) {
      ++letters;
    } else if (letter->next != nullptr) {
      return false;
    }
  }
  return letters >= kShortest;
}

// Of three letters and figures at least.
bool IsLongEnough(const WordChunk& word) {
  int characters = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    characters += FirstReadingIs(letter, kLetterOrDigit);
  }
  return characters >= kShortest;
}

// Whether a capital or a figure stands behind a small letter.
bool IsMixed(const WordChunk& word) {
  bool follows_small = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!FirstReadingIs(letter, kLetterOrDigit)) continue;
    const bool is_small = FirstReadingIs(letter, kSmallLetter);
    if (follows_small && !is_small) return true;
    follows_small = is_small;
  }
  return false;
}

// Worn letters are misread, so that an unknown word of them tells nothing of its language.
bool IsClear(const WordChunk& word) {
  constexpr int kFair = 600;
  int letters = 0, fair = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    fair += letter->guesses != nullptr && letter->guesses->confidence >= kFair;
  }
  return 4 * fair >= 3 * letters;
}

// --- Which language it is ---

// What most pages hold, as it reads in English, but in small letters without accents: "cua" stands
// for "của", and "3to" for "это". English itself comes first.
constexpr struct {
  std::string_view language, words;
} kCommonWords[] = {
    {"english",
     " the and of that for with this are be from you not by have which was his they has will "},
    {"german",
     " der die das und ist nicht mit von den dem ein eine zu auf sich auch wird werden im bei"
     " nach oder sie aus wir einen sind zum ihre "},
    {"french",
     " le les des est une dans pour que qui pas sur par vous du et au avec sont ce cette plus"
     " ou un aux votre nous il elle ne "},
    {"spanish",
     " el los las una del que por con para es se su como al este esta son en de la un puede mas"
     " sin sus lo cuando "},
    {"italian",
     " il di che per una con non del della sono gli le nel da si alla questo un la piu come dei"
     " delle al anche ha essere lo "},
    {"dutch",
     " het een van en niet dat zijn op voor met te aan wordt bij ook naar maar om deze de uit"
     " dan kan als worden heeft uw "},
    {"swedish",
     " och att det som inte ar en pa av med den till om har kan du eller fran ett de var vi vid"
     " ska efter "},
    {"norwegian",
     " og det som ikke er en pa av med den til har kan du eller fra ble etter hva et deg vi de"
     " ved noen hun skal "},
    {"danish",
     " og det som ikke er en pa af med den til har kan du eller fra blev efter hvad et dig vi"
     " de ved nogle hun skal "},
    {"finnish",
     " ja on ei ole se etta oli kun tai myos kuin voi ovat joka mutta niin sen han jos mita"
     " kanssa vain voit tama sita jotka ennen "},
    {"portuguese",
     " os da dos das em nao para com uma um que por se na ao mais de ou sao como pelo foi sua"
     " seu ser esta "},
    {"catalan",
     " el la els les de del que per amb una es un al aquest mes com son pot dels en si aquesta"
     " als ha seva "},
    {"vietnamese",
     " va cua la co trong khong cho cac duoc mot nguoi khi nay tin coa tren nhung voi toi"
     " den ban hoac tu "},
    {"polish",
     " nie jest sie sic oraz przez dla ze na do od jak po za ale czy lub przy tym to ich tego"
     " moze jako sa byc pod nr w dnia razem ul zt "},
    {"czech",
     " je na se ze to pro jako nebo by ale ktere ne jsou si za od pri bylo do po tak jeho ve"
     " podle byl aby jen "},
    {"hungarian",
     " az es nem hogy egy is ez meg van de csak mint volt ha el kell vagy ki ezt sem nincs"
     " szerint lehet "},
    {"romanian",
     " si de la cu nu pe un este care sa din pentru mai ce sau fi ca sunt prin se ale au lui"
     " acest poate dupa "},
    {"turkish",
     " bir ve bu icin ile da de olarak daha ne gibi cok olan en sonra kadar var degil ise veya"
     " ya bunu "},
    {"latvian",
     " un ir no ar uz par ka kas vai tas bet to nav lai pie var ja tika so kad pec ari lidz nr"
     " ne es "},
    {"greek",
     " va kai kal tou tov ta ano eival hou nou touc tic oti otav eva exel exei otov ylo oev tig "},
    {"russian",
     " 3to 9to ot oh ho tak ero hto qto 6bi bbi 6bitb hx bot kak bce 3toro 3tofo onh ohh k13 h3"
     " hi ki hix he ha to "},
};

struct CommonWord {
  std::string_view text;
  uint8_t language, place;  // in its row
};

// Calls `add` with each of them, once a language.
template <typename Add>
constexpr void VisitCommonWords(Add add) {
  for (size_t language = 0; language < std::size(kCommonWords); ++language) {
    const std::string_view row = kCommonWords[language].words;
    for (size_t place = 0; place + 1 < row.size();) {
      const size_t end = row.find(' ', place + 1);
      if (row.find(row.substr(place, end + 1 - place)) == place) {
        add(CommonWord{row.substr(place + 1, end - place - 1), static_cast<uint8_t>(language),
                       static_cast<uint8_t>(place)});
      }
      place = end;
    }
  }
}

constexpr size_t kCommonWordCount = [] {
  size_t count = 0;
  VisitCommonWords([&count](const CommonWord&) { ++count; });
  return count;
}();

// In many types an l reads as an I before the whole page tells what it is.
constexpr bool IsBefore(std::string_view a, std::string_view b) {
  const auto as_read = [](char character) { return character == 'l' ? 'i' : character; };
  return std::ranges::lexicographical_compare(a, b, std::less(), as_read, as_read);
}

constexpr auto kCommonWordsByText = [] {
  std::array<CommonWord, kCommonWordCount> words = {};
  size_t count = 0;
  VisitCommonWords([&](const CommonWord& word) { words[count++] = word; });
  std::ranges::sort(words, IsBefore, &CommonWord::text);
  return words;
}();

// For each language, the places in its row of those that were read.
using CommonWordsRead = std::array<std::bitset<256>, std::size(kCommonWords)>;
CommonWordsRead g_common_words;  // outlasts the reading, as it's asked for behind it

void NoteCommonWord(const WordChunk& word) {
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (!FirstReadingIs(letter, kLetterOrDigit)) continue;  // "nie,"
    for (const char character : letter->Text()) {
      const int plain = CharPlainLetter(static_cast<uint8_t>(character));
      text += plain == '0' ? 'o' : static_cast<char>(plain);
    }
  }
  const std::string_view read = text;
  for (const CommonWord& common :
       std::ranges::equal_range(kCommonWordsByText, read, IsBefore, &CommonWord::text)) {
    g_common_words[common.language].set(common.place);
  }
}

}  // namespace

// Of worn English text nearly all words are known, too.
bool LexiconsKnowLanguage() {
  constexpr int kLeastShare = 4;
  return g_ordinary.all < kEnough || kLeastShare * g_ordinary.known >= g_ordinary.all;
}

bool TextIsOfOtherAlphabet() {
  constexpr int kHardlyAny = 16, kOften = 3;  // one word of so many
  return g_words.all >= kEnough && kHardlyAny * g_words.known < g_words.all &&
         kOften * g_words.mixed > g_words.all;
}

std::string_view TakeOtherLanguage() {
  constexpr size_t kFewest = 5;  // different words; names and receipts have up to four
  const CommonWordsRead read = std::exchange(g_common_words, {});
  std::array<std::pair<size_t, std::string_view>, std::size(kCommonWords)> languages;
  for (size_t i = 0; i < read.size(); ++i) {
    languages[i] = {read[i].count(), kCommonWords[i].language};
  }
  const size_t english = languages[0].first;
  std::ranges::sort(languages, std::greater());
  const auto [most, language] = languages[0];
  const bool is_clear = most >= kFewest && most > languages[1].first && most > 2 * english;
  return is_clear ? language : "";
}

void NoteWordOfText(const WordChunk& word, bool is_known) {
  NoteCommonWord(word);
  if (IsOrdinary(word) && (is_known || IsClear(word))) g_ordinary.Add(is_known, false);
  if (IsLongEnough(word)) g_words.Add(is_known, IsMixed(word));
}

}  // namespace dorvane
