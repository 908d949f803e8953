// The store of glyphs that the engine learns from the document while it reads it.
#ifndef DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_
#define DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_

namespace dorvane {

struct MpdTemplate;

void MpdTemplateFree(MpdTemplate* learnt);  // ignores null

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_ADAPTIVE_TEMPLATES_H_
