// datakit makes the files of data/. The same fonts and word lists give the same bytes.
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "datakit/built_in_templates.h"
#include "datakit/column_training.h"
#include "datakit/confidence_training.h"
#include "datakit/confusable_training.h"
#include "datakit/fonts.h"
#include "datakit/languages.h"
#include "datakit/letter_reader.h"
#include "datakit/letter_score.h"
#include "datakit/lexicon_compiler.h"
#include "datakit/look_alike_training.h"
#include "datakit/piece_training.h"
#include "datakit/property_table.h"
#include "datakit/recognition_file.h"
#include "datakit/restorer_training.h"
#include "datakit/word_lists.h"
#include "datakit/worn_glyph_training.h"

namespace dorvane::datakit {
namespace {

constexpr std::string_view kUsage =
    "datakit [--out FOLDER] [--only FILE]... [--pages FOLDER]... [--keep-templates]\n"
    "Makes the recognition data: all files of FOLDER (data), or those named. Templates take "
    "minutes;\n"
    "those of the files that are there can be kept when only characters or networks have changed.\n"
    "confidence_nets.inc, confusable_net.inc, worn_letter_net.inc, worn_digit_net.inc,\n"
    "money_sign_net.inc, piece_net.inc, built_in_templates.inc, print_restorer.inc,\n"
    "look_alike_net.inc and column_prices.inc, parts of sources, are made only when they are "
    "named.\n"
    "The last one learns from drawn pages and from those of the folders: PAGE.png with its true\n"
    "text in reading order, PAGE.txt.\n";

// The code page goes to WriteRecognitionFile and ReportScores. It must not be 0, which stands for
// files without recognition data in DataFile.
constexpr struct {
  std::string_view name;
  int code_page;
} kRecognitionFiles[] = {
    {"latin1.shp", 1252},
    {"latin2.shp", 1250},
    {"turkish.shp", 1254},
    {"baltic.shp", 1257},
    {"greek.shp", 1253},
    {"cyrillic.shp", 1251},
    {"vietnam.shp", kVietnamesePage},
};

// `write` only fills the writer in memory; Make saves the bytes afterwards.
struct DataFile {
  std::string_view name;
  std::function<void(testkit::DataWriter&)> write;
  // Left out of a run without --only.
  bool only_when_named = false;
  int code_page = 0;  // of recognition data
};

struct Options {
  std::filesystem::path folder = "data";
  // Views into the arguments of main, which last as long as the program. If it's empty, the files
  // are made that don't have to be named.
  std::vector<std::string_view> only;
  std::vector<std::filesystem::path> pages;
  bool keep_templates = false;
  bool help = false;
};

// Lists what can be made, without making it. The writer of column_prices.inc keeps a reference to
// `options`, which therefore has to outlive the list.
std::vector<DataFile> DataFiles(const Options& options) {
  std::vector<DataFile> files = {
      {"charsettable.chr", [](auto& writer) { WriteCharsetTable(writer); }},
      {"vietnamese_words.txt", [](auto& writer) { writer.Bytes(VietnameseWords()); }},
      {"confidence_nets.inc", [](auto& writer) { WriteConfidenceNets(writer, std::cout); }, true},
      {"confusable_net.inc", [](auto& writer) { WriteConfusableNet(writer, std::cout); }, true},
      {"worn_letter_net.inc", [](auto& writer) { WriteWornLetterNet(writer, std::cout); }, true},
      {"worn_digit_net.inc", [](auto& writer) { WriteWornDigitNet(writer, std::cout); }, true},
      {"money_sign_net.inc", [](auto& writer) { WriteMoneySignNet(writer, std::cout); }, true},
      {"piece_net.inc", [](auto& writer) { WritePieceNet(writer, std::cout); }, true},
      {"print_restorer.inc", [](auto& writer) { WritePrintRestorer(writer, std::cout); }, true},
      {"look_alike_net.inc", [](auto& writer) { WriteLookAlikeNet(writer, std::cout); }, true},
      {"column_prices.inc",
       [&options](auto& writer) { WriteColumnPrices(writer, options.pages, std::cout); }, true},
      {"built_in_templates.inc", [](auto& writer) { WriteBuiltInTemplates(writer, std::cout); },
       true},
  };
  for (const auto& [name, code_page] : kRecognitionFiles) {
    // The file of the same name in the output folder, or an empty name without --keep-templates.
    // It can still be read while the new one is being made, since Save replaces it only
    // afterwards.
    const std::string old_file = options.keep_templates ? options.folder / name : "";
    // Page and name are captured by value, as both are gone after this turn of the loop while the
    // function is called much later.
    const auto write = [page = code_page, old_file](auto& writer) {
      WriteRecognitionFile(writer, page, std::cout, old_file);
    };
    files.push_back({.name = name, .write = write, .code_page = code_page});
  }
  for (const Language& language : Languages()) {
    // Captures a reference, so the languages have to live until Run has made the last file.
    files.push_back({language.file, [&language](auto& writer) {
                       WriteLanguageFile(writer, language, std::cout);
                     }});
  }
  return files;
}

// --only and --pages add up when repeated, while the last --out wins. Reading goes on after
// --help, so an unknown argument behind it is still an error.
Options ReadOptions(const std::vector<std::string_view>& arguments) {
  Options options;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string_view argument = arguments[i];
    if (argument == "--help") {
      options.help = true;
    } else if (argument == "--keep-templates") {
      options.keep_templates = true;
    } else if (i + 1 < arguments.size() && argument == "--out") {
      options.folder = arguments[++i];
    } else if (i + 1 < arguments.size() && argument == "--only") {
      options.only.push_back(arguments[++i]);
    } else if (i + 1 < arguments.size() && argument == "--pages") {
      options.pages.emplace_back(arguments[++i]);
    } else {
      throw std::runtime_error("don't understand " + std::string(argument) + "; see --help");
    }
  }
  return options;
}

// The old file stays until the new one is whole.
void Save(const std::filesystem::path& path, const std::string& bytes) {
  // For data/latin1.shp this is data/latin1.shp.new. Being in the same folder, it can take the
  // place of the old file by a rename, without copying.
  std::filesystem::path unfinished = path;
  unfinished += ".new";
  std::ofstream file(unfinished, std::ios::binary);
  file << bytes;
  // Closing writes what is still buffered, so a full disk may show only now. That's why the check
  // comes after it and before the rename.
  file.close();
  if (!file) throw std::runtime_error("can't write " + unfinished.string());
  std::filesystem::rename(unfinished, path);
}

// If `write` throws, Save isn't reached and the file from an earlier run remains. The time
// includes saving.
void Make(const DataFile& file, const std::filesystem::path& folder) {
  std::cout << "== " << file.name << std::endl;
  const auto start = std::chrono::steady_clock::now();
  testkit::DataWriter writer;
  file.write(writer);
  Save(folder / file.name, writer.bytes);
  const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
  std::cout << writer.bytes.size() << " bytes in " << seconds.count() << " s" << std::endl;
}

// Shows how well fonts are read that took no part in the making.
void ReportScores(const std::filesystem::path& file, int code_page) {
  // Reads the file back from the folder, so the scores are those of the data as saved. Make has to
  // have run before.
  LetterReader reader(file.string());
  // Both scores use this one reader.
  const auto read = [&](const LetterSample& sample) { return reader.Read(sample); };
  const CodePageCharacters characters = PropertyTable::Read().ForCodePage(code_page);
  const std::vector<testkit::FontFile> fonts = HeldOutFonts();
  PrintScores("letters and digits read", ScoreLetters(fonts, characters, read), std::cout);
  PrintScores("marks among the readings", ScoreMarks(fonts, characters, read), std::cout);
}

void Run(const Options& options) {
  std::vector<DataFile> files = DataFiles(options);
  // All names are checked before the first file is made, so that a misspelt one doesn't show only
  // after minutes of work.
  for (const std::string_view name : options.only) {
    const bool exists = std::any_of(files.begin(), files.end(),
                                    [=](const DataFile& file) { return file.name == name; });
    if (!exists) throw std::runtime_error("makes no file " + std::string(name));
  }
  // What is left keeps the order of DataFiles, whatever the order of the names, and a file named
  // twice is made once. Naming a file overrides `only_when_named`.
  std::erase_if(files, [&](const DataFile& file) {
    if (options.only.empty()) return file.only_when_named;
    return std::find(options.only.begin(), options.only.end(), file.name) == options.only.end();
  });
  std::filesystem::create_directories(options.folder);
  // An exception ends the run here. Files that were finished before it stay.
  for (const DataFile& file : files) {
    Make(file, options.folder);
    if (file.code_page != 0) ReportScores(options.folder / file.name, file.code_page);
  }
}

}  // namespace
}  // namespace dorvane::datakit

// Exceptions from reading the options or making the files end here as a message and the exit
// status 1, so that a calling script can tell. Help counts as success.
int main(int argc, char** argv) {
  using namespace dorvane::datakit;
  try {
    // The two pointers are the ends of a range, which leaves out the name of the program.
    const Options options = ReadOptions({argv + 1, argv + argc});
    if (options.help) {
      std::cout << kUsage;
    } else {
      Run(options);
    }
    return 0;
  } catch (const std::exception& error) {
    std::cerr << "datakit: " << error.what() << '\n';
    return 1;
  }
}
