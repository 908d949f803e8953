// Where the page writers write to. The bytes wait here until the caller's stream takes them.
#ifndef DORVANE_ENGINE_OUTPUT_PAGE_TEXT_BUFFER_H_
#define DORVANE_ENGINE_OUTPUT_PAGE_TEXT_BUFFER_H_

#include <cstdint>
#include <string_view>

#include "engine/runtime/engine_string.h"

namespace dorvane {

class EngineStream;

// Both tell how many bytes or units were written: 0 when there is no memory, after a fatal step.
int PageTextPutByte(uint8_t byte);
int PageTextPutUnit(char16_t unit);  // the low byte first
void PageTextPut(std::string_view text);

// As printf, for short texts.
[[gnu::format(printf, 1, 2)]] void PageTextPrint(const char* format, ...);

// Bytes that were written and not taken yet.
int PageTextPending();

// Takes back what follows the first `kept` of them, to write it elsewhere.
EngineString PageTextTakeBack(int kept);

// Hands the bytes on until the stream takes no more, and returns their number.
int PageTextCopyTo(EngineStream& stream);

void PageTextBufferFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PAGE_TEXT_BUFFER_H_
