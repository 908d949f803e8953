/*
 * Holds the settings and the start-up properties in one global object and gives access to them by
 * id. Each group pairs a table of descriptors, built from constants, with a record of values, and
 * the property functions work on both. SettingsSetList passes a state check before the locks of
 * single rows apply, while SettingSet meets only the locks. A flag notes that PageSetCoarse chose
 * the coarse mode, so that PageForgetCoarse takes back only that choice.
 */
#include "engine/runtime/settings.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr size_t kSettingCount = 71;
constexpr size_t kStartupPropertyCount = 6;

// Each object has its own copy of the table, and the constructor fills the record from it, so
// values stand at their defaults from the start.
template <size_t kCount>
struct Properties {
  std::array<PropertyDescriptor, kCount> table;
  std::array<PropertySlot, kCount> record{};

  explicit Properties(const std::array<PropertyDescriptor, kCount>& rows) : table(rows) {
    PropertyDefaults(table, record);
  }
  // An unknown id or a property that isn't an integer reads as kNotRead, which can't be mistaken
  // for a switch that is off.
  int32_t Number(int id) const {
    const PropertyDescriptor* property = PropertyFind(static_cast<uint32_t>(id), table);
    if (property == nullptr || property->type != PropertyType::kInteger) return kNotRead;
    return record[static_cast<size_t>(property - table.data())].number;
  }
};

// Rows begin as unlocked integers with default 0, and the steps below change only the exceptions.
// A setting that none of them names stays that way.
constexpr std::array<PropertyDescriptor, kSettingCount> SettingRows() {
  std::array<PropertyDescriptor, kSettingCount> rows{};
  for (size_t row = 0; row < rows.size(); ++row) {
    // Ids without gaps let row_of index by id - 1. For this kSettingCount must reach the highest
    // Setting, now kYenSign with 71.
    rows[row].id = static_cast<uint32_t>(row + 1);
  }
  const auto row_of = [&rows](Setting setting) -> PropertyDescriptor& {
    return rows[static_cast<size_t>(setting) - 1];
  };

  // Every id from 44 to 63 becomes a text, so a number setting must not be placed within this
  // range.
  for (int id = static_cast<int>(Setting::kOpeningSingleQuote);
       id <= static_cast<int>(Setting::kRejectMark); ++id) {
    row_of(static_cast<Setting>(id)).type = PropertyType::kString;
  }

  constexpr struct {
    Setting setting;
    int32_t value;
  } kDefaults[] = {
      {Setting::kSmallestCharacter, 5},
      {Setting::kLargestCharacter, 72},
      {Setting::kWordImageXAspect, 1},
      {Setting::kWordImageYAspect, 1},
      {Setting::kWordImageRowBits, 32},
      {Setting::kDeskewAngle, 55},
      {Setting::kCoarseDeskewAngle, 109},
      {Setting::kSuspectConfidence, 999},
      {Setting::kHighestConfidence, 999},
      {Setting::kQueuedWordLimit, -30000},
      {Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kNormal)},
      {Setting::kSecondOpinion, 1},
      {Setting::kReportProgress, 1},
      {Setting::kKeepZoneLayout, 1},
      {Setting::kPlainLayout, 1},
      {Setting::kOutputFormat, 102},
      {Setting::kRecordSeparator, 1},
      {Setting::kLargestScaling, 100},
      {Setting::kReserved34, 1000},
      {Setting::kRepeatLines, 1},
      {Setting::kPdfPageLook, 1},
      {Setting::kMarginWidth, 6},
      {Setting::kAutoZonePrecheck, 1},
      {Setting::kYenSign, 1},
  };
  for (const auto& [setting, value] : kDefaults) row_of(setting).default_value = value;

  for (Setting setting :
       {Setting::kWordImageXAspect, Setting::kWordImageYAspect, Setting::kWordImageRowBits}) {
    row_of(setting).locked_while = EngineState::kRecognizing;
  }
  // PropertySet refuses these two already in kReadyToRecognize, not just while recognition runs.
  for (Setting setting : {Setting::kResolutionMode, Setting::kSecondOpinion}) {
    row_of(setting).locked_while = EngineState::kRecognizing | EngineState::kReadyToRecognize;
  }
  return rows;
}

