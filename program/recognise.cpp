// recognise: prints the text of page images, or makes a document of them. It uses the module as any
// host does, but goes to the page driver behind it, which can also find zones and write documents.
#include <malloc.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>
#include <iostream>
#include <new>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/words/verify/text_language.h"
#include "host/dorvane.h"
#include "host/language_table.h"
#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "hostkit/host_text.h"
#include "hostkit/image_file.h"
#include "pagescan/scan_watch.h"
#include "program/alphabets.h"
#include "program/doubtful_text.h"
#include "program/file_pictures.h"
#include "program/picture_job.h"
#include "scanpdf/scan_pdf.h"
#include "scanpdf/shown_picture.h"

namespace dorvane {
namespace {

constexpr std::string_view kUsageToLanguages =
    "recognise [OPTION]... [FILE]...\n"
    "Prints the text of image files, with an empty line between paragraphs and a form feed "
    "between\n"
    "pages. A letter that can't be read is shown as \uFFFD. Without FILE, or for -, it reads "
    "standard\n"
    "input; without FILE at a terminal, a sample page.\n"
    "Files may be PNG, JPEG, TIFF, BMP, GIF, WebP, JPEG 2000 or PNM.\n"
    "\n"
    "  --languages NAME,...           what the pages are written in; english if not given. Text\n"
    "                                 in other languages reads well only when they are named, in\n"
    "                                 full or by their code, as de for german:\n";
constexpr std::string_view kUsageFromZones =
    "  --zone LEFT,TOP,RIGHT,BOTTOM   read only this area, in pixels of the picture as viewers "
    "show\n"
    "                                 it; may be repeated\n"
    "  --format FORMAT                text, or one document of all pages:\n"
    "                                 pdf      the pages as they are, to be searched and copied\n"
    "                                 typeset  a PDF that is set anew from what was read\n"
    "                                 html     the same for a browser\n"
    "                                 ps       a picture of each page with its zones drawn in\n"
    "                                 veld     the engine's own tagged text, each page in "
    "languages\n"
    "                                          of one alphabet\n"
    "  --letters                      one letter a line: its box, also in these pixels, its\n"
    "                                 confidence in percent and what else it may be\n"
    "  -h, --help                     this text\n";

constexpr std::string_view kScanFormat = "pdf";

enum ExitCode { kAllRead = 0, kPageFailed = 1, kWrongUse = 2, kInterrupted = 130 };

struct WrongUse : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// ---- What is asked for ----

struct Options {
  std::vector<std::string> files;
  std::vector<HostLanguage> languages;
  bool names_languages = true;  // false: English is assumed
  std::vector<HostRect> zones;
  std::optional<DocumentFormat> document;  // none: only the text
  bool shows_scan = false;                 // in a PDF, with the text
  bool letters = false;
  bool help = false;
};

std::string_view WithoutBlanks(std::string_view text) {
  const size_t first = text.find_first_not_of(' ');
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

std::vector<std::string_view> SplitAtCommas(std::string_view list) {
  std::vector<std::string_view> parts;
  for (size_t comma; (comma = list.find(',')) != list.npos; list.remove_prefix(comma + 1)) {
    parts.push_back(WithoutBlanks(list.substr(0, comma)));
  }
  parts.push_back(WithoutBlanks(list));
  return parts;
}

std::string Joined(const std::vector<std::string_view>& names) {
  std::string list;
  for (const std::string_view name : names) (list += list.empty() ? "" : ", ") += name;
  return list;
}

// A list that begins in the column of the options' explanations.
std::string Wrapped(const std::vector<std::string_view>& names) {
  constexpr size_t kColumn = 33, kWidth = 88;
  std::string text;
  size_t column = kWidth;
  for (const std::string_view name : names) {
    if (column + name.size() + 2 > kWidth) {
      text += (text.empty() ? "" : ",\n") + std::string(kColumn, ' ');
      column = kColumn;
    } else {
      text += ", ";
      column += 2;
    }
    text += name;
    column += name.size();
  }
  return text + '\n';
}

HostLanguage ReadLanguage(std::string_view name) {
  if (const auto language = LanguageByName(name)) return *language;
  throw WrongUse("no language '" + std::string(name) + "'; there are " + Joined(LanguageNames()));
}

HostRect ReadZone(std::string_view text) {
  const std::vector<std::string_view> parts = SplitAtCommas(text);
  int32_t sides[4] = {};
  bool is_sound = parts.size() == 4;
  for (size_t i = 0; is_sound && i < 4; ++i) {
    const char* end = parts[i].data() + parts[i].size();
    const auto [stop, error] = std::from_chars(parts[i].data(), end, sides[i]);
    is_sound = stop == end && error == std::errc();
  }
  if (!is_sound || sides[0] >= sides[2] || sides[1] >= sides[3]) {
    throw WrongUse("a zone is LEFT,TOP,RIGHT,BOTTOM, not '" + std::string(text) + "'");
  }
  return {sides[0], sides[1], sides[2], sides[3]};
}

std::optional<DocumentFormat> ReadFormat(std::string_view name) {
  if (name == "text" || name == kScanFormat) return std::nullopt;
  if (name == "typeset") return DocumentFormat::kPdf;
  if (name == "ps") return DocumentFormat::kPostScript;
  if (name == "html") return DocumentFormat::kHtml;
  if (name == "veld") return DocumentFormat::kVeld;
  throw WrongUse("no format '" + std::string(name) +
                 "'; there are text, pdf, typeset, html, ps, veld");
}

Options ReadOptions(const std::vector<std::string_view>& arguments) {
  Options options;
  bool only_files = false;
  for (size_t i = 0; i < arguments.size(); ++i) {
    const std::string_view argument = arguments[i];
    if (only_files || !argument.starts_with('-') || argument == "-") {
      options.files.emplace_back(argument);
      continue;
    }
    const std::string_view name = argument.substr(0, argument.find('='));
    const auto value = [&] {
      if (name.size() < argument.size()) return argument.substr(name.size() + 1);
      if (++i == arguments.size()) throw WrongUse(std::string(name) + " needs a value");
      return arguments[i];
    };
    if (name == "--languages") {
      for (const std::string_view language : SplitAtCommas(value())) {
        options.languages.push_back(ReadLanguage(language));
      }
    } else if (name == "--zone") {
      options.zones.push_back(ReadZone(value()));
    } else if (name == "--format") {
      std::string format(value());
      std::ranges::transform(format, format.begin(), LowerCase);
      options.document = ReadFormat(format);
      options.shows_scan = format == kScanFormat;
    } else if (argument == "--letters") {
      options.letters = true;
    } else if (argument == "--help" || argument == "-h") {
      options.help = true;
    } else if (argument == "--") {
      only_files = true;
    } else {
      std::error_code error;
      const std::string option(argument);
      const bool is_file = std::filesystem::exists(option, error);
      throw WrongUse("no option '" + option + "'; " +
                     (is_file ? "for the file write ./" + option : "see --help"));
    }
  }
  if (options.letters && (options.document || options.shows_scan)) {
    throw WrongUse("--letters only goes with text");
  }
  options.names_languages = !options.languages.empty();
  if (!options.names_languages) options.languages = {HostLanguage::kEnglish};
  return options;
}

// The folder that holds data/ and testdata/, above the program itself.
std::filesystem::path HomeFolder() {
  std::error_code error;
  std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe", error);
  while (folder.has_relative_path()) {
    folder = folder.parent_path();
    if (std::filesystem::exists(folder / "data" / "charsettable.chr", error)) return folder;
  }
  return ".";
}

// ---- What comes out ----

struct Output {
  std::optional<DocumentOutput> document;
  std::optional<ScanPdf> scan;           // neither of both: only the text
  bool has_pages = false;                // of text
  std::set<std::string_view> told_help;  // against doubtful letters
  std::vector<int32_t> doubtful_pages;   // of this file, which it would help, too
};

std::string TitleOf(const std::string& file) {
  return file == "-" ? "" : std::filesystem::path(file).filename().string();
}

// As when the text goes to `head`, which has seen enough.
bool NobodyListens() {
  pollfd out = {.fd = STDOUT_FILENO, .events = POLLOUT, .revents = 0};
  return poll(&out, 1, 0) == 1 && (out.revents & (POLLERR | POLLHUP)) != 0;
}

// The reason may be forgotten by now, but writing what is left fails again.
std::string WhyNotWritten() {
  std::fflush(stdout);
  return std::strerror(errno);
}

// A name as a terminal may have it: what would steer the terminal becomes a question mark.
std::string Shown(std::string_view text) {
  constexpr uint8_t kDelete = 0x7F;
  constexpr char kBeforeControls = '\xC2';  // of 0x80 to 0x9F, in UTF-8
  std::string shown;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (!shown.empty() && shown.back() == kBeforeControls && byte >= 0x80 && byte < 0xA0) {
      shown.back() = '?';
    } else {
      shown += byte < ' ' || byte == kDelete ? '?' : c;
    }
  }
  return shown;
}

void Complain(std::string_view what) {
  std::cerr << "recognise: " << Shown(what) << std::endl;
}

std::string Cause(const std::exception& error) {
  const bool is_memory = dynamic_cast<const std::bad_alloc*>(&error) != nullptr;
  return is_memory ? "there is too little memory" : error.what();
}

// As where there is no room for an exception, or to tell of one.
[[noreturn]] void BreakOff() {
  std::cerr << "recognise: the program broke off; perhaps there is too little memory\n";
  _exit(kPageFailed);
}

// ---- Progress and Ctrl-C ----

volatile sig_atomic_t g_interrupted = 0;

// The second Ctrl-C ends the program on the spot.
void StopOnInterrupt() {
  struct sigaction action = {};
  action.sa_handler = [](int) { g_interrupted = 1; };
  action.sa_flags = static_cast<int>(SA_RESETHAND | SA_RESTART);
  sigaction(SIGINT, &action, nullptr);
  SetScanWatch([] { return g_interrupted == 0; });
}

// On a terminal, the state of the page in one line that goes away with it.
class ProgressLine {
 public:
  explicit ProgressLine(const std::string& path) : title_(Shown(LastPart(path))) {}
  ~ProgressLine() {
    if (is_shown_) std::fputs("\r\033[K", stderr);
  }
  ProgressLine(const ProgressLine&) = delete;
  ProgressLine& operator=(const ProgressLine&) = delete;

