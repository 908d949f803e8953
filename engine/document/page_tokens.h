// The tokens that tell the page-text document of a page, but for its words: the page itself, its
// zones, pictures, tables, rule lines and fonts. Measures are converted from pixels here.
#ifndef DORVANE_ENGINE_DOCUMENT_PAGE_TOKENS_H_
#define DORVANE_ENGINE_DOCUMENT_PAGE_TOKENS_H_

#include <cstdint>
#include <initializer_list>

#include "engine/document/veld_builder.h"
#include "engine/zones/rule_lines.h"

namespace dorvane {

void SendToken(char tag, std::initializer_list<VeldArg> args = {});

// Pixels of the page in tenths of a millimetre.
int32_t TenthMmFromX(int32_t x);
int32_t TenthMmFromY(int32_t y);

void SendHeader();     // once for a document
void SendPageStart();  // with all zones and pictures
void SendTableGrid(int zone);

// Marks the font as used. False when recognition doesn't know it; nothing is sent then.
bool SendFontChange(int font);
void SendUsedFonts();
void ForgetUsedFonts();

// Those that are longer than a hundredth of the text, and underline no word.
void SendRuleLines(int32_t text_width, int32_t text_height);
bool RuleLineInTextZone(const RuleLine& rule, bool is_horizontal);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PAGE_TOKENS_H_
