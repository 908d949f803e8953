// Puts new zones of a page together from words of those that it has:
//
//   output.AddLine(source, 7, first_word, last_word);
//   ...
//   output.Commit(page);
//
// The sources keep their text. Lines must still stand in page coordinates.
#ifndef DORVANE_ENGINE_DOCUMENT_TEXT_OUTPUT_H_
#define DORVANE_ENGINE_DOCUMENT_TEXT_OUTPUT_H_

#include <cstdint>

#include "engine/document/zone_text_builder.h"

namespace dorvane {

class TextOutput {
 public:
  TextOutput() = default;
  TextOutput(const TextOutput&) = delete;
  TextOutput& operator=(const TextOutput&) = delete;
  ~TextOutput() { Reset(); }

  void Reset();  // forgets what was not committed

  // Copies words of one line, by their sequence numbers, to a new line of the zone with that id.
  // Words that don't follow on the line of the first one are left out. False when the source has no
  // such word, or the id is none.
  bool AddLine(const DocZone& source, int32_t id, int32_t first_word, int32_t last_word);

  // The new zones become the last ones of the page.
  void Commit(DocPage& page);

 private:
  struct NewZone {
    DocZone* zone;
    ZoneTextBuilder text;
  };

  EngineVector<NewZone> zones_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_TEXT_OUTPUT_H_
