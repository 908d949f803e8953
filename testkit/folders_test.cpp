// The order of the folders, as the table in engine/README.md tells it, and of the files in each.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "testkit/source_path.h"

namespace dorvane::testkit {
namespace {

namespace fs = std::filesystem;

// These may include any folder.
const std::set<std::string> kBesideTheOthers = {"testkit", "bench", "datakit"};

struct Source {
  std::string path;  // "engine/lines/blob_row.cpp"
  std::vector<std::string> includes;

  std::string Folder() const { return fs::path(path).parent_path(); }
  bool IsTest() const { return path.ends_with("_test.cpp"); }
};

// Takes only quoted includes that begin their line; system headers in angle brackets don't count
// for the order of folders.
Source ReadSource(const fs::path& root, const fs::path& path) {
  constexpr std::string_view kInclude = "#include \"";
  Source source = {path, {}};
  std::ifstream file(root / path);
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(kInclude)) continue;
    line.erase(0, kInclude.size());
    source.includes.push_back(line.substr(0, line.find('"')));
  }
  return source;
}

std::vector<Source> ReadSources() {
  const fs::path root = SourcePath("");
  std::vector<Source> sources;
  for (auto i = fs::recursive_directory_iterator(root); i != end(i); ++i) {
    const fs::path path = i->path().lexically_relative(root);
    // The path is relative to the root, so this keeps out the build folder and the hidden ones at
    // the top, not those further down.
    if (path == "build" || path.native().starts_with('.')) i.disable_recursion_pending();
    if (path.extension() == ".h" || path.extension() == ".cpp") {
      sources.push_back(ReadSource(root, path));
    }
  }
  return sources;
}

// The row of each folder. A row begins as "| `engine/output/`, `engine/layout/` |".
std::map<std::string, int> RowsOfTable() {
  std::map<std::string, int> rows;
  std::ifstream file(SourcePath("engine/README.md"));
  int row = 0;
  // Every line of the file counts, not just those of the table, as only the order of the numbers
  // matters. Folders named in one line share a number.
  for (std::string line; std::getline(file, line); ++row) {
    if (!line.starts_with("| `")) continue;
    // Cuts out the first cell, which is then split at its blanks. From "`engine/output/`," the
    // inner substr takes what lies between the first backquote and "/`": "engine/output".
    std::istringstream folders(line.substr(1, line.find(" |") - 1));
    for (std::string name; folders >> name;) rows[name.substr(1, name.find("/`") - 1)] = row;
  }
  return rows;
}

TEST(Folders, IncludeOnlyWhatStandsBelowThem) {
  const std::map<std::string, int> rows = RowsOfTable();
  for (const Source& source : ReadSources()) {
    const std::string folder = source.Folder();
    if (kBesideTheOthers.contains(folder)) continue;
    // Stops the whole test at the first folder without a row, since rows.at() below needs one.
    ASSERT_TRUE(rows.contains(folder))
        << source.path << ": " << folder << "/ has no row in engine/README.md's table of folders";
    for (const std::string& include : source.includes) {
      const std::string included = fs::path(include).parent_path();
      if (included == folder || (included == "testkit" && source.IsTest())) continue;
      // A greater number stands further down. Equal numbers don't pass, so folders that share a
      // row may not include each other.
      if (rows.contains(included) && rows.at(included) > rows.at(folder)) continue;
      ADD_FAILURE() << source.path << " includes " << include << ", but " << included
                    << "/ doesn't stand below " << folder
                    << "/ in engine/README.md's table of folders";
    }
  }
}

using Includes = std::map<std::string, std::set<std::string>>;  // of a pair, x.h and x.cpp

// Goes through everything that a pair includes, directly or by way of others, but stays among the
// keys of the map, which are the pairs of one folder. The insertion also marks a pair as visited,
// which ends the walk in a circle. The starting pair gets into its own set only if some path leads
// back to it.
void Reach(const std::string& pair, const Includes& includes, std::set<std::string>& reached) {
  for (const std::string& next : includes.at(pair)) {
    if (includes.contains(next) && reached.insert(next).second) Reach(next, includes, reached);
  }
}

// Two may know each other; three are a knot.
TEST(Folders, HaveNoThreeFilesThatIncludeOneAnotherInACircle) {
  // Drops the extension, so that a header and its source file count as one and their includes are
  // put together.
  const auto pair_of = [](const std::string& file) { return fs::path(file).replace_extension(); };
  std::map<std::string, Includes> folders;
  for (const Source& source : ReadSources()) {
    if (source.IsTest()) continue;
    std::set<std::string>& includes = folders[source.Folder()][pair_of(source.path)];
    for (const std::string& include : source.includes) includes.insert(pair_of(include));
  }
  for (const auto& [folder, includes] : folders) {
    Includes reached;
    for (const auto& [pair, unused] : includes) Reach(pair, includes, reached[pair]);
    std::set<std::string> circles;
    for (const auto& [pair, others] : reached) {
      std::string circle;
      size_t size = 0;
      for (const std::string& other : others) {
        // Two pairs that reach each other are in the same circle. Each name in a set is also a key
        // of reached, so the [] here adds nothing to the map during the loop.
        if (!reached[other].contains(pair)) continue;
        circle += other + ' ';
        ++size;
      }
      // A pair in a circle counts itself: a and b that include each other give 2 and pass, a third
      // one gives 3. The names come sorted, so all members of a circle build the same string and
      // it's reported once.
      if (size > 2) circles.insert(circle);
    }
    EXPECT_TRUE(circles.empty()) << folder << "/: untie what includes one another: "
                                 << testing::PrintToString(circles);
  }
}

}  // namespace
}  // namespace dorvane::testkit
