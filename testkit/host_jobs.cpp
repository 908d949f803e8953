/*
 * Draws the pages of the host jobs and states with each what is asked of the engine. A builder
 * draws text in points, then may change the image in pixels by adding frames, dirt or a negative,
 * and at last sets the host's zones where it needs some. The boxes of the characters must fit the
 * prepared image, so cropping moves them along, while a turn that the preparation undoes leaves
 * them alone. DrawHostJobs draws everything anew with each call.
 */
#include "testkit/host_jobs.h"

#include <utility>
#include <vector>

#include "engine/bitmap/rect_list.h"
#include "testkit/wear.h"

namespace dorvane::testkit {
namespace {

using enum PrepOption;

// Joined into one value, these make a single entry of a job's preparations, and so one call.
constexpr PrepOption kFindAll = kFindZones | kTestResolution | kFindPictures | kFindInverted;

constexpr char kStory[] =
    "The river had been low all summer, and by the end of August the ferry lay on the mud like a "
    "thing forgotten. People walked across with their shoes in their hands.";

// The four bars run along the inner sides of the box and leave the rest of it untouched, so a
// frame can be put around text that is drawn already.
void Frame(PageImage& image, const Rect& box) {
  constexpr int kLine = 3;
  const auto [left, top, right, bottom] = box;
  image.Fill({left, top, right, top + kLine});
  image.Fill({left, bottom - kLine, right, bottom});
  image.Fill({left, top, left + kLine, bottom});
  image.Fill({right - kLine, top, right, bottom});
}

// Short strokes beside and below the text, as the edge of a copied sheet leaves them.
void DirtyEdges(PageImage& image) {
  // Places count from the bottom in steps of 160 pixels. The first three strokes stand near the
  // left edge, at 12, 20 and 12; the last is 20 pixels from the right one. They grow with i % 3
  // from 4 by 40 to 14 by 74. An image lower than 640 pixels would lose the last.
  for (int i = 0; i < 4; ++i) {
    const int left = i == 3 ? image.width - 20 : 12 + 8 * (i % 2),
              top = image.height - 160 * (i + 1);
    image.Fill({left, top, left + 4 + 5 * (i % 3), top + 40 + 17 * (i % 3)});
  }
}

PageImage Negative(PageImage image) {
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) image.Set(x, y, !image.Get(x, y));
  }
  return image;
}

// A quarter turn to the left: the top right corner comes to the top left, and width and height
// change places. Turning clockwise undoes it.
PageImage TurnedLeft(const PageImage& image) {
  PageImage turned(image.height, image.width);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) turned.Set(y, image.width - 1 - x, image.Get(x, y));
  }
  return turned;
}

// The boxes move by the corner of the ink. If it starts at 30, a box from 100 on starts at 70
// afterwards. The corner has to be taken before the crop, which changes where the ink lies.
TextPage CroppedToItsText(TextPage page) {
  const Rect ink = page.image.InkBox();
  page.image = page.image.Crop(ink);
  for (TrueChar& character : page.chars) {
    Rect& box = character.box;
    box = {box.left - ink.left, box.top - ink.top, box.right - ink.left, box.bottom - ink.top};
  }
  return page;
}

// The edges of a box belong to it, hence the 1 taken off. The zone fits the image as it is at the
// time of the call, so a later crop or turn would make it wrong.
HostZone WholeOf(const TextPage& page) {
  return {{0, 0, page.image.width - 1, page.image.height - 1}};
}

HostJob FramedText() {
  HostJob job = {
      "text in a frame",
      DrawPage({.width = 320, .height = 240},
               {{.runs = {{kStory}}}, {.runs = {{kStory}}, .left = 20, .top = 90, .width = 240}}),
      {kFindAll}};
  // The frame is given in pixels and the text in points, so neither follows when the other is
  // moved. It belongs around the second block.
  Frame(job.page.image, {110, 430, 1220, 780});
  return job;
}

HostJob TickBoxes() {
  HostJob job = {"boxes to tick",
                 DrawPage({.width = 320, .height = 200},
                          {{.runs = {{"Please tick what applies to you:"}}},
                           {.runs = {{"I have lived here for years\nI have a garden or a field\n"
                                      "I have come by boat"}},
                            .left = 30,
                            .top = 24}}),
                 {kFindAll}};
  // Three boxes, at 185, 235 and 285, one for each line to tick. Their distance of 50 pixels has
  // to match that of the lines.
  for (int top = 185; top < 300; top += 50) Frame(job.page.image, {110, top, 140, top + 30});
  return job;
}

// Goods and prices are separate blocks at the same height, which makes a row of them; the prices
// end together at 300. Without a margin and cropped to the ink, the table has no paper left around
// it.
HostJob CroppedTable() {
  constexpr std::pair<const char*, const char*> kRows[] = {
      {"Apples and pears from the garden", "12.50"}, {"Bread, baked this morning", "3.20"},
      {"Cheese of the mountain farms", "18.75"},     {"Eggs, a dozen, brown or white", "4.10"},
      {"Flour, two pounds, stone ground", "2.95"},   {"Honey of the lime trees", "9.80"},
      {"Milk, whole, in glass bottles", "1.65"},     {"Potatoes, a sack of ten pounds", "6.40"}};
  std::vector<TextBlock> blocks;
  double top = 0;
  for (const auto& [goods, price] : kRows) {
    blocks.push_back({.runs = {{goods}}, .top = top});
    blocks.push_back({.runs = {{price}}, .top = top, .width = 300, .alignment = Alignment::kRight});
    top += 19;
  }
  return {
      "a table cropped to its text", CroppedToItsText(DrawPage({.margin = 0}, blocks)), {kFindAll}};
}

