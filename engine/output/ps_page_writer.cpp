/*
 * Prints one page as PostScript into the page text buffer. Run sets the order: the prolog once per
 * document, then the scale, the structure of the page in coloured marks, and the text zone by zone
 * on top. Zone bodies are merged from line blocks and line groups by line number, and PsLineWriter
 * puts down the words. colour_ holds the text colour of the current zone, to which marks made amid
 * the text go back, and the document's primary font follows the last line written.
 */
#include "engine/output/ps_page_writer.h"

#include <algorithm>
#include <array>
#include <span>

#include "engine/document/document_queries.h"
#include "engine/document/line_groups.h"
#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/ps_emitters.h"
#include "engine/output/ps_line_writer.h"
#include "engine/output/text_encoding.h"
#include "engine/output/zone_picture.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

// The values are red, green and blue from 0 to 1. A table cell is told by its flag only when its
// kind has no colour of its own, and then shares the blue of the footers.
PsColour ZoneColour(const DocZone& zone) {
  switch (zone.kind) {
    case DocZoneKind::kHeaderLeft:
    case DocZoneKind::kHeaderCentre:
    case DocZoneKind::kHeaderRight:
      return kPsMagenta;
    case DocZoneKind::kSeparate:
      return "0.5 0.0 0.5";
    case DocZoneKind::kCaption:
      return "0.3 0.8 0.8";
    case DocZoneKind::kList:
      return kPsGreen;
    case DocZoneKind::kFooterLeft:
    case DocZoneKind::kFooterCentre:
    case DocZoneKind::kFooterRight:
      return kPsBlue;
    default:
      return zone.HasLayoutFlags(kTableCell) ? kPsBlue : kPsBlack;
  }
}

// PsZoneLabel picks the numbers behind the letters by comparing these strings, so a change here
// has to be made there too. The cell flag counts only in the default case: a kText zone with
// kTableCell is still "T" or "TV".
const char* ZoneLetters(const DocZone& zone) {
  switch (zone.kind) {
    case DocZoneKind::kText:
      return zone.HasLayoutFlags(kRuledColumns) ? "TV" : "T";
    case DocZoneKind::kCaption:
      return "C";
    case DocZoneKind::kSeparate:
      return "S";
    case DocZoneKind::kList:
      return "L";
    case DocZoneKind::kHeaderLeft:
      return "HL";
    case DocZoneKind::kHeaderCentre:
      return "HC";
    case DocZoneKind::kHeaderRight:
      return "HR";
    case DocZoneKind::kFooterLeft:
      return "FL";
    case DocZoneKind::kFooterCentre:
      return "FC";
    case DocZoneKind::kFooterRight:
      return "FR";
    default:
      return zone.HasLayoutFlags(kTableCell) ? "E" : "";
  }
}

class Writer {
 public:
  // Members are initialised in the order of their declaration, not of this list. lines_ keeps a
  // reference to encoding_ and takes page_height_, so it has to stay declared behind both.
  explicit Writer(PageDocument& document)
      : document_(document),
        page_(document.page),
        page_height_(page_.box.Down()),
        encoding_(EncodingOf(page_)),
        lines_(page_, encoding_, page_height_) {}

  void Run(int page_number) {
    document_.StartWriting();

    // The bit lives in the document, not in the writer: it is cleared here, and the next page of
    // the same document starts with its page comment.
    if ((document_.due & kPostScriptPrologDue) != 0) {
      PsPrologWrite();
      PsFontSetup();
      PsVintShowDefine();
      document_.due &= ~kPostScriptPrologDue;
    }
    PsPageComment(page_.number != 0 ? page_.number : page_number);
    // Saves the state of the interpreter before the fonts get the letters of this page. It has to
    // be paired with PsOtherLettersEnd under the same condition, ahead of showpage; restoring the
    // state leaves what is already painted.
    if (!encoding_.other_letters.empty()) PsOtherLettersBegin(encoding_.other_letters);
    PsDocumentLabel(document_.name.c_str());
    PsPageScale(page_.box, page_.size_on_paper);
    PsBoxOutline(PsBoxAt(page_.box, page_height_));
    for (const DocRuleLine& rule : page_.rule_lines) {
      if (!rule.is_in_text_zone) WriteRule(rule);
    }
    PsExtraZonesWrite();
    // The frames come out black, as colour_ has its first value until the zone bodies are written.
    for (const DocZone& zone : page_.zones) {
      if (zone.table == nullptr) continue;
      PsZoneFrame(PsBoxAt(zone.box, page_height_), zone.borders, colour_);
    }
    // Later paint covers earlier paint in PostScript, so the text goes last to stay readable over
    // marks and pictures.
    for (DocZone& zone : page_.zones) PsZoneBodyWrite(zone);
    if (!encoding_.other_letters.empty()) PsOtherLettersEnd();
    PsShowpage();
  }

