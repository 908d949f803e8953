// Rule lines often draw boxes: a framed note, a boxed picture. These passes find them, keep what
// lies in one together, and know the notes under a rule at the foot of a column.
#include <algorithm>
#include <cstdlib>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// Least width and height of a box, and least length of the top rule of an open frame.
constexpr int32_t kLeastSide = 40;

// The limit itself is out: 69 apart is close, 70 is not.
bool IsClose(int32_t a, int32_t b) {
  return std::abs(a - b) < 70;
}

template <typename Ruling, typename Test>
Ruling* FindRuling(const RegionArray<Ruling>& rulings, Test test) {
  // The first match in the order of the array wins, even if a later ruling lies closer.
  for (Ruling& ruling : rulings) {
    if (test(ruling)) return &ruling;
  }
  return nullptr;
}

struct FrameSides {
  LAHRulingRgn* top = nullptr;  // null when text closes the frame
  LAHRulingRgn* bottom = nullptr;
  // Looked for last, so a left side that is set means the right and the bottom were found too.
  LAVRulingRgn* left = nullptr;
  LAVRulingRgn* right = nullptr;
};

// Each side names the next one round, in one of the two links.
void LinkRing(const FrameSides& sides, uint32_t LARulingRgn::*link) {
  // The ring runs top, right, bottom, left and back to the top. Without a top ruling it stays
  // open: right names bottom, bottom names left, and left names nothing.
  if (sides.top != nullptr) {
    sides.top->*link = sides.right->id;
    sides.left->*link = sides.top->id;
  }
  sides.right->*link = sides.bottom->id;
  sides.bottom->*link = sides.left->id;
}

bool FitsFrame(const LaPage& page, const Rect& box) {
  const int32_t body_height = page.stats.text.body.down.end - page.stats.BodyTop() + 1;
  // On a body 3000 high, a box has to be lower than 2010.
  return box.Down() < body_height * 67 / 100;
}

// The other three sides of a box whose top is `region`: its lower and its right edge count.
FrameSides FindSides(const LaPage& page, const LARgn& region) {
  const LaRegionStore& store = page.regions;
  FrameSides sides;
  // The search goes round from the lower right corner of the region: first a vertical ruling that
  // hangs from it, then the bottom rule at that one's foot, then the left side that closes the
  // box.
  sides.right = FindRuling(store.v_rulings, [&](const LAVRulingRgn& right) {
    return IsClose(right.Top(), region.Bottom()) && IsClose(right.Right(), region.Right());
  });
  if (sides.right == nullptr) return sides;
  sides.bottom = FindRuling(store.h_rulings, [&](const LAHRulingRgn& bottom) {
    // The distance keeps the top rule from being taken for its own bottom.
    return bottom.Top() - region.Bottom() >= kLeastSide &&
           IsClose(bottom.Bottom(), sides.right->Bottom()) &&
           IsClose(bottom.Right(), sides.right->Right());
  });
  if (sides.bottom == nullptr) return sides;
  sides.left = FindRuling(store.v_rulings, [&](const LAVRulingRgn& left) {
    return sides.right->Right() - left.Left() >= kLeastSide &&
           IsClose(left.Left(), sides.bottom->Left()) && IsClose(left.Top(), region.Bottom()) &&
           IsClose(left.Bottom(), sides.bottom->Bottom());
  });
  return sides;
}

// True when there is a box below `region`. One that is too high makes no frame, but its rulings are
// linked all the same.
bool CloseRectangle(LaPage& page, const LARgn& region, LAHRulingRgn* top) {
  FrameSides sides = FindSides(page, region);
  if (sides.left == nullptr) return false;
  sides.top = top;
  // The box begins at the lower edge of the region, so a text that serves as the top lies above
  // its frame, not in it.
  const Rect box = {sides.left->Left(), region.Bottom(), sides.right->Right(),
                    sides.bottom->Bottom()};
  const bool fits = FitsFrame(page, box);
  if (fits) page.regions.frames.New(1U, box).closed = true;
  // Either link makes a ruling count as taken, so FindPairs and StandsUnderRule pass over the
  // sides of boxes that are too high as well.
  LinkRing(sides, fits ? &LARulingRgn::link_b : &LARulingRgn::link_a);
  return true;
}

void FindRectangles(LaPage& page) {
  for (LAHRulingRgn& top : page.regions.h_rulings) CloseRectangle(page, top, &top);
  for (LATextRgn& text : page.regions.texts) {
    // CloseRectangle makes frames and sets links, so it has to be the last of these tests.
    if (text.IsPlainBody() && text.zone_mark && CloseRectangle(page, text, nullptr)) {
      text.SetApart(LaReason::kInFrame);
    }
  }
}

