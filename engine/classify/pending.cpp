#include "engine/classify/signature_classifier.h"
#include "engine/runtime/error.h"

namespace dorvane {

// Sections without a reader: a file that has them is refused.
int SignatureSectionLoad(EngineStream&) {
  return Result(EngineError::kBadDataFile);
}
void SignatureSectionFree() {}

}  // namespace dorvane
