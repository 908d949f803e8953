// The engine calls for what a document has learnt of its format (engine/document/format_text.h):
//
//   FaExportStart(0);        // makes the text
//   FaExportRead(stream);    // as often as the stream needs to take it all
//   ...
//   FaStateLoad(stream);     // in another session, before its first page
#ifndef DORVANE_ENGINE_API_FORMAT_STREAMS_H_
#define DORVANE_ENGINE_API_FORMAT_STREAMS_H_

namespace dorvane {

class EngineStream;

// What the next text holds: 0 the plain text, 1 with other names that paragraphs may have, 2 with
// the engine's own part, which alone can be loaded again; -1 the same as before. A text that waits
// is dropped. 0 or kBadArgument.
int ExportModeSelect(int mode);

// The size of the text, or an error.
int FaExportStart(int mode);

// The number of bytes that the stream has taken, kNothingToOutput without a text. The text is gone
// with its last byte.
int FaExportRead(EngineStream& stream);
void ExportRewind();  // begins again with the first byte, if the text is still there
void FaExportDrop();

// 0, or kMalformedData: then all is as it was before the call.
int FaStateLoad(EngineStream& stream);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_FORMAT_STREAMS_H_
