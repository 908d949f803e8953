#include "engine/prep/picture_candidates.h"

#include <algorithm>
#include <array>
#include <cstddef>

#include "engine/bitmap/image_library.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"
#include "ipcore/ip_subsample.h"
#include "ipcore/ip_wide_loops.h"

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

// The page at full height and reduced width, without any ink lost. So many words of white stand
// before each row.
Bitmap NarrowPage(const Bitmap& page, int x_shift, int lead) {
  Bitmap narrow(page.width() >> x_shift, page.height(), {.left = 32 * lead});
  PixelOrderScope order(page, PixelOrder::kLibrary);
  narrow.TurnTo(PixelOrder::kLibrary);
  IpResult(IpSubsample2(EngineIpContext(), ImageRows(narrow), narrow.width(), narrow.height(),
                        ImageRows(page), 1 << x_shift));
  return narrow;
}

// Every pixel of ink takes the `columns` before it, in all rows at once.
IP_WIDE_LOOPS
void SpreadToLeft(uint32_t* words, size_t count, int columns) {
  for (int spread = 0; spread < columns;) {
    const int step = std::min({spread + 1, columns - spread, 31});
    for (size_t i = 0; i + 1 < count; ++i) {
      words[i] |= words[i] << step | words[i + 1] >> (32 - step);
    }
    spread += step;
  }
}

// The class of the shortest runs: where one of the page's rows has so much white from a pixel on.
// Rules count as white, and so does what lies beside the page, where the image has `pad` columns.
Bitmap WhiteRuns(const Bitmap& page, const Bitmap& rules, int32_t least, int32_t pad, int x_shift,
                 int y_shift) {
  const int lead = (least + 30) / 32;
  Bitmap ink = NarrowPage(page, x_shift, lead);
  const int32_t height = std::min(ink.height(), rules.height() << y_shift);
  const PixelOrderScope rules_order(rules, PixelOrder::kLibrary);
  for (int32_t y = 0; y < height; ++y) {
    RasterOpWords(rules.Words(y >> y_shift), ink.Words(y), ink.words_per_row(),
                  RasterOpCode::kAndNot);
  }
  SpreadToLeft(ink.BufferWords(0), ink.Buffer().size(), least - 1);

  // The first row of each block gets the ink that is in all of them.
  Bitmap white(ink.width() + 2 * pad, rules.height());
  for (int32_t y = 0; y < height; ++y) {
    const int32_t block = y >> y_shift, first = block << y_shift;
    if (y == first) {
      RowsFillBox(white, {0, block, white.width() - 1, block});
    } else {
      RasterOpWords(ink.BufferWords(y), ink.BufferWords(first), ink.stride() / 4,
                    RasterOpCode::kAnd);
    }
  }
  BitmapLayout blocks = ink.layout();
  blocks.height = (height + (1 << y_shift) - 1) >> y_shift;
  blocks.stride <<= y_shift;
  BitmapBlit(Bitmap(blocks, ink.BufferWords(0), ink.order()), -32 * lead, 0,
             ink.width() + 32 * lead, blocks.height, white, pad - 32 * lead, 0,
             kIpBlitClearWhereSource);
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
