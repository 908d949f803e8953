// Text to train with: what pages are made of, in no sensible order.
#ifndef DORVANE_DATAKIT_BABBLE_H_
#define DORVANE_DATAKIT_BABBLE_H_

#include <cstddef>
#include <random>
#include <string>
#include <vector>

namespace dorvane::datakit {

// Words that the English lexicon knows, others, and figures.
class Babble {
 public:
  enum class Accents { kNone, kForeign };  // whether the foreign words have theirs
  explicit Babble(Accents accents = Accents::kNone);

  std::string Text(size_t words);

 private:
  size_t Below(size_t end) { return random_() % end; }
  std::string Word();

  std::mt19937 random_{1};
  std::vector<std::string> words_, foreign_;
};

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_BABBLE_H_
