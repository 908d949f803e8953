/*
 * Marks the words of a line that a horizontal rule underlines, and turns rules in the gaps before,
 * between and behind words into underscores. LineUnderlines levels the rules, links words to the
 * rules below them, and only then takes each rule along the line to fill gaps. That second walk
 * needs the marks and links of the first to tell an underline that sticks out from a blank. A
 * blank that touches a word may be merged into it, so the list of words changes while it is
 * walked. Rules that reach too far for the words are left alone.
 */
#include "engine/words/building/underlines.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/lines/rule_segments.h"
#include "engine/words/building/word_building.h"
#include "engine/words/records/word_records.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

// A rule that a line's words stand on underlines them. One that fills a gap between words, or goes
// on behind the last one, is a blank to be filled in: it is read as underscores. Widths here leave
// out the + 1, as gaps between words do.

namespace dorvane {
namespace {

constexpr char kUnderscore[] = "_";
constexpr int kUnderscoreConfidence = 400;
constexpr int kMostUnderscores = 100;

int Along(const Rect& box) {
  return box.Across();
}

bool IsPartOfLetters(const RuleSegment& rule) {
  return (rule.flags & kBlobCut) != 0;
}

// The upright rules of a table part one that lies: its pieces go on beside each other.
RuleSegment WithPiecesBeside(const RuleSegment& rule, int widest_gap) {
  RuleSegment whole = rule;
  // Pieces come in any order, so the walk repeats until none is added. From 100 to 200 with a
  // widest gap of 20, a piece at 310 to 400 is out of reach until the one at 210 to 300 has
  // joined. Each gain moves an end outwards, so the loop ends. Ends that meet must lie within a
  // row of each other.
  for (bool has_grown = true; has_grown;) {
    has_grown = false;
    for (const RuleSegment& piece : RuleSegmentsHorizontal()) {
      if (IsPartOfLetters(piece) || std::abs(piece.thickness - rule.thickness) > 1) continue;
      const bool is_left = piece.x0 < whole.x0 && whole.x0 - piece.x1 <= widest_gap &&
                           std::abs(piece.y1 - whole.y0) <= 1;
      const bool is_right = piece.x1 > whole.x1 && piece.x0 - whole.x1 <= widest_gap &&
                            std::abs(piece.y0 - whole.y1) <= 1;
      if (is_left) std::tie(whole.x0, whole.y0) = std::pair(piece.x0, piece.y0);
      if (is_right) std::tie(whole.x1, whole.y1) = std::pair(piece.x1, piece.y1);
      has_grown |= is_left || is_right;
    }
  }
  return whole;
}

// Where the zone holds the line. Elsewhere it may reach further, as around another column.
Rect AreaAt(const TextLineRec& line, int zone) {
  // A flat box along the line's middle row picks the zone's rectangles. If none meets it, the box
  // of the whole zone stands in.
  const int32_t middle = line.box.MiddleY();
  const Rect words = {line.box.left, middle, line.box.right, middle};
  Rect area;
  for (const Rect& box : ZoneRectList(zone)) {
    if (RectsOverlap(box, words)) BoxUnion(area, box);
  }
  return area.IsEmpty() ? ZoneGetBox(zone) : area;
}

// Rules of tables and separators reach further than the words over them.
bool RuleUnsuitable(const RuleSegment& rule, const TextLineRec& line, int zone) {
  const int length = rule.x1 - rule.x0;
  Rect area = CurrentPage().Box();
  area.right = CurrentPage().width;
  if (ZoneCheck(zone) > 0) {
    const Rect box = ZoneGetBox(zone);
    area = AreaAt(line, zone);
    const auto [upper, lower] = std::minmax(rule.y0, rule.y1);
    // The rule may stick out of the zone by a quarter of its length at either end: one of 400
    // columns by 100.
    if (lower < box.top || upper > box.bottom || rule.x0 < area.left - length / 4 ||
        rule.x1 > area.right + length / 4) {
      return true;
    }
  }
  int ink = 0, left = area.right, right = area.left;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (word->zone_id != zone) continue;
    ink += Along(word->box);
    left = std::min(left, word->box.left);
    right = std::max(right, word->box.right);
  }
  const int margin = Along(area) / 4;
  const bool is_below_words = rule.x0 < right;  // and no blank behind them
  const bool spans_zone =
      is_below_words && rule.x0 < area.left + margin && rule.x1 > area.right - margin;
  // A rule of 1000 columns across the zone needs words of at least 600 columns in all; with 500 it
  // is unsuitable.
  if (spans_zone && int64_t{ink} * 100 < int64_t{length} * 60) return true;
  const int letter = line.spacing.letter_width;
  const RuleSegment whole = WithPiecesBeside(rule, 2 * letter);
  // Measured with its pieces, so that a rule cut up by uprights still shows its full reach. It
  // must pass the words by more than a letter on both sides to be refused here, since a blank may
  // pass them on one.
  return whole.x0 < left - letter && whole.x1 > right + letter;
}

// While it lives, rules run as the words of a levelled line do.
class LevelRules {
 public:
  // The destructor takes away just what was added here, so neither the level nor the x0 and x1 of
  // a rule may change in between, or its rows would not come back.
  explicit LevelRules(const LevelShift& level) : level_(level) { Move(1); }
  ~LevelRules() { Move(-1); }
  LevelRules(const LevelRules&) = delete;
  LevelRules& operator=(const LevelRules&) = delete;

