/*
 * Checks which reading TellByOpening() leaves in front when two look-alikes compete for one
 * drawing. A case turns rows of text into a letter, gives it two guesses with close confidences,
 * lets the function run once and compares the resulting text. The h, b, n and u also come with
 * their guesses swapped, so there the shape has to decide and not the order.
 */
#include "engine/words/cut/letter_opening.h"

#include <gtest/gtest.h>

#include "testkit/letter_art.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(LetterOpening, TellsLookAlikesApart) {
  const testkit::WordReader reader;
  const std::vector<std::string> h = {"##......", "##......", "##......", "##......",
                                      "##.####.", "###...##", "##....##", "##....##",
                                      "##....##", "##....##", "##....##", "##....##"};
  std::vector<std::string> b = h;  // without its foot
  b[10] = "##..##..";
  b[11] = "##.##...";
  // Without the four rows of bare stem an h is an n, open at the bottom. The same rows from last
  // to first make a u, open at the top.
  const std::vector<std::string> n(h.begin() + 4, h.end()), u(n.rbegin(), n.rend());
  // Open at both ends, it tells nothing, so the guess that came first has to stay: n before u
  // gives n, u before n gives u.
  std::vector<std::string> halves = n;
  halves[0] = "##....##";
  halves[1] = "##....##";
  // With its top closed, too, the u becomes an a, which neither guess offers.
  std::vector<std::string> closed = u;
  closed[0] = "########";
  const std::vector<std::string> o = {"..####..", "##....##", "##....##", "##....##",
                                      "##....##", "##....##", "##....##", "..####.."};
  std::vector<std::string> a = o;  // of italics
  a[6] = "##...###";
  a[7] = ".###..##";
  const std::vector<std::string> omega = {"..####..", ".##..##.", "##....##", "##....##",
                                          "##....##", ".#....#.", ".#....#.", "###..###"};
  const std::vector<std::string> waves = {".##....#", "#..#..#.", "....##..", "........",
                                          ".oo....o", "o..o..o.", "....oo.."};
  const std::vector<std::string> bars = {"########", "........", "........", "oooooooo"};
  const std::vector<std::string> wave = {".####....", "######..#", "#########", "#..######",
                                         "....####."};
  const std::vector<std::string> dash = {"....#####", "#########", "#########", "#########",
                                         "####....."};
  // The table refers to the drawings above, so they have to outlive it. "\x02" stands for a letter
  // left unread.
  const struct {
    const std::vector<std::string>& art;
    const char *first, *second, *text;
  } kCases[] = {{h, "h", "b", "h"},      {h, "b", "h", "h"},         {b, "h", "b", "b"},
                {b, "b", "h", "b"},      {n, "n", "u", "n"},         {n, "u", "n", "n"},
                {u, "n", "u", "u"},      {u, "u", "n", "u"},         {halves, "n", "u", "n"},
                {halves, "u", "n", "u"}, {closed, "u", "\xFC", "a"}, {a, "o", "a", "a"},
                {o, "o", "a", "o"},      {omega, "0", "O", "\x02"},  {waves, "=", "-", "\x02"},
                {bars, "=", "-", "="},   {wave, "~", "-", "~"},      {dash, "~", "_", "-"}};
  for (const auto& [art, first, second, text] : kCases) {
    testkit::DrawnLetter letter(art);
    const StyleMarks style = {.italic = kMarkYes};
    GuessInsert(letter.letter, first, &style, 591, kFromClassifier);
    GuessInsert(letter.letter, second, &style, 562, kFromClassifier);
    TellByOpening(letter.letter);
    EXPECT_EQ(letter.letter.Text(), text) << first;
  }
}

}  // namespace
}  // namespace dorvane
