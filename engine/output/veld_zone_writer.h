// The body of a zone in tagged page text: its paragraphs and blocks of columns, in the order of
// their lines.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_ZONE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_VELD_ZONE_WRITER_H_

#include "engine/output/veld_line_writer.h"

namespace dorvane {

class VeldZoneWriter {
 public:
  VeldZoneWriter(PageDocument& document, const VeldOptions& options);

  void VeldZoneBody(DocZone& zone, int32_t order);

  // A list that is still open ends with the page.
  void CloseList();

 private:
  void VeldZoneBoxRecord(int32_t order) const;

  // Both return the last line that they have written.
  const DocLine& VeldLineGroupRecords(const LineGroup& group);
  const DocLine& VeldLineBlockRecords(const LineBlock& block);
  bool IsDue(DocLine& line) const;  // and marks it as written
  void VeldLineEnd(const DocLine& line, bool is_last, bool ends_hard, int32_t line_feeds);

  void StartMarkedText();
  void VeldParagraphRecord(const LineGroup& group);
  void OpenList(const PpdRecord& paragraph);
  bool ListGoesOn(const LineGroup& group) const;
  void VeldLineSpacingCheck(const DocLine& first_line);
  void EndParagraph(const DocLine& last_line, const FuzzyAverage* line_spacing);

  PageDocument& document_;
  const VeldOptions& options_;
  VeldLineWriter lines_;

  DocZone* zone_ = nullptr;
  bool is_in_marked_text_ = false;
  int32_t last_baseline_ = kDocUnset;       // of the paragraph before
  int32_t last_line_spacing_ = kDocUnset;   // in it
  int32_t written_half_lines_ = kDocUnset;  // between paragraphs
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_ZONE_WRITER_H_
