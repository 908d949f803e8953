#include "host/document_output.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "engine/api/page_text.h"
#include "engine/api/session.h"
#include "engine/classify/code_page_table.h"
#include "engine/document/bold_entries.h"
#include "engine/document/even_fonts.h"
#include "engine/document/page_document.h"
#include "engine/output/html_parts.h"
#include "engine/output/pdf_document.h"
#include "engine/output/text_encoding.h"
#include "engine/runtime/settings.h"
#include "host/engine_start.h"
#include "host/fault_guard.h"
#include "host/streams.h"

namespace dorvane {
namespace {

constexpr std::string_view kHtmlEnd = "</BODY>\n</HTML>\n";

bool GetText(EngineStream& stream, OutputFormat format, int page = 1) {
  return D_GetPageText(stream, {.format = format, .page = page}) > 0 && PageTextPending() == 0;
}

// As the host has them, or else as they were read.
bool WritePdfPictures(const std::vector<DocumentPicture>& pictures, EngineStream& stream) {
  if (pictures.empty()) return PdfPagePicturesWrite(stream) == 0;
  return std::ranges::all_of(pictures, [&stream](const DocumentPicture& picture) {
    std::vector<uint8_t> jpeg = picture.file.jpeg;
    MemStream encoded(jpeg, jpeg.size());
    return PdfImageFromStream(encoded, picture.info, stream) == 0;
  });
}

}  // namespace

HostResult DocumentOutput::WritePage(std::string_view text, bool is_new_session,
                                     PagePictures* host) {
  is_lost_ = is_lost_ || (format_ == DocumentFormat::kPdf && page_count_ > 0 && is_new_session);
  if (is_lost_) return Fail("the engine broke off, and the PDF with it");

  HostStream stream(stream_);
  bool is_written = false;
  switch (format_) {
    case DocumentFormat::kVeld:
      stream_ << text;
      is_written = true;
      break;
    case DocumentFormat::kPostScript:
      SettingSet(Setting::kPsFitText, 1);
      SettingSet(Setting::kPsZonePictures, 1);
      EvenOutFonts(CurrentDocument());
      is_written = GetText(stream, OutputFormat::kPostScript, page_count_ + 1);
      break;
    case DocumentFormat::kPdf:
      EvenOutFonts(CurrentDocument());
      is_written = WritePdfPage(PicturesFrom(host));
      is_lost_ = !is_written;
      break;
    case DocumentFormat::kHtml:
      EvenOutFonts(CurrentDocument());
      PartBoldEntries(CurrentDocument().page);
      is_written = WriteHtmlPage(PicturesFrom(host));
      break;
  }
  stream_.flush();
  ++page_count_;
  return is_written && stream_ ? HostResult::kOk : Fail("can't write the document");
}

// Pictures that the host can't show are no reason to lose the page, but are missed.
std::vector<DocumentPicture> DocumentOutput::PicturesFrom(PagePictures* host) try {
  return host != nullptr ? PicturesOfPage(*host) : std::vector<DocumentPicture>();
} catch (const std::exception&) {
  problem_ = "pictures of the page are missing; perhaps there is too little memory";
  return {};
}

HostResult DocumentOutput::Finish() {
  auto result = HostResult::kPageTextFailed;
  const WorkEnd end = RunGuarded([&] {
    result = WriteEnd();
    EndSession();
  });
  if (end == WorkEnd::kDone) return result;
  AbandonEngine(end);
  return Fail("the document is not complete");
}

HostResult DocumentOutput::WriteEnd() {
  if (html_code_page_ != nullptr) {
    stream_ << kHtmlEnd << std::flush;
    return stream_ ? HostResult::kOk : Fail("can't write the document");
  }
  if (format_ != DocumentFormat::kPdf || page_count_ == 0) return HostResult::kOk;
  HostStream stream(stream_);
  const bool is_written = !is_lost_ && PdfDocumentEnd(stream) == 0;
  stream_.flush();
  return is_written && stream_ ? HostResult::kOk : Fail("the PDF is not complete");
}

HostResult DocumentOutput::Fail(std::string_view problem) {
  problem_ = problem;
  return HostResult::kPageTextFailed;
}

// A page without any zone has no text that could be written.
bool DocumentOutput::WritePdfPage(const std::vector<DocumentPicture>& pictures) {
  HostStream stream(stream_);
  const bool has_text = !CurrentDocument().page.zones.IsEmpty();
  return PdfDocumentBegin(stream, page_count_ > 0 ? PdfStart::kPage : PdfStart::kFile) == 0 &&
         (!has_text || GetText(stream, OutputFormat::kPdf)) && WritePdfPictures(pictures, stream) &&
         PdfPageResourcesWrite(stream) == 0;
}

// Tables without a border arrange text. Those with space between their cells are text columns; a
// column by itself leaves room for a headline that is a little wider here than in print. Those
// without a width have a printed line in each row, which may be wider here than its columns, and
// even than the window.
constexpr std::string_view kPageStyles =
    "TABLE[border=\"0\"] { border-collapse: separate }\n"
    "TABLE[border=\"0\"], TABLE[border=\"0\"] > * > TR > TD { border-style: none }\n"
    "TABLE[cellspacing=\"10\"] > * > TR > TD:only-child > DIV { margin-right: -10% }\n"
    "TABLE[border=\"0\"][cellspacing=\"0\"]:not([style]) { width: max-content }\n"
    "TABLE[border=\"0\"][cellspacing=\"0\"] TD { box-sizing: border-box }\n"
    "TABLE[border=\"0\"][cellspacing=\"0\"]:not([style]) TD { white-space: nowrap; "
    "padding-right: 4pt }\n";

// The document may know fonts better from page to page, so each page has a style sheet of its own.
void WritePageStyles(std::string_view styles, const std::string& page, std::ostream& stream) {
  stream << "<STYLE TYPE=\"text/css\">\n<!--\n";
  if (const double size = CurrentDocument().page.size_on_paper; size != 1) {
    stream << '.' << page << " { zoom: " << std::lround(100 * size) << "% }\n";
  }
  for (size_t end; !styles.empty(); styles.remove_prefix(end)) {
    end = styles.find("}\n") + 2;
    stream << '.' << page << ' ' << styles.substr(0, end);
  }
  stream << "-->\n</STYLE>\n";
}

// The first line of the page's text.
std::string HtmlTitle() {
  std::string title;
  for (const char code : CurrentDocument().html.pages.back().title) {
    HtmlCharAppend(title, static_cast<uint8_t>(code));
  }
  return title;
}

// The document names the code page of its first page. Letters that it hasn't at the same places are
// told by number.
std::string HtmlInCodePage(std::string_view html, const CodePage& code_page) {
  const TextEncoding encoding = EncodingOf(CurrentDocument().page);
  std::string text;
  for (const char byte : html) {
    const auto code = static_cast<uint8_t>(byte);
    const char16_t letter = encoding.letters[code];
    if (letter == 0 || letter == (code < 0x80 ? code : code_page.upper_half[code - 0x80])) {
      text += byte;
    } else {
      text += "&#" + std::to_string(letter) + ';';
    }
  }
  return text;
}

std::string Base64(std::span<const uint8_t> bytes) {
  constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string text;
  text.reserve(bytes.size() / 3 * 4 + 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t count = std::min<size_t>(bytes.size() - i, 3);
    uint32_t group = 0;
    for (size_t k = 0; k < 3; ++k) group = group << 8 | (k < count ? bytes[i + k] : 0U);
    for (size_t k = 0; k < 4; ++k) {
      text += k <= count ? kDigits[group >> (18 - 6 * k) & 63] : '=';
    }
  }
  return text;
}

// The writer names files of a series. This document is a single file, which holds its pictures.
std::string PictureName(size_t index) {
  return "picture" + std::to_string(index);
}

void NamePictures(const std::vector<DocumentPicture>& pictures) {
  for (size_t i = 0; i < pictures.size(); ++i) pictures[i].zone->name = PictureName(i).c_str();
}

std::string ImageTag(const DocumentPicture& picture) {
  const int32_t points = picture.info.width * 72 / picture.info.x_resolution;
  std::string tag = "<IMG SRC=\"data:image/jpeg;base64," + Base64(picture.file.jpeg) +
                    "\" STYLE=\"width:" + std::to_string(points) + "pt";
  if (picture.side == PictureSide::kLeft) tag += "; float:left; margin-right:8pt";
  if (picture.side == PictureSide::kRight) tag += "; float:right; margin-left:8pt";
  return tag + "\">";
}

// Text runs around a picture that stands in its first paragraph.
void PutPicturesIn(const std::vector<DocumentPicture>& pictures, std::string& html) {
  for (size_t i = 0; i < pictures.size(); ++i) {
    const size_t name = html.find('/' + PictureName(i) + ".jpg\"");
    if (name == std::string::npos) continue;
    size_t place = html.rfind('<', name);
    html.erase(place, html.find('>', name) + 1 - place);
    if (pictures[i].side != PictureSide::kNone) {
      const size_t paragraph = html.find("<DIV", place);
      if (paragraph != std::string::npos) place = html.find('>', paragraph) + 1;
    }
    html.insert(place, ImageTag(pictures[i]));
  }
}

// Of what the page writer makes, only the first page's head is needed.
bool DocumentOutput::WriteHtmlPage(const std::vector<DocumentPicture>& pictures) {
  CIoBufferObj page, styles;
  NamePictures(pictures);
  if (!GetText(page, OutputFormat::kHtml109)) return false;
  HtmlStyleSheetWrite(styles);
  std::string text(page.written());
  text.insert(text.find("</TITLE>"), HtmlTitle());
  const CodePage* code_page = html_code_page_;
  if (code_page == nullptr) code_page = FindCodePage(CurrentDocument().html.code_page);
  text = HtmlInCodePage(text, *code_page);
  PutPicturesIn(pictures, text);
  const size_t body = text.find('\n', text.find("<BODY")) + 1;
  if (html_code_page_ == nullptr) {
    const size_t link = text.find("<LINK REL=STYLESHEET");
    const size_t rest = text.find('\n', link) + 1;
    stream_ << text.substr(0, link) << "<STYLE TYPE=\"text/css\">\n<!--\n"
            << kPageStyles << "-->\n</STYLE>\n"
            << text.substr(rest, body - rest);
    html_code_page_ = code_page;
  }
  const std::string name = 'p' + std::to_string(page_count_ + 1);
  WritePageStyles(styles.written(), name, stream_);
  stream_ << "<DIV CLASS=" << name << ">\n"
          << text.substr(body, text.rfind(kHtmlEnd) - body) << "</DIV>\n";
  return true;
}

}  // namespace dorvane
