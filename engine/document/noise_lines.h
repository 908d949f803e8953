// Drawings, hatching and the rules of forms are read as lines of strokes, marks and doubtful
// letters. Where nobody said that there's text, such lines are none, but for those that stand in the
// row of well-read ones.
#ifndef DORVANE_ENGINE_DOCUMENT_NOISE_LINES_H_
#define DORVANE_ENGINE_DOCUMENT_NOISE_LINES_H_

namespace dorvane {

// They leave the document before its lines are analysed.
void DropNoiseLines();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_NOISE_LINES_H_
