/*
 * Keeps the glyph classes learnt from letters, with their readings, in slots that each belong to
 * one resolution. New classes and readings go into page pools, and the entries in a slot's
 * buckets, chosen by width, lead to them. At the end of a page MpdKeepForDocument thins them out,
 * moves the rest into the document's pools and drops what stayed behind; MpdDropPageTemplates
 * alone forgets what the page added. The flag for_document tells which pool an object came from,
 * so it has to be right whenever one is freed.
 */
#include "engine/classify/template_store.h"

#include <algorithm>
#include <utility>

#include "engine/classify/letter_shape.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr int kMostDocumentClasses = 799;
// The smallest sizes of an empty slot start here and the largest at 0, so the first class sets all
// four.
constexpr int32_t kClassSizeUnknown = INT16_MAX;

struct TemplateStore {
  Pool<MpdClass> page_classes{"page mpd", kPageLifetime | kPassLifetime, 100};
  Pool<MpdAlter> page_alters{"page alter", kPageLifetime | kPassLifetime, 100};
  Pool<MpdClass> document_classes{"document mpd", kPermanentLifetime | kDocumentLifetime, 100};
  Pool<MpdAlter> document_alters{"document alter", kPermanentLifetime | kDocumentLifetime, 100};

  std::array<MpdSlot, kMpdSlots> slots;
  int current_slot = 0;
  // Counts the classes of all slots and both pools together.
  int class_count = 0;
  int32_t learn_stamp = 0;
};

constinit TemplateStore g_store;

void CountClasses(int change) {
  g_store.class_count += change;
  StatusSet(StatusWord::kTemplateClasses, change);
}

// A class in the document's pool may hold readings of the page, so each reading is freed by its
// own flag and not by that of its class.
void FreeAlter(MpdAlter* alter) {
  (alter->for_document ? g_store.document_alters : g_store.page_alters).Free(alter);
}

// Leaves the bucket's entry pointing at freed memory. The caller must erase it at once, as
// RemoveClasses does.
void FreeClass(MpdClass* learnt) {
  while (learnt->alters != nullptr) FreeAlter(std::exchange(learnt->alters, learnt->alters->next));
  (learnt->for_document ? g_store.document_classes : g_store.page_classes).Free(learnt);
  CountClasses(-1);
}

template <typename Visit>
void ForEachClass(const MpdSlot& slot, Visit visit) {
  for (const MpdSlot::Bucket& bucket : slot.buckets) {
    for (const MpdEntry& entry : bucket) visit(*entry.learnt);
  }
}

template <typename Test>
void RemoveAlters(const MpdSlot& slot, Test must_go) {
  ForEachClass(slot, [&](MpdClass& learnt) {
    // Walks along the links instead of the readings, so that the first one can be taken out like
    // any other. The slot's alter_count isn't lowered here; callers run RemoveClasses afterwards,
    // which counts anew.
    for (MpdAlter** link = &learnt.alters; *link != nullptr;) {
      if (must_go(learnt, **link)) {
        FreeAlter(std::exchange(*link, (*link)->next));
      } else {
        link = &(*link)->next;
      }
    }
  });
}

void AddToStatistics(MpdSlot& slot, const MpdClass& learnt) {
  slot.smallest_height = std::min(slot.smallest_height, learnt.height);
  slot.largest_height = std::max(slot.largest_height, learnt.height);
  slot.smallest_width = std::min(slot.smallest_width, learnt.width);
  slot.largest_width = std::max(slot.largest_width, learnt.width);
}

MpdSlot::Bucket& BucketFor(MpdSlot& slot, int width) {
  return slot.buckets[static_cast<size_t>(MpdSlot::BucketOf(width))];
}

// Before a class is made, so that it can be filed whatever memory is left then.
void MakeRoomFor(MpdSlot& slot, int width) {
  MpdSlot::Bucket& bucket = BucketFor(slot, width);
  // Grows from 0 to 4, 12 and 28 entries. AddClass then finds a free place, provided it is called
  // with the same width.
  if (bucket.size() == bucket.capacity()) bucket.reserve(2 * bucket.size() + 4);
}

