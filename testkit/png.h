// Writes pictures for people to look at.
#ifndef DORVANE_TESTKIT_PNG_H_
#define DORVANE_TESTKIT_PNG_H_

#include <cstdint>
#include <string>
#include <vector>

namespace dorvane::testkit {

// Each row starts a new word, its first pixel highest. At depth 1 ink is 1; at depth 32 a pixel is
// 0xRRGGBB00. The resolution is noted in the file; 0 leaves it out. Throws when the file can't be
// written.
void WritePng(const std::string& path, int width, int height, int depth,
              const std::vector<uint32_t>& words, int dpi = 0);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PNG_H_
