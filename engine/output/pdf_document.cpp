/*
 * Builds a PDF file piece by piece through one PdfObjects, which numbers the objects and counts
 * the bytes for the closing table. PdfDocumentBegin writes the shared fonts and the page object,
 * which already refers to the page's lists of images and contents. The page's text and pictures
 * follow as content objects, and PdfPageResourcesWrite then writes the two lists. Text takes a
 * detour through the page-text buffer: its bytes are counted as if they stood in the file, so the
 * caller must copy them there before the next call. State between the calls lies in g_file, so one
 * file can be built at a time.
 */
#include "engine/output/pdf_document.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <string_view>

#include "engine/document/page_document.h"
#include "engine/output/fixed_number.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/pdf_emitters.h"
#include "engine/output/pdf_objects.h"
#include "engine/output/standard_fonts.h"
#include "engine/output/text_encoding.h"
#include "engine/output/zone_picture.h"
#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// Fixed numbers let objects refer to each other before they are written. The twelve fonts fill the
// numbers from kFirstFont up to the one before kProcedureSet; a thirteenth would collide with it.
constexpr int32_t kFirstFont = PdfObjects::kFirstFree, kProcedureSet = 15, kEncoding = 16,
                  kFirstImageList = 17, kFirstContentList = 18, kInformation = 19, kFirstFree = 20;

// The order matters: a name's index is also handed to StandardFontAt, and one more than the index
// is its number in the /F names. Helvetica has index 4 and is /F5.
constexpr const char* kFontNames[] = {
    "Courier",     "Courier-Bold",   "Courier-Oblique",   "Courier-BoldOblique",
    "Helvetica",   "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique",
    "Times-Roman", "Times-Bold",     "Times-Italic",      "Times-BoldItalic"};

// In /Differences a number sets the code and each name after it takes the next one: Euro is 128,
// ellipsis 133, Ydieresis 159. The array stays open here, and PdfEncodingObject appends the
// remaining names and closes it.
constexpr std::string_view kEncodingStart =
    "/Differences [ 39/quotesingle 96/grave\n"
    "128/Euro/.notdef/quotesinglbase/florin/quotedblbase/ellipsis/dagger/daggerdbl\n"
    " /circumflex/perthousand/Scaron/guilsinglleft/OE/.notdef/Zcaron/.notdef\n"
    "/.notdef/quoteleft/quoteright/quotedblleft/quotedblright/bullet/endash/emdash\n"
    "/tilde/trademark/scaron/guilsinglright/oe/.notdef/zcaron/Ydieresis\n";

// Contents of a page, from the lowest layer to the highest.
enum class PdfLayer { kPaperSize, kImagePlacement, kText, kMaskPlacement };

// The layer is kept beside the number because contents are written in the order in which they
// become known, and sorted later.
struct PdfContent {
  int32_t number = 0;
  PdfLayer layer = PdfLayer::kText;
};

// Fonts with other letters than those of code page 1252.
struct PdfFonts {
  std::array<char16_t, 256> letters;
  // Number of the first of twelve font objects in a row; the others are found by adding to it.
  int32_t first = 0;
};

struct PdfFile {
  PdfObjects objects{kFirstFree};
  EngineVector<int32_t> images;
  EngineVector<PdfContent> contents;     // of the current page
  int32_t image_list = kFirstImageList;  // of the current page, as the next one
  int32_t content_list = kFirstContentList;
  EngineVector<PdfFonts> other_fonts;
  // Pending bytes at the start of the text, from which PdfContentEnd works out its length.
  int content_start = 0;  // in the page-text buffer
};
PdfFile g_file;

// Every entry point names its stream anew, while the count of bytes goes on. This is what brings
// the output back to the caller's stream after PdfContentBegin has turned it to the page-text
// buffer.
PdfObjects& FileOn(EngineStream& stream) {
  g_file.objects.WriteTo(stream);
  return g_file.objects;
}

int ResultOf(const PdfObjects& file) {
  return file.IsWhole() ? 0 : Result(EngineError::kShortTransfer);
}

// The page-text buffer, whose text the caller copies into the file.
class PageTextStream : public EngineStream {
 public:
  uint32_t Write(const void* buffer, int32_t item_size, int32_t item_count) override {
    PageTextPut({static_cast<const char*>(buffer), static_cast<size_t>(item_size * item_count)});
    return static_cast<uint32_t>(item_count);
  }
};

// ---- The start of the file ----

