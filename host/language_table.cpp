/*
 * Scans kLanguageTable from the top for a name or code, or for a host number, and returns nothing
 * when no row fits or the row has no name.
 */
#include "host/language_table.h"

#include <string>

namespace dorvane {

std::optional<HostLanguage> LanguageByName(std::string_view name) {
  std::string small(name);
  for (char& letter : small) {
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  }
  for (const LanguageRow& row : kLanguageTable) {
    // The check of the name covers the code too: rows have both or neither, and a null code can't
    // be compared.
    if (row.name != nullptr && (row.name == small || row.code == small)) {
      return HostLanguage{row.host_language};
    }
  }
  return std::nullopt;
}

std::string_view CodeOf(HostLanguage language) {
  for (const LanguageRow& row : kLanguageTable) {
    if (HostLanguage{row.host_language} == language && row.code != nullptr) return row.code;
  }
  return {};
}

std::vector<std::string_view> LanguageNames() {
  std::vector<std::string_view> names;
  for (const LanguageRow& row : kLanguageTable) {
    if (row.name != nullptr) names.emplace_back(row.name);
  }
  return names;
}

}  // namespace dorvane