// Both add behind the others.
void AddClass(MpdSlot& slot, MpdClass& learnt) {
  AddToStatistics(slot, learnt);
  // The entry holds copies of the measures and the corner, so the class must be filled in before
  // it is filed.
  BucketFor(slot, learnt.width)
      .push_back({.learnt = &learnt,
                  .measures = {learnt.height, learnt.width, learnt.glyph.density},
                  .corner = MpdCornerOf(learnt.glyph)});
}
void AddAlter(MpdSlot& slot, MpdClass& learnt, MpdAlter& alter) {
  MpdAlter** end = &learnt.alters;
  while (*end != nullptr) end = &(*end)->next;
  *end = &alter;
  ++slot.alter_count;
}

// The smallest and largest sizes can't be narrowed by taking one class away, so they are computed
// again from those that are left.
void CountSlot(MpdSlot& slot) {
  slot.alter_count = 0;
  slot.smallest_height = slot.smallest_width = kClassSizeUnknown;
  slot.largest_height = slot.largest_width = 0;
  ForEachClass(slot, [&](const MpdClass& learnt) {
    AddToStatistics(slot, learnt);
    for (const MpdAlter* alter = learnt.alters; alter != nullptr; alter = alter->next) {
      ++slot.alter_count;
    }
  });
}

template <typename Test>
void RemoveClasses(MpdSlot& slot, Test must_go) {
  for (MpdSlot::Bucket& bucket : slot.buckets) {
    std::erase_if(bucket, [&](const MpdEntry& entry) {
      if (!must_go(*entry.learnt)) return false;
      // Frees inside the test, which erase_if applies once to each entry. The entry goes because
      // true is returned next.
      FreeClass(entry.learnt);
      return true;
    });
    if (bucket.empty()) VectorFree(bucket);
  }
  CountSlot(slot);
}

template <typename Test>
void RemoveClasses(Test must_go) {
  for (MpdSlot& slot : g_store.slots) RemoveClasses(slot, must_go);
}

bool Always(const MpdClass&) {
  return true;
}

bool HasNoReading(const MpdClass& learnt) {
  return learnt.alters == nullptr;
}

// A weak reading goes when another class has the same one: a better one, or an equal one that
// stands before it.
void MpdAlterDedupe(const MpdSlot& slot) {
  const auto has_better_twin = [&](const MpdClass& own_class, const MpdAlter& weak) {
    bool found = false;
    bool is_behind = false;
    ForEachClass(slot, [&](const MpdClass& other) {
      if (&other == &own_class) {
        // From here on the other classes stand behind this one, and an equal twin no longer
        // counts. Of two classes with quality 40 for the same text and style, the first thus keeps
        // its reading and the second loses it.
        is_behind = true;
        return;
      }
      for (const MpdAlter* twin = other.alters; twin != nullptr && !found; twin = twin->next) {
        found = twin->style == weak.style && twin->Text() == weak.Text() &&
                (is_behind ? twin->quality > weak.quality : twin->quality >= weak.quality);
      }
    });
    return found;
  };
  RemoveAlters(slot, [&](const MpdClass& learnt, const MpdAlter& alter) {
    return alter.quality < kLearntQuality && has_better_twin(learnt, alter);
  });
}

