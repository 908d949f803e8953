// Ink within text zones that isn't text, but would be read as letters: the dashed borders of
// tickets and coupons, and the empty tick boxes of forms.
#ifndef DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
#define DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_

namespace dorvane {

// Takes them out of the page. Zones without other text go.
void PageEraseOrnaments();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_ORNAMENTS_H_
