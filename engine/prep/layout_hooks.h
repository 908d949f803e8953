// Layout analysis ends automatic zoning: it puts zones into columns and reading order. It lies
// above page preparation, and hangs itself in here at start-up.
#ifndef DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_
#define DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_

namespace dorvane {

// Called in this order; hooks that aren't set do nothing.
struct LayoutHooks {
  void (*reset_settings)() = [] {};     // AutoZoneSettingsReset
  void (*drop_border_noise)() = [] {};  // ZonesDropBorderNoise
  void (*precheck)() = [] {};           // AutoZonePrecheck
  void (*auto_zone)() = [] {};          // AutoZone
  void (*free_plan)() = [] {};          // PagePlanFree, when the page goes
};

void SetLayoutHooks(const LayoutHooks& hooks);
const LayoutHooks& Layout();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_
