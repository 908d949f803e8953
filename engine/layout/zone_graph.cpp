// Every zone is a node that knows its neighbours on each side. Two neighbours that belong together
// become one node, so that what is decided later sees them joined.
#include "engine/layout/zone_graph.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <optional>

#include "engine/layout/zone_shape_stats.h"

namespace dorvane {
namespace {

constexpr int32_t kNear = 20;  // boxes may overlap by less

// The values index `near`, the opposites and the gaps in LiesOn, so all of these must keep this
// order. It is also the order in which MergeWithNearest tries the sides.
enum Side { kLeft, kRight, kAbove, kBelow };
constexpr std::array kSides = {kLeft, kRight, kAbove, kBelow};
Side Opposite(Side side) {
  constexpr std::array kOpposite = {kRight, kLeft, kBelow, kAbove};
  return kOpposite[side];
}

struct Node {
  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* node) { PoolFree(node); }

  // Computed on first use and then kept, so the lines must not change afterwards. Join makes a new
  // node for this reason among others, and its stats start out empty.
  const ZoneAlignStats& Stats() {
    if (!stats) stats.emplace(lines, box.left, box.right);
    return *stats;
  }
  // A node with columns still carries lines, but they run across several pieces, so the tests for
  // prose and line height pass it by.
  bool HasLines() const { return !lines.empty() && columns.empty(); }
  // With `but` it tells what would be nearest if that node were gone.
  Node* Nearest(Side side, const Node* but = nullptr) const {
    for (Node* node : near[side]) {
      if (node != but) return node;
    }
    return nullptr;
  }
  bool HasNeighbourBeside() const { return !near[kLeft].empty() || !near[kRight].empty(); }

