/*
 * Writes the lines of a zone word by word, as scaled text with underlines and, where wanted,
 * pictures over hidden text. PdfLineWrite walks the runs of a line, selects fonts and decides on
 * pictures; PdfRunWrite places one run and collects its underlines. Attribute events are consumed
 * in step with the characters through event_, while the underline and rise states live on from
 * line to line. Callers must have a text object open: underlines and pictures close it for a
 * moment and open it again.
 */
#include "engine/output/pdf_line_writer.h"

#include <algorithm>
#include <optional>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/output/page_picture.h"
#include "engine/output/page_text_buffer.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int32_t kRise = 5;  // points
constexpr int32_t kUnstretched = 100 * 100;

// In short lines. Readers want both characters of the end mark in the same one.
void PdfRawBytes(std::span<const uint8_t> text) {
  // The lines hold 32 characters at first and 31 after that. If the end mark would be split, with
  // its ~ at index 31 and its > at 32, the line stops after 31 characters and both go to the next
  // one.
  constexpr size_t kFirstLine = 32, kOtherLines = 31;
  size_t room = kFirstLine;
  while (text.size() > room) {
    const size_t count = text[room] == '>' && text[room - 1] == '~' ? room - 1 : room;
    PageTextPut({reinterpret_cast<const char*>(text.data()), count});
    PageTextPut("\n");
    text = text.subspan(count);
    room = kOtherLines;
  }
  // No line break follows, as PdfInlineImageEnd begins with one.
  PageTextPut({reinterpret_cast<const char*>(text.data()), text.size()});
}

}  // namespace

// Text that is too wide shrinks by the plain ratio: 60 into 48 gives 80 %. Text that is too narrow
// gets 200 % less the inverse ratio: 60 into 75 gives 200 - 80 = 120 %, so that even a very short
// text is not stretched beyond 200 %. A width below 1 or a result that rounds to nothing leaves
// the text as it is. Both divisors are at least 1 here.
int32_t PdfFitPercent(int32_t width, int32_t natural) {
  if (width < 1 || natural == width) return kUnstretched;
  const int64_t percent =
      natural > width ? (natural / 2 + int64_t{width} * kUnstretched) / natural
                      : 2 * kUnstretched - (width / 2 + int64_t{natural} * kUnstretched) / width;
  return percent < 1 ? kUnstretched : static_cast<int32_t>(percent);
}

// Settings are read once, so a change has no effect on a writer that exists already. The page is
// kept by reference and must outlive the writer.
PdfLineWriter::PdfLineWriter(const DocPage& page, int32_t page_height, bool as_printed)
    : page_(page),
      encoding_(EncodingOf(page)),
      page_height_(page_height),
      as_printed_(as_printed),
      lowest_confidence_(SettingGet(Setting::kPdfWordPictures)),
      unverified_as_pictures_(SettingGet(Setting::kPdfUnverifiedWordPictures) != 0),
      marked_as_pictures_(SettingGet(Setting::kPdfMarkedWordPictures) != 0) {}

void PdfLineWriter::StartZone(const DocZone& zone) {
  fonts_.StartZone(zone);
  // An underline that was never closed ends with its zone.
  is_underlined_ = false;
}

void PdfLineWriter::PdfLineWrite(const DocLine& line, bool is_hidden) {
  if (is_hidden) PdfRenderMode(true);
  const bool shows_print = as_printed_ && HasMissingLetters(line, encoding_);
  // Events left over from the line before are dropped here, which is why the last run of a line
  // applies those behind it.
  event_ = line.events.first;
  for (TextRuns runs(page_, line); !runs.IsAtEnd(); runs.Next()) {
    const TextRun& run = *runs;
    if (const DocFont* font = fonts_.FontFrom(run.first)) {
      // Must be set before PdfRunWrite, which measures the text in this font. Without a new font
      // the last one stays.
      font_ = PdfFontOf(*font);
      PdfFontSelect(font_);
    }
    std::optional<PrintedWord> picture;
    // A hidden line gets no pictures; the return to visible text after a picture would uncover the
    // rest of it.
    if (!is_hidden && (shows_print || IsPicture(run.Word()))) picture = PrintedWordOf(run);
    if (picture) PdfRenderMode(true);
    PdfRunWrite(run);
    if (!picture) continue;
    PdfRenderMode(false);
    WritePicture(*picture);
  }
  if (is_hidden) PdfRenderMode(false);
}

// Low confidence is enough by itself. The two settings look at bits of the mark, and a negative
// mark counts for neither.
bool PdfLineWriter::IsPicture(const DocWord& word) const {
  constexpr int32_t kVerified = 1, kMarked = 1 << 23;
  if (!as_printed_) return false;
  if (word.confidence < lowest_confidence_) return true;
  if (word.mark < 0) return false;
  return (unverified_as_pictures_ && (word.mark & kVerified) == 0) ||
         (marked_as_pictures_ && (word.mark & kMarked) != 0);
}

// Font widths are thousandths of the font size: two characters of 600 at size 10 make 1200 * 10 *
// 100 / 1000 = 1200, or 12 points.
int32_t PdfLineWriter::TextWidth(std::span<const TextCode> codes) const {
  int64_t thousandths = 0;
  for (const TextCode& code : codes) thousandths += StdFontWidth(font_, encoding_.like[code.code]);
  return static_cast<int32_t>(thousandths * font_.size * kPdfPoint / 1000);
}

