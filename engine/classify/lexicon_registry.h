// The loaded lexicons by their number, and the user lexicon that takes words at run time.
#ifndef DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_
#define DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_

namespace dorvane {

class EngineStream;

// Loads a data file's lexicons: all of them, or only the first. After a failure no lexicon at all
// is left.
int LexiconSectionLoad(EngineStream& stream, bool all);

// A language's punctuation: decimal separators, quotes.
int LexiconHeaderRead(EngineStream& stream);

void LexiconStateFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_LEXICON_REGISTRY_H_
