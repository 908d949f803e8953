// Pages printed in dots are prepared and read with more tolerance.
#ifndef DORVANE_ENGINE_PREP_DOT_MATRIX_H_
#define DORVANE_ENGINE_PREP_DOT_MATRIX_H_

namespace dorvane {

// True from the preparation of such a page on.
bool DotMatrixFlag();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_DOT_MATRIX_H_
