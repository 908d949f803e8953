#include "engine/bitmap/strel.h"

#include <cassert>

namespace dorvane {
namespace {

constexpr int kLongestHLine = 62;
constexpr int kLongestVLine = 39;
constexpr int kLongestEvenlyStepped = 21;

constexpr const Strel* kByNumber[] = {
    &kStrelBox2x2,  &kStrelBox3x3,   &kStrelBox4x4, &kStrelBox5x5, &kStrelBox6x6,  &kStrelH2Left,
    &kStrelH2Right, &kStrelV2Bottom, &kStrelH3,     &kStrelH3Left, &kStrelH3Right, &kStrelBox3x2,
    &kStrelBox2x3,  &kStrelBox4x2,   &kStrelBox2x4, &kStrelBox5x3, &kStrelBox3x5};

// Vertical edges, ink on their right, that pass through several rows: slanted and upright.
constexpr std::string_view kSlantedEdge13 = "...2.1////..2.1////.2.1////2.1";
constexpr std::string_view kUprightEdge13 = "2.1////2.1////2.1////2.1";

constexpr Strel kHitMissSet[] = {
    // 0: corners that touch.
    {"21/12", 0, 0},
    {"12/21", 1, 0},
    // 2: ink on one side of the origin and background on the others: ink above it, ...
    {".1./2.2/.2.", 1, 1},
    {".11/2../.2.", 1, 1},
    {"11./..2/.2.", 1, 1},
    {"111/.../.2.", 1, 1},
    {"11./1.2/.2.", 1, 1},
    // 7: ... to the right, ...
    {".2./2.1/.2.", 1, 1},
    {"..1/2.1/.2.", 1, 1},
    {".2./2.1/..1", 1, 1},
    {"..1/2.1/..1", 1, 1},
    {".11/2.1/.2.", 1, 1},
    // 12: ... to the left, ...
    {".2./1.2/.2.", 1, 1},
    {"1../1.2/.2.", 1, 1},
    {".2./1.2/1..", 1, 1},
    {"1../1.2/1..", 1, 1},
    {".2./1.2/11.", 1, 1},
    // 17: ... and below.
    {".2./212/.1.", 1, 1},
    {".2./2../.11", 1, 1},
    {".2./..2/11.", 1, 1},
    {".2./.../111", 1, 1},
    {".2./2.1/.11", 1, 1},
    // 22: background around specks.
    {"2222/2..2/2..2/2..2/2..2/2222", 1, 2},
    {"222222/2....2/2....2/222222", 2, 1},
    // 24: edges, corners of ink, corners of background.
    {"2/1", 0, 0},
    {"1/2", 0, 1},
    {"12", 1, 0},
    {"21", 0, 0},
    {".2/21", 1, 1},
    {"2./12", 0, 1},
    {"21/.2", 1, 0},
    {"12/2.", 0, 0},
    {"21/11", 1, 1},
    {"12/11", 0, 1},
    {"11/21", 1, 0},
    {"11/12", 0, 0},
    // 36: diagonal strokes and single pixels.
    {"2.1/.1./1.2", 1, 1},
    {"1.2/.1./2.1", 1, 1},
    {".2./212/.2.", 1, 1},
    {"21./22./..2", 0, 0},
    // 40: long edges, which tell texture from text.
    {kSlantedEdge13, 3, 6},
    {kUprightEdge13, 1, 6},
    {kSlantedEdge13, 0, 0},
    {kUprightEdge13, 0, 0},
    {"..2.1////.2.1////2.1", 0, 0},
    {"2.1////2.1////2.1", 0, 0},
    {"..2.1//.2.1//2.1", 0, 0},
    {"2.1//2.1//2.1", 0, 0},
};
static_assert(std::size(kHitMissSet) == kHitMissCount);

}  // namespace

Strel StrelHLine(int length, LineReach reach) {
  length = std::clamp(length, 1, kLongestHLine);
  if (reach == LineReach::kLeft || length == 2) return Strel(length, 1, length - 1, 0);
  return Strel(length, 1, (length - 1) / 2, 0);
}

Strel StrelVLine(int length) {
  length = std::clamp(length, 1, kLongestVLine);
  if (length > kLongestEvenlyStepped) length = length / 3 * 3;
  return Strel(1, length, 0, length / 2);
}

const Strel* StrelLibraryGet(int number) {
  const bool known = number >= 0 && number < static_cast<int>(std::size(kByNumber));
  return known ? kByNumber[number] : nullptr;
}

const Strel& HitMissSet(int number) {
  assert(number >= 0 && number < kHitMissCount);
  return kHitMissSet[number];
}

}  // namespace dorvane