// What the fonts have in common. Readers know the letters of code page 1252 by the names of their
// glyphs, and the widths of all letters in their own fonts.
struct FontCodes {
  int32_t encoding = kEncoding;
  // 0 leaves out the entry, as no object of the file has this number.
  int32_t to_unicode = 0;
  const TextEncoding* widths = nullptr;
};

// One width for each code from 0 to 255, in rows of 16. A code gets the width of the letter that
// the encoding gives as its like.
void PdfWidths(PdfObjects& file, const StandardFont& font, const TextEncoding& encoding) {
  file.Put("/FirstChar 0\n/LastChar 255\n/Widths [");
  for (size_t code = 0; code < encoding.like.size(); ++code) {
    file.Print(code % 16 == 0 ? "\n%d" : " %d", StdFontWidth(font, encoding.like[code]));
  }
  file.Put("\n]\n");
}

void PdfStdFonts(PdfObjects& file, int32_t first, const FontCodes& codes) {
  int32_t font = 0;
  for (const char* name : kFontNames) {
    // From here on `font` counts from one: the first round begins object `first`, calls it /F1 and
    // gets index 0 back with `font - 1`.
    file.Begin(first + font++);
    file.Print("<<\n/Type /Font\n/Subtype /Type1\n/Name /F%d\n/BaseFont /%s\n/Encoding %d 0 R\n",
               font, name, codes.encoding);
    if (codes.to_unicode != 0) file.Print("/ToUnicode %d 0 R\n", codes.to_unicode);
    if (codes.widths != nullptr) PdfWidths(file, StandardFontAt(font - 1), *codes.widths);
    file.Put(">>\n");
    file.End();
  }
}

void PdfProcSetObject(PdfObjects& file) {
  file.Begin(kProcedureSet);
  file.Put("[ /PDF /Text /ImageB /ImageC ]\n");
  file.End();
}

void PdfEncodingObject(PdfObjects& file) {
  file.Begin(kEncoding);
  file.Put("<<\n/Type /Encoding\n");
  file.Put(kEncodingStart);
  file.Put(kLatinGlyphNames);
  file.Put("]\n>>\n");
  file.End();
}

// ---- Streams ----

template <class Write>
int32_t PdfStreamObject(PdfObjects& file, Write write) {
  // BeginWithData takes two numbers, the second for an object with the length. The length is
  // unknown until write() has run, so the dictionary refers to that object instead of holding a
  // number.
  const int32_t number = file.BeginWithData();
  file.Print("<</Length %d 0 R\n>>\n", number + 1);
  file.BeginData();
  write();
  file.EndData();
  return number;
}

// ---- Other letters ----

// Which letter each code stands for.
void PdfToUnicode(PdfObjects& file, const TextEncoding& encoding) {
  // The text is a CMap program whose code space is one byte, <00> to <FF>. Codes without a letter
  // are left out, so a search or a copy finds nothing for them.
  file.Put(
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
      "1 begincodespacerange\n<00> <FF>\nendcodespacerange\n");
  constexpr size_t kBlock = 64;  // readers take up to 100
  const std::span letters(encoding.letters);
  for (size_t start = 0; start < letters.size(); start += kBlock) {
    const auto block = letters.subspan(start, kBlock);
    // The number of entries has to stand before them, so the zeros are counted first: a block with
    // 3 empty codes announces 61. The 256 letters make four full blocks, so the inner loop stays
    // within the table.
    file.Print("%d beginbfchar\n", static_cast<int>(kBlock - std::ranges::count(block, 0)));
    for (size_t code = start; code < start + kBlock; ++code) {
      if (letters[code] == 0) continue;
      file.Print("<%02X> <%04X>\n", static_cast<unsigned>(code), unsigned{letters[code]});
    }
    file.Put("endbfchar\n");
  }
  file.Put("endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n");
}

