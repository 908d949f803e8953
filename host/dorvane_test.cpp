#include "host/dorvane.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <filesystem>
#include <functional>
#include <limits>
#include <stdexcept>

#include "engine/document/pending.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"
#include "engine/runtime/trace.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "testkit/failing_heap.h"
#include "testkit/small_data.h"
#include "testkit/veld_text.h"

extern "C" {
size_t __sanitizer_get_current_allocated_bytes();
void __lsan_disable();
void __lsan_enable();
}

namespace dorvane {

namespace {

using testkit::VeldText;

constexpr uint32_t Code(HostResult result) {
  return static_cast<uint32_t>(result);
}

PageScan SmallScan() {
  constexpr int32_t kWidth = 100, kHeight = 60, kRowBytes = 16;
  return {.info = {.width = kWidth,
                   .height = kHeight,
                   .x_resolution = 300,
                   .y_resolution = 300,
                   .row_bytes = kRowBytes,
                   .unused_20 = 0,
                   .bits_per_pixel = 1,
                   .unused_26 = 0},
          .bits = std::vector<uint8_t>(kRowBytes * kHeight)};
}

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
  int call = std::numeric_limits<int>::max();
  std::function<uint32_t()> action;
  int calls = 0;
  int32_t percent = 0;

  static uint32_t OnProgress(ProgressBlock* block, void* context) {
    auto* host = static_cast<Host*>(context);
    host->percent = block->percent;
    return host->calls++ == host->call ? host->action() : 0;
  }
};

class DorvaneTest : public testing::Test {
 protected:
  void SetUp() override {
    engine_.page_text =
        VeldText().Zone(0).Line(30).Word("Two").Space().Word("words").EndLine().Page();
    engine_.recognise = [] {
      for (int i = 0; i < 300 && !StateHasAny(EngineState::kCancelRequested); ++i) {
        TraceStep(TraceStepCode::kWorkUnit);
      }
    };
    SetRecognitionStandIn(&engine_);
    testkit::WriteSmallData(data_);
    SetHostDataFolder(data_.Path(""));
  }
  void TearDown() override {
    DorvaneQuit();
    SetRecognitionStandIn(nullptr);
  }

  static uint32_t Read(const HostPage& page, Host host = {}) {
    CLetterCont letters;
    const uint32_t result =
        DorvaneRec(page.Handle(), nullptr, Host::OnProgress, &host, &letters, 0, 0);
    g_calls = host.calls;
    g_text = TextOf(letters);
    return result;
  }
  static uint32_t ReadSound(Host host = {}) {
    HostPage page(SmallScan());
    page.EnableLanguage(HostLanguage::kEnglish);
    page.AddZone(page.Area());
    return Read(page, std::move(host));
  }
  static void ExpectSoundPage(const std::string& after) {
    EXPECT_EQ(ReadSound(), 0u) << after;
    EXPECT_EQ(g_text, "Two words\n") << after;
  }

  static inline int g_calls = 0;
  static inline std::string g_text;
  testkit::TemporaryFolder data_;
  RecognitionStandIn engine_;
};

TEST_F(DorvaneTest, NoFailureOfTheHostReachesTheNextPage) {
  const auto with_zone = [](auto change) {
    HostPage page(SmallScan());
    change(*page.AddZone(page.Area()));
    return Read(page);
  };
  const auto without_file = [this](const char* name) {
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
  const int64_t used_before = MemoryUseGet().used;
  ExpectSoundPage("the start");
  const std::function<void()> recognise = engine_.recognise;
  for (int round = 0; round < 3; ++round) {
    engine_.recognise = [] {
      const PrivatePartition scratch;
      const EngineVector<int> numbers(1000);
      raise(SIGSEGV);
    };
    __lsan_disable();  // the frames above are lost, and a few bytes of the standard library's
    EXPECT_EQ(ReadSound(), Code(HostResult::kFault));
    __lsan_enable();
    EXPECT_EQ(MemoryUseGet().used, used_before);
    engine_.recognise = recognise;
    ExpectSoundPage("a fault");
  }
}

TEST_F(DorvaneTest, StopsAtAnyProgressCall) {
  ExpectSoundPage("the start");
  const int calls = g_calls;
  ASSERT_GT(calls, 20);
  int stopped = 0;
  for (int call = 0; call < calls; ++call) {
    const uint32_t result = ReadSound({.call = call, .action = [] { return 99; }});
    // Before recognition begins the answer doesn't count.
    EXPECT_TRUE(result == 99 || (result == 0 && call < 5)) << call;
    stopped += result == 99;
    if (call % 5 == 0) ExpectSoundPage("call " + std::to_string(call));
  }
  EXPECT_GT(stopped, 15);
}

TEST_F(DorvaneTest, SurvivesEveryRefusalOfTheHeap) {
  const std::string log_path = data_.Path("log");
  ASSERT_TRUE(OpenHostLog(log_path, HostLogDetail::kErrors));
  ExpectSoundPage("the start");
  for (int n = 1;; ++n) {
    if (n % 3 == 0) DorvaneQuit();  // the page starts the engine, too
    uint32_t result;
    bool refused;
    CLetterCont letters;
    {
      HostPage page(SmallScan());
      page.EnableLanguage(n % 2 == 0 ? HostLanguage::kEnglish : HostLanguage::kGerman);
      page.AddZone(page.Area());
      const testkit::FailingHeap heap(n);
      result = DorvaneRec(page.Handle(), nullptr, nullptr, nullptr, &letters, 0, 0);
      refused = heap.Refused();
    }
    if (!refused && n % 3 == 0) break;
    if (result == 0) {
      EXPECT_EQ(TextOf(letters), "Two words\n") << n;
    } else {
      ExpectSoundPage("request " + std::to_string(n));
    }
  }
  CloseHostLog();
  std::ifstream log(log_path);
  const std::string text{std::istreambuf_iterator<char>(log), {}};
  EXPECT_NE(text.find("cannot be malloc-ed"), std::string::npos);
}

TEST_F(DorvaneTest, MemoryDoesNotGrowWithThePages) {
  for (int i = 0; i < 5; ++i) ExpectSoundPage("the start");
  const size_t before = __sanitizer_get_current_allocated_bytes();
  const int pages = std::getenv("DORVANE_LONG") != nullptr ? 10000 : 300;
  for (int i = 0; i < pages; ++i) ReadSound();
  EXPECT_LE(__sanitizer_get_current_allocated_bytes(), before + 1000);
}

TEST_F(DorvaneTest, SavesThePageTextWhenAsked) {
  SetHostFlag("dvn_save_veld", data_.Path("text"));
  ExpectSoundPage("the start");
  ClearHostFlag("dvn_save_veld");
  std::ifstream file(data_.Path("text"), std::ios::binary);
  EXPECT_EQ(std::string((std::istreambuf_iterator<char>(file)), {}), engine_.page_text);
}

}  // namespace
}  // namespace dorvane