// Two rulings, one below the other and as long, make an open frame.
void FindPairs(LaPage& page) {
  constexpr int32_t kMostApart = 750;
  const auto is_free = [](const LAHRulingRgn& ruling) {
    // Being a partner does not count here, so the lower rule of one pair can be the upper rule of
    // the next.
    return ruling.link_a == 0 && ruling.link_b == 0;
  };
  for (LAHRulingRgn& top : page.regions.h_rulings) {
    if (!is_free(top) || top.Right() - top.Left() < kLeastSide) continue;
    LAHRulingRgn* nearest = nullptr;
    for (LAHRulingRgn& bottom : page.regions.h_rulings) {
      const int32_t apart = bottom.Top() - top.Top();
      // The least distance also rules out the top itself, which is 0 apart from itself.
      if (is_free(bottom) && apart >= kLeastSide && apart <= kMostApart &&
          IsClose(bottom.Right(), top.Right()) && IsClose(bottom.Left(), top.Left()) &&
          (nearest == nullptr || bottom.Bottom() < nearest->Bottom())) {
        nearest = &bottom;
      }
    }
    if (nearest == nullptr) continue;
    const Rect box = {top.Left(), top.Top(), top.Right(), nearest->Bottom()};
    if (!FitsFrame(page, box)) continue;
    // The frame isn't marked as closed, so it only flags the text in it and never gathers or
    // merges it.
    page.regions.frames.New(1U, box);
    top.partner = nearest->id;
    nearest->partner = top.id;
  }
}

template <typename Ruling>
void MarkFramed(const LAFrameRgn& frame, const RegionArray<Ruling>& rulings) {
  // Adds to the mark and never clears it, as a ruling may lie in one frame and outside the next.
  for (Ruling& ruling : rulings) ruling.in_frame |= frame.Contains(ruling);
}

void FindMembers(LaPage& page, LAFrameRgn& frame) {
  for (LAPicRgn& picture : page.regions.pictures) {
    if (picture.merged || !frame.Contains(picture)) continue;
    // With nested frames, each one counts the picture, but the picture points to the last of them
    // in the list.
    picture.frame = &frame;
    frame.AddPicture(picture);
  }
  for (const LATextRgn& text : page.regions.texts) {
    if (frame.Contains(text)) frame.CountText(text);
  }
}

void MarkRulingsInPicture(LaPage& page, const LAPicRgn& picture) {
  constexpr int32_t kMargin = 15;
  // The margin takes in rules drawn just around the picture as its border. IsRuled later leaves
  // such rulings out when it looks for lines between columns.
  const Rect wider = {picture.Left() - kMargin, picture.Top() - kMargin, picture.Right() + kMargin,
                      picture.Bottom() + kMargin};
  for (LAVRulingRgn& ruling : page.regions.v_rulings) ruling.inside_box |= ruling.InsideBox(wider);
}

// Text belongs to the smallest closed frame around it.
void AssignToFrame(LaPage& page, LATextRgn& text) {
  LAFrameRgn* smallest = nullptr;
  for (LAFrameRgn& frame : page.regions.frames) {
    if (!frame.Contains(text)) continue;
    if (!frame.closed) {
      text.in_open_frame = true;
    } else if (smallest == nullptr || frame.Area() < smallest->Area()) {
      smallest = &frame;
    }
  }
  if (smallest == nullptr) return;
  text.SetApart(LaReason::kInFrame);
  smallest->texts.push_back(&text);
}

// Leaves the members that remain regions of their own in the list. True when all are one.
bool MergeMembers(LaPage& page, LaTextList& members) {
  for (const LATextRgn* member : members) {
    // A single member that fails this test stops the merge, before anything has been changed.
    if (LaWideOffsetPair(*member, members)) return false;
  }
  // Lists are reported as plain text zones first, since the merge below may remove their regions.
  if (page.options.keep_lists && page.regions.callbacks != nullptr) {
    for (const LATextRgn* member : members) {
      if (member->saved_subtype == TextRegionSubtype::kList) {
        page.regions.callbacks->SetZoneKind(member->id, DocZoneKind::kText);
      }
    }
  }
  // Where the zones can't be used for the merge, the members are folded into the first one by one.
  // It is the topmost, as the caller sorted them.
  if (LaMergeRegionsByZones(page, members)) {
    LaMergeList(page.regions, members);
  } else {
    LATextRgn& first = *members.front();
    for (size_t i = 1; i < members.size(); ++i) {
      // Both regions are given a place before they are merged; an existing one is kept.
      if (!first.place) first.place.emplace();
      if (!members[i]->place) members[i]->place.emplace();
      LaMergePair(page, first, *members[i]);
    }
  }
  // Drops pointers to regions that were merged away, so that the frame's list holds only live
  // ones.
  std::erase_if(members, [](const LATextRgn* member) { return member->removed; });
  return members.size() == 1;
}

