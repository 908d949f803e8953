/*
 * Tells amounts by their end, a point or comma and two characters that may be figures, and from
 * that whether a money sign fits at a place in a word.
 */
#include "engine/words/page/amounts.h"

#include <algorithm>

#include "engine/classify/number_characters.h"
#include "engine/classify/text_characters.h"

namespace dorvane {
namespace {

// "Ll0.5O" is £10.50.
bool MayBeFigure(char character) {
  return FigureLike(character) != 0;
}

}  // namespace

bool EndsInCents(std::string_view amount) {
  const size_t end = amount.size();
  // At least four characters, so that `end - 4` can't wrap around: in "2.50" it's the 2.
  return end >= 4 && (amount[end - 3] == '.' || amount[end - 3] == ',') &&
         MayBeFigure(amount[end - 1]) && MayBeFigure(amount[end - 2]) &&
         MayBeFigure(amount[end - 4]);
}

bool HasCents(std::string_view word) {
  while (!word.empty() && !MayBeFigure(word.back())) word.remove_suffix(1);
  return EndsInCents(word);
}

bool IsUnitOfThousands(std::string_view word) {
  // Any first character will do, but there must be one, as `substr(1)` throws on an empty word.
  return !word.empty() && word.substr(1) == "'000";
}

bool LooksLikeAmount(std::string_view word) {
  if (!word.empty() && IsMoneySign(word[0])) word.remove_prefix(1);
  return EndsInCents(word) && std::ranges::all_of(word, [](char character) {
           return MayBeFigure(character) || character == '.' || character == ',';
         });
}

bool MayBeMoneySign(std::string_view word, size_t place) {
  // A bracket that is closed in the same word is just a bracket.
  if (word[place] == '(' && word.find(')') != word.npos) return false;
  if (word.size() == 1 || EndsInCents(word.substr(0, place))) return true;
  if (place == 0 && (IsUnitOfThousands(word) || word.substr(1) == "m")) return true;
  const auto is_mark = [](char character) { return !IsLetterOrFigure(character); };
  // Only marks may stand before the sign. A letter like a figure behind it needs cents as well:
  // "£l0.50" passes, "£load" doesn't.
  return place + 1 < word.size() && std::ranges::all_of(word.substr(0, place), is_mark) &&
         MayBeFigure(word[place + 1]) && (IsFigure(word[place + 1]) || HasCents(word));
}

}  // namespace dorvane
