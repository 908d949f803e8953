#include "host/upright_page.h"

#include "engine/api/recognition.h"
#include "engine/classify/character_codes.h"
#include "engine/document/page_document.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/line_vote.h"
#include "host/progress.h"

namespace dorvane {
namespace {

bool IsUpsideDown() {
  return StatusGet(StatusWord::kLineVote) < 0;
}

// How many letters were surely read, less for those in doubt: below 0 on most pages that lie on
// their sides, however much their columns look like lines.
double SureLetters() {
  constexpr double kInDoubt = 875, kNoDoubt = 1000;
  double letters = 0;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    for (const DocChar& character : zone.characters) {
      if (!CharClassTest(character.code, kLetterOrDigit)) continue;
      letters += (character.confidence - kInDoubt) / (kNoDoubt - kInDoubt);
    }
  }
  return letters;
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

uint32_t StartAnew(const PageSteps& steps, PageWay way, PrepOption turn) {
  const uint32_t stopped = steps.start_anew(way);
  return stopped != 0 ? stopped : steps.find_zones(turn);
}

// All that was found and learnt upside down goes with the reading that is given up. A page on which
// both ways look wrong is read as it came.
uint32_t ReadByVote(const PageSteps& steps, PrepOption turn) {
  uint32_t stopped = steps.find_zones(turn);
  for (const PageWay other : {PageWay::kTurnedOver, PageWay::kAsItCame}) {
    if (stopped != 0) return stopped;
    stopped = RecogniseUnlessUpsideDown(steps);
    const bool reads_better = stopped == 0 && LinesReadBetterUpsideDown();
    if (ProgressCancelCode() != 0 || !(IsUpsideDown() || reads_better)) return stopped;
    stopped = StartAnew(steps, other, turn);
  }
  return stopped != 0 ? stopped : steps.recognise();
}

}  // namespace

// Letters that stand as close as in words have told how the page lies. Where each stands alone, as
// in many a table, the engine can only guess from their places: reading shows whether that's right.
uint32_t ReadUpright(const PageSteps& steps, std::optional<bool> has_rows) {
  const auto reads_well = [] {
    constexpr double kFew = 3;
    return SureLetters() >= kFew || LinesHoldKnownWords();
  };
  if (has_rows) {
    return ReadByVote(steps, *has_rows ? PrepOption::kNone : PrepOption::kTurnClockwise);
  }
  if (const uint32_t stopped = ReadByVote(steps, PrepOption::kTurnVertical)) return stopped;
  if (reads_well()) return 0;
  const double here = SureLetters();
  const bool was_turned = StatusGet(StatusWord::kTextDirection) < 0;
  const auto read_anew = [&steps](PrepOption turn) {
    const uint32_t stopped = steps.start_anew(PageWay::kAsItCame);
    return stopped != 0 ? stopped : ReadByVote(steps, turn);
  };
  if (const uint32_t stopped =
          read_anew(was_turned ? PrepOption::kNone : PrepOption::kTurnCounter)) {
    return stopped;
  }
  // Fewer letters in doubt are no proof: a page is only turned from the way it came if it reads
  // well.
  const bool is_better = was_turned ? SureLetters() >= here : reads_well();
  return is_better ? 0 : read_anew(PrepOption::kTurnVertical);
}

uint32_t ReadAsItLies(const PageSteps& steps) {
  const uint32_t stopped = steps.find_zones(PrepOption::kNone);
  return stopped != 0 ? stopped : steps.recognise();
}

}  // namespace dorvane
