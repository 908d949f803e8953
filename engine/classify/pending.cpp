#include "engine/classify/data_reader.h"
#include "engine/classify/signature_classifier.h"
#include "engine/runtime/error.h"

namespace dorvane {

// Nothing compares letters with templates yet. A section without any is accepted.
int SignatureSectionLoad(EngineStream& stream) {
  DataReader reader(stream);
  reader.U32();
  return reader.U32() != 0 || reader.Failed() ? Result(EngineError::kBadDataFile) : 0;
}
void SignatureSectionFree() {}

}  // namespace dorvane
