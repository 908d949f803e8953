#include "engine/words/run/word_merge.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon.h"
#include "engine/words/building/filler_runs.h"
#include "engine/words/building/word_building.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/records/word_records.h"
#include "engine/words/verify/word_verification.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kMostPending = 15;

// The part of a compound zone that the word's centre lies in; without one there are no limits.
Rect PartOfZone(const WordChunk& word) {
  constexpr Rect kEverywhere{-32'768, -32'768, 32'767, 32'767};
  if (!ZoneTypeIsCompound(word.zone_id)) return kEverywhere;
  const int x = word.box.MiddleX(), y = word.box.MiddleY();
  const int part = ZoneChainFindOverlap(word.zone_id, {x, y, x, y});
  return part > 0 ? ZoneGetBox(part) : kEverywhere;
}

// The neighbours whose letters the word has taken over on trial. Unless they are committed, all
// words become again what they were.
class PendingJoins {
 public:
  explicit PendingJoins(WordChunk& word) : word_(word), before_(word) {}
  ~PendingJoins() { Undo(); }
  PendingJoins(const PendingJoins&) = delete;
  PendingJoins& operator=(const PendingJoins&) = delete;

  int count() const { return count_; }

  void Join(WordChunk& neighbour) {
    Letter* letters = neighbour.letters;
    Letter* seam = WordJoinLetters(word_, neighbour);
    joins_[static_cast<size_t>(count_)] = {letters, seam};
    words_[static_cast<size_t>(count_++)] = &neighbour;
  }

  void Commit() {
    WordAbsorbDropFont(word_, {words_.data(), static_cast<size_t>(count_)});
    count_ = 0;
    before_ = word_;
  }

  // Has the word's record been changed by a verification that stays.
  void Keep() { before_ = word_; }

  void Undo() {
    if (count_ == 0) return;
    for (int i = 0; i < count_; ++i) {
      const Seam& join = joins_[static_cast<size_t>(i)];
      words_[static_cast<size_t>(i)]->letters = join.letters;
      if (join.last != nullptr) join.last->next = nullptr;
    }
    count_ = 0;
    word_ = before_;
  }

 private:
  struct Seam {
    Letter* letters;  // of the neighbour
    Letter* last;     // of the word on the left
  };

  WordChunk& word_;
  WordChunk before_;
  std::array<Seam, kMostPending> joins_{};
  std::array<WordChunk*, kMostPending> words_{};
  int count_ = 0;
};

// The comma in "set, 16" is none of a number, nor is the l of "Jul 16", which may read 1 before its
// word is known.
bool EndsAsWord(const WordChunk& word) {
  constexpr int kFewestBeforeL = 2;  // "B1 2" may be a code
  int letters = 0;
  const Letter* last = word.letters;
  for (; last->next != nullptr; last = last->next) {
    letters = FirstReadingIs(last, kLetterClass) ? letters + 1 : 0;
  }
  if (last->Text() == "1") return letters >= kFewestBeforeL;
  return !FirstReadingIs(last, kDigit) && letters > 0;
}

// Before its word is known, the ll of "3 llamas" may read 11. Behind a number, as in "11th", there
// are two letters at most.
bool MayBeginWithL(const Letter& first) {
  constexpr int kLongestEnding = 2;
  const Letter* letter = &first;
  while (letter != nullptr && letter->Text() == "1") letter = letter->next;
  if (letter == &first) return false;
  int letters = 0;
  for (; FirstReadingIs(letter, kSmallLetter); letter = letter->next) ++letters;
  return letters > kLongestEnding;
}

struct LetterGaps {
  void Add(const WordChunk& word) {
    for (const Letter* letter = word.letters; letter != nullptr && letter->next != nullptr;
         letter = letter->next) {
      sum += letter->next->box.left - letter->box.right;
      ++count;
    }
  }
  int Mean() const { return count > 0 ? sum / count : sum; }

  int sum = 0;
  int count = 0;
};

