#include "engine/zones/page_record.h"

namespace dorvane {

PageRecord& CurrentPage() {
  static PageRecord page;
  return page;
}

}  // namespace dorvane
