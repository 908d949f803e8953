/*
 * Finds long, thin strokes of ink on the current page, keeps those that join others at both ends,
 * are known or are an inch long, and adds the unknown ones to the document's rules. The
 * constructor of BoxSides does the search, and its steps depend on their order: find strokes, drop
 * those of large letters, mark the known ones, prune loose ones. AddBoxSides then adds the rules,
 * deletes short lines whose letters are really sides, and takes underlining from text above a
 * rule. Strokes are measured in page pixels, but the document's rules in tenths of a millimetre.
 */
#include "host/box_sides.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/document/page_tokens.h"
#include "engine/prep/page_strips.h"
#include "engine/zones/page_record.h"
#include "host/unread_ink.h"

namespace dorvane {
namespace {

// Seen along its length, in pixels. The page is level, but a long one may still slope a little.
struct Stroke {
  int32_t Length() const { return to - from + 1; }
  int32_t Middle() const { return (first + last) / 2; }

  int32_t from, to;     // its ends
  int32_t first, last;  // from edge to edge
  int64_t ink;
  bool is_known = false;  // as a rule, or within a picture
};
using Strokes = std::vector<Stroke>;

// Long runs of ink, side by side, are one; thick ones are none.
Strokes FindStrokes(const Bitmap& page, bool is_horizontal, int32_t shortest, int32_t thickest) {
  constexpr int32_t kWornGap = 2;     // pixels
  constexpr int32_t kSteepest = 100;  // to one
  // Small gaps are closed first, or a worn line would fall into runs that are too short to pass
  // the filter.
  Bitmap runs = BitmapCloneBlank(page);
  (is_horizontal ? RunLengthClose : RunLengthCloseV)(page, runs, kWornGap, EdgeGaps::kKeep);
  (is_horizontal ? BitmapRunFilterH : BitmapRunFilterV)(runs, shortest - 1, runs);
  Strokes strokes;
  for (const CcrObject& found : CcrExtract(runs, {.connectivity = IpConnectivity::kFour})) {
    const auto& [left, top, right, bottom] = found.box;
    const Stroke stroke = is_horizontal ? Stroke{left, right, top, bottom, found.pixel_count}
                                        : Stroke{top, bottom, left, right, found.pixel_count};
    // The ink limits the mean thickness, and the extent across leaves room for a slope. With a
    // thickest of 9, a stroke 600 long may have 5400 pixels of ink and a `last` up to 9 + 6 = 15
    // beyond `first`.
    if (stroke.ink <= int64_t{thickest} * stroke.Length() &&
        stroke.last - stroke.first <= thickest + stroke.Length() / kSteepest) {
      strokes.push_back(stroke);
    }
  }
  return strokes;
}

class BoxSides {
 public:
  BoxSides(DocPage& page, const std::vector<Rect>& pictures) : page_(page), pictures_(pictures) {
    const PageRecord& image = CurrentPage();
    const int32_t resolution = std::min(image.x_resolution, image.y_resolution);
    // At 300 dots per inch, ends may miss each other by 6 pixels, and strokes are at least 37 long
    // and about 9 thick at most.
    near_ = resolution / 50;
    const int32_t shortest = resolution / 8, thickest = resolution / 32;
    const Bitmap pixels = PageView(image);
    for (const bool is_horizontal : {true, false}) {
      strokes_[is_horizontal] = FindStrokes(pixels, is_horizontal, shortest, thickest);
    }
    // One crowded direction empties both lists. No rule is added then, and no underline removed.
    // It also bounds the work of Prune, which compares strokes with those across them again and
    // again.
    if (std::max(strokes_[0].size(), strokes_[1].size()) > kMostStrokes) {  // hatching, or a screen
      strokes_ = {};
    }
    // Before Prune, as the stems of large letters could otherwise pass for the sides at which a
    // stroke ends.
    TakeLettersOut(shortest);
    for (const bool is_horizontal : {true, false}) {
      for (Stroke& stroke : strokes_[is_horizontal]) {
        // Known strokes stay in the lists: others may end at them, and letters read in them are
        // still recognised. They're only not added again.
        stroke.is_known = IsKnown(stroke, is_horizontal);
      }
    }
    Prune();
  }

  void AddRules() const {
    for (const bool is_horizontal : {true, false}) {
      for (const Stroke& stroke : strokes_[is_horizontal]) {
        if (!stroke.is_known) AddRule(stroke, is_horizontal);
      }
    }
  }

