// page_cost: what a page costs from the start of ./recognise to its end, alone on one core.
//
//   page_cost              drawn pages
//   page_cost SCAN.tif...  scans
//
// Machines differ, and busy ones differ from minute to minute. So time is also given as a ratio to
// that of a fixed piece of work, which is measured in turn with the page; each is the best of many.
// Page faults tell how much fresh memory a page needs. No drawn page should take more than seven
// times as long as the first one, but for that full of frames and those without text, as noise is,
// which take up to twenty times.
#include <fcntl.h>
#include <leptonica/allheaders.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <random>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "pictures/pix_pointer.h"
#include "testkit/reading_pages.h"
#include "testkit/temporary_folder.h"
#include "testkit/wear.h"

namespace dorvane::testkit {
namespace {

constexpr int kRuns = 15;

double Milliseconds(const rusage& usage) {
  const auto of = [](const timeval& time) { return 1e3 * time.tv_sec + 1e-3 * time.tv_usec; };
  return of(usage.ru_utime) + of(usage.ru_stime);
}

rusage Recognise(const std::string& file) {
  posix_spawn_file_actions_t silent;
  posix_spawn_file_actions_init(&silent);
  posix_spawn_file_actions_addopen(&silent, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  std::string program = DORVANE_RECOGNISE, path = file;
  char* arguments[] = {program.data(), path.data(), nullptr};
  pid_t process = 0;
  const int error = posix_spawn(&process, program.c_str(), &silent, nullptr, arguments, environ);
  posix_spawn_file_actions_destroy(&silent);
  int status = 0;
  rusage usage = {};
  if (error != 0 || wait4(process, &status, 0, &usage) != process) {
    throw std::runtime_error("can't run " + program);
  }
  return usage;
}

double FixedWork() {
  std::mt19937 random(1);
  std::vector<uint32_t> numbers(1 << 19);
  std::ranges::generate(numbers, random);
  rusage before, after;
  getrusage(RUSAGE_SELF, &before);
  std::ranges::sort(numbers);
  getrusage(RUSAGE_SELF, &after);
  return Milliseconds(after) - Milliseconds(before);
}

void Measure(const std::string& name, const std::string& file) {
  double page = 1e9, work = 1e9;
  rusage usage = {};
  for (int i = 0; i < kRuns; ++i) {
    usage = Recognise(file);
    page = std::min(page, Milliseconds(usage));
    work = std::min(work, FixedWork());
  }
  std::printf("%-20s %6.2f times the fixed work, %7.1f ms, %6ld page faults\n", name.c_str(),
              page / work, page, usage.ru_minflt);
}

// Pages of one file, uncompressed.
void WriteTiff(const std::string& path, const TextPage& page, int copies) {
  const PixPointer picture(pixCreate(page.image.width, page.image.height, 1));
  for (int y = 0; y < page.image.height; ++y) {
    for (int x = 0; x < page.image.width; ++x) {
      if (page.image.Get(x, y)) pixSetPixel(picture.get(), x, y, 1);
    }
  }
  pixSetResolution(picture.get(), page.dpi, page.dpi);
  for (int i = 0; i < copies; ++i) {
    pixWriteTiff(path.c_str(), picture.get(), IFF_TIFF, i == 0 ? "w" : "a");
  }
}

// The same page as a scanner gives it in grey.
void WriteGreyPng(const std::string& path, const TextPage& page) {
  const PixPointer picture(pixCreate(page.ink.width, page.ink.height, 8));
  for (int y = 0; y < page.ink.height; ++y) {
    for (int x = 0; x < page.ink.width; ++x) {
      pixSetPixel(picture.get(), x, y, 255u - page.ink.Row(y)[x]);
    }
  }
  pixSetResolution(picture.get(), page.dpi, page.dpi);
  pixWrite(path.c_str(), picture.get(), IFF_PNG);
}

// Rows of figures and names whose letters touch.
TextPage DrawTable() {
  std::string rows;
  for (int i = 0; i < 45; ++i) rows += "Harbour dues " + std::to_string(7919 * (i + 3)) + '\n';
  TextPage page =
      DrawPage(kA4, {{.runs = {{rows}}, .width = 200}, {.runs = {{rows}}, .left = 250}});
  return Worn(page, kSmeared, 1);
}

// Labels, and rows of dots to write on.
TextPage DrawForm() {
  const std::string dots(90, '.');
  std::string rows;
  for (int i = 0; i < 22; ++i)
    rows += "Surname and first names " + dots + "\n" + dots + dots + "\n";
  return DrawPage(kA4, {{.runs = {{rows}}, .width = 480}});
}

void DrawFrame(const Rect& box, int stroke, PageImage* image) {
  image->Fill({box.left, box.top, box.right, box.top + stroke - 1});
  image->Fill({box.left, box.bottom - stroke + 1, box.right, box.bottom});
  image->Fill({box.left, box.top, box.left + stroke - 1, box.bottom});
  image->Fill({box.right - stroke + 1, box.top, box.right, box.bottom});
}

// Frames within frames around the text, and one around each word.
TextPage DrawFrames(TextPage page) {
  constexpr int kStroke = 3, kStep = 12, kRoom = 6;
  for (int i = 1; i < 15; ++i) {
    const int edge = i * kStep;
    DrawFrame({edge, edge, page.image.width - edge, page.image.height - edge}, kStroke,
              &page.image);
  }
  for (const Rect& word : page.Boxes(&TrueChar::word)) {
    DrawFrame({word.left - kRoom, word.top - kRoom, word.right + kRoom, word.bottom + kRoom},
              kStroke, &page.image);
  }
  return page;
}

// Of squares that are black by chance.
TextPage DrawNoise(int side, unsigned black_in_100) {
  TextPage page = DrawPage(kA4, {});
  std::mt19937 random(1);
  for (int y = 0; y < page.image.height; y += side) {
    for (int x = 0; x < page.image.width; x += side) {
      if (random() % 100 < black_in_100) page.image.Fill({x, y, x + side - 1, y + side - 1});
    }
  }
  return page;
}

// Short ones that lie in any direction, as in hatched drawings.
TextPage DrawStrokes() {
  constexpr int kStrokes = 12'000, kLength = 30, kWidth = 3;
  TextPage page = DrawPage(kA4, {});
  std::mt19937 random(1);
  const auto below = [&random](int end) {
    return static_cast<int>(random() % static_cast<unsigned>(end));
  };
  for (int i = 0; i < kStrokes; ++i) {
    const int left = below(page.image.width - kLength - kWidth);
    const int top = below(page.image.height - 2 * kLength - kWidth) + kLength;
    const int right = below(kLength), down = below(2 * kLength) - kLength;
    for (int step = 0; step <= kLength; ++step) {
      const int x = left + step * right / kLength, y = top + step * down / kLength;
      page.image.Fill({x, y, x + kWidth - 1, y + kWidth - 1});
    }
  }
  return page;
}

// The page on a dark table, in the light of a lamp.
void WritePhotograph(const std::string& path, const TextPage& page) {
  constexpr int kTable = 150, kGrain = 5;
  constexpr double kTurn = 0.03;  // as the camera was held
  std::mt19937 random(1);
  std::normal_distribution<double> grain(0, kGrain);
  const int width = page.ink.width, height = page.ink.height;
  const PixPointer picture(pixCreate(width + 2 * kTable, height + 2 * kTable, 8));
  for (int y = 0; y < pixGetHeight(picture.get()); ++y) {
    for (int x = 0; x < pixGetWidth(picture.get()); ++x) {
      const int column = static_cast<int>(x - kTable + kTurn * (y - kTable));
      const int row = static_cast<int>(y - kTable - kTurn * (x - kTable));
      const bool is_paper = column >= 0 && row >= 0 && column < width && row < height;
      const double light = 0.55 + 0.4 * x / width;
      const double shown = is_paper ? 250 - 0.8 * page.ink.Row(row)[column] : 60;
      const double grey = std::clamp(light * shown + grain(random), 0.0, 255.0);
      pixSetPixel(picture.get(), x, y, static_cast<l_uint32>(grey));
    }
  }
  pixWriteJpeg(path.c_str(), picture.get(), 85, 0);
}

void MeasureDrawnPages() {
  const TemporaryFolder folder;
  const TextPage full = DrawFullReadingPage();
  std::string text = full.Text();
  std::ranges::replace(text, '\n', ' ');
  const auto draw = [&text](const TextStyle& style, int dpi = 300) {
    PageSetup setup = kA4;
    setup.dpi = dpi;
    return DrawPage(setup, {{.runs = {{text, style}}}});
  };
  constexpr Wear kDirty = {.blur = 0.5, .specks = 1500, .speck_size = 12};
  const std::pair<const char*, TextPage> pages[] = {
      {"3,000 characters", full},
      {"two columns", DrawPage(kA4, {{.runs = {{text}}, .columns = 2}})},
      {"table, touching", DrawTable()},
      {"blank page", DrawPage(kA4, {})},
      {"form", DrawForm()},
      {"thin scan", Worn(draw({.points = 9}, 150), kThinned, 1)},
      {"touching letters", draw({.points = 10, .tracking = -0.8})},
      {"specks", Worn(full, kDirty, 1)},
      {"frames", DrawFrames(full)},
      {"fine noise", DrawNoise(1, 30)},
      {"coarse noise", DrawNoise(3, 30)},
      {"blots", DrawNoise(8, 15)},
      {"strokes", DrawStrokes()},
  };
  for (const auto& [name, page] : pages) {
    WriteTiff(folder.Path("page.tif"), page, 1);
    Measure(name, folder.Path("page.tif"));
  }
  WriteGreyPng(folder.Path("page.png"), full);
  Measure("3,000 in grey", folder.Path("page.png"));
  WritePhotograph(folder.Path("page.jpg"), full);
  Measure("photographed", folder.Path("page.jpg"));
  WriteTiff(folder.Path("pages.tif"), DrawPage(kA4, {{.runs = {{"Fifty of these."}}}}), 50);
  Measure("file of 50 pages", folder.Path("pages.tif"));
}

}  // namespace
}  // namespace dorvane::testkit

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) dorvane::testkit::Measure(argv[i], argv[i]);
  if (argc == 1) dorvane::testkit::MeasureDrawnPages();
}
