// What a page writer has written.
#ifndef DORVANE_TESTKIT_PAGE_TEXT_TAKEN_H_
#define DORVANE_TESTKIT_PAGE_TEXT_TAKEN_H_

#include <string>
#include <vector>

#include "engine/output/page_text_buffer.h"
#include "engine/runtime/stream.h"

namespace dorvane::testkit {

// The buffer gets its full size from PageTextPending() before the stream is laid over it, and the
// string is made only after PageTextCopyTo has run.
inline std::string TakePageText() {
  std::vector<uint8_t> bytes(static_cast<size_t>(PageTextPending()));
  MemStream stream(bytes);
  PageTextCopyTo(stream);
  return {bytes.begin(), bytes.end()};
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PAGE_TEXT_TAKEN_H_
