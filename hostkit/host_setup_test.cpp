/*
 * Sets settings, flags, the log and the data folder as a host does, and reads them back through
 * the calls and objects that the engine has for them. What is set belongs to the whole process and
 * outlasts a test, so the tests use names of their own or put a value back. The log goes to a
 * temporary folder and is closed before its file is read.
 */
#include "hostkit/host_setup.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "hostkit/host_api.h"
#include "testkit/temporary_folder.h"

namespace dorvane {
namespace {

std::string Content(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

int32_t Value(const char* key) {
  const HostSetting* handle = nullptr;
  kHostSettingGetHandle(0, key, &handle, 0);
  // Begins with -1, so that a 0 in the tests shows that the call wrote it. For an unknown name the
  // handle passed on is null.
  int32_t value = -1;
  kHostSettingGetInt(kGetSID(), handle, &value);
  return value;
}

TEST(HostSettings, CollectionsAreCopies) {
  const HostSetting* handle = nullptr;
  // There is no handle until a name first gets a value, so nothing else in this program may set
  // this name earlier.
  EXPECT_NE(kHostSettingGetHandle(0, "test.size", &handle, 0), 0u);
  EXPECT_EQ(handle, nullptr);
  EXPECT_EQ(Value("test.size"), 0);

  SetHostSetting("test.size", 157286400);
  const int32_t page_sid = kGetSID();
  const int32_t image_sid = kHostCreateSettingsCollection(page_sid);
  kSetSID(image_sid);
  EXPECT_EQ(Value("test.size"), 157286400);
  // Goes to the current collection, the copy; the 157286400 in the page's collection must survive
  // it.
  SetHostSetting("test.size", 5);
  EXPECT_EQ(Value("test.size"), 5);
  EXPECT_EQ(kHostSetImgFormat(image_sid, 0, kImageFormatOneBit, 0), 0u);
  kSetSID(page_sid);
  kHostDeleteSettingsCollection(image_sid);
  EXPECT_EQ(Value("test.size"), 157286400);
  kSetSID(image_sid);
  EXPECT_EQ(kGetSID(), page_sid) << "a deleted collection cannot become current";
}

TEST(HostSettings, BooleansAreReadAtEachUse) {
  EXPECT_TRUE(sts_EnableSpell);
  SetHostSetting("sts_EnableSpell", 0);
  EXPECT_FALSE(sts_EnableSpell);
  SetHostSetting("sts_EnableSpell", 1);
  EXPECT_TRUE(sts_EnableSpell);
}

TEST(HostFlags, FollowTheConfiguration) {
  SetHostFlag("test_number", "3");
  THRESHOLD<INT_THRESHOLD> number("test_number", 0, 0, "bool_");
  // The 1 is replaced by the 3 set above as soon as update() runs. As the default it comes back
  // once the flag is cleared.
  number.value = number.default_value = 1;
  number.extract();
  number.update();
  ARRAY_THRESHOLD text("test_text", "page.txt", 8, 0, 0);
  EXPECT_EQ(number, 3);
  EXPECT_STREQ(text.text(), "page.txt");

  // "0" is a value like others and must not be taken for a flag that isn't set, which would give
  // 1.
  SetHostFlag("test_number", "0");
  SetHostFlag("test_text", "longer than eight");
  EXPECT_EQ(number, 0);
  EXPECT_STREQ(text.text(), "longer t");

  ClearHostFlag("test_number");
  ClearHostFlag("test_text");
  EXPECT_EQ(number, 1);
  EXPECT_STREQ(text.text(), "page.txt");
}

// The module takes a va_list, so this stands in for a caller with variable arguments. Opening,
// arguments and closing make one line, "[1]>Read(page=3, x);", and the folder is cut from the
// file's path.
void RecordCall(LogModule* log, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  log->RecordCall("[%i]>%s(", 1, "Read", format, arguments, ");", kLogInformation, "a/page.cpp",
                  12);
  va_end(arguments);
}

TEST(HostLog, WritesWhatIsAskedFor) {
  const testkit::TemporaryFolder folder;
  const std::string path = folder.Path("log.txt");
  ASSERT_TRUE(OpenHostLog(path, HostLogDetail::kEverything));
  RecordCall(g_RecLogModules[kInformationLogModule], "page=%d, %s", 3, "x");
  g_RecLogModules[kInformationLogModule]->RecordReturn("[%i] %s Return 0x%x", 1, "Read", 0x8004C40D,
                                                       kLogInformation, "page.cpp", 20);
  // The code comes back unchanged, so that a caller can return it in the same statement.
  EXPECT_EQ(_kHostSetError(0x8004C802, 0, nullptr, 0, "page.cpp", 30), 0x8004C802);
  CloseHostLog();
  EXPECT_EQ(g_RecLogModules[kErrorLogModule], nullptr);
  EXPECT_EQ(Content(path),
            "page.cpp:12: [1]>Read(page=3, x);\n"
            "page.cpp:20: [1] Read Return 0x8004c40d\n"
            "error: page.cpp:30: host error 0x8004c802\n");

  ASSERT_TRUE(OpenHostLog(path, HostLogDetail::kErrors));
  // A module that isn't wanted is a null pointer, which callers have to check before logging.
  EXPECT_EQ(g_RecLogModules[kInformationLogModule], nullptr);
  EXPECT_NE(g_RecLogModules[kErrorLogModule], nullptr);
  EXPECT_FALSE(OpenHostLog(folder.Path("no/log.txt"), HostLogDetail::kErrors));
  // The failed opening has also ended the log that was open before it.
  EXPECT_EQ(g_RecLogModules[kErrorLogModule], nullptr);
}

TEST(HostText, PathsAreBuiltFromTheDataFolder) {
  SetHostDataFolder("/srv/Erkennung/für alle");
  // The folder was given without a slash at its end, yet the name must follow one.
  EXPECT_STREQ(buff_of<char>(kHostGetDataPathU8).add("latin1.shp").data(),
               "/srv/Erkennung/für alle/latin1.shp");
  char small[5];
  // The length counts UTF-8 bytes, two for each "ü", and includes the added slash, although only
  // four bytes fit beside the '\0'.
  EXPECT_EQ(kHostGetDataPathU8(small, sizeof small), std::strlen("/srv/Erkennung/für alle/"));
  EXPECT_STREQ(small, "/srv");

  // A dot in a folder's name must not matter here, and a name without an extension gives an empty
  // text, not null.
  EXPECT_STREQ(find_name("a.b/page.tar.gz"), "page.tar.gz");
  EXPECT_STREQ(find_ext("page.tar.gz"), ".gz");
  EXPECT_STREQ(find_ext("page"), "");
}

}  // namespace
}  // namespace dorvane
