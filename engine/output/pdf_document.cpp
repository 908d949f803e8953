#include "engine/output/pdf_document.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <span>
#include <string_view>

#include "engine/document/page_document.h"
#include "engine/output/fixed_number.h"
#include "engine/output/page_text_buffer.h"
#include "engine/output/pdf_emitters.h"
#include "engine/output/standard_fonts.h"
#include "engine/output/text_encoding.h"
#include "engine/output/zone_picture.h"
#include "engine/runtime/error.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

constexpr int32_t kCatalog = 1, kPageTree = 2, kFirstFont = 3, kProcedureSet = 15, kEncoding = 16,
                  kFirstImageList = 17, kFirstContentList = 18, kInformation = 19, kFirstFree = 20;

constexpr const char* kFontNames[] = {
    "Courier",     "Courier-Bold",   "Courier-Oblique",   "Courier-BoldOblique",
    "Helvetica",   "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique",
    "Times-Roman", "Times-Bold",     "Times-Italic",      "Times-BoldItalic"};

constexpr std::string_view kEncodingStart =
    "/Differences [ 39/quotesingle 96/grave\n"
    "128/Euro/.notdef/quotesinglbase/florin/quotedblbase/ellipsis/dagger/daggerdbl\n"
    " /circumflex/perthousand/Scaron/guilsinglleft/OE/.notdef/Zcaron/.notdef\n"
    "/.notdef/quoteleft/quoteright/quotedblleft/quotedblright/bullet/endash/emdash\n"
    "/tilde/trademark/scaron/guilsinglright/oe/.notdef/zcaron/Ydieresis\n";

enum class PdfObjectKind {
  kOther,
  kPage,
  kImage,
  // Contents of a page, from the lowest layer to the highest.
  kPaperSize,
  kImagePlacement,
  kText,
  kMaskPlacement,
  kListedContent,  // by its page
};

struct PdfObjectEntry {
  int64_t offset = 0;
  int32_t number = 0;
  PdfObjectKind kind = PdfObjectKind::kOther;
};

// Fonts with other letters than those of code page 1252.
struct PdfFonts {
  std::array<char16_t, 256> letters;
  int32_t first = 0;
};

struct PdfFile {
  EngineVector<PdfObjectEntry> objects;  // in the order of the file
  int32_t next_number = kFirstFree;
  int32_t image_list = kFirstImageList;  // of the current page, as the next one
  int32_t content_list = kFirstContentList;
  EngineVector<PdfFonts> other_fonts;
  int64_t offset = 0;     // bytes written so far
  int content_start = 0;  // in the page-text buffer
};
PdfFile g_file;

void BeginObject(int32_t number, PdfObjectKind kind) {
  g_file.objects.push_back({g_file.offset, number, kind});
}

// Writes into the file and keeps count.
class FileWriter {
 public:
  explicit FileWriter(EngineStream& stream) : stream_(stream) {}

  int Result() const { return failed_ ? dorvane::Result(EngineError::kShortTransfer) : 0; }

  void Put(std::string_view text) {
    const auto size = static_cast<int32_t>(text.size());
    failed_ = failed_ || stream_.Write(text.data(), 1, size) != text.size();
    g_file.offset += size;
  }

  [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...) {
    std::array<char, 256> text;
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    va_end(arguments);
    Put({text.data(), static_cast<size_t>(length)});
  }

  void Begin(int32_t number, PdfObjectKind kind = PdfObjectKind::kOther) {
    BeginObject(number, kind);
    Print("%d 0 obj\n", number);
  }
  void End() { Put("endobj\n"); }

  void LengthObject(int32_t number, int64_t length) {
    Begin(number);
    Print("%lld\n", static_cast<long long>(length));
    End();
  }

 private:
  EngineStream& stream_;
  bool failed_ = false;
};

// ---- The start of the file ----

void PdfHeaderCatalog(FileWriter& file) {
  file.Put("%PDF-1.0\n");
  file.Begin(kCatalog);
  file.Print("<<\n/Type /Catalog\n/Pages %d 0 R\n>>\n", kPageTree);
  file.End();
}

// What the fonts have in common. Readers know the letters of code page 1252 by the names of their
// glyphs, and the widths of all letters in their own fonts.
struct FontCodes {
  int32_t encoding = kEncoding;
  int32_t to_unicode = 0;
  const TextEncoding* widths = nullptr;
};

