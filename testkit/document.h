// Documents as people have them on their disks: smooth letters in colour, on grounds and in boxes
// that need not be white. A document is a list of parts, each a text with its style, set below one
// another.
//
//   Document note = {.width = 300, .parts = {{.text = "Shopping", .size = 2},
//                                            {.text = "Milk\t1.89\nBread\t2.40", .tabs = {0,
//                                            -200}}}};
//   DrawnDocument drawn = Draw(note, 96);
//
// Lengths are in points.
#ifndef DORVANE_TESTKIT_DOCUMENT_H_
#define DORVANE_TESTKIT_DOCUMENT_H_

#include <optional>
#include <string>
#include <vector>

#include "pictures/pix_pointer.h"
#include "testkit/colour.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

enum class Filling {
  kEven,
  kDots,  // black ones that look like the colour from afar, as in newspapers
  kBars,  // as a barcode's
  kPhotograph,
  kDisc,
  kDashes,  // along its longer side
};

struct DocumentPart {
  std::string text;  // what stands between two * is emphasised
  double size = 1;   // of its letters, in those of the document
  const char* style = "Regular";
  const char* emphasis = "Italic";
  Alignment alignment = Alignment::kLeft;

  // Where the cells of a row begin that have a '\t' between them; below 0, where they end.
  std::vector<double> tabs = {};

  std::optional<Colour> ink = {};  // the document's if not given
  std::optional<Colour> ground = {}, frame = {};
  Filling filling = Filling::kEven;  // of the ground
  double padding = 0;                // between the text and the edge of its ground

  double left = 0, width = 0;      // within the margins; a width of 0 reaches to the right one
  double space = 6;                // above it
  bool beside = false;             // begins as high as the part before
  std::optional<double> top = {};  // within the margins, if it doesn't follow the parts before
};

struct Document {
  double width = 595;
  double least_height = 0;  // it grows with its parts
  double margin = 36;
  const char* font = "Liberation Sans";
  double points = 11;
  Colour ink = kBlack;
  Colour paper = kWhite;
  std::optional<Colour> lower_paper = {};  // what the paper's colour passes into
  std::vector<DocumentPart> parts;
};

struct DrawnDocument {
  PixPointer picture;  // in colour, without a resolution
  std::string text;    // of each part, row by row
};

DrawnDocument Draw(const Document& document, int dpi);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_DOCUMENT_H_
