// The recognition data files: how the engine's knowledge gets in.
//
// Both kinds of file are containers of tagged sections, each parsed by the module that owns its
// contents. One ".shp" file serves all languages of a code page: characters, templates, networks.
// One ".lng" file adds the lexicons of a language.
#ifndef DORVANE_ENGINE_CLASSIFY_RECOGNITION_DATA_H_
#define DORVANE_ENGINE_CLASSIFY_RECOGNITION_DATA_H_

#include <cstdint>

namespace dorvane {

class EngineStream;

inline constexpr uint16_t kRecognitionFileKind = 124;
inline constexpr uint16_t kRecognitionFileFormat = 86;
inline constexpr uint16_t kLexiconFileKind = 125;
inline constexpr uint16_t kLexiconFileFormat = 83;

// The code page of the data, or an error. After an error past the state tests, what was loaded
// stays until UnloadRecognitionData, and the data counts as loaded.
int LoadRecognitionData(EngineStream& stream);
int UnloadRecognitionData();
void RecognitionDataFree();  // the same, whatever the engine is doing

// The language of the file, whatever became of its sections, or kBadDataFile. Needs the recognition
// data's characters.
int LoadLexiconFile(EngineStream& stream);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_RECOGNITION_DATA_H_
