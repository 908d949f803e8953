// Characters of plain text: as bytes of the zone's code page, as those of them that every system
// can print, or in Unicode.
#ifndef DORVANE_ENGINE_OUTPUT_PLAIN_TEXT_CHARACTERS_H_
#define DORVANE_ENGINE_OUTPUT_PLAIN_TEXT_CHARACTERS_H_

#include <cstdint>
#include <string_view>

#include "engine/output/page_text_request.h"
#include "engine/runtime/settings.h"

namespace dorvane {

struct CodePage;

// Recognition reads some signs that no code page has. Their text in any of them, empty for others.
std::string_view SignText(uint8_t code);
char16_t SignLetter(uint8_t code);  // in Unicode; 0 for others

// The character that marks others, as a setting of the host says; a tilde by default.
uint8_t MarkSetting(Setting setting);

class PlainTextCharacters {
 public:
  explicit PlainTextCharacters(OutputFormat format) : format_(format) {}

  // An unknown code page counts as 1252.
  void SetCodePage(int32_t code_page);

  void Start() const;  // of the page
  void TextCharWrite(uint8_t code) const;
  void TextLineEnd() const;

 private:
  bool IsUnicode() const {
    return format_ != OutputFormat::kPlainText && format_ != OutputFormat::kPlainText105;
  }

  OutputFormat format_;
  const CodePage* code_page_ = nullptr;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PLAIN_TEXT_CHARACTERS_H_
