#include "engine/prep/dot_matrix.h"

namespace dorvane {

// Nothing looks for dotted print yet.
bool DotMatrixFlag() {
  return false;
}

}  // namespace dorvane
