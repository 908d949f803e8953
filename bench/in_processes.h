// Does a piece of work many times over, on all cores: the engine reads one page at a time, so each
// piece has a process of its own.
#ifndef DORVANE_BENCH_IN_PROCESSES_H_
#define DORVANE_BENCH_IN_PROCESSES_H_

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <exception>
#include <iostream>
#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace dorvane {

struct CloseAnswer {
  void operator()(std::FILE* file) const { std::fclose(file); }
};
using AnswerFile = std::unique_ptr<std::FILE, CloseAnswer>;

// Answers the new process, whose work(i) goes to the file.
template <class Work>
pid_t StartProcess(const Work& work, size_t i, std::FILE* answer) {
  std::cout.flush();
  const pid_t process = fork();
  if (process < 0) throw std::runtime_error("can't start a process");
  if (process > 0) return process;
  bool is_done = false;
  try {
    const std::string text = work(i);
    is_done =
        std::fwrite(text.data(), 1, text.size(), answer) == text.size() && std::fflush(answer) == 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
  }
  _exit(is_done ? 0 : 1);
}

inline std::string ContentOf(std::FILE* file) {
  std::string content(static_cast<size_t>(std::max(0L, std::ftell(file))), '\0');
  std::rewind(file);
  content.resize(std::fread(content.data(), 1, content.size(), file));
  return content;
}

// Hands the string that `work(i)` answers to `take(i, answer)`, for each i below `count` and in
// their order. Work that fails has no answer.
template <class Work, class Take>
void DoInProcesses(size_t count, const Work& work, const Take& take) {
  const size_t most = std::max(1U, std::thread::hardware_concurrency());
  std::map<pid_t, size_t> running;
  std::vector<AnswerFile> files(count);
  std::vector<bool> has_ended(count), has_failed(count);
  for (size_t next = 0, taken = 0; taken < count;) {
    if (next < count && running.size() < most) {
      files[next].reset(std::tmpfile());
      if (!files[next]) throw std::runtime_error("can't write a temporary file");
      running[StartProcess(work, next, files[next].get())] = next;
      ++next;
      continue;
    }
    int status = 0;
    const auto ended = running.find(wait(&status));
    if (ended == running.end()) continue;
    has_ended[ended->second] = true;
    has_failed[ended->second] = status != 0;
    running.erase(ended);
    for (; taken < count && has_ended[taken]; ++taken) {
      std::fseek(files[taken].get(), 0, SEEK_END);
      take(taken, has_failed[taken] ? std::nullopt : std::optional(ContentOf(files[taken].get())));
      files[taken].reset();
    }
  }
}

}  // namespace dorvane

#endif  // DORVANE_BENCH_IN_PROCESSES_H_
