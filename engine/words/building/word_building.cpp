#include "engine/words/building/word_building.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/classify/letter.h"
#include "engine/lines/blob_shape.h"
#include "engine/lines/next_line.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/row_band.h"
#include "engine/runtime/status.h"
#include "engine/runtime/word_event.h"
#include "engine/words/building/foreign_ink.h"
#include "engine/words/building/gap_stats.h"
#include "engine/words/building/word_gaps.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/zones/zone_table.h"

// Here a gap runs from a right edge to the next left one, and widths and heights are measured
// likewise, one short of a count of pixels.

namespace dorvane {
namespace {

struct WordBuilder {
  TextLineRec* pending_lines = nullptr;  // the upper ones first
  WordChunk* next_word = nullptr;        // of the line that is being handed out
  NextLine last_result = NextLine::kLine;
  int prepared_lines = 0;
  int32_t lowest_row = 0;
  KnownSpacing known_spacing;
};
constinit WordBuilder g_builder;
const ReadingState g_builder_state(g_builder);

void PendingLineUnlink(TextLineRec& line) {
  if (g_builder.pending_lines == &line) g_builder.pending_lines = line.next;
  if (line.previous != nullptr) line.previous->next = line.next;
  if (line.next != nullptr) line.next->previous = line.previous;
  line.next = nullptr;
  line.previous = nullptr;
}

void PendingLineInsert(TextLineRec& line) {
  TextLineRec* previous = nullptr;
  TextLineRec* next = g_builder.pending_lines;
  while (next != nullptr && next->box.bottom < line.box.bottom) {
    previous = next;
    next = next->next;
  }
  line.previous = previous;
  line.next = next;
  (previous != nullptr ? previous->next : g_builder.pending_lines) = &line;
  if (next != nullptr) next->previous = &line;
}

// --- Leaders: rows of like dots or dashes ---

struct LeaderRun {
  Blob* first = nullptr;  // null: there is none
  Rect last = {};
};

// Dots are solid and as wide as high. Those of large type are as high as the smallest letters, but
// not as those beside them, which may have filled in. A line may have nothing but dots.
bool IsDot(const Blob& blob, const LineReferences& line) {
  const int width = blob.box.Across() + 1, height = blob.box.Down() + 1;
  const bool is_low =
      !line.is_known || 2 * height <= line.x_height || 4 * (line.bottom - line.top) < 5 * height;
  return 3 * std::abs(width - height) <= height && is_low &&
         MayBeRoundDot(blob.box, blob.pixel_count, std::ssize(blob.spans));
}

// Dashes are low bars, however large the type is.
bool IsDash(const Blob& blob) {
  const int width = blob.box.Across() + 1, height = blob.box.Down() + 1;
  return 3 * height <= 2 * width && 3 * int64_t{blob.pixel_count} >= 2 * int64_t{width} * height;
}

// What lies above the small letters is left of a rule.
bool IsMark(const Blob& blob, const LineReferences& line) {
  if (line.is_known && blob.box.bottom < line.baseline - line.x_height) return false;
  return (blob.box.Down() <= CurrentResolution().min_char_height || IsDash(blob) ||
          IsDot(blob, line)) &&
         BlobHoleCount(blob) == 0;
}

// The marks from the first to the last one that is like it.
struct MarkRow {
  explicit MarkRow(Blob& blob) : first(&blob), last(&blob) {}

