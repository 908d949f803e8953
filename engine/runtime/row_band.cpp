/*
 * Keeps one global band of rows, both ends inclusive, and judges boxes by their middle row.
 */
#include "engine/runtime/row_band.h"

namespace dorvane {
namespace {

struct RowBand {
  int32_t top = -1;
  int32_t bottom = 32'767;
};
RowBand g_band;

}  // namespace

void RowBandReset() {
  g_band = {};
}
void RowBandSetTop(int32_t row) {
  g_band.top = row;
}
void RowBandSetBottom(int32_t row) {
  g_band.bottom = row;
}
int32_t RowBandGetTop() {
  return g_band.top;
}

bool RowBandExcludes(const Rect& box) {
  // Rows -2 to -1 give -2, outside the default band; dividing by 2 would give -1, inside it.
  const int32_t middle = (box.top + box.bottom) >> 1;  // rounds down, also above the page
  return middle < g_band.top || middle > g_band.bottom;
}

}  // namespace dorvane