  DocZone* zone = nullptr;  // that has taken in the others
  Rect box;
  // A node that can't be merged stays in the graph as a neighbour, and so can still keep two
  // others apart.
  bool is_mergeable = true;
  bool is_visited = false;
  EngineVector<LineShape> lines;
  EngineVector<LaExtent> columns;           // of pieces that were joined side by side
  std::array<EngineVector<Node*>, 4> near;  // the nearest first
  std::optional<ZoneAlignStats> stats;
};

int32_t Height(const Node& node) {
  return node.box.Down();
}
int32_t Width(const Node& node) {
  return node.box.Across();
}
bool IsBeside(Side side) {
  return side == kLeft || side == kRight;
}

// Whether `other` lies on a side of `node`, wherever along it.
bool LiesOn(Side side, const Node& node, const Node& other) {
  const std::array gaps = {node.box.left - other.box.right, other.box.left - node.box.right,
                           node.box.top - other.box.bottom, other.box.top - node.box.bottom};
  const int32_t size =
      IsBeside(side) ? std::min(Width(node), Width(other)) : std::min(Height(node), Height(other));
  const int32_t gap = gaps[side];
  // A gap of any size will do, but an overlap must be below 20 and at most half of the smaller
  // one. An overlap of 15 passes with a size of 40, as 30 <= 40, and fails with a size of 28.
  return gap >= 0 || (-gap < kNear && -2 * gap <= size);
}

// The same, with more than a tenth of the smaller one beside the other.
bool IsNeighbour(Side side, const Node& node, const Node& other) {
  const Rect &a = node.box, &b = other.box;
  const bool beside = IsBeside(side);
  const int32_t shared = beside ? std::min(a.bottom, b.bottom) - std::max(a.top, b.top)
                                : std::min(a.right, b.right) - std::max(a.left, b.left);
  const int32_t size =
      beside ? std::min(Height(node), Height(other)) : std::min(Width(node), Width(other));
  // For heights of 100 and 300, a shared stretch of 11 is enough and 10 isn't. Boxes that don't
  // meet along the side have a negative stretch and fail.
  return shared * 10 > size && LiesOn(side, node, other);
}

// Compares the edges that face the node, which itself isn't needed for that. To the left and
// above, the larger edge is the nearer one, hence the minus. Ties go to the upper or the left one.
bool IsNearer(Side side, const Rect& a, const Rect& b) {
  switch (side) {
    case kLeft:
      return std::pair(-a.right, a.top) < std::pair(-b.right, b.top);
    case kRight:
      return std::pair(a.left, a.top) < std::pair(b.left, b.top);
    case kAbove:
      return std::pair(-a.bottom, a.left) < std::pair(-b.bottom, b.left);
    default:
      return std::pair(a.top, a.left) < std::pair(b.top, b.left);
  }
}

void AddNear(Node& node, Side side, Node& other) {
  EngineVector<Node*>& near = node.near[side];
  // A neighbour is listed once. It goes in front of the first one that is farther away, which
  // keeps the list sorted for Nearest.
  if (std::find(near.begin(), near.end(), &other) != near.end()) return;
  near.insert(std::find_if(near.begin(), near.end(),
                           [&](const Node* next) { return IsNearer(side, other.box, next->box); }),
              &other);
}

// Links are mutual, and Join depends on it: it finds all pointers to a node by going through that
// node's own neighbours.
void Link(Node& node, Side side, Node& other) {
  AddNear(node, side, other);
  AddNear(other, Opposite(side), node);
}

// Whether the nearest neighbours of both stay on their sides when the two become one. `toward` is
// the side of `a` on which `b` lies.
bool KeepsNeighbours(const Node& a, const Node& b, Side toward) {
  const auto stays = [](const Node& owner, const Node& other, Side side) {
    const Node* near = owner.Nearest(side, &other);
    return near == nullptr || LiesOn(side, other, *near);
  };
  for (const Side side : kSides) {
    // For a row these are the sides above and below: what is nearest above one piece must lie
    // above the other as well, or the joined box would run into it.
    if (IsBeside(side) != IsBeside(toward) && (!stays(a, b, side) || !stays(b, a, side))) {
      return false;
    }
  }
  // Along the direction of joining, the nearest other neighbour of `a` toward `b` must lie beyond
  // `b` too, and the other way round. So it can't stand between them.
  return stays(a, b, toward) && stays(b, a, Opposite(toward));
}

// Lines of both that stand on one baseline.
int32_t CountCommonBaselines(const Node& a, const Node& b) {
  int32_t count = 0;
  // Walks both lists at once and needs them sorted by baseline. With 100, 150, 200 against 110,
  // 205 it pairs 100 with 110, passes over 150 and pairs 200 with 205, which makes 2.
  for (size_t i = 0, j = 0; i < a.lines.size() && j < b.lines.size();) {
    const int32_t apart = a.lines[i].baseline - b.lines[j].baseline;
    const bool is_common = std::abs(apart) < kNear;
    if (is_common) ++count;
    if (is_common || apart < 0) ++i;
    if (is_common || apart > 0) ++j;
  }
  return count;
}

bool HaveCompatibleSizes(Node& a, Node& b) {
  const auto below = [](const Node& node) -> Node* {
    for (Node* near : node.near[kBelow]) {
      if (near->is_mergeable) return near;
    }
    return nullptr;
  };
  if (!a.HasLines() || !b.HasLines()) return true;
  Node *under_a = below(a), *under_b = below(b);
  // Different blocks underneath, one of them plain, suggest two columns rather than one row.
  if (under_a != nullptr && under_b != nullptr && under_a != under_b &&
      (under_a->Stats().IsPlainBlock() || under_b->Stats().IsPlainBlock())) {
    return false;
  }
  // Here `a` is the left piece. With 2 lines against 5 it is refused if it begins beneath the
  // first baseline of `b`.
  if (2 * a.lines.size() < b.lines.size() && a.box.top > b.lines.front().baseline) return false;
  return std::abs(a.Stats().line_height() - b.Stats().line_height()) <= kNear;
}

// Whether two pieces side by side are one row.
bool AreOneRow(Node& a, Node& b) {
  if ((a.HasLines() && a.Stats().IsProse()) || (b.HasLines() && b.Stats().IsProse())) return false;
  const int32_t common = CountCommonBaselines(a, b);
  // The half is rounded down, so 3 lines against 5 need one in common. For a single line it would
  // be 0, which is why zero is tested on its own.
  if (common == 0 || common < static_cast<int32_t>(std::min(a.lines.size(), b.lines.size()) / 2) ||
      !HaveCompatibleSizes(a, b)) {
    return false;
  }
  if (!a.HasLines() || !b.HasLines()) return true;
  const ZoneAlignStats &first = a.Stats(), &second = b.Stats();
  // Must come before the test for uneven pieces, which would otherwise turn down a gappy piece
  // next to a list.
  if ((first.IsGappy() && second.IsListLike()) || (second.IsGappy() && first.IsListLike())) {
    return true;
  }
  if (first.IsUneven() || second.IsUneven()) return false;
  if (first.IsGappy() || second.IsGappy() || first.IsListLike() || second.IsListLike()) return true;
  // Two ragged pieces stay apart, and so do two single lines that nothing above has joined.
  return !(first.IsRagged() && second.IsRagged()) && (a.lines.size() > 1 || b.lines.size() > 1);
}

bool HaveMatchingColumns(const Node& a, const Node& b) {
  size_t matches = 0;
  for (size_t i = 0, j = 0; i < a.columns.size() && j < b.columns.size();) {
    const LaExtent &first = a.columns[i], &second = b.columns[j];
    if (first.end > second.start && second.end > first.start) ++matches;
    // Moves on from the column that ends first, as the other may still overlap the next one. Both
    // lists must run from left to right.
    ++(first.end < second.end ? i : j);
  }
  return matches >= std::min(a.columns.size(), b.columns.size()) / 2;
}

// Whether two blocks of lines, one above the other, stand in the same column.
bool FitAsStack(const Node& a, const Node& b) {
  // `a` is the upper block. With nothing beside either, there is just the distance and the
  // alignment of both edges to go by.
  if (!a.HasNeighbourBeside() && !b.HasNeighbourBeside()) {
    return b.box.top - a.box.bottom <= 200 && std::abs(a.box.left - b.box.left) <= 40 &&
           std::abs(a.box.right - b.box.right) <= 40;
  }
  const auto lies_on = [](Side side, const Node& node, const Node* other) {
    return other != nullptr && LiesOn(side, node, *other);
  };
  const Node *a_left = a.Nearest(kLeft), *b_left = b.Nearest(kLeft);
  const Node *a_right = a.Nearest(kRight), *b_right = b.Nearest(kRight);
  if ((a_left != nullptr && a_left == b_left) || (a_right != nullptr && a_right == b_right)) {
    return true;
  }
  const bool has_left = a_left != nullptr || b_left != nullptr;
  // One of the left neighbours has to lie to the left of the other block as well; it needn't be
  // both.
  if (has_left && !lies_on(kLeft, b, a_left) && !lies_on(kLeft, a, b_left)) return false;
  if (lies_on(kRight, b, a_right)) return true;
  // The right neighbour of `a`, if it has one, doesn't lie to the right of `b` here, so without
  // one for `b` the blocks fit just when neither has any.
  if (b_right == nullptr) return a_right == nullptr;
  return lies_on(kRight, a, b_right);
}

// Whether lines go on below, or above, pieces that stand in columns.
bool FitColumns(const Node& columns, Node& lines) {
  const bool first = columns.HasNeighbourBeside(), second = lines.HasNeighbourBeside();
  // A single line is weak evidence and needs neighbours beside both pieces. Several lines need
  // them beside one, or gaps of their own.
  return lines.lines.size() > 1 ? first || second || lines.Stats().IsGappy() : first && second;
}

bool AreOneStack(Node& a, Node& b) {
  if (!a.columns.empty() && !b.columns.empty()) return HaveMatchingColumns(a, b);
  if ((a.HasLines() && a.Stats().IsProse()) || (b.HasLines() && b.Stats().IsProse())) return false;
  if (a.HasLines() && b.HasLines()) return FitAsStack(a, b);
  if (!a.columns.empty() && b.HasLines()) return FitColumns(a, b);
  if (!b.columns.empty() && a.HasLines()) return FitColumns(b, a);
  // What is left are pairs in which at least one piece has neither lines nor columns.
  return true;
}

// Whether the pieces of a row stay columns of their own.
bool StayColumns(Node& a, Node& b) {
  if (!a.columns.empty() || !b.columns.empty()) return true;
  // Unless both are single lines, the pieces stay columns only if each has several.
  if (a.lines.size() != 1 || b.lines.size() != 1) return a.lines.size() > 1 && b.lines.size() > 1;
  const int32_t between = b.box.left - a.box.right;
  // Single lines stay columns if gaps make up three tenths of the whole. With gaps of 10 and 10,
  // texts of 60 and 40 and 40 between them, 600 >= 420 holds; with 10 between them, 300 >= 330
  // doesn't.
  return (a.Stats().gap_width() + b.Stats().gap_width() + between) * 10 >=
         (a.Stats().text_width() + b.Stats().text_width() + between) * 3;
}

// Lines on one baseline become one.
EngineVector<LineShape> MergeLines(const EngineVector<LineShape>& a,
                                   const EngineVector<LineShape>& b) {
  EngineVector<LineShape> lines = a;
  lines.insert(lines.end(), b.begin(), b.end());
  std::stable_sort(lines.begin(), lines.end(), [](const LineShape& first, const LineShape& second) {
    return first.baseline < second.baseline;
  });
  EngineVector<LineShape> merged;
  for (LineShape& line : lines) {
    if (merged.empty() || line.baseline - merged.back().baseline >= kNear) {
      merged.push_back(std::move(line));
      continue;
    }
    LineShape& before = merged.back();
    // The next line is compared with this average. Baselines 100 and 110 become 105, so a line at
    // 124 is 19 away and joins too, giving 114.
    before.baseline = (before.baseline + line.baseline) / 2;
    before.top = (before.top + line.top) / 2;
    before.words.insert(before.words.end(), line.words.begin(), line.words.end());
    // The words come in the order of the baselines, which needn't be that from left to right.
    std::sort(before.words.begin(), before.words.end(),
              [](const LaExtent& x, const LaExtent& y) { return x.start < y.start; });
  }
  return merged;
}

// Owns the nodes, links them pair by pair when it is built, and then joins them one pair at a
// time. Joining replaces two nodes by a new one, so a pointer to either must not be used
// afterwards.
class ZoneGraph {
 public:
  explicit ZoneGraph(const DocPage& page) {
    for (DocZone& zone : page.zones) AddZone(zone);
    for (size_t i = 0; i < nodes_.size(); ++i) {
      for (size_t j = i + 1; j < nodes_.size(); ++j) Connect(*nodes_[i], *nodes_[j]);
    }
  }

