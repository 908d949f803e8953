#include "engine/words/page/expected_kinds.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "engine/classify/character_set.h"
#include "engine/classify/number_characters.h"
#include "engine/classify/text_characters.h"
#include "engine/words/page/look_alike_forms.h"

namespace dorvane {
namespace {

// Strokes and rings are in all numbers, but an S or a B may stand for something by itself.
bool HasLetters(std::string_view text) {
  return std::ranges::any_of(text, [](char character) {
    const std::optional<LookAlike> look = LookAlikeOf(character);
    return IsOfClass(character, kLetterClass) && (!look || look->family == kTwins);
  });
}

// Others than 1 and 0, which may be letters themselves.
bool HasFigures(std::string_view text) {
  return std::ranges::any_of(text, [](char character) {
    return IsFigure(character) && character != '0' && character != '1';
  });
}

// The words that a word is compared with: with figures, or with nothing that isn't like one.
using Peers = EngineVector<std::string_view>;

bool MayBePeer(std::string_view text) {
  return HasFigures(text) || !HasLetters(text);
}

// As long, and with the same kinds of characters wherever these are clear.
bool IsBuiltAlike(std::string_view text, std::string_view peer) {
  if (text.size() != peer.size()) return false;
  for (size_t place = 0; place < text.size(); ++place) {
    const char character = text[place];
    if (!LookAlikeOf(character) && (IsFigure(character) != IsFigure(peer[place]) ||
                                    IsCapital(character) != IsCapital(peer[place]))) {
      return false;
    }
  }
  return true;
}

std::string KindsOf(std::string_view text, Peers peers) {
  constexpr int kFewest = 2;
  std::string kinds(text.size(), ' ');
  const auto reads_as_number = [](std::string_view peer) {  // "III" does not
    return std::ranges::any_of(peer, IsFigure);
  };
  if (std::ranges::count_if(peers, reads_as_number) < kFewest ||
      std::ranges::none_of(peers, HasFigures)) {
    return kinds;
  }
  const auto is_count = [](std::string_view peer) { return std::ranges::all_of(peer, IsFigure); };
  if (HasLetters(text) ? text.size() == 1 && std::ranges::all_of(peers, is_count)
                       : std::ranges::none_of(peers, HasLetters)) {
    return std::string(text.size(), '0');
  }
  std::erase_if(peers, [text](std::string_view peer) { return !IsBuiltAlike(text, peer); });
  if (std::ssize(peers) < kFewest) return kinds;
  for (size_t place = 0; place < text.size(); ++place) {
    const auto are_alike = [&](bool (*is_of_kind)(char)) {
      const auto alike = static_cast<size_t>(std::ranges::count_if(
          peers, [&](std::string_view peer) { return is_of_kind(peer[place]); }));
      return 4 * alike >= 3 * peers.size();
    };
    if (are_alike(IsFigure)) kinds[place] = '0';
    if (are_alike(IsCapital)) kinds[place] = 'A';
  }
  return kinds;
}

// --- Lines ---

// The word before it in its line; empty without one.
std::string_view TextBefore(const EngineVector<PageWord>& words, size_t word) {
  const bool is_first = word == 0 || words[word - 1].line.top != words[word].line.top ||
                        words[word - 1].line.left != words[word].line.left;
  return is_first ? std::string_view() : words[word - 1].text;
}

std::string_view TextBehind(const EngineVector<PageWord>& words, size_t word) {
  const bool is_last = word + 1 == words.size() || TextBefore(words, word + 1).empty();
  return is_last ? std::string_view() : words[word + 1].text;
}

// --- Columns ---

// In type of one size, with the same left side, right side or middle.
bool SharesColumn(const PageWord& word, const PageWord& other) {
  const Rect &a = word.box, &b = other.box;
  const auto is_near = [&word](int32_t from, int32_t to) {
    return 2 * std::abs(from - to) <= word.x_height;
  };
  return word.zone == other.zone && 4 * std::abs(word.x_height - other.x_height) <= word.x_height &&
         (a.bottom < b.top || b.bottom < a.top) &&
         (is_near(a.left, b.left) || is_near(a.right, b.right) ||
          is_near(a.MiddleX(), b.MiddleX()));
}

// Words of a sentence, which stand as close together on both sides, are in a column by chance.
bool IsWithinSentence(const EngineVector<PageWord>& words, size_t word) {
  const int32_t widest = words[word].x_height * 5 / 4;
  return !TextBefore(words, word).empty() && !TextBehind(words, word).empty() &&
         words[word].box.left - words[word - 1].box.right <= widest &&
         words[word + 1].box.left - words[word].box.right <= widest;
}

// From the word on, up or down, to the first one of letters.
void AddColumn(const EngineVector<PageWord>& words, size_t word, int step, Peers& peers) {
  constexpr int kReach = 12;  // in heights of an x
  const PageWord& asked = words[word];
  for (size_t i = word + static_cast<size_t>(step); i < words.size();
       i += static_cast<size_t>(step)) {
    const PageWord& other = words[i];
    if (std::abs(other.line.top - asked.line.top) > kReach * asked.x_height) return;
    if (!SharesColumn(asked, other)) continue;
    if (!MayBePeer(other.text) || IsWithinSentence(words, i)) return;
    peers.push_back(other.text);
  }
}

// --- Days and litres ---

// "ler mai" and "du ler au 30 mai": the French 1er of a month, while the "Ier" of a century is an
// I.
bool IsFirstOfMonth(std::string_view before, std::string_view text, std::string_view next) {
  constexpr std::string_view kMonths[] = {"janvier",   "f\351vrier", "mars",     "avril",
                                          "mai",       "juin",       "juillet",  "ao\373t",
                                          "septembre", "octobre",    "novembre", "d\351cembre"};
  const std::optional<LookAlike> look = text.empty() ? std::nullopt : LookAlikeOf(text[0]);
  if (!look || look->family != kStrokes || text.substr(1) != "er") return false;
  while (!next.empty() && !IsLetterOrFigure(next.back())) next.remove_suffix(1);
  return (before == "du" && next == "au") || std::ranges::find(kMonths, next) != std::end(kMonths);
}

// "0.5", "1,7" and "0.33", while "7.30" may be a time: "At 7.30 I left".
bool MayCountLitres(std::string_view number) {
  const size_t point = number.find_first_of(".,");
  if (point == 0 || point >= number.size() - 1) return false;
  const bool may_be_time = number.size() - point == 3 && number[0] != '0';
  return !may_be_time && std::ranges::all_of(number.substr(0, point), IsFigure) &&
         std::ranges::all_of(number.substr(point + 1), IsFigure);
}

// "2 l of milk", while "1 of 3" may stand behind any number.
bool IsOfSomething(const EngineVector<PageWord>& words, size_t word) {
  return TextBehind(words, word) == "of" && HasLetters(TextBehind(words, word + 1));
}

// "Paint, white 5 l" with its price far behind or none, while figures in a row are no goods.
bool EndsEntryOfGoods(const EngineVector<PageWord>& words, size_t word) {
  const bool is_last = TextBehind(words, word).empty() ||
                       words[word + 1].box.left - words[word].box.right > 3 * words[word].x_height;
  return is_last && word > 0 && HasLetters(TextBefore(words, word - 1));
}

// No farther behind its number than words of a sentence stand apart. Where all characters are
// equally wide, so are the gaps between columns.
bool IsLitre(const EngineVector<PageWord>& words, size_t word) {
  const PageWord& asked = words[word];
  if (asked.text.size() != 1 || asked.is_typed) return false;
  const std::optional<LookAlike> look = LookAlikeOf(asked.text[0]);
  const std::string_view number = TextBefore(words, word);
  const bool is_counted =
      MayCountLitres(number) || (!number.empty() && std::ranges::all_of(number, IsFigure) &&
                                 (IsOfSomething(words, word) || EndsEntryOfGoods(words, word)));
  return look && look->family == kStrokes && is_counted &&
         5 * (asked.box.left - words[word - 1].box.right) <= 4 * asked.x_height;
}

// --- Shillings and pence ---

// The figures before a unit, as in "10s." and "0d."; old-style ones may read as letters: "ios.".
struct Count {
  size_t begin = 0, end = 0;  // none where these are equal
  bool is_clear = false;      // one of its figures is no letter's like
  bool has_point = false;     // behind the unit
};

Count CountOf(char unit, std::string_view text) {
  Count count;
  while (count.begin < text.size() && !IsLetterOrFigure(text[count.begin])) ++count.begin;
  count.end = count.begin;
  const auto may_be_figure = [](char character) {
    const std::optional<LookAlike> look = LookAlikeOf(character);
    return IsFigure(character) || (look && look->family != kTwins);
  };
  while (count.end < text.size() && may_be_figure(text[count.end])) {
    count.is_clear |= IsFigure(text[count.end++]);
  }
  const std::string_view behind = text.substr(count.end);
  if (!behind.starts_with(unit) || (behind.size() > 1 && IsLetterOrFigure(behind[1]))) return {};
  count.has_point = behind.substr(1).starts_with('.');
  return count;
}

// "2s. od.", but not "is id".
bool AreShillingsAndPence(std::string_view word, std::string_view next) {
  const Count shillings = CountOf('s', word), pence = CountOf('d', next);
  return shillings.begin < shillings.end && pence.begin < pence.end &&
         (shillings.is_clear || pence.is_clear || (shillings.has_point && pence.has_point));
}

// "£2 os."
bool ArePoundsAndShillings(std::string_view word, std::string_view next) {
  const Count shillings = CountOf('s', next);
  return word.size() > 1 && IsMoneySign(word[0]) && FigureLike(word[1]) != 0 &&
         shillings.begin < shillings.end && shillings.has_point;
}

std::string KindsInOldMoney(std::string_view before, std::string_view text, std::string_view next) {
  Count count;
  if (AreShillingsAndPence(text, next) || ArePoundsAndShillings(before, text)) {
    count = CountOf('s', text);
  } else if (AreShillingsAndPence(before, text)) {
    count = CountOf('d', text);
  }
  std::string kinds(text.size(), ' ');
  std::fill(kinds.begin() + count.begin, kinds.begin() + count.end, '0');
  return kinds;
}

// --- Postcodes ---

// How British ones begin: 0 is a figure, A a capital. Those that end in one are of inner London.
constexpr std::string_view kBegins[] = {"AA0", "AA00", "A0", "A00", "A0A", "AA0A"};

bool IsMadeOf(std::string_view kinds, std::string_view text) {
  return std::ranges::equal(text, kinds, [](char character, char kind) {
    return kind == '0' ? IsFigure(character) : IsCapital(character);
  });
}

// The second half of one: "8DA". It ends a line or has a mark behind it, unlike most of what looks
// so: "the PS2 ISA slot".
bool MayEndPostcode(std::string_view text, std::string_view next) {
  constexpr std::string_view kNeverInEnd = "CIKMOV";  // they are easily mistaken
  constexpr size_t kLength = 3;
  if (text.size() < kLength || (text.size() == kLength && !next.empty())) return false;
  const std::string_view letters = text.substr(1, kLength - 1);
  return IsMadeOf("AA", letters) && letters.find_first_of(kNeverInEnd) == letters.npos &&
         std::ranges::none_of(text.substr(kLength), IsLetterOrFigure);
}

// How many characters must be others for the text to be such a first half; nothing where it can't
// be one. Few districts are 0, none behind a single capital. None begins with a 0 that another
// figure follows, and none ends in an O or an I. Nor is there an I behind the first capital. What
// may be a figure is never the only capital: the 11 of "EX 11" may be a word by itself.
std::optional<int> ChangesTo(std::string_view kinds, std::string_view text) {
  if (text.size() != kinds.size()) return {};
  const auto is_in = [text](size_t place, size_t family) {
    const std::optional<LookAlike> look = LookAlikeOf(text[place]);
    return look && look->family == family;
  };
  int changes = 0;
  for (size_t place = 0; place < text.size(); ++place) {
    if (IsMadeOf(kinds.substr(place, 1), text.substr(place, 1))) continue;
    if (!LookAlikeOf(text[place])) return {};
    ++changes;
  }
  const size_t number = kinds.find('0'), last = text.size() - 1;
  const bool is_zero = is_in(number, kRounds);
  if (is_zero && (number == 1 || number < last)) return {};
  if (kinds[last] == 'A' && (is_in(last, kRounds) || is_in(last, kStrokes))) return {};
  if (kinds[1] == 'A' && is_in(1, kStrokes)) return {};
  if (number == 1 && (!IsCapital(text[0]) || is_in(0, kStrokes))) return {};
  constexpr int kSeldom = 2;
  return changes + (is_zero ? kSeldom : 0);
}

// Before a clear second half: "S016 5AB", "WIT 4JT", but not "ON THIS 2ND". Empty for no postcode.
std::string_view KindsOfPostcode(std::string_view text, std::string_view next,
                                 std::string_view behind) {
  constexpr std::string_view kOrdinals[] = {"ST", "ND", "RD", "TH"};
  if (!MayEndPostcode(next, behind) || !IsFigure(next[0]) ||
      std::ranges::find(kOrdinals, next.substr(1, 2)) != std::end(kOrdinals)) {
    return {};
  }
  std::string_view best;
  std::optional<int> fewest;
  for (const std::string_view kinds : kBegins) {
    const std::optional<int> changes = ChangesTo(kinds, text);
    if (!changes || (fewest && *changes >= *fewest)) continue;
    fewest = changes;
    best = kinds;
  }
  return best;
}

// Behind a clear first half: "SY8 IDA".
bool EndsPostcode(std::string_view before, std::string_view text, std::string_view next) {
  if (!MayEndPostcode(text, next)) return false;
  const std::optional<LookAlike> look = LookAlikeOf(text[0]);
  return look && look->family != kTwins &&
         std::ranges::any_of(kBegins,
                             [=](std::string_view kinds) { return IsMadeOf(kinds, before); });
}

// --- Weights ---

// How many characters stand before the unit of "IKG", which is a kilogram of rice.
size_t FiguresOfWeight(std::string_view text) {
  size_t figures = 0;
  while (figures < text.size() && FigureLike(text[figures]) != 0) ++figures;
  std::string_view unit = text.substr(figures);
  while (!unit.empty() && !IsLetterOrFigure(unit.back())) unit.remove_suffix(1);
  return unit == "KG" || unit == "kg" ? figures : 0;
}

}  // namespace

std::string ExpectedKindsOf(const EngineVector<PageWord>& words, size_t word) {
  const std::string_view text = words[word].text;
  if (IsLitre(words, word)) return "l";
  const std::string_view before = TextBefore(words, word), next = TextBehind(words, word);
  if (IsFirstOfMonth(before, text, next)) return "0  ";
  if (EndsPostcode(before, text, next)) return "0AA" + std::string(text.size() - 3, ' ');
  const std::string_view behind = next.empty() ? next : TextBehind(words, word + 1);
  if (const std::string_view kinds = KindsOfPostcode(text, next, behind); !kinds.empty()) {
    return std::string(kinds);
  }
  if (std::string kinds = KindsInOldMoney(before, text, next); kinds.find('0') != kinds.npos) {
    return kinds;
  }
  if (const size_t figures = FiguresOfWeight(text); figures > 0) {
    return std::string(figures, '0') + std::string(text.size() - figures, ' ');
  }
  Peers column;
  if ((text.size() == 1 || MayBePeer(text)) && !IsWithinSentence(words, word)) {
    AddColumn(words, word, -1, column);
    AddColumn(words, word, 1, column);
  }
  return KindsOf(text, column);
}

}  // namespace dorvane
