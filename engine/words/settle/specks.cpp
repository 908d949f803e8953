#include "engine/words/settle/specks.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/lines/worn_dot.h"
#include "engine/words/building/word_building.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Whether it reads as a small mark, but has less ink than those of the text.
bool IsSpeckReadAsMark(const Letter& letter, const LineReferences& line) {
  constexpr std::string_view kQuotes = "'`\x91\x92", kOthers = ".,-\xB7";
  const std::string_view text = letter.Text();
  const bool is_quote = text.size() == 1 && kQuotes.find(text) != kQuotes.npos;
  if (!is_quote && (text.size() != 1 || kOthers.find(text) == kOthers.npos)) return false;
  const int64_t ink = LetterPixelCount(letter);
  const bool is_less_than_quote = is_quote && ink <= line.dot_ink;
  return ink > 0 && (is_less_than_quote || IsLessThanADot(letter.box, ink, line));
}

// Whether it ends above the foot of the line and of the letters beside it. Some figures hang below
// the line, but then they begin as low as an x does.
bool Floats(const TextLineRec& line, const Letter& mark, const Letter* before,
            const Letter* behind) {
  const std::optional<int32_t> baseline = BaselineUnder(line, mark);
  if (!baseline || !FirstReadingIs(before != nullptr ? before : behind, kLetterOrDigit)) {
    return false;
  }
  const bool is_in_number = FirstReadingIs(before, kDigit) && FirstReadingIs(behind, kDigit);
  int32_t foot = *baseline;
  for (const Letter* beside : {before, behind}) {
    if (FirstReadingIs(beside, kLetterOrDigit)) foot = std::min(foot, beside->box.bottom);
    if (is_in_number) foot = std::min(foot, beside->box.top + line.references.x_height);
  }
  return 5 * (foot - mark.box.bottom) > line.references.x_height;
}

// Print has no full stop that floats. In small pictures of text nothing is so exact. `before` and
// `behind` are the letters beside it, of which there is one.
bool IsFloatingFullStop(const TextLineRec& line, const Letter& letter, const Letter* before,
                        const Letter* behind) {
  constexpr int kLeastXHeight = 15;
  return line.references.x_height >= kLeastXHeight && letter.Text() == "." &&
         Floats(line, letter, before, behind);
}

// `before` and `behind` are the letters beside it.
bool IsSpeckBeside(const TextLineRec& line, const Letter& mark, const Letter* before,
                   const Letter* behind) {
  if (before == nullptr && behind == nullptr) return false;
  // Between letters no full stop is expected, but many a speck.
  const bool may_stand =
      behind == nullptr || (FirstReadingIs(before, kDigit) && FirstReadingIs(behind, kDigit));
  if (before != nullptr && may_stand && mark.Text() == ".") {
    const int64_t ink = LetterPixelCount(mark);
    if (IsWornFullStop(mark.box, ink, before->box, line.references) ||
        (behind != nullptr &&
         PartsFigures(mark.box, ink, before->box, behind->box, line.references))) {
      return false;
    }
  }
  return IsSpeckReadAsMark(mark, line.references) || IsFloatingFullStop(line, mark, before, behind);
}

}  // namespace

void DropSpecks(WordChunk& word) {
  Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr;) {
    Letter* const mark = std::exchange(letter, letter->next);
    if (!IsSpeckBeside(*word.line, *mark, before, letter)) {
      before = mark;
      continue;
    }
    WordRemoveLetter(word, mark);
    if (before != nullptr && letter != nullptr &&
        letter->box.left - before->box.right > SpacingOf(word).word_gap) {
      before->flags |= kBlankBehind;
    }
  }
}

}  // namespace dorvane
