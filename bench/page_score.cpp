// page_score: how well whole pages are read, mistake by mistake. They are read on all cores.
//
//   page_score                        the drawn pages
//   page_score NAME...                those with such a name, as "Lato Italic 12"
//   page_score --languages NAME...    drawn pages in these languages, or without a name in all
//   page_score --documents KIND...    drawn documents in grey and colour, as ./recognise reads them
//   page_score SCAN.tif...            scans, as ./recognise reads them. In testdata/scans, or
//                                     else beside each, stands its true text: SCAN.txt, or
//                                     SCAN.zones.txt with a line [left,top,right,bottom] before the
//                                     text of each zone. Then it is also read zone by zone, which
//                                     tells about its letters alone.
//   page_score FOLDER...              sums up all scans in a folder that have a true text
//   page_score --unordered FOLDER...  the same, where true texts aren't in reading order
//   page_score --pictures FOLDER ...  also draws the mistakes over each page
//   page_score --save FOLDER ...      also writes each page as ./recognise can read it
//   page_score --since FILE ...       also lists the pages that read otherwise than at the first
//                                     call with this file, the worst change first
//   page_score --rules ...            also tells what each pass and late rule did to words, and
//                                     every word that it took farther from its true text
#include <leptonica/allheaders.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <sstream>

#include "bench/in_processes.h"
#include "bench/mistake_picture.h"
#include "bench/read_scan.h"
#include "hostkit/host_setup.h"
#include "hostkit/image_file.h"
#include "testkit/document_pages.h"
#include "testkit/language_pages.h"
#include "testkit/read_page.h"
#include "testkit/reading_pages.h"
#include "testkit/reading_score.h"
#include "testkit/rule_effects.h"
#include "testkit/source_path.h"

namespace dorvane::testkit {
namespace {

// Reads pages and scores them against their true texts. The arguments become a list of ScoredPage,
// each with a closure that draws or loads its page, reads it and has a PageReader judge it. Score
// runs the closures, in other processes or, with --rules, one by one in this one, and sums the
// counts up by group. EarlierCounts sets them against those in a file. Main takes out the options
// and sets the data folder before anything is read.
struct TrueZone {
  std::vector<HostRect> area;  // empty: the whole page
  std::string text;
};

// Where there are zones, the text is that of all zones in the order of their file.
struct TruePage {
  std::string text;
  std::vector<TrueZone> zones;  // none when only the text is known
};

// A file that can't be opened gives an empty string, which callers take as no true text.
std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TruePage TruePageBeside(std::filesystem::path scan) {
  TruePage page = {ReadFile(scan.replace_extension(".txt")), {}};
  if (!page.text.empty()) return page;
  // Works on the path that the first replacement changed: page.tif became page.txt and now becomes
  // page.zones.txt. An empty page.txt counts as none.
  std::ifstream file(scan.replace_extension(".zones.txt"));
  for (std::string line; std::getline(file, line);) {
    HostRect area;
    // A line from which all four numbers can be read, such as [10,20,300,400], starts a new zone
    // and isn't part of the text.
    if (std::sscanf(line.c_str(), "[%d,%d,%d,%d]", &area.left, &area.top, &area.right,
                    &area.bottom) == 4) {
      page.zones.push_back({{area}, {}});
    } else if (!page.zones.empty()) {
      // Lines before the first zone are dropped. The others go to their zone and to the page, as
      // the page is also read as a whole.
      page.zones.back().text += line + '\n';
      page.text += line + '\n';
    }
  }
  return page;
}

TruePage TruePageOf(const std::filesystem::path& scan) {
  // Only the file name counts here, so a text in testdata/scans comes before the one beside the
  // scan, whatever folder that is in.
  TruePage page = TruePageBeside(testkit::SourcePath("testdata/scans/") + scan.filename().string());
  return page.text.empty() ? TruePageBeside(scan) : page;
}

// A page that can't be read is one without text.
template <class Read>
PageReading ReadingOf(const Read& read) {
  // The empty reading is still scored, so a failed page lowers the result instead of dropping out
  // of it. Exceptions other than std::runtime_error pass through.
  try {
    return read();
  } catch (const std::runtime_error& error) {
    std::cerr << error.what() << '\n';
    return {};
  }
}

// As ./recognise does.
PageReading ReadPageOf(const ImageFile& file, PageScan scan, PixPointer overview) {
  HostPage page(std::move(scan), file.path());
  CLetterCont letters;
  const uint32_t result = ReadScan(file, page, std::move(overview), letters);
  return TakeReading(result, letters, page);
}

struct Options {
  std::string mistakes, pages;  // the folders where pictures go; empty: nowhere
  std::string since;            // the file with the counts of an earlier call
  bool tells_rules = false;
};

std::string PngOf(const std::string& folder, const std::string& name) {
  return folder + "/" + name + ".png";
}

struct PageResult {
  ReadingCounts counts;
  std::string told;  // mistake by mistake
};

class PageReader {
 public:
  // Keeps a reference to the options, so they must outlive the reader. With --rules the address of
  // effects_ is handed out as listener, and it must stay valid until the destructor takes it back.
  explicit PageReader(const Options& options) : options_(options) {
    if (options.tells_rules) SetReadingListener(&effects_);
  }
  ~PageReader() { SetReadingListener(nullptr); }
  // The end of a copy would remove the listener while the first reader still needs it.
  PageReader(const PageReader&) = delete;
  PageReader& operator=(const PageReader&) = delete;