HostJob Rules() {
  const TextStyle underlined = {.underline = true};
  std::vector<TextBlock> blocks;
  for (int i = 0; i < 8; ++i) {
    // Eight sentences in two columns of four. The division by 2 is one of integers: sentence 5
    // stands at 190, 80. Each has an underlined word and an underlined run of spaces, which makes
    // the 16 rules that the job states.
    blocks.push_back({.runs = {{"The "},
                               {"harbour", underlined},
                               {" was "},
                               {"               ", underlined},
                               {" new"}},
                      .left = 190.0 * (i % 2),
                      .top = 40.0 * (i / 2)});
  }
  HostJob job = {"underlined words, blanks and dirt",
                 DrawPage({.width = 430, .height = 260, .margin = 40}, blocks),
                 {kFindAll},
                 {},
                 16};
  // Added after the drawing, and not counted among the rules.
  DirtyEdges(job.page.image);
  return job;
}

HostJob Columns() {
  return {"two columns",
          DrawPage({.width = 320, .height = 240},
                   {{.runs = {{std::string(kStory) + ' ' + kStory}}, .columns = 2, .gutter = 24}}),
          {kFindAll}};
}

// The preparations are two entries and so two calls, in this order. The negative has the size of
// the image it's made from, so the zone taken before still covers it.
HostJob PreparedTwice() {
  HostJob job = {"a negative, prepared twice",
                 DrawPage({.width = 320, .height = 220},
                          {{.runs = {{std::string(kStory) + ' ' + kStory, {.points = 12}}}}}),
                 {kMeasureZones, kUninvert}};
  job.zones = {WholeOf(job.page)};
  job.zones[0].form = ZoneShapeForm::kBoxes;
  job.page.image = Negative(job.page.image);
  return job;
}

// A turned page is padded to whole words of 32 pixels; this one is as large as that already.
HostJob LyingPage() {
  // At 300 dpi, 307.2 and 153.6 points are 1280 and 640 pixels, or 40 and 20 words. Both sides
  // have to be whole words, since turning swaps them. Otherwise padding could shift the text
  // against its boxes.
  HostJob job = {"a page on its side",
                 DrawPage({.width = 307.2, .height = 153.6}, {{.runs = {{kStory}}}}),
                 {kFindAll | kTurnClockwise}};
  job.page.image = TurnedLeft(job.page.image);
  return job;
}

// Its figures are printed with letters, as typewriters did.
HostJob Figures(const char* font) {
  HostJob job = {std::string("a zone of figures in ") + font,
                 DrawText("In Illinois Irene said: I will sell it if I can.\n"
                          "Is it sold? I sold oil in Iowa. SOLD. BOIL.\n"
                          "Oil will boil. I know Otto is in Oslo.\n47 I 20 O I5",
                          {.font = InstalledFont(font)}),
                 {kTestResolution}};
  const HostZone whole = WholeOf(job.page);
  // The last line is the one with the figures. Six pixels of room keep its letters whole in the
  // zone that starts here.
  const int32_t top = job.page.Boxes(&TrueChar::line).back().top - 6;
  // Both zones start as the whole page and are then cut at the same row. With the cut at 300, the
  // upper one ends at 299 and no row is read twice. Only the lower one is limited to digits.
  job.zones = {whole, {whole.box, "0123456789"}};
  job.zones[0].box.bottom = top - 1;
  job.zones[1].box.top = top;
  // The last line is drawn as "47 I 20 O I5" but has to be read as "47 1 20 0 15". The characters
  // above it are skipped, so that "Illinois" keeps its I.
  for (TrueChar& character : job.page.chars) {
    if (character.box.top < top) continue;
    if (character.code == 'I') character.code = '1';
    if (character.code == 'O') character.code = '0';
  }
  return job;
}

HostJob SlantingLines() {
  return {"slanting lines",
          Worn(DrawPage({.width = 420, .height = 120}, {{.runs = {{kStory}}}}), {.skew = 2}, 1),
          {kFindAll}};
}

// Zones are drawn around the boxes, which are no text.
HostJob FramedFields() {
  // The number of blocks so far serves as the index: fields start 130 points apart and are 120
  // wide.
  std::vector<TextBlock> blocks;
  for (const char* field : {"Smith", "Boston", "1,250.00", "7"}) {
    const auto i = static_cast<double>(blocks.size());
    blocks.push_back({.runs = {{field}}, .left = 130 * i, .width = 120});
  }
  HostJob job = {"fields in frames", DrawPage({.width = 560, .height = 60}, blocks), {}};
  for (const Rect& text : job.page.Boxes(&TrueChar::block)) {
    // The frame is 310 by 72 pixels whatever the length of its field. The zone is 5 pixels larger
    // on each side and so takes in the lines of the frame.
    const Rect frame = {text.left - 10, text.top - 12, text.left + 300, text.top + 60};
    Frame(job.page.image, frame);
    job.zones.push_back({RectGrown(frame, 5, 5)});
  }
  return job;
}

// Holds a capital within a word and a raised sign right behind figures. The zone is the host's
// own, so only the resolution is tested.
HostJob OddWords() {
  HostJob job = {"odd words", DrawText("The Bar has a getItem and 20º here."), {kTestResolution}};
  job.zones = {WholeOf(job.page)};
  return job;
}

}  // namespace

std::vector<HostJob> DrawHostJobs() {
  return {FramedText(),
          TickBoxes(),
          CroppedTable(),
          Rules(),
          Columns(),
          LyingPage(),
          PreparedTwice(),
          Figures("Liberation Serif"),
          Figures("Liberation Sans"),
          SlantingLines(),
          FramedFields(),
          OddWords()};
}

}  // namespace dorvane::testkit
