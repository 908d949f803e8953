// Builds the page-text document from tagged page text, byte by byte: records become tokens
// (veld_builder.h), and what stands between them is the recognised text. It reads what
// OutputFormat::kVeldColumns writes.
//
// The text may come in pieces that end anywhere. It comes from outside: whatever is wrong in a
// record is reported as a fatal step, and reading goes on with the next byte.
#ifndef DORVANE_ENGINE_DOCUMENT_VELD_TEXT_READER_H_
#define DORVANE_ENGINE_DOCUMENT_VELD_TEXT_READER_H_

#include <cstdint>

namespace dorvane {

void VeldTextReaderReset();       // before a new text
bool VeldTextRead(uint8_t byte);  // true when this byte completes the page

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_VELD_TEXT_READER_H_
