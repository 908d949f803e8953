// What the search for other cuts (resegmentation.h) works on: the ink of one word, the places where
// it may be cut, and the pieces between them that may be letters.
//
// Columns and rows are those of the word's image, whose corner is the corner of its box.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_CONTEXT_H_

#include <cstdint>
#include <memory>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/letter.h"
#include "engine/classify/word.h"
#include "engine/runtime/engine_vector.h"
#include "engine/words/cut/hanging_dots.h"
#include "engine/words/measure/reference_bands.h"

namespace dorvane {

// One component of ink in a chunk's letter.
struct ResegPiece {
  Rect box;  // on the page
  uint8_t label = 0;
  int32_t pixel_count = 0;
  bool is_removed = false;
};

// The ink between two cuts, which may be a letter.
struct ResegChunk {
  int Steps() const { return last_cut - first_cut; }

  size_t number = 0;         // among the word's chunks
  Letter* letter = nullptr;  // perhaps one of the incoming letters
  int score = 0;             // 1 to 1000: how much it looks like a letter before it is read
  int first_cut = 0;
  int last_cut = 0;
  EngineVector<ResegPiece> pieces;  // empty for a letter of one

  bool is_waiting = false;  // to be read
  bool is_read = false;
  bool is_passed_over = false;      // it was only looked at, and is hardly a letter
  bool is_read_thoroughly = false;  // with all that classifiers can tell
  bool is_read_around = false;      // and all that may stand in its place
};

struct ResegCut {
  static constexpr int kNoLetter = -1;

  int confidence = 0;     // 0 to 1000
  int ink_rows = 0;       // rows in which the path crosses ink
  int ink_stretches = 0;  // and how many stretches they make
  int left_x = 0;         // where the letter on the right starts
  int right_x = 0;        // where the letter on the left ends
  int position = 0;
  int letter = kNoLetter;       // the incoming letter that starts here
  EngineVector<uint16_t> path;  // a column for each row; empty at both ends of the word

  // By the number of steps, less one; null where there is none.
  EngineVector<ResegChunk*> ending;
  EngineVector<ResegChunk*> starting;
};

// What the columns of the word look like, for choosing cuts. A column without ink has -1.
struct ColumnProfile {
  EngineVector<int32_t> top;
  EngineVector<int32_t> bottom;
  EngineVector<int32_t> count;   // of ink pixels
  EngineVector<int32_t> scores;  // above 0: a good place for a cut
};

struct ResegContext {
  explicit ResegContext(WordChunk& the_word) : word(the_word) {}
  ~ResegContext();
  ResegContext(const ResegContext&) = delete;
  ResegContext& operator=(const ResegContext&) = delete;

  // Whether the word's line says where small letters begin and end.
  bool HasLines() const { return bands.x.count > 0 && bands.base.count > 0; }

  // Rows from the mean line to the baseline.
  int XHeight() const { return bands.base.value - bands.x.value; }

  const ResegCut& Cut(int index) const { return cuts[static_cast<size_t>(index)]; }
  int LastCut() const { return static_cast<int>(cuts.size()) - 1; }

  // The columns between two cuts, and how many a letter has at most.
  int Columns(int first_cut, int last_cut) const {
    return Cut(last_cut).right_x - Cut(first_cut).left_x + 1;
  }
  int MostColumns() const { return static_cast<int>(width_factor * letter_width); }

  WordChunk& word;
  EngineVector<Blob*> blobs;  // by their middles
  EngineVector<HangingDot> dots;
  ByteMap image;                   // each blob in its own value, or all ink 1
  EngineVector<int32_t> ink_left;  // of its columns, for piece_judge.h; empty when it has changed

  // The word's letters while it is searched, which has none itself then.
  EngineVector<Letter*> letters;
  EngineVector<ResegCut> cuts;
  EngineVector<std::unique_ptr<ResegChunk>> chunks;  // the newest one last

  struct Filed {  // with their cuts, by IndexChunks()
    size_t cuts = 0;
    size_t chunks = 0;
    int most_steps = 0;  // that one of the chunks has
  };
  Filed filed;

  ReferenceBands bands;
  bool has_bands = false;

  int merged_class = 1;  // 0 to 4: how often letters of this line and its neighbours touch
  int broken_class = 1;  // and how often they have fallen apart
  int usual_confidence = 400;
  int letter_gap = 0;
  int letter_width = 0;
  int letter_height = 0;
  int stroke_width = 0;
  double width_factor = 2.6;  // a letter is at most so many letter widths wide
  bool is_italic = false;
  int lean = 0;            // of italics: so many rows down, a stroke is a column further left
  bool is_number = false;  // by its letters so far
  bool is_light = false;
  bool is_very_light = false;
  TypedPlaces places;  // of a typewritten word: it is cut where they meet, and nowhere else

  ColumnProfile profile;
};

// Takes the word's letters over. Null when there is nothing to search.
std::unique_ptr<ResegContext> ResegContextBuild(WordChunk& word, RunMode mode);

// Closes small gaps in the ink. All of it is 1 afterwards.
void ResegRefineImage(ResegContext& context);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_CONTEXT_H_
