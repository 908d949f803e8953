// A rule of a table, on paper that may be grey.
#ifndef DORVANE_PAGESCAN_GREY_RULE_H_
#define DORVANE_PAGESCAN_GREY_RULE_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "pagescan/rule_course.h"
#include "pagescan/ways.h"

namespace dorvane {

// Where a rule runs, in pixels.
struct RuleSpan {
  float WayAt(float at) const {
    return first_way + (at - first) / (last - first) * (last_way - first_way);
  }

  float first, last;  // along it
  float first_way, last_way;
};

// A rule is the same all along; what differs is touched by letters.
class GreyRule {
 public:
  GreyRule(const Ways& ways, Course course);

  enum class Kind { kNone, kBlack, kLine };
  Kind KindOfLine() const;

  // Tables that stand below one another have sides in one line, and letters beyond its end may do
  // so, too. These are the stretches of so many dips without paper between them.
  std::vector<Course> Stretches(size_t fewest) const;

  // Black ones stay whole in black and white, where they tell frames and columns.
  bool IsPale() const { return depth_ <= 0.45f * course_.front().ground; }
  bool IsBlack() const { return depth_ > 0.95f * course_.front().ground; }

  // The strokes of tall letters are as long as a short rule, but thicker.
  bool IsOfLetter() const;

  // The blanks of a form begin behind a word, at its foot, and the last rule of a table at an
  // upright.
  bool IsBehindWord() const;

  // A box as low as a line of text, like those around the links of a document, stays whole: its
  // uprights would look like letters. From one end of its rules an upright goes one way only,
  // unlike from those within a grid, and no farther than a line is high.
  bool IsSideOfLowBox() const;

  bool EndsLike(const GreyRule& other) const;

  // On the other side of a column.
  bool IsOpposite(const GreyRule& other) const;

  RuleSpan Middle() const;

  void Remove();

  // Takes away the sides of cells, which may be as short as letters, but go from one of these rows
  // to the next.
  void RemoveBetween(const std::vector<RuleSpan>& rows);

 private:
  static constexpr float kPrint = 0.15f;     // for one of the ground's grey
  static constexpr int32_t kParts = 4;       // of a pixel
  static constexpr int32_t kLongestGap = 6;  // pixels of a solid rule
  void Remove(const std::vector<float>& profile, int32_t first, int32_t end);
  int32_t EndOfCover(int32_t at, int32_t end, int32_t middle, int32_t reach) const;

  // How far an upright goes from an end of the rule.
  struct Turn {
    int32_t up, down;
  };
  Turn TurnAt(int32_t at, int32_t step) const;
  void GoOnBetweenLetters();

  int32_t FirstPixel() const { return course_.front().strip * kStrip; }
  int32_t EndPixel() const { return (course_.back().strip + 1) * kStrip; }
  int32_t Reach() const;

  // What a pixel along it shows; at the last, letters touch it.
  enum class RuleMark : uint8_t { kInk, kGap, kLetter };
  template <typename GoOn>
  void VisitMarks(int32_t first, int32_t end, GoOn go_on) const;
  std::vector<RuleMark> Marks(int32_t first, int32_t end) const;
  bool IsSolid() const;

  // How many pixels darker than `grey` there are `beside` it, from one place along it to another.
  static constexpr float kPrintedGrey = 0.65f;  // for one of the ground
  int32_t Print(int32_t from, int32_t to, int32_t beside, float grey = kPrintedGrey) const;

  struct Place {
    float way, ground;
  };
  Place PlaceFrom(size_t& next, int32_t at) const;
  float GroundBeside(const Dip& dip) const;
  std::vector<float> Profile() const;
  static float DarknessAt(const std::vector<float>& profile, float off);

  const Ways& ways_;
  Course course_;
  float depth_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_PAGESCAN_GREY_RULE_H_