// The first of the fonts that have the page's letters. All pages with the same letters share them.
int32_t PdfFontsOfPage(PdfObjects& file, const DocPage& page) {
  // Pages without other letters use the fonts from the start of the file. For the rest, equal
  // letter tables mean equal fonts, and a set that was written for an earlier page is found again
  // by its table.
  const TextEncoding encoding = EncodingOf(page);
  if (encoding.other_letters.empty()) return kFirstFont;
  const auto known = std::ranges::find(g_file.other_fonts, encoding.letters, &PdfFonts::letters);
  if (known != g_file.other_fonts.end()) return known->first;

  FontCodes codes = {.encoding = file.NewNumber()};
  file.Begin(codes.encoding);
  file.Put("<<\n/Type /Encoding\n/BaseEncoding /WinAnsiEncoding\n/Differences [");
  file.Put(encoding.other_letters);
  file.Put("\n]\n>>\n");
  file.End();
  codes.to_unicode = PdfStreamObject(file, [&] { PdfToUnicode(file, encoding); });
  // Widths are needed when the encoding marks a letter as missing; otherwise the reader's own
  // widths serve.
  if (std::ranges::count(encoding.is_missing, true) > 0) codes.widths = &encoding;
  // Twelve numbers in a row are reserved at once, since the page object reaches each font by
  // adding to the first.
  const int32_t first = file.NewNumber(std::ssize(kFontNames));
  PdfStdFonts(file, first, codes);
  g_file.other_fonts.push_back({encoding.letters, first});
  return first;
}

// ---- Pages ----

template <class Write>
void PdfContentObject(PdfObjects& file, PdfLayer layer, Write write) {
  g_file.contents.push_back({PdfStreamObject(file, write), layer});
}

// What the other layers hold shrinks with the paper.
void PdfPaperSize(PdfObjects& file, double size_on_paper) {
  // Readers run the contents of a page as one sequence, so this matrix also scales the text and
  // pictures after it. That holds because its layer sorts before the others.
  PdfContentObject(file, PdfLayer::kPaperSize, [&] {
    const FixedNumber scale(static_cast<float>(size_on_paper));
    file.Print("%s 0 0 %s 0 0 cm\n", scale.text, scale.text);
  });
}

void PdfPageObject(PdfObjects& file, const DocPage& page) {
  // May write whole objects of its own, so it has to be done before the page object is begun.
  const int32_t first_font = PdfFontsOfPage(file, page);
  const int32_t number = file.NewNumber();
  file.AddPage(number);
  file.Begin(number);
  file.Print("<<\n/Type /Page\n/Parent %d 0 R\n/Resources\n<<\n/ProcSet %d 0 R\n/Font <<\n",
             PdfObjects::kPageTree, kProcedureSet);
  for (int32_t font = 1; font < 12; ++font) {
    file.Print("/F%d %d 0 R\n", font, first_font + font - 1);
  }
  // The twelfth font stands outside the loop because its line also closes the font dictionary. The
  // image list named here is written later, by PdfPageResourcesWrite, as is the content list
  // below.
  file.Print("/F12 %d 0 R >>\n/XObject %d 0 R\n>>\n", first_font + 11, g_file.image_list);
  const auto on_paper = [&](int32_t length) {
    return PdfNumber(static_cast<int32_t>(std::lround(PdfUnits(length) * page.size_on_paper)));
  };
  file.Print("/MediaBox [ 0 0 %s %s ]\n/Contents %d 0 R\n>>\n", on_paper(page.box.right).text,
             on_paper(page.box.bottom).text, g_file.content_list);
  file.End();
}

// The images are not cleared between pages, so a page's dictionary also names the pictures of
// earlier pages. Names cannot clash, as each holds its object number.
void PdfXObjectDict(PdfObjects& file) {
  file.Begin(g_file.image_list);
  file.Put("<<\n");
  for (const int32_t image : g_file.images) file.Print("/im%d %d 0 R\n", image, image);
  file.Put(">>\n");
  file.End();
}

void PdfContentsArray(PdfObjects& file) {
  file.Begin(g_file.content_list);
  file.Put("[ ");
  // The sort must be stable: within a layer, contents keep the order in which they were written,
  // so a later picture still lies over an earlier one. The list is emptied afterwards for the next
  // page.
  std::ranges::stable_sort(g_file.contents, {}, &PdfContent::layer);
  for (const PdfContent& content : g_file.contents) file.Print("%d 0 R ", content.number);
  g_file.contents.clear();
  file.Put("]\n");
  file.End();
}

// ---- Pictures ----

// Codings that are no PictureCompression: pictures of the host's may have them.
constexpr int32_t kJpeg = 14, kLzw = 15, kRunLength = 16, kFlate = 17;

bool IsDecodable(PictureCompression compression) {
  return compression != PictureCompression::kGroup3 &&
         compression != PictureCompression::kGroup3Aligned &&
         compression != PictureCompression::kPackBits;
}

