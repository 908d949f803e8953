// Which white runs of a zone's lines may be tabs: those before and behind numbers, wide ones, those
// that a rule crosses, and those that stand below each other.
#ifndef DORVANE_ENGINE_DOCUMENT_TAB_WHITES_H_
#define DORVANE_ENGINE_DOCUMENT_TAB_WHITES_H_

#include "engine/document/document_records.h"

namespace dorvane {

// Sets WhiteMarkup::tab_flags and DocLine::first_tab.
void TabWhiteClassify(DocZone& zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TAB_WHITES_H_
