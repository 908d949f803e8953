/*
 * Draws a page of text for a language, clean or worn. The table gives each language its code page
 * and the share of errors it's allowed. DrawLanguagePage reads the text from a file named after
 * the language and picks a font by code page and state. Wear, where it's asked for, comes last.
 */
#include "testkit/language_pages.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

#include "testkit/source_path.h"
#include "testkit/wear.h"

namespace dorvane::testkit {
namespace {

constexpr int kVietnamesePage = 1258;  // code page 1252 with other letters

// Figures of "german" come from testdata/languages/figures/german.txt, sentences from the folder
// above. A file that can't be opened throws, while an empty one gives an empty text.
std::string ReadText(std::string_view language, PageContent content) {
  const std::string path = SourcePath("testdata/languages/") +
                           (content == PageContent::kFigures ? "figures/" : "") +
                           std::string(language) + ".txt";
  std::ifstream file(path);
  if (!file) throw std::runtime_error("can't read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

// A name here is also the name of the text files, so a new language needs both of its files before
// it can be drawn in both contents.
const std::vector<LanguagePages>& AllLanguagePages() {
  static const std::vector<LanguagePages> pages = {
      {"german", HostLanguage::kGerman, 1252, 1},
      {"french", HostLanguage::kFrench, 1252, 1},
      {"spanish", HostLanguage::kSpanish, 1252, 1},
      {"italian", HostLanguage::kItalian, 1252, 1},
      {"dutch", HostLanguage::kDutch, 1252, 1},
      {"swedish", HostLanguage::kSwedish, 1252, 1},
      {"norwegian", HostLanguage::kNorwegian, 1252, 1},
      {"finnish", HostLanguage::kFinnish, 1252, 1},
      {"danish", HostLanguage::kDanish, 1252, 1},
      {"portuguese", HostLanguage::kPortuguese, 1252, 1},
      {"brazilian", HostLanguage::kBrazilian, 1252, 1},
      {"catalan", HostLanguage::kCatalan, 1252, 1},
      {"polish", HostLanguage::kPolish, 1250, 1},
      {"czech", HostLanguage::kCzech, 1250, 1},
      {"hungarian", HostLanguage::kHungarian, 1250, 1},
      {"romanian", HostLanguage::kRomanian, 1250, 1},
      {"turkish", HostLanguage::kTurkish, 1254, 1},
      {"greek", HostLanguage::kGreek, 1253, 2},
      {"russian", HostLanguage::kRussian, 1251, 2},
      {"latvian", HostLanguage::kLatvian, 1257, 2},
      {"vietnamese", HostLanguage::kVietnamese, kVietnamesePage, 2},
  };
  return pages;
}

TextPage DrawLanguagePage(const LanguagePages& language, PageState state, PageContent content) {
  constexpr PageSetup kSetup = {.width = 512, .height = 396, .margin = 36};
  // The first has only Latin letters, and few accents.
  const bool has_letters = language.code_page != 1253 && language.code_page != 1251 &&
                           language.code_page != kVietnamesePage;
  // Only clean pages without Greek, Cyrillic or Vietnamese letters get the first font. Polish is
  // drawn in Caladea when clean and in Lato when worn, Russian in Lato both times.
  const char* family = has_letters && state == PageState::kClean ? "Caladea" : "Lato";
  const TextStyle style = {.font = InstalledFont(family, "Regular"), .points = 11};
  const TextPage page = DrawPage(kSetup, {{.runs = {{ReadText(language.name, content), style}}}});
  return state == PageState::kClean ? page : Worn(page, kOfficeScan, 1);
}

}  // namespace dorvane::testkit
