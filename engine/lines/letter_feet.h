// Where the letters of a line end. An underline may cover the feet of the letters above it; those
// beside it show how far the others went.
#ifndef DORVANE_ENGINE_LINES_LETTER_FEET_H_
#define DORVANE_ENGINE_LINES_LETTER_FEET_H_

#include <cstdint>
#include <optional>

#include "engine/fragments/fragment_containers.h"
#include "engine/lines/level_shift.h"
#include "engine/lines/line_builder.h"

namespace dorvane {

class LetterFeet {
 public:
  // Nobody knows of any letters.
  LetterFeet() = default;

  LetterFeet(const LineBuilder& builder, const FragmentContainer auto& fragments)
      : course_(builder.course),
        reach_(builder.params.x_resolution),
        least_height_(builder.params.min_text_height) {
    for (const SmartFragmentPointer& fragment : fragments) Add(fragment->box);
  }

  // The row on which the letters beside a bar stand, if their line ran level. None where too few of
  // them end near the bar.
  std::optional<int32_t> LevelRowBeside(const FragmentBox& bar) const;

  int32_t RowAt(int32_t level_row, int32_t column) const { return level_row - course_.At(column); }

 private:
  void Add(const FragmentBox& box);
  int32_t LevelBottom(const FragmentBox& box) const {
    return box.bottom + course_.At(box.MiddleX());
  }

  EngineVector<FragmentBox> letters_;
  LevelShift course_;
  int32_t reach_ = 0;
  int32_t least_height_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LETTER_FEET_H_
