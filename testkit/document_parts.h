// The parts that drawn documents are made of.
#ifndef DORVANE_TESTKIT_DOCUMENT_PARTS_H_
#define DORVANE_TESTKIT_DOCUMENT_PARTS_H_

#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "testkit/document.h"

namespace dorvane::testkit {

// Prose picks from these by index, so a sentence put in or taken out changes the text of pages
// that draw on those after it. None holds a '*' or a '\t', which would be read as emphasis or as
// the end of a cell.
inline constexpr const char* kSentences[] = {
    "The ferry left the northern bank at seven, loaded with crates of apples and two bicycles.",
    "Nobody had told the cook that thirty guests would arrive before the bread was baked.",
    "A narrow path leads from the station to the quarry, where granite was cut until 1911.",
    "She kept her letters in a tin box, sorted by year and tied with green ribbon.",
    "Heavy snow closed the pass in November, and the mail came by sledge for nine weeks.",
    "Our cellar holds four hundred bottles, most of them older than the people who drink them.",
    "When the bell cracked, the village paid for a new one with a lottery and a dance.",
    "Carpenters measured the hall twice, yet the doors would never close on rainy days.",
    "The museum bought the engine for a song and spent a fortune on its paint.",
    "Every spring the river moves its bed a little, taking fences and giving sand.",
    "He sold maps of islands that no sailor had ever found, and sold them well.",
    "Under the bridge lives an otter who steals fish from the market each Friday.",
    "The orchestra tuned for an hour because the oboe had been left in the sun.",
    "Twelve lanterns hang above the square, but only seven of them still give light.",
    "Farmers count their sheep at dusk, lose the number, and begin again at the gate.",
    "A letter from the ministry asked for three copies of a form that did not exist.",
    "The gardener planted oaks for his grandchildren and lettuce for himself.",
    "In the attic stood a piano without strings, a cage without a bird, and dust.",
    "Engineers promised a tunnel by autumn; they delivered a hole and an apology.",
    "Old charts show a harbour here, though the sea is now two miles away.",
    "The baker whistles while he works, always the same tune, always a little flat.",
    "Students painted the lighthouse yellow in one night and were never caught.",
    "Wool from these hills is coarse, warm, and famous among people who fish.",
    "At the end of the pier a brass telescope shows the coast for one small coin.",
};

// Sentences from the list, which begins anew after its last one.
inline std::string Prose(size_t first, size_t count) {
  // With 24 sentences, Prose(23, 2) gives the last one, a blank, and the first. A count of 0 gives
  // an empty text.
  std::string text;
  for (size_t i = first; i < first + count; ++i) {
    if (i > first) text += ' ';
    text += kSentences[i % std::size(kSentences)];
  }
  return text;
}

// Where a part stands, in points from the corner of the margins.
struct Place {
  // A width of 0 reaches to the right margin, as in DocumentPart.
  double left, top, width;
};

// The other helpers start from this one. It always gives the part a top, and even 0 counts as
// given, so the part stands where `place` says and does not follow those before it.
inline DocumentPart At(const Place& place, std::string text, double size = 1,
                       const char* style = "Regular") {
  return {.text = std::move(text),
          .size = size,
          .style = style,
          .left = place.left,
          .width = place.width,
          .top = place.top};
}

inline DocumentPart Column(const Place& place, std::string text, double size = 1) {
  DocumentPart part = At(place, std::move(text), size);
  part.alignment = Alignment::kJustified;
  return part;
}

// The tabs are as in DocumentPart: below 0, a cell ends there instead of beginning.
inline DocumentPart Rows(const Place& place, std::vector<double> tabs, std::string text,
                         const char* style = "Regular") {
  DocumentPart part = At(place, std::move(text), 1, style);
  part.tabs = std::move(tabs);
  return part;
}

// A part has no height of its own to set, so the padding makes it: half above and half below a
// blank so small that it hardly counts, 0.11 points in a document of 11. A height of 18 thus gives
// a padding of 9. The blank leaves nothing to read in the picture.
inline DocumentPart Filled(const Place& place, double height, Colour colour,
                           Filling filling = Filling::kEven) {
  DocumentPart part = At(place, " ", 0.01);
  part.ground = colour;
  part.filling = filling;
  part.padding = height / 2;
  return part;
}

inline DocumentPart Photograph(const Place& place, double height) {
  return Filled(place, height, kBlack, Filling::kPhotograph);
}

// Only a frame is set, no ground, so the paper shows inside. The padding keeps the letters 4
// points off the line.
inline DocumentPart Boxed(const Place& place, std::string text) {
  DocumentPart part = At(place, std::move(text));
  part.frame = kBlack;
  part.padding = 4;
  return part;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DOCUMENT_PARTS_H_
