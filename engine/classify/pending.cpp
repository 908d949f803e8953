#include "engine/classify/adaptive_templates.h"
#include "engine/classify/data_reader.h"
#include "engine/classify/networks.h"
#include "engine/classify/signature_classifier.h"
#include "engine/runtime/error.h"

namespace dorvane {

// Nothing is learnt yet, so no letter has a template.
void MpdTemplateFree(MpdTemplate*) {}

// Nothing runs the networks yet. A section with the two that every file has is read past.
int NnModelLoad(EngineStream& stream) {
  constexpr int kOnlyTwoNets = 101;
  DataReader reader(stream);
  if (reader.U16() != kOnlyTwoNets) return Result(EngineError::kBadDataFile);
  for (int net = 0; net < 2; ++net) {
    int outputs = 0;
    const int layers = reader.U8();
    reader.U8();
    for (int layer = 0; layer < layers; ++layer) {
      reader.U8();
      const int inputs = reader.U8();
      outputs = reader.U8();
      for (int i = 0; i < outputs + inputs * outputs; ++i) reader.U8();
      reader.U16();
    }
    for (int i = 0; i < outputs; ++i) reader.U8();
  }
  return reader.Failed() ? Result(EngineError::kBadDataFile) : 0;
}

// Nothing compares letters with templates yet. A section without any is accepted.
int SignatureSectionLoad(EngineStream& stream) {
  DataReader reader(stream);
  reader.U32();
  return reader.U32() != 0 || reader.Failed() ? Result(EngineError::kBadDataFile) : 0;
}
void NnModelFree() {}
void SignatureSectionFree() {}

}  // namespace dorvane
