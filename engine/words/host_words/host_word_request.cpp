/*
 * Holds the one exchange with the host that can stand at a time. HostWordRequest packs the word
 * and its neighbours into bytes, sets kHostExchangePending and runs the trace step; within it the
 * host's calls read those bytes, draw the picture and fill the reply buffer, all through
 * g_exchange. An answer clears the flag, which shuts these calls again. Back in HostWordRequest
 * the reply goes into the map in place of the letters in focus, and the pointer to the word is
 * dropped.
 */
#include "engine/words/host_words/host_word_request.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/runtime/error.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"
#include "engine/words/host_words/host_word_image.h"

namespace dorvane {
namespace {

constexpr int kNotAllowed = Result(EngineError::kNotAllowed);
constexpr size_t kUnit = sizeof(uint32_t);
constexpr uint32_t kRequestHeader = 512;
// Counts the space after each word too; the two numbers of the header come on top.
constexpr size_t kLongestRequest = 499;
// At four bytes a character, 500 characters for a whole word and 5 for a group.
constexpr size_t kMostReplyBytes = 2000, kMostGroupReplyBytes = 20;

// Bytes that the host takes in pieces.
struct Outgoing {
  void Send(EngineStream& stream) {
    const auto left = static_cast<int32_t>(bytes.size() - sent);
    // What Write returns moves the start of the next piece, so a host with a small buffer can call
    // again for the rest.
    if (left > 0) sent += stream.Write(bytes.data() + sent, 1, left);
  }

  EngineVector<uint8_t> bytes;
  size_t sent = 0;
};

struct {
  const WordChunk* word = nullptr;  // while a request stands
  HostWordFocus focus;
  Outgoing request;
  Outgoing image;
  std::array<uint8_t, kMostReplyBytes> reply;
  size_t reply_size = 0;
  HostWordAnswer answer;
  bool has_restart = false;
} g_exchange;
const ReadingState g_exchange_state(g_exchange);

bool IsOpen() {
  return StateHasAny(EngineState::kHostExchangePending);
}

bool AnswersWholeWords() {
  return SettingGet(Setting::kHostAnswersWords) == 1;
}

// ---- The request ----

using Characters = EngineVector<uint32_t>;

uint32_t FlagIf(bool is_set, HostRequestFlag flag) {
  return is_set ? uint32_t{flag} : 0;
}

// For the word that the host has read before: its characters come from the map, as the answer is
// not in the letters yet.
void AddEntries(std::span<const HostWordEntry> entries, Characters& characters) {
  for (const HostWordEntry& entry : entries) {
    if (entry.character == kRejectedCode) continue;
    characters.push_back(entry.character | FlagIf(entry.is_doubtful, kRequestDoubtful));
  }
}

void AddReadings(const WordChunk& word, Characters& characters) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr) continue;
    const bool is_doubtful = letter->HasFlags(kSuspect) || guess->FirstCode() <= kRejectedCode;
    for (const char character : guess->Text()) {
      if (character == kRejectedCode) continue;
      characters.push_back(static_cast<uint8_t>(character) | FlagIf(is_doubtful, kRequestDoubtful));
    }
  }
}

void AddAskedWord(const HostWordMap& map, const HostWordFocus& focus, Characters& characters) {
  // An entry numbered 0 belongs to the letter before it, so the last number is carried along. If
  // "hi" stands for letter 1 in focus, both characters get kRequestFocus, but only the h gets
  // kRequestLetter.
  int letter = 0;
  for (const HostWordEntry& entry : map.entries()) {
    if (entry.letter != 0) letter = entry.letter;
    characters.push_back(
        entry.character | kRequestWord | FlagIf(entry.is_doubtful, kRequestDoubtful) |
        FlagIf(entry.letter != 0, kRequestLetter) | FlagIf(focus.Has(letter), kRequestFocus));
  }
}

// Three words of the line, this one as far behind as there are words before it.
const WordChunk* FirstOfThree(const WordChunk& word) {
  const WordChunk* first = &word;
  // With two words before it the word comes last of the three, with one in the middle, with none
  // first.
  for (int i = 0; i < 2 && first->previous != nullptr; ++i) first = first->previous;
  return first;
}

