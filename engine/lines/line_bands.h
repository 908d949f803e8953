// A band is a stretch of rows where much of a zone's text stands. Each one becomes a line.
//
//   BandSearch search(builder, builder.working, builder.lines);
//   if (search.FindLines()) search.AssignFragments();
//
// All rows are deskewed rows.
#ifndef DORVANE_ENGINE_LINES_LINE_BANDS_H_
#define DORVANE_ENGINE_LINES_LINE_BANDS_H_

#include <cstdint>
#include <span>

#include "engine/lines/line_builder.h"

namespace dorvane {

class BandSearch {
 public:
  // Makes lines of `source`, whose fragments lie in the rows, and adds them to `lines`. Uses the
  // builder's profile, which must reach over the rows.
  BandSearch(LineBuilder& builder, FragmentList& source, RowRange rows, ZoneLineList& lines);

  // False when the fragments don't make any line.
  bool FindLines();

  // Gives the lines their claims, and the fragments of text height to the lines that claim them.
  // Others stay in the source.
  void AssignFragments();

 private:
  enum class Order { kAppend, kByTop };

  int32_t& At(int32_t row) { return profile_[static_cast<size_t>(row)]; }
  template <typename Filter>
  bool BuildProfile(Filter belongs);
  bool KeepLoneLetters();
  void FindBands(int32_t threshold, Order order);
  int32_t FindTop(int32_t start, int32_t first, int32_t threshold);
  int32_t FindBottom(int32_t start, int32_t threshold);
  void AddLine(RowRange band, Order order);
  void DropDuplicates();
  void JoinCutLines();
  void ClearBands();
  int32_t HighestBand() const;
  void ClaimLettersBesideStars();

  const LineBuildParams& params_;
  FragmentList& source_;
  ZoneLineList& lines_;
  std::span<int32_t> profile_;
  const int32_t first_;
  const int32_t end_;
  int32_t mean_ = 0;
};

// Moves each fragment of at least that height into the first line that claims it.
void AssignToLines(FragmentList& fragments, int32_t least_height, ZoneLineList& lines);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_BANDS_H_
