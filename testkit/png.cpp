/*
 * Hands the words to a Leptonica picture and has it write the PNG; the unique_ptr frees the
 * picture also when an error is thrown.
 */
#include "testkit/png.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace dorvane::testkit {

void WritePng(const std::string& path, int width, int height, int depth,
              const std::vector<uint32_t>& words, int dpi) {
  const auto destroy = [](PIX* pix) { pixDestroy(&pix); };
  const std::unique_ptr<PIX, decltype(destroy)> pix(pixCreate(width, height, depth), destroy);
  if (pix == nullptr) throw std::runtime_error("no picture of this size for " + path);
  pixSetResolution(pix.get(), dpi, dpi);
  // Nothing checks the length here: the words must fit the picture's own rows, which take 2 words
  // each at 45 pixels of depth 1.
  std::copy(words.begin(), words.end(), pixGetData(pix.get()));
  if (pixWrite(path.c_str(), pix.get(), IFF_PNG) != 0) {
    throw std::runtime_error("can't write " + path);
  }
}

}  // namespace dorvane::testkit