  void Save(const std::string& name, const TextPage& page) const {
    if (!options_.pages.empty()) page.image.WritePng(PngOf(options_.pages, name), page.dpi);
  }
  void Save(const std::string& name, const PixPointer& picture) const {
    if (options_.pages.empty()) return;
    const std::string file = PngOf(options_.pages, name);
    // pixWrite returns 0 on success. The closures save outside ReadingOf, so a picture that can't
    // be written isn't mistaken for a page without text.
    if (pixWrite(file.c_str(), picture.get(), IFF_PNG) != 0) {
      throw std::runtime_error("can't write " + file);
    }
  }

  // Treats the whole page as one zone, but scores it with ScoreInAnyOrder, where ReadZones uses
  // ScoreReading.
  PageResult Judge(const std::string& name, const PageScan& scan, const std::string& truth,
                   const PageReading& reading) {
    return Judge(name, scan, {{truth, reading, ScoreInAnyOrder(truth, reading.text)}});
  }

  // Reads each zone by itself and judges them together, so that a page gives one result. An empty
  // area stands for the whole page, which is how drawn pages come through here.
  PageResult ReadZones(const std::string& name, const PageScan& scan,
                       const std::vector<TrueZone>& zones,
                       HostLanguage language = HostLanguage::kEnglish) {
    std::vector<ReadZone> read;
    for (const auto& [area, truth] : zones) {
      PageReading reading = ReadingOf([&] { return ReadPage(scan, area, {language}); });
      // Has to come before the reading is moved into the list.
      ReadingScore score = ScoreReading(truth, reading.text);
      read.push_back({truth, std::move(reading), std::move(score)});
    }
    return Judge(name, scan, read);
  }

  void PrintRules() const {
    if (options_.tells_rules) effects_.Print(std::cout);
  }

 private:
  struct ReadZone {
    std::string truth;
    PageReading reading;
    ReadingScore score;
  };

  PageResult Judge(const std::string& name, const PageScan& scan,
                   const std::vector<ReadZone>& zones) {
    ReadingScore sum;
    MistakePicture picture(scan);
    for (const auto& [truth, reading, score] : zones) {
      if (!options_.mistakes.empty()) picture.Draw(score, reading);
      if (options_.tells_rules) {
        effects_.AddPage(reading, truth, score, scan.x_scale, scan.y_scale);
      }
      sum.Add(score);
      // Appended zone after zone, so that PrintScore gets the mistakes of the page as one list.
      std::ranges::copy(score.mistakes, std::back_inserter(sum.mistakes));
    }
    if (!options_.mistakes.empty()) picture.WritePng(PngOf(options_.mistakes, name));
    std::ostringstream told;
    PrintScore(name, sum, told);
    // Only the counts of the sum are kept; the mistakes live on as text.
    return {sum, told.str()};
  }

