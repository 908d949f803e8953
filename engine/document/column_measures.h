// How well lines fit a column of their block: aligned left, right, at the decimal point or centred.
// Lines are those from `first` to the one numbered `last`.
#ifndef DORVANE_ENGINE_DOCUMENT_COLUMN_MEASURES_H_
#define DORVANE_ENGINE_DOCUMENT_COLUMN_MEASURES_H_

#include <cstdint>

#include "engine/document/document_queries.h"

namespace dorvane {

inline constexpr int32_t kCannotAlign = 101;  // as a misfit

// Sets the column's kind and its misfit.
void ColumnMeasure(BlockColumn& column, const DocLine& first, TabKind kind, int32_t last);
void ColumnKindChoose(BlockColumn& column, const DocLine& first, int32_t last);

int32_t AlignmentMisfit(const BlockColumn& column, const DocLine& first, int32_t last);

// What stands in a column, as a number. An empty span is one.
struct NumberField {
  bool is_number = false;
  bool has_point = false;
  int32_t alignment_x = 0;  // the decimal point, or the end
};
NumberField NumberFieldInfo(const ColumnSpan& span, const DocLine& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_COLUMN_MEASURES_H_
