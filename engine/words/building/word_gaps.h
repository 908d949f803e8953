// The gaps at which a line is cut into words, before any character is known. Blobs are counted from
// the line's left end.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_WORD_GAPS_H_
#define DORVANE_ENGINE_WORDS_BUILDING_WORD_GAPS_H_

#include <optional>

#include "engine/classify/word.h"
#include "engine/lines/blob.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/building/gap_stats.h"
#include "engine/words/building/type_runs.h"

namespace dorvane {

// What the lines of a page tell the next ones.
struct KnownSpacing {
  KnownPitches pitches;
  double blank = 0;        // see WordWhite
  TypedPlaces typed_line;  // of the last line, where it is typewritten
};

class WordGaps {
 public:
  // Measures the line, whose blobs are those from `first` on, and sets its spacing.
  WordGaps(TextLineRec& line, const Blob* first, KnownSpacing& known);

  // Whether a new word starts with the blob `next`, behind `previous`.
  bool IsBetween(size_t previous, size_t next) const;

  // See WordChunk; nothing in type whose characters have places.
  std::optional<double> BlankBetween(size_t previous, size_t next) const;

  // The spacing of the type that most of these blobs are set in, unless it is the line's.
  std::optional<LineSpacing> OwnSpacing(size_t first, size_t end) const;

  // Those of a typewritten word of these blobs, else none.
  TypedPlaces PlacesOf(size_t first, size_t end) const;

 private:
  struct Type {
    bool HasPlaces() const { return pitch > 0; }

    LineSpacing spacing;
    WordLimit limit;
    double pitch = 0;  // see LineTypes
    int blobs = 0;
  };

  double WhiteOfHyphen(size_t previous, size_t next) const;
  bool StandOutOfStep(size_t previous, size_t next) const;
  bool IsBlankOfDate(size_t previous, size_t next) const;
  int LeftAboveBaseline(const Blob& blob) const;
  bool EndsTypedWord(size_t previous, size_t next, int gap) const;
  const Type& TypeOf(size_t blob) const { return types_[static_cast<size_t>(places_[blob].type)]; }

  const LineReferences& line_;
  EngineVector<const Blob*> blobs_;
  EngineVector<TypedBlob> places_;
  EngineVector<Type> types_;
  size_t main_type_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_WORD_GAPS_H_
