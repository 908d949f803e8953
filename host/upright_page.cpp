#include "host/upright_page.h"

#include <algorithm>
#include <cstddef>

#include "engine/api/recognition.h"
#include "engine/classify/character_codes.h"
#include "engine/document/page_document.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/line_vote.h"
#include "engine/zones/zone_calls.h"
#include "host/progress.h"

namespace dorvane {
namespace {

bool IsUpsideDown() {
  return StatusGet(StatusWord::kLineVote) < 0;
}

// How many letters a line holds, less for those in doubt. Letters that lie on their sides look like
// a few marks, one to a line.
double LettersInLine() {
  constexpr int kNoDoubt = 810;
  double letters = 0;
  int lines = 0;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    for (const DocLine& line : zone.lines) lines += line.IsDeleted() ? 0 : 1;
    for (const DocChar& character : zone.characters) {
      if (!CharClassTest(character.code, kLetterOrDigit)) continue;
      letters += 1.0 * std::clamp<int>(character.confidence, 0, kNoDoubt) / kNoDoubt;
    }
  }
  return lines > 0 ? letters / lines : 0;
}

// Ends as soon as the lines tell that they stand on their heads.
uint32_t RecogniseUnlessUpsideDown(const PageSteps& steps) {
  StatusSet(StatusWord::kLineVote, 0);  // that of the page before would end it at once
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

// A number may be another one upside down, and letters in doubt look like a column. So the page is
// only turned from the way it came if that is clearly better.
uint32_t ReadInDoubt(const PageSteps& steps, bool was_turned) {
  constexpr double kSurelyRows = 3, kClearlyBetter = 2;
  const auto read = [&steps](PrepOption turn) {
    DeleteZone(kAllZones);  // their size is that of the page as it lay
    const uint32_t stopped = steps.find_zones(turn);
    return stopped != 0 ? stopped : steps.recognise();
  };
  const auto stand_upright = [&read] {
    return IsUpsideDown() || LinesReadBetterUpsideDown() ? read(PrepOption::kTurnHalf) : 0;
  };
  if (const uint32_t stopped = stand_upright()) return stopped;
  const double here = LettersInLine();
  if (here >= kSurelyRows) return 0;
  constexpr PrepOption kTurns[] = {PrepOption::kTurnClockwise, PrepOption::kTurnCounter};
  if (const uint32_t stopped = read(kTurns[was_turned])) return stopped;
  const double there = LettersInLine();
  const bool is_better =
      was_turned ? kClearlyBetter * there >= here : there > kClearlyBetter * here;
  return is_better ? stand_upright() : read(kTurns[!was_turned]);
}

}  // namespace

// The engine tells from many letters how a page lies, unless its lines can't tell which way up they
// are. A table whose columns stand so close that they looked like lines has no text at all on its
// side.
uint32_t ReadUpright(const PageSteps& steps, std::optional<bool> has_rows) {
  constexpr int64_t kFewCharacters = 30;
  PrepOption upright = PrepOption::kTurnVertical;
  if (has_rows) upright = *has_rows ? PrepOption::kNone : PrepOption::kTurnClockwise;
  if (const uint32_t stopped = ReadByVote(steps, upright)) return stopped;
  int64_t characters = 0;
  for (const DocZone& zone : CurrentDocument().page.zones)
    characters += std::ssize(zone.characters);
  const bool was_turned = has_rows ? !*has_rows : StatusGet(StatusWord::kTextDirection) < 0;
  const bool is_in_doubt = characters <= kFewCharacters || StatusGet(StatusWord::kLineVote) == 0;
  const bool may_have_text = characters > 0 || was_turned;
  return is_in_doubt && may_have_text ? ReadInDoubt(steps, was_turned) : 0;
}

uint32_t ReadAsItLies(const PageSteps& steps) {
  const uint32_t stopped = steps.find_zones(PrepOption::kNone);
  return stopped != 0 ? stopped : steps.recognise();
}

}  // namespace dorvane
