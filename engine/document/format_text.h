// What a document has learnt of its format, as text: lines of a keyword and its values.
//
//   PPDID=3              for programs that make a document of the recognised text
//   ...
//   END
//   ppd                  and for this engine, to go on with at the next page
//     compid=3
//   ...
//   end
//
// Averages are named by their place in their list. Who reads the second part skips the first.
#ifndef DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_H_
#define DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_H_

#include <cstdint>
#include <string_view>

namespace dorvane {

inline constexpr std::string_view kFormatTextVersion = "FA.11.0";

enum class FormatTextForm : int32_t {
  kWithState = 4,    // both parts; the others are the first one alone
  kWithAliases = 5,  // names paragraph descriptions that may stand for others
  kPlain = 6,
};

using FormatTextSink = void (*)(uint8_t byte);
void FaExportWrite(FormatTextForm form, FormatTextSink put);

// -1 ends the text. A fault is reported as a fatal step, and nothing of the text stays.
using FormatTextSource = int32_t (*)();
void FaStateRead(FormatTextSource get);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_FORMAT_TEXT_H_