void AssignTextToFrames(LaPage& page) {
  for (LATextRgn& text : page.regions.texts) {
    if (text.IsPlainBody()) AssignToFrame(page, text);
  }
  for (LAFrameRgn& frame : page.regions.frames) {
    // With frame_merge off, the text still stands apart and is listed in its frame, but isn't
    // joined.
    if (frame.texts.empty() || !page.options.frame_merge) continue;
    // Stable, so texts with the same top keep the order of the regions.
    std::stable_sort(frame.texts.begin(), frame.texts.end(),
                     [](const LATextRgn* a, const LATextRgn* b) { return a->Top() < b->Top(); });
    if (!MergeMembers(page, frame.texts)) continue;
    LATextRgn& member = *frame.texts.front();
    // The one region left takes over the whole frame, not just the area of its words, and its zone
    // gets the same box with all four borders.
    member.box = frame.box;
    if (page.regions.callbacks != nullptr) {
      page.regions.callbacks->SetZoneBox(member.id, member.box);
      page.regions.callbacks->SetZoneBorders(member.id, {true, true, true, true});
    }
    // The merge and the new box change what the extents and the text statistics were computed
    // from, so both are renewed before the next frame.
    LaExtentsAll(page);
    LaStatsCollectText(page);
  }
}

bool IsLowLeft(const LaPage& page, const LATextRgn& text) {
  constexpr int32_t kMostLines = 6;
  const LaPageStats::Area& body = page.stats.text.body;
  const int32_t top = page.stats.BodyTop(), left = page.stats.BodyLeft();
  // In a body from 200 to 3000 down and 200 to 2200 across, the text must end below 2300 and begin
  // left of 700.
  return text.Bottom() > top + (body.down.end - top) * 75 / 100 &&
         text.Left() < left + (body.across.end - left) * 25 / 100 && text.weight <= kMostLines;
}

bool StandsUnderRule(const LaPage& page, const LATextRgn& text) {
  // Nine tenths of the text's width, rounded: 335 gives 302. The rule must run above at least that
  // much of the text.
  const int32_t shared = (text.Width() * 90 + 50) / 100;
  // For a text 400 wide on a page with 2000 of content this is 700, the greater of 600 and 700. A
  // longer rule more likely parts the page than heads a note.
  const int32_t longest = std::max(text.Width() * 150 / 100, page.stats.ContentWidth() * 35 / 100);
  if (text.Height() >= 501) return false;
  return FindRuling(page.regions.h_rulings, [&](const LAHRulingRgn& rule) {
           // The rule must be no side of a box. The text may begin up to 70 below it or reach up
           // to 30 above its top, and must end within 175 below it.
           return rule.link_a == 0 && rule.link_b == 0 && text.Top() - rule.Bottom() < 71 &&
                  rule.Top() <= text.Top() + 30 && text.Bottom() - rule.Bottom() < 176 &&
                  std::min(rule.Right(), text.Right()) - std::max(rule.Left(), text.Left()) + 1 >=
                      shared &&
                  rule.Width() <= longest;
         }) != nullptr;
}

void MarkTextUnderRules(LaPage& page) {
  for (LATextRgn& text : page.regions.texts) {
    // Text with other text below it isn't the foot of its column.
    if (!text.IsPlainBody() || !text.place || !text.place->lower.empty() ||
        !IsLowLeft(page, text) || !StandsUnderRule(page, text)) {
      continue;
    }
    text.SetApart(LaReason::kUnderRule);
    if (page.regions.callbacks != nullptr) {
      page.regions.callbacks->SetZoneBorders(text.id, {.top = true});
    }
  }
}

}  // namespace

// Rectangles go first because FindPairs takes only rulings without links. Marks and members come
// after both, when all frames are known.
void LaFrameDetect(LaPage& page) {
  FindRectangles(page);
  FindPairs(page);
  for (const LAFrameRgn& frame : page.regions.frames) {
    MarkFramed(frame, page.regions.h_rulings);
    MarkFramed(frame, page.regions.v_rulings);
  }
  for (LAFrameRgn& frame : page.regions.frames) {
    if (frame.closed) FindMembers(page, frame);
  }
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged && LaNotPageSized(page, picture)) MarkRulingsInPicture(page, picture);
  }
}

// Frames go first: their merges change boxes and statistics, which the search for notes under
// rules then reads.
void LaFramePass(LaPage& page) {
  AssignTextToFrames(page);
  MarkTextUnderRules(page);
}

}  // namespace dorvane
