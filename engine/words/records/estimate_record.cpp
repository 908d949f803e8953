/*
 * Makes and frees estimates and their entries, which come from two pools. An estimate owns its
 * lists, so EstimateFree gives back the entries before the record that points to them; null is
 * allowed there and as an empty list.
 */
#include "engine/words/records/estimate_record.h"

#include <utility>

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<Estimate> g_estimates{"estimate", kPageLifetime | kPassLifetime, 50};
constinit Pool<EstEntry> g_entries{"estentry", kPageLifetime | kPassLifetime, 50};

}  // namespace

EstEntry* EstEntryCreate(const EstEntry& entry) {
  return g_entries.New(entry);
}
void EstEntryFreeList(EstEntry* first) {
  while (first != nullptr) g_entries.Free(std::exchange(first, first->next));
}

Estimate* EstimateCreate() {
  return g_estimates.New();
}
void EstimateFree(Estimate* estimate) {
  if (estimate == nullptr) return;
  for (EstEntry* entries : estimate->lists) EstEntryFreeList(entries);
  g_estimates.Free(estimate);
}

}  // namespace dorvane
