// Turning the page image by quarters.
#ifndef DORVANE_ENGINE_PREP_PAGE_TURN_H_
#define DORVANE_ENGINE_PREP_PAGE_TURN_H_

namespace dorvane {

enum class PageTurn { kClockwise, kCounterClockwise, kHalf };

// Turns the image of the current page, and with a quarter turn exchanges its sides, offsets and
// resolutions. Nothing else follows: zones, lines and labels are the caller's. 0 or an error; then
// the page is as it was.
int PageOrientationTransform(PageTurn turn);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_TURN_H_
