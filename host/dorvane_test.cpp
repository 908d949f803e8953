/*
 * Reads whole pages and makes them go wrong: data files are taken away, the host's callback stops
 * the page, throws or raises a signal, and the heap refuses memory. The fixture gives each test a
 * data folder of its own and ends the engine after it. Its Read and ReadSound leave the text and
 * the number of progress calls in static members, which hold until the next read. After most
 * failures ExpectSoundPage reads a small page again, which shows that the engine recovered. Tests
 * that need the engine's own zoning or a document call RecognisePage, since DorvaneRec has no
 * argument for either.
 */
#include "host/dorvane.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <filesystem>
#include <functional>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "host/page_driver.h"
#include "hostkit/host_setup.h"
#include "testkit/failing_heap.h"
#include "testkit/read_page.h"
#include "testkit/source_path.h"
#include "testkit/temporary_folder.h"
#include "testkit/text_page.h"

extern "C" {
// These three come from the sanitizer's runtime and are declared by hand, so the test links only
// in a build that has it.
size_t __sanitizer_get_current_allocated_bytes();
void __lsan_disable();
void __lsan_enable();
}

namespace dorvane {

namespace {

constexpr uint32_t Code(HostResult result) {
  return static_cast<uint32_t>(result);
}

// A page that is read right, letter by letter.
constexpr char kText[] = "Three tall trees\n";

// Drawn once, at the first call, and shared by the tests; each read makes its own HostPage of it.
const PageScan& SmallScan() {
  static const PageScan scan = testkit::ScanOf(testkit::DrawText("Three tall trees").image, 300);
  return scan;
}

// Long enough for the host to hear of it while it is read.
const PageScan& LongScan() {
  static const PageScan scan = [] {
    std::string text;
    for (int line = 0; line < 40; ++line) text += "Three tall trees and three tall trees\n";
    return testkit::ScanOf(testkit::DrawText(text).image, 300);
  }();
  return scan;
}

// A page that exists but has nothing to read: no image, no zones and no language. The zone count
// is 0, so a caller that asks for a zone anyway gets an exception.
class ImagelessPage : public CPage {
 public:
  int32_t GetPage() const override { return 0; }
  const char* GetPathName() const override { return nullptr; }
  LanguageFlags GetEnabledLanguages() const override { return languages_; }
  int32_t OCRZoneCount() const override { return 0; }
  const CZone& OCRZone(int32_t) const override { throw std::out_of_range("no zone"); }
  HostImage* GetImage(int32_t) override { return nullptr; }

 private:
  std::array<uint32_t, kHostLanguageCount> languages_ = {};
};

// What the host does at its n-th progress call.
struct Host {
  // Counted from 0, so 5 means the sixth progress call. The default is never reached: such a host
  // only counts and answers 0.
  int call = std::numeric_limits<int>::max();
  std::function<uint32_t()> action;
  int calls = 0;
  int32_t percent = 0;

  static uint32_t OnProgress(ProgressBlock* block, void* context) {
    auto* host = static_cast<Host*>(context);
    host->percent = block->percent;
    // The call is counted before the action runs, so `calls` is right even when the action throws
    // or never returns. The action's answer goes to the engine, where anything but 0 asks it to
    // stop.
    return host->calls++ == host->call ? host->action() : 0;
  }
};

class DorvaneTest : public testing::Test {
 protected:
  void SetUp() override {
    // The files are copied because tests rename them and add others, which must not touch the
    // source tree.
    for (const char* name : {"charsettable.chr", "latin1.shp", "english.lng"}) {
      std::filesystem::copy(testkit::SourcePath("data/") + name, data_.Path(name));
    }
    SetHostDataFolder(data_.Path(""));
  }
  // The engine outlives a page, so without this the next test would go on with an engine started
  // from this test's folder.
  void TearDown() override { DorvaneQuit(); }

