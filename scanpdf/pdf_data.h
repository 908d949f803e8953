// Objects of a PDF that are known as a whole before they're written.
#ifndef DORVANE_SCANPDF_PDF_DATA_H_
#define DORVANE_SCANPDF_PDF_DATA_H_

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/output/pdf_objects.h"

namespace dorvane {

// As printf. For short texts.
[[gnu::format(printf, 1, 2)]] std::string Printed(const char* format, ...);

// These answer the object's number. `fields` are those of its dictionary.
int32_t PutObject(PdfObjects& pdf, std::string_view fields);
int32_t PutData(PdfObjects& pdf, std::string_view fields, std::string_view data);
int32_t PutDeflated(PdfObjects& pdf, std::string_view fields, std::string_view data);

}  // namespace dorvane

#endif  // DORVANE_SCANPDF_PDF_DATA_H_
