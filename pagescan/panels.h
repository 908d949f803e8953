// Title bars, buttons, boxes and the heads of tables have a ground of their own, darker than the
// paper around them and often darker than their print.
#ifndef DORVANE_PAGESCAN_PANELS_H_
#define DORVANE_PAGESCAN_PANELS_H_

#include <vector>

#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

enum class PanelPrint { kAny, kLight };

// `grey` has 8 bits a pixel. Where print stands on an even ground that is darker than what is
// around it, the ground becomes as light as that, and the print dark. All else stays as it is;
// without any such ground the result is the picture itself. `with_light_print` takes the places of
// those that had some.
PixPointer WithoutPanels(PixPointer grey, PanelPrint print = PanelPrint::kAny,
                         std::vector<ShapeBox>* with_light_print = nullptr);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PANELS_H_
