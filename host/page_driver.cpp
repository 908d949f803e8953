/*
 * Takes one page of a host through the engine, from its image to letters, a document or both.
 * RecognisePage guards the whole run against faults, Run opens and closes session and page, and
 * ReadPage keeps the order of the steps: languages, image, zones, recognition, repairs of the
 * text, analysis, output. Zones come from the host or are found by the engine, which may read the
 * page anew the other way up. Steps return 0 or the host's code for what went wrong, and the first
 * such code ends the page.
 */
#include "host/page_driver.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>
#include <string_view>
#include <utility>

#include "engine/api/acquisition.h"
#include "engine/api/page_text.h"
#include "engine/api/recognition.h"
#include "engine/api/session.h"
#include "engine/document/lone_marks.h"
#include "engine/document/noise_lines.h"
#include "engine/document/page_document.h"
#include "engine/prep/page_skew.h"
#include "engine/runtime/error.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_calls.h"
#include "host/customisation.h"
#include "host/document_pictures.h"
#include "host/engine_start.h"
#include "host/fault_guard.h"
#include "host/host_log.h"
#include "host/language_setup.h"
#include "host/other_alphabets.h"
#include "host/progress.h"
#include "host/word_pass.h"
#include "host/zones.h"

namespace dorvane {
namespace {

constexpr char kDriver[] = "__DorvaneRec";
constexpr int kCancelled = Result(EngineError::kCancelled);

uint32_t Code(HostResult result) {
  return static_cast<uint32_t>(result);
}

// The default argument is evaluated where LogStep is called, so the log shows the caller's line.
void LogStep(const char* name, int line = __builtin_LINE()) {
  TraceMessage({kDriver, __FILE__, line}, kLogInformation, "%s", name);
}

// Negative results are failures; the others may be counts or lengths. Progress is traced in either
// case, so call this before the next step is set.
bool Failed(const char* call, int result) {
  TraceLastProgress();
  if (result >= 0) return false;
  TraceError(kDriver, "%s: %d", call, result);
  return true;
}

// The engine itself stops a page when it runs out of memory; the host has no code for that.
uint32_t StoppedPage(const char* call) {
  TraceMessage(kDriver, kLogCancel, "%s cancelled", call);
  const uint32_t code = ProgressCancelCode();
  // Without a code from the host the result must still not be 0, which would pass for a page that
  // was read.
  return code != 0 ? code : Code(HostResult::kFault);
}

// Hosts may leave anything behind the last pixel of a row.
void ClearRowEnds(const IMG_INFO& info, uint8_t* bits) {
  const auto row_bytes = static_cast<size_t>(info.row_bytes);
  const auto whole = static_cast<size_t>(info.width) / 8;
  // Without a byte to spare there is nothing to clear, and row[whole] would lie in the next row or
  // behind the image.
  if (whole == row_bytes) return;
  for (int32_t y = 0; y < info.height; ++y) {
    const std::span<uint8_t> row(bits + row_bytes * static_cast<size_t>(y), row_bytes);
    // With 13 pixels in rows of 4 bytes, the second byte is masked with 0xF8, which keeps 5
    // pixels, and the last two become 0. With 16 pixels the mask is 0 and clears the third byte
    // entirely.
    row[whole] &= static_cast<uint8_t>(0xFF00 >> info.width % 8);
    std::ranges::fill(row.subspan(whole + 1), uint8_t{0});
  }
}

void SaveText(std::string_view text, const char* path) {
  const HostFile file(fopenU8(path, "wb"));
  if (file != nullptr) std::fwrite(text.data(), 1, text.size(), file.get());
}

// Ends page and session, wherever a page has come to.
void TearDown(bool keeps_session) {
  // A page may fail before recognition was prepared, and then there is none to drop.
  if (StateHasAny(EngineState::kReadyToRecognize)) RecognitionTeardown(RunEnd::kDrop);
  DeleteZone(kAllZones);
  FreeZoneFilters();
  EndPage();
  if (keeps_session) return;
  LogStep("EndSession");
  EndSession();
}

}  // namespace

uint32_t PageDriver::Run() {
  const CPageRef reference(job_.page, 0);
  if (reference.page == nullptr) {
    return _kHostSetError(Code(HostResult::kInvalidPage), 0, nullptr, 0, __FILE__, __LINE__);
  }
  TraceEntry(kDriver, "hPage=%p, hChk=%p, pCallBack=%p, pContext=%p, pLC=%p, bDot=%i", job_.page,
             static_cast<void*>(job_.checker), reinterpret_cast<void*>(job_.callback), job_.context,
             static_cast<void*>(job_.letters), job_.has_dots);
  if (const HostResult result = EnsureEngineStarted(); result != HostResult::kOk) {
    return Code(TraceErrorReturn(kDriver, result));
  }
  LogStep("D_StartSession");
  // Any other result is taken for a session that was open before this page. Such a session isn't
  // ended here, and a document is told that this page doesn't begin one.
  const bool is_new_session = D_StartSession() == 0;
  uint32_t result = ReadPage(*reference.page, is_new_session);
  // Runs whether or not the page was read. With a document the session stays open for the pages to
  // come.
  TearDown(job_.document != nullptr || !is_new_session);
  if (result == 0) {
    // The host's list gets letters only from a page that went well. ProgressFinish() comes
    // afterwards and can still turn the result into a refusal, which RecognisePage then undoes.
    if (job_.letters != nullptr) job_.letters->Append(letters_);
    result = ProgressFinish();
  }
  TraceReturn(kDriver, static_cast<HostResult>(result));
  return result;
}

uint32_t PageDriver::ReadPage(CPage& page, bool is_new_session) {
  LogStep("DVN_SetUpLanguages");
  if (!DVN_SetUpLanguages(page)) {
    TraceError(kDriver, "DVN_SetUpLanguages() failed!");
    return Code(HostResult::kLanguagesFailed);
  }
  ProgressStart(job_.callback, job_.context);
  HostResult result = LoadPageImage(page);
  if (result != HostResult::kOk) return Code(result);
  if (job_.finds_zones) {
    // A page that is read again starts with a fresh image and no zones. A session is closed on the
    // way only if this page opened it, as an older one isn't this page's to end.
    const PageSteps steps = {.start_anew =
                                 [&](PageWay way) {
                                   TearDown(!is_new_session);
                                   D_StartSession();
                                   return LoadTurned(page, way);
                                 },
                             .find_zones = [this](PrepOption turn) { return FindZones(turn); },
                             .recognise = [this] { return Recognise(); }};
    const uint32_t stopped =
        job_.has_lines ? ReadUpright(steps, job_.has_rows) : ReadAsItLies(steps);
    if (stopped != 0) return stopped;
  } else {
    result = SetRegionIntoDorvane(job_.page, page);
    if (result != HostResult::kOk) return Code(result);
    if (const uint32_t stopped = Recognise()) return stopped;
  }
  // Comes before the noise is dropped, so that lines are judged by the letters they end up with,
  // and before the analysis, which works on the final text.
  if (job_.other_alphabets != nullptr) {
    TakeLinesOfOtherAlphabets(*job_.other_alphabets, CurrentDocument().page);
  }
  if (job_.drops_noise) {
    DropNoiseLines();  // by all that they hold
    DropLoneMarks();
  }
  if (job_.pictures != nullptr) DropNoiseInPhotographs(*job_.pictures);
  if (const uint32_t stopped = Analyse()) return stopped;
  result = GetPageText();
  if (result != HostResult::kOk) return Code(result);
  // Letters come first, and if they fail the document gets nothing of this page.
  if (job_.letters != nullptr) result = MakeLetters(page);
  if (job_.document == nullptr || result != HostResult::kOk) return Code(result);
  CurrentDocument().page.size_on_paper = job_.size_on_paper;
  return Code(job_.document->WritePage(text_.written(), is_new_session, job_.pictures));
}

uint32_t PageDriver::LoadTurned(CPage& page, PageWay way) {
  // turn_over is called when the way changes, also back to the first one, but not when the page is
  // loaded again the same way.
  if (std::exchange(way_, way) != way && job_.turn_over) job_.turn_over(job_);
  const HostResult result = LoadPageImage(page);
  // With turn_over the page has been turned before its image was fetched, and a half turn by the
  // engine would undo that.
  if (result != HostResult::kOk || way == PageWay::kAsItCame || job_.turn_over) return Code(result);
  const int turned = D_Preprocess(static_cast<uint32_t>(PrepOption::kTurnHalf));
  if (turned == kCancelled) return StoppedPage("D_Preprocess");
  return Failed("D_Preprocess", turned) ? Code(HostResult::kPageTextFailed) : 0;
}

HostResult PageDriver::GetHostImage(CPage& page) {
  // The image is asked for in one bit per pixel through settings made for this call, so that the
  // host's own keep their format.
  const int32_t settings = kHostCreateSettingsCollection(settings_);
  kSetSID(settings);
  kHostSetImgFormat(settings, 0, kImageFormatOneBit, 0);
  uint8_t* bits = nullptr;
  const HostImage* image = page.GetImage(kRecognitionImage);
  const bool is_copied =
      image != nullptr && ImgGetArea(image, nullptr, nullptr, &image_info_, &bits) == 0;
  // Owned from here on, so the returns below don't leak it.
  image_.reset(bits);
  // The former settings must be current again before the others are deleted, and before a return.
  kSetSID(settings_);
  kHostDeleteSettingsCollection(settings);

  const IMG_INFO& info = image_info_;
  // ClearRowEnds and the size of the stream rely on these bounds: a row must hold its pixels, so
  // 13 of them need at least 2 bytes.
  if (!is_copied || bits == nullptr || info.width <= 0 || info.height <= 0 ||
      info.row_bytes < (info.width + 7) / 8) {
    TraceError(kDriver, "the page has no image");
    return HostResult::kPageTextFailed;
  }
  ClearRowEnds(info, bits);
  image_info_.x_resolution = ChangeResToEstimated(info.x_resolution, page);
  image_info_.y_resolution = ChangeResToEstimated(info.y_resolution, page);
  return HostResult::kOk;
}

// The engine prepares the page later, from its own copy of the image; asked before, it refuses. The
// coordinates of the letters rely on this order.
HostResult PageDriver::LoadPageImage(CPage& page) {
  LogStep("D_Preprocess");
  const PrepOption dots = job_.has_dots ? PrepOption::kDotMatrix : PrepOption::kNone;
  // The result is left unchecked, because a refusal is expected at this point.
  D_Preprocess(static_cast<uint32_t>(PrepOption::kTestResolution | dots));
  if (const HostResult result = GetHostImage(page); result != HostResult::kOk) return result;

  const IMG_INFO& info = image_info_;
  LogStep("D_ResetAcquisition");
  // The whole image is announced as a single delivery, with its height as the number of rows,
  // since the stream holds it in one piece.
  const int accepted = D_ResetAcquisition({.x_resolution = info.x_resolution,
                                           .y_resolution = info.y_resolution,
                                           .rows = info.height,
                                           .width = info.width,
                                           .stored = info.bits_per_pixel,
                                           .source_stride = info.row_bytes,
                                           .rows_per_delivery = info.height});
  if (Failed("D_ResetAcquisition", accepted)) return HostResult::kPageTextFailed;

  const size_t size = static_cast<size_t>(info.height) * static_cast<size_t>(info.row_bytes);
  MemStream stream({image_.get(), size}, size);
  LogStep("D_LoadImage");
  if (Failed("D_LoadImage", D_LoadImage(stream))) return HostResult::kPageTextFailed;
  // The stream reads from this memory, so it can't be freed before D_LoadImage() is done.
  image_.reset();
  if (job_.is_level) {
    PageSkewIsNone();
  } else {
    ExpectSlope(job_.slope);
  }
  if (!job_.finds_zones) return HostResult::kOk;
  RectList text_boxes;
  for (const auto& [left, top, right, bottom] : job_.text_boxes) {
    // The host's right and bottom edges lie one behind the last pixel, the engine's on it: 0 to
    // 100 becomes 0 to 99.
    text_boxes.push_back({left, top, right - 1, bottom - 1});
  }
  TextBoxesSet(std::move(text_boxes));
  return HostResult::kOk;
}

// The slope is an angle in radians. 0.01 becomes 0.01 * 32768 / 6.283, rounded to 52.
void ExpectSlope(double slope) {
  constexpr double kFullTurn = 32768;  // as the engine counts angles
  PageSkewExpect(static_cast<int32_t>(std::lround(slope * kFullTurn / (2 * std::numbers::pi))));
}

// Besides choosing the option this changes two settings, so it has to be called before the
// D_Preprocess() that levels the page. The angle is 30 * 360 / 32768, about 0.33 degrees.
PrepOption OptionToLevel(bool is_level) {
  constexpr int32_t kThirdOfDegree = 30;    // of 32768 in a full turn
  constexpr int32_t kLeastConfidence = 25;  // percent; dust has a direction, too
  SettingSet(Setting::kCoarseDeskewAngle, kThirdOfDegree);
  SettingSet(Setting::kDeskewConfidence, kLeastConfidence);
  return is_level ? PrepOption::kNone : PrepOption::kDeskew;
}

uint32_t PageDriver::FindZones(PrepOption turn) {
  LogStep("D_Preprocess");
  // The page may come here a second time after a new start, and then gets its filters and defaults
  // anew.
  FreeZoneFilters();
  constexpr int kDefaults = 0;
  CreateZone(kDefaults, {{ZoneProperty::kLexiconSet, PageLexiconSetId()}});
  constexpr PrepOption kAutomatic = PrepOption::kFindZones | PrepOption::kFindPictures |
                                    PrepOption::kFindInverted | PrepOption::kUninvert;
  // A few words are no fax, and tell too little of how rough the print is.
  constexpr PrepOption kOfSheets = PrepOption::kTestResolution | PrepOption::kTestHeaderBand;
  // That is a page of more than two and a half inches: at 300 dots per inch, 2 * height must
  // exceed 1500, so 751 rows are enough.
  const bool is_sheet = 2 * CurrentPage().height > 5 * CurrentPage().y_resolution;
  PrepOption way = turn | OptionToLevel(job_.is_level) | (is_sheet ? kOfSheets : PrepOption::kNone);
  int prepared = 0;
  if (!job_.photographs.empty()) {  // their places are told on the page as it lies in the end
    // Turning and levelling are done in a call of their own here. `way` is emptied by it, or the
    // next call would turn the page again.
    prepared = D_Preprocess(static_cast<uint32_t>(std::exchange(way, PrepOption::kNone)));
    AddPhotographs();
  }
  // A stop in the first call must not be covered by the result of the second.
  if (prepared != kCancelled) {
    prepared = D_Preprocess(static_cast<uint32_t>(kAutomatic | way));
  }
  if (prepared == kCancelled) return StoppedPage("D_Preprocess");
  // Other failures are merely logged: the page can still be read with whatever zones there are, or
  // as a whole.
  Failed("D_Preprocess", prepared);
  // Read as a whole, the page would mix its columns.
  if (prepared == Result(EngineError::kOutOfMemory)) return Code(HostResult::kOutOfMemory);
  if (ZoneClassCount(ZoneClass::kText) > 0) return 0;
  // Without text, the zones found so far, pictures among them, give way to one text zone over the
  // entire page.
  DeleteZone(kAllZones);
  const int whole = CreateZone(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}},
                               RectList{CurrentPage().Box()});
  return Failed("CreateZone", whole) ? Code(HostResult::kZoneRefused) : 0;
}

