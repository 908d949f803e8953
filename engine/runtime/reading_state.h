// What a file learns while a page is read, such as how figures look there, and must not take along
// to the next page. It says so behind the variable:
//
//   FigureVotes g_votes;
//   const ReadingState g_votes_state(g_votes);
#ifndef DORVANE_ENGINE_RUNTIME_READING_STATE_H_
#define DORVANE_ENGINE_RUNTIME_READING_STATE_H_

#include <utility>

namespace dorvane {

class ReadingState {
 public:
  template <typename T>
  explicit ReadingState(T& variable)
      : variable_(&variable),
        forget_([](void* learnt) { *static_cast<T*>(learnt) = T(); }),
        next_(std::exchange(first_, this)) {}
  ReadingState(const ReadingState&) = delete;
  ReadingState& operator=(const ReadingState&) = delete;

  // Before and after each reading: every such variable is as new, and has given its memory back.
  static void ForgetAll() {
    for (const ReadingState* state = first_; state != nullptr; state = state->next_) {
      state->forget_(state->variable_);
    }
  }

 private:
  static inline constinit const ReadingState* first_ = nullptr;

  void* variable_;
  void (*forget_)(void* learnt);
  const ReadingState* next_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_READING_STATE_H_
