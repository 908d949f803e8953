// Gives the engine the recognition data and the lexicons of a page's languages. What is loaded
// stays until a page brings other languages, or a setting of the host changes what they hold.
#ifndef DORVANE_HOST_LANGUAGE_SETUP_H_
#define DORVANE_HOST_LANGUAGE_SETUP_H_

#include "hostkit/host_api.h"

namespace dorvane {

// False when a data file is missing or damaged. The next page tries again.
bool DVN_SetUpLanguages(const CPage& page);

// The engine has ended, and its languages with it.
void ForgetLanguages();

// As the last page had them.
bool IsLanguageEnabled(int32_t host_language);
HostCodePage CurrentCodePage();
int PageLexiconSetId();

}  // namespace dorvane

#endif  // DORVANE_HOST_LANGUAGE_SETUP_H_
