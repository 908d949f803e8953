// A PDF file around the texts of its pages: fonts, page objects, pictures and the table that tells
// where everything lies. The caller puts it together in one stream:
//
//   PdfDocumentBegin(stream, PdfStart::kFile);  // kPage for each further page
//   D_GetPageText(stream, {.format = OutputFormat::kPdf});
//   PdfPagePicturesWrite(stream);
//   PdfPageResourcesWrite(stream);
//   ...
//   PdfDocumentEnd(stream);
//
// Places in the file are counted, so nothing else may be written into the stream. What has been
// written is known until the session ends.
#ifndef DORVANE_ENGINE_OUTPUT_PDF_DOCUMENT_H_
#define DORVANE_ENGINE_OUTPUT_PDF_DOCUMENT_H_

#include <cstdint>

namespace dorvane {

class EngineStream;
struct PictureInfo;

enum class PdfStart { kFile, kPage };

// These answer 0, or kShortTransfer when the stream doesn't take everything: the file is spoilt.
// kNothingToOutput: the document has no page.
int PdfDocumentBegin(EngineStream& stream, PdfStart start);
int PdfPagePicturesWrite(EngineStream& stream);  // the page's picture zones
int PdfPageResourcesWrite(EngineStream& stream);
int PdfDocumentEnd(EngineStream& stream);

// Any other picture, where PdfPagePicturesWrite stands. kPictureCodingUnsupported, before anything
// is written, for what PDF readers cannot decode. A picture in PictureCompression::kGroup4 must be
// a single strip.
int PdfImageFromStream(EngineStream& encoded, const PictureInfo& picture, EngineStream& stream);

void PdfDocumentFree();

// --- For the page writer: around what it writes into the page-text buffer ---

void PdfContentBegin();
void PdfContentEnd();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PDF_DOCUMENT_H_
