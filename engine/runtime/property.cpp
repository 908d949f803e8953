/*
 * Finds, stores and reads numbered properties that are held as two parallel arrays, a table of
 * descriptors and a record of slots. Access by id goes through PropertyFind to a row and from
 * there to the slot of the same index, so both arrays must agree in length and order. The row's
 * type, not the way a request was built, decides which of its fields are used. Nothing is kept
 * here between calls, but PropertySet asks the engine's state whether a lock applies.
 */
#include "engine/runtime/property.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int kNoSuchProperty = Result(EngineError::kNoSuchProperty);

bool IsPointer(PropertyType type) {
  return type != PropertyType::kInteger && type != PropertyType::kString;
}

// The pointer is nulled even when the row has no release function, so a second call finds nothing
// to release.
void Release(const PropertyDescriptor& property, PropertySlot& slot) {
  if (slot.pointer != nullptr && property.release != nullptr) property.release(slot.pointer);
  slot.pointer = nullptr;
}

std::optional<std::string> TextOf(const PropertyRequest& request) {
  if (request.length < 1 || request.pointer == nullptr) return std::nullopt;
  const auto* text = static_cast<const char*>(request.pointer);
  // The text ends at its first zero or after length bytes, whichever comes first, so the source
  // needs no terminator.
  return std::string(text, strnlen(text, static_cast<size_t>(request.length)));
}

}  // namespace

void PropertyRequest::AnswerText(std::string_view text) {
  if (length < 1 || pointer == nullptr) {
    length = 0;
    return;
  }
  // The count includes the terminating zero if that fits. "abc" with room for 10 gives copied 4
  // and characters 3, then a zero; with room for 3 both are 3 and no zero is written, so readers
  // must go by length.
  const size_t copied = std::min(text.size() + 1, static_cast<size_t>(length));
  const size_t characters = std::min(text.size(), copied);
  auto* room = static_cast<char*>(pointer);
  std::copy_n(text.data(), characters, room);
  if (copied > characters) room[characters] = '\0';
  length = static_cast<int32_t>(copied);
}

const PropertyDescriptor* PropertyFind(uint32_t id, PropertyTable table) {
  // Ids count from 1 with few gaps, so the row stands at id - 1 or a little before.
  if (id == 0 || table.empty()) return nullptr;
  // Ascending ids from 1 can't stand further back than row id - 1. With ids 1, 2, 4 a search for 3
  // starts at row 2, steps back from id 4 to id 2 and answers null.
  size_t row = std::min<size_t>(id, table.size()) - 1;
  while (row > 0 && table[row].id > id) --row;
  return table[row].id == id ? &table[row] : nullptr;
}

PropertySlot* PropertyFieldAddress(uint32_t id, PropertyTable table, PropertyRecord record) {
  assert(table.size() == record.size());
  const PropertyDescriptor* property = PropertyFind(id, table);
  return property != nullptr ? &record[static_cast<size_t>(property - table.data())] : nullptr;
}

int PropertySet(const PropertyRequest& request, PropertyTable table, PropertyRecord record) {
  if (request.id == 0) return 0;
  const PropertyDescriptor* property = PropertyFind(request.id, table);
  if (property == nullptr) return kNoSuchProperty;
  if (StateHasAny(property->locked_while)) return Result(EngineError::kNotAllowed);

  PropertySlot& slot = *PropertyFieldAddress(request.id, table, record);
  if (property->type == PropertyType::kInteger) {
    slot.number = request.value;
  } else if (property->type == PropertyType::kString) {
    slot.text = TextOf(request);
  } else {
    // This must come before the new pointer is stored, because Release nulls the slot.
    Release(*property, slot);
    slot.pointer = request.pointer;
  }
  return 0;
}

// Locks don't apply to reading. An unknown id leaves the request as it was, so one built without a
// value still holds kNotRead.
int PropertyGet(PropertyRequest& request, PropertyTable table, PropertyRecord record) {
  if (request.id == 0) return 0;
  const PropertyDescriptor* property = PropertyFind(request.id, table);
  if (property == nullptr) return kNoSuchProperty;

  const PropertySlot& slot = *PropertyFieldAddress(request.id, table, record);
  if (property->type == PropertyType::kInteger) {
    request.value = slot.number;
  } else if (property->type == PropertyType::kString) {
    if (slot.text) {
      request.AnswerText(*slot.text);
    } else {
      // Length 0 means no text: a stored empty one answers 1, for its zero, if there is any room.
      request.length = 0;
    }
  } else {
    request.pointer = slot.pointer;
  }
  return 0;
}

int PropertySetRelease(uint32_t id, std::span<PropertyDescriptor> table,
                       void (*release)(void* pointer)) {
  if (id == 0) return 0;
  const PropertyDescriptor* property = PropertyFind(id, table);
  if (property == nullptr) return kNoSuchProperty;
  // PropertyFind gives only a const row, so its index is used to reach the writable one.
  table[static_cast<size_t>(property - table.data())].release = release;
  return 0;
}

int PropertySetAll(std::span<const PropertyRequest> requests, PropertyTable table,
                   PropertyRecord record) {
  for (const PropertyRequest& request : requests) {
    // Requests before the failing one stay applied; nothing is rolled back.
    if (const int error = PropertySet(request, table, record)) return error;
  }
  return 0;
}

int PropertyGetAll(std::span<PropertyRequest> requests, PropertyTable table,
                   PropertyRecord record) {
  for (PropertyRequest& request : requests) {
    if (const int error = PropertyGet(request, table, record)) return error;
  }
  return 0;
}

void PropertyDefaults(PropertyTable table, PropertyRecord record) {
  assert(table.size() == record.size());
  for (size_t row = 0; row < table.size(); ++row) {
    // Old pointers are overwritten here, so an owner that wants them released calls
    // PropertyReleaseType first.
    record[row] = {.number = table[row].default_value, .pointer = nullptr, .text = std::nullopt};
  }
}

void PropertyReleaseType(PropertyTable table, PropertyType type, PropertyRecord record) {
  assert(table.size() == record.size());
  for (size_t row = 0; row < table.size(); ++row) {
    if (IsPointer(type) && table[row].type == type) Release(table[row], record[row]);
  }
}

}  // namespace dorvane
