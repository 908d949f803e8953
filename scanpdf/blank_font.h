// A font that has every letter and shows none: all are blank and equally wide. Text in it can be
// searched, selected and copied over what is printed there.
#ifndef DORVANE_SCANPDF_BLANK_FONT_H_
#define DORVANE_SCANPDF_BLANK_FONT_H_

#include <cstdint>

#include "engine/output/pdf_objects.h"

namespace dorvane {

inline constexpr double kBlankLetterWidth = 0.5;  // of the font's height

// Writes the objects of the font and answers the number that pages name. Its codes are letters in
// UTF-16, the high byte first.
int32_t PutBlankFont(PdfObjects& pdf);

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_BLANK_FONT_H_
