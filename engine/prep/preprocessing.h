// Page preparation as the engine's calls see it: what happens to a page between its arrival and its
// recognition.
#ifndef DORVANE_ENGINE_PREP_PREPROCESSING_H_
#define DORVANE_ENGINE_PREP_PREPROCESSING_H_

#include "engine/prep/prep_options.h"

namespace dorvane {

// For the length of the engine's life. 0 or an error.
int ImageProcessingStartup();
void ImageProcessingShutdown();

// For a new image, whose size and resolution are known: forgets what was found out about the one
// before.
void PrepAcquisitionReset();

// The current page shows something else than before: it has to be looked at anew. Its zones stay.
void PrepPageReplaced();

// What was found on the page: rule lines, the zones that the engine keeps for itself.
void PrepPageDataFree();

// At the end of a page or a session.
void PrepEndPage();

// Prepares the page as the options ask. 0 or an error.
int PreprocessWorker(PrepOption options);

// Makes the loaded page ready for recognition, once: measures its skew, and finds out what on it is
// no text. 0 or an error.
int PrepareRecognitionPage();

// Automatic zoning has seen the page. If there are no zones then, there is nothing to read.
bool PageZonedFlag();

// The page is printed in dots. Until the next image arrives.
bool DotMatrixFlag();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREPROCESSING_H_