void PageDriver::AddPhotographs() {
  for (const HostRect& place : job_.photographs) {
    // The host's exclusive edges become inclusive ones, and the place is brought into the
    // coordinates of the prepared page. One that comes out empty gets no zone.
    const Rect area =
        CurrentPage().origin.WithinPage({place.left, place.top, place.right - 1, place.bottom - 1});
    if (area.IsEmpty()) continue;
    CreateZone(kNewZone,
               {{ZoneProperty::kClass, ZoneClass::kPicture},
                {ZoneProperty::kType, ZoneType::kSolidPicture}},
               RectList{area});
  }
}

uint32_t PageDriver::Recognise() {
  LogStep("D_ResetRecognition");
  const int prepared = D_ResetRecognition(1);
  if (prepared == kCancelled) return StoppedPage("D_ResetRecognition");
  if (Failed("D_ResetRecognition", prepared)) return Code(HostResult::kPageTextFailed);

  ProgressSetStep(PageStep::kRecognition);
  LogStep("D_Recognize");
  const int recognised = D_Recognize();
  // Evaluated before the step changes, so that the progress traced is that of the recognition. The
  // new step is set after a failure, too.
  const bool failed = Failed("D_Recognize", recognised);
  ProgressSetStep(PageStep::kRecognised);
  if (recognised == kCancelled) return StoppedPage("D_Recognize");
  return failed ? Code(HostResult::kPageTextFailed) : 0;
}