// The O of "C O N T E N T S" may read 0 as long as it stands alone.
bool MayBeLetter(const Letter* letter) {
  const Guess* guess = letter != nullptr ? letter->guesses : nullptr;
  while (guess != nullptr && !CharClassTest(guess->FirstCode(), kLetterClass)) guess = guess->next;
  return guess != nullptr;
}

// Small print that stands on the line beside large figures: "was 2.15 now 1.79".
bool StandInOtherSizes(const Letter& left, const Letter& right) {
  const auto [lower, higher] = std::minmax({left.box.Height(), right.box.Height()});
  return FirstReadingIs(&left, kLetterOrDigit) && FirstReadingIs(&right, kLetterOrDigit) &&
         2 * higher > 5 * lower && 4 * std::abs(left.box.bottom - right.box.bottom) < lower;
}

// The f of "of 1861" may also be a £, but is none: such a word doesn't become a part of a number.
bool IsOfLexicon(const WordChunk& word) {
  return word.verification_class > 0 && (word.verification_class & kUnprovenWord) == 0 &&
         WordLetterCount(word) > 1;
}

class WordMerger {
 public:
  WordMerger(WordChunk& word, GapLimits& limits, RunMode mode, WordSide side)
      : word_(word),
        limits_(limits),
        mode_(mode),
        side_(side),
        is_forward_(side == WordSide::kRight),
        part_(PartOfZone(word)),
        pending_(word) {}

  void Run() {
    const WordChunk* first = Neighbour();
    if (first == nullptr) return;
    ends_here_ = WordEndMarkTest(word_, GapTo(*first), limits_.join);
    letter_gaps_.Add(word_);
    while (WordChunk* neighbour = Neighbour()) {
      last_gap_ = GapTo(*neighbour);
      if (pending_.count() == kMostPending || MustStopAt(*neighbour) ||
          !GapIsJoinable(*neighbour)) {
        break;
      }
      joined_gaps_ += last_gap_;
      TryJoin(*neighbour);
    }
    if (pending_.count() > 0 && is_forward_) KeepSpacedCode();
  }

 private:
  WordChunk* Neighbour() const { return is_forward_ ? word_.next : word_.previous; }

  int GapTo(const WordChunk& neighbour) const {
    return is_forward_ ? neighbour.box.left - word_.box.right
                       : word_.box.left - neighbour.box.right;
  }

  // A mark that was printed apart from the neighbour on this side.
  bool& IsAttached() { return is_forward_ ? limits_.attaches_right : limits_.attaches_left; }

  bool MustStopAt(const WordChunk& neighbour) {
    // Joined to ink that must be read again, a neighbour loses its letters for good.
    if (word_.letters == nullptr) return true;
    const int middle = neighbour.box.MiddleX();
    return (neighbour.flags & (kSpecialOrJoined | kNewWord)) != 0 ||
           (neighbour.marks & kLeaderWord) != 0 || IsHostsWord(neighbour) ||
           (neighbour.letters == nullptr && !IsAttached()) ||
           (is_forward_ ? middle > part_.right : middle < part_.left);
  }

  const Letter* LeftLetter(const WordChunk& neighbour) const {
    return LastLetter(is_forward_ ? word_ : neighbour);
  }
  const Letter* RightLetter(const WordChunk& neighbour) const {
    return is_forward_ ? neighbour.letters : word_.letters;
  }

  // French has a space before these marks.
  bool IsMarkApart(const WordChunk& neighbour) const {
    constexpr std::string_view kMarks = ":;!?";
    const CharacterSet* characters = CurrentCharacterSet();
    const Letter* right = RightLetter(neighbour);
    return right != nullptr && characters != nullptr && characters->language == kFrenchId &&
           right->Text().size() == 1 && kMarks.find(right->Text()[0]) != kMarks.npos &&
           last_gap_ >= SpacingOf(word_).word_gap;
  }

  // "* * *": stars without blanks between them nearly touch.
  bool AreStarsApart(const WordChunk& neighbour) const {
    const auto is_star = [](const Letter* letter) {
      return letter != nullptr && letter->Text() == "*";
    };
    const Letter* right = RightLetter(neighbour);
    return is_star(LeftLetter(neighbour)) && is_star(right) &&
           5 * last_gap_ > 4 * right->box.Width();
  }