// Drops the classes that matched longest ago, those with a steady reading last.
void MpdStoreTrim() {
  if (g_store.class_count <= kMostDocumentClasses) return;
  EngineVector<std::pair<bool, int32_t>> ranks;
  const auto rank = [](const MpdClass& learnt) {
    const bool is_steady = learnt.alters != nullptr && learnt.alters->quality >= kSteadiestQuality;
    // Pairs compare the flag first, and false is less than true: classes without a steady reading
    // go before steady ones, however recently they matched.
    return std::pair{is_steady, learnt.learn_stamp};
  };
  for (const MpdSlot& slot : g_store.slots) {
    ForEachClass(slot, [&](const MpdClass& learnt) { ranks.push_back(rank(learnt)); });
  }
  // With 1000 classes this is the place of index 201: the 201 lowest ranks stand before it and 799
  // are kept. Classes that share the lowest kept rank all stay, so a few more may be left.
  const auto first_kept = ranks.end() - kMostDocumentClasses;
  std::nth_element(ranks.begin(), first_kept, ranks.end());
  const std::pair<bool, int32_t> lowest_kept = *first_kept;
  RemoveClasses([&](const MpdClass& learnt) { return rank(learnt) < lowest_kept; });
}

// Moves what the page taught into the document's pools; what finds no memory there is lost.
MpdClass* MoveToDocument(MpdClass* learnt) {
  MpdAlter** end = &learnt->alters;
  while (*end != nullptr) {
    MpdAlter* alter = *end;
    if (!alter->for_document) {
      // The copy takes over the link to the next reading and so fits into the chain in place of
      // the old one.
      MpdAlter* moved = g_store.document_alters.TryNew(*alter);
      *end = moved != nullptr ? moved : alter->next;
      FreeAlter(alter);
      // The link leads to the next reading already; going on from it would skip one.
      if (moved == nullptr) continue;
      moved->for_document = true;
    }
    end = &(*end)->next;
  }
  if (learnt->for_document) return learnt;
  MpdClass* moved = g_store.document_classes.TryNew();
  // The class stays in the page's pool with its entry intact, and MpdDropPageTemplates removes it
  // afterwards.
  if (moved == nullptr) return learnt;
  *moved = std::move(*learnt);
  // Has to follow the assignment, which brings along the flag of the page's class.
  moved->for_document = true;
  learnt->alters = nullptr;
  // Freed directly and not by FreeClass, since the class lives on elsewhere and the count must not
  // change.
  g_store.page_classes.Free(learnt);
  return moved;
}

}  // namespace

void MpdAlter::UpdateQuality() {
  const int others = letter_count - penalties;
  // Without a host the quality stays at 59 or below: 3 in lexicon_count, 10 letters and 2
  // penalties give 36 + 8 = 44.
  if (host_count < 1) {
    quality = static_cast<uint16_t>(std::clamp((lexicon_count + 15) * 2 + others, 0, 59));
    return;
  }
  // A second host and each one after it raise the base: 2 give 64 and 4 give 72. With any host the
  // result never falls below kSteadiestQuality.
  const int base = host_count < 2 ? kSteadiestQuality : (host_count + 14) * 4;
  quality =
      static_cast<uint16_t>(std::clamp(base + 2 * lexicon_count + others, kSteadiestQuality, 100));
}

MpdSlot& MpdCurrentSlot() {
  return g_store.slots[static_cast<size_t>(g_store.current_slot)];
}

const MpdSlot& MpdSlotAt(int slot) {
  return g_store.slots[static_cast<size_t>(slot)];
}

MpdSlot& MpdPrepareSlot(int number, int x_resolution, int y_resolution) {
  MpdSlot& slot = g_store.slots[static_cast<size_t>(number)];
  // A new resolution empties the slot, as sizes in pixels no longer compare. Pointers to its
  // classes are invalid after that.
  if (slot.x_resolution == x_resolution && slot.y_resolution == y_resolution) return slot;
  RemoveClasses(slot, Always);
  slot.x_resolution = x_resolution;
  slot.y_resolution = y_resolution;
  return slot;
}

void MpdSelectSlot(int slot, int x_resolution, int y_resolution) {
  MpdPrepareSlot(slot, x_resolution, y_resolution);
  g_store.current_slot = slot;
}

int32_t MpdNextStamp() {
  return ++g_store.learn_stamp;
}
int32_t MpdLastStamp() {
  return g_store.learn_stamp;
}
void MpdSetLastStamp(int32_t stamp) {
  g_store.learn_stamp = stamp;
}