// Null for plain rows.
const char* FilterOf(PictureCompression compression) {
  // Switches on the plain number because the host's codings are not enumerators of
  // PictureCompression.
  switch (static_cast<int32_t>(compression)) {
    case static_cast<int32_t>(PictureCompression::kModifiedHuffman):
    case static_cast<int32_t>(PictureCompression::kGroup4):
      return "CCITTFaxDecode";
    case kJpeg:
      return "DCTDecode";
    case kLzw:
      return "LZWDecode";
    case kRunLength:
      return "RunLengthDecode";
    case kFlate:
      return "FlateDecode";
    default:
      return nullptr;
  }
}

// Writes the dictionary and leaves the object open; the caller goes on with BeginData and the
// picture's bytes. The number is recorded for the page's image dictionary and for
// PdfImagePlacement, which takes the last one.
void PdfImageObject(PdfObjects& file, const PictureInfo& picture) {
  const int32_t number = file.BeginWithData();
  g_file.images.push_back(number);
  file.Print("<<\n/Type /XObject\n/Subtype /Image\n/Name /im%d\n", number);
  file.Print("/Width %d\n/Height %d\n/BitsPerComponent %d\n", picture.width, picture.height,
             picture.depth);
  // A picture of one bit per pixel becomes a mask: its ink is painted and the rest stays
  // transparent. A mask has no colour space, which is why none is written for it below.
  const bool is_mask = picture.depth == 1;
  if (is_mask) file.Put("/ImageMask true\n");
  const char* const filter = FilterOf(picture.compression);
  // Filters stand in the order of decoding, so ASCII85 comes first. The parameters below must
  // match them by position, hence the null: "[ /ASCII85Decode /CCITTFaxDecode ]" goes with "[ null
  // << ... >> ]".
  if (picture.is_ascii85 != 0) {
    file.Print("/Filter [ /ASCII85Decode%s%s ]\n", filter != nullptr ? " /" : "",
               filter != nullptr ? filter : "");
  } else if (filter != nullptr) {
    file.Print("/Filter /%s\n", filter);
  }
  const bool is_group4 = picture.compression == PictureCompression::kGroup4;
  if (is_group4 || picture.compression == PictureCompression::kModifiedHuffman) {
    // Readers take 0 for ink after decoding, as masks paint.
    file.Print("/DecodeParms %s<< /K %s /Columns %d /Rows %d /EndOfBlock false >>%s\n",
               picture.is_ascii85 != 0 ? "[ null " : "",
               is_group4 ? "-1" : "0 /EncodedByteAlign true", picture.width, picture.height,
               picture.is_ascii85 != 0 ? " ]" : "");
  } else if (is_mask && filter == nullptr) {
    // A mask paints where the sample is 0. In plain rows 1 is ink, so the samples are turned
    // round.
    file.Put("/Decode [ 1 0 ]\n");
  }
  file.Print("/Length %d 0 R\n", number + 1);
  constexpr int32_t kRedGreenBlue = 2;
  if (picture.colour_kind == kRedGreenBlue) {
    file.Put("/ColorSpace /DeviceRGB\n");
  } else if (!is_mask) {
    file.Put("/ColorSpace /DeviceGray\n");
  }
  file.Put(">>\n");
}

// Converts to tenths of a millimetre, rounded to the nearest: 1000 pixels at 300 per inch give
// (254000 + 150) / 300 = 847. The product is taken in 64 bits, as it would leave 32 bits beyond
// some 8.4 million pixels. The resolution used must not be 0.
int32_t TenthMm(int32_t pixels, int32_t page_resolution, int32_t own_resolution) {
  const int32_t resolution = page_resolution > 0 ? page_resolution : own_resolution;
  return static_cast<int32_t>((int64_t{pixels} * 254 + resolution / 2) / resolution);
}

// Lays the last image onto the page.
void PdfImagePlacement(PdfObjects& file, const PictureInfo& picture) {
  // The picture may have another resolution than the page that its place is told on.
  const DocPage& page = CurrentDocument().page;
  const PdfPoint corner =
      PdfPointAt(TenthMm(picture.left, page.x_resolution, picture.x_resolution),
                 TenthMm(picture.bottom, page.y_resolution, picture.y_resolution), page.box.Down());
  // Masks go over the text, other pictures beneath it, where they cannot cover it.
  const auto layer = picture.depth == 1 ? PdfLayer::kMaskPlacement : PdfLayer::kImagePlacement;
  PdfContentObject(file, layer, [&] {
    // An image fills a square of one unit, so the first matrix moves the origin to the lower left
    // corner and the second stretches the square to the picture's size. q and Q keep both from
    // reaching the contents that follow.
    file.Print("q\n1 0 0 1 %s %s cm\n", PdfNumber(corner.x).text, PdfNumber(corner.y).text);
    file.Print("%s 0 0 %s 0 0 cm\n/im%d Do\nQ\n",
               PictureLength(picture.width, picture.x_resolution).text,
               PictureLength(picture.height, picture.y_resolution).text, g_file.images.back());
  });
}

}  // namespace

