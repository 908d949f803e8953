// Plain text keeps what stands below each other on the page below each other: the lines of a zone
// share character columns.
//
//   TextColumns columns(zone);
//   columns.Column(line.true_left);   // how many characters stand before this place
//
// Columns come from the places where text begins and ends. Places that are close together are one
// column, and where a line needs more characters than there is room for, all columns behind that
// place move to the right.
#ifndef DORVANE_ENGINE_OUTPUT_TEXT_COLUMNS_H_
#define DORVANE_ENGINE_OUTPUT_TEXT_COLUMNS_H_

#include <cstdint>
#include <utility>

#include "engine/document/document_records.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class TextColumns {
 public:
  explicit TextColumns(const DocZone& zone);

  int32_t Column(int32_t x) const { return At(x).column + At(x).shift; }

  // Of the place in its column that most lines share.
  int32_t Marks(int32_t x) const { return At(x).shared_marks; }

  // From this width on a gap is more than a space between two words.
  static bool IsWideGap(const WhiteMarkup& gap, const DocLine& line);

 private:
  struct Place {
    int32_t marks = 0;  // lines and gaps that begin or end here
    int32_t column = 0;
    int32_t shared_marks = 0;
    int32_t shift = 0;
    int32_t needed = 0;  // the most characters that a line has before this place
  };

  const Place& At(int32_t x) const;
  Place& At(int32_t x) { return const_cast<Place&>(std::as_const(*this).At(x)); }

  void Mark(int32_t x);
  void TextLineColumns(const DocLine& line, bool is_first_pass);
  void TextGapColumns(const WhiteMarkup& gap, int32_t& count, bool is_first_pass);
  void TextColumnSolve();

  int32_t font_;
  int32_t width_;               // of a column, in tenths of a millimetre
  EngineVector<Place> places_;  // by x
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_TEXT_COLUMNS_H_