  EngineVector<ZonePair> Merge() {
    EngineVector<ZonePair> pairs;
    for (Node* node = NextNode(); node != nullptr; node = NextNode()) {
      // Goes on with the joined node until nothing more belongs to it. The mark is set first
      // because MergeWithNearest may destroy the node. A visited node can still be taken in by a
      // neighbour later.
      while (node != nullptr) {
        node->is_visited = true;
        node = node->is_mergeable ? MergeWithNearest(*node, pairs) : nullptr;
      }
    }
    return pairs;
  }

 private:
  void AddZone(DocZone& zone) {
    constexpr int32_t kNoFont = 1;
    auto node = std::make_unique<Node>();
    node->zone = &zone;
    node->box = zone.text_box;
    node->is_mergeable =
        IsBodyOrSeparate(zone.kind) && !zone.HasLayoutFlags(kTableCell) && zone.font != kNoFont;
    if (node->is_mergeable) node->lines = ZoneLineShapes(zone);
    nodes_.push_back(std::move(node));
  }
  static bool IsBodyOrSeparate(DocZoneKind kind) {
    return IsBodyKind(kind) || kind == DocZoneKind::kSeparate;
  }

  static void Connect(Node& a, Node& b) {
    for (const Side side : kSides) {
      if (!IsNeighbour(side, a, b)) continue;
      Link(a, side, b);
      // One side is enough, since Link enters the pair at both ends.
      break;
    }
    const bool intersect = a.box.left < b.box.right && b.box.left < a.box.right &&
                           a.box.top < b.box.bottom && b.box.top < a.box.bottom;
    if (!intersect) return;
    // Of two zones that overlap, the smaller is left out of merging; with equal areas it is `b`.
    // Boxes that merely touch don't count.
    const bool a_is_smaller = int64_t{Height(a)} * Width(a) < int64_t{Height(b)} * Width(b);
    (a_is_smaller ? a : b).is_mergeable = false;
  }

