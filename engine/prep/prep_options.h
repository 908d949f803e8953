// What page preparation is asked to do. The numbers are those that callers of D_Preprocess pass;
// bits without a name are ignored.
#ifndef DORVANE_ENGINE_PREP_PREP_OPTIONS_H_
#define DORVANE_ENGINE_PREP_PREP_OPTIONS_H_

#include <cstdint>

namespace dorvane {

enum class PrepOption : uint32_t {
  kNone = 0,
  kDotMatrix = 0x1,       // the page is printed in dots, which are joined
  kErasePictures = 0x2,   // from the page itself
  kFindZones = 0x4,       // automatic zoning
  kTurnClockwise = 0x8,   // by a quarter
  kTurnCounter = 0x10,    // by a quarter, counter-clockwise
  kTurnHalf = 0x20,       // with its zones
  kHeaderBand = 0x40,     // a band above a rule at the top becomes a zone of its own
  kTestDirection = 0x80,  // of the text
  kInvert = 0x100,
  kWorn = 0x200,           // see PrepMaskParams::is_worn
  kTestInverted = 0x800,   // answers in StatusWord::kPageInverted
  kTurnVertical = 0x1000,  // a page of vertical text is turned by a quarter
  kDeskew = 0x2000,
  kUninvert = 0x4000,          // an inverted page is inverted back
  kTestDotMatrix = 0x8000,     // and prepare the page as such if it is
  kTestResolution = 0x20000,   // sets Setting::kResolutionMode
  kTestHeaderBand = 0x40000,   // as kHeaderBand, if the page looks like a fax
  kForRecognition = 0x80000,   // no more than recognition needs
  kFindPictures = 0x100000,    // tells pictures from other solid regions
  kFindInverted = 0x200000,    // white text on black
  kMeasureZones = 0x400000,    // measures the zones there are, and analyses their layout
  kSkipLayout = 0x800000,      // leaves out layout analysis after automatic zoning
  kSparePictures = 0x1000000,  // see PrepMaskParams::spares_pictures
};

constexpr PrepOption operator|(PrepOption a, PrepOption b) {
  return static_cast<PrepOption>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}
constexpr PrepOption operator&(PrepOption a, PrepOption b) {
  return static_cast<PrepOption>(static_cast<uint32_t>(a) & static_cast<uint32_t>(b));
}
constexpr PrepOption operator~(PrepOption a) {
  return static_cast<PrepOption>(~static_cast<uint32_t>(a));
}

// What every page goes through before it is recognised.
inline constexpr PrepOption kRecognitionPass =
    PrepOption::kForRecognition | PrepOption::kFindInverted;

// True when any of the bits is among the options.
constexpr bool HasAny(PrepOption options, PrepOption bits) {
  return (options & bits) != PrepOption::kNone;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREP_OPTIONS_H_
