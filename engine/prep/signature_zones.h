// Contracts end in lines to sign on, side by side, with the names of those who sign. The names
// belong to no column of the text above.
#ifndef DORVANE_ENGINE_PREP_SIGNATURE_ZONES_H_
#define DORVANE_ENGINE_PREP_SIGNATURE_ZONES_H_

namespace dorvane {

// Makes one zone of what stands at such lines at the end of the page.
void SignatureZonesJoin();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_SIGNATURE_ZONES_H_
