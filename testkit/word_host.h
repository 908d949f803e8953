// A host that is asked about words (engine/words/host_words/host_word_request.h). It looks at all
// that it can be shown and answers as its script says, in turn; behind the script's end it accepts,
// or says what it reads.
//
//   WordHost host({{HostWordCode::kNextGroup, "m"}, {HostWordCode::kDone}});
//   ... recognition runs ...
//   EXPECT_EQ(host.questions[0], "co[rn]er");
#ifndef DORVANE_TESTKIT_WORD_HOST_H_
#define DORVANE_TESTKIT_WORD_HOST_H_

#include <array>
#include <cstring>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/runtime/rect.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "engine/runtime/trace.h"
#include "engine/words/host_words/host_word_request.h"

namespace dorvane::testkit {

class WordHost {
 public:
  struct Answer {
    HostWordCode code;
    std::string text = {};  // that it reads in focus
  };

  explicit WordHost(std::vector<Answer> script = {}, bool whole_words = false)
      : script_(std::move(script)) {
    SettingSet(Setting::kVerifyWordsByHost, 1);
    SettingSet(Setting::kHostAnswersWords, whole_words);
    current_ = this;
    SetInteractionHook([](TraceStepCode code) {
      if (code == TraceStepCode::kHostRequest) current_->Look();
    });
  }
  ~WordHost() {
    SetInteractionHook(nullptr);
    SettingSet(Setting::kVerifyWordsByHost, 0);
    SettingSet(Setting::kHostAnswersWords, 0);
  }
  WordHost(const WordHost&) = delete;
  WordHost& operator=(const WordHost&) = delete;

  // The word each time, with the letters in focus in brackets; unrecognised ones are "~".
  std::vector<std::string> questions;
  std::vector<uint32_t> request;  // the last one, as it was read
  std::array<uint32_t, 9> boxes = {};
  Rect WordBox() const {
    const auto [left, top, width, height] =
        std::array{static_cast<int32_t>(boxes[0]), static_cast<int32_t>(boxes[1]),
                   static_cast<int32_t>(boxes[2]), static_cast<int32_t>(boxes[3])};
    return {left, top, left + width - 1, top + height - 1};
  }
  std::vector<uint8_t> image;
  HostWordImageRequest wanted_image;
  std::function<void()> also;  // what else it does before it answers
  std::function<std::string()> reads;

 private:
  template <typename Read>
  static std::vector<uint8_t> ReadAll(Read read) {
    std::vector<uint8_t> bytes;
    for (;;) {
      std::array<uint8_t, 100> room;
      MemStream stream(room);
      read(stream);
      std::array<uint8_t, 100> taken;
      const uint32_t count = stream.Read(taken.data(), 1, taken.size());
      bytes.insert(bytes.end(), taken.begin(), taken.begin() + count);
      if (count < taken.size()) return bytes;
    }
  }

  void Look() {
    const std::vector<uint8_t> bytes = ReadAll(HostWordReadRequest);
    request.resize(bytes.size() / 4);
    std::memcpy(request.data(), bytes.data(), bytes.size());
    questions.push_back(Question());
    HostWordGetBoxes(boxes);
    uint32_t size = 0;
    HostWordGetImage(wanted_image, size);
    image = ReadAll(HostWordReadImage);
    if (image.size() != size) questions.back() += " with a broken image";
    if (also) also();
    const Answer answer = next_ < script_.size() ? script_[next_]
                          : reads                ? Answer{HostWordCode::kDone, reads()}
                                                 : Answer{HostWordCode::kAccept};
    ++next_;
    std::vector<uint8_t> reply;
    for (const char character : answer.text) {
      reply.insert(reply.end(), {static_cast<uint8_t>(character), 0, 0, 0});
    }
    MemStream stream(reply, reply.size());
    if (!reply.empty()) HostWordWriteReply(stream);
    HostWordSetAnswer({answer.code});
  }

  std::string Question() const {
    std::string text;
    bool is_in_focus = false;
    for (size_t i = 2; i < request.size(); ++i) {
      if ((request[i] & kRequestWord) == 0) {
        if (is_in_focus) text += ']';
        is_in_focus = false;
        continue;
      }
      if (((request[i] & kRequestFocus) != 0) != is_in_focus) {
        text += is_in_focus ? ']' : '[';
        is_in_focus = !is_in_focus;
      }
      const auto character = static_cast<char>(request[i]);
      text += character <= 2 && character > 0 ? '~' : character;
    }
    return text;
  }

  static inline WordHost* current_ = nullptr;
  std::vector<Answer> script_;
  size_t next_ = 0;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_WORD_HOST_H_
