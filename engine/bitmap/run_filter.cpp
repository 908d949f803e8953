/*
 * Works on ink as runs, to add changed runs to a bitmap or to pick whole components. The walk
 * collects what a callback leaves of a row and then sets it in the destination. The selection lets
 * the image library find the components, measures the ink each one covers in a reference image,
 * and draws those that pass into a new bitmap. The row functions are given engine pixel order and
 * the library's search library order, which the scopes provide.
 */
#include "engine/bitmap/run_filter.h"

#include <algorithm>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"

namespace dorvane {
namespace {

// Calls visit(y, run) for the runs of a component, top row first.
template <typename Visit>
void ForEachRun(const IpFoundComponent& component, Visit visit) {
  // The entries of `rows` are indices into `runs`; a row's runs end where the next row's begin, so
  // `rows` holds one entry more than the component has rows.
  for (int i = 0; i < component.height; ++i) {
    for (uint32_t run = component.rows[size_t(i)]; run < component.rows[size_t(i + 1)]; ++run) {
      visit(component.top + i, component.runs[run]);
    }
  }
}

bool CoversLongRuns(const IpFoundComponent& component, const Bitmap& reference,
                    const LongRunSelection& selection) {
  int64_t ink = 0, weighted = 0;
  ForEachRun(component, [&](int y, IpRun run) {
    // A source pixel x stands for reference columns 2x and 2x + 1, so a run from 4 to 5 covers 8
    // to 11 and ends before 12. The limits to width and height matter where the reference ends
    // before the doubled source does.
    const int end = std::min(2 * run.last + 2, reference.width());
    for (int row = 2 * y; row < std::min(2 * y + 2, reference.height()); ++row) {
      BitRowVisitRuns(reference.Row(row), 2 * run.first, end, [&](int first, int last) {
        const int64_t length = std::min(last - first + 1, selection.longest_run);
        ink += length;
        weighted += length * length;
      });
    }
  });
  // The mean is weighted / ink, multiplied out to avoid a division. Two runs of 8 under a
  // `longest_run` of 6 give ink 12 and weighted 72, a mean of 6, which passes a least mean of 600
  // but not 601. A component over blank reference fails whatever the limit.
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
    // This only sets pixels, so when both bitmaps are the same, a run that was dropped or
    // shortened keeps its old ink. Nothing here clips the run: `change` has to keep it within the
    // row.
    for (const IpRun& run : kept) BitSpanSet(destination.Row(y), run.first, run.last);
  }
}

Bitmap BitmapSelectLongRunComponents(const Bitmap& source, const Bitmap& reference,
                                     const LongRunSelection& selection) {
  // One bitmap could not be in library order for the search and in engine order for the reading of
  // its runs at the same time.
  if (&source == &reference) return {};
  Bitmap selected(source.width(), source.height(), source.margins());
  // Without columns the last one, width - 1, would be -1.
  if (source.width() == 0) return selected;
  PixelOrderScope source_order(source, PixelOrder::kLibrary);
  PixelOrderScope reference_order(reference, PixelOrder::kEngine);
  IpResult(IpCcExtractImage(EngineIpContext(), source.Words(0),
                            static_cast<uint32_t>(source.stride()), {0, source.width() - 1},
                            {.row_count = source.height(),
                             .least_height = selection.least_height,
                             .connectivity = selection.connectivity,
                             .with_runs = true},
                            [&](const IpFoundComponent& component) {
                              // The library has already applied the least height; the width is
                              // tested first because it spares reading the reference.
                              if (component.width <= selection.greatest_width &&
                                  CoversLongRuns(component, reference, selection)) {
                                ForEachRun(component, [&](int y, IpRun run) {
                                  BitSpanSet(selected.Row(y), run.first, run.last);
                                });
                              }
                              return IpNext::kGoOn;
                            }));
  return selected;
}

}  // namespace dorvane
