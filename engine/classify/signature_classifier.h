// The classifier that compares a letter's small normalised image with templates.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_

namespace dorvane {

class EngineStream;

int SignatureSectionLoad(EngineStream& stream);
void SignatureSectionFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_CLASSIFIER_H_
