#include "engine/fragments/fragment.h"

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

// Lines keep their fragments beyond a recognition run, so only the page ends them.
constinit Pool<Fragment> g_fragments{"page fragment", kPageLifetime, 70};

}  // namespace

SmartFragmentPointer FragmentCreate(Fragment fragment) {
  fragment.references = 0;  // those of another one, when it's a copy
  return SmartFragmentPointer(g_fragments.New(std::move(fragment)));
}

void FragmentFree(Fragment* fragment) {
  g_fragments.Free(fragment);
}

}  // namespace dorvane
