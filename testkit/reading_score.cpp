#include "testkit/reading_score.h"

#include <algorithm>
#include <cstdint>
#include <iomanip>
#include <map>

#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

char32_t Folded(char32_t code) {
  const bool is_capital = (code >= U'A' && code <= U'Z') || (code >= 0xC0 && code <= 0xDE);
  return is_capital ? code + 0x20 : code;
}

std::string Shown(std::u32string_view text) {
  constexpr size_t kMostShown = 40;
  std::string shown;
  for (const char32_t code : text.substr(0, kMostShown)) {
    if (code == U'\n') {
      shown += "\\n";
    } else {
      AppendUtf8(shown, code == U' ' ? U'\u2423' : code);
    }
  }
  if (text.size() > kMostShown) shown += "... (" + std::to_string(text.size()) + ")";
  return shown.empty() ? "nothing" : shown;
}

// The marks as a typewriter has them: English text is read with these quotes, hosts get every dash
// as a hyphen, and hyphens that only divide a word come as soft ones.
char32_t PlainMark(char32_t code) {
  switch (code) {
    case U'‘':
    case U'’':
      return U'\'';
    case U'“':
    case U'”':
      return U'"';
    case U'–':
    case U'—':
    case U'\u00AD':
      return U'-';
    default:
      return code;
  }
}

enum class Step : uint8_t { kSame, kChanged, kMissing, kAdded };

}  // namespace

double ReadingScore::WrongPercent() const {
  return characters != 0 ? 100.0 * wrong / characters : 0;
}

void ReadingScore::Add(const ReadingScore& other) {
  characters += other.characters;
  wrong += other.wrong;
  mistakes.insert(mistakes.end(), other.mistakes.begin(), other.mistakes.end());
}

std::u32string ComparedText(std::string_view text) {
  std::u32string compared;
  for (const char32_t written : FromUtf8(text)) {
    const char32_t code = PlainMark(written);
    const bool is_white = code == U' ' || code == U'\n' || code == U'\t' || code == U'\r';
    if (!is_white) {
      compared += code;
    } else if (!compared.empty()) {
      const bool follows_white = compared.back() == U' ' || compared.back() == U'\n';
      if (follows_white && code == U'\n') compared.back() = code;
      if (!follows_white) compared += code == U'\n' ? code : U' ';
    }
  }
  while (!compared.empty() && (compared.back() == U' ' || compared.back() == U'\n')) {
    compared.pop_back();
  }
  return compared;
}

ReadingScore ScoreReading(std::u32string_view truth, std::u32string_view read,
                          LetterCase letter_case) {
  const auto is_same = [&](size_t i, size_t k) {
    return truth[i] == read[k] ||
           (letter_case == LetterCase::kIgnored && Folded(truth[i]) == Folded(read[k]));
  };
  // cost[k]: of turning the rest of `truth` from i on into the rest of `read` from k on.
  const size_t columns = read.size() + 1;
  std::vector<Step> steps((truth.size() + 1) * columns, Step::kSame);
  std::vector<int> cost(columns), below(columns);
  for (size_t i = truth.size() + 1; i-- > 0;) {
    std::swap(cost, below);
    for (size_t k = columns; k-- > 0;) {
      Step& step = steps[i * columns + k];
      if (i == truth.size() && k == read.size()) {
        cost[k] = 0;
        continue;
      }
      cost[k] = INT32_MAX;
      const auto consider = [&](int price, Step with) {
        if (price >= cost[k]) return;
        cost[k] = price;
        step = with;
      };
      if (i < truth.size() && k < read.size()) {
        const bool same = is_same(i, k);
        consider(below[k + 1] + (same ? 0 : 1), same ? Step::kSame : Step::kChanged);
      }
      if (i < truth.size()) consider(below[k] + 1, Step::kMissing);
      if (k < read.size()) consider(cost[k + 1] + 1, Step::kAdded);
    }
  }

  ReadingScore score;
  score.characters = static_cast<int>(truth.size());
  score.wrong = cost[0];
  bool in_mistake = false;
  for (size_t i = 0, k = 0; i < truth.size() || k < read.size();) {
    const Step step = steps[i * columns + k];
    if (step != Step::kSame && !in_mistake) {
      score.mistakes.push_back({{}, {}, i, k});
    }
    in_mistake = step != Step::kSame;
    if (in_mistake && step != Step::kAdded) score.mistakes.back().truth += truth[i];
    if (in_mistake && step != Step::kMissing) score.mistakes.back().read += read[k];
    if (step != Step::kAdded) ++i;
    if (step != Step::kMissing) ++k;
  }
  return score;
}

ReadingScore ScoreReading(std::string_view truth, std::string_view read, LetterCase letter_case) {
  return ScoreReading(ComparedText(truth), ComparedText(read), letter_case);
}

void PrintScore(std::string_view name, const ReadingScore& score, std::ostream& out,
                size_t most_kinds) {
  out << name << ": " << std::fixed << std::setprecision(2) << score.WrongPercent() << " % of "
      << score.characters << " characters wrong\n";
  std::map<std::pair<std::u32string, std::u32string>, int> counts;
  for (const ReadingMistake& mistake : score.mistakes) ++counts[{mistake.truth, mistake.read}];
  std::vector<std::pair<int, std::string>> kinds;
  for (const auto& [texts, count] : counts) {
    kinds.push_back({count, Shown(texts.first) + " as " + Shown(texts.second)});
  }
  std::ranges::stable_sort(kinds, std::greater{}, &std::pair<int, std::string>::first);
  for (size_t i = 0; i < std::min(most_kinds, kinds.size()); ++i) {
    out << "  " << std::setw(4) << kinds[i].first << "  " << kinds[i].second << '\n';
  }
}

}  // namespace dorvane::testkit
