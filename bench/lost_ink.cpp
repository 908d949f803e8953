// lost_ink: lists ink as large as letters, in lines of text, that no letter covers.
//
//   lost_ink SCAN...
//
// A line of its answer has the scan, the place there, and how many pieces stand side by side.
// Besides text that was lost, that may be a tick box, a piece of a rule or the edge of a picture.
#include <algorithm>
#include <cctype>
#include <iostream>
#include <optional>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "bench/in_processes.h"
#include "bench/read_scan.h"
#include "engine/bitmap/component_stats.h"
#include "host/dorvane.h"
#include "hostkit/host_setup.h"
#include "hostkit/image_file.h"
#include "testkit/bitmap_art.h"
#include "testkit/source_path.h"

namespace dorvane::testkit {
namespace {

struct PlacedLetter {
  Rect box;
  bool is_sure = false;  // and a letter or a digit
};

std::vector<PlacedLetter> PlacedLetters(CLetterCont& letters) {
  constexpr int kDoubtful = 40;  // percent
  std::vector<PlacedLetter> placed;
  int32_t count = 0;
  const LETTER* const first = letters.GetText(&count);
  for (const LETTER& letter : std::span(first, static_cast<size_t>(count))) {
    if (letter.code == u' ' || letter.width == 0) continue;
    const bool is_plain = letter.code < 0x80 && std::isalnum(letter.code) != 0;
    placed.push_back(
        {{letter.x, letter.y, letter.x + letter.width - 1, letter.y + letter.height - 1},
         is_plain && (letter.confidence & ~kLetterUnverified) < kDoubtful});
  }
  return placed;
}

Rect SharedBox(const Rect& a, const Rect& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

int64_t AreaOf(const Rect& box) {
  return int64_t{box.Width()} * box.Height();
}

// Several letters may share a piece that they touch in.
bool IsCovered(const Rect& ink, const std::vector<PlacedLetter>& letters) {
  int64_t covered = 0;
  for (const PlacedLetter& letter : letters) covered += AreaOf(SharedBox(ink, letter.box));
  return 4 * covered >= AreaOf(ink);
}

// The mean height of the sure letters near the ink that are as large and stand in its rows. 0 if
// there are few: it's no line of text then.
int32_t HeightOfFellows(const Rect& ink, const std::vector<PlacedLetter>& letters) {
  constexpr int kFewest = 3, kReach = 10;  // heights
  int32_t count = 0, heights = 0;
  for (const PlacedLetter& letter : letters) {
    const int32_t height = letter.box.Height();
    const int32_t rows =
        std::min(ink.bottom, letter.box.bottom) - std::max(ink.top, letter.box.top);
    const int32_t gap = std::max(letter.box.left - ink.right, ink.left - letter.box.right);
    const bool is_alike = 20 * ink.Height() >= 11 * height && 10 * ink.Height() <= 17 * height;
    if (!letter.is_sure || !is_alike || 2 * rows < ink.Height() || gap >= kReach * height) continue;
    ++count;
    heights += height;
  }
  return count >= kFewest ? heights / count : 0;
}

struct LostInk {
  Rect box;
  int32_t height = 0;  // of the letters around it
  int pieces = 1;
};

std::vector<LostInk> FindLostInk(const HostImage& image, const std::vector<PlacedLetter>& letters) {
  constexpr int kLeastHeight = 8;
  std::vector<LostInk> lost;
  const Bitmap bitmap = BitmapFromRows(image.info().width, image.info().height, kLibraryMargins,
                                       image.bits().data(), image.info().row_bytes);
  for (const CcRecord& piece : CcStatsCollectList({bitmap})) {
    const Rect box = {piece.x, piece.y, piece.x + piece.width - 1, piece.y + piece.height - 1};
    if (piece.height < kLeastHeight || IsCovered(box, letters)) continue;
    const int32_t height = HeightOfFellows(box, letters);
    const bool is_bar = 10 * piece.width < height || piece.width > 3 * height;
    const bool is_hairline = 24 * piece.ink < piece.height * piece.height;
    if (height > 0 && !is_bar && !is_hairline) lost.push_back({box, height});
  }
  return lost;
}

bool AreBesideEachOther(const LostInk& left, const LostInk& right) {
  const int32_t rows =
      std::min(left.box.bottom, right.box.bottom) - std::max(left.box.top, right.box.top) + 1;
  return right.box.left - left.box.right < 2 * right.height && 3 * rows > right.height;
}

std::vector<LostInk> JoinNeighbours(std::vector<LostInk> lost) {
  std::ranges::sort(lost, {}, [](const LostInk& ink) { return ink.box.left; });
  std::vector<LostInk> joined;
  for (const LostInk& ink : lost) {
    const auto left = std::ranges::find_if(
        joined, [&ink](const LostInk& other) { return AreBesideEachOther(other, ink); });
    if (left == joined.end()) {
      joined.push_back(ink);
    } else {
      BoxUnion(left->box, ink.box);
      ++left->pieces;
    }
  }
  return joined;
}

std::string ListLostInk(const std::string& scan) {
  const ImageFile file(scan);
  PixPointer overview;
  HostPage page(file.ReadPage(0, &overview, PageNotUpright::kIsTurned), scan);
  CLetterCont letters;
  const uint32_t result = ReadScan(file, page, std::move(overview), letters);
  if (result != 0) throw std::runtime_error(scan + " ends with " + std::to_string(result));
  std::ostringstream list;
  const HostImage& image = *page.GetImage(kRecognitionImage);
  for (const LostInk& ink : JoinNeighbours(FindLostInk(image, PlacedLetters(letters)))) {
    const auto& [left, top, right, bottom] =
        page.ToFile({ink.box.left, ink.box.top, ink.box.right, ink.box.bottom});
    list << scan << '\t' << left << ',' << top << ',' << right << ',' << bottom << '\t'
         << ink.pieces << '\n';
  }
  return list.str();
}

}  // namespace
}  // namespace dorvane::testkit

int main(int argc, char** argv) try {
  using namespace dorvane;
  SetHostDataFolder(testkit::SourcePath("data"));
  const std::vector<std::string> scans(argv + 1, argv + argc);
  bool all_read = true;
  DoInProcesses(
      scans.size(), [&](size_t i) { return testkit::ListLostInk(scans[i]); },
      [&](size_t, const std::optional<std::string>& list) {
        all_read &= list.has_value();
        std::cout << list.value_or("");
      });
  DorvaneQuit();
  return all_read ? 0 : 1;
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
