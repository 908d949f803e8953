// Customisation flags: how a host's configuration changes what the module does, by name.
#ifndef DORVANE_HOST_CUSTOMISATION_H_
#define DORVANE_HOST_CUSTOMISATION_H_

#include <string>
#include <string_view>

#include "hostkit/host_api.h"

namespace dorvane {

class IntegerFlag : public THRESHOLD<INT_THRESHOLD> {
 public:
  IntegerFlag(const char* name, int32_t default_value, const char* type);
};

class TextFlag : public ARRAY_THRESHOLD {
 public:
  explicit TextFlag(const char* name);
  bool IsSet() const { return text()[0] != 0; }
};

// The default stands in brackets. Texts are empty by default, and no file is written then.
extern IntegerFlag dvn_fix_cyrillic;           // Latin look-alikes in Cyrillic text (1)
extern IntegerFlag dvn_load_Vie_dict;          // the host's dictionary for Vietnamese (0)
extern IntegerFlag dvn_vie_disables_eng;       // Vietnamese pages are read without English (1)
extern IntegerFlag dvn_vie_suspectshorteng;    // short English words don't count there (0)
extern IntegerFlag dvn_correct_char_baseline;  // baselines follow the letters of a line (1)
extern IntegerFlag dvn_exact_hyphen_box;       // hyphens at line ends are measured in the image (1)
extern TextFlag dvn_save_veld;                 // file for each page's text as the engine wrote it
extern TextFlag dvn_debug_logfile;             // file for warnings about that text
extern TextFlag _save_suspect1F;               // file-name pattern for lists of unknown words

// The file name that a pattern stands for on one page of a file. In the pattern, "*/" is the
// folder of the page's file, "*" its name, "*" behind a dot its extension, and "%===%" the page's
// number in at least as many digits as there are signs; "%12%" adds 12 to it.
std::string ExpandFileNamePattern(const std::string& page_path, int32_t page_number,
                                  std::string_view pattern);

}  // namespace dorvane

#endif  // DORVANE_HOST_CUSTOMISATION_H_
