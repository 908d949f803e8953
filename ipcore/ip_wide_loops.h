// For functions that spend their time in loops over plain arrays of pixels, words or sums. They are
// compiled for several processors: newer ones work on two or four times as many values at a time.
// They must not allocate memory: the compiler takes it that nothing is thrown by such a function,
// and an exception from one ends the program. Not for members of classes in headers, whose forms
// the linker would take for two functions.
#ifndef DORVANE_IPCORE_IP_WIDE_LOOPS_H_
#define DORVANE_IPCORE_IP_WIDE_LOOPS_H_

#if defined(__x86_64__)
#define IP_WIDE_LOOPS [[gnu::target_clones("arch=x86-64-v4", "avx2", "default"), gnu::flatten]]
#else
#define IP_WIDE_LOOPS
#endif

#endif  // DORVANE_IPCORE_IP_WIDE_LOOPS_H_
