/*
 * Writes a recognized line as PostScript, one run at a time: a move to its start, a font where one
 * is due, then its characters or a picture of the word as printed. Pictures stand in for doubtful
 * words and for lines with letters that the encoding lacks. Where no picture can be had, the text
 * is written after all.
 */
#include "engine/output/ps_line_writer.h"

#include <algorithm>

#include "engine/document/document_queries.h"
#include "engine/output/page_picture.h"
#include "engine/output/printed_word.h"
#include "engine/output/ps_emitters.h"
#include "engine/output/standard_fonts.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Words below it are pictures when pictures are wanted.
constexpr int32_t kReadable = 151;

// The leader that leads to the next column of a block is often read as part of the word before.
int32_t LastWithoutLeader(const TextRun& run, const LineBlock& block) {
  const int column = BlockColumnAtWhite(run.after, *run.line, block);
  if (column < 0) return run.last;
  const BlockColumn& next = block.columns[static_cast<size_t>(column)];
  const auto is_leader = [&](int32_t position) {
    const uint8_t code = run.line->zone->characters[static_cast<size_t>(position)].code;
    // Code 0 is ruled out first, so that a leader field of 0 matches nothing.
    return code != 0 && (code == next.leader || code == next.second_leader);
  };
  // If the whole run consists of leaders, this ends at first - 1, an empty range.
  int32_t last = run.last;
  while (last >= run.first && is_leader(last)) --last;
  return last;
}

}  // namespace

PsLineWriter::PsLineWriter(const DocPage& page, const TextEncoding& encoding, int32_t page_height)
    : page_(page),
      encoding_(encoding),
      page_height_(page_height),
      fits_text_(SettingGet(Setting::kPsFitText) != 0),
      word_pictures_(SettingGet(Setting::kPsWordPictures) != 0) {}

void PsLineWriter::PsLineWrite(const DocLine& line, const LineBlock* block) {
  if (line.IsDeleted()) return;
  // One missing letter turns all runs of the line into pictures, whatever their confidence.
  const bool shows_print = HasMissingLetters(line, encoding_);
  for (TextRuns runs(page_, line); !runs.IsAtEnd(); runs.Next()) {
    TextRun run = *runs;
    PsMoveTo(PsPointAt(run.left, run.baseline, page_height_));
    // Without a font here, the one selected before stays in force.
    if (const DocFont* font = fonts_.FontFrom(run.first)) PsFontSelect(PsFontOf(*font));
    if (block != nullptr && run.after != nullptr) run.last = LastWithoutLeader(run, *block);
    // A confidence of 150 gives a picture, 151 gives text.
    const bool is_picture = shows_print || (word_pictures_ && run.Word().confidence < kReadable);
    if (!is_picture || !WritePicture(run)) PsRunWrite(run);
    // Fitted texts and pictures leave the current point where they began.
    const bool is_end = run.after == nullptr && (fits_text_ || is_picture);
    // Only the last run needs this, as every other is followed by the next one's move. What is
    // drawn at the current point afterwards then starts at the line's end.
    if (is_end) PsMoveTo(PsPointAt(run.right, run.baseline, page_height_));
  }
}

void PsLineWriter::PsRunWrite(const TextRun& run) {
  TextRunCodes(run, codes_);
  if (codes_.empty()) return;
  PsRunOpen();
  for (const TextCode& code : codes_) PutStringCharacter(code.code);

  // Only what has a width can be fitted into one.
  const bool has_ink = std::ranges::any_of(codes_, [this](const TextCode& code) {
    // The default font serves for measuring, since only zero or not matters. VintShow would divide
    // by zero for a run of blanks.
    return StdFontWidth(StandardFont(), encoding_.like[code.code]) != 0;
  });
  // The edges are compared in whole points: 1000 and 1002 both become 283, which leaves no width
  // to fit into, so such a run is shown as it is.
  if (fits_text_ && has_ink && PsUnits(run.right) > PsUnits(run.left)) {
    PsRunCloseFitted(PsUnits(run.right));
  } else {
    PsRunClose();
  }
}

bool PsLineWriter::WritePicture(const TextRun& run) const {
  const std::optional<PrintedWord> word = PrintedWordOf(run);
  // Nothing has been written yet, so the caller can still put text at the same point.
  if (!word) return false;
  const PageRecord& image = CurrentPage();
  // Rows are padded to whole bytes: 13 pixels take (13 + 7) / 8 = 2.
  EngineVector<uint8_t> rows(static_cast<size_t>((word->box.Width() + 7) / 8 * word->box.Height()));
  MemStream stream(rows);
  PictureInfo picture = {.width = word->box.Width(),
                         .height = word->box.Height(),
                         .x_resolution = image.x_resolution,
                         .y_resolution = image.y_resolution};
  PdfPictureData(word->box, stream, {}, picture.bytes_per_row);
  PsImageMask(picture, PsPointAt(word->left, word->bottom, page_height_));
  PsImageHexData(rows);
  PsImageMaskEnd();
  return true;
}

}  // namespace dorvane
