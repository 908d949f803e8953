// Until the engine reads by itself, somebody else may stand in for it: tests do, to see how pages
// end, how they are cancelled, and what becomes of a page's text.
#ifndef DORVANE_ENGINE_DOCUMENT_PENDING_H_
#define DORVANE_ENGINE_DOCUMENT_PENDING_H_

#include <functional>
#include <string>

namespace dorvane {

struct RecognitionStandIn {
  std::function<void()> recognise;  // called for each run
  std::string page_text;            // written for every page; empty: the shortest text there is
};

// Null for none. It must stay until another one takes its place.
void SetRecognitionStandIn(const RecognitionStandIn* stand_in);
const RecognitionStandIn* GetRecognitionStandIn();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PENDING_H_