 private:
  void WriteRule(const DocRuleLine& rule) const;
  void PsExtraZonesWrite() const;
  bool PsZonePicture(const DocExtraZone& zone) const;
  void PsZoneMarkers(const DocZone& zone) const;
  void PsZoneLabel(const DocZone& zone, const PsPoint& place) const;
  void PsZoneColumns(const DocZone& zone, const PsPoint& place) const;

  void PsZoneBodyWrite(DocZone& zone);
  const DocLine& WriteBlock(const LineBlock& block);
  const DocLine& WriteGroup(const LineGroup& group);

  // For marks between pieces of text. PsLineWrite is not told a colour, so the zone's colour has
  // to be current again when the mark is done.
  template <typename Mark>
  void InColour(PsColour colour, Mark mark) const {
    PsSetColour(colour);
    mark();
    PsSetColour(colour_);
  }

  PageDocument& document_;
  DocPage& page_;
  const int32_t page_height_;
  const TextEncoding encoding_;
  PsColour colour_ = kPsBlack;  // of the text
  PsLineWriter lines_;
};

// ---- The structure of the page ----

void Writer::WriteRule(const DocRuleLine& rule) const {
  // The line goes back half its length from the centre and then forward by all of it, so an odd
  // length loses nothing to the division. A length of 353 gives 100 units: around a centre at 566
  // it runs from 516 to 616.
  const int32_t length = PsUnits(rule.length);
  PsPoint start = PsPointAt(rule.centre_x, rule.centre_y, page_height_);
  (rule.is_horizontal ? start.x : start.y) -= length / 2;
  PsPoint end = start;
  (rule.is_horizontal ? end.x : end.y) += length;
  PsRuleLine(start, end, PsUnits(rule.thickness));
}

// With the setting on, pictures take the place of the yellow outlines, even when none can be had.
// The first zone without a picture ends the loop, and the zones behind it get none.
void Writer::PsExtraZonesWrite() const {
  for (const DocZone& zone : page_.zones) PsZoneMarkers(zone);
  if (SettingGet(Setting::kPsZonePictures) != 0) {
    if (!ZonePicturesAreAvailable()) return;
    for (const DocExtraZone& zone : page_.extra_zones) {
      if (!PsZonePicture(zone)) return;
    }
    return;
  }
  for (const DocExtraZone& zone : page_.extra_zones) {
    InColour(kPsYellow, [&] {
      PsBoxOutline(PsBoxAt(zone.box, page_height_));
      PsBoxOutline(PsBoxAt(zone.working_box, page_height_));
    });
  }
}

// Nothing is printed before the picture's size is known, so a false result leaves no half-written
// image in the page.
bool Writer::PsZonePicture(const DocExtraZone& zone) const {
  ZonePicture picture(zone.id, PictureCompression::kPackedRows);
  const PictureInfo* const info = picture.Info();
  if (info == nullptr) return false;
  PsImageMask(*info, PsPointAt(zone.box.left, zone.box.bottom, page_height_));
  // The interpreter takes whatever follows for rows until it has them all.
  std::array<uint8_t, 4096> block;
  // The product is taken in 64 bits, as width times height may not fit in 32. With 100 bytes in a
  // row and 50 rows, 5000 are missing: one block of 4096 and one of 904.
  for (int64_t missing = int64_t{info->bytes_per_row} * info->height; missing > 0;) {
    const auto wanted = static_cast<int32_t>(std::min<int64_t>(missing, block.size()));
    uint32_t count = picture.Read(block.data(), 1, wanted);
    // A read that yields nothing is replaced by as many zero bytes as were wanted, so the loop
    // ends and the image gets exactly the number of bytes that its header announces.
    if (count == 0) {
      block.fill(0);
      count = static_cast<uint32_t>(wanted);
    }
    PsImageHexData(std::span(block).first(count));
    missing -= count;
  }
  PsImageMaskEnd();
  return true;
}

void Writer::PsZoneMarkers(const DocZone& zone) const {
  const PsBox box = PsBoxAt(zone.box, page_height_);
  const auto mark_corner = [](const PsPoint& corner, int side) {
    PageTextPut("\n1 setlinewidth\n");
    PsLabelFont();
    PageTextPut("\n");
    PsMoveTo(corner);
    // Draws along the x axis, goes back to the corner and draws along y in the opposite sense.
    // With 6 the arms run right and down from the top left corner, with -6 left and up from the
    // bottom right one.
    PageTextPrint("%d 0 rlineto\n%d 0 rmoveto\n0 %d rlineto\nstroke\n", side, -side, -side);
  };
  PsSetColour(kPsGreen);
  mark_corner(box.top_left, 6);
  mark_corner(box.bottom_right, -6);
  PsZoneLabel(zone, box.top_left);
  PsSetColour(colour_);
}

