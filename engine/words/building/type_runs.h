// The types that a line is set in: small print may stand beside a large name, and prose holds words
// as a typewriter sets them. Each has letters and gaps of its own.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_TYPE_RUNS_H_
#define DORVANE_ENGINE_WORDS_BUILDING_TYPE_RUNS_H_

#include <array>
#include <cmath>
#include <span>

#include "engine/lines/blob.h"
#include "engine/lines/line_record.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct TypedBlob {
  // The columns of the places that its character takes.
  int Left() const { return static_cast<int>(std::lround(places.LeftEdge(own.first))); }
  int Right() const { return static_cast<int>(std::lround(places.LeftEdge(own.end))); }

  int type;
  TypedPlaces places = {};  // of the typed words that it stands in; none without a fixed pitch
  PlaceRange own = {0, 0};
};

struct LineTypes {
  EngineVector<TypedBlob> blobs;  // from left to right
  // Of each type, the distance from centre to centre that all its characters keep; 0 where each
  // takes as much room as it needs.
  EngineVector<double> pitches;
};

// The pitches that typed words of a page keep, the surest first. By them others are found that are
// too short to prove one.
struct KnownPitches {
  struct Known {
    double pitch;
    int characters;  // that kept it; 0 for none
  };

  void Add(double pitch, int characters);

  std::array<Known, 4> list = {};
};

// The blobs are sorted by left edge.
LineTypes FindLineTypes(std::span<const Blob* const> blobs, KnownPitches& known_pitches);

// Of a line that is typewritten as a whole.
LineTypes PlaceTypedLine(std::span<const Blob* const> blobs, const TypedPlaces& places);

// The places of a line that FindLineTypes found to be typewritten as a whole; else none.
TypedPlaces PlacesOfTypedLine(const LineTypes& types);

// Whether a line of a few characters goes on with what is typewritten above it: they stand beneath
// its places. By themselves so few don't prove anything.
bool GoesOnInPlaces(std::span<const Blob* const> blobs, const TypedPlaces& above);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_TYPE_RUNS_H_
