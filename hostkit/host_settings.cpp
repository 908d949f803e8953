// Settings, customisation flags and the data folder.
#include <algorithm>
#include <charconv>
#include <map>
#include <set>

#include "hostkit/host_api.h"
#include "hostkit/host_setup.h"

namespace dorvane {

// A handle to one of these carries a name and no value. The value is looked up in a collection at
// each use, so the same handle serves every collection.
struct HostSetting {
  std::string name;
  bool operator<(const HostSetting& other) const { return name < other.name; }
};

namespace {

constexpr int32_t kFirstCollection = 1;  // always there

using Collection = std::map<std::string, int32_t, std::less<>>;

// The first collection is never erased, and `current` falls back to it when its own is deleted, so
// `current` is always a key of `collections`.
struct SettingsState {
  std::map<int32_t, Collection> collections = {{kFirstCollection, {}}};
  int32_t current = kFirstCollection;
  std::set<HostSetting> names;  // every name that ever had a value; handles point in here
  // The words that the engine reads Vietnamese with are the host's own.
  std::map<std::string, std::string, std::less<>> flag_values = {{"dvn_load_Vie_dict", "1"}};
  std::map<HostFlag*, std::string> flags;  // with their names
  std::string data_folder = "data/";
};

// Made at first use, because flags with static lifetime register here before main. As their
// constructor calls this, the state is complete before they are and is destroyed after them.
SettingsState& State() {
  static SettingsState state;
  return state;
}

// Null stands both for an unknown collection and for a name without a value in it. The pointer
// leads into the map and ends with its entry.
const int32_t* FindValue(int32_t sid, std::string_view name) {
  const auto collection = State().collections.find(sid);
  if (collection == State().collections.end()) return nullptr;
  const auto value = collection->second.find(name);
  return value == collection->second.end() ? nullptr : &value->second;
}

const std::string* FindFlagValue(const char* name) {
  const auto value = State().flag_values.find(name);
  return value == State().flag_values.end() ? nullptr : &value->second;
}

// Several flags may share a name, so the loop goes on after a match. extract() must come first: it
// reads the text that update() then puts in force.
void RefreshFlags(const std::string& name) {
  for (const auto& [flag, flag_name] : State().flags) {
    if (flag_name != name) continue;
    flag->extract();
    flag->update();
  }
}

}  // namespace

int32_t kGetSID() {
  return State().current;
}

// An unknown number leaves the current collection as it is.
void kSetSID(int32_t sid) {
  if (State().collections.contains(sid)) State().current = sid;
}

int32_t kHostCreateSettingsCollection(int32_t sid) {
  auto& collections = State().collections;
  const auto model = collections.find(sid);
  // An unknown `sid` gives an empty collection rather than an error.
  Collection copy = model == collections.end() ? Collection() : model->second;
  // One above the highest number in use. The number of a deleted collection can thus come back:
  // with 1 and 2 there, deleting 2 makes the next one 2 again.
  const int32_t created = collections.rbegin()->first + 1;
  collections.emplace(created, std::move(copy));
  return created;
}

void kHostDeleteSettingsCollection(int32_t sid) {
  if (sid == kFirstCollection) return;
  State().collections.erase(sid);
  if (State().current == sid) State().current = kFirstCollection;
}

uint32_t kHostSetImgFormat(int32_t /*sid*/, int32_t /*reserved*/, int32_t format,
                           int32_t /*reserved2*/) {
  return format == kImageFormatOneBit ? 0 : 1;
}

uint32_t kHostSettingGetHandle(int32_t /*sid*/, const char* key, const HostSetting** handle,
                               int32_t /*reserved*/) {
  // Elements of a std::set stay where they are while others are inserted, and names are never
  // removed, so a handle remains valid once given.
  const auto found = State().names.find(HostSetting{key});
  *handle = found == State().names.end() ? nullptr : &*found;
  return *handle == nullptr ? 1 : 0;
}

// A name can have a handle and still no value in this collection, if it was set in another one.
// `*value` is then 0 and the result 1, as for a null handle.
uint32_t kHostSettingGetInt(int32_t sid, const HostSetting* handle, int32_t* value) {
  const int32_t* found = handle == nullptr ? nullptr : FindValue(sid, handle->name);
  *value = found == nullptr ? 0 : *found;
  return found == nullptr ? 1 : 0;
}

void SetHostSetting(const std::string& name, int32_t value) {
  State().names.insert(HostSetting{name});
  State().collections[State().current][name] = value;
}

// Read anew at each use, so a change of collection counts as well as a change of the value.
CBoolSetting::operator bool() const {
  const int32_t* value = FindValue(State().current, name_);
  return value == nullptr ? default_value_ : *value != 0;
}

// Being constinit, these are ready before any constructor runs at start-up, and they touch State()
// only when read.
constinit const CBoolSetting sts_EnableSpell("sts_EnableSpell", true);
constinit const CBoolSetting sts_quoteInDvn("sts_quoteInDvn", false);
constinit const CBoolSetting sts_bEnableSubstitutions("sts_bEnableSubstitutions", false);
constinit const CBoolSetting sts_DvnEnableConstraints("sts_DvnEnableConstraints", true);

HostFlag::HostFlag(const char* name) : name_(name) {
  State().flags.emplace(this, name);
}

// RefreshFlags calls through the stored pointers, so a flag must leave the map before it is gone.
HostFlag::~HostFlag() {
  State().flags.erase(this);
}

void INT_THRESHOLD::extract() {
  extracted_ = default_value;
  if (const std::string* text = FindFlagValue(name_)) {
    // Text that doesn't begin with a number leaves `extracted_` untouched, and the default set
    // above stays. "12x" gives 12.
    std::from_chars(text->data(), text->data() + text->size(), extracted_);
  }
}

void INT_THRESHOLD::update() {
  value = extracted_;
}

ARRAY_THRESHOLD::ARRAY_THRESHOLD(const char* name, const char* default_text, int32_t capacity,
                                 int32_t /*reserved*/, int32_t /*reserved2*/)
    : HostFlag(name),
      default_text_(default_text == nullptr ? "" : default_text),
      capacity_(static_cast<size_t>(capacity)) {
  // Picks up a value that was set before this object existed.
  extract();
  update();
}

void ARRAY_THRESHOLD::extract() {
  const std::string* text = FindFlagValue(name_);
  extracted_ = text == nullptr ? default_text_ : *text;
}

void ARRAY_THRESHOLD::update() {
  text_ = extracted_.substr(0, capacity_);
}

int32_t Glob::AutoNum = 0;

void SetHostFlag(const std::string& name, const std::string& value) {
  State().flag_values[name] = value;
  RefreshFlags(name);
}

void ClearHostFlag(const std::string& name) {
  State().flag_values.erase(name);
  RefreshFlags(name);
}

void SetHostDataFolder(const std::string& folder) {
  State().data_folder = folder;
  // With the slash in place, a file name can be appended directly.
  if (!folder.ends_with('/')) State().data_folder += '/';
}

size_t kHostGetDataPathU8(char* target, size_t capacity) {
  const std::string& folder = State().data_folder;
  // With a capacity of 5, four bytes and the '\0' are written; with 0, nothing is.
  if (capacity > 0) target[folder.copy(target, capacity - 1)] = '\0';
  // The full length without the '\0', even when the path was cut, so a caller can tell from it how
  // large a buffer to bring.
  return folder.size();
}

}  // namespace dorvane
