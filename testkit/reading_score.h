// How well a text was read: it is laid beside the true text, and each place where the two differ is
// one mistake, told as what stood there and what was read.
#ifndef DORVANE_TESTKIT_READING_SCORE_H_
#define DORVANE_TESTKIT_READING_SCORE_H_

#include <cstddef>
#include <map>
#include <ostream>
#include <string>
#include <string_view>
#include <vector>

namespace dorvane::testkit {

struct ReadingMistake {
  std::u32string truth, read;  // one of them may be empty
  size_t truth_place = 0;      // where they begin, as an index into the compared texts
  size_t read_place = 0;
};

// What can be summed up over pages.
struct ReadingCounts {
  double WrongPercent() const;
  void Add(const ReadingCounts& other);

  int characters = 0;  // of the true text
  int wrong = 0;       // the fewest characters to change, add or take away
  int letters = 0;     // characters that aren't white
  int letters_read = 0;
  int letters_right = 0;
  int words = 0;  // of the true text, without the marks at their ends
  int words_read = 0;
  int words_right = 0;    // read as they stand there, wherever they came out
  int words_ordered = 0;  // those of them whose true order is known
  int words_moved = 0;    // those of these that stand out of it
  int words_added = 0;    // words read that nothing on the page is like
  int jumps = 0;          // places where the text goes on elsewhere than the true text does
};

struct ReadingScore : ReadingCounts {
  std::vector<ReadingMistake> mistakes;
  std::vector<size_t> places;  // in the true text, of each character that was read
};

// Runs of spaces count as one, spaces at the ends of lines and empty lines not at all. Quotes are
// straight, and soft hyphens hard.
std::u32string ComparedText(std::string_view text);

// Words may be whole in the true text that a line's end divides on the page.
ReadingScore ScoreReading(std::u32string_view truth, std::u32string_view read);
ReadingScore ScoreReading(std::string_view truth, std::string_view read);

// For pages whose zones are found by the engine: text that comes in another order than the true one
// is right but for its jumps. All white space is alike, and capitals are like small letters where
// the true text has none of these, as that of many receipts.
ReadingScore ScoreInAnyOrder(std::string_view truth, std::string_view read);

// The most words that two compared texts have in one order.
int WordsInOrder(std::u32string_view truth, std::u32string_view read);

// The score in a line (of the words, how many of the true ones were found, how many of the read
// ones are right, how many of those found stand out of order, how many of the read ones aren't on
// the page, and how often the text goes on elsewhere), and below it the kinds of mistakes, most
// frequent first.
void PrintScore(std::string_view name, const ReadingScore& score, std::ostream& out,
                size_t most_kinds = 40);

// A row for each group of pages, under a heading: of the letters and words, how many percent of the
// true ones were found, and how many of those read are true; how many of the words found stand in
// their order, where that's known.
void PrintTable(const std::map<std::string, ReadingCounts>& groups, std::ostream& out);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_READING_SCORE_H_
