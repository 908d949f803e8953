#include "engine/prep/preprocessing.h"

#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/auto_zones.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/page_changes.h"
#include "engine/prep/page_frames.h"
#include "engine/prep/page_pass.h"
#include "engine/prep/page_skew.h"
#include "engine/prep/page_tests.h"
#include "engine/prep/page_turn.h"
#include "engine/prep/preparation_scope.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/letter_cells.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {
namespace {

using enum PrepOption;

struct State {
  bool is_page_prepared = false;
  bool is_page_zoned = false;
  bool has_dots = false;
};
State g_state;

// Zones that are found begin as normal ones, whatever the host wants of its own.
class NormalZoneDefaults {
 public:
  NormalZoneDefaults() { Set(static_cast<int32_t>(ZoneInversion::kNormal)); }
  ~NormalZoneDefaults() { Set(inversion_); }
  NormalZoneDefaults(const NormalZoneDefaults&) = delete;
  NormalZoneDefaults& operator=(const NormalZoneDefaults&) = delete;

 private:
  static constexpr int kDefaults = 0;
  static void Set(int32_t inversion) { ZoneSetInt(kDefaults, ZoneProperty::kInversion, inversion); }

  const int32_t inversion_ = ZoneGetInt(kDefaults, ZoneProperty::kInversion);
};

// This belongs to the image, not to one reading (ReadingState): zones are read while others are
// still sought.
void ForgetMeasures() {
  SkewStateReset();
  TextureStateReset();
  RowBandReset();
}

void ForgetPageData() {
  g_state.is_page_prepared = false;
  PrepPageDataFree();
  if (ZoningLabelTableReset() != 0) throw EngineStop{EngineError::kOutOfMemory};
}

// One run of the worker: the page is changed as the options ask, then looked at. What turns out on
// the way can make it necessary to begin anew, with the page turned or as dot-matrix print.
class Preparation {
 public:
  explicit Preparation(PrepOption options) : options_(options) {}

  int Run() {
    PageLinesInit();  // lines show the image as it was
    if (Has(kDotMatrix | kInvert | kTurnClockwise | kTurnCounter)) g_state.is_page_prepared = false;
    if (Has(kTurnClockwise | kTurnCounter)) RowBandReset();
    if (Has(kTurnClockwise | kTurnCounter | kTurnHalf)) ForgetPrint();
    if (Has(kDotMatrix | kHeaderBand) || g_state.has_dots) PageSetCoarse();
    if (PageIsKnownClean()) Drop(kTestHeaderBand);
    if (Has(kFindZones)) ForgetPageData();
    if (const int error = ChangeImage()) return error;
    if (const int error = Turn()) return error;
    PassResult result = FirstPass();
    for (int repeats = 0; repeats < 2 && result.error == 0; ++repeats) {
      if (result.end == PassEnd::kVerticalText && Has(kTurnVertical)) {
        result = TurnedPass();
      } else if (result.end == PassEnd::kDotMatrix) {
        result = DotMatrixPass();
      } else {
        break;
      }
    }
    if (Has(kFindZones) && result.error == 0 && result.end == PassEnd::kWhole) {
      g_state.is_page_zoned = true;
    }
    return result.error;
  }

 private:
  bool Has(PrepOption option) const { return HasAny(options_, option); }
  void Drop(PrepOption option) { options_ = options_ & ~option; }

  // What looks rough one way may look clean the other.
  static void ForgetPrint() {
    TextureStateReset();
    PageForgetCoarse();
  }

  int ChangeImage() {
    const PageRecord& page = CurrentPage();
    bool is_to_invert = Has(kInvert);
    if (Has(kTestInverted | kUninvert)) {
      is_to_invert = InvertedPageTest(page) && Has(kUninvert);
      if (is_to_invert) g_state.is_page_prepared = false;
    }
    if (is_to_invert) PageInvert(page);
    if (!Has(kDotMatrix)) return 0;
    g_state.has_dots = true;
    Drop(kDotMatrix | kTestDotMatrix);
    return DotJoinPass(page);
  }

  // Pixels that are not square lie on their sides after a quarter turn.
  static int TurnImage(PageTurn turn) {
    if (const int error = PageOrientationTransform(turn)) return error;
    const PageRecord& page = CurrentPage();
    SetRecognitionResolution(page.x_resolution, page.y_resolution);
    PageLinesInit();
    return 0;
  }

  int Turn() {
    const PrepOption turns = options_ & (kTurnClockwise | kTurnCounter | kTurnHalf);
    PageTurn turn = PageTurn::kHalf;
    switch (turns) {
      case kNone:
        return 0;
      case kTurnClockwise:
        turn = PageTurn::kClockwise;
        break;
      case kTurnCounter:
        turn = PageTurn::kCounterClockwise;
        break;
      case kTurnHalf:
        break;
      default:
        return Result(EngineError::kPreprocessingRefused);
    }
    if (const int error = TurnImage(turn)) return error;
    ZoningMaskFree();
    if (turn == PageTurn::kHalf) {
      ZonesAfterRotate180(Has(kFindZones) ? OldZones::kToBeReplaced : OldZones::kStay);
    } else {
      ForgetPageData();
      ZoningLabelsMarkValid();
    }
    return 0;
  }