// The first page takes its two lists from the fixed numbers. A further page needs new ones, and
// before its page object is written, since that refers to them. If there is no page, the start of
// the file has already been written when the error is returned.
int PdfDocumentBegin(EngineStream& stream, PdfStart start) {
  if (start == PdfStart::kFile) PdfDocumentFree();
  PdfObjects& file = FileOn(stream);
  if (start == PdfStart::kFile) {
    file.Start("1.0");
    PdfStdFonts(file, kFirstFont, {});
    PdfProcSetObject(file);
    PdfEncodingObject(file);
  } else {
    g_file.content_list = file.NewNumber();
    g_file.image_list = file.NewNumber();
  }
  if (!PageDocumentHasPage()) return Result(EngineError::kNothingToOutput);
  const DocPage& page = CurrentDocument().page;
  PdfPageObject(file, page);
  if (page.size_on_paper != 1) PdfPaperSize(file, page.size_on_paper);
  return ResultOf(file);
}

void PdfContentBegin() {
  // Static because g_file.objects goes on writing to this stream after the function has returned,
  // until the next call of FileOn.
  static PageTextStream page_text;
  PdfObjects& file = FileOn(page_text);
  const int32_t number = file.BeginWithData();
  g_file.contents.push_back({number, PdfLayer::kText});
  file.Print("<< /Length %d 0 R>>\n", number + 1);
  file.BeginData();
  // Taken after BeginData: the bytes up to here went through PdfObjects, which has counted them.
  // What the page writer adds goes straight into the buffer and is counted in PdfContentEnd.
  g_file.content_start = PageTextPending();
}

void PdfContentEnd() {
  // With 40 bytes pending at the start and 340 now, 300 are added. The buffer must not be emptied
  // in between, and the count must be right before EndData closes the object.
  g_file.objects.Count(PageTextPending() - g_file.content_start);
  g_file.objects.EndData();
}

int PdfImageFromStream(EngineStream& encoded, const PictureInfo& picture, EngineStream& stream) {
  if (!IsDecodable(picture.compression)) return Result(EngineError::kPictureCodingUnsupported);
  constexpr int32_t kBlock = 20'000;
  PdfObjects& file = FileOn(stream);
  PdfImageObject(file, picture);
  file.BeginData();
  EngineVector<char> block(kBlock);
  // Read answers 0 at the end of the picture. Its length need not be known beforehand, as it goes
  // into an object of its own.
  while (const uint32_t count = encoded.Read(block.data(), 1, kBlock)) {
    file.Put({block.data(), count});
  }
  file.EndData("\n");
  // The placement is an object too, so the image has to be closed first.
  PdfImagePlacement(file, picture);
  return ResultOf(file);
}

int PdfPagePicturesWrite(EngineStream& stream) {
  if (!ZonePicturesAreAvailable()) return 0;
  for (const DocExtraZone& zone : CurrentDocument().page.extra_zones) {
    ZonePicture picture(zone.id, PictureCompression::kGroup4);
    // A zone without picture information is passed over and does not end the loop; an error in
    // writing does.
    if (picture.Info() == nullptr) continue;
    if (const int error = PdfImageFromStream(picture, *picture.Info(), stream)) return error;
  }
  return 0;
}

// Must come after the page's text and pictures: the two lists name what has been gathered up to
// this moment.
int PdfPageResourcesWrite(EngineStream& stream) {
  PdfObjects& file = FileOn(stream);
  PdfXObjectDict(file);
  PdfContentsArray(file);
  return ResultOf(file);
}

int PdfDocumentEnd(EngineStream& stream) {
  // Text that still waits here is dropped, so the caller must have copied the last page before.
  PageTextBufferFree();
  PdfObjects& file = FileOn(stream);
  file.Finish({.information = kInformation});
  // Asked before PdfDocumentFree, which resets the state that the answer comes from.
  const int result = ResultOf(file);
  PdfDocumentFree();
  return result;
}

void PdfDocumentFree() {
  // Also forgets the shared fonts and the numbers given out, so the next file counts from
  // kFirstFree again.
  g_file = {};
}

}  // namespace dorvane