void PdfLineWriter::PdfRunWrite(const TextRun& run) {
  TextRunCodes(run, codes_);
  const PdfPoint place = PdfPointAt(run.left, run.baseline, page_height_);
  const int32_t percent = PdfFitPercent(PdfUnits(run.right - run.left), TextWidth(codes_));
  // Where the character at this index begins on the page, with the scaling applied.
  const auto place_of = [&](size_t index) {
    const int64_t width = TextWidth(std::span(codes_).first(index));
    return place.x + static_cast<int32_t>(width * percent / kUnstretched);
  };
  // Events up to the first character come before the parenthesis opens, so they split no string.
  ApplyEvents(run.first, false);
  if (!codes_.empty()) {
    PdfTextMatrix(place);
    if (percent != kUnstretched) PdfHorizScale(percent);
    PdfRunOpen();
  }

  // Underscores bring their own line, and opening punctuation stands before the underlined text.
  underlines_.clear();
  bool has_line = false;
  for (size_t i = 0; i < codes_.size(); ++i) {
    const auto [code, position] = codes_[i];
    ApplyEvents(position, true);
    // Only at the start of a run, and not if the underline already comes in through the gap before
    // it.
    const bool opens_word =
        i == 0 && !IsUnderlineGap(run.before) && CharClassTest(code, kPunctuation);
    const bool needs_line = is_underlined_ && code != '_' && !opens_word;
    // The end is provisional. It is set where the line stops, or behind the loop if it reaches the
    // end of the run.
    if (needs_line && !has_line) underlines_.push_back({place_of(i), place.x});
    if (!needs_line && has_line) underlines_.back().end = place_of(i);
    has_line = needs_line;
    PutStringCharacter(code);
  }
  if (!codes_.empty()) {
    // A gap may be too narrow for readers to find the words by their places.
    if (run.after != nullptr) PageTextPutByte(' ');
    PdfRunClose();
    if (percent != kUnstretched) PdfHorizScale(kUnstretched);
  }
  if (has_line) {
    const WhiteMarkup* gap = run.after;
    // Carries the line to the start of the next word: a word that ends at 393, with an underlined
    // gap of 353, gives 746, or 211.33 points.
    const int32_t through_gap = IsUnderlineGap(gap) ? gap->end - gap->start : 0;
    underlines_.back().end = PdfUnits(run.right + through_gap);
  }
  // A token that ends an underline may stand behind the last character. Without this step the next
  // line would begin underlined.
  if (run.after == nullptr) ApplyEvents(run.line->last_position + 1, false);

  if (!as_printed_ || underlines_.empty()) return;
  constexpr int32_t kBelowBaseline = 2 * kPdfPoint;
  const int32_t y = place.y - kBelowBaseline;
  // The next run sets its own matrix, so nothing is lost when the text object ends here.
  PdfTextEnd();
  for (const Underline& line : underlines_) PdfRuleLine({line.start, y}, {line.end, y}, kPdfPoint);
  PdfTextBegin();
}

// `is_open`: within the parentheses of a text.
void PdfLineWriter::ApplyEvents(int32_t position, bool is_open) {
  // A change of rise can't stand inside a string, so an open one is closed and continued: (a) Tj,
  // 5 Ts, (2) Tj.
  const auto set_rise = [&](bool& state, int32_t points) {
    state = !state;
    if (is_open) PdfRunClose();
    PdfTextRise(state ? points : 0);
    if (is_open) PdfRunOpen();
  };
  // Each event is a toggle and must be applied once, so event_ moves on past it. The loop stops at
  // the first event further on, which requires them in order of position.
  for (; event_ != nullptr && event_->position <= position; event_ = event_->next) {
    if (event_->tag == 'U') is_underlined_ = !is_underlined_;
    if (event_->tag == 'S') set_rise(is_raised_, kRise);
    if (event_->tag == 'B') set_rise(is_lowered_, -kRise);
  }
}

void PdfLineWriter::WritePicture(const PrintedWord& word) const {
  const PageRecord& image = CurrentPage();
  const int32_t width = word.box.Width(), height = word.box.Height();
  // Rows are padded to whole bytes. ASCII85 makes 5 characters of 4 bytes, so twice the size
  // leaves room, and the 8 serve tiny pictures: 10 by 10 pixels are 20 bytes, or 25 characters, in
  // a buffer of 48.
  EngineVector<uint8_t> text(2 * static_cast<size_t>((width + 7) / 8 * height) + 8);
  MemStream stream(text);
  int32_t bytes_per_row = 0;
  const int size =
      PdfPictureData(word.box, stream, {.is_ascii85 = true, .is_inverted = true}, bytes_per_row);
  PdfTextEnd();
  PdfInlineImageBegin({width, height, image.x_resolution, image.y_resolution},
                      PdfPointAt(word.left, word.bottom, page_height_));
  // A negative size counts as no data, but the image's begin and end are written all the same.
  PdfRawBytes(std::span(text).first(static_cast<size_t>(std::max(size, 0))));
  PdfInlineImageEnd();
  PdfTextBegin();
}

}  // namespace dorvane
