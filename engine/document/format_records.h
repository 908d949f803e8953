// The records of format analysis: running averages, descriptions of paragraphs and tables, and the
// groups and blocks of lines that carry them. The page writers read them, too.
//
// Descriptions are local to the page while its zones are analysed. Those that last belong to the
// document (LearntFormats) and carry ids from 1 up; local ids count downwards from -1.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_

#include <array>
#include <cstdint>

#include "engine/document/document_records.h"

namespace dorvane {

// What an average measures. A paragraph description has one slot for each of the first six.
enum class FuzzyType : int32_t {
  kLineSpacing = 0,    // in quarter line heights, as kParagraphDistance; the others in characters
  kFirstLineLeft = 1,  // the centre of a centred line
  kOtherLinesLeft = 2,
  kFirstTab = 3,  // where the text resumes behind a label
  kFlushRight = 4,
  kRightFit = 5,  // the right edge, with where the next word would have ended
  kParagraphDistance = 6,
  kTabPosition = 7,
};
inline constexpr int kParagraphSlots = 6;
inline constexpr int kFuzzyTypes = 8;

// A running range and mean of one kind of measure, in tenths of a millimetre. Every slot that names
// it holds a reference: a permanent one when the slot's record has an id from 1 up.
struct FuzzyAverage {
  bool IsListed() const { return permanent_references >= 0; }

  FuzzyAverage* next = nullptr;
  int32_t permanent_references = -1;  // -1: not in a permanent list
  int32_t page_references = 0;
  FuzzyType type = FuzzyType::kLineSpacing;
  int32_t font = kDocUnset;
  int32_t min = kDocUnset;
  int32_t max = kDocUnset;
  int32_t extra = kDocUnset;  // kRightFit: the smallest second value; kTabPosition: the tab's kind
  int32_t count = 0;
  int64_t sum = 0;
};

enum class ParagraphKind : int32_t { kNormal = 1, kCentred = 2 };
enum class Justification : int32_t { kUndecided = kDocUnset, kFlush = 1, kRagged = 2 };

// What the host may tell of a paragraph, or a table. Nothing sets it here.
struct FormatMarks {
  int32_t underlined = kDocUnset;
  int32_t first_superscript = kDocUnset;
  int32_t bullet = kDocUnset;
};

// Describes a paragraph.
struct PpdRecord {
  bool IsPermanent() const { return id >= 1; }
  FuzzyAverage* Average(FuzzyType type) const { return averages[static_cast<int>(type)]; }
  FuzzyAverage*& Slot(FuzzyType type) { return averages[static_cast<int>(type)]; }

  PpdRecord* next = nullptr;  // this and the next: of permanent ones
  PpdRecord* previous = nullptr;
  std::array<FuzzyAverage*, kParagraphSlots> averages = {};
  int32_t id = 0;
  int32_t usage_count = 0;  // paragraphs described: at least its holders
  int32_t font = kDocUnset;
  int32_t spacing_below = kDocUnset;
  ParagraphKind kind = ParagraphKind::kNormal;
  Justification justification = Justification::kUndecided;
  FormatMarks marks = {};
};

enum class TabKind : int32_t {
  kUnset = kDocUnset,
  kLeft = 1,
  kRight = 2,
  kDecimal = 3,
  kCentre = 4
};

// A column of a table description.
struct TpdColumn {
  static constexpr int kMostBetween = 8;
  static constexpr uint16_t kUnsetBetween = 65535;

  FuzzyAverage* position = nullptr;  // kTabPosition
  TabKind kind = TabKind::kUnset;
  int32_t left = 0;
  int32_t right = 0;
  uint8_t leader = 0;
  uint8_t second_leader = 0;