  // Reads through DorvaneRec into letters of its own, and sets g_calls and g_text after a failure
  // too. `host` is a copy that serves as the callback's context, so the caller's object doesn't
  // see the count.
  static uint32_t Read(const HostPage& page, Host host = {}) {
    CLetterCont letters;
    const uint32_t result =
        DorvaneRec(page.Handle(), nullptr, Host::OnProgress, &host, &letters, 0, 0);
    g_calls = host.calls;
    g_text = TextOf(letters);
    return result;
  }
  static uint32_t ReadSound(Host host = {}) {
    // A host with an action gets the long page, which has enough progress calls for the action's
    // turn to come. This goes by the action alone: one that never runs still selects the long
    // page.
    HostPage page(host.action == nullptr ? SmallScan() : LongScan());
    page.EnableLanguage(HostLanguage::kEnglish);
    page.AddZone(page.Area());
    return Read(page, std::move(host));
  }
  // A page whose zones the engine looks for itself.
  static uint32_t ReadAndZone(Host host = {}) {
    // No zone is added: finds_zones leaves that to the engine. Neither g_text nor g_calls is set
    // here, so callers have just the result to go by.
    HostPage page(LongScan());
    page.EnableLanguage(HostLanguage::kEnglish);
    CLetterCont letters;
    return RecognisePage({.page = page.Handle(),
                          .checker = nullptr,
                          .callback = Host::OnProgress,
                          .context = &host,
                          .letters = &letters,
                          .has_dots = false,
                          .finds_zones = true});
  }
  // Reads the small page, which also starts the engine if it's down. `after` names the event
  // before it in the message of a failed check.
  static void ExpectSoundPage(const std::string& after) {
    EXPECT_EQ(ReadSound(), 0u) << after;
    EXPECT_EQ(g_text, kText) << after;
  }

