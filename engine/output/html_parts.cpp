/*
 * Builds the HTML that surrounds a page's text, and the style sheet and index that serve a whole
 * series. Page parts go straight into the page-text buffer in the order of the calls, so what one
 * call opens a later one has to close. The two series files are put together as strings from the
 * current document and written to the caller's stream. Both ways share the charset line and the
 * escaping of characters. Classes in the style sheet are numbered by font index, which is how tags
 * in the page text refer to them.
 */
#include "engine/output/html_parts.h"

#include "engine/document/page_document.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/plain_text_characters.h"
#include "engine/output/ps_emitters.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// The result owns its text, so parts may be views of temporaries such as std::to_string(12): those
// live until the full expression with the call ends.
std::string Joined(std::initializer_list<std::string_view> parts) {
  std::string text;
  for (const std::string_view part : parts) text += part;
  return text;
}

// Nothing is formatted here, so a percent sign in a folder or file name stays as it is.
void Put(std::initializer_list<std::string_view> parts) {
  for (const std::string_view part : parts) PageTextPut(part);
}

// Browsers read the bytes that HtmlCharAppend copies unchanged by this charset, so the code page
// has to be that of the text. 1252 gives windows-1252.
std::string ContentType(int32_t code_page) {
  return Joined({"<META HTTP-EQUIV=\"Content-Type\" CONTENT=\"text/html; charset=windows-",
                 std::to_string(code_page), "\">\n"});
}

// Leaves both the SCRIPT element and the HTML comment in it open. The caller adds its own
// condition on isIE4 and isNS5, then closes the two.
void PutBrowserTest() {
  PageTextPut(
      "<SCRIPT type=\"text/JavaScript\">\n"
      "<!-- detect if HTML 4.0 browser \n\n"
      "var isIE4 = (navigator.appName == \"Microsoft Internet Explorer\" &&\n"
      "      parseInt(navigator.appVersion) >= 4)\n"
      "var isNS5 = (navigator.appName == \"Netscape\" &&\n"
      "      parseInt(navigator.appVersion) >= 5)\n"
      "var output = \"\"\n");
}

// Names of zones may come with page text from elsewhere.
std::string PictureFile(std::string_view name) {
  std::string file;
  for (const char character : name) {
    // A quote would end the SRC attribute that the name stands in, and HtmlCharAppend has no case
    // of its own for it.
    if (character == '"') {
      file += "&quot;";
    } else {
      HtmlCharAppend(file, static_cast<uint8_t>(character));
    }
  }
  return file + ".jpg";
}

void WriteTo(EngineStream& stream, std::string_view text) {
  stream.Write(text.data(), 1, static_cast<int32_t>(text.size()));
}

// Browsers show text larger than it is printed, where pages keep their layout.
int32_t ReducedSize(int32_t point_size) {
  constexpr int32_t kLargeSize = 26;
  // Integer division drops the fraction of the reduction: 12 points lose 1 and become 11, 9 lose
  // nothing, 26 lose 5 and become 21.
  const int32_t percent = point_size < kLargeSize ? 10 : 20;
  const int32_t reduced = point_size - point_size * percent / 100;
  // Only a negative size gets below zero, and it is handed back unchanged.
  return reduced < 0 ? point_size : reduced;
}

std::string HtmlStyleSheet(int32_t number, const DocFont& font, bool reduces_size) {
  const bool is_italic =
      font.style == DocFontStyle::kItalic || font.style == DocFontStyle::kBoldItalic;
  const bool is_bold = font.style == DocFontStyle::kBold || font.style == DocFontStyle::kBoldItalic;
  std::string_view family = "\"Courier New\",monospace,serif";
  // The sign of the pitch decides first: zero or more keeps the monospaced family, whatever the
  // face class.
  if (font.face_class == DocFontFaceClass::kS && font.pitch < 0) {
    family = "\"Arial Narrow\",\"Helvetica Narrow\",\"Arial\",\"Helvetica\",sans-serif";
  } else if (font.pitch < 0) {
    family = "\"Times New Roman\",\"Times Roman\",\"Times\",serif";
  }
  const int32_t size = reduces_size ? ReducedSize(font.point_size) : font.point_size;
  return Joined({".f", std::to_string(number), "\n{\n    font-family: ", family,
                 ";\n    font-size: ", std::to_string(size), "pt;\n",
                 is_italic ? "    font-style: italic;\n" : "",
                 is_bold ? "    font-weight: bold;\n" : "    font-weight: normal;\n", "}\n"});
}

}  // namespace

int32_t HtmlPoints(int32_t tenths_of_millimetre) {
  return PsUnits(tenths_of_millimetre);
}

void HtmlCharAppend(std::string& text, uint8_t code) {
  if (code == '<') {
    text += "&lt;";
  } else if (code == '>') {
    text += "&gt;";
  } else if (code == '&') {
    // An ampersand in the text would otherwise begin a character reference in the browser.
    text += "&amp;";
  } else if (const char16_t sign = SignLetter(code); sign != 0) {
    ((text += "&#") += std::to_string(sign)) += ';';
  } else {
    text += static_cast<char>(code);
  }
}

void HtmlHeadWrite(int32_t code_page, std::string_view folder, std::string_view style_sheet) {
  Put({ContentType(code_page),
       "<META name=\"GENERATOR\" content=\"Orvalis Lumetra (TM) https://www.orvalis.example\">\n",
       "<LINK REL=STYLESHEET TYPE=\"text/css\" HREF=\"", folder, "/", style_sheet, "\">\n"});
}