  const Options& options_;
  RuleEffects effects_;
};

// A page to be read, and the groups that it counts for.
struct ScoredPage {
  // Never empty: the first group is also part of the key under which EarlierCounts files the page,
  // so another first group makes it a new page there.
  std::vector<std::string> groups;
  std::string name;
  std::function<PageResult(PageReader&)> read;
  bool is_ordered = true;  // its true text is in reading order
  bool is_told = true;     // or else only summed up
};

// The name must match as a whole. An empty list wants everything.
bool IsWanted(std::string_view name, const std::vector<std::string>& wanted) {
  return wanted.empty() || std::find(wanted.begin(), wanted.end(), name) != wanted.end();
}

std::vector<ScoredPage> LanguagePagesOf(const std::vector<std::string>& names) {
  std::vector<ScoredPage> pages;
  for (const LanguagePages& language : AllLanguagePages()) {
    if (!IsWanted(language.name, names)) continue;
    for (const PageContent content : {PageContent::kSentences, PageContent::kFigures}) {
      for (const PageState state : {PageState::kClean, PageState::kWorn}) {
        // Each language gives four pages in two groups: clean and worn pages share a group and
        // differ in name, as in "X, figures" and "X, figures, worn".
        const std::string of_figures = content == PageContent::kFigures ? ", figures" : "";
        const std::string group = std::string(language.name) + of_figures;
        const std::string name = group + (state == PageState::kWorn ? ", worn" : "");
        // Here [=] copies the language into the closure, although the loop variable is a
        // reference.
        pages.push_back({{group, "all" + of_figures}, name, [=](PageReader& reader) {
                           const TextPage page = DrawLanguagePage(language, state, content);
                           reader.Save(name, page);
                           return reader.ReadZones(name, ScanOf(page.image, page.dpi),
                                                   {{{}, page.Text()}}, language.language);
                         }});
      }
    }
  }
  return pages;
}

std::vector<ScoredPage> Documents(const std::vector<std::string>& names) {
  std::vector<ScoredPage> pages;
  const auto add = [&](const std::string& group, const std::vector<DocumentKind>& kinds,
                       std::span<const DocumentFile> files) {
    for (const DocumentKind& kind : kinds) {
      if (!IsWanted(kind.name, names)) continue;
      for (const DocumentFile& file : files) {
        const std::string name = kind.name + ", " + file.name;
        // The closure refers to kind and file and is run after this function has returned, so the
        // lists that hold them must still exist then.
        pages.push_back({{kind.name, group, group + ", " + file.name},
                         name,
                         [=, &kind, &file](PageReader& reader) {
                           const DrawnDocument drawn = DrawDocumentPage(kind, file);
                           reader.Save(name, drawn.picture);
                           // With a null destination pixCopy makes a new Pix, so each call hands
                           // over one of its own and drawn.picture stays whole.
                           const auto copy = [&] {
                             return PixPointer(pixCopy(nullptr, drawn.picture.get()));
                           };
                           const PageScan scan = MakePageScan(copy(), nullptr, copy);
                           return reader.Judge(name, scan, drawn.text,
                                               ReadingOf([&] { return ReadPicture(scan); }));
                         }});
      }
    }
  };
  add("documents", AllDocumentKinds(), kDocumentFiles);
  add("pages in order", DocumentsInOrder(), kOrderFiles);
  add("hard documents", HardDocuments(), kHardFiles);
  return pages;
}

// None without a true text.
std::vector<ScoredPage> PagesOfScan(const std::string& file, const std::string& group) {
  const TruePage truth = TruePageOf(file);
  if (truth.text.empty()) return {};
  const std::string name = std::filesystem::path(file).stem();
  std::vector<ScoredPage> pages = {
      {{group}, name, [=](PageReader& reader) {
         // Opened when the page is read, not when the list is made, so a long list doesn't hold
         // all its files open.
         const ImageFile image(file);
         reader.Save(name, image.ReadPicture(0).pixels);
         PixPointer overview;
         const PageScan scan = image.ReadPage(0, &overview, PageNotUpright::kIsTurned);
         // ReadingOf calls the lambda once, so the overview can be moved out in it. The scan is
         // copied, because Judge needs it too.
         return reader.Judge(name, scan, truth.text, ReadingOf([&] {
                               return ReadPageOf(image, scan, std::move(overview));
                             }));
       }}};
  // With zones the scan is listed a second time, under a group of its own, so that the two ways of
  // reading aren't summed up together.
  if (truth.zones.empty()) return pages;
  const std::string of_zones = name + ", zone by zone";
  pages.push_back({{group + ", zone by zone"}, of_zones, [=](PageReader& reader) {
                     const PageScan scan =
                         ImageFile(file).ReadPage(0, nullptr, PageNotUpright::kIsTurned);
                     return reader.ReadZones(of_zones, scan, truth.zones);
                   }});
  return pages;
}

std::vector<ScoredPage> PagesOfFolder(const std::filesystem::path& folder, bool is_ordered) {
  // The set sorts the paths, since a directory_iterator gives them in no particular order.
  std::set<std::string> files;
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    // Whatever isn't a .txt is taken for a scan; PagesOfScan then gives nothing for files without
    // a true text.
    if (file.is_regular_file() && file.path().extension() != ".txt") files.insert(file.path());
  }
  std::vector<ScoredPage> pages;
  for (const std::string& file : files) {
    // canonical drops a slash at the end: for "scans/" the group is "scans", where filename()
    // alone would be empty.
    for (ScoredPage& page : PagesOfScan(file, std::filesystem::canonical(folder).filename())) {
      page.is_ordered = is_ordered;
      page.is_told = false;
      pages.push_back(std::move(page));
    }
  }
  return pages;
}

std::vector<ScoredPage> DrawnPages(const std::vector<std::string>& names) {
  std::vector<ReadingPage> drawn = DrawReadingPages(true);
  std::ranges::move(DrawHardPages(), std::back_inserter(drawn));
  std::vector<ScoredPage> pages;
  for (const ReadingPage& page : drawn) {
    // Part of a name is enough here, unlike in IsWanted: "Italic" picks each page with that word
    // in its name.
    const auto is_in_name = [&](const std::string& name) {
      return page.name.find(name) != std::string::npos;
    };
    if (!names.empty() && std::ranges::none_of(names, is_in_name)) continue;
    pages.push_back(
        {{kGroupNames[static_cast<int>(page.group)]}, page.name, [=](PageReader& reader) {
           // The page lies in the closure as a copy, since the list of drawn pages ends with this
           // function.
           reader.Save(page.name, page.page);
           return reader.ReadZones(page.name, ScanOf(page.page.image, page.page.dpi),
                                   {{{}, page.page.Text()}});
         }});
  }
  return pages;
}

std::vector<ScoredPage> PagesOf(const std::vector<std::string>& arguments) {
  // Counts only as the first argument that Main has left; all after it are names.
  if (!arguments.empty() && arguments[0] == "--languages") {
    return LanguagePagesOf({arguments.begin() + 1, arguments.end()});
  }
  if (!arguments.empty() && arguments[0] == "--documents") {
    return Documents({arguments.begin() + 1, arguments.end()});
  }
  std::vector<ScoredPage> pages;
  std::vector<std::string> names;
  bool is_ordered = true;
  for (const std::string& argument : arguments) {
    if (argument == "--unordered") {
      // Holds for the folders that follow. In "A --unordered B" only B is taken as unordered, and
      // single scans aren't affected.
      is_ordered = false;
    } else if (std::filesystem::is_directory(argument)) {
      std::ranges::move(PagesOfFolder(argument, is_ordered), std::back_inserter(pages));
    } else if (std::filesystem::exists(argument)) {
      std::vector<ScoredPage> scan = PagesOfScan(argument, "scans");
      if (scan.empty()) std::cerr << "page_score: no true text for " << argument << '\n';
      std::ranges::move(scan, std::back_inserter(pages));
    } else {
      names.push_back(argument);
    }
  }
  // The sizes are equal when all arguments were names, or when there were none, and then drawn
  // pages are read. With a folder or a scan among them, names pick nothing.
  return arguments.size() == names.size() ? DrawnPages(names) : pages;
}

// The counts of each page as they were when the page first came with this file.
class EarlierCounts {
 public:
  explicit EarlierCounts(std::string path) : path_(std::move(path)) {
    // Without --since the path is empty, nothing opens and the map stays empty.
    std::ifstream file(path_);
    for (std::string page; std::getline(file, page, '\t');) {
      Words& words = words_[page];
      // std::ws also takes the line end, which would otherwise become the start of the next page's
      // name.
      file >> words.right >> words.read >> std::ws;
    }
  }

