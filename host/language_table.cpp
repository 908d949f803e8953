#include "host/language_table.h"

namespace dorvane {

std::optional<HostLanguage> LanguageByName(std::string_view name) {
  for (const LanguageRow& row : kLanguageTable) {
    if (row.name != nullptr && row.name == name) return HostLanguage{row.host_language};
  }
  return std::nullopt;
}

std::vector<std::string_view> LanguageNames() {
  std::vector<std::string_view> names;
  for (const LanguageRow& row : kLanguageTable) {
    if (row.name != nullptr) names.emplace_back(row.name);
  }
  return names;
}

}  // namespace dorvane
