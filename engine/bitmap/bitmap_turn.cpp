/*
 * Turns bitmaps by 90 or 180 degrees with the image library's routines. The public functions
 * assert that the sizes fit and pass a routine to Run, which puts both bitmaps into library order
 * for the call. The forms that return a bitmap make a destination of the right size first.
 */
#include "engine/bitmap/bitmap_turn.h"

#include "engine/bitmap/image_library.h"
#include "ipcore/ip_turn.h"

namespace dorvane {
namespace {

using Turn = IpStatus (*)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t, int);

// An empty source returns early and leaves the destination as it was. The scopes give both bitmaps
// their former order back on return.
void Run(Turn turn, const Bitmap& source, Bitmap& destination) {
  if (!source) return;
  PixelOrderScope source_order(source, PixelOrder::kLibrary);
  PixelOrderScope destination_order(destination, PixelOrder::kLibrary);
  [[maybe_unused]] const int result =
      IpResult(turn(EngineIpContext(), BorderedRows(destination), BorderedRows(source),
                    BorderedWidth(source), BorderedHeight(source), 1));
  assert(result == 0);
}

void QuarterTurn(Turn turn, const Bitmap& source, Bitmap& destination) {
  assert(destination.width() == source.height() && destination.height() == source.width());
  Run(turn, source, destination);
}

// The sides change places: 45 x 7 gives 7 x 45.
Bitmap TurnedBlank(const Bitmap& source) {
  return Bitmap(source.height(), source.width(), source.margins());
}

}  // namespace

void BitmapRotate90Cw(const Bitmap& source, Bitmap& destination) {
  QuarterTurn(IpRotate90Cw, source, destination);
}

void BitmapRotate90Ccw(const Bitmap& source, Bitmap& destination) {
  QuarterTurn(IpRotate90Ccw, source, destination);
}

Bitmap BitmapRotate90Cw(const Bitmap& source) {
  Bitmap turned = TurnedBlank(source);
  BitmapRotate90Cw(source, turned);
  return turned;
}

Bitmap BitmapRotate90Ccw(const Bitmap& source) {
  Bitmap turned = TurnedBlank(source);
  BitmapRotate90Ccw(source, turned);
  return turned;
}

void BitmapRotate180(const Bitmap& source, Bitmap& destination) {
  assert(destination.width() == source.width() && destination.height() == source.height());
  Run(IpRotate180, source, destination);
}

}  // namespace dorvane