  Node* NextNode() const {
    // Runs from the back, where Join puts its new nodes.
    for (size_t i = nodes_.size(); i > 0; --i) {
      if (!nodes_[i - 1]->is_visited) return nodes_[i - 1].get();
    }
    return nullptr;
  }

  // The joined node, null when none of the nearest neighbours belongs to this one.
  Node* MergeWithNearest(Node& node, EngineVector<ZonePair>& pairs) {
    for (const Side side : kSides) {
      Node* near = node.Nearest(side);
      if (near == nullptr || !near->is_mergeable) continue;
      // The left or upper piece comes first, as the tests and Join expect, whichever of the two
      // was asked.
      const bool is_first = side == kRight || side == kBelow;
      Node& first = is_first ? node : *near;
      Node& second = is_first ? *near : node;
      const bool beside = IsBeside(side);
      if (!KeepsNeighbours(first, second, beside ? kRight : kBelow) ||
          !(beside ? AreOneRow(first, second) : AreOneStack(first, second))) {
        continue;
      }
      // Has to be noted before Join destroys both nodes. The first zone stands for the joined node
      // from then on, so a later pair may name a zone that has already taken in others.
      pairs.push_back({first.zone, second.zone});
      return &Join(first, second, beside);
    }
    return nullptr;
  }

