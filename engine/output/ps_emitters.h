// The phrases of PostScript that the page writer's pages are made of. All go into the page-text
// buffer.
//
// A PostScript page is measured in points, from its lower left corner.
#ifndef DORVANE_ENGINE_OUTPUT_PS_EMITTERS_H_
#define DORVANE_ENGINE_OUTPUT_PS_EMITTERS_H_

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/output/picture_info.h"
#include "engine/output/standard_fonts.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct PsPoint {
  int32_t x = 0;
  int32_t y = 0;
};

int32_t PsUnits(int32_t tenths_of_millimetre);  // truncated

// A place on a page of that height, all in tenths of a millimetre.
PsPoint PsPointAt(int32_t x, int32_t y, int32_t page_height);

struct PsBox {
  PsPoint top_left, top_right, bottom_left, bottom_right;
};
PsBox PsBoxAt(const Rect& box, int32_t page_height);

// Red, green and blue, as the text says them.
using PsColour = const char*;
inline constexpr PsColour kPsBlack = "0.0 0.0 0.0", kPsRed = "1.0 0.0 0.0",
                          kPsGreen = "0.0 1.0 0.0", kPsBlue = "0.0 0.0 1.0",
                          kPsYellow = "1.0 1.0 0.0", kPsMagenta = "1.0 0.0 1.0",
                          kPsOrange = "1.0 0.5 0.0";

// --- At the start of a document: fonts with the characters of code page 1252, and VintShow, which
// fits a text into a width. ---

void PsPrologWrite();
void PsFontSetup();
void PsVintShowDefine();

// --- The page ---

void PsPageComment(int32_t page_number);
// Around what a page shows in other letters (text_encoding.h).
void PsOtherLettersBegin(std::string_view letters);
void PsOtherLettersEnd();
void PsDocumentLabel(const char* name);
// Onto a sheet. The page is in tenths of a millimetre, but shrinks with its paper.
void PsPageScale(const Rect& page, double size_on_paper);
void PsBoxOutline(const PsBox& box);
void PsRuleLine(const PsPoint& start, const PsPoint& end, int32_t width);
void PsZoneFrame(const PsBox& box, const Rect& borders, PsColour colour_afterwards);
void PsShowpage();
void PsMoveTo(const PsPoint& point);
void PsSetColour(PsColour colour);

// --- Text ---

void PsFontSelect(const StandardFont& font);
void PsRunOpen();
void PsRunClose();
void PsRunCloseFitted(int32_t right);

// --- Marks at the current point ---

void PsLabelFont();
void PsGroupMarker(int32_t number, bool is_centred);
void PsBlockMarker(int32_t number);
void PsZoneEndMark();

// --- Pictures: their rows follow, a bit for each pixel, 1 for ink ---

void PsImageMask(const PictureInfo& picture, const PsPoint& bottom_left);
void PsImageHexData(std::span<const uint8_t> rows);
void PsImageMaskEnd();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PS_EMITTERS_H_
