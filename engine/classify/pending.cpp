#include "engine/classify/adaptive_templates.h"
#include "engine/classify/signature_classifier.h"
#include "engine/runtime/error.h"

namespace dorvane {

// Nothing is learnt yet, so no letter has a template.
void MpdTemplateFree(MpdTemplate*) {}

// Sections without a reader: a file that has them is refused.
int SignatureSectionLoad(EngineStream&) {
  return Result(EngineError::kBadDataFile);
}
void SignatureSectionFree() {}

}  // namespace dorvane