bool HostWordBuildRequest(const WordChunk& word, const HostWordMap& map, const HostWordFocus& focus,
                          const HostWordRead& before) {
  Characters characters;
  const WordChunk* other = FirstOfThree(word);
  for (int i = 0; i < 3 && other != nullptr; ++i, other = other->next) {
    // This test comes first because AskAgain asks about the waiting word itself: that is then also
    // before.word, and its new map has to win over the old one.
    if (other == &word) {
      AddAskedWord(map, focus, characters);
    } else if (other == before.word) {
      AddEntries(before.map->entries(), characters);
    } else {
      AddReadings(*other, characters);
    }
    characters.push_back(' ');
  }
  // Too long with its neighbours, the word goes out alone; if even that exceeds 499 characters,
  // there is no request.
  if (characters.size() > kLongestRequest) {
    characters.clear();
    AddAskedWord(map, focus, characters);
    characters.push_back(' ');
  }
  if (characters.size() > kLongestRequest) return false;
  const uint32_t header[] = {kRequestHeader, static_cast<uint32_t>(characters.size())};
  EngineVector<uint8_t>& bytes = g_exchange.request.bytes;
  // The word "ab" alone makes 3 characters with its space, so 8 + 3 * 4 = 20 bytes.
  bytes.resize(sizeof header + characters.size() * kUnit);
  std::memcpy(bytes.data(), header, sizeof header);
  std::memcpy(bytes.data() + sizeof header, characters.data(), characters.size() * kUnit);
  return true;
}

void Rewind() {
  g_exchange.request.sent = 0;
  g_exchange.reply_size = 0;
}

// Stops at a 0, or before a last piece of fewer than four bytes. Only the low byte counts, so the
// host may send back characters of the request with their flags still set.
EngineVector<uint8_t> ReplyCharacters() {
  EngineVector<uint8_t> characters;
  for (size_t at = 0; at + kUnit <= g_exchange.reply_size; at += kUnit) {
    uint32_t character;
    std::memcpy(&character, g_exchange.reply.data() + at, kUnit);
    const auto code = static_cast<uint8_t>(character);
    if (code == 0) break;
    characters.push_back(code);
  }
  return characters;
}

// ---- Boxes ----

struct Boxes {
  Rect word = kUnknownBox;
  Rect focus = kUnknownBox;
};

Boxes BoxesOfLetters() {
  Boxes boxes;
  int number = 0;
  for (const Letter* letter = g_exchange.word->letters; letter != nullptr; letter = letter->next) {
    const Rect box = BoxOnPage(*g_exchange.word, letter->box);
    BoxUnion(boxes.word, box);
    if (g_exchange.focus.Has(++number)) BoxUnion(boxes.focus, box);
  }
  return boxes;
}

}  // namespace

// ---- Calls of the host ----

int HostWordGetImage(const HostWordImageRequest& request, uint32_t& size) {
  if (!IsOpen()) return kNotAllowed;
  size = 0;
  const auto is_possible = [](int32_t side) { return side >= 0 && side <= kMaxPageSide; };
  // Either both sides are 0 or neither is: 10 rows with 0 columns are refused.
  if (!is_possible(request.rows) || !is_possible(request.columns) ||
      (request.rows == 0) != (request.columns == 0)) {
    return Result(EngineError::kBadArgument);
  }
  // Emptied first, so that the new picture is read from its start.
  g_exchange.image = {};
  const int error = CallResult([&request] {
    HostWordRenderImage(*g_exchange.word, g_exchange.focus, request, g_exchange.image.bytes);
    return 0;
  });
  size = static_cast<uint32_t>(g_exchange.image.bytes.size());
  return error;
}

int HostWordReadImage(EngineStream& stream) {
  if (!IsOpen()) return kNotAllowed;
  g_exchange.image.Send(stream);
  // Once read to the end the picture is dropped, and further calls write nothing until
  // HostWordGetImage draws another.
  if (g_exchange.image.sent == g_exchange.image.bytes.size()) g_exchange.image = {};
  return 0;
}

