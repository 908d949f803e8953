/*
 * Repairs the marks in one line: percent signs in pieces, dashes and hyphens. DashPercentPass
 * sends each word through the fixes for its letters, then handles the line as a whole. The order
 * matters: JoinDashes turns wide hyphens into long dashes before SoftHyphenMark looks for a "-" at
 * the line end, so a dash there is not taken for a divided word. The widths that tell the two
 * apart come from the line's letter width and are set before the first word is changed.
 */
#include "engine/words/line_marks.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/font_table.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/lines/blob.h"
#include "engine/runtime/status.h"
#include "engine/words/line_end_hyphen.h"
#include "engine/words/quote_marks.h"
#include "engine/words/underlines.h"
#include "engine/words/word_records.h"
#include "engine/words/word_stages.h"
#include "engine/words/yeru.h"

namespace dorvane {
namespace {

// --- Percent signs that fell into a ring, a stroke and a ring ---

bool LooksLikeRing(const Letter& letter) {
  const Guess* guess = letter.guesses;
  if (guess == nullptr || !guess->IsSingleChar()) return false;
  const int code = guess->FirstCode();
  // These bytes count as rings under their own code page alone, since elsewhere they are other
  // characters. The codes in the last line count on each page.
  switch (StatusGet(StatusWord::kCodePage)) {
    case kCyrillicCodePage:
      if (code == 0xCE || code == 0xEE) return true;
      break;
    case kGreekCodePage:
      if (code == 0xCF || code == 0xEF || code == 0xF3) return true;
      break;
    default:
      break;
  }
  return code == '0' || code == 'O' || code == 'a' || code == 'o' || code == kDegreeSign;
}

bool IsUnread(const Letter& letter) {
  return letter.guesses == nullptr || letter.guesses->FirstCode() == kRejectedCode;
}

bool IsPercent(const Letter& first, const Letter& stroke, const Letter& last, int small) {
  const auto overlap = [&stroke](const Letter& ring) {
    return std::min(stroke.box.right, ring.box.right) - std::max(stroke.box.left, ring.box.left);
  };
  if (first.box.Height() >= small || last.box.Height() >= small) return false;
  if (first.box.top >= last.box.top || first.box.bottom >= last.box.bottom) return false;
  // The stroke may start at most 2 below the top of the first ring, and the last ring may end at
  // most 2 below the stroke.
  if (stroke.box.top - first.box.top >= 3 || last.box.bottom - stroke.box.bottom >= 3) return false;
  // Boxes that stand apart give zero or less. A stroke from 10 to 20 and a ring from 4 to 12 give
  // 12 - 10 = 2, just enough.
  if (overlap(first) < 2 || overlap(last) < 2) return false;
  const bool first_is_ring = LooksLikeRing(first);
  const bool last_is_ring = LooksLikeRing(last);
  // One clear ring carries an unread one, but not one read as something else. A degree sign in
  // front needs no second ring.
  return (first_is_ring && (last_is_ring || IsUnread(last))) || (last_is_ring && IsUnread(first)) ||
         (first.guesses != nullptr && first.guesses->FirstCode() == kDegreeSign);
}

void JoinPercents(WordChunk& word, const TextLineRec& line) {
  constexpr int kConfidence = 500;
  const int height = line.references.is_known ? line.references.bottom - line.references.top + 1
                                              : line.box.Height();
  for (Letter* first = word.letters; first != nullptr; first = first->next) {
    Letter* stroke = first->next;
    Letter* last = stroke != nullptr ? stroke->next : nullptr;
    if (last == nullptr) return;
    // Rings have to stay below about three quarters of the height. Both parts round down: 30 gives
    // 7 + 15 = 22, so a ring of 21 passes and one of 22 does not.
    if (!stroke->Text().starts_with('/') ||
        !IsPercent(*first, *stroke, *last, height / 4 + height / 2)) {
      continue;
    }
    first = WordMergeLetters(word, first, last);
    GuessInsert(*first, "%", nullptr, kConfidence, 0);
    RecognizeLetter(word, *first, kFirstRun, true);
  }
}

// --- Dashes ---

bool IsTyped(const WordChunk& word) {
  const FontRecord* font = word.font_id != 0 ? FontRecordGet(word.font_id) : nullptr;
  return font != nullptr && font->pitch.FirstLeads();
}

// The least width of a long dash. A typewriter's hyphen is about as wide as its letters.
int LongDashWidth(const TextLineRec& line) {
  const WordChunk* word = line.first_word;
  while (word != nullptr && !IsTyped(*word)) word = word->next;
  const int width = line.spacing.letter_width;
  return word != nullptr ? width + width / 4 : width;
}

// Letters are read whatever their size is, so a hyphen may have come as a dash.
void ShortenDash(Letter& letter, int long_width) {
  const std::string_view text = letter.Text();
  const bool is_dash = text == CodeText(kEnDash) || text == CodeText(kEmDash);
  if (is_dash && letter.box.Width() < long_width) GuessSetText(*letter.guesses, "-");
}

// Wide hyphens are long dashes, and so are several that touch each other.
void JoinDashes(WordChunk& word, int long_width) {
  Letter* dash = nullptr;
  Letter* before = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = before->next) {
    ShortenDash(*letter, long_width);
    const std::string_view text = letter->Text();
    if (text == "-") {
      if (letter->box.Width() >= long_width) GuessSetText(*letter->guesses, CodeText(kEmDash));
      if (dash == nullptr) {
        dash = letter;
      } else if (dash->box.right >= letter->box.left - 1) {
        // Hyphens count as touching up to one apart. The first takes over the right edge, so a
        // chain grows: 10..19, 20..29 and 30..39 end as one from 10 to 39.
        dash->box.right = letter->box.right;
        GuessSetText(*dash->guesses, CodeText(kEmDash));
        before->next = letter->next;
        LetterFree(letter);
        // Leaves `before` where it is: its link already skips the freed letter, and the loop goes
        // on from there.
        continue;
      }
    } else if (text == "--") {
      GuessSetText(*letter->guesses, CodeText(kEmDash));
    } else if (text.starts_with('-')) {
      dash = nullptr;
    }
    before = letter;
  }
}

// Words made of marks alone are printed like the word behind them.
void SettleMarkWords(TextLineRec& line) {
  WordChunk* first = line.first_word;
  while (first != nullptr && (first->flags & kSpecialOrJoined) == 0) first = first->next;
  WordChunk* end = first;
  for (; end != nullptr && (end->flags & kSpecialOrJoined) != 0; end = end->next) {
    for (const Letter* letter = end->letters; letter != nullptr; letter = letter->next) {
      // One letter or digit in the run leaves all its words as they were, so the changes wait for
      // a second loop.
      if (TextHasClass(letter->Text(), kLetterOrDigit)) return;
    }
  }
  for (WordChunk* word = first; word != end; word = word->next) {
    word->flags &= ~kSpecialOrJoined;
    // The word that ended the run lends its font; a run that reaches the line end gets 0, which
    // stands for none.
    word->font_id = end != nullptr ? end->font_id : 0;
  }
}

}  // namespace

void DashPercentPass(TextLineRec& line) {
  const int width = line.spacing.letter_width, long_dash = LongDashWidth(line);
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    JoinPercents(*word, line);
    JoinYeru(*word);
    QuoteMarksFix(*word, width / 4 + width / 2);
    JoinDashes(*word, long_dash);
  }
  SoftHyphenMark(line);
  LineUnderlines(line);
  SettleMarkWords(line);
}

}  // namespace dorvane
