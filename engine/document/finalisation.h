// What recognition has left, or page text has brought, becomes the page that the writers write.
#ifndef DORVANE_ENGINE_DOCUMENT_FINALISATION_H_
#define DORVANE_ENGINE_DOCUMENT_FINALISATION_H_

namespace dorvane {

enum class Finalisation { kAnalysis, kOutput };

// Finds paragraphs, columns, tables and fonts. Ends early when EngineState::kOutputCloseRequested
// appears.
void FinalizePageDocument(Finalisation purpose);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FINALISATION_H_
