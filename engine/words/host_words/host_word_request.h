// What the host reads and answers about a word (Setting::kVerifyWordsByHost).
//
// A request stands while the interaction hook runs with TraceStepCode::kHostRequest. From inside
// the hook the host calls the functions below, in any order, and ends with HostWordSetAnswer; a
// host that doesn't leaves the word as it is. Outside of a request they answer kNotAllowed.
#ifndef DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_REQUEST_H_
#define DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_REQUEST_H_

#include <array>
#include <cstdint>

#include "engine/words/host_words/host_word_image.h"
#include "engine/words/host_words/host_word_map.h"

namespace dorvane {

class EngineStream;

// With Setting::kHostAnswersWords only kDone, kRestart, kAccept and kCancel end the word. Otherwise
// a focus goes from one group of doubtful letters to the next, and the host may move it.
enum class HostWordCode : uint32_t {
  kNextGroup = 0,
  kDone = 1,
  kGrowRight = 2,
  kGrowLeft = 3,
  kMoveRight = 4,
  kMoveLeft = 5,
  kRestart = 6,  // of the word; of whole words also the one before it
  kAccept = 7,
  kCancel = 8,
  kRewind = 9,            // no answer: the host reads and writes from the start again
  kNotTold = UINT32_MAX,  // the engine's own: the word is too long
};

struct HostWordAnswer {
  HostWordCode code = HostWordCode::kCancel;
  uint32_t value = 0;
};
static_assert(sizeof(HostWordAnswer) == 8);

// A character of the request: the low byte, and what is known of it. Words end with a space.
enum HostRequestFlag : uint32_t {
  kRequestDoubtful = 0x10000000,
  kRequestWord = 0x8000000,     // of the word itself, not of its neighbours
  kRequestLetter = 0x40000000,  // a letter of the image begins with it
  kRequestFocus = 0x20000000,
};

// --- Calls of the host ---

// Draws the word: rows of bits, 1 for ink, the highest bit first.
int HostWordGetImage(const HostWordImageRequest& request, uint32_t& size);
int HostWordReadImage(EngineStream& stream);

// Left, top, width and height of the word, the same of the letters in focus, and the zone.
int HostWordGetBoxes(std::array<uint32_t, 9>& boxes);

// 512, the number of characters, and these; 32-bit numbers all.
int HostWordReadRequest(EngineStream& stream);

// What the host reads instead: 32-bit characters of the engine's code page, ended by 0 or by the
// answer. kBadHostReply for more than 500, or more than 5 for a group of letters.
int HostWordWriteReply(EngineStream& stream);

// kBadArgument for an unknown code. Without a request, kRestart asks for the last word again.
int HostWordSetAnswer(const HostWordAnswer& answer);
int HostWordCancelAnswer();

// --- The engine's side ---

// A word with what the host has read of it already.
struct HostWordRead {
  const WordChunk* word = nullptr;
  const HostWordMap* map = nullptr;
};

// Asks the host about a word and takes what it reads into the map. The host sees the neighbours,
// too, and among them the word that it was asked about before.
HostWordAnswer HostWordRequest(const WordChunk& word, HostWordMap& map, const HostWordFocus& focus,
                               const HostWordRead& before);

bool HostWordTakeRestart();  // true once after kRestart without a request

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_HOST_WORDS_HOST_WORD_REQUEST_H_
