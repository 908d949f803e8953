// FuzzyAverage: where lines start and end, how far apart they are, as format analysis remembers it.
//
// A value fits an average when the range, widened to include it, stays within the tolerance of the
// average's type. Averages are compared in quarters of their font's character width or line height.
#ifndef DORVANE_ENGINE_DOCUMENT_FUZZY_AVERAGE_H_
#define DORVANE_ENGINE_DOCUMENT_FUZZY_AVERAGE_H_

#include <cstdint>

#include "engine/document/format_records.h"

namespace dorvane {

int32_t FuzzyAverageMean(const FuzzyAverage& average);  // kDocUnset without samples
int32_t FuzzyAverageQuarterMean(const FuzzyAverage& average);

void FuzzyAverageSample(int32_t value, FuzzyAverage& average);

// --- Tests ---

bool FaValueAccepts(int32_t value, const FuzzyAverage& average);

// The span lies within 4 characters of where lines end, or would have ended (kRightFit).
bool FaRangeClose(int32_t x, int32_t y, const FuzzyAverage& average);
DocSpan RightFitRange(const FuzzyAverage& average);

// A missing average suits all, and so do kFlushRight and kRightFit.
bool FaCompatible(const FuzzyAverage* a, const FuzzyAverage* b);

// Tabs and left edges count as equal from farther apart until the restoring call.
void FaTolerancesWiden();
void FaTolerancesRestore();

// --- Owners ---

// An empty one that nobody refers to, in no list.
FuzzyAverage* FuzzyAverageNew(FuzzyType type, int32_t font);
void FuzzyAverageDelete(FuzzyAverage* average);

// A slot of a record, permanent or not, takes a reference or gives up its own: the last one frees
// the average.
void FuzzyAverageHold(FuzzyAverage*& slot, FuzzyAverage* average, bool is_permanent);
void FuzzyAverageRelease(FuzzyAverage*& slot, bool is_permanent);

// One of the document's own values names a permanent average, and keeps it. Others it doesn't take.
void FuzzyValueSet(FuzzyAverage*& value, FuzzyAverage* average);

// Adds a value to the average in a record's slot. One that it doesn't fit starts a new average.
void FuzzySlotAdd(int32_t value, FuzzyAverage*& slot, FuzzyType type, int32_t font,
                  bool is_permanent);

// The slot of a local record becomes that of a permanent one: its average is listed from then on,
// or has become part of a listed one.
void FuzzySlotMakePermanent(FuzzyAverage*& slot);

// What the source's slot knows goes to the permanent target's; the source's is empty afterwards.
void FuzzySlotMerge(FuzzyAverage*& source, bool source_is_permanent, FuzzyAverage*& target);

// --- Permanent averages ---

int FuzzyListOf(FuzzyType type);  // index into FormatLists::averages

// Adds a sample to the document's permanent average that it fits, and answers that one.
FuzzyAverage* PermFuzzyAverageAdd(int32_t value, FuzzyType type, int32_t font);
FuzzyAverage* PermFuzzyFind(int32_t value, FuzzyType type, int32_t font);
FuzzyAverage* PermFuzzyFindCompatible(const FuzzyAverage& average);
void PermFuzzyListsFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FUZZY_AVERAGE_H_