  // A page that will be turned by a quarter is straightened afterwards.
  void Straighten(bool is_upright) {
    const bool is_allowed = Has(kDeskew) && (is_upright || !Has(kTurnVertical));
    if (AutoDeskew(is_allowed ? Deskew::kAllowed : Deskew::kMeasureOnly) != 0) {
      g_state.is_page_prepared = false;
    }
  }

  PassResult Pass(PrepOption options) {
    if (!HasAny(options, kLooksAtPage)) return {.end = PassEnd::kEarly};
    const PassResult result = PreprocessPage(CurrentPage(), options);
    if (result.error == 0 && result.end == PassEnd::kWhole) g_state.is_page_prepared = true;
    return result;
  }

  PassResult FirstPass() {
    Straighten(false);
    if (!Has(kDeskew) || !DeskewPending() || !Has(kTestDirection | kTurnVertical)) {
      return Pass(options_);
    }
    const PassResult result = PreprocessPage(CurrentPage(), kNone, PrepPass::kTextDirection);
    if (result.error != 0 || result.end == PassEnd::kVerticalText) return result;
    Straighten(true);
    return Pass(options_ & ~(kTestDirection | kTurnVertical));
  }

  PassResult TurnedPass() {
    options_ = options_ & kAfterTurn;
    RowBandReset();
    if (const int error = TurnImage(PageTurn::kClockwise)) return {.error = error};
    SkewStateReset();
    Straighten(true);
    ForgetPageData();
    ZoningLabelsMarkValid();
    return Pass(options_);
  }

  PassResult DotMatrixPass() {
    Straighten(false);
    options_ = options_ & kAfterTurn & ~kTestDotMatrix;
    g_state.has_dots = true;
    PageSetCoarse();
    ForgetPageData();
    if (const int error = DotJoinPass(CurrentPage())) return {.error = error};
    return Pass(options_);
  }

  // Options that ask what is on the page. After the others, recognition finds out by itself.
  static constexpr PrepOption kLooksAtPage =
      kErasePictures | kFindZones | kHeaderBand | kTestDirection | kWorn | kTurnVertical |
      kTestDotMatrix | kTestResolution | kTestHeaderBand | kForRecognition | kFindPictures |
      kFindInverted | kMeasureZones;

  // What is still to be done after a new beginning.
  static constexpr PrepOption kAfterTurn =
      kErasePictures | kFindZones | kHeaderBand | kWorn | kDeskew | kTestDotMatrix |
      kTestResolution | kTestHeaderBand | kFindPictures | kFindInverted | kMeasureZones;

  PrepOption options_;
};

// For recognition. What white text on black there is has to be found again after zoning.
int LookAtPage() {
  const bool is_known = std::exchange(g_state.is_page_prepared, false);
  if (!is_known) {
    ForgetPageData();
    AutoDeskew(Deskew::kMeasureOnly);
  }
  const int error =
      PreprocessPage(CurrentPage(), is_known ? kFindInverted : kRecognitionPass).error;
  g_state.is_page_prepared = error == 0;
  return error;
}

bool HasTextZonesOfHost() {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneIsOfHost(zone)) return true;
  }
  return false;
}

}  // namespace

int ImageProcessingStartup() {
  SetZoneHooks({.outlines_changed = LineBuildParamsInvalidate});
  return 0;
}

void ImageProcessingShutdown() {
  PrepPageDataFree();
  SetZoneHooks({});
}

void PrepAcquisitionReset() {
  TextBoxesSet({});
  PartitionsClear(Partition::kAcquisition);
  g_state = {};
  ForgetMeasures();
  ZoneImageStatsReset();
  StatusSet(StatusWord::kPageRotation, 0);
}

void PrepPageReplaced() {
  g_state.is_page_zoned = false;
  ForgetPageData();
  ForgetMeasures();
  PageLinesInit();
}

void PrepPageDataFree() {
  BoxZoneMasksFree();  // a processor fault leaves them behind
  Layout().free_plan();
  ZoningLabelTableFree();
  RuleLinesFree();
  LetterCellsFree();
  ZoningMaskFree();
}

void PrepEndPage() {
  TextBoxesSet({});
  PartitionsClear(Partition::kAcquisition);
}

int PreprocessWorker(PrepOption options) {
  return RunPreparation([options] {
    const NormalZoneDefaults defaults;
    try {
      return Preparation(options).Run();
    } catch (...) {
      // Zones that are half made are worth nothing, and those before them are gone.
      g_state.is_page_prepared = false;
      if (HasAny(options, kFindZones)) ZonesRemoveAll();
      ZoningMaskFree();
      throw;
    }
  });
}

int PrepareRecognitionPage() {
  return RunPreparation([] {
    const bool is_ready = g_state.is_page_prepared && ZoningMaskGet() != nullptr;
    if (const int error = is_ready ? 0 : LookAtPage()) return error;
    if (HasTextZonesOfHost()) HideFramesFromHostZones();
    return 0;
  });
}

bool PageZonedFlag() {
  return g_state.is_page_zoned;
}

bool DotMatrixFlag() {
  return g_state.has_dots;
}

}  // namespace dorvane
