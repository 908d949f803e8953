// What stands on a page beside its text: logos, signatures, drawings. Recognition leaves them out,
// or takes them for a letter or two. Whoever makes a document of the page misses them.
#ifndef DORVANE_HOST_UNREAD_INK_H_
#define DORVANE_HOST_UNREAD_INK_H_

#include <vector>

#include "engine/document/document_records.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Around its letters on the page's image; empty without any.
Rect LineBox(const DocLine& line);

// A letter or two, far larger than the page's others or in doubt.
class StrayLetters {
 public:
  explicit StrayLetters(const DocPage& page);
  bool Are(const DocLine& line) const;
  int32_t usual_height() const { return usual_height_; }  // of a line, in pixels

 private:
  int32_t usual_height_ = 0;
};

// The boxes of larger shapes on the page's image that are no text, no rules, and not in `pictures`.
// Frames around text are left out.
std::vector<Rect> FindUnreadInk(const DocPage& page, const std::vector<Rect>& pictures);

}  // namespace dorvane

#endif  // DORVANE_HOST_UNREAD_INK_H_