// A text zone with order 2 and id 5 in the first column reads "2-5T1", and "2-5T1#3" if it starts
// a group of three columns. A cell in row 0 and columns 1 to 2 reads "2-5Er00c12". The column
// lines are drawn first, because they change the colour and the current point.
void Writer::PsZoneLabel(const DocZone& zone, const PsPoint& place) const {
  const bool starts_group = zone.HasLayoutFlags(kGroupStart);
  const bool is_caption = zone.kind == DocZoneKind::kCaption;
  if (starts_group && !zone.columns.empty() && !is_caption) PsZoneColumns(zone, place);

  PsSetColour(kPsOrange);
  PageTextPut("\n1 setlinewidth\n");
  PsLabelFont();
  PageTextPut("\n");
  PsMoveTo({place.x, place.y + 2});
  // ZoneLetters returns literals, so data() ends in a zero byte as %s needs.
  const std::string_view letters = ZoneLetters(zone);
  PageTextPrint("(%d-%d%s", zone.order, zone.id, letters.data());
  if (letters == "E") {
    PageTextPrint("r%d%dc%d%d", zone.first_row, zone.last_row, zone.first_column, zone.last_column);
  } else if (letters == "T" || letters == "TV" || letters == "L") {
    PageTextPrint("%d", zone.column_number + 1);
  }
  if (starts_group) PageTextPrint("#%d", is_caption ? 0 : zone.column_count);
  PageTextPut(") show\n");
}

// Each column gets a red line at its start and a green one at its end, from the zone's top down to
// the bottom of the group. The colour may follow the path, since it counts only at the stroke.
void Writer::PsZoneColumns(const DocZone& zone, const PsPoint& place) const {
  const int32_t bottom = PsUnits(page_height_) - PsUnits(zone.group_bottom);
  const auto draw = [&](int32_t position, PsColour colour) {
    const int32_t x = PsUnits(position);
    PageTextPrint("\nnewpath\n\n%d %d moveto\n%d %d lineto\n", x, place.y, x, bottom);
    PsSetColour(colour);
    PageTextPut("stroke\n");
  };
  PageTextPut("\n1 setlinewidth\n");
  PsSetColour(kPsGreen);
  for (const DocSpan& column : zone.columns) {
    draw(column.start, kPsRed);
    draw(column.end, kPsGreen);
  }
  PageTextPut("\n");
}

// ---- The text ----

void Writer::PsZoneBodyWrite(DocZone& zone) {
  lines_.StartZone(zone);
  colour_ = ZoneColour(zone);
  PsSetColour(colour_);

  DocLine* line = DocLineFirstActive(zone);
  const std::span<LineBlock* const> blocks = zone.blocks != nullptr
                                                 ? std::span<LineBlock* const>(zone.blocks->blocks)
                                                 : std::span<LineBlock* const>();
  // The end mark is placed relative to the current point, which only a written line leaves behind,
  // so an empty zone has to leave before it.
  if (line == nullptr && blocks.empty()) return;
  auto block = blocks.begin();
  while (line != nullptr || block != blocks.end()) {
    const bool is_block =
        block != blocks.end() && (line == nullptr || line->number >= (*block)->first_line->number);
    if (is_block) {
      document_.primary_font = WriteBlock(**block++).main_font;
    } else {
      // The group may end before its last member; the search goes on from the line that WriteGroup
      // returns.
      const DocLine& last = WriteGroup(*LineGroupAtLine(*line, ParagraphKind::kNormal));
      document_.primary_font = last.main_font;
      line = DocLineNextActive(last);
    }
  }
  if (zone.HasLayoutFlags(kFlowsOn)) InColour(kPsRed, PsZoneEndMark);
}

// Goes through all lines of the block, active or not, and labels each one at its end.
const DocLine& Writer::WriteBlock(const LineBlock& block) {
  for (DocLine* line = block.first_line; line != nullptr && line->number <= block.last_line->number;
       line = DocLineNext(*line)) {
    lines_.PsLineWrite(*line, &block);
    InColour(kPsMagenta, [&] { PsBlockMarker(block.description->id); });
  }
  return *block.last_line;
}

// Writes up to the line of the group's first member only and then sets a single mark. The return
// value tells the caller how far it came.
const DocLine& Writer::WriteGroup(const LineGroup& group) {
  const LineGroupMember& member = *group.members;
  for (DocLine* line = group.first_line; line != nullptr && line->number <= member.line->number;
       line = DocLineNextActive(*line)) {
    lines_.PsLineWrite(*line, nullptr);
  }
  const PpdRecord& paragraph = *member.paragraph;
  InColour(kPsRed, [&] { PsGroupMarker(paragraph.id, paragraph.kind == ParagraphKind::kCentred); });
  return *member.line;
}

}  // namespace

// The writer lives for one page, so the encoding is worked out anew each time.
void PsPageWriter(int page_number) {
  Writer(CurrentDocument()).Run(page_number);
}

}  // namespace dorvane
