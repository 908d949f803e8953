// The store of glyphs that were learnt from the document: the records behind adaptive_templates.h.
//
// An MpdClass is one learnt glyph, an MpdAlter one reading of it. Classes are filed by the width of
// their glyph, in a slot for each resolution that the document's pages come in. What a page teaches
// lives in the page's pools, until the end of the page either drops it or keeps it for the
// document.
#ifndef DORVANE_ENGINE_CLASSIFY_TEMPLATE_STORE_H_
#define DORVANE_ENGINE_CLASSIFY_TEMPLATE_STORE_H_

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "engine/classify/glyph_grid.h"
#include "engine/classify/letter.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// What speaks for a reading that is learnt.
enum class MpdEvidence { kLetters = 0, kLexicon = 1, kHost = 2 };

// Readings from these qualities on are trusted a little, and much.
inline constexpr int kLearntQuality = 30;
inline constexpr int kSteadyQuality = 34;
inline constexpr int kSteadiestQuality = 60;

struct MpdAlter {
  static constexpr uint32_t kSeveralWords = UINT32_MAX;

  std::string_view Text() const { return text; }
  bool Reads(const Guess& guess) const { return style == guess.style && Text() == guess.Text(); }
  void UpdateQuality();

  MpdAlter* next = nullptr;
  uint32_t word = 0;                  // signature of the lexicon's word that it stood in; 0 none
  uint16_t quality = kLearntQuality;  // 0 to 100
  uint16_t best_confidence = 0;       // of the readings that it was learnt from
  int32_t tolerance = 750;            // distance at which a match is worth nothing
  int32_t lexicon_count = 0;          // how often each kind of evidence confirmed it
  int32_t host_count = 0;
  int32_t letter_count = 0;
  int32_t penalties = 0;  // for the glyph having been something else
  StyleMarks style;
  bool for_document = false;
  char text[Guess::kMaxText + 1] = {};
};

struct MpdClass {
  MpdAlter* alters = nullptr;
  MpdTemplate glyph;
  bool for_document = false;
  int32_t learn_stamp = 0;  // of its last match; see MpdNextStamp
  int32_t height = 0;
  int32_t width = 0;
  uint16_t pixel_sum = 0;  // of its blobs, the low 16 bits
  uint16_t blob_count = 0;
  int32_t match_count = 0;
};

// The height, width and density of a glyph in one word, so that all are compared at once.
class MpdMeasures {
 public:
  MpdMeasures(int height, int width, int density)
      : word_(Field(height) << 32 | Field(width) << 16 | Field(density)) {}

  bool AreWithin(MpdMeasures least, MpdMeasures most) const {
    constexpr uint64_t kGuards = 0x8000'8000'8000;  // lost where a difference is below 0
    const uint64_t above = (word_ | kGuards) - least.word_;
    const uint64_t below = (most.word_ | kGuards) - word_;
    return (above & below & kGuards) == kGuards;
  }

 private:
  static uint64_t Field(int measure) {
    return static_cast<uint64_t>(std::clamp(measure, 0, INT16_MAX));
  }

  uint64_t word_;
};

// What tells most classes from a letter without a look at their glyphs.
struct MpdEntry {
  MpdClass* learnt;
  MpdMeasures measures;
  MpdCorner corner;
};

struct MpdSlot {
  using Bucket = EngineVector<MpdEntry>;  // in the order in which they were learnt
  static constexpr int kBuckets = 100;
  static constexpr int kBucketWidth = 4;

  static int BucketOf(int width) { return std::min(width / kBucketWidth, kBuckets - 1); }

  std::array<Bucket, kBuckets> buckets;
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  int32_t alter_count = 0;
  int32_t smallest_height = 0;
  int32_t largest_height = 0;
  int32_t smallest_width = 0;
  int32_t largest_width = 0;
};

inline constexpr int kMpdSlots = 4;
MpdSlot& MpdCurrentSlot();
const MpdSlot& MpdSlotAt(int slot);

// A slot that held the glyphs of another resolution is emptied.
MpdSlot& MpdPrepareSlot(int slot, int x_resolution, int y_resolution);
void MpdSelectSlot(int slot, int x_resolution, int y_resolution);

int32_t MpdNextStamp();  // rises with every letter that is learnt
int32_t MpdLastStamp();
void MpdSetLastStamp(int32_t stamp);

// Files a glyph that was learnt from another page of the document, without readings yet. Its stamp
// is the next one.
MpdClass& MpdClassRestore(MpdSlot& slot, MpdClass&& learnt);
void MpdAlterRestore(MpdSlot& slot, MpdClass& learnt, const MpdAlter& alter);

// Files a copy of the letter's template as a class of the page, without readings yet. This and the
// next answer null without memory.
MpdClass* MpdClassCreate(const Letter& letter);
MpdAlter* MpdAlterCreate(MpdClass& learnt, const Guess& guess);

// The blobs' pixels as classes remember them.
uint16_t MpdPixelSum(const Letter& letter);

// The reading of the guess's class that the guess has. Null when it comes from no class.
const MpdAlter* MpdFindAlter(const Guess& guess);

// At the end of a page, one of these; at the end of the session the last one.
void MpdKeepForDocument();
void MpdDropPageTemplates();
void MpdSessionEnd();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_TEMPLATE_STORE_H_
