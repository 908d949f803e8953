#include "host/upright_page.h"

#include <algorithm>

#include "engine/api/recognition.h"
#include "engine/classify/character_codes.h"
#include "engine/document/page_document.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_calls.h"
#include "host/progress.h"

namespace dorvane {
namespace {

bool IsUpsideDown() {
  return StatusGet(StatusWord::kLineVote) < 0;
}

// How sure the page's text is. Letters that lie on their sides look like marks, one to a line.
struct Certainty {
  bool IsSure() const {
    return doubtful == 0 && 2 * letters > characters && characters > 2 * lines;
  }

  int lines = 0;
  int characters = 0;
  int letters = 0;  // digits among them
  int doubtful = 0;
  double of_letters = 0;  // from 0 to 1
};

Certainty MeasureCertainty() {
  constexpr int kNoDoubt = 810;
  Certainty certainty;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    for (const DocLine& line : zone.lines) certainty.lines += line.IsDeleted() ? 0 : 1;
    for (const DocChar& character : zone.characters) {
      ++certainty.characters;
      if (character.code == kUnrecognisedCode || character.confidence < kNoDoubt) {
        ++certainty.doubtful;
      }
      if (!CharClassTest(character.code, kLetterOrDigit)) continue;
      ++certainty.letters;
      certainty.of_letters += 1.0 * std::clamp<int>(character.confidence, 0, kNoDoubt) / kNoDoubt;
    }
  }
  if (certainty.characters > 0) certainty.of_letters /= certainty.characters;
  return certainty;
}

// Ends as soon as the lines tell that they stand on their heads.
uint32_t RecogniseUnlessUpsideDown(const PageSteps& steps) {
  SetInteractionHook([](TraceStepCode code) {
    C_interact(code);
    if (IsUpsideDown()) StopRecognition();
  });
  const uint32_t stopped = steps.recognise();
  SetInteractionHook(C_interact);
  return stopped;
}

// The reading that is given up takes along what it has learnt from letters upside down. A page on
// which both ways look wrong is read as it came.
uint32_t ReadByVote(const PageSteps& steps, PrepOption upright) {
  for (const PrepOption turn : {upright, PrepOption::kTurnHalf}) {
    if (const uint32_t stopped = steps.find_zones(turn)) return stopped;
    const uint32_t stopped = RecogniseUnlessUpsideDown(steps);
    if (ProgressCancelCode() != 0 || !IsUpsideDown()) return stopped;
  }
  if (const uint32_t stopped = steps.find_zones(PrepOption::kTurnHalf)) return stopped;
  return steps.recognise();
}

// Turns the page by a quarter each time, and back to the best. Numbers often look like others when
// they are turned, so the way it came is only left for a clearly better one.
uint32_t ReadAllWays(const PageSteps& steps, double most) {
  constexpr double kClearlyBetter = 0.1;
  most += kClearlyBetter;
  constexpr PrepOption kBack[] = {PrepOption::kTurnClockwise, PrepOption::kTurnHalf,
                                  PrepOption::kTurnCounter};
  const auto read = [&steps](PrepOption turn) {
    DeleteZone(kAllZones);  // their size is that of the page as it lay
    const uint32_t stopped = steps.find_zones(turn);
    return stopped != 0 ? stopped : steps.recognise();
  };
  int best = 0;
  for (int turns = 1; turns < 4; ++turns) {
    if (const uint32_t stopped = read(PrepOption::kTurnClockwise)) return stopped;
    const Certainty certainty = MeasureCertainty();
    if (certainty.IsSure()) return 0;
    if (certainty.of_letters <= most) continue;
    most = certainty.of_letters;
    best = turns;
  }
  return best == 3 ? 0 : read(kBack[best]);
}

}  // namespace

// The engine tells from many letters how a page lies. A few words are read as they come out best,
// and so is a table whose columns stand so close that they looked like lines: on its side it has no
// text at all.
uint32_t ReadUpright(const PageSteps& steps, bool has_rows) {
  constexpr int kFewCharacters = 30;
  const PrepOption upright = has_rows ? PrepOption::kNone : PrepOption::kTurnVertical;
  if (const uint32_t stopped = ReadByVote(steps, upright)) return stopped;
  const Certainty certainty = MeasureCertainty();
  const bool was_turned = !has_rows && StatusGet(StatusWord::kTextDirection) < 0;
  const bool has_few =
      certainty.characters <= kFewCharacters && (certainty.characters > 0 || was_turned);
  return has_few && !certainty.IsSure() ? ReadAllWays(steps, certainty.of_letters) : 0;
}

}  // namespace dorvane