  static uint32_t OnProgress(ProgressBlock* block, void* line) {
    static_cast<ProgressLine*>(line)->Show(block->percent);
    return g_interrupted != 0 ? kInterrupted : 0;
  }

 private:
  // What doesn't fit into the line would stay on the terminal.
  static std::string_view LastPart(std::string_view path) {
    constexpr size_t kMost = 60;  // bytes
    path.remove_prefix(std::min(path.rfind('/') + 1, path.size()));
    size_t size = std::min(path.size(), kMost);
    while (size < path.size() && (path[size] & 0xC0) == 0x80) --size;  // within a character
    return path.substr(0, size);
  }

  void Show(int32_t percent) {
    if (!is_terminal_ || percent == percent_) return;
    percent_ = percent;
    is_shown_ = true;
    std::fprintf(stderr, "\r%s: %d %%", title_.c_str(), percent);
  }

  const std::string title_;
  const bool is_terminal_ = isatty(STDERR_FILENO) == 1;
  bool is_shown_ = false;
  int32_t percent_ = -1;
};

// ---- Pages ----

// The system hands out memory in small pages, each when it's first touched, and that is slow. So
// what one step gives back the next takes again, and the heap goes on with room for most pictures:
// in large pages where the system has them. The first begins right behind the record that the heap
// keeps of the room: touched before, it would stay a small one, and all up to the next with it.
void PrepareMemory() {
  constexpr uintptr_t kPage = 1 << 12, kLargePage = 1 << 21;
  constexpr size_t kRoom = 1 << 26;  // a page in colour, and what is made of it
  mallopt(M_MMAP_MAX, 0);            // the heap is for all
  mallopt(M_TRIM_THRESHOLD, 2 * kRoom);
  const uintptr_t record = reinterpret_cast<uintptr_t>(sbrk(0)) + kPage;
  sbrk(static_cast<intptr_t>((kLargePage - record % kLargePage) % kLargePage));
  void* const room = std::malloc(kRoom);
  if (room == nullptr) return;
  char* const begin = static_cast<char*>(room) + kPage - reinterpret_cast<uintptr_t>(room) % kPage;
  madvise(begin, kRoom - kPage, MADV_HUGEPAGE);
  std::free(room);
}

std::string Reason(uint32_t result) {
  switch (static_cast<HostResult>(result)) {
    case HostResult::kNoTextZones:
      return "there is nothing to read";
    case HostResult::kStartFailed:
      return "the engine doesn't start; is data/charsettable.chr sound?";
    case HostResult::kLanguagesFailed:
      return "data/ lacks sound recognition data for its languages";
    case HostResult::kZoneRefused:
      return "the engine refuses a zone";
    case HostResult::kPageTextFailed:
      return "the engine can't make a text of it";
    case HostResult::kOutOfMemory:
    case HostResult::kFault:
      return "the engine broke off; perhaps there is too little memory";
    default:
      char code[16];
      std::snprintf(code, sizeof(code), "0x%08X", result);
      return std::string("the engine fails with ") + code;
  }
}

void PrintLetters(CLetterCont& letters, const HostPage& page) {
  for (const ReadLetter& letter : LettersOf(letters, page)) {
    const HostRect& box = letter.box;
    std::cout << letter.text << '\t' << box.left << ',' << box.top << ',' << box.right << ','
              << box.bottom << '\t' << letter.confidence << '\t';
    const char* separator = "";
    for (const std::string& alternative : letter.alternatives) {
      std::cout << separator << alternative;
      separator = " ";
    }
    std::cout << '\n';
  }
}

void AddZones(const std::vector<HostRect>& zones, HostPage& page) {
  if (zones.empty()) page.AddZone(page.Area());
  for (const HostRect& zone : zones) {
    if (page.AddZone(zone) != nullptr) continue;
    throw std::runtime_error("the page has nothing at " + std::to_string(zone.left) + "," +
                             std::to_string(zone.top));
  }
}

// Throws when the page can't be read.
void ReadPage(PageJob job, const std::string& path) {
  ProgressLine progress(path);
  job.callback = ProgressLine::OnProgress;
  job.context = &progress;
  const uint32_t result = RecognisePage(job);
  if (g_interrupted != 0 || !std::cout) return;  // Main reports that nobody takes the text
  const std::string problem = job.document != nullptr ? job.document->TakeProblem() : "";
  if (!problem.empty()) throw std::runtime_error(problem);
  if (result != 0) throw std::runtime_error(Reason(result));
}

std::string NameOfPage(const ImageFile& file, int32_t number) {
  return file.path() + (file.PageCount() > 1 ? ", page " + std::to_string(number + 1) : "");
}

// Whether the page that was just read as English looks like another language. Each is told once.
bool TellLanguage(const std::string& page) {
  static std::set<std::string_view> told;
  const std::string_view language = TakeOtherLanguage();
  if (language.empty()) return false;
  if (told.insert(language).second) {
    std::string name(language);
    name[0] = static_cast<char>(name[0] - 'a' + 'A');
    Complain(page + " looks like " + name + ": --languages " + std::string(language));
  }
  return true;
}

// What each reading of a page begins with. The overview is for the one that looks for pictures.
PageScan ScanOf(const ImageFile& file, int32_t number, const Options& options,
                PixPointer* overview) {
  return options.zones.empty() ? file.ReadPage(number, overview, PageNotUpright::kIsTurned)
                               : file.ReadPage(number);
}

// A page of a file for one reading, with its zones and pictures.
class FilePage {
 public:
  FilePage(const ImageFile& file, int32_t number, const Options& options,
           const std::vector<HostLanguage>& languages, PageScan scan, PixPointer overview = nullptr)
      : file_(file),
        zones_(options.zones),
        finds_zones_(zones_.empty()),
        names_languages_(options.names_languages),
        has_one_alphabet_(ByAlphabet(options.languages).size() == 1),
        overview_(std::move(overview)),
        page_(std::move(scan), file.path(), number) {
    for (const HostLanguage language : languages) page_.EnableLanguage(language);
  }

