// Page preparation as the engine's calls see it: what happens to a page between its arrival and its
// recognition.
#ifndef DORVANE_ENGINE_PREP_PREPROCESSING_H_
#define DORVANE_ENGINE_PREP_PREPROCESSING_H_

#include <cstdint>

namespace dorvane {

// For the length of the engine's life. 0 or an error.
int ImageProcessingStartup();
void ImageProcessingShutdown();

// Before an image arrives: drops what was found out about the one before. 0 or an error.
int PrepAcquisitionReset();
void PrepPageDataFree();

// Prepares the page as the options ask. 0 or an error.
int PreprocessPage(uint32_t options);

// Makes the loaded page ready for recognition: direction, skew, inversion. 0 or an error.
int PrepareRecognitionPage();

// True once a page was prepared as one that is printed in dots.
bool DotMatrixFlag();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREPROCESSING_H_
