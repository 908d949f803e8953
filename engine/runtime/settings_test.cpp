/*
 * Checks how settings, startup properties and property tables store, refuse, copy and release
 * values. The fixture puts the engine state and the default settings in place before a test and
 * resets them afterwards, because both are shared by the whole process. Tests then use StateScope
 * or StateSet to bring about the states in which requests are refused. The last test needs none of
 * this: it works on a table and a record of its own.
 */
#include "engine/runtime/settings.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "engine/runtime/error.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

class Settings : public testing::Test {
 protected:
  void SetUp() override {
    StatusInit();
    SettingsDefaults();
  }
  void TearDown() override {
    StatusSet(StatusWord::kState, 0);
    SettingsDefaults();
  }
};

TEST_F(Settings, ListStopsAtALockedSetting) {
  const StateScope recognizing(EngineState::kRecognizing);
  // Requests are taken in order and nothing is undone: kYenSign is stored before kWordImageXAspect
  // is refused, and kMetricPaper is not reached.
  const PropertyRequest requests[] = {
      {Setting::kYenSign, 1}, {Setting::kWordImageXAspect, 7}, {Setting::kMetricPaper, 1}};
  EXPECT_EQ(SettingsSetList(requests), Result(EngineError::kNotAllowed));
  EXPECT_EQ(SettingGet(Setting::kYenSign), 1);
  EXPECT_EQ(SettingGet(Setting::kWordImageXAspect), 1);
  EXPECT_EQ(SettingGet(Setting::kMetricPaper), 0);
}

TEST_F(Settings, HookHearsOfEveryListEvenARefusedOne) {
  // Static, so that the lambda below needs no capture.
  static int calls;
  calls = 0;
  SetSettingsHook([] { ++calls; });
  SettingsDefaults();
  const PropertyRequest request(Setting::kSmallestCharacter, 8);
  EXPECT_EQ(SettingsSetList({&request, 1}), 0);
  StateSet(EngineState::kFatalError);
  EXPECT_EQ(SettingsSetList({&request, 1}), Result(EngineError::kNotAllowed));
  // Taken out before TearDown, whose SettingsDefaults would call it again.
  SetSettingsHook(nullptr);
  EXPECT_EQ(calls, 3);
}

TEST_F(Settings, TextsAreCopiedByLength) {
  const auto set = [](std::string_view text) {
    const PropertyRequest request(Setting::kDocumentName, text);
    return SettingsSetList({&request, 1});
  };
  EXPECT_EQ(SettingGetString(Setting::kDocumentName), nullptr);
  // The view ends inside the literal, with a t and not a zero behind it, so only its length can
  // say where to stop.
  EXPECT_EQ(set(std::string_view("letter").substr(0, 3)), 0);
  EXPECT_STREQ(SettingGetString(Setting::kDocumentName), "let");
  EXPECT_EQ(set({"a\0b", 3}), 0);
  EXPECT_STREQ(SettingGetString(Setting::kDocumentName), "a");

  // What is read ends with its zero only where there is room for it.
  EXPECT_EQ(set("0123456789"), 0);
  // The zero is counted in read: ten characters give 11 with room for 20, but 10 with room for 10.
  // The text is the first eight bytes of the buffer, where # marks what was not written.
  const struct {
    int32_t room, read;
    std::string text;
  } kCases[] = {{4, 4, "0123####"}, {10, 10, "01234567"}, {20, 11, "01234567"}, {0, 0, "########"}};
  for (const auto& c : kCases) {
    std::array<char, 20> buffer;
    buffer.fill('#');
    auto request =
        PropertyRequest::ReadInto(Setting::kDocumentName, std::span(buffer).first(c.room));
    EXPECT_EQ(SettingsGetList({&request, 1}), 0);
    EXPECT_EQ(request.length, c.read);
    EXPECT_EQ(std::string(buffer.data(), 8), c.text);
  }

  EXPECT_EQ(set(""), 0);
  EXPECT_EQ(SettingGetString(Setting::kDocumentName), nullptr);
}

TEST_F(Settings, StartupPropertiesAreFixedInASession) {
  StartupPropertiesDefaults();
  EXPECT_EQ(StartupPropertyGet(StartupProperty::kMemoryBudget), 157'286'400);
  const PropertyRequest boxes(StartupProperty::kZoneShapeForm, 2);
  EXPECT_EQ(StartupPropertiesSet({&boxes, 1}), 0);
  const PropertyRequest unknown(static_cast<StartupProperty>(7), 1);
  EXPECT_EQ(StartupPropertiesSet({&unknown, 1}), Result(EngineError::kNoSuchProperty));

  // The same property could be set a moment ago; with a session open it is refused and keeps its
  // 2.
  const StateScope open(EngineState::kSessionOpen);
  const PropertyRequest polygons(StartupProperty::kZoneShapeForm, 1);
  EXPECT_EQ(StartupPropertiesSet({&polygons, 1}), Result(EngineError::kNotAllowed));
  EXPECT_EQ(StartupPropertyGet(StartupProperty::kZoneShapeForm), 2);
}

// A table with gaps between its ids and with pointers, as zones have it.
TEST(Property, PointersAreReleasedWhenTheyGo) {
  static int released;
  released = 0;
  enum class Id { kNumber = 1, kLines = 4, kPicture = 5, kLast = 9 };
  std::array<PropertyDescriptor, 4> table = {{
      {.id = 1, .default_value = 3},
      {.id = 4, .type = PropertyType::kPointer},
      {.id = 5, .type = PropertyType::kPicturePointer},
      {.id = 9, .default_value = 7},
  }};
  std::array<PropertySlot, 4> record;
  PropertyDefaults(table, record);
  EXPECT_EQ(PropertySetRelease(3, table, nullptr), Result(EngineError::kNoSuchProperty));
  // The release function adds up what the pointers lead to, 1 or 10, so the sum tells which of
  // them went.
  for (const uint32_t id : {4u, 5u}) {
    EXPECT_EQ(PropertySetRelease(id, table, [](void* p) { released += *static_cast<int*>(p); }), 0);
  }

  int one = 1, ten = 10;
  EXPECT_EQ(PropertySet({Id::kLines, &one}, table, record), 0);
  EXPECT_EQ(PropertySet({Id::kPicture, &ten}, table, record), 0);
  EXPECT_EQ(released, 0);
  // Replacing a pointer releases the old one, which adds 1. Releasing the picture type then adds
  // 10 and leaves kLines alone, though it holds the same address.
  EXPECT_EQ(PropertySet({Id::kLines, &ten}, table, record), 0);
  EXPECT_EQ(released, 1);
  PropertyReleaseType(table, PropertyType::kPicturePointer, record);
  EXPECT_EQ(released, 11);

  PropertyRequest requests[] = {PropertyRequest(Id::kLast), PropertyRequest(Id::kPicture),
                                PropertyRequest(Id::kLines)};
  EXPECT_EQ(PropertyGetAll(requests, table, record), 0);
  EXPECT_EQ(requests[0].value, 7);
  EXPECT_EQ(requests[1].pointer, nullptr);
  EXPECT_EQ(requests[2].pointer, &ten);
}

}  // namespace
}  // namespace dorvane
