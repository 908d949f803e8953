// Drawn pages in every language that has a lexicon, and in one of each code page: sentences of
// testdata/languages/, or orders full of figures, names and codes. Their fonts are those that no
// template was made from.
#ifndef DORVANE_TESTKIT_LANGUAGE_PAGES_H_
#define DORVANE_TESTKIT_LANGUAGE_PAGES_H_

#include <string>
#include <string_view>
#include <vector>

#include "hostkit/host_api.h"
#include "testkit/text_page.h"

namespace dorvane::testkit {

struct LanguagePages {
  std::string_view name;
  HostLanguage language;
  int code_page;
  double most_wrong_percent;
};

const std::vector<LanguagePages>& AllLanguagePages();

enum class PageState { kClean, kWorn };
enum class PageContent { kSentences, kFigures };
TextPage DrawLanguagePage(const LanguagePages& language, PageState state,
                          PageContent content = PageContent::kSentences);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_LANGUAGE_PAGES_H_
