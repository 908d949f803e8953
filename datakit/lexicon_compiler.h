// Compiles words into the automaton that the engine checks its readings with, and writes the
// lexicon files of the languages.
#ifndef DORVANE_DATAKIT_LEXICON_COMPILER_H_
#define DORVANE_DATAKIT_LEXICON_COMPILER_H_

#include <ostream>
#include <span>
#include <string>

#include "datakit/languages.h"
#include "testkit/data_writer.h"

namespace dorvane::datakit {

// One lexicon record, without the id in front of it. The words are bytes of the code page.
void WriteLexiconRecord(testkit::DataWriter& writer, int code_page,
                        std::span<const std::string> words);

// Section 'm' of a recognition data file: the lexicon that takes words at run time, with its id.
void WriteUserLexicon(testkit::DataWriter& writer, int code_page);

// The whole lexicon file of a language. Progress and what was made go to `report`.
void WriteLanguageFile(testkit::DataWriter& writer, const Language& language, std::ostream& report);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_LEXICON_COMPILER_H_
