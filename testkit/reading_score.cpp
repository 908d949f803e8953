#include "testkit/reading_score.h"

#include <algorithm>
#include <cstdint>
#include <iomanip>
#include <map>
#include <numeric>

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
// as a hyphen and the commas of Romanian as cedillas, and hyphens that only divide a word come as
// soft ones.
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
    case U'ș':
      return U'ş';
    case U'ț':
      return U'ţ';
    case U'Ș':
      return U'Ş';
    case U'Ț':
      return U'Ţ';
    default:
      return code;
  }
}

double Percent(int part, int whole) {
  return whole != 0 ? 100.0 * part / whole : 0;
}

bool IsWhite(char32_t code) {
  return code == U' ' || code == U'\n' || code == U'\t' || code == U'\r';
}

std::vector<std::u32string_view> WordsOf(std::u32string_view text) {
  std::vector<std::u32string_view> words;
  for (size_t i = 0; i < text.size();) {
    const size_t end = std::min(text.find_first_of(U" \n", i), text.size());
    if (end > i) words.push_back(text.substr(i, end - i));
    i = end + 1;
  }
  return words;
}

// The fewest characters to change, add or take away.
int Distance(std::u32string_view a, std::u32string_view b) {
  std::vector<int> cost(b.size() + 1), before(b.size() + 1);
  std::iota(cost.begin(), cost.end(), 0);
  for (const char32_t code : a) {
    std::swap(cost, before);
    cost[0] = before[0] + 1;
    for (size_t k = 0; k < b.size(); ++k) {
      cost[k + 1] = std::min({before[k] + (code != b[k]), before[k + 1] + 1, cost[k] + 1});
    }
  }
  return cost.back();
}

void CountWords(std::u32string_view truth, std::u32string_view read, ReadingScore& score) {
  std::vector<std::u32string_view> true_words = WordsOf(truth), read_words = WordsOf(read);
  score.words = static_cast<int>(true_words.size());
  score.words_read = static_cast<int>(read_words.size());
  std::map<std::u32string_view, int> left;
  for (const std::u32string_view word : true_words) ++left[word];
  std::erase_if(read_words, [&left](std::u32string_view word) {
    const auto found = left.find(word);
    return found != left.end() && found->second-- > 0;
  });
  score.words_right = score.words_read - static_cast<int>(read_words.size());
  // The others are misread, unless nothing like them is left.
  for (const std::u32string_view word : read_words) {
    const auto found = std::ranges::find_if(left, [word](const auto& other) {
      return other.second > 0 && 2 * Distance(other.first, word) <= std::ssize(word);
    });
    if (found != left.end()) {
      --found->second;
    } else {
      ++score.words_added;
    }
  }
}

// The most words that both texts have in one order.
int WordsInOrder(std::u32string_view truth, std::u32string_view read) {
  const std::vector<std::u32string_view> true_words = WordsOf(truth);
  std::vector<int> most(true_words.size() + 1), before;
  for (const std::u32string_view word : WordsOf(read)) {
    before = most;
    for (size_t i = 0; i < true_words.size(); ++i) {
      most[i + 1] = true_words[i] == word ? before[i] + 1 : std::max(before[i + 1], most[i]);
    }
  }
  return most.back();
}

enum class Step : uint8_t { kSame, kChanged, kMissing, kAdded, kJump };

struct Piece {
  size_t truth_place;
  size_t begin, end;  // in the text that was read
};

// Cuts the text that was read where going on elsewhere in the true text explains it better. A jump
// costs as much as this many wrong characters: less than a table's cell that is out of its row.
constexpr int kJumpPrice = 2;
std::vector<Piece> PiecesInReadOrder(std::u32string_view truth, std::u32string_view read) {
  const auto begins_word = [](std::u32string_view text, size_t i) {
    return i == 0 || IsWhite(text[i - 1]);
  };
  // cost[i]: of reading the rest of `read` from k on, beginning at i in `truth` and ending
  // anywhere.
  const size_t columns = truth.size() + 1;
  std::vector<Step> steps((read.size() + 1) * columns, Step::kMissing);
  std::vector<size_t> landing(read.size() + 1);
  std::vector<int> cost(columns), below(columns);
  for (size_t k = read.size(); k-- > 0;) {
    std::swap(cost, below);
    Step* const row = &steps[k * columns];
    cost[truth.size()] = below[truth.size()] + 1;
    row[truth.size()] = Step::kAdded;
    for (size_t i = truth.size(); i-- > 0;) {
      const bool same = truth[i] == read[k];
      cost[i] = below[i + 1] + (same ? 0 : 1);
      row[i] = same ? Step::kSame : Step::kChanged;
      if (below[i] + 1 < cost[i]) {
        cost[i] = below[i] + 1;
        row[i] = Step::kAdded;
      }
      if (cost[i + 1] + 1 < cost[i]) {
        cost[i] = cost[i + 1] + 1;
        row[i] = Step::kMissing;
      }
    }
    if (!begins_word(read, k)) continue;
    for (size_t i = 1; i < columns; ++i) {
      if (begins_word(truth, i) && cost[i] < cost[landing[k]]) landing[k] = i;
    }
    const int price = cost[landing[k]] + kJumpPrice;
    for (size_t i = 0; i < columns; ++i) {
      if (price >= cost[i]) continue;
      cost[i] = price;
      row[i] = Step::kJump;
    }
  }

  std::vector<Piece> pieces = {{landing[0], 0, 0}};
  for (size_t k = 0, i = landing[0]; k < read.size();) {
    const Step step = steps[k * columns + i];
    if (step == Step::kJump) {
      i = landing[k];
      pieces.back().end = k;
      pieces.push_back({i, k, k});
      continue;
    }
    if (step != Step::kAdded) ++i;
    if (step != Step::kMissing) ++k;
  }
  pieces.back().end = read.size();
  return pieces;
}

