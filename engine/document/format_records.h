// The records of format analysis: running averages, descriptions of paragraphs and tables, and the
// groups and blocks of lines that carry them. The page writers read them, too.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_

#include <array>
#include <cstdint>

#include "engine/document/document_records.h"

namespace dorvane {

// What an average measures. A paragraph description has one slot for each of the first six.
enum class FuzzyType : int32_t {
  kLineSpacing = 0,  // in quarter line heights, as kParagraphDistance; the others in characters
  kFirstLineLeft = 1,
  kOtherLinesLeft = 2,
  kFirstTab = 3,
  kFlushRight = 4,
  kRightFit = 5,
  kParagraphDistance = 6,
  kTabPosition = 7,
};
inline constexpr int kParagraphSlots = 6;

// A running range and mean of one kind of measure, in tenths of a millimetre.
struct FuzzyAverage {
  FuzzyAverage* next = nullptr;
  int32_t permanent_references = -1;  // -1: not in a permanent list
  int32_t page_references = 0;
  FuzzyType type = FuzzyType::kLineSpacing;
  int32_t font = kDocUnset;
  int32_t min = kDocUnset;
  int32_t max = kDocUnset;
  int32_t extra = kDocUnset;  // kRightFit: the smallest second value; kTabPosition: the tab's kind
  int32_t count = 0;
  int32_t sum = 0;
};

int32_t FuzzyAverageMean(const FuzzyAverage& average);  // kDocUnset without samples

// Adds a sample to the document's permanent average that it fits, and answers that one. Null until
// there are any.
FuzzyAverage* PermFuzzyAverageAdd(int32_t value, FuzzyType type, int32_t font);

enum class ParagraphKind : int32_t { kNormal = 1, kCentred = 2 };
enum class Justification : int32_t { kUndecided = kDocUnset, kFlush = 1, kRagged = 2 };

// Describes a paragraph. Ids from 1 up belong to the document, others to one zone's analysis.
struct PpdRecord {
  FuzzyAverage* Average(FuzzyType type) const { return averages[static_cast<int>(type)]; }

  PpdRecord* next = nullptr;
  PpdRecord* previous = nullptr;
  std::array<FuzzyAverage*, kParagraphSlots> averages = {};
  int32_t id = 0;
  int32_t usage_count = 0;
  int32_t font = kDocUnset;
  int32_t spacing_below = kDocUnset;
  ParagraphKind kind = ParagraphKind::kNormal;
  Justification justification = Justification::kUndecided;
};

enum class TabKind : int32_t {
  kUnset = kDocUnset,
  kLeft = 1,
  kRight = 2,
  kDecimal = 3,
  kCentre = 4
};

// A column of a LineBlock.
struct BlockColumn {
  int32_t left = 0;
  int32_t right = 0;
  int32_t alignment_x = 0;  // the decimal point, or the centre
  uint16_t tab_flags = 0;   // TabFlag
  uint8_t leader = 0;
  uint8_t second_leader = 0;
  TabKind kind = TabKind::kLeft;
  int32_t misfit = 0;
};

struct TpdRecord;  // describes a table's columns

// Consecutive lines with common columns.
struct LineBlock {
  DocLine* first_line = nullptr;
  DocLine* last_line = nullptr;
  int32_t left = 0;
  int32_t right = 0;
  TpdRecord* description = nullptr;
  FuzzyAverage* line_spacing = nullptr;  // the description's
  int32_t table_number = 0;              // its id
  EngineVector<BlockColumn> columns;     // at most 25
  uint32_t flags = 0;
};

struct LineBlockList {
  static constexpr size_t kMaxBlocks = 60;

  EngineVector<LineBlock*> blocks;  // by the number of their first line
};

// One reading of how far the paragraph reaches that starts with its group.
struct LineGroupMember {
  LineGroupMember* next = nullptr;
  LineGroup* group = nullptr;
  DocLine* line = nullptr;  // the last one
  PpdRecord* paragraph = nullptr;
  bool is_done = false;
  bool runs_on = false;
  int32_t flush_vote = kDocUnset;
  int32_t ragged_vote = kDocUnset;
};

// A line at which a paragraph starts.
struct LineGroup {
  LineGroup* next = nullptr;
  DocLine* first_line = nullptr;
  LineGroupMember* members = nullptr;
};

// The group that starts at a line. There is one from then on.
LineGroup* LineGroupAtLine(DocLine& line, ParagraphKind kind);

// Frees the groups of a zone with their members, and the descriptions that are nobody else's.
void LineGroupsFree(DocZone& zone);
void LineBlocksFree(DocZone& zone);

PpdRecord* PpdCreateForLine(const DocLine& line, ParagraphKind kind);
void PpdDelete(PpdRecord* paragraph);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_RECORDS_H_
