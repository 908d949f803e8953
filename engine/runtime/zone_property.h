// The numbers of the zone table: what can be known of a zone, and how zones are selected.
//
// Preprocessing, layout analysis, line building, word recognition and the page text all keep what
// they know of a zone in its numbered properties. Zones themselves have ids from 1 up; wherever one
// is asked for, a selector may stand in its place.
#ifndef DORVANE_ENGINE_RUNTIME_ZONE_PROPERTY_H_
#define DORVANE_ENGINE_RUNTIME_ZONE_PROPERTY_H_

#include <cstdint>

namespace dorvane {

enum class ZoneProperty : int {
  kClass = 1,         // a ZoneClass
  kType = 2,          // a ZoneType
  kDrawingOrder = 3,  // where zones overlap, the later one owns the pixels
  kReserved4 = 4,     // kept for callers, read by nobody; likewise 7
  kLexiconSet = 5,    // id of the languages, lexicons and characters it is read with
  kWordChecking = 6,  // 2: a word must be in a lexicon
  kReserved7 = 7,
  kPictureCompression = 8,  // when the zone is written as a picture, as are the next ones
  kInversion = 9,           // a ZoneInversion
  kOutputOrder = 10,
  kPictureScale = 11,        // in percent
  kPictureXResolution = 12,  // -1 as the page
  kPictureYResolution = 13,
  kPictureDepth = 14,  // bits per pixel
  kPictureStripRows = 15,
  kName = 16,         // text
  kBeginMark = 17,    // text that is written before the zone in plain text
  kEndMark = 18,      // and after it
  kFromPicture = 19,  // 1: cut from the solid parts of the page
  kMarginSide = 20,   // 0 none, 1 left, 2 right, 3 both: the zone is noise there
  kTable = 21,        // the zone that is the table of this cell; 0 or less: heads a chain itself

  // What other modules attach or note down.
  kRecognitionData = 23,
  kPictureRecord = 24,
  kTextLines = 26,    // the finished ones
  kFlags = 27,        // ZoneFlag bits
  kNextInChain = 28,  // the next zone of a compound zone, 0 at the end
  kImageStats = 29,
  kOutlineShape = 30,
  kLayoutInfo = 31,
  kLayoutTable = 32,
  kShapeForm = 33,  // a ZoneShapeForm
  kLineList = 34,
  kRegionQuery = 35,
};

enum class ZoneClass : int32_t {
  kBlank = 3512,  // keeps its area out of all other zones
  kText = 3513,
  kPicture = 3514,
  kVerticalRule = 3515,    // while zones are being found
  kHorizontalRule = 3516,  // likewise
  kParked = 3517,          // out of the host's sight
};

enum class ZoneType : int32_t {
  kPlain = 0,
  kFramed = 1,         // compound: a frame around other zones
  kFramedCaption = 2,  // compound
  kList = 3,
  kSeparate = 4,  // stays out of the flow of text
  kPictureConfirmed = 5,
  kPictureUnconfirmed = 6,
  kEdgeText = 7,  // like a caption, but without a picture
  kCaption = 8,
  kFooter = 9,
  kHeader = 10,
  kVerticalRule = 11,
  kHorizontalRule = 12,
  kPictureGap = 13,    // blank: belongs to the picture beside it
  kSolidPicture = 14,  // a picture that is taken as a solid region of the page
  kSolidBlock = 16,    // text cut from a solid part of the page
  kTable = 17,         // compound
  kTableCell = 18,
  kCutOut = 20,           // takes its boxes out of every other zone, whatever the drawing order
  kFoundRegion = 21,      // what page preparation has found, for the engine's own use
  kParkedPicture = 3519,  // out of the way while text zones are being found
};

enum class ZoneInversion : int32_t { kNormal = 0, kWhiteOnBlack = 1, kToBeTested = 2 };

enum class ZoneShapeForm : int32_t { kPolygon = 1, kBoxes = 2 };

enum class ZoneFlag : int32_t {
  kWholeImage = 0x100,
  kMadeByHost = 0x200,  // zoning leaves it alone
  kSpeckled = 0x1000,   // most of its ink is texture
  kWordsPrepared = 0x4000,
  kFinished = 0x8000,  // all its lines have been written
};

constexpr ZoneFlag operator|(ZoneFlag a, ZoneFlag b) {
  return static_cast<ZoneFlag>(static_cast<int32_t>(a) | static_cast<int32_t>(b));
}

inline constexpr int kNewZone = 2511;   // in a zone's place: the first free number
inline constexpr int kAllZones = -777;  // all at once

// What a walk goes through: by number but for the two ordered ones.
inline constexpr int kEveryZone = 3511;
inline constexpr int kTextZonesInOutputOrder = 3520;
inline constexpr int kZonesInDrawingOrder = 3521;
constexpr int ZonesOf(ZoneClass zone_class) {
  return static_cast<int>(zone_class);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ZONE_PROPERTY_H_
