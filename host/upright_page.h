// Which way up a page is read. The engine lays it by the shape of its lines; whether it stands on
// its head or lies on its side only shows while its letters are read, so a page may be read several
// times. Only pages whose zones the engine finds are turned.
#ifndef DORVANE_HOST_UPRIGHT_PAGE_H_
#define DORVANE_HOST_UPRIGHT_PAGE_H_

#include <cstdint>
#include <functional>

#include "engine/prep/prep_options.h"

namespace dorvane {

// Both answer 0, or the code with which the page ends.
struct PageSteps {
  std::function<uint32_t(PrepOption turn)> find_zones;  // on the page, turned from where it lies
  std::function<uint32_t()> recognise;
};

// `has_rows`: the page isn't turned by a quarter unless it can't be read. Answers as the steps do.
uint32_t ReadUpright(const PageSteps& steps, bool has_rows);

}  // namespace dorvane

#endif  // DORVANE_HOST_UPRIGHT_PAGE_H_
