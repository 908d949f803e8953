// Amounts of money in the text of a word, whose figures may still read as letters: "Ll0.5O" is
// £10.50.
#ifndef DORVANE_ENGINE_WORDS_PAGE_AMOUNTS_H_
#define DORVANE_ENGINE_WORDS_PAGE_AMOUNTS_H_

#include <cstddef>
#include <string_view>

namespace dorvane {

bool EndsInCents(std::string_view amount);  // "12.50"
bool HasCents(std::string_view word);       // "12.50*"

// What stands over the columns of an account: "£'000".
bool IsUnitOfThousands(std::string_view word);

// Nothing but an amount, each of whose figures may be one: "SS.OO".
bool LooksLikeAmount(std::string_view word);

// Whether a sign may stand there: before the figures of a word, behind its cents, before thousands, or
// alone.
bool MayBeMoneySign(std::string_view word, size_t place);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_AMOUNTS_H_