  // "( 1954 )": there is more white beside the bow of a bracket, but no blank.
  bool IsInsideBracket(const Letter* left, const Letter* right) const {
    const auto may_be_digit = [](const Letter* letter) {
      return FirstReadingIs(letter, kDigit) ||
             (letter != nullptr && LetterFindGuess(*letter, "1") != nullptr);
    };
    const bool is_inside = (left != nullptr && left->Text() == "(" && may_be_digit(right)) ||
                           (right != nullptr && right->Text() == ")" && may_be_digit(left));
    return is_inside && last_gap_ < SpacingOf(word_).letter_width;
  }

  bool GapIsJoinable(const WordChunk& neighbour) {
    is_number_ = false;
    if (IsMarkApart(neighbour) || AreStarsApart(neighbour)) return false;
    const Letter* left = LeftLetter(neighbour);
    const Letter* right = RightLetter(neighbour);
    if (left != nullptr && right != nullptr && StandInOtherSizes(*left, *right)) return false;
    if (IsInsideBracket(left, right)) return is_number_ = true;
    if (left != nullptr && right != nullptr && !EndsAsWord(is_forward_ ? word_ : neighbour) &&
        !MayBeginWithL(*right)) {
      if (const std::optional<bool> is_number = is_forward_ ? StandInOneNumber(word_, neighbour)
                                                            : StandInOneNumber(neighbour, word_)) {
        return is_number_ = *is_number;
      }
    }
    // In a table, the limit may be as wide as the white between its columns.
    const int widest = 3 * SpacingOf(word_).letter_width / 2;
    if (last_gap_ <= std::min(limits_.join, widest) || IsAttached()) return true;
    if (last_gap_ <= limits_.outer &&
        FillerNeighbourTest(word_, &neighbour, side_, filler_count_)) {
      return true;
    }
    const LineSpacing& spacing = SpacingOf(word_);
    if (spacing.line_class != kLineOfSingleLetters || last_gap_ >= spacing.letter_width ||
        !MayBeLetter(left) || !MayBeLetter(right)) {
      return false;
    }
    is_spaced_out_ = true;
    return true;
  }

  // Paths and dates have wide gaps at their slashes, but no spaces.
  int TightGap(const Letter* left, const Letter* right) const {
    const auto is_slash = [](const Letter* letter) {
      return letter != nullptr && letter->guesses != nullptr && letter->guesses->text[0] == '/';
    };
    return is_slash(left) || is_slash(right) ? (limits_.tight + limits_.join) / 2 : limits_.tight;
  }

  // In the final run two words alone in their line are joined when they stand very near.
  bool IsLonePair(const WordChunk& neighbour) const {
    const WordChunk& left = is_forward_ ? word_ : neighbour;
    const WordChunk& right = is_forward_ ? neighbour : word_;
    const Letter* last = LeftLetter(neighbour);
    const Letter* first = RightLetter(neighbour);
    return mode_ == kFinalRun && last != nullptr && first != nullptr &&
           5 * last_gap_ < std::min(last->box.Width(), first->box.Width()) &&
           !WordIsItalic(word_) && !WordIsItalic(neighbour) && left.previous == nullptr &&
           right.next == nullptr;
  }

