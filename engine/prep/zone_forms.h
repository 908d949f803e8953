// Zones are found, joined and put in order as boxes. For a host that wants polygons they are made
// boxes for that time. Its own pictures come back as they were.
#ifndef DORVANE_ENGINE_PREP_ZONE_FORMS_H_
#define DORVANE_ENGINE_PREP_ZONE_FORMS_H_

#include "engine/runtime/engine_vector.h"
#include "engine/zones/zone_table.h"

namespace dorvane {

class BoxFormScope {
 public:
  BoxFormScope();
  ~BoxFormScope();
  BoxFormScope(const BoxFormScope&) = delete;
  BoxFormScope& operator=(const BoxFormScope&) = delete;

  // Gives the zones the form that the host wants. They keep exactly the pixels that they own.
  void Finish();

 private:
  struct HostPicture {
    int zone;
    ZoneOutline outline;
  };

  const bool wants_polygons_;
  EngineVector<HostPicture> host_pictures_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_ZONE_FORMS_H_