void HtmlRedirectScript(std::string_view folder, std::string_view fixed_page) {
  // The anchor has to come before the script, which reads its target as wysiwyg.href.
  Put({"<A name=\"wysiwyg\" HREF=\"", folder, "/", fixed_page, "\" ></A>\n"});
  PutBrowserTest();
  PageTextPut(
      "if(isIE4 || isNS5)\n"
      "window.location=wysiwyg.href\n"
      "//-->\n"
      "</SCRIPT>\n");
}

// The reverse of HtmlRedirectScript: it leaves the page when neither test holds, so for one
// browser only one of the two scripts moves on.
void HtmlFallbackScript(std::string_view folder, std::string_view page) {
  PutBrowserTest();
  Put({"if(!isIE4 && !isNS5)\nwindow.location=\"", folder, "/", page, "\"\n//-->\n</SCRIPT>\n"});
}

void HtmlPictureImg(std::string_view folder, std::string_view name) {
  Put({"\n<IMG SRC=\"", folder, "/", PictureFile(name), "\">\n"});
}

void HtmlAbsPictureImg(const HtmlBox& box, std::string_view folder, std::string_view name) {
  PageTextPrint("<IMG STYLE=\"position:absolute; top:%dpt; left:%dpt; width:%dpt; height:%dpt\"",
                box.top, box.left, box.width, box.height);
  // A zone without a name still gets a picture, unknown.jpg. Names go through Put because
  // PageTextPrint would take a percent sign in them for a format.
  Put({" SRC=\"", folder, "/", PictureFile(name.empty() ? "unknown" : name), "\">\n"});
}

// Text written next lands in the single cell, which stays open until HtmlPageTableClose.
void HtmlPageTableOpen(int32_t width) {
  PageTextPrint(
      "<TABLE style=\"width:%dpt\" border=\"0\" cellspacing=\"0\">\n"
      "<TR>\n"
      "<TD style=\"width:%dpt\" align=\"left\" valign=\"top\">\n",
      width, width);
}

void HtmlPageTableClose() {
  PageTextPut("</TD>\n</TR>\n</TABLE>\n");
}

void HtmlNavBar(const HtmlNavigation& navigation) {
  const auto& [number, folder, first_folder, next, previous, index, has_first_folder, left, top] =
      navigation;
  if (next.empty() && previous.empty()) return;
  PageTextPut("<TABLE BORDER=0 CELLSPACING=0 CELLPADDING=0 WIDTH=100");
  // Only top decides whether the bar is placed: with top 0 it stays in the flow, whatever left is.
  if (top != 0) PageTextPrint(" style=\"position:absolute; left:%dpt; top:%dpt\"", left, top);
  Put({">\n<TR><TD WIDTH=\"25%\" ALIGN=\"CENTER\"><A HREF=\"", folder, "/", index, "\"><IMG SRC=\"",
       folder, "/index.gif\" border=0></A></TD>\n"});
  const auto put_cell = [&](std::string_view page, std::string_view page_folder,
                            std::string_view image) {
    PageTextPut("<TD WIDTH=\"25%\" ALIGN=\"CENTER\">");
    // A missing neighbour keeps its cell, with a blank image, so the four cells of 25% stay in
    // place on the first and last pages.
    if (page.empty()) {
      Put({"<IMG SRC=\"", folder, "/but-blank.gif\"></TD>\n"});
    } else {
      Put({"<A HREF=\"", page_folder, "/", page, "\"><IMG SRC=\"", folder, "/", image,
           "\" border=0></A></TD>\n"});
    }
  };
  // Only page 2 has page 1 before it, the one page that may lie in the first folder. From page 3
  // on, the link back uses the common folder.
  put_cell(previous, has_first_folder && number == 2 ? first_folder : folder, "but-prev.gif");
  // This text is a format, so its percent sign is doubled, unlike those passed to Put.
  PageTextPrint(
      "<TD WIDTH=\"25%%\" ALIGN=\"CENTER\">\n"
      "<FONT SIZE=2><P ALIGN=\"CENTER\"><b>%d</b></FONT></TD>\n",
      number);
  put_cell(next, folder, "but-next.gif");
  PageTextPut("</TR>\n</TABLE>\n");
}

void HtmlStyleSheetWrite(EngineStream& stream) {
  const PageDocument& document = CurrentDocument();
  for (int32_t i = 0; i <= kLastDocFont; ++i) {
    const DocFont& font = document.fonts[static_cast<size_t>(i)];
    // Class f0 is written even when font 0 isn't defined, because HtmlText falls back on it for
    // negative font numbers.
    if (i == 0 || font.is_defined)
      WriteTo(stream, HtmlStyleSheet(i, font, document.html.has_fixed_pages));
  }
}

void HtmlIndexPageWrite(EngineStream& stream) {
  const HtmlSeries& series = CurrentDocument().html;
  WriteTo(stream, Joined({"<html>\n<head>\n", ContentType(series.code_page),
                          "<body bgcolor=\"#FFFFFF\">\n<table border=\"0\">\n"}));
  // Goes with the first entry of the list, not with page number 1; the loop switches to the common
  // folder after one row.
  Setting folder = Setting::kHtmlFirstPageFolder;
  for (const HtmlPageEntry& page : series.pages) {
    std::string title(page.title);
    // A title taken from the page is plain text, so its characters are escaped one by one. Other
    // titles are copied unchanged.
    if (page.is_title_from_page) {
      title.clear();
      for (const char code : page.title) HtmlCharAppend(title, static_cast<uint8_t>(code));
    }
    WriteTo(stream, Joined({"<tr>\n<td><a href=\"", SettingGetText(folder), "/", page.file,
                            "\"><b>", std::to_string(page.number), "</b></a></td>\n<td>", title,
                            "...</td>\n</tr>\n"}));
    folder = Setting::kHtmlPageFolder;
  }
  WriteTo(stream, "</table>\n</body>\n</html>\n");
}

}  // namespace dorvane
