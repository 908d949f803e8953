// Running text that fills a column line by line, for pages whose columns and boxes are to be found.
#ifndef DORVANE_TESTKIT_PROSE_LINES_H_
#define DORVANE_TESTKIT_PROSE_LINES_H_

#include "testkit/text_page.h"

namespace dorvane::testkit {

constexpr double kProseLine = 12;  // from one to the next, in points

// So many of them, as far as the text goes; the first is counted from the top of the page.
inline TextBlock ProseLines(double left, int first_line, double width, int lines) {
  return {.runs = {{"The river had been low all summer, and by the end of August the ferry lay on "
                    "the mud like a thing forgotten. People walked across with their shoes in "
                    "their hands, and nobody paid the old man, who sat on the landing and counted "
                    "them all the same. In September the rain came, and it fell for nine days."}},
          .left = left,
          .top = first_line * kProseLine,
          .width = width,
          .height = lines * kProseLine + 1,
          .alignment = Alignment::kJustified};
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PROSE_LINES_H_
