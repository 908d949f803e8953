// Drawn pages by which hosts are served: what the engine is given, what the host asks for, and what
// must come out. Each holds something that can make text vanish or change in silence.
#ifndef DORVANE_TESTKIT_HOST_JOBS_H_
#define DORVANE_TESTKIT_HOST_JOBS_H_

#include <string>
#include <vector>

#include "engine/prep/prep_options.h"
#include "engine/runtime/zone_property.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

struct HostZone {
  Rect box;
  std::string characters = {};  // that may be read there; empty: all
  ZoneShapeForm form = ZoneShapeForm::kPolygon;
};

struct HostJob {
  std::string name;
  TextPage page;  // the image as it is given, the characters as they stand once it's prepared
  std::vector<PrepOption> preparations;  // one call each
  std::vector<HostZone> zones = {};      // the host's own; without any, the engine finds them
  int rules = 0;                         // underlined words, and blanks to fill in
};

std::vector<HostJob> DrawHostJobs();

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_HOST_JOBS_H_
