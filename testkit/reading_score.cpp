/*
 * Lays a text that was read beside the true one and counts what differs, in characters, letters
 * and words. ComparedText brings both to one form, in which a run of white space is a single
 * character. ScoreReading fills a table of steps from the ends of the texts backwards, then walks
 * it forwards to collect mistakes and places. ScoreInAnyOrder scores the text as it came, cuts it
 * into pieces that follow the true text, sorts and scores these again, and keeps the second score
 * only if fewer characters are wrong.
 */
#include "testkit/reading_score.h"

#include <algorithm>
#include <cstdint>
#include <iomanip>
#include <map>
#include <numeric>

#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

// From 0xE0 to 0xFE small letters lie 0x20 above their capitals, as a to z do: é, 0xE9, becomes É,
// 0xC9. The length stays, so places in the text still hold.
std::u32string InCapitals(std::u32string text) {
  for (char32_t& code : text) {
    const bool is_small = (code >= U'a' && code <= U'z') || (code >= 0xE0 && code <= 0xFE);
    if (is_small) code -= 0x20;
  }
  return text;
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
  return std::u32string_view(U" \n\t\r\f\u00A0").find(code) != std::u32string_view::npos;
}

bool IsLetter(char32_t code) {
  return (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z') || code >= 0xC0;
}

// Whether the character is the hyphen at the end of a line that divides a word, or the white space
// behind it.
bool DividesWord(std::u32string_view text, size_t place) {
  // Both characters of a division lead to the same hyphen: in "con-\ntinued" place 3 is the hyphen
  // itself and place 4 the line's end behind it.
  const size_t hyphen = place > 0 && IsWhite(text[place]) ? place - 1 : place;
  return hyphen > 0 && hyphen + 2 < text.size() && text[hyphen] == U'-' &&
         IsWhite(text[hyphen + 1]) && IsLetter(text[hyphen - 1]) && IsLetter(text[hyphen + 2]);
}

// Between white space. `Separates(code)` tells what else stands between words.
template <class Separates>
std::vector<std::u32string> SplitWords(std::u32string_view text, const Separates& separates) {
  std::vector<std::u32string> words(1);
  for (size_t i = 0; i < text.size(); ++i) {
    // This comes before the separators are asked, or WordsOf, for which a hyphen parts words,
    // would make two words of "con-\ntinued" instead of "continued".
    if (DividesWord(text, i)) continue;
    if (IsWhite(text[i]) || separates(text[i])) {
      words.emplace_back();
    } else {
      words.back() += text[i];
    }
  }
  std::erase(words, U"");
  return words;
}

std::vector<std::u32string> WordsWithMarks(std::u32string_view text) {
  return SplitWords(text, [](char32_t) { return false; });
}

// Without the marks at their ends. What a hyphen or a colon joins is several words.
std::vector<std::u32string> WordsOf(std::u32string_view text) {
  constexpr std::u32string_view kMarks = U".,;!?\"'()[]*_|";
  std::vector<std::u32string> words =
      SplitWords(text, [](char32_t code) { return code == U'-' || code == U':'; });
  for (std::u32string& word : words) {
    // For a word of nothing but marks find_last_not_of gives npos, and npos + 1 is 0, so the whole
    // word goes. Marks inside stay: "(4.20)," becomes "4.20".
    word.erase(word.find_last_not_of(kMarks) + 1);
    word.erase(0, word.find_first_not_of(kMarks));
  }
  std::erase(words, U"");
  return words;
}

// The fewest characters to change, add or take away.
int Distance(std::u32string_view a, std::u32string_view b) {
  // Two rows of the table are enough: cost[k] is the distance from the part of `a` seen so far to
  // the first k characters of `b`. From nothing, that's k additions.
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

struct WordsInCommon {
  int right = 0;    // that both texts have, in whatever order
  int letters = 0;  // of these, and of those that are like one in the true text
  int added = 0;    // that are like none
};

// Pairs words without regard to their order, each true word as often as it occurs. `read` is a
// copy since matched words are taken out of it; `left` holds views into `truth`, which has to stay
// unchanged meanwhile.
WordsInCommon Compare(const std::vector<std::u32string>& truth, std::vector<std::u32string> read) {
  WordsInCommon result;
  std::map<std::u32string_view, int> left;
  for (const std::u32string& word : truth) ++left[word];
  // Exact pairs go first, so that no misread word uses up a true word that another one matches
  // exactly.
  std::erase_if(read, [&](const std::u32string& word) {
    const auto found = left.find(word);
    if (found == left.end() || found->second == 0) return false;
    --found->second;
    ++result.right;
    result.letters += static_cast<int>(word.size());
    return true;
  });
  std::erase_if(left, [](const auto& word) { return word.second == 0; });
  for (const std::u32string& word : read) {
    const int size = static_cast<int>(word.size());
    // A word of 6 letters may differ in up to 3 from its partner, one of 5 in up to 2. A single
    // letter that found no exact match counts as added.
    int least = size / 2 + 1;  // others aren't like it
    auto nearest = left.end();
    for (auto other = left.begin(); other != left.end(); ++other) {
      // The distance is at least the difference in length, so there's no need to work it out here.
      if (std::abs(std::ssize(other->first) - size) >= least) continue;
      const int distance = Distance(other->first, word);
      if (distance >= least) continue;
      least = distance;
      nearest = other;
    }
    if (nearest == left.end()) {
      ++result.added;
      continue;
    }
    // For "co1umn" beside "column" this is 6 - 1 = 5 letters. The true word is then used up once,
    // so a second misreading can't claim it unless it occurs again.
    result.letters += std::max(size, static_cast<int>(nearest->first.size())) - least;
    if (--nearest->second == 0) left.erase(nearest);
  }
  return result;
}

void CountWords(std::u32string_view truth, std::u32string_view read, ReadingScore& score) {
  const std::vector<std::u32string> true_words = WordsOf(truth), read_words = WordsOf(read);
  const WordsInCommon words = Compare(true_words, read_words);
  score.words = static_cast<int>(true_words.size());
  score.words_read = static_cast<int>(read_words.size());
  score.words_right = words.right;
  score.words_added = words.added;
}

// Only ScoreReading uses kDivision and only PiecesInReadOrder kJump; the latter marks a division
// as kAdded at no price. One byte each keeps the tables small, as they have a step for each pair
// of places.
enum class Step : uint8_t { kSame, kChanged, kMissing, kAdded, kDivision, kJump };

struct Piece {
  size_t truth_place;
  size_t begin, end;  // in the text that was read
};

// Cuts the text that was read where going on elsewhere in the true text explains it better. A jump
// costs as much as this many wrong characters: less than a table's cell that is out of its row.
constexpr int kJumpPrice = 2;
// Works backwards through `read`, so that the steps can be followed forwards. The pieces cover
// `read` without gaps, in its order.
std::vector<Piece> PiecesInReadOrder(std::u32string_view truth, std::u32string_view read) {
  const auto begins_word = [](std::u32string_view text, size_t i) {
    return i == 0 || IsWhite(text[i - 1]);
  };
  // cost[i]: of reading the rest of `read` from k on, beginning at i in `truth` and ending
  // anywhere.
  const size_t columns = truth.size() + 1;
  std::vector<Step> steps((read.size() + 1) * columns, Step::kMissing);
  std::vector<size_t> landing(read.size() + 1);
  // All zero at first: once `read` is used up, what remains of `truth` costs nothing.
  std::vector<int> cost(columns), below(columns);
  for (size_t k = read.size(); k-- > 0;) {
    std::swap(cost, below);
    Step* const row = &steps[k * columns];
    const int price_of_more = DividesWord(read, k) ? 0 : 1;
    cost[truth.size()] = below[truth.size()] + price_of_more;
    row[truth.size()] = Step::kAdded;
    // From the end down, as a missing character takes its cost from cost[i + 1] of the same row.
    // On a tie the pairing of two characters stays.
    for (size_t i = truth.size(); i-- > 0;) {
      const bool same = truth[i] == read[k];
      cost[i] = below[i + 1] + (same ? 0 : 1);
      row[i] = same ? Step::kSame : Step::kChanged;
      if (below[i] + price_of_more < cost[i]) {
        cost[i] = below[i] + price_of_more;
        row[i] = Step::kAdded;
      }
      if (cost[i + 1] + 1 < cost[i]) {
        cost[i] = cost[i + 1] + 1;
        row[i] = Step::kMissing;
      }
    }
    // Jumps start and land only at the beginnings of words, so that no word is cut in two.
    if (!begins_word(read, k)) continue;
    // The landing is chosen before any jump enters this row. Its own cost is below the price of
    // jumping to it, so it keeps its ordinary step, and the walk below can't jump twice at one
    // place.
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

double ReadingCounts::WrongPercent() const {
  // May exceed 100, as added characters count too: "a" read as "abc" is 200 %.
  return Percent(wrong, characters);
}

// Sums counts, not percentages, so that larger pages weigh more. A new field of ReadingCounts
// needs its line here.
void ReadingCounts::Add(const ReadingCounts& other) {
  characters += other.characters;
  wrong += other.wrong;
  letters += other.letters;
  letters_read += other.letters_read;
  letters_right += other.letters_right;
  words += other.words;
  words_read += other.words_read;
  words_right += other.words_right;
  words_ordered += other.words_ordered;
  words_moved += other.words_moved;
  words_added += other.words_added;
  jumps += other.jumps;
}

std::u32string ComparedText(std::string_view text) {
  std::u32string compared;
  for (const char32_t written : FromUtf8(text)) {
    const char32_t code = PlainMark(written);
    if (!IsWhite(code)) {
      compared += code;
    } else if (!compared.empty()) {
      const bool follows_white = IsWhite(compared.back());
      // One newline makes the whole run a newline, wherever it stands in it: " \n\n" and "\r\n"
      // both end as "\n".
      if (follows_white && code == U'\n') compared.back() = code;
      if (!follows_white) compared += code == U'\n' ? code : U' ';
    }
  }
  while (!compared.empty() && IsWhite(compared.back())) compared.pop_back();
  return compared;
}

// Expects single white space, as ComparedText leaves it, for DividesWord looks at just one such
// character behind the hyphen.
ReadingScore ScoreReading(std::u32string_view truth, std::u32string_view read) {
  // cost[k]: of turning the rest of `truth` from i on into the rest of `read` from k on.
  const size_t columns = read.size() + 1;
  std::vector<Step> steps((truth.size() + 1) * columns, Step::kSame);
  std::vector<int> cost(columns), below(columns);
  std::vector<bool> divides(columns);
  for (size_t k = 0; k < read.size(); ++k) divides[k] = DividesWord(read, k);
  for (size_t i = truth.size() + 1; i-- > 0;) {
    std::swap(cost, below);
    for (size_t k = columns; k-- > 0;) {
      Step& step = steps[i * columns + k];
      if (i == truth.size() && k == read.size()) {
        cost[k] = 0;
        continue;
      }
      cost[k] = INT32_MAX;
      // At equal prices the step considered first stays: pairing two characters comes before
      // leaving one out, and that before adding. So a hyphen that the true text has too is matched
      // where that costs no more than a division.
      const auto consider = [&](int price, Step with) {
        if (price >= cost[k]) return;
        cost[k] = price;
        step = with;
      };
      if (i < truth.size() && k < read.size()) {
        const bool same = truth[i] == read[k];
        consider(below[k + 1] + (same ? 0 : 1), same ? Step::kSame : Step::kChanged);
      }
      if (i < truth.size()) consider(below[k] + 1, Step::kMissing);
      if (k == read.size()) continue;
      consider(cost[k + 1] + (divides[k] ? 0 : 1), divides[k] ? Step::kDivision : Step::kAdded);
    }
  }

  ReadingScore score;
  score.characters = static_cast<int>(truth.size());
  score.wrong = cost[0];
  CountWords(truth, read, score);
  const auto is_letter = [](char32_t code) { return !IsWhite(code); };
  score.letters = static_cast<int>(std::ranges::count_if(truth, is_letter));
  bool in_mistake = false;
  for (size_t i = 0, k = 0; i < truth.size() || k < read.size();) {
    const Step step = steps[i * columns + k];
    const bool is_right = step == Step::kSame || step == Step::kDivision;
    // Wrong steps in a row are one mistake: "modern" read as "modem" takes two steps, but gives a
    // single "rn" as "m".
    if (!is_right && !in_mistake) score.mistakes.push_back({{}, {}, i, k});
    in_mistake = !is_right;
    // At a missing character k may already be read.size(), so the step is checked before read[k]
    // is looked at. A division's hyphen isn't counted as a letter.
    score.letters_read += step != Step::kMissing && step != Step::kDivision && !IsWhite(read[k]);
    score.letters_right += step == Step::kSame && !IsWhite(read[k]);
    if (in_mistake && step != Step::kAdded) score.mistakes.back().truth += truth[i];
    if (in_mistake && step != Step::kMissing) score.mistakes.back().read += read[k];
    // One entry for each character read, so `places` gets the length of `read`. An added character
    // has the place before which it stands, which may be truth.size().
    if (step != Step::kMissing) score.places.push_back(i);
    if (step != Step::kAdded && step != Step::kDivision) ++i;
    if (step != Step::kMissing) ++k;
  }
  // Laid beside each other, texts in different orders have less in common than their words.
  const WordsInCommon words = Compare(WordsWithMarks(truth), WordsWithMarks(read));
  score.letters_right = std::max(score.letters_right, words.letters);
  return score;
}

ReadingScore ScoreReading(std::string_view truth, std::string_view read) {
  return ScoreReading(ComparedText(truth), ComparedText(read));
}

// Finds the longest common subsequence: most[i + 1] is the result for the first i + 1 true words
// and the words read so far. "a b c" beside "c a b" gives 2.
int WordsInOrder(std::u32string_view truth, std::u32string_view read) {
  const std::vector<std::u32string> true_words = WordsOf(truth);
  std::vector<int> most(true_words.size() + 1), before;
  for (const std::u32string& word : WordsOf(read)) {
    before = most;
    for (size_t i = 0; i < true_words.size(); ++i) {
      most[i + 1] = true_words[i] == word ? before[i] + 1 : std::max(before[i + 1], most[i]);
    }
  }
  return most.back();
}

ReadingScore ScoreInAnyOrder(std::string_view true_text, std::string_view read_text) {
  const std::u32string truth = OnOneLine(true_text);
  const bool is_in_capitals = truth == InCapitals(truth);
  const std::u32string read =
      is_in_capitals ? InCapitals(OnOneLine(read_text)) : OnOneLine(read_text);
  ReadingScore as_read = ScoreReading(truth, read);
  as_read.words_ordered = as_read.words_right;
  // Counted on the text as it came, since putting the pieces in order would hide the words that
  // moved.
  as_read.words_moved = as_read.words_right - WordsInOrder(truth, read);
  std::vector<Piece> pieces = PiecesInReadOrder(truth, read);
  std::ranges::stable_sort(pieces, {}, &Piece::truth_place);

  std::u32string ordered;
  std::vector<size_t> places;  // of each character, in `read`
  int jumps = 0;
  for (size_t i = 0; i < pieces.size(); ++i) {
    // A seam counts only where two pieces that are neighbours now weren't so in `read`. Pieces A B
    // C sorted to B A C have two such seams, so 2 jumps.
    if (i > 0 && pieces[i].begin != pieces[i - 1].end) ++jumps;
    // Each piece ends in white space except the one that ends `read`, whose last word would
    // otherwise run into the next piece.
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
  // A mistake may begin behind the last character, and it needs a place in `read` as well.
  places.push_back(read.size());
  ReadingScore score = ScoreReading(truth, ordered);
  if (score.wrong >= as_read.wrong) return as_read;
  score.jumps = jumps;
  score.words_ordered = as_read.words_ordered;
  score.words_moved = as_read.words_moved;
  for (ReadingMistake& mistake : score.mistakes) mistake.read_place = places[mistake.read_place];
  std::vector<size_t> in_truth(read.size(), truth.size());
  // A space put between pieces shares its place with the first character of the piece behind it.
  // That character comes later in this loop and so sets the entry last.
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
  // Stable, so that kinds of equal count keep the map's order, by their texts, and don't depend on
  // where the mistakes stood.
  std::ranges::stable_sort(kinds, std::greater{}, &std::pair<int, std::string>::first);
  for (size_t i = 0; i < std::min(most_kinds, kinds.size()); ++i) {
    out << "  " << std::setw(4) << kinds[i].first << "  " << kinds[i].second << '\n';
  }
}

void PrintTable(const std::map<std::string, ReadingCounts>& groups, std::ostream& out) {
  size_t width = 0;
  for (const auto& [name, counts] : groups) width = std::max(width, name.size());
  const auto name_column = [&](std::string_view name) {
    out << std::left << std::setw(static_cast<int>(width)) << name << std::right;
  };
  // The dash tells a group with nothing to count from a true 0.00, as Percent gives 0 for both.
  // The width holds for one output only, so it's set each time.
  const auto percent = [&](int part, int whole) {
    out << std::setw(9);
    if (whole != 0) {
      out << Percent(part, whole);
    } else {
      out << "-";
    }
  };
  name_column("");
  out << "   letters              words           words\n";
  name_column("");
  out << "     found     true     found     true in order\n" << std::fixed << std::setprecision(2);
  for (const auto& [name, counts] : groups) {
    name_column(name);
    out << ' ';
    percent(counts.letters_right, counts.letters);
    percent(counts.letters_right, counts.letters_read);
    out << ' ';
    percent(counts.words_right, counts.words);
    percent(counts.words_right, counts.words_read);
    // Scores that come from ScoreReading alone have words_ordered at 0 and add nothing to this
    // column.
    percent(counts.words_ordered - counts.words_moved, counts.words_ordered);
    out << '\n';
  }
}

}  // namespace dorvane::testkit
