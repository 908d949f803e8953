// Defines SignaturesNearAvx2. The build compiles this file for processors with AVX2.
#ifdef __AVX2__
#include "engine/classify/signature_compare.h"
#define SignaturesNear SignaturesNearAvx2
#include "engine/classify/signature_compare.cpp"
#endif
