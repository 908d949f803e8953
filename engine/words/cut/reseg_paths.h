// Paths from the top of a word's image to its bottom, one column for each row, that cross as little
// ink as they can: cuts between letters that touch.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_PATHS_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_PATHS_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// The columns in which paths may run, and the rows from the top that they cross.
struct CutBand {
  int Width() const { return last_x - first_x + 1; }

  const ByteMap* image = nullptr;
  bool leans = false;  // the print in it does
  int first_x = 0;
  int last_x = 0;
  int rows = 0;
};

// The band's rows down to its lowest ink.
CutBand MakeCutBand(const ByteMap& image, bool leans, int first_x, int last_x);
inline CutBand MakeCutBand(const ResegContext& context, int first_x, int last_x) {
  return MakeCutBand(context.image, context.is_italic, first_x, last_x);
}

// What a path may cost; `factor` is the share of ink that it may cross.
int CutCostLimit(const ResegContext& context, int rows, double factor);

class CutPaths {
 public:
  // Column scores draw paths to the notches between letters.
  enum class Scores { kHeeded, kIgnored };

  // Paths keep out of the border columns on both sides and drift sideways by less than `window`.
  CutPaths(const ResegContext& context, const CutBand& band, int border, int window, Scores scores);

  // The cheapest path that ends and starts away from those picked before. False when there is none,
  // or none within the limit.
  bool Pick(int spacing, int limit);

  int cost() const { return cost_; }
  const EngineVector<uint16_t>& path() const { return path_; }  // columns of the image

 private:
  struct State {
    int32_t cost = 0;
    int32_t drift = 0;  // from the column where the path started, to the left
  };
  enum Mark : uint8_t { kNearEnd = 1, kNearStart = 2 };

  void Solve(int border, int window);
  void SolveRow(int row, int border, int left_limit, int right_limit, bool rewards_gaps);
  int GapReward(const uint8_t* ink, int column) const;
  void MarkUsed(int end, int start, int spacing);

  const ResegContext& context_;
  const Scores scores_;
  CutBand band_;
  EngineVector<State> states_, next_states_;  // one for each column of the band
  EngineVector<int8_t> directions_;           // where each step came from
  EngineVector<uint8_t> marks_;
  EngineVector<uint16_t> path_;
  int cost_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_PATHS_H_
