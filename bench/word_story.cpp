// word_story: how one word of a scan is read, step by step (testkit/word_story.h).
//
//   word_story SCAN X,Y [--languages NAME,...] [--zone LEFT,TOP,RIGHT,BOTTOM]
//
// The place is one in the scan, as `recognise --letters` gives them, and the page is read like
// there.
#include "testkit/word_story.h"

#include <cmath>
#include <cstdio>
#include <iostream>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "host/dorvane.h"
#include "host/language_table.h"
#include "hostkit/host_setup.h"
#include "hostkit/image_file.h"
#include "program/picture_job.h"
#include "testkit/source_path.h"

namespace dorvane::testkit {
namespace {

// Reads one page of a scan while a listener follows the word at a given place and tells its story
// on standard output. The arguments become Options, and TellStory turns the place into page
// coordinates, sets up the page and its job, and runs the reading with the story listening. Any
// failure, from a wrong argument to a place without a word, is thrown and ends in main as a
// message and exit code 1.
constexpr char kUsage[] =
    "word_story SCAN X,Y [--languages NAME,...] [--zone LEFT,TOP,RIGHT,BOTTOM]";

struct Options {
  std::string scan;
  HostPoint place;
  // Used only without --languages; names given there replace English and do not add to it.
  std::vector<HostLanguage> languages = {HostLanguage::kEnglish};
  std::optional<HostRect> zone;
};

std::vector<HostLanguage> ReadLanguages(const std::string& names) {
  std::vector<HostLanguage> languages;
  std::istringstream list(names);
  for (std::string name; std::getline(list, name, ',');) {
    const std::optional<HostLanguage> language = LanguageByName(name);
    if (!language) throw std::runtime_error("no language '" + name + "'");
    languages.push_back(*language);
  }
  return languages;
}

Options ReadOptions(const std::vector<std::string>& arguments) {
  Options options;
  // The scan and the place make two arguments and each option adds a name and a value, so an odd
  // count means something is missing.
  if (arguments.size() < 2 || arguments.size() % 2 != 0 ||
      std::sscanf(arguments[1].c_str(), "%d,%d", &options.place.x, &options.place.y) != 2) {
    throw std::runtime_error(kUsage);
  }
  options.scan = arguments[0];
  for (size_t i = 2; i < arguments.size(); i += 2) {
    // New for each option, so numbers from a zone that was only partly read are never carried
    // over.
    HostRect zone;
    if (arguments[i] == "--languages") {
      options.languages = ReadLanguages(arguments[i + 1]);
    } else if (arguments[i] == "--zone" &&
               std::sscanf(arguments[i + 1].c_str(), "%d,%d,%d,%d", &zone.left, &zone.top,
                           &zone.right, &zone.bottom) == 4) {
      options.zone = zone;
    } else {
      throw std::runtime_error(kUsage);
    }
  }
  return options;
}

void TellStory(const Options& options) {
  const ImageFile file(options.scan);
  PixPointer overview;  // with it, the page is cut out of its surroundings as `recognise` does
  // A given zone changes the reading too: the page is then read without the overview, and the job
  // below does not look for zones itself.
  PageScan scan =
      options.zone ? file.ReadPage(0) : file.ReadPage(0, &overview, PageNotUpright::kIsTurned);
  PicturePoint place = {1.0 * options.place.x, 1.0 * options.place.y};
  if (scan.place) place = scan.place->FromFile(place);
  // The place goes from the file to the page first, where the scan has such a mapping, and is then
  // scaled: x = 100 with a scale of 1.5 becomes 150. This must come before the scan is moved into
  // the page.
  WordStory story(std::cout, static_cast<int>(std::lround(place.x * scan.x_scale)),
                  static_cast<int>(std::lround(place.y * scan.y_scale)));
  HostPage page(std::move(scan));
  for (const HostLanguage language : options.languages) page.EnableLanguage(language);
  page.AddZone(options.zone.value_or(page.Area()));
  CLetterCont letters;
  SetReadingListener(&story);
  PageJob job = PictureJob(page, &letters);
  job.finds_zones = !options.zone;
  const uint32_t result = RecognisePage(job);
  // The story lives only in this function, so the listener is taken away before the checks below
  // can throw and destroy it.
  SetReadingListener(nullptr);
  if (result != 0) throw std::runtime_error("the page ends with " + std::to_string(result));
  if (!story.HasWord()) throw std::runtime_error("no word was read there");
}

}  // namespace
}  // namespace dorvane::testkit

int main(int argc, char** argv) try {
  using namespace dorvane;
  // Skips the program's own name. Options are read first, so a wrong call ends with the usage text
  // before a scan is opened.
  const testkit::Options options = testkit::ReadOptions({argv + 1, argv + argc});
  SetHostDataFolder(testkit::SourcePath("data"));
  testkit::TellStory(options);
  DorvaneQuit();
  return 0;
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
