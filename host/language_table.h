// The languages that pages can be read in, and the files of data/ that each needs. A file that
// isn't named here is never read.
#ifndef DORVANE_HOST_LANGUAGE_TABLE_H_
#define DORVANE_HOST_LANGUAGE_TABLE_H_

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/classify/languages.h"
#include "hostkit/host_api.h"

namespace dorvane {

// Languages whose letters lie in one code page share one file of recognition data.
enum class ShapeGroup { kLatin1, kLatin2, kTurkish, kBaltic, kGreek, kCyrillic };
struct ShapeFile {
  const char* name;
  HostCodePage code_page;
};
inline constexpr ShapeFile kShapeFiles[] = {
    {"latin1.shp", HostCodePage::k1252},  {"latin2.shp", HostCodePage::k1250},
    {"turkish.shp", HostCodePage::k1254}, {"baltic.shp", HostCodePage::k1257},
    {"greek.shp", HostCodePage::k1253},   {"cyrillic.shp", HostCodePage::k1251},
};

// Its letters take the places of rarer ones in code page 1252.
inline constexpr char kVietnameseShapes[] = "vietnam.shp";

struct LanguageRow {
  int32_t host_language;  // the HostLanguage that a page enables
  ShapeGroup group;
  int engine_language;                // as the alphabets of charsettable.chr are numbered
  const char* file = nullptr;         // a lexicon file, a word list or a host's dictionary
  const char* name = nullptr;         // languages without words of their own have none,
  const char* code = nullptr;         // and no short name
  const char* punctuation = nullptr;  // for Setting::kOpeningSingleQuote and the five behind it
  bool is_file_optional = false;      // a host's data folder may lack it
};

inline constexpr LanguageRow kLanguageTable[] = {
    {0, ShapeGroup::kLatin1, 1, "english.lng", "english", "en"},
    {1, ShapeGroup::kLatin1, 2, "german.lng", "german", "de"},
    {2, ShapeGroup::kLatin1, 3, "french.lng", "french", "fr"},
    {10, ShapeGroup::kLatin1, 4, "spanish.lng", "spanish", "es"},
    {13, ShapeGroup::kLatin1, 5, "italian.lng", "italian", "it"},
    {3, ShapeGroup::kLatin1, 6, "dutch.lng", "dutch", "nl"},
    {5, ShapeGroup::kLatin1, 7, "swedish.lng", "swedish", "sv"},
    {4, ShapeGroup::kLatin1, 8, "norsk.lng", "norwegian", "no"},
    {6, ShapeGroup::kLatin1, 9, "finnish.lng", "finnish", "fi"},
    {7, ShapeGroup::kLatin1, 10, "danish.lng", "danish", "da"},
    {9, ShapeGroup::kLatin1, 11, "port.lng", "portuguese", "pt"},
    {45, ShapeGroup::kLatin1, 11, "port.lng", "brazilian", "pt-br"},
    {11, ShapeGroup::kLatin1, 37, "catalan_dic.txt", "catalan", "ca", "''\"\".,"},
    {126, ShapeGroup::kLatin1, kVietnameseId, "xivied.dmd", "vietnamese", "vi"},
    {39, ShapeGroup::kLatin1, 50},
    {40, ShapeGroup::kLatin1, 52},
    {41, ShapeGroup::kLatin1, 53},
    {44, ShapeGroup::kLatin1, 54},
    {52, ShapeGroup::kLatin1, 57},
    {55, ShapeGroup::kLatin1, 59},
    {56, ShapeGroup::kLatin1, 60},
    {57, ShapeGroup::kLatin1, 60},
    {12, ShapeGroup::kLatin1, 61},
    {51, ShapeGroup::kLatin1, 62},
    {8, ShapeGroup::kLatin1, 64},
    {63, ShapeGroup::kLatin1, 65},
    {71, ShapeGroup::kLatin1, 67},
    {75, ShapeGroup::kLatin1, 72},
    {87, ShapeGroup::kLatin1, 73},
    {105, ShapeGroup::kLatin1, 78},
    {108, ShapeGroup::kLatin1, 79},
    {113, ShapeGroup::kLatin1, 81},
    {54, ShapeGroup::kLatin1, 82},
    {118, ShapeGroup::kLatin1, 83},
    {16, ShapeGroup::kLatin2, 32, "polish.lng", "polish", "pl"},
    {17, ShapeGroup::kLatin2, 33, "czech.lng", "czech", "cs"},
    {19, ShapeGroup::kLatin2, 34, "hungar.lng", "hungarian", "hu"},
    {22, ShapeGroup::kLatin2, kRomanianId, "romanian_dic.txt", "romanian", "ro", "\x82'\x84\".,"},
    {23, ShapeGroup::kLatin2, 51},
    {21, ShapeGroup::kLatin2, 56},
    {114, ShapeGroup::kLatin2, 70},
    {18, ShapeGroup::kLatin2, 76},
    {20, ShapeGroup::kLatin2, 77},
    {24, ShapeGroup::kTurkish, 35, "turkish.lng", "turkish", "tr"},
    {70, ShapeGroup::kTurkish, 66},
    {15, ShapeGroup::kGreek, 36, "greek.lng", "greek", "el"},
    {25, ShapeGroup::kBaltic, 49},
    {61, ShapeGroup::kBaltic, 63},
    {26, ShapeGroup::kBaltic, 68, "latvian.lng", "latvian", "lv", nullptr, true},
    {27, ShapeGroup::kBaltic, 69},
    {36, ShapeGroup::kCyrillic, 13, "russian.lng", "russian", "ru"},
    {35, ShapeGroup::kCyrillic, 38},
    {34, ShapeGroup::kCyrillic, 39},
    {33, ShapeGroup::kCyrillic, 55},
    {31, ShapeGroup::kCyrillic, 71},
    {30, ShapeGroup::kCyrillic, 74},
};

// The lexicon of English where it's not of the page's group.
inline constexpr char kEnglishBesideOthers[] = "asciieng.lng";

// By its name or its code, in capitals or small letters.
std::optional<HostLanguage> LanguageByName(std::string_view name);
std::vector<std::string_view> LanguageNames();
std::string_view CodeOf(HostLanguage language);  // empty for those without a name

}  // namespace dorvane

#endif  // DORVANE_HOST_LANGUAGE_TABLE_H_
