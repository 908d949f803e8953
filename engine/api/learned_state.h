// What a document has taught the engine, its letters and its fonts, as bytes that the host keeps
// and gives back later: when it reads the next page in another session, for instance.
//
//   int size = DocStateSave();
//   DocStateRead(size, stream);    // as often as the stream needs to take them all
//   ...
//   DocStateLoad(size, stream);    // before the page
//
// The archive tells its own size in its first bytes.
#ifndef DORVANE_ENGINE_API_LEARNED_STATE_H_
#define DORVANE_ENGINE_API_LEARNED_STATE_H_

#include <cstdint>

namespace dorvane {

class EngineStream;

// Makes the archive. Its size, kOutOfMemory, or kMalformedData when it grows too large.
int DocStateSave();

// Hands on at most `most` bytes of it, and returns their number. It is gone with its last byte.
int DocStateRead(int32_t most, EngineStream& stream);

// Takes `count` bytes of an archive, at least 9 the first time. The number of bytes that are still
// missing, or an error: kMalformedData; kWrongCodePage when it was made with other recognition
// data; kNoResolutionSlot when there are pages of too many resolutions. What was sound before a
// fault counts.
int DocStateLoad(int32_t count, EngineStream& stream);

// Forgets an archive that is on its way.
void DocStateDrop();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_LEARNED_STATE_H_
