// TpdRecord: the columns of a table, compared with others and learnt for the pages to come.
#ifndef DORVANE_ENGINE_DOCUMENT_TABLE_DESCRIPTION_H_
#define DORVANE_ENGINE_DOCUMENT_TABLE_DESCRIPTION_H_

#include <cstdint>

#include "engine/document/fuzzy_average.h"

namespace dorvane {

TpdRecord* TpdInitPage();          // an empty local one
void TpdDelete(TpdRecord* table);  // also takes a permanent one out of its list

// A holder gives the record up. Local ones go with it, permanent ones with their last use.
void TpdDrop(TpdRecord* table);

void TpdSpacingAdd(int32_t value, TpdRecord& table);

// The column must be there. Its position starts afresh with the value.
void TpdColumnFuzzyCreate(int32_t value, TpdRecord& table, size_t column, TabKind kind);
void TpdColumnReleaseFuzzy(TpdRecord& table, size_t column);
void TpdReleaseAll(TpdRecord& table);  // its spacing and all columns

bool TpdCompatible(const TpdRecord& a, const TpdRecord& b);
bool TpdEqual(const TpdRecord& a, const TpdRecord& b);  // and of the same font
TpdRecord* TpdFindPermanent(const TpdRecord& table);

// An empty one at the end of the document's list. The caller gives it an id.
TpdRecord* TpdInitPermanent();
void TpdMakePermanent(TpdRecord& table);
void TpdMergeDelete(TpdRecord* source, TpdRecord& target);  // into a permanent one

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TABLE_DESCRIPTION_H_