MpdClass& MpdClassRestore(MpdSlot& slot, MpdClass&& restored) {
  MakeRoomFor(slot, restored.width);
  MpdClass& learnt = *g_store.document_classes.New();
  CountClasses(1);
  learnt = std::move(restored);
  learnt.for_document = true;
  // A fresh stamp, so that classes restored later count as matched later when the store is
  // trimmed.
  learnt.learn_stamp = MpdNextStamp();
  AddClass(slot, learnt);
  return learnt;
}

void MpdAlterRestore(MpdSlot& slot, MpdClass& learnt, const MpdAlter& restored) {
  MpdAlter* alter = g_store.document_alters.New(restored);
  alter->for_document = true;
  AddAlter(slot, learnt, *alter);
}

MpdClass* MpdClassCreate(const Letter& letter) {
  MpdTemplate glyph = *letter.learnt_template;
  // The template is copied and the room made before the class exists, so nothing half made is left
  // if memory runs out. The letter must have a learnt_template.
  MakeRoomFor(MpdCurrentSlot(), letter.box.Width());
  MpdClass* learnt = g_store.page_classes.TryNew();
  if (learnt == nullptr) return nullptr;
  CountClasses(1);
  learnt->glyph = std::move(glyph);
  learnt->height = letter.box.Height();
  learnt->width = letter.box.Width();
  learnt->blob_count = letter.piece_count;
  learnt->pixel_sum = MpdPixelSum(letter);
  AddClass(MpdCurrentSlot(), *learnt);
  return learnt;
}

MpdAlter* MpdAlterCreate(MpdClass& learnt, const Guess& guess) {
  MpdAlter* alter = g_store.page_alters.TryNew();
  if (alter == nullptr) return nullptr;
  alter->style = guess.style;
  alter->best_confidence = guess.confidence;
  guess.Text().copy(alter->text, Guess::kMaxText);
  // Counted in the current slot, so the class must belong to it.
  AddAlter(MpdCurrentSlot(), learnt, *alter);
  return alter;
}

uint16_t MpdPixelSum(const Letter& letter) {
  // Only the low 16 bits are kept: 70000 pixels give 4464.
  return static_cast<uint16_t>(LetterPixelCount(letter));
}

const MpdAlter* MpdFindAlter(const Guess& guess) {
  if (guess.learnt_class == nullptr) return nullptr;
  const MpdAlter* alter = guess.learnt_class->alters;
  while (alter != nullptr && !alter->Reads(guess)) alter = alter->next;
  return alter;
}

void MpdKeepForDocument() {
  if (g_store.class_count == 0) return;
  for (const MpdSlot& slot : g_store.slots) MpdAlterDedupe(slot);
  // Classes that lost their last reading go before the trimming, or they would take places among
  // the 799.
  RemoveClasses(HasNoReading);
  MpdStoreTrim();
  for (MpdSlot& slot : g_store.slots) {
    for (MpdSlot::Bucket& bucket : slot.buckets) {
      // The entry keeps its place and its measures; only the pointer changes.
      for (MpdEntry& entry : bucket) entry.learnt = MoveToDocument(entry.learnt);
    }
  }
  MpdDropPageTemplates();
}

void MpdDropPageTemplates() {
  for (const MpdSlot& slot : g_store.slots) {
    // Readings go first, since the removal below asks which classes have none left. A document
    // class that got new readings on the page loses just these.
    RemoveAlters(slot, [](const MpdClass&, const MpdAlter& alter) { return !alter.for_document; });
  }
  RemoveClasses(
      [](const MpdClass& learnt) { return !learnt.for_document || HasNoReading(learnt); });
}

void MpdSessionEnd() {
  // The slots keep their resolutions and the current slot stays selected; only what was learnt
  // goes.
  RemoveClasses(Always);
  g_store.learn_stamp = 0;
}

}  // namespace dorvane