int HostWordGetBoxes(std::array<uint32_t, 9>& boxes) {
  if (!IsOpen()) return kNotAllowed;
  const Boxes found = BoxesOfLetters();
  size_t i = 0;
  for (const Rect& box : {found.word, found.focus}) {
    for (const int32_t value : {box.left, box.top, box.Width(), box.Height()}) {
      boxes[i++] = static_cast<uint32_t>(value);
    }
  }
  boxes[i] = g_exchange.word->zone_id;
  return 0;
}

int HostWordReadRequest(EngineStream& stream) {
  if (!IsOpen()) return kNotAllowed;
  g_exchange.request.Send(stream);
  return 0;
}

int HostWordWriteReply(EngineStream& stream) {
  if (!IsOpen()) return kNotAllowed;
  const size_t most = AnswersWholeWords() ? kMostReplyBytes : kMostGroupReplyBytes;
  // The room is that of the whole buffer, even for a group, where 24 bytes are read and then
  // refused as more than 20. A refused piece is not counted, so the pieces before it stand.
  const size_t room = g_exchange.reply.size() - g_exchange.reply_size;
  const uint32_t count = room == 0 ? 0
                                   : stream.Read(g_exchange.reply.data() + g_exchange.reply_size, 1,
                                                 static_cast<int32_t>(room));
  if (g_exchange.reply_size + count > most || !stream.AtEnd()) {
    return Result(EngineError::kBadHostReply);
  }
  g_exchange.reply_size += count;
  return 0;
}

int HostWordSetAnswer(const HostWordAnswer& answer) {
  if (!IsOpen()) {
    // Without a request a restart is only noted here; HostWordExchangeRun picks it up.
    const bool may_restart =
        answer.code == HostWordCode::kRestart && SettingGet(Setting::kVerifyWordsByHost) != 0;
    if (!may_restart) return kNotAllowed;
    g_exchange.has_restart = true;
    return 0;
  }
  if (answer.code > HostWordCode::kRewind) return Result(EngineError::kBadArgument);
  if (answer.code == HostWordCode::kRewind) {
    Rewind();
    return 0;
  }
  g_exchange.answer = answer;
  // This ends the request: from here on the host's calls can neither read nor add to the reply.
  StateClear(EngineState::kHostExchangePending);
  return 0;
}

int HostWordCancelAnswer() {
  return IsOpen() ? HostWordSetAnswer({HostWordCode::kCancel}) : kNotAllowed;
}

// ---- The engine's side ----

HostWordAnswer HostWordRequest(const WordChunk& word, HostWordMap& map, const HostWordFocus& focus,
                               const HostWordRead& before) {
  g_exchange.word = &word;
  g_exchange.focus = focus;
  // Stands if the host never answers, if the request can't be built or if a cancel has been
  // requested.
  g_exchange.answer = {HostWordCode::kCancel};
  Rewind();
  if (!HostWordBuildRequest(word, map, focus, before)) {
    ReportFatalStep(FatalStepCode::kInconsistentWord);
  } else if (!StateHasAny(EngineState::kCancelRequested)) {
    // Set only around the trace step, as it opens the host's calls, and these need the word, the
    // focus and the bytes in place.
    StateSet(EngineState::kHostExchangePending);
    TraceStep(TraceStepCode::kHostRequest);
    // A host that has not answered by now has nothing to say.
    if (IsOpen()) g_exchange.reply_size = 0;
    StateClear(EngineState::kHostExchangePending);
  }
  // Runs even when nothing was asked: without a reply the letters in focus lose their doubt. The
  // caller sees the code only after this, so a reply that comes with a move of the focus counts.
  map.Answer(focus, ReplyCharacters());
  g_exchange.word = nullptr;
  g_exchange.image = {};
  return g_exchange.answer;
}

bool HostWordTakeRestart() {
  return std::exchange(g_exchange.has_restart, false);
}

}  // namespace dorvane