  // Kept for the host: nothing counts them here.
  std::array<uint16_t, 6> counters = {};
  int32_t last_between = 0;  // how many of the following are in use, minus one
  std::array<uint16_t, kMostBetween> between = {};
  std::array<uint16_t, kMostBetween> between_numbers = {kUnsetBetween, kUnsetBetween, kUnsetBetween,
                                                        kUnsetBetween, kUnsetBetween, kUnsetBetween,
                                                        kUnsetBetween, kUnsetBetween};
};

// Describes the columns of a table, or of lines with tabs.
struct TpdRecord {
  static constexpr size_t kMostColumns = 24;

  bool IsPermanent() const { return id >= 1; }

  TpdRecord* next = nullptr;  // this and the next: of permanent ones
  TpdRecord* previous = nullptr;
  FuzzyAverage* line_spacing = nullptr;
  EngineVector<TpdColumn> columns;  // left to right
  int32_t id = 0;
  int32_t usage_count = 0;  // blocks described: at least its holders
  int32_t font = kDocUnset;
  int32_t spacing_below = kDocUnset;
  FormatMarks marks = {};
};

// A column of a LineBlock.
struct BlockColumn {
  int32_t Across() const { return right - left; }

  int32_t left = 0;
  int32_t right = 0;
  int32_t alignment_x = 0;  // the decimal point, or the centre
  uint16_t tab_flags = 0;   // TabFlag
  uint8_t leader = 0;
  uint8_t second_leader = 0;
  TabKind kind = TabKind::kLeft;
  int32_t misfit = 0;  // 0 to 100; 101: the kind cannot be
};

// Consecutive lines with common columns.
struct LineBlock {
  int32_t Across() const { return right - left; }

  DocLine* first_line = nullptr;
  DocLine* last_line = nullptr;
  int32_t left = 0;
  int32_t right = 0;
  TpdRecord* description = nullptr;
  EngineVector<BlockColumn> columns;  // at most 25
  bool is_exempt = false;             // from rejection, and from being split again
};

struct LineBlockList;

// Tables that share one layout of columns, within a zone or across pages.
struct RelationRecord {
  static constexpr size_t kMostTables = 400;
  static constexpr size_t kMostBlocks = 500;
  static constexpr size_t kMostColumns = 400;

  RelationRecord* next = nullptr;
  RelationRecord* previous = nullptr;
  LineBlockList* list = nullptr;  // that it was built from
  EngineVector<TpdRecord*> tables;
  EngineVector<LineBlock*> blocks;  // none in a permanent relation
  EngineVector<DocSpan> columns;    // by their left edge
  bool is_matched = false;          // goes into a permanent relation at the end of the zone
};

struct LineBlockList {
  static constexpr size_t kMaxBlocks = 60;

  EngineVector<LineBlock*> blocks;  // by the number of their first line
  DocList<RelationRecord> relations;
};

// One reading of how far the paragraph reaches that starts with its group.
struct LineGroupMember {
  LineGroupMember* next = nullptr;
  LineGroup* group = nullptr;
  DocLine* line = nullptr;  // the last one
  PpdRecord* paragraph = nullptr;
  bool is_done = false;
  bool runs_on = false;
  int32_t flush_vote = kDocUnset;  // this and the next: a LineVote, or a score
  int32_t ragged_vote = kDocUnset;
};

// A line at which a paragraph starts.
struct LineGroup {
  LineGroup* next = nullptr;
  DocLine* first_line = nullptr;
  LineGroupMember* members = nullptr;
};

// What the document has learnt of its format, page by page.
struct FormatLists {
  std::array<FuzzyAverage*, kFuzzyTypes> averages = {};  // first ones, by FuzzyListOf their type
  DocList<PpdRecord> paragraphs;
  DocList<TpdRecord> tables;
  DocList<RelationRecord> relations;
  int32_t last_id = 0;
};
FormatLists& LearntFormats();

RelationRecord* RelationNew();                // in no list
void RelationFree(RelationRecord* relation);  // taken out of its list before

// The relation that holds a table; null for none.
RelationRecord* RelationOfTpd(const DocList<RelationRecord>& relations, const TpdRecord& table);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_