  void TryJoin(WordChunk& neighbour) {
    const Letter* left = LeftLetter(neighbour);
    const Letter* right = RightLetter(neighbour);
    const bool is_lone_pair = IsLonePair(neighbour);
    if (!ends_here_ && !is_number_) {
      ends_here_ = WordEndMarkTest(neighbour, last_gap_, limits_.join);
    }
    is_wide_ |=
        !is_number_ && (is_spaced_out_ || last_gap_ > TightGap(left, right) ||
                        ((neighbour.flags & kMatchedLexicon) != 0 &&
                         last_gap_ > limits_.tight / 2 && last_gap_ > neighbour.box.Down()));
    ink_ = std::max(ink_, neighbour.blobs == nullptr                  ? Ink::kNone
                          : (neighbour.flags & kSkipRecognition) != 0 ? Ink::kLettersOnly
                                                                      : Ink::kBlobs);
    const int32_t neighbour_class = neighbour.verification_class;
    const bool has_word = IsOfLexicon(word_) || IsOfLexicon(neighbour);
    LetterGaps inner_gaps;
    inner_gaps.Add(neighbour);
    pending_.Join(neighbour);

    verdict_ = VerifyWordScore(word_, mode_);
    const bool is_accepted = IsAccepted(neighbour_class, has_word);
    if (is_wide_ && !IsAttached() && !is_accepted && !(is_lone_pair && !ends_here_) &&
        (filler_count_ == 0 || !FillerRunCheck(word_))) {
      return;
    }
    Commit(is_accepted);
    letter_gaps_.sum += inner_gaps.sum;
    letter_gaps_.count += inner_gaps.count;
  }

  bool IsAccepted(int32_t neighbour_class, bool has_word) const {
    if ((verdict_.flags & kMatchedLexicon) == 0) return false;
    if (has_word && static_cast<uint32_t>(verdict_.word_class) == kPatternWord) return false;
    if (is_spaced_out_) {
      return word_.previous == nullptr && word_.next == nullptr && WordLetterCount(word_) > 2;
    }
    if (ends_here_ && (verdict_.word_class & kWordWithMarks) == 0) return false;
    return !is_forward_ || (verdict_.word_class & kCompoundWord) == 0 ||
           (neighbour_class & kCompoundWord) == 0;
  }

  // What is left of a word's ink: letters of finished words can't be recognised again.
  enum class Ink { kBlobs, kLettersOnly, kNone };

  void Commit(bool is_accepted) {
    const Ink ink = std::exchange(ink_, Ink::kBlobs);
    IsAttached() = false;
    is_wide_ = false;
    is_spaced_out_ = false;
    if (ink != Ink::kBlobs) word_.flags |= kSkipRecognition;
    pending_.Commit();
    WordChunk* word = &word_;
    const bool keeps_letters = !is_forward_ && ink == Ink::kNone;
    if (is_accepted || keeps_letters) {
      VerifyWord(word, mode_);
    } else {
      word_.flags &= ~kPassesDone;
    }
    if (keeps_letters) word_.flags |= kPassesDone;
    pending_.Keep();
  }

  // A code of capitals and digits stays together when its parts are hardly wider apart than its
  // characters.
  void KeepSpacedCode() {
    if ((verdict_.verification_flags & kCodeNumber) == 0 ||
        joined_gaps_ >= 2 * letter_gaps_.Mean()) {
      return;
    }
    Commit(false);
    word_.verification_flags |= kCodeNumber;
    pending_.Keep();
  }

  WordChunk& word_;
  GapLimits& limits_;
  const RunMode mode_;
  const WordSide side_;
  const bool is_forward_;
  const Rect part_;
  PendingJoins pending_;

  LetterGaps letter_gaps_;  // within the word and what was joined to it
  int joined_gaps_ = 0;     // between the words that were joined
  int last_gap_ = 0;
  int filler_count_ = 0;
  Ink ink_ = Ink::kBlobs;       // the least that one of the pending joins has
  bool ends_here_ = false;      // a mark says that the word ends before the neighbour
  bool is_number_ = false;      // the gap stands between digits, or a digit and its bracket
  bool is_spaced_out_ = false;  // W O R D: the letters are one word with the whole line, or none
  bool is_wide_ = false;        // only a word of the lexicons can bridge a gap of the pending joins
  WordVerdict verdict_;         // on the word with all pending joins
};

}  // namespace

void MergeWithNext(WordChunk& word, GapLimits& limits, RunMode mode) {
  WordMerger(word, limits, mode, WordSide::kRight).Run();
}

void MergeWithPrevious(WordChunk& word, GapLimits& limits, RunMode mode) {
  WordMerger(word, limits, mode, WordSide::kLeft).Run();
}

}  // namespace dorvane
