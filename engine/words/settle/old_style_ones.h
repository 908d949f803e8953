// The 1 of old-style figures is a bar with serifs, as low as an x. Two of them side by side look
// like an n or a u, and three like an m: "20u" is 2011.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_OLD_STYLE_ONES_H_
#define DORVANE_ENGINE_WORDS_SETTLE_OLD_STYLE_ONES_H_

#include <string>

#include "engine/classify/letter.h"

namespace dorvane {

// The ones that the letter's ink shows; empty when it's a letter.
std::string OldStyleOnesIn(const Letter& letter, bool stands_in_number);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_OLD_STYLE_ONES_H_
