/*
 * Loads the two kinds of data file by reading a header and then passing the stream from one
 * section parser to the next. ReadSections decides by tag which sections may come and when enough
 * have been read, and ReadSection picks the parser. The loaded state is set before the first
 * section is parsed, so that a load which stops halfway can still be unloaded.
 */
#include "engine/classify/recognition_data.h"

#include <string_view>

#include "engine/classify/character_set.h"
#include "engine/classify/data_reader.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/networks.h"
#include "engine/classify/signature_data.h"
#include "engine/classify/template_store.h"
#include "engine/classify/word_table.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// Sections have no length: whoever parses one must leave the stream exactly behind it.
struct FileHeader {
  bool is_sound = false;
  int code_page = 0;
  int language = 0;
};

// Of every word of the header only the low 16 bits count.
FileHeader ReadHeader(DataReader& reader, uint16_t kind, uint16_t format, bool has_language) {
  FileHeader header;
  reader.U32();
  // A word of 0x0001007C passes for kind 124, as its low half is 0x7C. Kind and format are both
  // read before they are judged, so a wrong kind doesn't shift the words that follow.
  const bool right_kind = static_cast<uint16_t>(reader.U32()) == kind;
  const bool right_format = static_cast<uint16_t>(reader.U32()) == format;
  header.is_sound = right_kind && right_format && !reader.Failed();
  reader.U32();
  header.code_page = static_cast<uint16_t>(reader.U32());
  // Only lexicon files have this word. Reading it in a recognition file would swallow the tag of
  // the first section.
  if (has_language) header.language = static_cast<uint16_t>(reader.U32());
  return header;
}

// A tag that one of the loaders lists needs a case here. A result below 0 stops the load.
int ReadSection(char tag, const FileHeader& header, EngineStream& stream) {
  const bool of_language = header.language != 0;
  switch (tag) {
    case 'c':
      return WordTableLoad(stream);
    case 'f':
      return CharsetOptionStringLoad(header.language, stream);
    case 'm':
      return LexiconSectionLoad(stream, of_language);
    case 'n':
      return NnModelLoad(stream);
    case 'q':
      return LexiconHeaderRead(stream);
    case 's':
      return CharsetSectionLoad(header.language, header.code_page, stream);
    case 't':
      return SignatureSectionLoad(stream);
    default:
      return Result(EngineError::kBadDataFile);
  }
}

// Reads sections until one fails, an unknown tag comes or every needed one was there. 0 when all
// needed ones loaded.
int ReadSections(const FileHeader& header, std::string_view needed, std::string_view optional,
                 EngineStream& stream) {
  // One bit for each needed tag: "cmnst" starts at 31, and an 'n', at place 2, brings it to 27.
  // Repeated and optional sections are parsed too but clear nothing new.
  uint32_t missing = (1u << needed.size()) - 1;
  while (missing != 0) {
    DataReader reader(stream);
    const char tag = static_cast<char>(reader.U32());
    const size_t place = needed.find(tag);
    const bool is_known = place != needed.npos || optional.find(tag) != optional.npos;
    if (reader.Failed() || !is_known) return Result(EngineError::kBadDataFile);
    if (place != needed.npos) missing &= ~(1u << place);
    const int result = ReadSection(tag, header, stream);
    // The bit was cleared before parsing, so a failure in the last section still missing reports
    // its own error. An earlier failure becomes kBadDataFile, because other sections are lacking
    // as well.
    if (result < 0) return missing == 0 ? result : Result(EngineError::kBadDataFile);
  }
  return 0;
}

}  // namespace

int LoadRecognitionData(EngineStream& stream) {
  if (const int refused = ApiStateCheck(ApiCall::kLoadRecognitionData)) return refused;
  if (StateHasAny(EngineState::kRecognitionDataLoaded)) {
    return Result(EngineError::kRecognitionDataLoaded);
  }
  DataReader reader(stream);
  const FileHeader header = ReadHeader(reader, kRecognitionFileKind, kRecognitionFileFormat, false);
  // Nothing has been loaded yet, so a refusal here leaves the state as it was. For an unsound
  // header 0 is tested instead of the number it gave.
  if (!CodePageMatches(header.is_sound ? header.code_page : 0)) {
    return Result(EngineError::kWrongCodePage);
  }
  StateSet(EngineState::kRecognitionDataLoaded);
  if (!header.is_sound) return Result(EngineError::kBadDataFile);
  if (const int result = ReadSections(header, "cmnst", "", stream)) return result;
  StatusSet(StatusWord::kCodePage, header.code_page);
  return header.code_page;
}

int UnloadRecognitionData() {
  if (const int refused = ApiStateCheck(ApiCall::kUnloadRecognitionData)) return refused;
  MpdSessionEnd();  // what the document has taught are codes of this data
  RecognitionDataFree();
  return 0;
}

// Also runs after a load that stopped halfway, so each of these must cope with a section that
// never came.
void RecognitionDataFree() {
  LexiconStateFree();
  SignatureSectionFree();
  CharacterSetsFree();
  NnModelFree();
  WordTableFree();
  StatusSet(StatusWord::kCodePage, 0);
  StateClear(EngineState::kRecognitionDataLoaded);
}

int LoadLexiconFile(EngineStream& stream) {
  if (const int refused = ApiStateCheck(ApiCall::kLoadRecognitionData)) return refused;
  DataReader reader(stream);
  const FileHeader header = ReadHeader(reader, kLexiconFileKind, kLexiconFileFormat, true);
  // A language is described in terms of the recognition data's character set.
  if (!header.is_sound || !HasDefaultCharacterSet()) return Result(EngineError::kBadDataFile);
  // The optional 'c' must stand before the last needed section, since reading ends once f, m, q
  // and s have come.
  ReadSections(header, "fmqs", "c", stream);
  return header.language;
}

}  // namespace dorvane
