// page_score: how well whole pages are read, mistake by mistake.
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
//   page_score --pictures FOLDER ...  also draws the mistakes over each page
//   page_score --save FOLDER ...      also writes each page as ./recognise can read it
//   page_score --rules ...            also tells what each pass and late rule did to words, and
//                                     every word that it took farther from its true text
#include <leptonica/allheaders.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <span>

#include "hostkit/host_setup.h"
#include "hostkit/image_file.h"
#include "testkit/document_pages.h"
#include "testkit/language_pages.h"
#include "testkit/overlay.h"
#include "testkit/read_page.h"
#include "testkit/reading_pages.h"
#include "testkit/reading_score.h"
#include "testkit/rule_effects.h"
#include "testkit/source_path.h"
#include "testkit/utf8.h"

namespace dorvane::testkit {
namespace {

struct TrueZone {
  std::vector<HostRect> area;  // empty: the whole page
  std::string text;
};

struct TruePage {
  std::string text;
  std::vector<TrueZone> zones;  // none when only the text is known
};

std::string ReadFile(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TruePage TruePageBeside(std::filesystem::path scan) {
  TruePage page = {ReadFile(scan.replace_extension(".txt")), {}};
  if (!page.text.empty()) return page;
  std::ifstream file(scan.replace_extension(".zones.txt"));
  for (std::string line; std::getline(file, line);) {
    HostRect area;
    if (std::sscanf(line.c_str(), "[%d,%d,%d,%d]", &area.left, &area.top, &area.right,
                    &area.bottom) == 4) {
      page.zones.push_back({{area}, {}});
    } else if (!page.zones.empty()) {
      page.zones.back().text += line + '\n';
      page.text += line + '\n';
    }
  }
  return page;
}

TruePage TruePageOf(const std::filesystem::path& scan) {
  TruePage page = TruePageBeside(testkit::SourcePath("testdata/scans/") + scan.filename().string());
  return page.text.empty() ? TruePageBeside(scan) : page;
}

std::string ToUtf8(std::u32string_view text) {
  std::string result;
  for (const char32_t code : text) AppendUtf8(result, code);
  return result;
}

// The page as the engine got it, with its mistakes drawn over it: their letters in boxes, and above
// them the true text and what was read.
class MistakePicture {
 public:
  explicit MistakePicture(const PageScan& scan)
      : x_scale_(scan.x_scale), y_scale_(scan.y_scale), overlay_(ImageOf(scan)) {}

  void Draw(const ReadingScore& score, const PageReading& reading) {
    if (reading.letters.empty()) return;
    const std::u32string read = ComparedText(reading.text);
    const auto letter_at = [&](size_t place) {
      const auto spaces =
          std::count_if(read.begin(), read.begin() + static_cast<ptrdiff_t>(place),
                        [](char32_t code) { return code == U' ' || code == U'\n'; });
      return std::min(place - static_cast<size_t>(spaces), reading.letters.size() - 1);
    };
    for (const ReadingMistake& mistake : score.mistakes) {
      const size_t first = letter_at(mistake.read_place);
      const size_t last = std::min(mistake.read_place + mistake.read.size(), read.size());
      const size_t end = std::max(letter_at(last), first + 1);
      for (size_t i = first; i < std::min(end, reading.letters.size()); ++i) {
        overlay_.Box(OnScan(reading.letters[i].box), kRed);
      }
      const Rect box = OnScan(reading.letters[first].box);
      overlay_.Label(box.left, box.top, ToUtf8(mistake.truth) + "/" + ToUtf8(mistake.read), kBlue);
    }
  }

  void WritePng(const std::string& path) const { overlay_.WritePng(path); }

 private:
  static PageImage ImageOf(const PageScan& scan) {
    PageImage image(scan.width, scan.height);
    for (int y = 0; y < image.height; ++y) {
      std::copy_n(scan.bits.data() + y * scan.row_bytes, image.stride, image.Row(y));
    }
    return image;
  }

  Rect OnScan(const HostRect& box) const {
    const auto scaled = [](int32_t at, double scale) { return static_cast<int32_t>(at * scale); };
    return {scaled(box.left, x_scale_), scaled(box.top, y_scale_), scaled(box.right, x_scale_),
            scaled(box.bottom, y_scale_)};
  }

  double x_scale_, y_scale_;
  Overlay overlay_;
};

// A page that can't be read is one without text.
template <class Read>
PageReading ReadingOf(const Read& read) {
  try {
    return read();
  } catch (const std::runtime_error& error) {
    std::cout << error.what() << "  ";
    return {};
  }
}

struct Options {
  std::string mistakes, pages;  // the folders where pictures go; empty: nowhere
  bool tells_rules = false;
};

class Report {
 public:
  explicit Report(Options options) : options_(std::move(options)) {
    if (options_.tells_rules) SetReadingListener(&effects_);
  }
  ~Report() { SetReadingListener(nullptr); }

  void Save(const std::string& name, const TextPage& page) const {
    if (!options_.pages.empty()) page.image.WritePng(PngOf(options_.pages, name), page.dpi);
  }
  void Save(const std::string& name, const PixPointer& picture) const {
    if (options_.pages.empty()) return;
    const std::string file = PngOf(options_.pages, name);
    if (pixWrite(file.c_str(), picture.get(), IFF_PNG) != 0) {
      throw std::runtime_error("can't write " + file);
    }
  }

  // As ./recognise does.
  void ReadWhole(const std::vector<std::string>& groups, const std::string& name,
                 const PageScan& scan, const std::string& truth) {
    MistakePicture picture(scan);
    const auto start = std::chrono::steady_clock::now();
    const PageReading reading = ReadingOf([&] { return ReadPicture(scan); });
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const ReadingScore score = ScoreInAnyOrder(truth, reading.text);
    if (!options_.mistakes.empty()) picture.Draw(score, reading);
    if (options_.tells_rules) {
      effects_.AddPage(reading, truth, score, scan.x_scale, scan.y_scale);
    }
    Add(groups, name, time, score, picture);
  }

  void ReadZones(const std::vector<std::string>& groups, const std::string& name,
                 const PageScan& scan, const std::vector<TrueZone>& zones,
                 const std::vector<HostLanguage>& languages = {HostLanguage::kEnglish}) {
    ReadingScore score;
    MistakePicture picture(scan);
    std::chrono::duration<double> time = {};
    for (const TrueZone& zone : zones) {
      const auto start = std::chrono::steady_clock::now();
      const PageReading reading = ReadingOf([&] { return ReadPage(scan, zone.area, languages); });
      time += std::chrono::steady_clock::now() - start;
      const ReadingScore of_zone = ScoreReading(zone.text, reading.text);
      if (!options_.mistakes.empty()) picture.Draw(of_zone, reading);
      if (options_.tells_rules) {
        effects_.AddPage(reading, zone.text, of_zone, scan.x_scale, scan.y_scale);
      }
      score.Add(of_zone);
    }
    Add(groups, name, time, score, picture);
  }

  // False when no page was read.
  bool PrintGroups() const {
    std::cout << '\n';
    for (const auto& [group, score] : groups_) PrintScore(group, score, std::cout, 0);
    if (options_.tells_rules) effects_.Print(std::cout);
    return !groups_.empty();
  }

 private:
  static std::string PngOf(const std::string& folder, const std::string& name) {
    return folder + "/" + name + ".png";
  }

  void Add(const std::vector<std::string>& groups, const std::string& name,
           std::chrono::duration<double> time, const ReadingScore& score,
           const MistakePicture& picture) {
    std::cout << static_cast<int>(1000 * time.count()) << " ms  ";
    PrintScore(name, score, std::cout);
    if (!options_.mistakes.empty()) picture.WritePng(PngOf(options_.mistakes, name));
    for (const std::string& group : groups) groups_[group].Add(score);
  }

  const Options options_;
  RuleEffects effects_;
  std::map<std::string, ReadingScore> groups_;
};

bool IsWanted(std::string_view name, const std::vector<std::string>& wanted) {
  return wanted.empty() || std::find(wanted.begin(), wanted.end(), name) != wanted.end();
}

void ReadLanguages(const std::vector<std::string>& names, Report& report) {
  for (const LanguagePages& language : AllLanguagePages()) {
    if (!IsWanted(language.name, names)) continue;
    for (const PageContent content : {PageContent::kSentences, PageContent::kFigures}) {
      for (const PageState state : {PageState::kClean, PageState::kWorn}) {
        const TextPage page = DrawLanguagePage(language, state, content);
        const std::string of_figures = content == PageContent::kFigures ? ", figures" : "";
        const std::string group = std::string(language.name) + of_figures;
        const std::string name = group + (state == PageState::kWorn ? ", worn" : "");
        report.Save(name, page);
        report.ReadZones({group, "all" + of_figures}, name, ScanOf(page.image, page.dpi),
                         {{{}, page.Text()}}, {language.language});
      }
    }
  }
}

void ReadDocuments(const std::vector<std::string>& names, Report& report) {
  const auto read = [&](const std::string& group, const std::vector<DocumentKind>& kinds,
                        std::span<const DocumentFile> files) {
    for (const DocumentKind& kind : kinds) {
      if (!IsWanted(kind.name, names)) continue;
      for (const DocumentFile& file : files) {
        DrawnDocument drawn = DrawDocumentPage(kind, file);
        const std::string name = kind.name + ", " + file.name;
        report.Save(name, drawn.picture);
        report.ReadWhole({kind.name, group, group + ", " + file.name}, name,
                         MakePageScan(std::move(drawn.picture)), drawn.text);
      }
    }
  };
  read("documents", AllDocumentKinds(), kDocumentFiles);
  read("pages in order", DocumentsInOrder(), kOrderFiles);
}

void ReadScan(const std::string& file, Report& report) {
  const TruePage page = TruePageOf(file);
  if (page.text.empty()) {
    std::cerr << "page_score: no true text for " << file << '\n';
    return;
  }
  const std::string name = std::filesystem::path(file).stem();
  const ImageFile image(file);
  report.Save(name, image.ReadPicture(0).pixels);
  const PageScan scan = image.ReadPage(0, nullptr, PageOnItsSide::kIsTurned);
  report.ReadWhole({"scans"}, name, scan, page.text);
  if (page.zones.empty()) return;
  report.ReadZones({"scans, zone by zone"}, name + ", zone by zone", scan, page.zones);
}

void ReadDrawnPages(const std::vector<std::string>& names, Report& report) {
  std::vector<ReadingPage> pages = DrawReadingPages(true);
  std::ranges::move(DrawHardPages(), std::back_inserter(pages));
  for (const ReadingPage& page : pages) {
    const auto is_in_name = [&](const std::string& name) {
      return page.name.find(name) != std::string::npos;
    };
    if (!names.empty() && std::ranges::none_of(names, is_in_name)) continue;
    report.Save(page.name, page.page);
    report.ReadZones({kGroupNames[static_cast<int>(page.group)]}, page.name,
                     ScanOf(page.page.image, page.page.dpi), {{{}, page.page.Text()}});
  }
}

void Read(const std::vector<std::string>& arguments, Report& report) {
  if (!arguments.empty() && arguments[0] == "--languages") {
    return ReadLanguages({arguments.begin() + 1, arguments.end()}, report);
  }
  if (!arguments.empty() && arguments[0] == "--documents") {
    return ReadDocuments({arguments.begin() + 1, arguments.end()}, report);
  }
  std::vector<std::string> names;
  for (const std::string& argument : arguments) {
    if (std::filesystem::exists(argument)) {
      ReadScan(argument, report);
    } else {
      names.push_back(argument);
    }
  }
  if (arguments.size() == names.size()) ReadDrawnPages(names, report);
}

int Main(std::vector<std::string> arguments) {
  Options options;
  for (auto argument = arguments.begin(); argument != arguments.end();) {
    const bool is_save = *argument == "--save";
    if (*argument == "--rules") {
      options.tells_rules = true;
      argument = arguments.erase(argument);
    } else if ((is_save || *argument == "--pictures") && arguments.end() - argument > 1) {
      (is_save ? options.pages : options.mistakes) = argument[1];
      std::filesystem::create_directories(argument[1]);
      argument = arguments.erase(argument, argument + 2);
    } else {
      ++argument;
    }
  }
  const char* data = std::getenv("DORVANE_DATA");  // other data, to compare
  SetHostDataFolder(data != nullptr ? data : testkit::SourcePath("data"));
  Report report(options);
  Read(arguments, report);
  const bool has_pages = report.PrintGroups();
  DorvaneQuit();
  if (!has_pages) std::cerr << "page_score: there's no such file, and no page of this name\n";
  return has_pages ? 0 : 1;
}

}  // namespace
}  // namespace dorvane::testkit

int main(int argc, char** argv) {
  return dorvane::testkit::Main({argv + 1, argv + argc});
}