constexpr std::array<PropertyDescriptor, kStartupPropertyCount> StartupRows() {
  // Values stand in the order of ids: the fourth, 3'200, belongs to kLowSpans, whose id is 4. A
  // new property needs its value at the matching place and a higher kStartupPropertyCount.
  constexpr int32_t kDefaults[] = {157'286'400, 51'200, 60'000, 3'200, 1, 0};
  std::array<PropertyDescriptor, kStartupPropertyCount> rows{};
  for (size_t row = 0; row < rows.size(); ++row) {
    rows[row].id = static_cast<uint32_t>(row + 1);
    rows[row].default_value = kDefaults[row];
    rows[row].locked_while = EngineState::kSessionOpen;
  }
  return rows;
}

struct Settings {
  Properties<kSettingCount> settings{SettingRows()};
  Properties<kStartupPropertyCount> startup{StartupRows()};
  bool is_found_coarse = false;  // the resolution mode is the engine's, not the host's
  void (*changed)() = nullptr;
};
// The constructors that fill this object aren't constexpr, so static initialisers in other files
// must not count on its values.
Settings g_settings;

void ReportChange() {
  if (g_settings.changed != nullptr) g_settings.changed();
}

}  // namespace

int SettingsSetList(std::span<const PropertyRequest> requests) {
  int result = ApiStateCheck(ApiCall::kSettingsSetList);
  if (result == 0) {
    result = PropertySetAll(requests, g_settings.settings.table, g_settings.settings.record);
  }
  constexpr auto kMode = static_cast<uint32_t>(Setting::kResolutionMode);
  // A list that names the resolution mode makes it the host's choice, which PageForgetCoarse then
  // leaves alone.
  if (std::ranges::find(requests, kMode, &PropertyRequest::id) != requests.end()) {
    g_settings.is_found_coarse = false;
  }
  // Reported after a failure, too, since requests before the failing one have already taken
  // effect.
  ReportChange();
  return result;
}

int SettingsGetList(std::span<PropertyRequest> requests) {
  if (const int refused = ApiStateCheck(ApiCall::kSettingsGetList)) return refused;
  return PropertyGetAll(requests, g_settings.settings.table, g_settings.settings.record);
}

// The result of PropertySet is dropped, so a caller that must know whether a lock held has to read
// the setting back. The hook isn't called.
void SettingSet(Setting setting, int32_t value) {
  if (setting == Setting::kResolutionMode) g_settings.is_found_coarse = false;
  PropertySet({setting, value}, g_settings.settings.table, g_settings.settings.record);
}

int32_t SettingGet(Setting setting) {
  return g_settings.settings.Number(static_cast<int>(setting));
}

// The pointer leads into the stored string, so it must not be used once that text is set again or
// SettingsDefaults has run. Settings that are numbers hold no text and give null.
const char* SettingGetString(Setting setting) {
  const PropertySlot* slot = PropertyFieldAddress(
      static_cast<uint32_t>(setting), g_settings.settings.table, g_settings.settings.record);
  return slot != nullptr && slot->text ? slot->text->c_str() : nullptr;
}

std::string_view SettingGetText(Setting setting) {
  const char* const text = SettingGetString(setting);
  // A string_view must not be built from a null pointer, hence the empty literal.
  return text != nullptr ? text : "";
}

void PageSetCoarse() {
  // If the host has chosen the coarse mode itself, the flag stays false and PageForgetCoarse won't
  // undo that choice.
  if (PageIsCoarse()) return;
  SettingSet(Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kCoarse));
  // This has to follow SettingSet, which clears the flag whenever it is given the resolution mode.
  g_settings.is_found_coarse = true;
}

void PageForgetCoarse() {
  // The flag is read and cleared in one step, so a second call does nothing. The mode then becomes
  // kNormal; no earlier value is remembered.
  if (!std::exchange(g_settings.is_found_coarse, false)) return;
  SettingSet(Setting::kResolutionMode, static_cast<int32_t>(ResolutionMode::kNormal));
}

void SettingsDefaults() {
  // This writes the record directly, so locks don't hold it back.
  PropertyDefaults(g_settings.settings.table, g_settings.settings.record);
  ReportChange();
}

void SetSettingsHook(void (*changed)()) {
  g_settings.changed = changed;
}

void StartupPropertiesDefaults() {
  PropertyDefaults(g_settings.startup.table, g_settings.startup.record);
}

// There is no ApiStateCheck here: each row is locked during kSessionOpen, so PropertySet itself
// refuses changes then.
int StartupPropertiesSet(std::span<const PropertyRequest> requests) {
  return PropertySetAll(requests, g_settings.startup.table, g_settings.startup.record);
}

int32_t StartupPropertyGet(StartupProperty property) {
  return g_settings.startup.Number(static_cast<int>(property));
}

}  // namespace dorvane
