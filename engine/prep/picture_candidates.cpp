#include "engine/prep/picture_candidates.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"
#include "engine/bitmap/morphology.h"
#include "engine/prep/mask_steps.h"
#include "engine/runtime/settings.h"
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
using RunClasses = std::array<RunClass, 4>;  // the longest runs first

RunClasses RunClassesOf(const PageRecord& page, int32_t working_resolution, int x_shift,
                        int y_shift) {
  const int32_t x = page.x_resolution, y = page.y_resolution;
  const int32_t largest_letter = SettingGet(Setting::kLargestCharacter) * 5 / 4;
  const auto length = [x_shift](int32_t columns) { return std::max(columns >> x_shift, 1); };
  return {{{length(3 * x), largest_letter * working_resolution / 144},
           {length(2 * x), y / 2 >> y_shift},
           {length(x), y / 4 >> y_shift},
           {length(x / 2), y / 8 >> y_shift}}};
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

WideRuns FindWideRuns(const Bitmap& page, const PrepMaskParams& params, const PrepBitmaps& bitmaps,
                      WideBands wide_bands) {
  const int x_shift = params.resolution.shifts.x + 1, y_shift = params.resolution.shifts.y + 1;
  const RunClasses classes = RunClassesOf(CurrentPage(), params.resolution.y, x_shift, y_shift);
  const int32_t pad = (classes.front().length + 7) / 8 * 8;
  const auto without_pad = [&](const Bitmap& padded) {
    Bitmap image = BitmapCloneBlank(bitmaps.v_rule_mask);
    BitmapCopyRect(padded, pad, 0, padded.width() - 2 * pad, padded.height(), image, 0, 0);
    return image;
  };

  const int32_t shortest = classes.back().length;
  Bitmap runs = WhiteRuns(page, bitmaps.v_rule_mask, shortest, pad, x_shift, y_shift);
  Bitmap covered = BitmapCloneBlank(runs);
  const auto take = [&](const RunClass& run_class) {
    Bitmap closed = BitmapCloneBlank(runs);
    RunLengthCloseV(runs, closed, run_class.closing_height, EdgeGaps::kFill);
    MorphDilateRunsH(closed, covered, run_class.length);
  };
  const size_t last = wide_bands == WideBands::kFind ? 0 : 1;
  WideRuns wide;
  for (size_t i = classes.size(); i-- > last;) {
    if (i == 0) {
      wide.explained = without_pad(covered);
      BitmapClear(covered);
    }
    take(classes[i]);
    if (i == last) break;
    Bitmap longer = BitmapCloneBlank(runs);
    MorphErodeRunsH(runs, longer, classes[i - 1].length - classes[i].length + 1);
    runs = std::move(longer);
  }
  if (last > 0) {
    wide.explained = without_pad(covered);
  } else {
    wide.bands = without_pad(covered);
    MaskRemove(wide.bands, wide.explained);
  }
  return wide;
}

Bitmap PictureCandidates(const Bitmap& page, const PrepMaskParams& params,
                         const PrepBitmaps& bitmaps) {
  return MaskInverse(FindWideRuns(page, params, bitmaps, WideBands::kLeaveOut).explained);
}

}  // namespace dorvane
