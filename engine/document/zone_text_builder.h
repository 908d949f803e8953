// New text for a zone, put together from lines of this zone or others. Lines bring their
// characters, and all that names a place among them moves along.
#ifndef DORVANE_ENGINE_DOCUMENT_ZONE_TEXT_BUILDER_H_
#define DORVANE_ENGINE_DOCUMENT_ZONE_TEXT_BUILDER_H_

#include <cstddef>
#include <cstdint>

#include "engine/document/document_records.h"

namespace dorvane {

class ZoneTextBuilder {
 public:
  // The font that the text begins with.
  ZoneTextBuilder(int32_t font, size_t capacity) : font_(font) { characters_.reserve(capacity); }

  // Takes a line out of its zone and its characters to the end of this text. `font` is the one at
  // its start: fonts go on from line to line, so it must be known before any line moves.
  void Move(DocLine& line, int32_t font, DocZone& from);

  void AddLine(DocLine& line);  // that has moved

  // The zone gets this text. Lines that haven't moved are freed, with their fonts.
  void Install(DocZone& zone);

 private:
  void AddFontChange(DocLine& line, FontChange* change);

  int32_t font_;  // at the end
  EngineVector<DocChar> characters_;
  DocList<DocLine> lines_;
  DocList<FontChange> font_changes_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_ZONE_TEXT_BUILDER_H_