 private:
  void Move(int32_t sign) {
    for (RuleSegment& rule : RuleSegmentsHorizontal()) {
      rule.y0 += sign * level_.At(rule.x0);
      rule.y1 += sign * level_.At(rule.x1);
    }
  }

  const LevelShift& level_;
};

class UnderlinePass {
 public:
  explicit UnderlinePass(TextLineRec& line)
      : line_(line),
        reach_(5 * line.spacing.letter_height / 8),
        half_letter_(line.spacing.letter_width / 2) {}

  void MarkWord(WordChunk& word) {
    if ((word.marks & kUnderlined) != 0 || word.zone_id > kLastHostZone) return;
    for (RuleSegment& rule : RuleSegmentsHorizontal()) {
      if (!Underlines(rule, word)) continue;
      Link(word, rule);
      // Neighbours are linked as soon as they touch the rule's columns, without the three quarters
      // of their width that Underlines asks of the first word.
      for (WordChunk* left = word.previous; left != nullptr && left->box.right >= rule.x0;
           left = left->previous) {
        Link(*left, rule);
      }
      for (WordChunk* right = word.next; right != nullptr && right->box.left <= rule.x1;
           right = right->next) {
        Link(*right, rule);
      }
      return;
    }
  }

  void FillGaps(RuleSegment& rule) {
    if (IsPartOfLetters(rule) || rule.y0 <= line_.box.top || rule.y0 >= line_.box.bottom + reach_) {
      return;
    }
    // A fill may merge the current word into the one before it, so the walk goes on from the word
    // returned. The last word is read afresh afterwards for the same reason.
    for (WordChunk* word = line_.first_word; word != nullptr; word = word->next) {
      word = FillGapBefore(*word, rule);
    }
    if (line_.last_word != nullptr) FillEnd(*line_.last_word, rule);
  }

 private:
  bool Underlines(const RuleSegment& rule, const WordChunk& word) const {
    const Rect& box = word.box;
    const int centre = box.MiddleX();
    if (IsPartOfLetters(rule) || centre <= rule.x0 || centre >= rule.x1 || box.top >= rule.y0 ||
        box.top >= rule.y1) {
      return false;
    }
    const int covered = std::min(box.right, rule.x1) - std::max(box.left, rule.x0);
    return covered >= Along(box) - Along(box) / 4 &&
           RuleRowAt(rule, centre) - box.bottom <= reach_ &&
           !RuleUnsuitable(rule, line_, word.zone_id);
  }

  void Link(WordChunk& word, RuleSegment& rule) {
    word.marks |= kUnderlined;
    rule.underlines_word = true;
    links_.emplace_back(&word, &rule);
  }
  bool IsLinked(const WordChunk* word, const RuleSegment& rule) const {
    return std::ranges::find(links_, std::pair{word, &rule}) != links_.end();
  }

  void Join(WordChunk& word, WordChunk* next) {
    // Dropped before the merge, so that no link names a word that has become part of another.
    std::erase_if(links_, [next](const auto& link) { return link.first == next; });
    WordJoinKeepFont(word, next);
  }

  // Words that lie lower or higher than the rule have nothing to do with it.
  bool IsAtRuleHeight(int distance) const {
    // Positive is below the words. With a reach of 15, distances from -2 to 14 pass.
    return distance < 1 ? distance > -(reach_ / 4) : distance < reach_;
  }
  static bool MayBeUnderlined(const WordChunk* word) {
    return word != nullptr &&
           ((word->marks & kUnderlined) != 0 || (word->flags & kFitsPattern) != 0);
  }

