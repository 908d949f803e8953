// Layout analysis ends automatic zoning: it puts zones into columns and reading order. It lies
// above page preparation, and hangs itself in here at start-up.
#ifndef DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_
#define DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_

namespace dorvane {

void ZonesOrderByColumns();

// Called in this order. Without layout analysis zones are at least read column by column.
struct LayoutHooks {
  void (*reset_settings)() = [] {};           // AutoZoneSettingsReset
  void (*drop_border_noise)() = [] {};        // ZonesDropBorderNoise
  void (*precheck)() = [] {};                 // AutoZonePrecheck
  void (*auto_zone)() = ZonesOrderByColumns;  // AutoZone
};

void SetLayoutHooks(const LayoutHooks& hooks);
const LayoutHooks& Layout();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_LAYOUT_HOOKS_H_
