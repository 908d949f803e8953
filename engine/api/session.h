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