  // Letters, a document or both take the text. `other_alphabets` are lines of the document's page.
  void Read(CLetterCont* letters, DocumentOutput* document = nullptr,
            CLetterCont* other_alphabets = nullptr) {
    AddZones(zones_, page_);
    FilePictures pictures(file_, page_, std::move(overview_));
    PageJob job = PictureJob(page_, letters);
    job.document = document;
    job.other_alphabets = other_alphabets;
    job.finds_zones = finds_zones_;  // or else only those areas are wanted
    // Readings in several alphabets are compared by their places, which need one image.
    if (has_one_alphabet_) {
      job.turn_over = [this](PageJob& turned) {
        page_.SetScan(file_.ReadTurned(page_.GetPage(), (page_.Quarters() + 2) % 4));
        DescribePage(page_, turned);
      };
    }
    // What looks like noise in one alphabet may be text in another. A document knows both.
    job.drops_noise = finds_zones_ && (has_one_alphabet_ || document != nullptr);
    if (job.drops_noise) job.pictures = &pictures;
    ReadPage(job, file_.path());
    if (!names_languages_) is_strange_ = TellLanguage(NameOfPage(file_, page_.GetPage()));
    if (document != nullptr) CheckWhole();
  }

  // Tells what was left out. Throws when only a part of the page could be read; that is written all
  // the same.
  void CheckWhole() const {
    if (page_.HadUprightLines()) {
      Complain(NameOfPage(file_, page_.GetPage()) +
               ": lines that run up or down the page were left out");
    }
    if (page_.IsDamaged()) {
      throw std::runtime_error("the file is damaged or cut off; what is left was read");
    }
  }

