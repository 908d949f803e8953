#include "engine/bitmap/run_filter.h"

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/shape_drawing.h"

namespace dorvane {
namespace {

bool CoversLongRuns(const IpFoundComponent& component, const Bitmap& reference,
                    const LongRunSelection& selection) {
  const int32_t left = component.left, top = component.top;
  Bitmap shape(component.width, component.height);
  RunRecordsDraw(component, shape, {.x0 = left, .y0 = top});
  Bitmap covered(2 * shape.width(), 2 * shape.height());
  BitmapCopyRect(reference, 2 * left, 2 * top, covered.width(), covered.height(), covered, 0, 0);
  BitmapCombineScaled(covered, shape, 1, 1, RasterOpCode::kAnd);
  EngineVector<int32_t> counts(static_cast<size_t>(selection.longest_run) + 1);
  BitmapColumnRunHistogram(covered, counts, {.edge_runs = true, .overflow = true});
  int64_t ink = 0, weighted = 0;
  for (int64_t length = 1; length < std::ssize(counts); ++length) {
    const int64_t pixels = length * counts[static_cast<size_t>(length)];
    ink += pixels;
    weighted += pixels * length;
  }
  return ink > 0 && selection.least_mean_run * ink <= 100 * weighted;
}

}  // namespace

void BitmapRunWalk(const Bitmap& source, Bitmap& destination, IpFunctionRef<bool(IpRun&)> change) {
  PixelOrderScope source_order(source, PixelOrder::kEngine);
  PixelOrderScope destination_order(destination, PixelOrder::kEngine);
  EngineVector<IpRun> kept;  // until the row has been read, which may be the one written to
  for (int y = 0; y < source.height(); ++y) {
    kept.clear();
    BitRowVisitRuns(source.Row(y), 0, source.width(), [&](int first, int last) {
      IpRun run{first, last};
      if (change(run)) kept.push_back(run);
    });
    for (const IpRun& run : kept) BitSpanSet(destination.Row(y), run.first, run.last);
  }
}

Bitmap BitmapSelectLongRunComponents(const Bitmap& source, const Bitmap& reference,
                                     const LongRunSelection& selection) {
  if (&source == &reference) return {};
  Bitmap selected(source.width(), source.height(), source.margins());
  ExtractComponents(source,
                    {.connectivity = selection.connectivity,
                     .with_shapes = true,
                     .least_width = selection.least_width},
                    [&](const IpFoundComponent& component) {
                      if (component.height <= selection.greatest_height &&
                          CoversLongRuns(component, reference, selection)) {
                        RunRecordsDraw(component, selected);
                      }
                      return IpNext::kGoOn;
                    });
  return selected;
}

}  // namespace dorvane