  // The upper side of a box, or a rule between rows: it runs on beside the text.
  bool IsUnderlinedByRule(const DocLine& line) const {
    const Rect text = LineBox(line);
    const int32_t height = text.Height();
    return std::ranges::any_of(strokes_[true], [&](const Stroke& stroke) {
      // For text 200 wide and 40 high with its bottom at 300, the rule begins between 280 and 340
      // and is longer than 280. An underline as long as its word fails the last test, so the word
      // stays underlined.
      return text.bottom - height / 2 <= stroke.first && stroke.first <= text.bottom + height &&
             stroke.from <= text.left + near_ && text.right - near_ <= stroke.to &&
             stroke.Length() > text.Width() + 2 * height;
    });
  }

  // All of its few letters are a side.
  bool HasReading(const DocLine& line) const {
    constexpr int32_t kMost = 6;
    // A line that yields no characters passes too, since all_of holds for an empty range.
    return line.CharCount() <= kMost &&
           std::ranges::all_of(LineCharacters(line), [&](const DocChar& letter) {
             return IsSide(letter.box, true) || IsSide(letter.box, false);
           });
  }

 private:
  static constexpr size_t kMostStrokes = 5000;

  Rect BoxOf(const Stroke& stroke, bool is_horizontal) const {
    return is_horizontal ? Rect{stroke.from, stroke.first, stroke.to, stroke.last}
                         : Rect{stroke.first, stroke.from, stroke.last, stroke.to};
  }

  // Large type has such strokes, too.
  void TakeLettersOut(int32_t smallest) {
    const StrayLetters stray(page_);
    for (const DocZone& zone : page_.zones) {
      for (const DocLine& line : zone.lines) {
        // An upright stroke of the smallest length can't fit into a lower line, so ordinary text
        // is passed over.
        if (line.IsDeleted() || LineBox(line).Height() < smallest || stray.Are(line)) continue;
        for (const DocChar& letter : LineCharacters(line)) {
          if (letter.box.left >= 0 && CharClassTest(letter.code, kLetterOrDigit)) {
            TakeOut(letter.box);
          }
        }
      }
    }
  }

  void TakeOut(const Rect& letter) {
    for (const bool is_horizontal : {true, false}) {
      // Only strokes that lie wholly in the letter's box go. A side that runs on beyond it stays.
      std::erase_if(strokes_[is_horizontal], [&](const Stroke& stroke) {
        const Rect ink = BoxOf(stroke, is_horizontal);
        return letter.left <= ink.left && ink.right <= letter.right && letter.top <= ink.top &&
               ink.bottom <= letter.bottom;
      });
    }
  }

  // A side ends at other sides, or at rules. No letter has a stroke of an inch.
  void Prune() {
    const int32_t long_rule = std::min(CurrentPage().x_resolution, CurrentPage().y_resolution);
    // Repeats until nothing goes, as each stroke removed may have been the end of another. In a
    // bracket, the two arms go first because their far ends are open, and then the upright, which
    // has lost both its ends. The predicate looks only at the strokes across, never at the list
    // that is being erased from.
    for (bool is_changed = true; is_changed;) {
      is_changed = false;
      for (const bool is_horizontal : {true, false}) {
        const size_t removed = std::erase_if(strokes_[is_horizontal], [&](const Stroke& stroke) {
          return !stroke.is_known && stroke.Length() < long_rule &&
                 (!MeetsSide(stroke, stroke.from, is_horizontal) ||
                  !MeetsSide(stroke, stroke.to, is_horizontal));
        });
        is_changed |= removed > 0;
      }
    }
  }

  bool MeetsSide(const Stroke& stroke, int32_t end, bool is_horizontal) const {
    return std::ranges::any_of(strokes_[!is_horizontal], [&](const Stroke& other) {
      // The other stroke runs across, so its thickness lies along this one and its length across
      // it. With a near_ of 5, an end at 220 meets an upright at 218 to 220 if that one also
      // reaches the stroke's own height, give or take 5.
      return other.first - near_ <= end && end <= other.last + near_ &&
             other.from - near_ <= stroke.last && stroke.first <= other.to + near_;
    });
  }

