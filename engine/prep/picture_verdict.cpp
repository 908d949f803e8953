/*
 * Tells pictures from text by the page's own components within a shape of level 2. Judge first
 * drops small shapes and sends back those that are mostly text blocks, then sorts the components
 * into letters, others and small ones. Dense letters are judged by how sharp their line profiles
 * are, sparse ones by whether they are initials, start a heading or chain into lines. The tests
 * run from cheap to costly, and the first clear answer ends them.
 */
#include "engine/prep/picture_verdict.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/box_strips.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/text_chains.h"
#include "engine/runtime/settings.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Beyond this many letters the profiles are asked however large the area is, and the line fit is
// never reached.
constexpr size_t kManyLetters = 1000;

int64_t InkOf(std::span<const CcrObject> components) {
  int64_t ink = 0;
  for (const CcrObject& component : components) ink += component.pixel_count;
  return ink;
}

// How many letters there are for the area, which is in hundredths of a square inch.
struct Areas {
  int64_t ink = 0, box = 0;

  bool IsLoose(size_t letters) const {
    // At most 80 letters per square inch of ink and 50 per square inch of box. For ink = 300 and
    // box = 400 the limits are 240 and 200, so 200 letters are loose and 201 aren't.
    const auto count = static_cast<int64_t>(letters);
    return count <= 50 || (count * 100 <= 80 * ink && count * 100 <= 50 * box);
  }
};

// Lines of letters have sharp profiles; grain looks alike from all sides.
struct Grain {
  bool is_likely = false;
  int64_t text_weight = 0;
};
Grain GrainOf(std::span<const CcrObject> letters, const Rect& area, const PageRecord& page) {
  EngineVector<Rect> boxes;
  for (const CcrObject& letter : letters) boxes.push_back(letter.box);
  const auto variation = BoxStripProfiles(
      boxes, area, ProjectionScaleOf(page.x_resolution, page.y_resolution), page.x_resolution);
  // Without profiles the weight is 0, which can't outweigh any other ink, so the letters don't
  // pass as text.
  if (!variation) return {};
  // Both values have to be low for grain. Sharpness 60 and difference 20 are grain; 90 and 20
  // aren't, and give a weight of 130.
  return {.is_likely = variation->sharpness <= 70 && variation->difference <= 33,
          .text_weight = variation->sharpness + 2 * variation->difference};
}

}  // namespace

// What the page has in a component.
struct PictureTest::Parts {
  CcrResult letters;  // of a letter's size
  CcrResult others;
  SmallComponents small;
  int32_t big_letters = 0;

  Parts(const ImageRegion& region, const PageRecord& page) {
    const int32_t x = page.x_resolution, y = page.y_resolution;
    // Character sizes are in points, 72 to the inch. Dividing by 216 lets in components from a
    // third of the smallest letter: a setting of 6 at 300 dpi gives 8 pixels.
    const int32_t smallest = SettingGet(Setting::kSmallestCharacter);
    const int32_t largest = SettingGet(Setting::kLargestCharacter) * y / 72;
    for (CcrObject& part :
         ExtractLargeComponents(region, smallest * x / 216, smallest * y / 216, small)) {
      // Each side is multiplied by the other axis's resolution, which makes them comparable when
      // the two differ. Neither may be more than 20 times the other.
      const int64_t width = int64_t{part.box.Width()} * y, height = int64_t{part.box.Height()} * x;
      const bool is_letter =
          part.box.Height() <= largest && width <= 20 * height && height <= 20 * width;
      if (is_letter && part.box.Height() > y / 4) ++big_letters;
      (is_letter ? letters : others).push_back(std::move(part));
    }
  }

  size_t Count() const { return letters.size() + others.size(); }
};

// The images are held by reference and have to outlive the test.
PictureTest::PictureTest(const PrepMaskParams& params, const Images& images)
    : params_(params),
      images_(images),
      x_shift_(params.resolution.shifts.x + 1),
      y_shift_(params.resolution.shifts.y + 1) {}

