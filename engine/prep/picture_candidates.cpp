#include "engine/prep/picture_candidates.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"
#include "engine/bitmap/morphology.h"
#include "engine/prep/mask_steps.h"
#include "engine/zones/page_record.h"
#include "ipcore/ip_row_scan.h"
#include "ipcore/ip_subsample.h"

namespace dorvane {
namespace {

// White runs of one class join across ink that's no higher than their closing height: the longer
// the white above and below a line, the more of it they bridge.
struct RunClass {
  int32_t length;
  int32_t closing_height;
};
using RunClasses = std::array<RunClass, 3>;  // the longest runs first

RunClasses RunClassesOf(const PageRecord& page, int x_shift, int y_shift) {
  const int32_t x = page.x_resolution, y = page.y_resolution;
  return {{{2 * x >> x_shift, y / 2 >> y_shift},
           {x >> x_shift, y / 4 >> y_shift},
           {x / 2 >> x_shift, y / 8 >> y_shift}}};
}

// The page at full height and reduced width, without any ink lost.
Bitmap NarrowPage(const Bitmap& page, int x_shift) {
  Bitmap narrow(page.width() >> x_shift, page.height(), kNoMargins);
  PixelOrderScope page_order(page, PixelOrder::kLibrary);
  PixelOrderScope order(narrow, PixelOrder::kLibrary);
  IpResult(IpSubsample2(EngineIpContext(), ImageRows(narrow), narrow.width(), narrow.height(),
                        ImageRows(page), 1 << x_shift));
  return narrow;
}

// A white run stands at its first pixel and is shorter by one less than the class's length. At the
// edges of the page white goes on as far as the image has room, `pad` on either side.
IpRun Shortened(IpRun run, int32_t length, int32_t width, int32_t pad) {
  return {run.first == 0 ? 0 : run.first + pad,
          run.last == width - 1 ? width - 1 + 2 * pad : run.last + pad - (length - 1)};
}

// The class of the shortest runs. Rules count as white.
Bitmap WhiteRuns(const Bitmap& page, const Bitmap& rules, int32_t least, int32_t pad, int x_shift,
                 int y_shift) {
  const Bitmap narrow = NarrowPage(page, x_shift);
  const int32_t width = std::min(narrow.width(), rules.width());
  PixelOrderScope rules_order(rules, PixelOrder::kLibrary);
  PixelOrderScope narrow_order(narrow, PixelOrder::kLibrary);
  Bitmap white(width + 2 * pad, rules.height());
  EngineVector<uint32_t> row(static_cast<size_t>((width + 31) / 32));
  for (int32_t y = 0; y < narrow.height() && y >> y_shift < rules.height(); ++y) {
    const uint32_t* const ink = narrow.Words(y);
    const uint32_t* const rule = rules.Words(y >> y_shift);
    for (size_t i = 0; i < row.size(); ++i) row[i] = ink[i] & ~rule[i];
    IpVisitRuns(row.data(), {0, width - 1}, false, [&](IpRun run) {
      const IpRun kept = Shortened(run, least, width, pad);
      if (kept.first <= kept.last) BitSpanSet(white.Row(y >> y_shift), kept.first, kept.last);
    });
  }
  return white;
}

}  // namespace

Bitmap PictureCandidates(const Bitmap& page, const PrepMaskParams& params,
                         const PrepBitmaps& bitmaps) {
  const int x_shift = params.resolution.shifts.x + 1, y_shift = params.resolution.shifts.y + 1;
  const RunClasses classes = RunClassesOf(CurrentPage(), x_shift, y_shift);
  const int32_t pad = ((3 * CurrentPage().x_resolution >> x_shift) + 7) / 8 * 8;

  const int32_t shortest = classes.back().length;
  Bitmap runs = WhiteRuns(page, bitmaps.v_rule_mask, shortest, pad, x_shift, y_shift);
  Bitmap covered = BitmapCloneBlank(runs);
  for (size_t i = classes.size(); i-- > 0;) {
    Bitmap closed = BitmapCloneBlank(runs);
    RunLengthCloseV(runs, closed, classes[i].closing_height, EdgeGaps::kFill);
    MorphDilateRunsH(closed, covered, classes[i].length);
    if (i == 0) break;
    Bitmap longer = BitmapCloneBlank(runs);
    MorphErodeRunsH(runs, longer, classes[i - 1].length - classes[i].length + 1);
    runs = std::move(longer);
  }
  Bitmap explained = BitmapCloneBlank(bitmaps.v_rule_mask);
  BitmapCopyRect(covered, pad, 0, covered.width() - 2 * pad, covered.height(), explained, 0, 0);
  return MaskInverse(explained);
}

}  // namespace dorvane
