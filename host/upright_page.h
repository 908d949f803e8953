// Which way up a page is read. The engine lays it by the shape of its lines; whether it stands on
// its head or lies on its side only shows while its letters are read, so a page may be read several
// times. Only pages whose zones the engine finds are turned.
#ifndef DORVANE_HOST_UPRIGHT_PAGE_H_
#define DORVANE_HOST_UPRIGHT_PAGE_H_

#include <cstdint>
#include <functional>
#include <optional>

#include "engine/prep/prep_options.h"

namespace dorvane {

enum class PageWay { kAsItCame, kTurnedOver };  // by half

// All answer 0, or the code with which the page ends. The first reading begins with the page as it
// came.
struct PageSteps {
  std::function<uint32_t(PageWay way)> start_anew;
  std::function<uint32_t(PrepOption turn)> find_zones;  // on the page, turned from where it lies
  std::function<uint32_t()> recognise;
};

// `has_rows`: whether the page's lines run across it, if that's known, or down. The engine looks
// for itself otherwise. Answers as the steps do.
uint32_t ReadUpright(const PageSteps& steps, std::optional<bool> has_rows);

// For pages without lines, which read no better the other way up.
uint32_t ReadAsItLies(const PageSteps& steps);

}  // namespace dorvane

#endif  // DORVANE_HOST_UPRIGHT_PAGE_H_
