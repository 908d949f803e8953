// Keeps characters and lexicons in step with the zone whose words are being read.
#ifndef DORVANE_ENGINE_CLASSIFY_ZONE_LANGUAGE_H_
#define DORVANE_ENGINE_CLASSIFY_ZONE_LANGUAGE_H_

namespace dorvane {

struct Rect;
struct WordChunk;

// Makes the character set and the lexicons of the word's zone the current ones.
void SelectZoneLanguage(int zone, const Rect& word);
void SelectZoneLanguage(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_ZONE_LANGUAGE_H_
