// Text that a record owns, in the engine's memory.
#ifndef DORVANE_ENGINE_RUNTIME_ENGINE_STRING_H_
#define DORVANE_ENGINE_RUNTIME_ENGINE_STRING_H_

#include <string>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

using EngineString = std::basic_string<char, std::char_traits<char>, PartitionAllocator<char>>;

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ENGINE_STRING_H_