uint32_t PageDriver::Analyse() {
  ProgressSetStep(PageStep::kAnalysis);
  LogStep("D_AnalyzePageText");
  const int analysed = D_AnalyzePageText();
  TraceLastProgress();
  ProgressSetStep(PageStep::kAnalysed);
  // Only a stop ends the page here; after another failure the text is fetched as it is.
  return analysed == kCancelled ? StoppedPage("D_AnalyzePageText") : 0;
}

HostResult PageDriver::GetPageText() {
  ProgressSetStep(PageStep::kPageText);
  LogStep("D_GetPageText...");
  const int length = D_GetPageText(text_, {.format = OutputFormat::kVeld, .page = 1});
  // What is left over found no memory.
  if (Failed("D_GetPageText", length) || PageTextPending() > 0) return HostResult::kPageTextFailed;
  if (dvn_save_veld.IsSet()) SaveText(text_.written(), dvn_save_veld.text());
  return HostResult::kOk;
}

HostResult PageDriver::MakeLetters(const CPage& page) {
  LogStep("ParseVELD...");
  // Where the engine finds the zones it may also have turned or levelled the page, so its current
  // page is needed to place the letters. This must run before TearDown() ends that page.
  if (job_.finds_zones) {
    ParseTurnedVELD(text_.written(), CurrentPage(), page, letters_, job_.letters_for);
  } else if (!ParseVELD(text_.written(), job_.page, letters_, image_info_.y_resolution,
                        job_.letters_for)) {
    return HostResult::kPageTextFailed;
  }
  TraceLastProgress();
  ProgressSetStep(PageStep::kLetters);
  // Letters without these last touches are better than none.
  if (RunGuarded([&] { CheckLetters(page); }) != WorkEnd::kDone) LogStep("sh GPF");
  return HostResult::kOk;
}