void PdfWidths(FileWriter& file, const StandardFont& font, const TextEncoding& encoding) {
  file.Put("/FirstChar 0\n/LastChar 255\n/Widths [");
  for (size_t code = 0; code < encoding.like.size(); ++code) {
    file.Print(code % 16 == 0 ? "\n%d" : " %d", StdFontWidth(font, encoding.like[code]));
  }
  file.Put("\n]\n");
}

void PdfStdFonts(FileWriter& file, int32_t first, const FontCodes& codes) {
  int32_t font = 0;
  for (const char* name : kFontNames) {
    file.Begin(first + font++);
    file.Print("<<\n/Type /Font\n/Subtype /Type1\n/Name /F%d\n/BaseFont /%s\n/Encoding %d 0 R\n",
               font, name, codes.encoding);
    if (codes.to_unicode != 0) file.Print("/ToUnicode %d 0 R\n", codes.to_unicode);
    if (codes.widths != nullptr) PdfWidths(file, StandardFontAt(font - 1), *codes.widths);
    file.Put(">>\n");
    file.End();
  }
}

void PdfProcSetObject(FileWriter& file) {
  file.Begin(kProcedureSet);
  file.Put("[ /PDF /Text /ImageB /ImageC ]\n");
  file.End();
}

void PdfEncodingObject(FileWriter& file) {
  file.Begin(kEncoding);
  file.Put("<<\n/Type /Encoding\n");
  file.Put(kEncodingStart);
  file.Put(kLatinGlyphNames);
  file.Put("]\n>>\n");
  file.End();
}

// ---- Streams ----

template <class Write>
void PdfContentObject(FileWriter& file, PdfObjectKind layer, Write write) {
  const int32_t number = g_file.next_number;
  g_file.next_number += 2;
  file.Begin(number, layer);
  file.Print("<</Length %d 0 R\n>>\nstream\n", number + 1);
  const int64_t start = g_file.offset;
  write();
  const int64_t length = g_file.offset - start;
  file.Put("endstream\n");
  file.End();
  file.LengthObject(number + 1, length);
}

// ---- Other letters ----

