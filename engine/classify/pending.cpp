#include "engine/classify/adaptive_templates.h"

namespace dorvane {

// Nothing is learnt yet, so no letter has a template.
void MpdTemplateFree(MpdTemplate*) {}

}  // namespace dorvane