PictureVerdict PictureTest::Judge(const CcrObject& component) const {
  using enum PictureVerdict;
  const Rect& box = component.box;
  const int64_t x_resolution = params_.resolution.x, y_resolution = params_.resolution.y;
  // Under two thirds of an inch either way is too small: a pixel of level 2 spans two of this
  // resolution, so at 150 the least is 50 columns.
  if (box.Width() * 6 < 2 * x_resolution || box.Height() * 6 < 2 * y_resolution) return kNoPicture;
  const int64_t text = RectCountInk(box, images_.text_blocks);
  // Candidates with less than half the ink of the text blocks: 249 against 500 is split, 250
  // isn't.
  if (text != 0 && 2 * RectCountInk(box, images_.candidates) < text) return kSplit;

  const PageRecord& page = CurrentPage();
  Bitmap area = BitmapCloneBlank(images_.rules);
  RunShapeDraw(component.shape, area);
  // Rules are cut from the shape, so that their strokes don't count as parts of a picture.
  MaskRemove(area, images_.rules);
  const RunShape shape = BitmapToRunShape(area);
  Parts parts({images_.page, shape, {.x_shift = x_shift_, .y_shift = y_shift_}}, page);
  if (parts.Count() == 0) return kNoPicture;
  if (parts.letters.empty()) return kPicture;

  const int64_t inch = x_resolution * y_resolution;
  // Four pixels of the working resolution to each one here, times 100 for hundredths. At 150 dpi a
  // box of 150 by 75 gives 11250 * 400 / 22500 = 200, two square inches.
  const Areas areas = {.ink = component.pixel_count * int64_t{400} / inch,
                       .box = RectArea(box) * 400 / inch};
  const Rect page_box = {box.left << x_shift_, box.top << y_shift_,
                         ((box.right + 1) << x_shift_) - 1, ((box.bottom + 1) << y_shift_) - 1};
  if (parts.letters.size() > kManyLetters || !areas.IsLoose(parts.letters.size())) {
    const int64_t letter_ink = InkOf(parts.letters), other_ink = InkOf(parts.others);
    const auto is_text = [&](const Grain& grain) {
      return !grain.is_likely && grain.text_weight * letter_ink > other_ink * 100;
    };
    if (is_text(GrainOf(parts.letters, page_box, page))) return kNoPicture;
    // Dense letters that aren't text, with few specks among them, are a picture. With more specks,
    // the lowest letters may be specks too, so they move to the others and the density is checked
    // again.
    if (2 * static_cast<size_t>(parts.small.count) <= parts.letters.size()) return kPicture;

    const auto low = std::ranges::partition(parts.letters, [&page](const CcrObject& letter) {
      return letter.box.Height() > page.y_resolution / 32;
    });
    // They have to be moved before the erase, which destroys what is left of them.
    parts.others.insert(parts.others.end(), std::make_move_iterator(low.begin()),
                        std::make_move_iterator(low.end()));
    parts.letters.erase(low.begin(), low.end());
    if (parts.letters.size() > kManyLetters || !areas.IsLoose(parts.letters.size())) {
      return is_text(GrainOf(parts.letters, page_box, page)) ? kNoPicture : kPicture;
    }
  }
  if (parts.letters.empty() || StandsAmongText(box, parts) || StartsHeading(parts)) {
    return kNoPicture;
  }
  return HoldsLines(box, parts) ? kNoPicture : kPicture;
}

// An initial, or a few of them: text lies on two sides of it.
bool PictureTest::StandsAmongText(const Rect& box, const Parts& parts) const {
  const int32_t x = params_.resolution.x, y = params_.resolution.y;
  const int32_t largest = SettingGet(Setting::kLargestCharacter);
  // At level 2, y / 144 rows are a point high, so the box has to be smaller than the largest
  // letter both ways.
  if (parts.Count() >= 4 || parts.big_letters < 1 || parts.big_letters > 2 ||
      box.Height() >= largest * y / 144 || box.Width() >= largest * x / 144) {
    return false;
  }
  const auto has_text = [this](const Rect& strip) {
    return RectCountInk(strip, images_.text_blocks) > 0;
  };
  // Strips an eighth of an inch wide. Text has to lie right and below, or left and above; one side
  // alone isn't enough.
  const int32_t width = x / 16, height = y / 16;
  return (has_text({box.right + 1, box.top, box.right + width, box.bottom}) &&
          has_text({box.left, box.bottom + 1, box.right, box.bottom + height})) ||
         (has_text({std::max(box.left - width, 0), box.top, box.left - 1, box.bottom}) &&
          has_text({box.left, std::max(box.top - height, 0), box.right, box.top - 1}));
}

