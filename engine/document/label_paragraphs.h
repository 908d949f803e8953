// Paragraphs that begin with a label: a bullet, a number or a word, and then a gap behind which the
// text starts. That gap is the line's label white.
#ifndef DORVANE_ENGINE_DOCUMENT_LABEL_PARAGRAPHS_H_
#define DORVANE_ENGINE_DOCUMENT_LABEL_PARAGRAPHS_H_

#include "engine/document/format_records.h"

namespace dorvane {

// The white run that ends the label of a paragraph's first line; null for none.
WhiteMarkup* LabelWhiteFind(const DocLine& line, const LineGroupMember& member);

// Finds the labels of a zone's paragraphs, and where the text behind them starts. `previous` as for
// ZoneFormatAnalysis.
void PpdLabelTabs(DocZone& zone, const DocZone* previous);

// Turns a block of labels and text into paragraphs, when the document has such paragraphs already.
// Its lines are active then, and the block has to go.
bool BlockAsLabelledParagraphs(LineBlock& block);

// The paragraph turns out to begin with a label like those of others in the zone, and takes their
// description.
bool LabelParagraphJoin(LineGroup& group, const DocZone& zone);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LABEL_PARAGRAPHS_H_