  static inline int g_calls = 0;
  static inline std::string g_text;
  testkit::TemporaryFolder data_;
};

TEST_F(DorvaneTest, NoFailureOfTheHostReachesTheNextPage) {
  // Changes one property of a zone that covers the whole page. That is the page's only zone, so
  // once it doesn't count for this engine nothing is left to read.
  const auto with_zone = [](auto change) {
    HostPage page(SmallScan());
    change(*page.AddZone(page.Area()));
    return Read(page);
  };
  const auto without_file = [this](const char* name) {
    // The alphabets are loaded as the engine starts, so a running engine would not notice that
    // their file is gone. The file is back under its name before the sound page that follows each
    // case.
    DorvaneQuit();
    std::filesystem::rename(data_.Path(name), data_.Path("away"));
    const uint32_t result = ReadSound();
    std::filesystem::rename(data_.Path("away"), data_.Path(name));
    return result;
  };
  const struct {
    const char* what;
    std::function<uint32_t()> page;
    HostResult expected;
  } cases[] = {
      {"a handle that names no page",
       [] {
         CLetterCont letters;
         return DorvaneRec(&letters, nullptr, nullptr, nullptr, &letters, 0, 0);
       },
       HostResult::kInvalidPage},
      {"no image",
       [] {
         const ImagelessPage page;
         CLetterCont letters;
         // Pointers of unrelated types are accepted as a handle, so nothing converts them on the
         // way. The cast makes sure that it's the address of the CPage that is handed over.
         return DorvaneRec(static_cast<const CPage*>(&page), nullptr, nullptr, nullptr, &letters, 0,
                           0);
       },
       HostResult::kPageTextFailed},
      {"no zone", [] { return Read(HostPage(SmallScan())); }, HostResult::kNoTextZones},
      {"a picture", [&] { return with_zone([](CZone& zone) { zone.type = kZoneTypePicture; }); },
       HostResult::kNoTextZones},
      {"another engine's zone", [&] { return with_zone([](CZone& zone) { zone.engine = 3; }); },
       HostResult::kNoTextZones},
      {"no alphabets", [&] { return without_file("charsettable.chr"); }, HostResult::kStartFailed},
      {"no shapes", [&] { return without_file("latin1.shp"); }, HostResult::kLanguagesFailed},
      {"no lexicon", [&] { return without_file("english.lng"); }, HostResult::kLanguagesFailed},
      {"a fatal step",
       [] {
         // The action answers 0, so the host doesn't stop the page: it can fail only by the fatal
         // step that was reported.
         return ReadSound({.call = 5, .action = [] {
                             ReportFatalStep(FatalStepCode::kOutputBuffer);
                             return 0;
                           }});
       },
       HostResult::kPageTextFailed},
      {"an exception",
       [] {
         return ReadSound(
             {.call = 5, .action = []() -> uint32_t { throw std::runtime_error(""); }});
       },
       HostResult::kFault},
  };
  for (const auto& [what, page, expected] : cases) {
    EXPECT_EQ(page(), Code(expected)) << what;
    ExpectSoundPage(what);
  }
}

TEST_F(DorvaneTest, AFaultEndsItsPageAlone) {
  // Taken while the engine is down, for the sound page in the next line starts it. Equality after
  // a fault therefore means that the engine gave back all it held, not just what the page had
  // used.
  const int64_t used_before = MemoryUseGet().used;
  ExpectSoundPage("the start");
  for (int round = 0; round < 3; ++round) {
    __lsan_disable();  // the frames in between are lost, and a few bytes of the standard library's
    EXPECT_EQ(ReadSound({.call = 5,
                         .action = []() -> uint32_t {
                           // Both hold the engine's memory when the signal comes. Their frames are
                           // lost and the destructors don't run, so the memory has to be recovered
                           // without them.
                           const PrivatePartition scratch;
                           const EngineVector<int> numbers(1000);
                           return raise(SIGSEGV);
                         }}),
              Code(HostResult::kFault));
    __lsan_enable();
    EXPECT_EQ(MemoryUseGet().used, used_before);
    ExpectSoundPage("a fault");
  }
}

TEST_F(DorvaneTest, AFaultWhileThePageIsZonedEndsItAlone) {
  // Calls 1 to 5 are the ones that StopsWhileThePageIsZoned uses as well. A page without a fault
  // follows each, and shows that zoning works again.
  for (int call = 1; call < 6; ++call) {
    __lsan_disable();
    EXPECT_EQ(ReadAndZone({.call = call, .action = [] { return raise(SIGSEGV); }}),
              Code(HostResult::kFault));
    __lsan_enable();
    EXPECT_EQ(ReadAndZone(), 0u) << call;
  }
}

TEST_F(DorvaneTest, StopsAtAnyProgressCall) {
  // This never runs, for `call` keeps its default. It is there because ReadSound takes the long
  // page for a host that has an action.
  const auto go_on = [] { return 0; };
  ASSERT_EQ(ReadSound({.action = go_on}), 0u);
  const int calls = g_calls;
  ASSERT_GT(calls, 15);
  int stopped = 0;
  for (int call = 0; call < calls; ++call) {
    const uint32_t result = ReadSound({.call = call, .action = [] { return 99; }});
    // Before recognition begins the answer doesn't count. A slow machine has more calls, which may
    // be fewer the next time.
    EXPECT_TRUE(result == 99 || (result == 0 && (call < 5 || call >= g_calls))) << call;
    // Adds 1 for each page that the host's answer ended.
    stopped += result == 99;
    if (call % 5 == 0) ExpectSoundPage("call " + std::to_string(call));
  }
  // At least 16 calls were counted and the answers to the first 5 may go unheeded, which leaves 11
  // that should stop the page.
  EXPECT_GT(stopped, 10);
}

// The host has the letters of a page at its last call, and may still refuse them.
TEST_F(DorvaneTest, NoPageChangesTheLettersOfEarlierOnes) {
  // SetUp copies the files for English alone; the second page needs these two.
  for (const char* name : {"cyrillic.shp", "russian.lng"}) {
    std::filesystem::copy(testkit::SourcePath("data/") + name, data_.Path(name));
  }
  // The letters outlive the single page here, unlike those of Read, so the pages add to one
  // container.
  struct {
    CLetterCont letters;
    bool stops = false;
    std::string at_last_call = {};
  } host;
  const auto read = [&host](const char* text, HostLanguage language) {
    HostPage page(testkit::ScanOf(testkit::DrawText(text).image, 300));
    page.EnableLanguage(language);
    page.AddZone(page.Area());
    // Without captures the lambda can serve as a plain function pointer; the host comes in through
    // `context`. The name `host` stands only inside decltype, which needs no capture.
    const auto on_progress = [](ProgressBlock* block, void* context) -> uint32_t {
      auto* const reader = static_cast<decltype(host)*>(context);
      if (block->percent < 100) return 0;
      // The text is taken from within the callback, since after a refusal the page's letters are
      // gone again.
      reader->at_last_call = TextOf(reader->letters);
      return reader->stops ? 99 : 0;
    };
    return DorvaneRec(page.Handle(), nullptr, on_progress, &host, &host.letters, 0, 0);
  };
  constexpr char kEnglish[] = "He gave her A - or B\n", kRussian[] = "Колесо заскрипело\n";
  const std::string both = std::string(kEnglish) + kRussian;
  ASSERT_EQ(read(kEnglish, HostLanguage::kEnglish), 0u);
  ASSERT_EQ(read(kRussian, HostLanguage::kRussian), 0u);
  EXPECT_EQ(TextOf(host.letters), both);
  host.stops = true;
  EXPECT_EQ(read(kEnglish, HostLanguage::kEnglish), 99u);
  // At the last call the container held three texts: English, Russian and the refused English.
  // After the refusal the first two are left, as the next check shows.
  EXPECT_EQ(host.at_last_call, both + kEnglish);
  EXPECT_EQ(TextOf(host.letters), both);
}

TEST_F(DorvaneTest, ThePageInWorkGoesOnWhateverItsCallbackCalls) {
  ASSERT_EQ(ReadSound({.action = [] { return 0; }}), 0u);
  // The text of the long page without interference, to compare with each round below.
  const std::string text = g_text;
  const auto read_another = [] {
    HostPage page(SmallScan());
    page.EnableLanguage(HostLanguage::kGerman);
    page.AddZone(page.Area());
    CLetterCont letters;
    EXPECT_EQ(DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0),
              Code(HostResult::kPageInWork));
    return 0;
  };
  // The quit has to come last. Reading starts the engine again, so any round after it would spoil
  // the check that the engine is down in the end.
  for (const auto& [call, action] : {std::pair<int, std::function<uint32_t()>>{0, read_another},
                                     {9, read_another},
                                     {9, DorvaneQuit}}) {
    EXPECT_EQ(ReadSound({.call = call, .action = action}), 0u) << call;
    EXPECT_EQ(g_text, text) << call;
  }
  EXPECT_FALSE(StateHasAny(EngineState::kStarted));
}

TEST_F(DorvaneTest, StopsWhileThePageIsZoned) {
  ASSERT_EQ(ReadAndZone(), 0u);
  for (int call = 1; call < 6; ++call) {
    // Here a 99 has to count from call 1 on, while StopsAtAnyProgressCall lets the first five
    // answers pass unheeded on a page with given zones.
    EXPECT_EQ(ReadAndZone({.call = call, .action = [] { return 99; }}), 99u) << call;
  }
  EXPECT_EQ(ReadAndZone(), 0u);
}

TEST_F(DorvaneTest, SurvivesEveryRefusalOfTheHeap) {
  const std::string log_path = data_.Path("log");
  ASSERT_TRUE(OpenHostLog(log_path, HostLogDetail::kErrors));
  ExpectSoundPage("the start");
  // A page asks for memory some thousand times: the first requests are refused one by one, the
  // later ones here and there.
  for (int n = 1;; n += 1 + n / 30) {
    if (n % 3 == 0) DorvaneQuit();  // the page starts the engine, too
    uint32_t result;
    bool refused;
    CLetterCont letters;
    {
      HostPage page(SmallScan());
      page.EnableLanguage(HostLanguage::kEnglish);
      page.AddZone(page.Area());
      // Made after the page, so that the page's own memory isn't refused, and gone at the end of
      // the block, so that the checks and the sound page have a working heap. `refused` must be
      // read before that.
      const testkit::FailingHeap heap(n, n % 2 == 0);
      result = DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
      refused = heap.Refused();
    }
    // A page on a running engine may ask for less than one that starts it too. The loop therefore
    // ends only when n is past all requests of a round that began with a stopped engine, as every
    // third n does.
    if (!refused && n % 3 == 0) break;
    if (result == 0) {
      // A refusal may be survived, but then the text has to be whole. A page that fails must leave
      // nothing behind in the letters.
      EXPECT_EQ(TextOf(letters), kText) << n;
    } else {
      EXPECT_EQ(TextOf(letters), "") << n;
      ExpectSoundPage("request " + std::to_string(n));
    }
  }
  // Closed before the file is read, so that what was logged is in it. The words looked for are
  // those that LogHeapRefusal writes.
  CloseHostLog();
  std::ifstream log(log_path);
  const std::string text{std::istreambuf_iterator<char>(log), {}};
  EXPECT_NE(text.find("cannot be malloc-ed"), std::string::npos);
}

// The page as a whole would mix its columns.
TEST_F(DorvaneTest, ColumnsAreFoundOrThePageFails) {
  constexpr char kColumn[] = "three tall trees\nstand in a row\nand three more\nbehind a wall\n";
  const PageScan scan = testkit::ScanOf(
      testkit::DrawPage({}, {{.runs = {{kColumn}}}, {.runs = {{kColumn}}, .left = 150}}).image,
      300);
  for (int n = 1;; n += 1 + n / 15) {
    // With the engine already up, the refusals below fall on the page itself and not on the start.
    ExpectSoundPage("request " + std::to_string(n));  // starts the engine
    HostPage page(scan);
    page.EnableLanguage(HostLanguage::kEnglish);
    page.AddZone(page.Area());
    CLetterCont letters;
    const PageJob job = {.page = page.Handle(),
                         .checker = nullptr,
                         .callback = nullptr,
                         .context = nullptr,
                         .letters = &letters,
                         .has_dots = false,
                         .finds_zones = true};
    bool is_read = false, is_refused = false;
    {
      const testkit::FailingHeap heap(n);
      is_read = RecognisePage(job) == 0;
      is_refused = heap.Refused();
    }
    if (is_read) {
      // Nothing is asked of a page that fails. One that counts as read has to hold the left column
      // whole and then the right one; lines taken across both would differ.
      EXPECT_EQ(TextOf(letters), std::string(kColumn) + kColumn) << n;
    }
    if (!is_refused) break;
  }
}

// Also when the end finds no memory, the session ends with it.
TEST_F(DorvaneTest, DocumentsEnd) {
  for (int n = 1;; ++n) {
    std::ostringstream pdf;
    DocumentOutput document(DocumentFormat::kPdf, pdf);
    HostPage page(SmallScan());
    page.EnableLanguage(HostLanguage::kEnglish);
    page.AddZone(page.Area());
    // The page is read without refusals and goes to the document, not to letters. So each n counts
    // the requests of Finish alone.
    ASSERT_EQ(RecognisePage({.page = page.Handle(),
                             .checker = nullptr,
                             .callback = nullptr,
                             .context = nullptr,
                             .letters = nullptr,
                             .has_dots = false,
                             .document = &document}),
              0U);
    HostResult result;
    bool refused;
    {
      const testkit::FailingHeap heap(n, n % 2 == 0);
      result = document.Finish();
      refused = heap.Refused();
    }
    // Success and a complete file go together, both ways: a failed end must not leave a PDF that
    // looks finished, and the next check wants a problem named for it.
    EXPECT_EQ(result == HostResult::kOk, pdf.str().ends_with("%%EOF\n")) << n;
    EXPECT_EQ(result == HostResult::kOk, document.TakeProblem().empty()) << n;
    EXPECT_FALSE(StateHasAny(EngineState::kSessionOpen));
    if (!refused) {
      EXPECT_EQ(result, HostResult::kOk);
      break;
    }
  }
}

TEST_F(DorvaneTest, MemoryDoesNotGrowWithThePages) {
  // The first pages start the engine and fill what it keeps between pages, which is not to be
  // counted as growth.
  for (int i = 0; i < 5; ++i) ExpectSoundPage("the start");
  const size_t before = __sanitizer_get_current_allocated_bytes();
  const int pages = std::getenv("DORVANE_LONG") != nullptr ? 10000 : 100;
  for (int i = 0; i < pages; ++i) ReadSound();
  // The 1000 bytes are for all pages together: over 100 pages, 11 bytes lost on each make 1100 and
  // fail. With DORVANE_LONG set, 10000 pages show even a single byte.
  EXPECT_LE(__sanitizer_get_current_allocated_bytes(), before + 1000);
}

TEST_F(DorvaneTest, SavesThePageTextWhenAsked) {
  SetHostFlag("dvn_save_veld", data_.Path("text"));
  ExpectSoundPage("the start");
  // The flag belongs to the host, not to the fixture, and would stay set for the tests that
  // follow.
  ClearHostFlag("dvn_save_veld");
  // Binary, so that the line ends arrive as they were written: the check below looks for "\r\n".
  std::ifstream file(data_.Path("text"), std::ios::binary);
  const std::string text{std::istreambuf_iterator<char>(file), {}};
  EXPECT_TRUE(text.starts_with("\r\n[a;\"VELD.12.0\";E;")) << text;
  EXPECT_NE(text.find("[g;"), std::string::npos);
}

}  // namespace
}  // namespace dorvane