  // Recognition has most of it.
  bool IsKnown(const Stroke& stroke, bool is_horizontal) const {
    const Rect box = BoxOf(stroke, is_horizontal);
    for (const Rect& picture : pictures_) {
      if (picture.left <= box.left && box.right <= picture.right && picture.top <= box.top &&
          box.bottom <= picture.bottom) {
        return true;
      }
    }
    // The document's rules are in tenths of a millimetre, so the stroke is brought to that unit
    // before they're compared.
    const int32_t from = InTenths(stroke.from, is_horizontal);
    const int32_t to = InTenths(stroke.to, is_horizontal);
    const int32_t middle = InTenths(stroke.Middle(), !is_horizontal);
    const int32_t near = InTenths(near_, is_horizontal);
    int32_t covered = 0;
    for (const DocRuleLine& rule : page_.rule_lines) {
      if (rule.is_horizontal != is_horizontal) continue;
      const int32_t along = is_horizontal ? rule.centre_x : rule.centre_y;
      const int32_t across = is_horizontal ? rule.centre_y : rule.centre_x;
      if (std::abs(across - middle) > near) continue;
      // Several rules may cover one stroke in pieces, so their overlaps are added up. A rule
      // beside the stroke would give a negative overlap, which counts as 0.
      covered += std::max(
          std::min(along + rule.length / 2, to) - std::max(along - rule.length / 2, from), 0);
    }
    // Three quarters, in whole numbers: of a stroke of 120, 90 must be covered.
    return 4 * covered >= 3 * (to - from);
  }

  static int32_t InTenths(int32_t pixels, bool is_across) {
    return is_across ? TenthMmFromX(pixels) : TenthMmFromY(pixels);
  }

  void AddRule(const Stroke& stroke, bool is_horizontal) const {
    DocRuleLine& rule = *DocRuleLineNew(page_);
    const int32_t along = InTenths((stroke.from + stroke.to) / 2, is_horizontal);
    const int32_t across = InTenths(stroke.Middle(), !is_horizontal);
    rule.is_image_rule = true;
    rule.is_horizontal = is_horizontal;
    rule.is_in_text_zone = true;  // it may underline a word
    rule.centre_x = is_horizontal ? along : across;
    rule.centre_y = is_horizontal ? across : along;
    rule.length = InTenths(stroke.Length(), is_horizontal);
    // The mean thickness, as the extent from `first` to `last` also contains the slope: 363 pixels
    // of ink over a length of 121 give 3. A thin stroke still gets 1.
    rule.thickness =
        std::max(InTenths(static_cast<int32_t>(stroke.ink / stroke.Length()), !is_horizontal), 1);
  }

  // A letter may be a piece of a side, or of a box that is as wide or as high.
  bool IsSide(const Rect& letter, bool is_horizontal) const {
    return std::ranges::any_of(strokes_[is_horizontal], [&](const Stroke& stroke) {
      const Rect side = BoxOf(stroke, is_horizontal);
      // The letter lies along the side, perhaps on just a part of it.
      const bool is_piece = side.left - near_ <= letter.left &&
                            letter.right <= side.right + near_ && side.top - near_ <= letter.top &&
                            letter.bottom <= side.bottom + near_;
      const int32_t from = is_horizontal ? letter.left : letter.top;
      const int32_t to = is_horizontal ? letter.right : letter.bottom;
      // Otherwise the letter has the side's two ends and encloses it: a box from 100 to 220 read
      // as one letter matches its upper side, which has the same ends.
      return is_piece ||
             (std::abs(from - stroke.from) <= near_ && std::abs(to - stroke.to) <= near_ &&
              letter.left - near_ <= side.left && side.right <= letter.right + near_ &&
              letter.top - near_ <= side.top && side.bottom <= letter.bottom + near_);
    });
  }

  DocPage& page_;
  const std::vector<Rect>& pictures_;
  int32_t near_ = 0;
  std::array<Strokes, 2> strokes_;  // upright ones, and those that lie
};

void RemoveUnderlines(DocLine& line) {
  for (LineAttrEvent *event = line.events.first, *next; event != nullptr; event = next) {
    // Read before the event is removed, as it can't be relied on afterwards.
    next = event->next;
    if (event->tag == 'U') LineAttrRemove(line, event);
  }
}

}  // namespace

void AddBoxSides(DocPage& page, const std::vector<Rect>& pictures) {
  if (!PageHasPixels()) return;
  const BoxSides sides(page, pictures);
  // The strokes were marked as known in the constructor, so the rules added here don't change what
  // the loop below finds.
  sides.AddRules();
  for (DocZone& zone : page.zones) {
    for (DocLine& line : zone.lines) {
      if (line.IsDeleted()) continue;
      if (sides.HasReading(line)) {
        // The line is marked as deleted and stays in its list, so the loop can go on from it.
        DocLineDelete(line);
      } else if (!line.events.IsEmpty() && sides.IsUnderlinedByRule(line)) {
        RemoveUnderlines(line);
      }
    }
  }
}

}  // namespace dorvane
