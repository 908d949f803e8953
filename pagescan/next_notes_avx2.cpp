// Defines NextNotesAvx2. The build compiles this file for processors with AVX2.
#ifdef __AVX2__
#include "pagescan/print_restorer.h"
#define NextNotes NextNotesAvx2
#include "pagescan/next_notes.cpp"
#endif