  HostPage& page() { return page_; }
  bool IsWhole() const { return finds_zones_; }   // not only some areas of it
  bool IsStrange() const { return is_strange_; }  // in another language than English, as was told

 private:
  const ImageFile& file_;
  const std::vector<HostRect>& zones_;
  const bool finds_zones_, names_languages_, has_one_alphabet_;
  bool is_strange_ = false;
  PixPointer overview_;
  HostPage page_;
};

// In one line at most. What helps against doubtful letters is told once, and which other pages have
// some when their file is read.
void TellDoubts(const std::string& name, CLetterCont& letters, FilePage& page, Output& output) {
  if (page.IsStrange() || page.page().IsDamaged()) return;
  if (page.IsWhole() && IsHardlyRead(letters, page.page())) {
    Complain(name + ": hardly any of its text can be read; a larger or clearer picture may help");
  } else if (const std::string_view help = HelpForDoubtful(letters, page.page()); !help.empty()) {
    if (output.told_help.insert(help).second) {
      Complain(name + ": many letters are doubtful; " + std::string(help));
    } else {
      output.doubtful_pages.push_back(page.page().GetPage());
    }
  }
}

// As in "book.tif, page 2-7, 9: many letters are doubtful, too".
void TellDoubtfulPages(const ImageFile& file, const std::vector<int32_t>& pages) {
  if (pages.empty()) return;
  std::string names = NameOfPage(file, pages.front());
  for (size_t i = 1; i < pages.size(); ++i) {
    const bool goes_on = pages[i] == pages[i - 1] + 1;
    const bool is_last = i + 1 == pages.size() || pages[i + 1] != pages[i] + 1;
    if (!goes_on || is_last) names += (goes_on ? "-" : ", ") + std::to_string(pages[i] + 1);
  }
  Complain(names + ": many letters are doubtful, too");
}

// A page of a document is read in the alphabet that it's surest in, and takes the lines that others
// know better. All of them have the letters of English.
void WritePage(const ImageFile& file, int32_t number, const Options& options, Output& output) {
  std::vector<std::vector<HostLanguage>> alphabets = ByAlphabet(options.languages);
  PixPointer overview;
  PageScan scan = ScanOf(file, number, options, &overview);
  CLetterCont letters;  // of all alphabets
  const auto write = [&](const std::vector<HostLanguage>& languages, CLetterCont* lines) {
    FilePage page(file, number, options, languages, std::move(scan), std::move(overview));
    page.Read(lines == nullptr ? &letters : nullptr, &*output.document, lines);
    TellDoubts(NameOfPage(file, number), letters, page, output);
  };
  if (alphabets.size() == 1) return write(alphabets.front(), nullptr);
  const bool has_english = std::ranges::count(options.languages, HostLanguage::kEnglish) > 0;
  std::vector<CLetterCont> readings(alphabets.size());
  size_t best = 0;
  for (size_t i = 0; i < alphabets.size(); ++i) {
    std::vector<HostLanguage>& languages = alphabets[i];
    if (has_english && std::ranges::count(languages, HostLanguage::kEnglish) == 0) {
      languages.push_back(HostLanguage::kEnglish);
    }
    FilePage(file, number, options, languages, scan).Read(&readings[i]);
    if (CertaintyOf(readings[i]) > CertaintyOf(readings[best])) best = i;
  }
  CLetterCont lines;
  letters = readings[best];
  if (options.document != DocumentFormat::kVeld) {  // its text has one code page
    for (CLetterCont& other : readings) {
      if (&other != &readings[best]) TakeSurerLines(letters, other);
    }
    lines = TakenLines(letters, readings[best]);
  }
  write(alphabets[best], &lines);
}

void ShowPage(const ImageFile& file, const HostPage& page, CLetterCont& letters, ScanPdf& scan) {
  const ShownPicture shown = ReadShownPicture(file, page.GetPage(), page.IsDamaged());
  if (shown.times_smaller > 1) {
    Complain(NameOfPage(file, page.GetPage()) +
             ": the picture is too large; the PDF shows it without colours, " +
             std::to_string(shown.times_smaller) + " times smaller");
  }
  scan.AddPage(shown, page, letters);
}

void PrintPage(const ImageFile& file, int32_t number, const Options& options, Output& output) {
  if (output.document) return WritePage(file, number, options, output);
  const std::vector<std::vector<HostLanguage>> alphabets = ByAlphabet(options.languages);
  PixPointer overview;
  PageScan scan = ScanOf(file, number, options, &overview);
  const bool is_read_once = alphabets.size() == 1;
  FilePage page(file, number, options, alphabets.front(),
                is_read_once ? std::move(scan) : PageScan(scan), std::move(overview));
  CLetterCont letters;
  try {
    page.Read(&letters);
    for (size_t i = 1; i < alphabets.size() && g_interrupted == 0; ++i) {
      CLetterCont other;
      FilePage(file, number, options, alphabets[i], scan).Read(&other);
      TakeSurerLines(letters, other);
    }
  } catch (const std::exception&) {
    if (output.scan) ShowPage(file, page.page(), letters, *output.scan);
    throw;
  }
  if (g_interrupted != 0 || !std::cout) return;
  if (output.scan) {
    ShowPage(file, page.page(), letters, *output.scan);
  } else {
    if (std::exchange(output.has_pages, true)) std::cout << "\f\n";
    if (options.letters) {
      PrintLetters(letters, page.page());
    } else {
      std::cout << TextOf(letters);
    }
  }
  std::cout.flush();
  TellDoubts(NameOfPage(file, number), letters, page, output);
  page.CheckWhole();
}

// False when a page of it failed; the others are still read.
bool ReadFile(const std::string& path, const Options& options, Output& output) try {
  const ImageFile file(path);
  bool all_read = true;
  for (int32_t i = 0; i < file.PageCount() && g_interrupted == 0 && std::cout; ++i) {
    try {
      PrintPage(file, i, options, output);
    } catch (const ScanStopped&) {  // Main tells of it
    } catch (const std::exception& error) {
      const std::string reason = Cause(error);
      Complain(reason.starts_with(file.path()) ? reason : NameOfPage(file, i) + ": " + reason);
      all_read = false;
    }
  }
  TellDoubtfulPages(file, std::exchange(output.doubtful_pages, {}));
  return all_read;
} catch (const std::exception& error) {
  Complain(Cause(error));
  return false;
}

int Main(const std::vector<std::string_view>& arguments) try {
  Options options = ReadOptions(arguments);
  if (options.help) {
    std::cout << kUsageToLanguages << Wrapped(LanguageNames()) << kUsageFromZones;
    return kAllRead;
  }
  const bool is_pdf = options.shows_scan || options.document == DocumentFormat::kPdf;
  if (is_pdf && isatty(STDOUT_FILENO) == 1) {
    throw WrongUse("a PDF is nothing for a terminal; write it to a file: > FILE.pdf");
  }
  const std::filesystem::path home = HomeFolder();
  SetHostDataFolder(home / "data");
  if (options.files.empty()) {
    options.files = {isatty(STDIN_FILENO) == 1 ? home / "testdata" / "sample.png" : "-"};
  }
  PrepareMemory();
  StopOnInterrupt();
  signal(SIGPIPE, SIG_IGN);  // then writing fails, and everything ends in order
  Output output;
  if (options.document) output.document.emplace(*options.document, std::cout);
  if (options.shows_scan) {
    output.scan.emplace(std::cout, TitleOf(options.files.front()),
                        CodeOf(options.languages.front()));
  }
  bool all_read = true;
  for (const std::string& file : options.files) {
    if (g_interrupted == 0 && std::cout) {
      all_read &= ReadFile(file, options, output);
    }
  }
  if (output.document && std::cout && output.document->Finish() != HostResult::kOk && std::cout) {
    Complain(output.document->TakeProblem());
    all_read = false;
  }
  if (output.scan && std::cout) output.scan->Finish();
  std::cout.flush();
  DorvaneQuit();
  if (g_interrupted != 0) return kInterrupted;
  const bool is_written = std::cout || NobodyListens();
  if (!is_written) Complain("can't write the text: " + WhyNotWritten());
  return all_read && is_written ? kAllRead : kPageFailed;
} catch (const WrongUse& error) {
  Complain(error.what());
  return kWrongUse;
}

}  // namespace
}  // namespace dorvane

int main(int argc, char** argv) {
  std::set_terminate(dorvane::BreakOff);
  return dorvane::Main({argv + 1, argv + argc});
}