  // An underline that stops around each g and y has pieces between two words, which underline
  // neither as a whole. Others lie below the words.
  bool GoesOnBelow(const RuleSegment& rule, const WordChunk& word) const {
    return std::ranges::any_of(RuleSegmentsHorizontal(), [&](const RuleSegment& piece) {
      const int covered = std::min(piece.x1, word.box.right) - std::max(piece.x0, word.box.left);
      return covered > half_letter_ / 2 && !IsPartOfLetters(piece) &&
             std::abs(piece.y0 - rule.y0) <= 1 && std::abs(piece.thickness - rule.thickness) <= 1;
    });
  }

  // Returns the word that the walk goes on from.
  WordChunk* FillGapBefore(WordChunk& word, RuleSegment& rule) {
    // Without a previous word the gap starts at least half a letter left of the rule, so "before"
    // is never less than half a letter. The branches below that use previous unchecked rely on
    // this.
    WordChunk* const previous = word.previous;
    // Before the first word, the gap begins left of the rule.
    const int gap_start = previous != nullptr
                              ? previous->box.right
                              : std::min(rule.x0, word.box.left) - std::max(half_letter_, 1);
    if (RuleUnsuitable(rule, line_, word.zone_id)) return &word;
    int bottom = std::min(word.box.bottom, line_.box.bottom);
    if (previous != nullptr) {
      bottom = (bottom + std::min(previous->box.bottom, line_.box.bottom)) / 2;
    }
    // A link settles that rule and word belong together, so the height is tested only where
    // neither neighbour has one.
    if (!IsLinked(&word, rule) && !IsLinked(previous, rule) &&
        !IsAtRuleHeight(RuleRowAt(rule, (gap_start + word.box.left) / 2) - bottom)) {
      return &word;
    }
    if (rule.x0 >= word.box.left || rule.x1 <= gap_start) return &word;

    // A distance below half a letter means that the rule touches the word on that side, and a
    // negative one that it runs beneath it. With letters 20 wide and a gap from 200 to 300, a rule
    // from 205 to 297 gives 5 and 3 and touches both.
    const int before = rule.x0 - gap_start, behind = word.box.left - rule.x1;
    if (before >= half_letter_ && behind < half_letter_) {
      if (MayBeUnderlined(&word)) {
        Link(word, rule);
        return &word;
      }
    } else if (before < half_letter_ && behind < half_letter_) {
      const bool is_short = previous != nullptr &&
                            word.box.left - gap_start < 3 * line_.spacing.letter_width &&
                            ((word.marks | previous->marks) & kUnderlined) == 0;
      // A gap of three letters or more, or one beside an underlined word, gets a single leader
      // word that stays apart from both neighbours.
      if (!is_short) {
        MakeUnderscores(rule, previous, &word, kLeaderWord);
        return &word;
      }
      if (GoesOnBelow(rule, *previous) || GoesOnBelow(rule, word)) return &word;
      if (WordChunk* blank = MakeUnderscores(rule, previous, &word, 0)) {
        // The blank goes first to keep the letters in order. Word is then part of previous, so the
        // walk must go on from there.
        Join(*previous, blank);
        Join(*previous, &word);
        return previous;
      }
    } else if (before < half_letter_ && MayBeUnderlined(previous)) {
      Link(*previous, rule);
      return &word;
    }

    // Half a letter or more beneath a word is too much for a blank, and the cases that link have
    // returned by now.
    if (before <= -half_letter_ || behind <= -half_letter_) return &word;
    WordChunk* blank = MakeUnderscores(rule, previous, &word, 0);
    if (blank == nullptr) return &word;
    if (previous != nullptr && before < half_letter_) {
      Join(*previous, blank);
    } else if (behind < half_letter_) {
      Join(*blank, &word);
      return blank;
    }
    return &word;
  }

  void FillEnd(WordChunk& last, RuleSegment& rule) {
    if (rule.x1 <= std::max(rule.x0, last.box.right) + half_letter_) return;
    const int bottom = std::min(last.box.bottom, line_.box.bottom);
    if (!IsAtRuleHeight(RuleRowAt(rule, last.box.right) - bottom) ||
        RuleUnsuitable(rule, line_, last.zone_id)) {
      return;
    }
    // Negative where the rule begins beneath the last word. Such a rule is linked if the word may
    // be underlined; otherwise it makes a blank only if it begins less than half a letter beneath
    // it.
    const int gap = rule.x0 - last.box.right;
    if (gap < half_letter_ && MayBeUnderlined(&last)) {
      Link(last, rule);
    } else if (gap > -half_letter_) {
      WordChunk* blank = MakeUnderscores(rule, &last, nullptr, 0);
      if (blank != nullptr && gap < half_letter_) Join(last, blank);
    }
  }

