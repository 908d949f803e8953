#include "datakit/languages.h"

#include <iconv.h>

#include <array>
#include <cstdio>
#include <map>
#include <stdexcept>

#include "testkit/utf8.h"

namespace dorvane::datakit {
namespace {

constexpr std::string_view kAToZ = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

constexpr std::string_view kShortEnglish =
    "a I O ad ah am an as at ax be by CD cm Co do Dr Ed ex ft go ha he hi id if in is it Jr kg "
    "km la lb ma me mm Mr Ms my no of oh OK on or ow ox oz pa PC pi pm pp so Sr St to TV UK UN up "
    "us vs we ye";

constexpr std::string_view kRareEnglish =
    "aver ell fer foo hes hew hod hos ifs lefter lire meh rime tho throe tike tittle toke tong tor";

const std::vector<Language> kLanguages = {
    {.id = 1,
     .name = "English",
     .code_page = 1252,
     .alphabet = kAToZ,
     .script_letters = "ÀÁÂÄÇÈÉÊËÏÑÓÔÖÜàáâäçèéêëïñóôöü",
     .file = "english.lng",
     .letters_by_frequency = "etaoinsrhldcumfpgwybvkxjq",
     .marks = {',', '.', '\'', '\'', '"', '"'},
     .word_lists = {"/usr/share/dict/american-english", "/usr/share/dict/british-english"},
     .left_out = kRareEnglish,
     .short_words = kShortEnglish},
    // For pages whose other languages need another code page: nothing but ASCII.
    {.id = 47,
     .name = "Plain English",
     .code_page = 1252,
     .alphabet = kAToZ,
     .script_letters = "",
     .file = "asciieng.lng",
     .letters_by_frequency = "etaoinsrhldcumfpgwybvkxjq",
     .marks = {',', '.', '\'', '\'', '"', '"'},
     .word_lists = {"/usr/share/dict/american-english", "/usr/share/dict/british-english"},
     .left_out = kRareEnglish,
     .short_words = kShortEnglish},
};

using PageCodes = std::map<char32_t, int>;

PageCodes ReadPage(int code_page) {
  const iconv_t to_unicode = iconv_open("UTF-32LE", ("CP" + std::to_string(code_page)).c_str());
  if (to_unicode == reinterpret_cast<iconv_t>(-1)) {
    throw std::runtime_error("unknown code page " + std::to_string(code_page));
  }
  PageCodes codes;
  for (int code = 1; code < 256; ++code) {
    char byte = static_cast<char>(code);
    std::array<unsigned char, 4> unicode;
    char* from = &byte;
    char* to = reinterpret_cast<char*>(unicode.data());
    size_t from_left = 1, to_left = unicode.size();
    if (iconv(to_unicode, &from, &from_left, &to, &to_left) != 0) continue;  // a free code
    codes[char32_t{unicode[0]} | char32_t{unicode[1]} << 8 | char32_t{unicode[2]} << 16] = code;
  }
  iconv_close(to_unicode);
  return codes;
}

const PageCodes& CodesOf(int code_page) {
  static std::map<int, PageCodes> pages;
  const auto page = pages.find(code_page);
  return page != pages.end() ? page->second : pages[code_page] = ReadPage(code_page);
}

// One letter a line: the engine's reader skips what follows the comma.
void WriteLetters(testkit::DataWriter& writer, std::string_view letters, int code_page) {
  for (const char32_t letter : testkit::FromUtf8(letters)) {
    char line[32];
    const int code = CodeInPage(letter, code_page);
    if (letter < 0x80) {
      std::snprintf(line, sizeof line, "%02X, %c\n", code, static_cast<char>(letter));
    } else {
      std::snprintf(line, sizeof line, "%02X, U+%04X\n", code, static_cast<unsigned>(letter));
    }
    writer.Bytes(line);
  }
}

}  // namespace

std::span<const Language> Languages() {
  return kLanguages;
}

int CodeInPage(char32_t character, int code_page) {
  const PageCodes& codes = CodesOf(code_page);
  const auto code = codes.find(character);
  return code != codes.end() ? code->second : 0;
}

std::string ToCodePage(std::string_view text, int code_page) {
  std::string bytes;
  for (const char32_t character : testkit::FromUtf8(text)) {
    const int code = CodeInPage(character, code_page);
    if (code == 0) {
      throw std::runtime_error("not in code page " + std::to_string(code_page) + ": " +
                               std::string(text));
    }
    bytes += static_cast<char>(code);
  }
  return bytes;
}

void WriteCharsetTable(testkit::DataWriter& writer) {
  writer.Bytes("A=S B=1\n\"");
  for (const Language& language : Languages()) {
    writer.Bytes(language.name).Bytes("\" 0, ").Bytes(std::to_string(language.id)).Bytes(", 0,\n");
    WriteLetters(writer, language.alphabet, language.code_page);
    writer.Bytes("\" and from other languages \"\n");
    WriteLetters(writer, language.script_letters, language.code_page);
    writer.Bytes("\"");  // opens the next name, too
  }
}

}  // namespace dorvane::datakit
