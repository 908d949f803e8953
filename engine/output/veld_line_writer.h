// The lines of a zone in tagged page text: where a line begins, its gaps and words, and for each
// character what is known of it.
//
// Underlining is told by marks that toggle it. The writer remembers what the reader believes, so
// that the marks always balance: underscores and opening punctuation stand outside of them, and a
// mark that is open is closed around a gap and at the end of a paragraph.
#ifndef DORVANE_ENGINE_OUTPUT_VELD_LINE_WRITER_H_
#define DORVANE_ENGINE_OUTPUT_VELD_LINE_WRITER_H_

#include "engine/document/page_document.h"
#include "engine/output/page_text_request.h"
#include "engine/output/veld_records.h"

namespace dorvane {

// What the host wants to know.
struct VeldOptions {
  explicit VeldOptions(OutputFormat format);

  bool in_reading_order;  // OutputFormat::kVeldLayout: text for readers, without coordinates
  bool is_for_loading;    // OutputFormat::kVeldColumns: the document as it stands
  bool word_confidences;
  bool word_boxes;
  bool character_confidences;
  bool character_boxes;
  int32_t lowest_confidence;
  int32_t highest_confidence;
};

enum class VeldLineKind : char { kParagraph = 'p', kCentred = 'c', kTable = 't' };

class VeldLineWriter {
 public:
  VeldLineWriter(PageDocument& document, const VeldOptions& options)
      : document_(document), options_(options) {}

  void StartZone(const DocZone& zone);

  // All but the line's end. `block` is the one that the line lies in, null for none.
  void VeldLineRecords(const DocLine& line, const LineBlock* block, int32_t indent,
                       VeldLineKind kind);

  // The same for OutputFormat::kVeldColumns.
  void VeldLineToLoad(const DocLine& line);

  // An underline that goes on in the next paragraph is closed here and opened there.
  void CloseUnderline() { SetUnderlineMark(false); }
  void CarryUnderline();

 private:
  void VeldLineStart(int32_t indent);
  void VeldWordRecords();
  void VeldCharRecords(int32_t first, int32_t last, const WhiteMarkup* before,
                       const WhiteMarkup* after);
  void VeldWordStart(int32_t first, const DocWord& word);
  void VeldLineRest();

  void VeldGap(const WhiteMarkup& gap);
  void VeldGapToLoad(const WhiteMarkup& gap);
  void VeldColumnGap(const WhiteMarkup& gap, int column);
  void VeldTabRecord(const WhiteMarkup& gap);
  void VeldGapRecord(const WhiteMarkup& gap, int32_t characters, int32_t columns);
  void VeldGapText(const WhiteMarkup& gap);
  void VeldColumnText(const WhiteMarkup& gap, int column);

  void VeldInitialRecord();
  void VeldFirstFont();
  void VeldFontRecord(int32_t font);
  void ApplyEvents(int32_t position);
  void SetUnderlineMark(bool is_open);
  bool TakeUnderlineEvents(const DocLine& line, int32_t position);
  bool IsTaken(const DocLine& line, const LineAttrEvent& event) const;

  PageDocument& document_;
  const VeldOptions& options_;

  // The zone.
  const DocZone* zone_ = nullptr;
  const FontChange* font_change_ = nullptr;  // the next one
  bool font_is_due_ = false;

  // The line.
  const DocLine* line_ = nullptr;
  const LineBlock* block_ = nullptr;
  VeldLineKind kind_ = VeldLineKind::kParagraph;
  const LineAttrEvent* event_ = nullptr;  // the next one
  int column_ = 0;                        // of the block
  bool has_initial_ = false;              // whose end is still to be told
  bool joins_initial_ = false;            // no gap between it and its word

  // Underlining.
  bool is_underlined_ = false;
  bool mark_is_open_ = false;
  bool is_carried_ = false;
  // Events that have been looked at before their turn.
  const DocLine* taken_line_ = nullptr;
  int32_t taken_position_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_VELD_LINE_WRITER_H_