  // Makes a word of underscores from the part of the rule between two words, one of which may be
  // missing, and puts it between them. Null when there is no room for any.
  WordChunk* MakeUnderscores(RuleSegment& rule, WordChunk* previous, WordChunk* next,
                             uint16_t marks) {
    int left = rule.x0, right = rule.x1;
    if (previous != nullptr && previous->box.right >= left) left = previous->box.right + 1;
    if (next != nullptr && next->box.left <= right) right = next->box.left - 1;
    const int span = right - left;
    const int pitch = line_.spacing.word_gap / 2 + line_.spacing.letter_width;
    int least = pitch / 2;
    if (previous != nullptr && next != nullptr) {
      least = std::min(next->box.left - previous->box.right, least);
    }
    if (span < least) return nullptr;
    int count = 1;
    if (marks != kLeaderWord && pitch >= 1) {
      // Rounds to the nearest count: a word gap of 12 and letters of 20 give a pitch of 26, and a
      // span of 100 gives (13 + 100) / 26 = 4. A leader keeps one underscore whatever its length.
      count = (pitch / 2 + span) / pitch;
      if (count < 1 || count > kMostUnderscores) return nullptr;
    }

    // Callers pass at least one neighbour, and the new word takes its flags, zone and font from
    // it.
    const WordChunk& model = previous != nullptr ? *previous : *next;
    WordChunk* word = WordAlloc();
    word->box = RuleBox(rule, left, right);
    word->flags = model.flags;
    word->zone_id = model.zone_id;
    word->font_id = model.font_id;
    word->marks = marks;
    Letter** end = &word->letters;
    for (int i = 0; i < count; ++i) {
      Letter* letter = *end = LetterAlloc();
      end = &letter->next;
      letter->box = RuleBox(rule, left + i * pitch, left + (i + 1) * pitch);
      GuessInsert(*letter, kUnderscore, nullptr, kUnderscoreConfidence, kFromConfusables);
    }
    Insert(*word, previous, next);
    rule.underlines_word = true;
    return word;
  }

  static Rect RuleBox(const RuleSegment& rule, int left, int right) {
    // Both ends count, so the box holds a slanting rule. A thickness of 1 halves to 0, and the top
    // is then set a row above the bottom.
    const int left_row = RuleRowAt(rule, left), right_row = RuleRowAt(rule, right);
    const int half = rule.thickness / 2;
    const int bottom = std::max(left_row, right_row) + half;
    return {left, std::min(std::min(left_row, right_row) - half, bottom - 1), right, bottom};
  }

  void Insert(WordChunk& word, WordChunk* previous, WordChunk* next) {
    // A missing neighbour makes this the line's first or last word. The line's box grows only
    // sideways, so the rows that later rules are tested against stay as they were.
    word.line = &line_;
    word.previous = previous;
    word.next = next;
    (previous != nullptr ? previous->next : line_.first_word) = &word;
    (next != nullptr ? next->previous : line_.last_word) = &word;
    line_.box.left = std::min(line_.box.left, word.box.left);
    line_.box.right = std::max(line_.box.right, word.box.right);
  }

  TextLineRec& line_;
  const int reach_;  // how far below the words a rule may lie
  const int half_letter_;
  // Compared by address, so the rules must stay where they are in their list while the pass lives.
  std::vector<std::pair<const WordChunk*, const RuleSegment*>> links_;
};

}  // namespace

void LineUnderlines(TextLineRec& line) {
  if (RuleSegmentsHorizontal().empty()) return;
  const LevelRules rules(line.references.level);
  UnderlinePass pass(line);
  // All words are marked before any gap is filled, since filling asks whether the words on both
  // sides are underlined. Marks stay even if the underscore isn't known and the filling is left
  // out.
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) pass.MarkWord(*word);
  if (!TextIsKnown(kUnderscore)) return;
  for (RuleSegment& rule : RuleSegmentsHorizontal()) pass.FillGaps(rule);
}

}  // namespace dorvane