// A much larger initial, maybe with an accent: the letters of its word follow closely at its foot.
// What else stands beside a heading keeps more distance.
bool PictureTest::StartsHeading(const Parts& parts) const {
  constexpr size_t kMostParts = 3, kFewestLetters = 2;
  if (parts.letters.size() > kMostParts || !parts.others.empty()) return false;
  Rect initial;
  for (const CcrObject& part : parts.letters) BoxUnion(initial, part.box);
  const int32_t height = initial.Height(), reach = height / 5;
  const Rect area = {initial.left, initial.top,
                     std::min(initial.right + 3 * height, images_.page.width() - 1),
                     std::min(initial.bottom + height / 4, images_.page.height() - 1)};
  // Letters may start a little before the right edge of the initial, as under an overhang. Those
  // that reach the top or bottom of the area are left out.
  const CcrResult letters = CcrExtract(
      {images_.page, area}, {.least_height = height / 5}, [&](const IpFoundComponent& found) {
        const Rect box = BoxOf(found);
        return box.left > initial.right - reach && box.top > area.top && box.bottom < area.bottom;
      });
  if (letters.size() < kFewestLetters) return false;

  int32_t nearest = area.right, tallest = 0;
  EngineVector<int32_t> feet;
  for (const CcrObject& letter : letters) {
    nearest = std::min(nearest, letter.box.left);
    tallest = std::max(tallest, letter.box.Height());
    feet.push_back(letter.box.bottom);
  }
  // The median foot, so that a comma or a descender doesn't shift the line: feet at 98, 100, 101
  // and 130 give 101.
  std::ranges::nth_element(feet, feet.begin() + std::ssize(feet) / 2);
  const int32_t below = initial.bottom - feet[feet.size() / 2];  // as the tail of a Q
  // For an initial 200 pixels high, the tallest letter needs 67, the first may start up to 40
  // after it, and the feet may lie from 10 below its foot to 50 above.
  return 3 * tallest >= height && nearest - initial.right <= reach && 20 * below >= -height &&
         4 * below <= height;
}

// Rules that lie askew aren't known as rules. A table of them holds nothing but lines of letters
// and thin strokes.
bool PictureTest::IsSlantedTable(const Rect& box, const Parts& parts,
                                 const BoxGroups& groups) const {
  constexpr size_t kLeastLetters = 20;
  const int64_t strokes = InkOf(parts.others) + parts.small.pixel_count;
  // The box is brought to page pixels, as the strokes are, and strokes may fill a twentieth of it.
  // Of 50 letters, 45 have to fit into lines.
  return groups.fitted.size() >= kLeastLetters &&
         groups.fitted.size() * 10 >= parts.letters.size() * 9 &&
         strokes * 20 <= RectArea(box) << (x_shift_ + y_shift_);
}

// Do lines of letters cover more than the rest does?
bool PictureTest::HoldsLines(const Rect& box, Parts& parts) const {
  std::optional<BoxGroups> groups = ChainLineFit(parts.letters, CurrentPage());
  // No answer from the line fit counts as lines, so Judge answers kNoPicture.
  if (!groups || IsSlantedTable(box, parts, *groups)) return true;
  for (size_t i = 0; i < parts.others.size(); ++i) {
    // Ids index the letters with the others appended below: after 40 letters, three others get 40,
    // 41 and 42. This has to come before the move, while letters.size() is still the old count.
    groups->rest.push_back(static_cast<int32_t>(parts.letters.size() + i));
  }
  std::ranges::move(parts.others, std::back_inserter(parts.letters));
  GroupImages images =
      BoxGroupImages(parts.letters, *groups, {.x_shift = -x_shift_, .y_shift = -y_shift_},
                     images_.ink, &images_.rules);
  const int32_t x = params_.resolution.x, y = params_.resolution.y;
  const auto area_of = [x, y](const Bitmap& ink) {
    // Halved once more, so x / 8 columns close gaps of half an inch. Areas then compare the space
    // that lines and rest take up, not their ink.
    Bitmap area = MaskReduced(ink);
    MorphCloseLine(area, area, x / 8);
    RunLengthCloseV(area, area, y / 8);
    return BitmapCountPixels(area);
  };
  const int64_t lines = area_of(images.fitted), rest = area_of(images.rest);
  if (lines > rest) return true;
  // Under 3 by 1.5 inches, lines need only more than a third of the rest: 100 against 250 is
  // enough here, but not in a larger box.
  const bool is_small = 2 * box.Width() < 3 * x && 4 * box.Height() < 3 * y;
  return is_small && 3 * lines > rest;
}

}  // namespace dorvane
