#include "engine/document/format_analysis.h"
#include "engine/document/format_records.h"
#include "engine/document/page_document.h"
#include "engine/document/word_patterns.h"
#include "engine/runtime/pool.h"

namespace dorvane {

// Each line is a paragraph by itself, of which nothing has been measured.
PpdRecord* PpdCreateForLine(const DocLine& line, ParagraphKind kind) {
  static constinit Pool<PpdRecord> paragraphs{"paragraph", kFormatAnalysisLifetime, 60};
  return paragraphs.New(PpdRecord{.font = line.main_font, .kind = kind});
}
void PpdDelete(PpdRecord* paragraph) {
  PoolFree(paragraph);
}

// The document learns no distances.
FuzzyAverage* PermFuzzyAverageAdd(int32_t, FuzzyType, int32_t) {
  return nullptr;
}

// Words are nothing but words.
WordPattern ClassifyWordPattern(std::span<const DocChar>) {
  return WordPattern::kNone;
}

// A zone has neither paragraphs nor columns.
void LineBlocksFree(DocZone&) {}
void ZoneFormatAnalysis(DocZone&, const DocZone*) {}
void ZoneBlockAnalysis(DocZone&) {}
void RelationsCommit(DocZone&) {}

// Page text that is loaded goes nowhere.
void VeldTextReaderReset() {}
bool VeldTextRead(uint8_t) {
  return false;
}
void VeldTextReaderFree() {}

}  // namespace dorvane
