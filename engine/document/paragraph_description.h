// PpdRecord: how a paragraph looks, compared with others and learnt for the pages to come.
#ifndef DORVANE_ENGINE_DOCUMENT_PARAGRAPH_DESCRIPTION_H_
#define DORVANE_ENGINE_DOCUMENT_PARAGRAPH_DESCRIPTION_H_

#include <cstdint>
#include <span>

#include "engine/document/fuzzy_average.h"

namespace dorvane {

// --- Local ones ---

PpdRecord* PpdInitPage(ParagraphKind kind);  // an empty one
PpdRecord* PpdCreateForLine(const DocLine& line, ParagraphKind kind);
PpdRecord* PpdCopy(const PpdRecord& paragraph);
void PpdDelete(PpdRecord* paragraph);  // also takes a permanent one out of its list

// A holder gives the record up. Local ones go with it, permanent ones with their last use.
void PpdDrop(PpdRecord* paragraph);

void PpdSetJustify(PpdRecord& paragraph, Justification justification);
void PpdFuzzyAdd(int32_t value, PpdRecord& paragraph, FuzzyType slot);
void RightFitAdd(int32_t value, int32_t fit, PpdRecord& paragraph);
void PpdReleaseFuzzy(PpdRecord& paragraph, FuzzyType slot);

// --- Comparing ---

bool PpdCompatible(const PpdRecord& a, const PpdRecord& b);
bool PpdEqual(const PpdRecord& a, const PpdRecord& b);  // and of the same font
PpdRecord* PpdFindPermanent(const PpdRecord& paragraph);

// An equal one of an earlier member of the path.
PpdRecord* PpdFindInPath(const LineGroupMember& member, std::span<LineGroupMember* const> path);

// A permanent record that stands for this one in an export; null for none.
const PpdRecord* PpdFindAlias(const PpdRecord& paragraph);

// --- Learning ---

// An empty one at the end of the document's list. The caller gives it an id.
PpdRecord* PpdInitPermanent();
void PpdMakePermanent(PpdRecord& paragraph);
void PpdFillUnset(PpdRecord& a, PpdRecord& b);  // each takes from the other what it doesn't know
void PpdMergeDelete(PpdRecord* source, PpdRecord& target);  // into a permanent one

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_PARAGRAPH_DESCRIPTION_H_
