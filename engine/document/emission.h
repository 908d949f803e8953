// How recognised words get into the page-text document (page_document.h).
//
// Marks that the characters of a zone refuse are read all the same, for the sake of what stands
// beside them. Here they are taken out, when nothing else can change a character any more.
#ifndef DORVANE_ENGINE_DOCUMENT_EMISSION_H_
#define DORVANE_ENGINE_DOCUMENT_EMISSION_H_

namespace dorvane {

int EmitSessionStart();  // 0 or an error
void EmitSessionEnd();

// Reads all words of the run (LineRecReset) into the document. Ends early when
// EngineState::kCancelRequested appears.
void EmitPageText();

// Forgets where the emission stood; the page text counts as not analysed. The document outlives the
// reading and has to be told that its page ends, so this is no ReadingState.
void EmitStateReset();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_EMISSION_H_
