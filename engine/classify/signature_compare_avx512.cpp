// Defines SignaturesNearAvx512. The build compiles this file for processors with AVX-512.
#ifdef __AVX512VBMI__
#include "engine/classify/signature_compare.h"
#define SignaturesNear SignaturesNearAvx512
#include "engine/classify/signature_compare.cpp"
#endif
