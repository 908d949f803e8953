// What stands side by side on a page: rows of text, or of zones, that share their gutters.
#ifndef DORVANE_ENGINE_PREP_TEXT_SECTIONS_H_
#define DORVANE_ENGINE_PREP_TEXT_SECTIONS_H_

#include "engine/prep/text_cells.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

// Calls `visit` for each set of cells that has blank space above and below, the uppermost first. In
// a table that's a line. Lines that stand close may overlap a little.
void VisitTextRows(TextCells cells, IpFunctionRef<void(const TextCells&)> visit);

class TextSection {
 public:
  bool GoesOnWith(const TextCells& row) const;
  void Add(const TextCells& row);

  bool IsEmpty() const { return rows_ == 0; }
  int32_t bottom() const { return bottom_; }
  const TextCells& cells() const { return cells_; }

 private:
  TextCells cells_;
  int32_t bottom_ = 0, widest_gap_ = 0;
  int rows_ = 0;
};

// From left to right. Cells without gutters are a single part.
EngineVector<TextCells> PartsBetweenGutters(const TextCells& cells);
EngineVector<TextCells> PartsBetween(const EngineVector<Gutter>& gutters, const TextCells& cells);

// By a picture, or by a headline in white on black.
bool IsCrossed(const Gutter& gutter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_SECTIONS_H_
