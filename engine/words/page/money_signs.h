// The signs of the page's amounts, settled when all are read.
//
// Worn or small, a euro looks like a 6 or a bracket, and a pound like an E or a 1: "€27.00" would
// become 627.00. But a page rarely has more than one currency, and prints it on one side of its
// amounts: where most show a euro, the doubtful ones are euros, too.
#ifndef DORVANE_ENGINE_WORDS_PAGE_MONEY_SIGNS_H_
#define DORVANE_ENGINE_WORDS_PAGE_MONEY_SIGNS_H_

#include "engine/words/page/page_words.h"

namespace dorvane {

void SettleMoneySigns(PageWords& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_MONEY_SIGNS_H_
