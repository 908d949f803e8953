#include "scanpdf/blank_font.h"

#include <initializer_list>
#include <string>
#include <utility>

#include "scanpdf/pdf_data.h"

namespace dorvane {
namespace {

std::string Words(std::initializer_list<int> words) {
  std::string bytes;
  for (const int word : words) {
    bytes += static_cast<char>(word >> 8);
    bytes += static_cast<char>(word);
  }
  return bytes;
}

uint32_t Checksum(const std::string& table) {
  uint32_t sum = 0;
  for (size_t i = 0; i < table.size(); ++i) {
    sum += uint32_t{static_cast<uint8_t>(table[i])} << (24 - 8 * (i % 4));
  }
  return sum;
}

// A TrueType font of one glyph, 1000 units high and 500 wide. Its outline is a stroke without any
// breadth from corner to corner: in some readers, text without a size can't be selected. It's only
// as tall as an x: browsers copy two lines as one where letters reach from one into the other, and
// where a page slopes, taller ones do.
std::string BlankGlyph() {
  const std::pair<const char*, std::string> tables[] = {
      {"glyf", Words({1, 0, 0, 500, 500, 1, 0, 0x0101, 0, 500, 0, 500})},
      {"head", Words({1, 0, 1, 0, 0, 0,    0x5F0F, 0x3CF5, 0, 1000, 0, 0, 0, 0,
                      0, 0, 0, 0, 0, -200, 500,    800,    0, 8,    2, 0, 0})},
      {"hhea", Words({1, 0, 800, -200, 0, 500, 0, 0, 500, 1, 0, 0, 0, 0, 0, 0, 0, 1})},
      {"hmtx", Words({500, 0})},
      {"loca", Words({0, 12})},
      {"maxp", Words({1, 0, 1, 2, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0})}};
  constexpr size_t kHeader = 12, kEntry = 16;
  std::string font = Words({1, 0, std::size(tables), 64, 2, 32}), content;
  for (const auto& [name, table] : tables) {
    const size_t place = kHeader + kEntry * std::size(tables) + content.size();
    const uint32_t sum = Checksum(table);
    font += name + Words({static_cast<int>(sum >> 16), static_cast<int>(sum & 0xFFFF), 0,
                          static_cast<int>(place), 0, static_cast<int>(table.size())});
    content += table;
    content.resize((content.size() + 3) / 4 * 4);
  }
  return font + content;
}

// Codes are the letters themselves.
std::string LettersOfCodes() {
  std::string map =
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
      "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
  constexpr unsigned kBlock = 64;  // readers take up to 100
  for (unsigned high = 0; high < 256; ++high) {
    if (high % kBlock == 0) map += Printed("%u beginbfrange\n", kBlock);
    map += Printed("<%02X00> <%02XFF> <%02X00>\n", high, high, high);
    if (high % kBlock == kBlock - 1) map += "endbfrange\n";
  }
  return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

}  // namespace

int32_t PutBlankFont(PdfObjects& pdf) {
  const std::string glyph = BlankGlyph(), glyph_of_all_codes(2 << 16, '\0');
  const int32_t file = PutDeflated(pdf, Printed("/Length1 %zu", glyph.size()), glyph);
  const int32_t descriptor = PutObject(
      pdf, Printed("/Type /FontDescriptor /FontName /Blank /Flags 5 /FontBBox [0 -200 500 800]\n"
                   "/ItalicAngle 0 /Ascent 800 /Descent -200 /CapHeight 720 /StemV 80\n"
                   "/FontFile2 %d 0 R",
                   file));
  const int32_t glyphs = PutDeflated(pdf, "", glyph_of_all_codes);
  const int32_t letters = PutDeflated(pdf, "", LettersOfCodes());
  const int32_t descendant = PutObject(
      pdf, Printed("/Type /Font /Subtype /CIDFontType2 /BaseFont /Blank /DW 500\n"
                   "/CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >>\n"
                   "/FontDescriptor %d 0 R /CIDToGIDMap %d 0 R",
                   descriptor, glyphs));
  return PutObject(pdf, Printed("/Type /Font /Subtype /Type0 /BaseFont /Blank\n"
                                "/Encoding /Identity-H /DescendantFonts [%d 0 R] /ToUnicode %d 0 R",
                                descendant, letters));
}

}  // namespace dorvane
