// Numbered properties: how settings, zone properties and the like are described, read and written.
//
// A table has one row for each property, in ascending order of ids. A record holds the values,
// one slot for each row of its table, in the same order. A property can be locked: it refuses to
// be set while the engine is in certain states. Code that knows its property uses the typed
// accessors of the record's owner (SettingGet and so on); requests are for lists of them.
#ifndef DORVANE_ENGINE_RUNTIME_PROPERTY_H_
#define DORVANE_ENGINE_RUNTIME_PROPERTY_H_

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/runtime/engine_state.h"

namespace dorvane {

// The three kinds of pointer differ only in when their owner releases them.
enum class PropertyType : uint32_t {
  kInteger = 2,
  kString = 3,
  kPointer = 4,
  kRecognitionPointer = 5,
  kPicturePointer = 6,
};

struct PropertyDescriptor {
  uint32_t id = 0;
  PropertyType type = PropertyType::kInteger;
  int32_t default_value = 0;
  EngineState locked_while = EngineState::kNone;  // any of these
  void (*release)(void* pointer) = nullptr;       // what becomes of a pointer that goes
};

struct PropertySlot {
  int32_t number = 0;
  void* pointer = nullptr;
  std::optional<std::string> text;
};

using PropertyTable = std::span<const PropertyDescriptor>;
using PropertyRecord = std::span<PropertySlot>;

// What an integer reads as that does not exist.
inline constexpr int32_t kNotRead = -9876;

template <typename T>
concept PropertyId = std::is_enum_v<T>;
template <typename T>
concept PropertyNumber = std::integral<T> || std::is_enum_v<T>;

// One value on its way into a record or out of it. A request for property 0 does nothing.
struct PropertyRequest {
  uint32_t id = 0;
  int32_t value = kNotRead;
  int32_t length = 0;       // of a text; when reading, first the room for it
  void* pointer = nullptr;  // a pointer, a text to store, or the room for a text

  PropertyRequest() = default;
  template <PropertyId Id>
  explicit PropertyRequest(Id property) : id(static_cast<uint32_t>(property)) {}
  template <PropertyId Id, PropertyNumber Number>
  PropertyRequest(Id property, Number number)
      : id(static_cast<uint32_t>(property)), value(static_cast<int32_t>(number)) {}
  template <PropertyId Id>
  PropertyRequest(Id property, void* object)
      : id(static_cast<uint32_t>(property)), pointer(object) {}
  template <PropertyId Id>
  PropertyRequest(Id property, std::string_view text)
      : id(static_cast<uint32_t>(property)),
        length(static_cast<int32_t>(text.size())),
        pointer(const_cast<char*>(text.data())) {}  // storing a text only reads it
  template <PropertyId Id>
  PropertyRequest(Id property, const char* text)
      : PropertyRequest(property, std::string_view(text)) {}

  // To read a text into `room`.
  template <PropertyId Id>
  static PropertyRequest ReadInto(Id property, std::span<char> room) {
    PropertyRequest request(property, static_cast<void*>(room.data()));
    request.length = static_cast<int32_t>(room.size());
    return request;
  }

  // Copies a text and its terminating zero into the room, as far as they fit.
  void AnswerText(std::string_view text);
};

// Requests as an argument, so that they can also be written there:
//   ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kCaption}, {ZoneProperty::kName, "a"}});
struct PropertyRequests : std::span<const PropertyRequest> {
  using span::span;
  PropertyRequests(std::initializer_list<PropertyRequest> requests)
      : span(requests.begin(), requests.size()) {}
};

// Null for an id that is not in the table.
const PropertyDescriptor* PropertyFind(uint32_t id, PropertyTable table);

// These answer 0 or kNoSuchProperty, PropertySet also kNotAllowed for a locked property. Setting a
// pointer releases the old one; setting a text without length or pointer leaves no value.
int PropertySet(const PropertyRequest& request, PropertyTable table, PropertyRecord record);
int PropertyGet(PropertyRequest& request, PropertyTable table, PropertyRecord record);
int PropertySetRelease(uint32_t id, std::span<PropertyDescriptor> table,
                       void (*release)(void* pointer));

// Applies or reads the requests in order and stops at the first that fails.
int PropertySetAll(std::span<const PropertyRequest> requests, PropertyTable table,
                   PropertyRecord record);
int PropertyGetAll(std::span<PropertyRequest> requests, PropertyTable table, PropertyRecord record);

// The slot of a property, or null.
PropertySlot* PropertyFieldAddress(uint32_t id, PropertyTable table, PropertyRecord record);

// Integers to their defaults, texts and pointers to none. Releases nothing.
void PropertyDefaults(PropertyTable table, PropertyRecord record);

// Releases and forgets every pointer of one type.
void PropertyReleaseType(PropertyTable table, PropertyType type, PropertyRecord record);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_PROPERTY_H_