  Blob* first;
  Blob* last;
  int members = 0;          // behind the first
  int joined = 0;           // of them, those where several have run together
  int reach = 0;            // how far behind the last one the next may end
  bool has_others = false;  // stand among them
};

// Whether the blob goes on with the row.
bool Join(MarkRow& row, Blob& blob, int gap, const LineReferences& line) {
  const Rect &box = blob.box, &first = row.first->box;
  if (!IsMark(blob, line) || !IsMark(*row.first, line) ||
      std::abs(box.top - row.last->box.top) >= 4 || gap >= CurrentResolution().x / 4) {
    return false;
  }
  const bool is_alike = std::abs(box.Across() - first.Across()) < std::max(5, first.Across() / 3);
  if (!is_alike && std::abs(box.Down() - first.Down()) > 2) return false;
  ++row.members;
  row.joined += !is_alike;
  row.reach = 2 * gap + box.Across();
  row.last = &blob;
  return true;
}

// Five are a row. Among letters, those of all widths are what is left of a rule.
bool IsLong(const MarkRow& row) {
  const int single = row.members - row.joined;
  return row.has_others ? single >= 4 && row.joined <= single : row.members >= 4;
}

// Of the smallest dots, so many places that have one are a row, too.
bool HasPlaces(const MarkRow& row, int pitch) {
  const Rect &first = row.first->box, &last = row.last->box;
  return row.members >= 1 && first.Across() < 5 && first.Down() < 5 && pitch > 0 &&
         (last.left - first.right + pitch / 2) / pitch >= 5;
}

LeaderRun AcceptLeader(const MarkRow& row) {
  for (Blob* blob = row.first; blob != row.last->next; blob = blob->next) {
    blob->flags |= kBlobLeader;
  }
  return {row.first, row.last->box};
}

LeaderRun LeaderRunFind(Blob* start, const LineReferences& line) {
  if (RowBandExcludes(start->box)) return {};
  MarkRow row(*start);
  int pitch = kMaxPageSide;
  for (Blob *previous = start, *blob = start->next; blob != nullptr;
       previous = blob, blob = blob->next) {
    blob->flags &= ~kBlobLeader;
    const Rect& box = blob->box;
    const int gap = box.left - previous->box.right;
    if (Join(row, *blob, gap, line)) pitch = std::min(pitch, gap + box.Across());
    const bool is_letter =
        box.Down() > std::max(CurrentResolution().min_char_height, 2 * row.last->box.Down());
    if (box.right - row.last->box.right <= row.reach && !is_letter) {
      row.has_others |= row.last != blob;
      continue;
    }
    if (IsLong(row) || HasPlaces(row, pitch)) return AcceptLeader(row);
    row = MarkRow(*blob);
  }
  return IsLong(row) ? AcceptLeader(row) : LeaderRun{};
}

void UnmarkLeaders(Blob* first) {
  for (Blob* blob = first; blob != nullptr; blob = blob->next) blob->flags &= ~kBlobLeader;
}

void MarkAllLeaders(Blob* first, const LineReferences& line) {
  while (first != nullptr && LeaderRunFind(first, line).first != nullptr) {
    while ((first->flags & kBlobLeader) == 0) first = first->next;
    while (first != nullptr && (first->flags & kBlobLeader) != 0) first = first->next;
  }
}

// --- Cutting ---

Rect BlobsBox(const Blob* first) {
  Rect box = first->box;
  for (const Blob* blob = first->next; blob != nullptr; blob = blob->next) {
    BoxUnion(box, blob->box);
  }
  return box;
}

void SetFromBlobs(WordChunk& word) {
  word.box = BlobsBox(word.blobs);
  word.marks = 0;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
    word.marks |= blob->flags;
  }
}

void SetFromLeader(WordChunk& word, const LeaderRun& leader) {
  const Rect& first = leader.first->box;
  word.box = {first.left, std::min(first.top, leader.last.top), leader.last.right,
              std::max(first.bottom, leader.last.bottom)};
  word.marks = kLeaderWord;
}

// The blobs up to `last` become a word of their own, before the one that keeps the others.
WordChunk& WordCutBefore(WordChunk& word, Blob& last) {
  WordChunk* cut = WordCreateFromBlobs(word.blobs);
  word.blobs = last.next;
  last.next = nullptr;
  SetFromBlobs(*cut);
  cut->line = word.line;
  cut->next = &word;
  cut->previous = word.previous;
  (word.previous != nullptr ? word.previous->next : word.line->first_word) = cut;
  word.previous = cut;
  return *cut;
}

// All blobs of the line go back into its first word, and the others are freed.
WordChunk& WordsRegroup(TextLineRec& line) {
  WordChunk& word = *line.first_word;
  while (word.next != nullptr) {
    word.blobs = BlobChainMergeByLeft(word.blobs, word.next->blobs);
    word.next->blobs = nullptr;
    WordFree(word.next);
  }
  UnmarkLeaders(word.blobs);
  return word;
}

// Ink pixels in 10,000 of the line's area up to the leader; 0 when it isn't known. Rules and wide
// gaps don't count.
int InkDensity(const TextLineRec& line, const Blob* first, const Blob* leader) {
  const LineReferences& references = line.references;
  if (!references.is_known) return 0;
  int64_t ink = 0;
  int64_t excluded = 0;
  int right = first->box.left;
  for (const Blob* blob = first; blob != leader; blob = blob->next) {
    const int gap = blob->box.left - right;
    if (blob->box.Down() + 1 < 6 && blob->box.Across() + 1 > 20) {
      excluded += std::max(blob->box.right - right, 0);
    } else {
      ink += blob->pixel_count;
      if (gap > references.x_height) excluded += gap;
    }
    right = std::max(right, blob->box.right);
  }
  const int64_t area =
      (right - first->box.left - excluded) * (references.baseline - references.top + 1);
  return area < 1 ? 0 : static_cast<int>(std::min<int64_t>(ink * 10'000 / area, UINT16_MAX));
}

// Letters of light ink have lost some of their width.
void MeasureInk(TextLineRec& line, const Blob* first, const Blob* leader) {
  constexpr int kLightInk = 1400;
  line.ink_density = static_cast<uint16_t>(InkDensity(line, first, leader));
  line.light_ink = line.ink_density > 0 && line.ink_density < kLightInk;
  LineSpacing& spacing = line.spacing;
  if (line.light_ink) {
    spacing.letter_width = std::max(spacing.letter_width, spacing.letter_height * 3 / 4);
  }
}

// Whether the line starts with an initial that reaches over several lines. A line of dots has no
// letter height.
bool IsTallInitial(const Blob& blob, int letter_height) {
  return letter_height > 0 && blob.box.Down() + 1 > 2 * letter_height - letter_height / 8;
}

bool EndsInLeader(const WordChunk& word) {
  const Blob* last = word.blobs;
  while (last->next != nullptr) last = last->next;
  return (last->flags & kBlobLeader) != 0;
}

}  // namespace

void GroupBlobsIntoWords(TextLineRec& line) {
  WordChunk& word = WordsRegroup(line);
  Blob* first = word.blobs;
  MarkAllLeaders(first, line.references);
  const WordGaps gaps(line, first, g_builder.known_spacing);
  UnmarkLeaders(first);
  LeaderRun leader = LeaderRunFind(first, line.references);

  MeasureInk(line, first, leader.first);

  const int height = line.spacing.letter_height;
  const bool is_compound = ZoneTypeIsCompound(word.zone_id);
  // The backslash of "\usepackage" is as tall, but typed.
  const bool has_initial = IsTallInitial(*first, height) && gaps.PlacesOf(0, 1).IsNone();
  size_t word_start = 0, rightmost = 0, at = 1;
  const auto cut_before = [&](Blob& previous) -> WordChunk& {
    WordChunk& cut = WordCutBefore(word, previous);
    cut.own_spacing = gaps.OwnSpacing(word_start, at);
    cut.places = gaps.PlacesOf(word_start, at);
    word_start = at;
    return cut;
  };
  const Blob* last = first;  // the rightmost one
  for (Blob *previous = first, *blob = first->next; blob != nullptr;
       previous = blob, blob = blob->next, ++at) {
    const bool is_leader = (blob->flags & kBlobLeader) != 0;
    if (blob == leader.first) {
      cut_before(*previous);
    } else if ((previous->flags & kBlobLeader) != 0 && !is_leader) {
      SetFromLeader(cut_before(*previous), leader);
      leader = LeaderRunFind(blob, line.references);
    } else if (EndsBehind(blob->box, last->box)) {
      const bool ends_initial = has_initial && previous == first &&
                                blob->box.Down() + 1 > height / 4 + height / 2 &&
                                !IsTallInitial(*blob, height);  // a large word
      const bool changes_side =
          is_compound && ((blob->flags ^ previous->flags) & kBlobSideMark) != 0;
      if (!is_leader && (gaps.IsBetween(rightmost, at) || ends_initial || changes_side)) {
        cut_before(*previous).blank_behind = gaps.BlankBetween(rightmost, at);
      }
    } else {
      continue;
    }
    last = blob;
    rightmost = at;
  }
  word.own_spacing = gaps.OwnSpacing(word_start, at);
  word.places = gaps.PlacesOf(word_start, at);

  if (EndsInLeader(word)) {
    SetFromLeader(word, leader);
  } else {
    SetFromBlobs(word);
  }
}

namespace {

// Words near large letters are hardly noise, also when a bar stands between them.
void MarkWordsNearLetters(TextLineRec& line) {
  const int near = CurrentResolution().wide_gap;
  const auto has_letters = [](const WordChunk& word) {
    return (word.marks & kBlobLetterSize) != 0;
  };
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    const WordChunk* previous = word->previous;
    while (previous != nullptr && !has_letters(*previous)) previous = previous->previous;
    const WordChunk* next = word->next;
    while (next != nullptr && !has_letters(*next)) next = next->next;
    if ((previous != nullptr && word->box.left - previous->box.right < near) ||
        (next != nullptr && next->box.left - word->box.right < near)) {
      word->marks |= kNearLargeBlobs;
    }
  }
}

WordChunk* TakePendingLine() {
  TextLineRec& line = *g_builder.pending_lines;
  PendingLineUnlink(line);
  ++g_builder.prepared_lines;
  return line.first_word;
}

WordResult ResultOfInput(NextLine result) {
  switch (result) {
    case NextLine::kZoneEnd:
      return WordResult::kInputEnd;
    case NextLine::kNoMoreZones:
      return WordResult::kPageEnd;
    default:
      return WordResult::kNothingYet;
  }
}

bool HasWordAbove(const WordChunk* word, int zone, int32_t row) {
  for (; word != nullptr; word = word->next) {
    if (word->zone_id == zone && word->box.top < row) return true;
  }
  return false;
}

}  // namespace

void LineWordsBuild(const BlobLine& blob_line) {
  WordChunk* word =
      WordCreateFromBlobs(DropForeignInk(blob_line.blobs, blob_line.references.level));
  TextLineRec* line = LineAlloc();
  word->line = line;
  line->first_word = word;
  line->last_word = word;
  line->references = blob_line.references;
  GroupBlobsIntoWords(*line);
  LineBoxFromWords(*line);
  // Where letters are known to be higher, these are marks.
  const int height = std::max(line->box.Down(), line->references.x_height);
  if (height < CurrentResolution().min_char_height) {
    LineFreeWithWords(line);  // too low for text
    return;
  }
  PendingLineInsert(*line);
  MarkWordsNearLetters(*line);
}

WordResult LinePrepare(WordChunk*& word) {
  WordBuilder& builder = g_builder;
  while (builder.next_word == nullptr) {
    if (builder.pending_lines != nullptr) {
      builder.next_word = TakePendingLine();
      break;
    }
    if (builder.last_result != NextLine::kLine) {
      const NextLine result = std::exchange(builder.last_result, NextLine::kLine);
      if (result == NextLine::kNoMoreZones) builder.lowest_row = 0;
      return ResultOfInput(result);
    }
    BlobLine line;
    builder.last_result = NextLineBlobs(!WordQueueIsEmpty(), line);
    if (builder.last_result == NextLine::kLine && line.blobs != nullptr) LineWordsBuild(line);
  }

  word = builder.next_word;
  builder.next_word = word->next;
  builder.lowest_row = std::max(builder.lowest_row, word->box.bottom);
  ReportWordBox(WordEventKind::kPrepared, *word);
  ZoneSetFlags(word->zone_id, ZoneFlag::kWordsPrepared);
  word->sequence = static_cast<int16_t>(StatusGet(StatusWord::kWordsStarted));
  if (RowBandExcludes(ZoneGetBox(word->zone_id))) word->marks |= kOutsideRowBand;
  return WordResult::kWord;
}

bool LinePreparationPending(int zone, int32_t row) {
  if (ZoneLinesPendingBelow(zone, row) || HasWordAbove(g_builder.next_word, zone, row)) {
    return true;
  }
  for (const TextLineRec* line = g_builder.pending_lines; line != nullptr; line = line->next) {
    if (HasWordAbove(line->first_word, zone, row)) return true;
  }
  return false;
}

int PreparedLineCount() {
  return g_builder.prepared_lines;
}
int32_t LowestPreparedRow() {
  return g_builder.lowest_row;
}

void WordBuildSelectContext() {
  g_builder.prepared_lines = 0;
}
void WordReleaseCurrent(const WordChunk& word) {
  if (g_builder.next_word == &word) g_builder.next_word = nullptr;
}

// --- Joining words ---

Letter* WordJoinLetters(WordChunk& a, WordChunk& b) {
  const bool b_first = a.next != &b && (a.previous == &b || a.box.left >= b.box.left);
  if (a.previous == &b) a.previous = b.previous;
  if (a.next == &b) a.next = b.next;
  BoxUnion(a.box, b.box);
  a.marks |= b.marks;
  if (!b_first) a.blank_behind = b.blank_behind;

  Letter* left = b_first ? b.letters : a.letters;
  Letter* right = b_first ? a.letters : b.letters;
  b.letters = nullptr;
  if (left == nullptr || right == nullptr) {
    // What is there of letters doesn't stand for all the ink.
    LetterFreeChain(left);
    LetterFreeChain(right);
    a.letters = nullptr;
    return nullptr;
  }
  a.letters = left;
  while (left->next != nullptr) left = left->next;
  left->next = right;
  return left;
}

void WordAbsorb(WordChunk& word, std::span<WordChunk*> others) {
  for (WordChunk*& other : others) {
    if (other == nullptr || other == &word) continue;
    word.blobs = BlobChainMergeByLeft(word.blobs, other->blobs);
    word.marks |= other->marks;
    other->blobs = nullptr;
    other->letters = nullptr;
    WordFree(other);
    other = nullptr;
  }
}

void WordAbsorbDropFont(WordChunk& word, std::span<WordChunk*> others) {
  word.flags &= ~kFontPassDone;
  word.font_id = 0;
  word.serif = 0;
  word.italic = 0;
  WordAbsorb(word, others);
}

namespace {

// The rest of the line must still be handed out when the next word of it is joined to another.
void MovePreparedWord(WordChunk& to, const WordChunk& from) {
  if (g_builder.next_word != &from) return;
  g_builder.next_word = (to.flags & kNewWord) != 0 ? &to : from.next;
}

}  // namespace

void WordJoinNext(WordChunk& a, WordChunk*& b) {
  MovePreparedWord(a, *b);
  WordJoinLetters(a, *b);
  WordAbsorbDropFont(a, {&b, 1});
}

void WordJoinKeepFont(WordChunk& a, WordChunk*& b) {
  const bool b_is_longer = WordLetterCount(a) < WordLetterCount(*b);
  if (a.font_id == 0 || (b_is_longer && b->font_id != 0)) a.font_id = b->font_id;
  MovePreparedWord(a, *b);
  WordJoinLetters(a, *b);
  WordAbsorb(a, {&b, 1});
}

void WordRemoveLetter(WordChunk& word, Letter* letter) {
  Letter** link = &word.letters;
  while (*link != letter) link = &(*link)->next;
  *link = letter->next;
  LetterFree(letter);
}

}  // namespace dorvane
