// Defines NextNotesAvx512. The build compiles this file for processors with AVX-512.
#ifdef __AVX512VNNI__
#include "pagescan/print_restorer.h"
#define NextNotes NextNotesAvx512
#include "pagescan/next_notes.cpp"
#endif