// Which letter each code stands for.
void PdfToUnicode(FileWriter& file, const TextEncoding& encoding) {
  file.Put(
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
      "1 begincodespacerange\n<00> <FF>\nendcodespacerange\n");
  constexpr size_t kBlock = 64;  // readers take up to 100
  const std::span letters(encoding.letters);
  for (size_t start = 0; start < letters.size(); start += kBlock) {
    const auto block = letters.subspan(start, kBlock);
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
int32_t PdfFontsOfPage(FileWriter& file, const DocPage& page) {
  const TextEncoding encoding = EncodingOf(page);
  if (encoding.other_letters.empty()) return kFirstFont;
  const auto known = std::ranges::find(g_file.other_fonts, encoding.letters, &PdfFonts::letters);
  if (known != g_file.other_fonts.end()) return known->first;

  FontCodes codes = {.encoding = g_file.next_number++, .to_unicode = g_file.next_number};
  file.Begin(codes.encoding);
  file.Put("<<\n/Type /Encoding\n/BaseEncoding /WinAnsiEncoding\n/Differences [");
  file.Put(encoding.other_letters);
  file.Put("\n]\n>>\n");
  file.End();
  PdfContentObject(file, PdfObjectKind::kOther, [&] { PdfToUnicode(file, encoding); });
  if (std::ranges::count(encoding.is_missing, true) > 0) codes.widths = &encoding;
  const int32_t first = g_file.next_number;
  g_file.next_number += std::ssize(kFontNames);
  PdfStdFonts(file, first, codes);
  g_file.other_fonts.push_back({encoding.letters, first});
  return first;
}

// ---- Pages ----

// What the other layers hold shrinks with the paper.
void PdfPaperSize(FileWriter& file, double size_on_paper) {
  PdfContentObject(file, PdfObjectKind::kPaperSize, [&] {
    const FixedNumber scale(static_cast<float>(size_on_paper));
    file.Print("%s 0 0 %s 0 0 cm\n", scale.text, scale.text);
  });
}

void PdfPageObject(FileWriter& file, const DocPage& page) {
  const int32_t first_font = PdfFontsOfPage(file, page);
  file.Begin(g_file.next_number++, PdfObjectKind::kPage);
  file.Print("<<\n/Type /Page\n/Parent %d 0 R\n/Resources\n<<\n/ProcSet %d 0 R\n/Font <<\n",
             kPageTree, kProcedureSet);
  for (int32_t font = 1; font < 12; ++font) {
    file.Print("/F%d %d 0 R\n", font, first_font + font - 1);
  }
  file.Print("/F12 %d 0 R >>\n/XObject %d 0 R\n>>\n", first_font + 11, g_file.image_list);
  const auto on_paper = [&](int32_t length) {
    return PdfNumber(static_cast<int32_t>(std::lround(PdfUnits(length) * page.size_on_paper)));
  };
  file.Print("/MediaBox [ 0 0 %s %s ]\n/Contents %d 0 R\n>>\n", on_paper(page.box.right).text,
             on_paper(page.box.bottom).text, g_file.content_list);
  file.End();
}

void PdfXObjectDict(FileWriter& file) {
  file.Begin(g_file.image_list);
  file.Put("<<\n");
  for (const PdfObjectEntry& object : g_file.objects) {
    if (object.kind != PdfObjectKind::kImage) continue;
    file.Print("/im%d %d 0 R\n", object.number, object.number);
  }
  file.Put(">>\n");
  file.End();
}

void PdfContentsArray(FileWriter& file) {
  file.Begin(g_file.content_list);
  file.Put("[ ");
  for (const PdfObjectKind layer : {PdfObjectKind::kPaperSize, PdfObjectKind::kImagePlacement,
                                    PdfObjectKind::kText, PdfObjectKind::kMaskPlacement}) {
    for (PdfObjectEntry& object : g_file.objects) {
      if (object.kind != layer) continue;
      file.Print("%d 0 R ", object.number);
      object.kind = PdfObjectKind::kListedContent;
    }
  }
  file.Put("]\n");
  file.End();
}

// ---- The end of the file ----

void PdfPagesObject(FileWriter& file) {
  constexpr int32_t kLongestLine = 71;
  file.Begin(kPageTree);
  file.Put("<<\n/Type /Pages\n/Kids [");
  int32_t count = 0;
  int64_t line_start = g_file.offset;
  for (const PdfObjectEntry& object : g_file.objects) {
    if (object.kind != PdfObjectKind::kPage) continue;
    ++count;
    const int64_t start = g_file.offset;
    file.Print(" %d 0 R", object.number);
    if (start - line_start < kLongestLine) {
      file.Put("\n");
    } else {
      line_start = start;
    }
  }
  file.Print(" ]\n/Count %d\n>>\n", count);
  file.End();
}

void PdfInformation(FileWriter& file) {
  constexpr const char* kProducer = "Lumetra(TM) https://lumetra.example";
  file.Begin(kInformation);
  file.Print("<<\n/Creator (%s)\n/Producer (%s)\n>>\n", kProducer, kProducer);
  file.End();
}

void PdfXrefWrite(FileWriter& file) {
  const int32_t count = g_file.next_number;
  const auto start = static_cast<long long>(g_file.offset);
  EngineVector<int64_t> offsets(static_cast<size_t>(count));
  for (const PdfObjectEntry& object : g_file.objects) {
    offsets[static_cast<size_t>(object.number)] = object.offset;
  }
  file.Print("xref\n0 %d\n0000000000 65535 f \n", count);
  for (int32_t number = 1; number < count; ++number) {
    const auto offset = static_cast<long long>(offsets[static_cast<size_t>(number)]);
    file.Print(offset != 0 ? "%010lld 00000 n \n" : "%010lld 65535 f \n", offset);
  }
  file.Print("trailer\n<<\n/Size %d\n/Root %d 0 R\n/Info %d 0 R\n>>\nstartxref\n%lld\n%%%%EOF\n",
             count, kCatalog, kInformation, start);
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

void PdfImageObject(FileWriter& file, const PictureInfo& picture) {
  const int32_t number = g_file.next_number;
  g_file.next_number += 2;
  file.Begin(number, PdfObjectKind::kImage);
  file.Print("<<\n/Type /XObject\n/Subtype /Image\n/Name /im%d\n", number);
  file.Print("/Width %d\n/Height %d\n/BitsPerComponent %d\n", picture.width, picture.height,
             picture.depth);
  const bool is_mask = picture.depth == 1;
  if (is_mask) file.Put("/ImageMask true\n");
  const char* const filter = FilterOf(picture.compression);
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
    file.Put("/Decode [ 1 0 ]\n");
  }
  file.Print("/Length %d 0 R\n", number + 1);
  constexpr int32_t kRedGreenBlue = 2;
  if (picture.colour_kind == kRedGreenBlue) {
    file.Put("/ColorSpace /DeviceRGB\n");
  } else if (!is_mask) {
    file.Put("/ColorSpace /DeviceGray\n");
  }
  file.Put(">>\nstream\n");
}

int32_t TenthMm(int32_t pixels, int32_t page_resolution, int32_t own_resolution) {
  const int32_t resolution = page_resolution > 0 ? page_resolution : own_resolution;
  return static_cast<int32_t>((int64_t{pixels} * 254 + resolution / 2) / resolution);
}

// Lays the last image onto the page.
void PdfImagePlacement(FileWriter& file, const PictureInfo& picture) {
  const int32_t image = g_file.next_number - 2;
  // The picture may have another resolution than the page that its place is told on.
  const DocPage& page = CurrentDocument().page;
  const PdfPoint corner =
      PdfPointAt(TenthMm(picture.left, page.x_resolution, picture.x_resolution),
                 TenthMm(picture.bottom, page.y_resolution, picture.y_resolution), page.box.Down());
  const auto layer =
      picture.depth == 1 ? PdfObjectKind::kMaskPlacement : PdfObjectKind::kImagePlacement;
  PdfContentObject(file, layer, [&] {
    file.Print("q\n1 0 0 1 %s %s cm\n", PdfNumber(corner.x).text, PdfNumber(corner.y).text);
    file.Print("%s 0 0 %s 0 0 cm\n/im%d Do\nQ\n",
               PictureLength(picture.width, picture.x_resolution).text,
               PictureLength(picture.height, picture.y_resolution).text, image);
  });
}

}  // namespace

int PdfDocumentBegin(EngineStream& stream, PdfStart start) {
  FileWriter file(stream);
  if (start == PdfStart::kFile) {
    PdfDocumentFree();
    PdfHeaderCatalog(file);
    PdfStdFonts(file, kFirstFont, {});
    PdfProcSetObject(file);
    PdfEncodingObject(file);
  } else {
    g_file.content_list = g_file.next_number++;
    g_file.image_list = g_file.next_number++;
  }
  if (!PageDocumentHasPage()) return Result(EngineError::kNothingToOutput);
  const DocPage& page = CurrentDocument().page;
  PdfPageObject(file, page);
  if (page.size_on_paper != 1) PdfPaperSize(file, page.size_on_paper);
  return file.Result();
}

void PdfContentBegin() {
  const int start = PageTextPending();
  const int32_t number = g_file.next_number++;
  BeginObject(number, PdfObjectKind::kText);
  PageTextPrint("%d 0 obj\n<< /Length %d 0 R>>\nstream\n", number, number + 1);
  g_file.content_start = PageTextPending();
  g_file.offset += g_file.content_start - start;
}

void PdfContentEnd() {
  const int end = PageTextPending();
  const int length = end - g_file.content_start;
  PageTextPut("endstream\nendobj\n");
  const int length_start = PageTextPending();
  g_file.offset += length_start - g_file.content_start;
  const int32_t number = g_file.next_number++;
  BeginObject(number, PdfObjectKind::kOther);
  PageTextPrint("%d 0 obj\n%d\nendobj\n", number, length);
  g_file.offset += PageTextPending() - length_start;
}

int PdfImageFromStream(EngineStream& encoded, const PictureInfo& picture, EngineStream& stream) {
  if (!IsDecodable(picture.compression)) return Result(EngineError::kPictureCodingUnsupported);
  constexpr int32_t kBlock = 20'000;
  FileWriter file(stream);
  PdfImageObject(file, picture);
  const int64_t start = g_file.offset;
  EngineVector<char> block(kBlock);
  while (const uint32_t count = encoded.Read(block.data(), 1, kBlock)) {
    file.Put({block.data(), count});
  }
  const int64_t length = g_file.offset - start;
  file.Put("\nendstream\n");
  file.End();
  file.LengthObject(g_file.next_number - 1, length);
  PdfImagePlacement(file, picture);
  return file.Result();
}

int PdfPagePicturesWrite(EngineStream& stream) {
  if (!ZonePicturesAreAvailable()) return 0;
  for (const DocExtraZone& zone : CurrentDocument().page.extra_zones) {
    ZonePicture picture(zone.id, PictureCompression::kGroup4);
    if (picture.Info() == nullptr) continue;
    if (const int error = PdfImageFromStream(picture, *picture.Info(), stream)) return error;
  }
  return 0;
}

int PdfPageResourcesWrite(EngineStream& stream) {
  FileWriter file(stream);
  PdfXObjectDict(file);
  PdfContentsArray(file);
  return file.Result();
}

int PdfDocumentEnd(EngineStream& stream) {
  PageTextBufferFree();
  FileWriter file(stream);
  PdfPagesObject(file);
  PdfInformation(file);
  PdfXrefWrite(file);
  PdfDocumentFree();
  return file.Result();
}

void PdfDocumentFree() {
  g_file = {};
}

}  // namespace dorvane
