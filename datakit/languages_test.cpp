/*
 * Checks that the languages can be written as they are, and that a newcomer with a number already
 * in use is refused by name.
 */
#include "datakit/languages.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string_view>
#include <vector>

namespace dorvane::datakit {
namespace {

TEST(CharsetTable, RefusesANumberThatIsTaken) {
  std::vector<Language> languages(Languages().begin(), Languages().end());
  testkit::DataWriter writer;
  WriteCharsetTable(writer, languages);

  // Refers to the lasting list, not to the copy, whose elements may move when it grows.
  const Language& first = Languages().front();
  languages.push_back({.id = first.id, .name = "Newcomer", .code_page = 1252, .alphabet = "ab"});
  try {
    WriteCharsetTable(writer, languages);
    FAIL() << "two languages have the number " << first.id;
  } catch (const std::runtime_error& error) {
    EXPECT_NE(std::string_view(error.what()).find(first.name), std::string_view::npos)
        << error.what();
  }
}

}  // namespace
}  // namespace dorvane::datakit