std::u32string OnOneLine(std::string_view text) {
  std::u32string line = ComparedText(text);
  std::replace(line.begin(), line.end(), U'\n', U' ');
  return line;
}

}  // namespace

double ReadingScore::WrongPercent() const {
  return Percent(wrong, characters);
}

void ReadingScore::Add(const ReadingScore& other) {
  characters += other.characters;
  wrong += other.wrong;
  words += other.words;
  words_read += other.words_read;
  words_right += other.words_right;
  words_moved += other.words_moved;
  words_added += other.words_added;
  jumps += other.jumps;
  mistakes.insert(mistakes.end(), other.mistakes.begin(), other.mistakes.end());
}

std::u32string ComparedText(std::string_view text) {
  std::u32string compared;
  for (const char32_t written : FromUtf8(text)) {
    const char32_t code = PlainMark(written);
    if (!IsWhite(code)) {
      compared += code;
    } else if (!compared.empty()) {
      const bool follows_white = IsWhite(compared.back());
      if (follows_white && code == U'\n') compared.back() = code;
      if (!follows_white) compared += code == U'\n' ? code : U' ';
    }
  }
  while (!compared.empty() && IsWhite(compared.back())) compared.pop_back();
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
  CountWords(truth, read, score);
  bool in_mistake = false;
  for (size_t i = 0, k = 0; i < truth.size() || k < read.size();) {
    const Step step = steps[i * columns + k];
    if (step != Step::kSame && !in_mistake) {
      score.mistakes.push_back({{}, {}, i, k});
    }
    in_mistake = step != Step::kSame;
    if (in_mistake && step != Step::kAdded) score.mistakes.back().truth += truth[i];
    if (in_mistake && step != Step::kMissing) score.mistakes.back().read += read[k];
    if (step != Step::kMissing) score.places.push_back(i);
    if (step != Step::kAdded) ++i;
    if (step != Step::kMissing) ++k;
  }
  return score;
}

ReadingScore ScoreReading(std::string_view truth, std::string_view read, LetterCase letter_case) {
  return ScoreReading(ComparedText(truth), ComparedText(read), letter_case);
}

ReadingScore ScoreInAnyOrder(std::string_view true_text, std::string_view read_text) {
  const std::u32string truth = OnOneLine(true_text), read = OnOneLine(read_text);
  ReadingScore as_read = ScoreReading(truth, read);
  as_read.words_moved = as_read.words_right - WordsInOrder(truth, read);
  std::vector<Piece> pieces = PiecesInReadOrder(truth, read);
  std::ranges::stable_sort(pieces, {}, &Piece::truth_place);

  std::u32string ordered;
  std::vector<size_t> places;  // of each character, in `read`
  int jumps = 0;
  for (size_t i = 0; i < pieces.size(); ++i) {
    if (i > 0 && pieces[i].begin != pieces[i - 1].end) ++jumps;
    if (!ordered.empty() && !IsWhite(ordered.back())) {
      ordered += U' ';
      places.push_back(pieces[i].begin);
    }
    for (size_t k = pieces[i].begin; k < pieces[i].end; ++k) {
      ordered += read[k];
      places.push_back(k);
    }
  }
  if (jumps == 0) return as_read;
  while (!ordered.empty() && IsWhite(ordered.back())) ordered.pop_back();
  places.push_back(read.size());
  ReadingScore score = ScoreReading(truth, ordered);
  if (score.wrong >= as_read.wrong) return as_read;
  score.jumps = jumps;
  score.words_moved = as_read.words_moved;
  for (ReadingMistake& mistake : score.mistakes) mistake.read_place = places[mistake.read_place];
  std::vector<size_t> in_truth(read.size(), truth.size());
  for (size_t k = 0; k < score.places.size(); ++k) in_truth[places[k]] = score.places[k];
  score.places = std::move(in_truth);
  return score;
}

void PrintScore(std::string_view name, const ReadingScore& score, std::ostream& out,
                size_t most_kinds) {
  out << name << ": " << std::fixed << std::setprecision(2) << score.WrongPercent() << " % of "
      << score.characters << " characters wrong; words: " << std::setprecision(1)
      << Percent(score.words_right, score.words) << " % found, "
      << Percent(score.words_right, score.words_read) << " % right";
  if (score.words_moved != 0 || score.jumps != 0) {
    out << ", " << Percent(score.words_moved, score.words_right) << " % out of order in "
        << score.jumps << " jumps";
  }
  if (score.words_added != 0) out << "; " << score.words_added << " not on the page";
  out << '\n';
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