void PageDriver::CheckLetters(const CPage& page) {
  int32_t count = 0;
  LETTER* first = letters_.GetText(&count);
  TraceMessage(kDriver, kLogInformation, "nLetters: %d", count);
  const std::span<LETTER> letters(first, static_cast<size_t>(count));
  // Letters are changed in place, and before the words are checked, so that a word isn't looked up
  // with a letter of the wrong alphabet.
  if (dvn_fix_cyrillic != 0) FixCyrillicLookalikes(letters, page);
  HostFile unknown_words;
  if (_save_suspect1F.IsSet()) {
    const char* path = page.GetPathName();
    unknown_words.reset(fopenU8(ExpandFileNamePattern(path == nullptr ? "scanned" : path,
                                                      page.GetPage(), _save_suspect1F.text())
                                    .c_str(),
                                "wb"));
  }
  // Without the setting the file is null, and the words are checked all the same.
  CheckWords(letters, job_.page, job_.checker, unknown_words.get());
}

uint32_t RecognisePage(const PageJob& job) noexcept {
  // The host's list may hold letters of earlier pages, which must survive if this page fails.
  int32_t earlier_letters = 0;
  if (job.letters != nullptr) job.letters->GetText(&earlier_letters);
  PageDriver driver(job);
  // Stands as the result if a fault ends the run before it returns.
  auto result = static_cast<uint32_t>(HostResult::kFault);
  const WorkEnd end = RunGuarded([&] { result = driver.Run(); });
  if (end != WorkEnd::kDone) {
    TraceError("DorvaneRec", "DorvaneRec error: GPFAULT");
    // After a fault Run may not have reached its TearDown(), so the engine is given up instead of
    // being used for the next page as it is.
    AbandonEngine(end);
  }
  ProgressEnd();
  // The host has the page's letters at its last call, and may still refuse them.
  if (result != 0 && job.letters != nullptr) job.letters->KeepFirst(earlier_letters);
  return result;
}

}  // namespace dorvane
