// How the lines of flowing text stand in HTML. Those of prose end where the window of a browser
// does. Others end on purpose, as verses, addresses and listings do, and there the white before
// them counts as well.
#ifndef DORVANE_ENGINE_OUTPUT_HTML_LINES_H_
#define DORVANE_ENGINE_OUTPUT_HTML_LINES_H_

#include <cstdint>
#include <map>
#include <optional>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/document/typed_page.h"

namespace dorvane {

class HtmlLines {
 public:
  explicit HtmlLines(const DocPage& page);

  // Though its paragraph goes on.
  bool EndsOnPurpose(const DocLine& line) const {
    return KeepsLines(line) && (line.flags & kParagraphEnds) == 0 && DocLineNext(line) != nullptr;
  }

  // All of its paragraph.
  bool KeepsLines(const DocLine& line) const { return Of(line).keeps_lines; }

  // A typed line that is written blank for blank.
  bool IsListed(const DocLine& line) const { return typed_.Of(line).is_listed; }

  int BlanksBefore(const DocLine& line) const { return Of(line).blanks; }
  int BlanksAt(const WhiteMarkup& white) const;  // within a line

  // Unset where the height of the type tells.
  std::optional<int32_t> EmptyLinesBelow(const DocLine& line) const;

  // Whose columns the line has, or null.
  const LineBlock* BlockOf(const DocLine& line) const { return Of(line).block; }

 private:
  struct Form {
    bool keeps_lines = false;
    bool goes_on = false;  // in the next line, which is as far away as others of the paragraph
    int blanks = 0;        // before it
    const LineBlock* block = nullptr;
  };

  void AddParagraph(const DocLine& first, const DocLine& last, int32_t left, int32_t right);
  void AddBlock(const LineBlock& block);
  int TypedBlanks(const WhiteMarkup& white) const;
  bool HasTypedCells(const DocLine& line) const;
  const Form& Of(const DocLine& line) const;

  const DocPage& page_;
  const TypedPage typed_;
  std::map<const DocLine*, Form> forms_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_HTML_LINES_H_