  Node& Join(Node& a, Node& b, bool beside) {
    auto joined = std::make_unique<Node>();
    joined->zone = a.zone;
    joined->box = a.box;
    BoxUnion(joined->box, b.box);
    joined->lines = MergeLines(a.lines, b.lines);
    // A row may form new columns, while a stack merely keeps those it has. A plain piece from 0 to
    // 100 beside one with columns 120 to 150 and 160 to 200 gives three. In a stack the columns of
    // the upper piece win if it has any.
    if (beside ? StayColumns(a, b) : !a.columns.empty() || !b.columns.empty()) {
      for (const Node* part : {&a, &b}) {
        const LaExtent whole = {part->box.left, part->box.right};
        EngineVector<LaExtent>& columns = joined->columns;
        if (part->columns.empty()) {
          if (beside) columns.push_back(whole);
        } else if (beside || columns.empty()) {
          columns.insert(columns.end(), part->columns.begin(), part->columns.end());
        }
      }
    }
    for (const Side side : kSides) {
      for (const Node* part : {&a, &b}) {
        for (Node* near : part->near[side]) {
          EngineVector<Node*>& back = near->near[Opposite(side)];
          // Clears the way back to both old nodes, which would dangle once they are erased below.
          std::erase_if(back, [&](const Node* node) { return node == &a || node == &b; });
          // Asked anew because the larger box may no longer have this neighbour on the same side.
          if (near != &a && near != &b && IsNeighbour(side, *joined, *near)) {
            Link(*joined, side, *near);
          }
        }
      }
    }
    std::erase_if(nodes_, [&](const auto& node) { return node.get() == &a || node.get() == &b; });
    nodes_.push_back(std::move(joined));
    // The node is allocated on its own, so the reference holds even when the list grows or shrinks
    // around it.
    return *nodes_.back();
  }

  EngineVector<std::unique_ptr<Node>> nodes_;
};

}  // namespace

EngineVector<ZonePair> ZoneGraphMerge(const DocPage& page) {
  return ZoneGraph(page).Merge();
}

}  // namespace dorvane
