// Turns the text of a page into the host's letters: characters in Unicode with their boxes and
// baselines, the spaces between them, and the line ends.
#ifndef DORVANE_HOST_VELD_LETTERS_H_
#define DORVANE_HOST_VELD_LETTERS_H_

#include <string_view>

#include "hostkit/host_api.h"

namespace dorvane {

struct PageRecord;

// A host knows the characters of its code pages, and lines. Who reads the text wants its
// paragraphs, too, and in Romanian commas in place of cedillas.
enum class LettersFor { kHost, kReader };

// Adds the letters to `letters`. False when the page or its image is not there; nothing is added
// then. Dots of leaders and hyphens are measured in the image, with the resolution that the engine
// was given.
bool ParseVELD(std::string_view text, PageHandle handle, CLetterCont& letters, int32_t y_resolution,
               LettersFor whom = LettersFor::kHost);

// The same when the engine has turned the page: dots and hyphens are measured there, and all
// letters are told where they stand on the host's image.
void ParseTurnedVELD(std::string_view text, const PageRecord& turned, const CPage& page,
                     CLetterCont& letters, LettersFor whom = LettersFor::kHost);

}  // namespace dorvane

#endif  // DORVANE_HOST_VELD_LETTERS_H_
