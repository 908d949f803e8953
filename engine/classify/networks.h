// The neural networks of the recognition data.
#ifndef DORVANE_ENGINE_CLASSIFY_NETWORKS_H_
#define DORVANE_ENGINE_CLASSIFY_NETWORKS_H_

namespace dorvane {

class EngineStream;

int NnModelLoad(EngineStream& stream);
void NnModelFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NETWORKS_H_
