// The life of the engine: started once, then a session for every page or for many.
//
//   D_StartupIcr({{StartupProperty::kMemoryBudget, budget}});
//   D_StartSession();
//     D_ResetAcquisition ... D_LoadImage ... D_ResetRecognition ... D_Recognize ... D_GetPageText
//     EndPage();
//   EndSession();
//   EngineShutdown();
//
// All calls answer 0 or an EngineError; kNotAllowed for a call in the wrong place.
//
// The engine has many more calls than a page needs. Each is made by whoever uses the engine, also
// when nothing in this repository does. They stand with what they work on:
//
//   engine/api/session.h                 the engine's life, sessions, pages
//   engine/api/acquisition.h             images in: loading, preparing, skew, thumbnail
//   engine/api/recognition.h             recognition of all zones or of some
//   engine/api/page_text.h               page text out, and back in
//   engine/api/format_streams.h          what a document has taught of its format,
//   engine/api/learned_state.h           ... and of its letters and fonts
//   engine/api/memory_use.h              the memory budget
//   engine/runtime/settings.h            SettingsSetList, SettingsGetList
//   engine/runtime/status.h              StatusGetList
//   engine/runtime/trace.h               SetInteractionHook: progress, and the chance to stop
//   engine/runtime/word_event.h          WordEventGet: single words while recognition runs
//   engine/words/host_words/host_word_request.h  HostWord...: words that the caller may mend
//   engine/classify/recognition_data.h   LoadRecognitionData, LoadLexiconFile ...
//   engine/classify/languages.h          CreateLanguageSet
//   engine/classify/lexicon_sets.h       the languages, lexicons and characters of a zone
//   engine/classify/lexicon_registry.h   AddLexiconWord, UserLexiconCommit: the caller's words
//   engine/zones/zone_calls.h            zones
//   engine/prep/page_split.h             PageSplit...: two pages on one image
//   engine/output/picture_export.h       the pictures of zones
//   engine/output/html_parts.h           HtmlIndexPageWrite: the index of a document's pages
//   engine/layout/document_layout.h      RunDocumentLayout: the reading order of a page's text
#ifndef DORVANE_ENGINE_API_SESSION_H_
#define DORVANE_ENGINE_API_SESSION_H_

#include "engine/runtime/property.h"

namespace dorvane {

// An engine that could not be started is as if it had never been tried.
int D_StartupIcr(PropertyRequests properties);

// Takes the engine down whatever it is doing. With a session open it still answers kNotAllowed.
int EngineShutdown();

// Recognition data stays loaded from session to session.
int D_StartSession();
int EndSession();

// Forgets the page, its zones' lines and its text. The zones stay.
int EndPage();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_SESSION_H_