  void Compare(const std::string& page, const ReadingCounts& counts) {
    const Words now = {counts.words_right, counts.words_read};
    // try_emplace leaves an entry that is already there as it is, so a page is always compared
    // with its first counts. A new page is compared with itself, shows no change, and is added to
    // the file.
    const auto [earlier, is_new] = words_.try_emplace(page, now);
    if (is_new) {
      std::ofstream(path_, std::ios::app) << page << '\t' << now.right << ' ' << now.read << '\n';
    }
    const int won = now.right - earlier->second.right;
    const int more_false = now.False() - earlier->second.False();
    // If the words right go from 90 to 95 and those read from 100 to 103, the false ones go from
    // 10 to 8: won is 5, more_false is -2 and the gain is 7.
    if (won != 0 || more_false != 0) changes_.insert({won - more_false, {page, won, more_false}});
  }

  void PrintChanges() const {
    for (const auto& [gain, change] : changes_) {
      std::cout << std::showpos << change.won << " true words, " << change.more_false
                << " false ones: " << std::noshowpos << change.page << '\n';
    }
  }

 private:
  struct Words {
    int False() const { return read - right; }
    int right = 0, read = 0;
  };
  struct Change {
    std::string page;
    int won, more_false;
  };

  const std::string path_;
  std::map<std::string, Words> words_;
  // A multimap, as pages may gain the same. Its rising order puts the worst change first.
  std::multimap<int, Change> changes_;  // by what they gain
};

// False when a page can't be read.
bool Score(const std::vector<ScoredPage>& pages, const Options& options) {
  PageReader reader(options);
  EarlierCounts earlier(options.since);
  std::map<std::string, ReadingCounts> groups;
  bool all_read = true;
  const auto add = [&](const ScoredPage& page, PageResult result) {
    // These two counts depend on the order of the true text, so they would mean nothing here and
    // would spoil the sums of the group.
    if (!page.is_ordered) result.counts.words_ordered = result.counts.words_moved = 0;
    if (page.is_told) std::cout << result.told;
    // Without --since there's no file to add new pages to.
    if (!options.since.empty()) earlier.Compare(page.groups[0] + "/" + page.name, result.counts);
    for (const std::string& group : page.groups) groups[group].Add(result.counts);
  };
  // The effects gather in the memory of this reader. Another process would fill only its own, and
  // they'd be lost with it.
  if (options.tells_rules) {  // which the reader sums up
    for (const ScoredPage& page : pages) add(page, page.read(reader));
  } else {
    const auto read = [&](size_t i) {
      const PageResult result = pages[i].read(reader);
      // An answer is one string: first the bytes of the counts, then the text. This needs a
      // ReadingCounts that can be copied as bytes; a pointer or string in it would mean nothing in
      // this process.
      return std::string(reinterpret_cast<const char*>(&result.counts), sizeof(result.counts)) +
             result.told;
    };
    DoInProcesses(pages.size(), read, [&](size_t i, const std::optional<std::string>& answer) {
      // A page without an answer is left out of all sums and makes the exit code 1. One whose
      // reading threw std::runtime_error does answer, with the score of an empty text.
      if (!answer) {
        std::cerr << "page_score: can't read " << pages[i].name << '\n';
        all_read = false;
        return;
      }
      PageResult result = {{}, answer->substr(sizeof(ReadingCounts))};
      // Copied rather than cast, as the characters of a string needn't be aligned for a
      // ReadingCounts.
      std::memcpy(&result.counts, answer->data(), sizeof(result.counts));
      add(pages[i], std::move(result));
    });
  }
  std::cout << '\n';
  PrintTable(groups, std::cout);
  earlier.PrintChanges();
  reader.PrintRules();
  return all_read;
}

int Main(std::vector<std::string> arguments) {
  Options options;
  // Points at the fields of options, so that one branch below can fill any of the three.
  const std::map<std::string, std::string*> with_value = {
      {"--save", &options.pages}, {"--pictures", &options.mistakes}, {"--since", &options.since}};
  // Takes options out wherever they stand and leaves the rest to PagesOf. erase returns the place
  // of what follows, so only the last branch steps on. An option at the very end has no value and
  // is left in: "--save" alone is then looked for as the name of a page.
  for (auto argument = arguments.begin(); argument != arguments.end();) {
    const auto option = with_value.find(*argument);
    if (*argument == "--rules") {
      options.tells_rules = true;
      argument = arguments.erase(argument);
    } else if (option != with_value.end() && arguments.end() - argument > 1) {
      *option->second = argument[1];
      argument = arguments.erase(argument, argument + 2);
    } else {
      ++argument;
    }
  }
  for (const std::string& folder : {options.pages, options.mistakes}) {
    if (!folder.empty()) std::filesystem::create_directories(folder);
  }
  const char* data = std::getenv("DORVANE_DATA");  // other data, to compare
  SetHostDataFolder(data != nullptr ? data : testkit::SourcePath("data"));
  const std::vector<ScoredPage> pages = PagesOf(arguments);
  if (pages.empty()) {
    std::cerr << "page_score: there's no such file, and no page of this name\n";
    return 1;
  }
  const bool all_read = Score(pages, options);
  // The reader ended with Score, so its listener is gone before this call.
  DorvaneQuit();
  return all_read ? 0 : 1;
}

}  // namespace
}  // namespace dorvane::testkit

// Leaves out argv[0], the name of the program.
int main(int argc, char** argv) {
  return dorvane::testkit::Main({argv + 1, argv + argc});
}
