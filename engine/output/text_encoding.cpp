/*
 * Finds out which letter each of the 256 codes means on a page and how it differs from code page
 * 1252. EncodingOf takes the letter from the code page, the languages and the page's own
 * replacements, then looks up a glyph name for those that differ. The names are collected as the
 * text of a PostScript encoding, which stays empty when nothing differs, so the page writer can
 * leave the fonts alone. HasMissingLetters uses the same result to find lines with letters outside
 * the standard fonts.
 */
#include "engine/output/text_encoding.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/romanian.h"
#include "engine/classify/vietnamese.h"
#include "engine/document/document_queries.h"
#include "engine/output/plain_text_characters.h"

namespace dorvane {
namespace {

// What the standard fonts have beside the letters of code page 1252, and what that has elsewhere
// than other code pages.
struct Glyph {
  char16_t letter;
  const char* name;
  // A code of page 1252. It is not always the base letter: dcaron has 'P' and tcaron has 'r'.
  uint8_t like;  // 0 for those that the fonts of some readers lack
};
// In code page 1252 these are the cedilla and the i with a grave accent.
constexpr uint8_t kAccent = 0xB8, kNarrowI = 0xEC;
// Has to stay in ascending order of the letter, because FindGlyph searches by halves. Two letters
// may share a name, as 0x0162 and 0x021A do.
constexpr Glyph kGlyphs[] = {
    {0x00A8, "dieresis", 0xA8},     {0x00AF, "macron", 0xAF},
    {0x00B8, "cedilla", 0xB8},      {0x00C6, "AE", 0xC6},
    {0x00D8, "Oslash", 0xD8},       {0x00E6, "ae", 0xE6},
    {0x00F8, "oslash", 0xF8},       {0x0100, "Amacron", 'A'},
    {0x0101, "amacron", 'a'},       {0x0102, "Abreve", 'A'},
    {0x0103, "abreve", 'a'},        {0x0104, "Aogonek", 'A'},
    {0x0105, "aogonek", 'a'},       {0x0106, "Cacute", 'C'},
    {0x0107, "cacute", 'c'},        {0x010C, "Ccaron", 'C'},
    {0x010D, "ccaron", 'c'},        {0x010E, "Dcaron", 'D'},
    {0x010F, "dcaron", 'P'},        {0x0110, "Dcroat", 'D'},
    {0x0111, "dcroat", 'd'},        {0x0112, "Emacron", 'E'},
    {0x0113, "emacron", 'e'},       {0x0116, "Edotaccent", 'E'},
    {0x0117, "edotaccent", 'e'},    {0x0118, "Eogonek", 'E'},
    {0x0119, "eogonek", 'e'},       {0x011A, "Ecaron", 'E'},
    {0x011B, "ecaron", 'e'},        {0x011E, "Gbreve", 'G'},
    {0x011F, "gbreve", 'g'},        {0x0122, "Gcommaaccent", 'G'},
    {0x0123, "gcommaaccent", 'g'},  {0x012A, "Imacron", 'I'},
    {0x012B, "imacron", kNarrowI},  {0x012E, "Iogonek", 'I'},
    {0x012F, "iogonek", 'i'},       {0x0130, "Idotaccent", 'I'},
    {0x0131, "dotlessi", kNarrowI}, {0x0136, "Kcommaaccent", 'K'},
    {0x0137, "kcommaaccent", 'k'},  {0x0139, "Lacute", 'L'},
    {0x013A, "lacute", 'l'},        {0x013B, "Lcommaaccent", 'L'},
    {0x013C, "lcommaaccent", 'l'},  {0x013D, "Lcaron", 'L'},
    {0x013E, "lcaron", 'f'},        {0x0141, "Lslash", 'L'},
    {0x0142, "lslash", 'l'},        {0x0143, "Nacute", 'N'},
    {0x0144, "nacute", 'n'},        {0x0145, "Ncommaaccent", 'N'},
    {0x0146, "ncommaaccent", 'n'},  {0x0147, "Ncaron", 'N'},
    {0x0148, "ncaron", 'n'},        {0x014C, "Omacron", 'O'},
    {0x014D, "omacron", 'o'},       {0x0150, "Ohungarumlaut", 'O'},
    {0x0151, "ohungarumlaut", 'o'}, {0x0154, "Racute", 'R'},
    {0x0155, "racute", 'r'},        {0x0156, "Rcommaaccent", 'R'},
    {0x0157, "rcommaaccent", 'r'},  {0x0158, "Rcaron", 'R'},
    {0x0159, "rcaron", 'r'},        {0x015A, "Sacute", 'S'},
    {0x015B, "sacute", 's'},        {0x015E, "Scedilla", 'S'},
    {0x015F, "scedilla", 's'},      {0x0160, "Scaron", 0x8A},
    {0x0161, "scaron", 0x9A},       {0x0162, "Tcommaaccent", 'T'},
    {0x0163, "tcommaaccent", 't'},  {0x0164, "Tcaron", 'T'},
    {0x0165, "tcaron", 'r'},        {0x016A, "Umacron", 'U'},
    {0x016B, "umacron", 'u'},       {0x016E, "Uring", 'U'},
    {0x016F, "uring", 'u'},         {0x0170, "Uhungarumlaut", 'U'},
    {0x0171, "uhungarumlaut", 'u'}, {0x0172, "Uogonek", 'U'},
    {0x0173, "uogonek", 'u'},       {0x0179, "Zacute", 'Z'},
    {0x017A, "zacute", 'z'},        {0x017B, "Zdotaccent", 'Z'},
    {0x017C, "zdotaccent", 'z'},    {0x017D, "Zcaron", 0x8E},
    {0x017E, "zcaron", 0x9E},       {0x0218, "Scommaaccent", 'S'},
    {0x0219, "scommaaccent", 's'},  {0x021A, "Tcommaaccent", 'T'},
    {0x021B, "tcommaaccent", 't'},  {0x02C7, "caron", kAccent},
    {0x02D8, "breve", kAccent},     {0x02D9, "dotaccent", kAccent},
    {0x02DB, "ogonek", kAccent},    {0x02DD, "hungarumlaut", kAccent},
    {0x20AC, "Euro", 0x80},         {0x2260, "notequal", 0},
    {0x2264, "lessequal", 0},       {0x2265, "greaterequal", 0},
};

const Glyph* FindGlyph(char16_t letter) {
  // The search gives the first entry that is not smaller, which may be the end or another letter,
  // so both are checked.
  const Glyph* const found = std::ranges::lower_bound(kGlyphs, letter, {}, &Glyph::letter);
  return found != std::end(kGlyphs) && found->letter == letter ? found : nullptr;
}

// Codes below the space and 0x7F have no letter and give 0.
char16_t LetterIn(const CodePage& code_page, uint8_t code) {
  if (code >= 0x80) return code_page.upper_half[code - 0x80];
  return ' ' <= code && code <= '~' ? code : 0;
}

// Only pages that have such a sign need an encoding for it.
char16_t SignOn(const DocPage& page, uint8_t code) {
  // Asked before the characters are searched, so that only codes of signs cost a walk through the
  // zones.
  const char16_t sign = SignLetter(code);
  if (sign == 0) return 0;
  for (const DocZone& zone : page.zones) {
    if (std::ranges::count(zone.characters, code, &DocChar::code) > 0) return sign;
  }
  return 0;
}

}  // namespace

TextEncoding EncodingOf(const DocPage& page) {
  const CodePage& western = *FindCodePage(kWesternCodePage);
  // The first zone speaks for the whole page. Without zones, or with an unknown code page, the
  // western one is used, which must therefore be in the table.
  const DocZone* const zone = page.zones.first;
  const CodePage* code_page = zone != nullptr ? FindCodePage(zone->code_page) : nullptr;
  if (code_page == nullptr) code_page = &western;
  const bool is_vietnamese = zone != nullptr && code_page == &western && VietnameseEnabled();
  const bool has_commas = zone != nullptr && std::ranges::count(zone->languages, kRomanianId) > 0;

  TextEncoding encoding;
  int last_told = -1;
  for (int i = 0; i < 256; ++i) {
    const auto code = static_cast<uint8_t>(i);
    const auto at = static_cast<size_t>(i);
    char16_t letter = is_vietnamese ? VietCodeToUnicode(code) : LetterIn(*code_page, code);
    // Each step may overrule the one before: the comma forms replace cedillas, and the page's own
    // letters replace both. Signs come last and fill only codes that still have no letter.
    if (has_commas) letter = CommaForCedilla(letter);
    if (page.other_letters[at] != 0) letter = page.other_letters[at];
    if (letter == 0) letter = SignOn(page, code);
    encoding.letters[at] = letter;
    // Codes without a letter, or with the same one as in code page 1252, keep this and get no
    // name.
    encoding.like[at] = code;
    if (letter == 0 || letter == LetterIn(western, code)) continue;

    const Glyph* const glyph = FindGlyph(letter);
    // A letter in the table with `like` 0, such as notequal, is named in the encoding but still
    // counts as missing.
    encoding.is_missing[at] = glyph == nullptr || glyph->like == 0;
    encoding.like[at] = encoding.is_missing[at] ? 'n' : glyph->like;
    char name[16];
    // A letter of 16 bits has at most four hexadecimal digits, so U+1EA1 becomes "uni1EA1" and
    // fits. The buffer is read only when there is no glyph.
    if (glyph == nullptr) std::snprintf(name, sizeof(name), "uni%04X", unsigned{letter});
    // A number gives the position of the names behind it, so it is needed after each skipped code.
    // Multiples of 8 also start a new line, which keeps lines short and gives code 0 its number.
    // Codes 140 and 141 alone make "140/Sacute/Tcaron".
    if (i != last_told + 1 || i % 8 == 0) encoding.other_letters += '\n' + std::to_string(i);
    (encoding.other_letters += '/') += glyph != nullptr ? glyph->name : name;
    last_told = i;
  }
  return encoding;
}

// One such character is enough; a line without characters has none.
bool HasMissingLetters(const DocLine& line, const TextEncoding& encoding) {
  return std::ranges::any_of(LineCharacters(line), [&](const DocChar& character) {
    return encoding.is_missing[character.code];
  });
}

}  // namespace dorvane
