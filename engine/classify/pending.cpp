#include "engine/classify/networks.h"
#include "engine/classify/signature_classifier.h"
#include "engine/runtime/error.h"

namespace dorvane {

// Sections without a reader: a file that has them is refused.
int NnModelLoad(EngineStream&) {
  return Result(EngineError::kBadDataFile);
}
int SignatureSectionLoad(EngineStream&) {
  return Result(EngineError::kBadDataFile);
}
void NnModelFree() {}
void SignatureSectionFree() {}

}  // namespace dorvane
