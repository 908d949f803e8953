/*
 * Turns the classifier's candidates for a letter into guesses. ApplyCandidates passes them in list
 * order to one CandidateReadings, which drops those that cannot stand here, marks italics and
 * offers the character, its alternative code and its spellings. The order matters: each accepted
 * guess may raise the best confidence and each half of a broken character the floor, and later
 * candidates are measured against both. Codes from kFirstMultiLetterCode on stand for touching
 * letters and go a way of their own. Lists led by the section sign may bypass all this.
 */
#include "engine/classify/candidate_readings.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/languages.h"
#include "engine/classify/touching_tops.h"
#include "engine/classify/worn_glyph.h"
#include "engine/lines/recognition_resolution.h"

namespace dorvane {
namespace {

constexpr int kSectionSign = 167;

// --- Slant ---

constexpr int kNoSlantThreshold = 127;

// From which slant on a character is printed in italics.
int SlantThreshold(int code) {
  static constexpr std::array<int8_t, 10> kDigits = {24, 24, 24, 25, 23, 26, 25, 27, 24, 25};
  static constexpr std::array<int8_t, 26> kCapitals = {24, 23, 24, 23, 24, 30, 23, 24, 27,
                                                       30, 24, 19, 23, 24, 23, 30, 21, 22,
                                                       25, 23, 23, 23, 23, 24, 24, 24};
  static constexpr std::array<int8_t, 26> kSmall = {23, 17, 24, 30, 23, 30, 26, 16, 25,
                                                    30, 17, 24, 22, 21, 23, 30, 18, 28,
                                                    25, 22, 21, 23, 23, 24, 28, 24};
  // Codes 188 to 252.
  static constexpr std::array<int8_t, 65> kAccented = {
      19,  19, 19, 127,                                                     // 188 to 191
      22,  24, 23, 22,  22, 23, 27, 25,  21, 25, 23, 22, 22, 29,  25,  23,  // 192 to 207
      127, 23, 21, 24,  23, 22, 22, 127, 27, 22, 25, 23, 22, 127, 127, 25,
      21,  26, 23, 23,  23, 24, 23, 26,  20, 26, 23, 23, 20, 28,  24,  24,
      127, 23, 21, 26,  23, 23, 23, 127, 33, 20, 25, 22, 22};
  static constexpr std::array<int8_t, 16> kLigatures = {17, 27, 24, 24, 26, 26, 22, 22,
                                                        24, 22, 23, 22, 23, 23, 23, 22};
  // A code below the table's first gives a negative difference, which becomes a huge size_t, so
  // the one comparison covers both ends.
  const auto find = [code](const auto& table, int first) -> int {
    const size_t at = static_cast<size_t>(code - first);
    return at < table.size() ? table[at] : kNoSlantThreshold;
  };
  // A table that lacks the code answers 127, the highest int8_t, so the minimum is the entry of
  // the one that has it: 24 for 'A'. If none has it, 127 remains.
  return std::min({find(kDigits, '0'), find(kCapitals, 'A'), find(kSmall, 'a'),
                   find(kAccented, 188), find(kLigatures, kFirstMultiLetterCode)});
}

// What the template says of itself goes before the measured slant. At a slant of 20 a 'b', with a
// threshold of 17, is italic and an 'l', with 24, is not. 0 leaves the question open.
uint8_t ItalicMark(const SignatureCandidate& candidate, int slant) {
  if ((candidate.code_word & kUprightTemplate) != 0) return kMarkNo;
  if ((candidate.code_word & kItalicTemplate) != 0) return kMarkYes;
  const int threshold = SlantThreshold(candidate.Code());
  if (threshold == kNoSlantThreshold) return 0;
  return slant > threshold ? kMarkYes : kMarkNo;
}

// --- From candidates to guesses ---

// Small letters that would have to reach from the x-line or higher down to the baseline.
bool IsTooLowFor(const Letter& letter, int code) {
  // Anything that reaches the smallest character height passes; below it letters and digits are
  // ruled out, and other signs only by their extent.
  if (letter.box.Height() >= CurrentResolution().min_char_height) return false;
  return CharClassTest(code, kLetterOrDigit) ||
         (CharExtentTest(code, kTopUndecided) &&
          !CharExtentTest(code, kTopNotAboveXLine | kBottomAboveBaseline) &&
          CharExtentTest(code, kBottomUndecided));
}

class CandidateReadings {
 public:
  CandidateReadings(Letter& letter, int slant, const CandidateRules& rules)
      : letter_(letter), slant_(slant), rules_(rules), floor_(rules.floor) {
    for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
      has_split_piece_ |= (comb->blob->flags & kBlobSplitPiece) != 0;
    }
  }

  void Add(const SignatureCandidate& candidate);
  int best() const { return best_; }

 private:
  // A character that prints in another number of pieces loses a sixteenth.
  void Offer(std::string_view text, int weight, int confidence) {
    // Deducted before the floor is applied: a reading of weight 2 for a letter in one piece falls
    // from 800 to 750 and is lost at a floor of 760.
    if (weight != letter_.piece_count) confidence -= confidence / 16;
    if (confidence < floor_) return;
    Guess* guess = GuessInsert(letter_, text, &style_, confidence, sources_);
    // A guess that was not taken must not count as the best.
    if (guess == nullptr) return;
    guess->marks |= rules_.marks;
    best_ = std::max(best_, confidence);
  }
  void OfferCode(int code, int confidence) {
    const char text = static_cast<char>(code);
    Offer({&text, 1}, CharWeight(code), confidence);
  }
  // Each further reading is worth two less than the one before.
  void OfferSpellings(int code, CharSpelling kind, int& confidence) {
    CharSpellings spellings(code, kind);
    while (spellings.Next()) {
      if (IsZeroForWideG(spellings.text)) continue;
      confidence -= 2;
      Offer(spellings.text, spellings.weight, confidence);
    }
  }

  // The templates of touching letters are those of several texts.
  void OfferTouching(int code, int& confidence) {
    // Measured once, at the first candidate that needs it, and then used for the rest of the list.
    if (!tops_) tops_.emplace(letter_);
    CharSpellings spellings(code, kReadingSpelling);
    while (spellings.Next()) {
      // Taken off before the tops are looked at, so a spelling that they rule out still lowers
      // those after it.
      confidence -= 2;
      if (tops_->MayBe(spellings.text)) Offer(spellings.text, spellings.weight, confidence);
    }
  }

  void AddPiece(const SignatureCandidate& candidate);
  void AddCharacter(int code, int confidence);
  bool IsOffered(int code) const;

  bool IsZeroForWideG(std::string_view spelling) const {
    constexpr double kWideG = 0.82;
    // Only while G is the first guess: at 45 wide and 50 high the zero is left out, as 45 is above
    // 0.82 * 50 = 41.
    return letter_.guesses != nullptr && letter_.guesses->Text() == "G" && spelling[0] == '0' &&
           letter_.box.Width() >= kWideG * letter_.box.Height();
  }

  Letter& letter_;
  int slant_;
  const CandidateRules& rules_;
  int floor_;  // rises with the halves of broken characters
  bool has_split_piece_ = false;
  int best_ = 0;
  std::optional<TouchingTops> tops_;  // measured for touching letters alone

  // Of the candidate in work.
  StyleMarks style_;
  uint16_t sources_ = 0;
};

bool CandidateReadings::IsOffered(int code) const {
  constexpr uint32_t kAnyUse = 0xffff;
  if (!CharIsKnown(code) || !CharClassTest(code, kAnyUse) || IsTooLowFor(letter_, code)) {
    return false;
  }
  const std::span<const int> wanted = rules_.wanted;
  // An empty list of wanted codes admits all.
  return wanted.empty() || std::find(wanted.begin(), wanted.end(), code) != wanted.end();
}

// Half of a broken character: weaker readings are dropped, and it asks to be joined with the letter
// beside it.
void CandidateReadings::AddPiece(const SignatureCandidate& candidate) {
  constexpr int kNearBest = 120;
  // With a best reading of 700, a half at 600 still asks for the join and one at 580 does not.
  // Without any reading so far there is no join.
  if (best_ != 0 && best_ - candidate.confidence < kNearBest) {
    letter_.flags |= candidate.Code() == kLeftPieceCode ? kJoinsNext : kJoinsPrevious;
  }
  // This never lowers the floor, as Add has already turned away candidates below it.
  floor_ = candidate.confidence;
}

void CandidateReadings::AddCharacter(int code, int confidence) {
  if (IsOffered(code)) OfferCode(code, confidence);
  // A split piece may have lost its descender, so these readings are put ahead of all so far: 701
  // after a best of 700. They are offered even if the character itself was not.
  if (has_split_piece_ && CharRoleTest(code, kOfferLostDescender)) {
    CharSpellings spellings(code, kLostDescenderSpelling);
    while (spellings.Next()) {
      Offer(spellings.text, spellings.weight, std::min(best_ + 1, kFullConfidence));
    }
  }
  // The steps from here on share one falling confidence: from 700 the alternative code gets 698
  // and the first spelling after it 696.
  if (CharRoleTest(code, kOfferAltCode) && CharIsKnown(CharAltCode(code))) {
    confidence -= 2;
    OfferCode(CharAltCode(code), confidence);
  }
  if (CharRoleTest(code, kReadingSpellings)) OfferSpellings(code, kReadingSpelling, confidence);
  if (CharRoleTest(code, kOfferCodeString)) OfferSpellings(code, kCodeStringSpelling, confidence);
}

// No two letters side by side are so narrow.
bool IsBar(const Letter& letter) {
  return letter.box.Height() >= 6 * letter.box.Width();
}

void CandidateReadings::Add(const SignatureCandidate& candidate) {
  const int code = candidate.Code();
  int confidence = candidate.confidence;
  // Measured against the present floor, which a half of a broken character earlier in the list may
  // have raised above that of the rules.
  if (confidence < floor_) return;
  if (!rules_.is_first_in_word && CharIsKnown(code) && CharOnlyBeginsWords(code)) return;
  if (code == kLeftPieceCode || code == kRightPieceCode) {
    AddPiece(candidate);
    return;
  }
  sources_ = kFromClassifier | rules_.sources;
  if (candidate.has_net_opinion) sources_ |= kFromNet;
  // Worn digits are near to those of any slant, and a number that seems to mix them would be
  // refused.
  constexpr int kShowsSlant = 400;
  // A digit at 390 gets no italic mark either way, while a letter at 390 keeps its own.
  const bool shows_slant = confidence >= kShowsSlant || !CharClassTest(code, kDigit);
  style_ = {0, shows_slant ? ItalicMark(candidate, slant_) : uint8_t{0}};
  if (code < kFirstMultiLetterCode) {
    AddCharacter(code, confidence);
  } else if (letter_.widest_inner_gap == 0 && !IsBar(letter_)) {
    OfferTouching(code, confidence);
    // Ones touch like the letters that they look like.
    if (LetterFindGuess(letter_, "ll") != nullptr && MayBeTwoOnes(letter_)) {
      // `confidence` has already been lowered by the spellings above. If 594 is left, "11" starts
      // at 592 and, for a letter in one piece, loses another 37 and ends at 555.
      Offer("11", 2, confidence - 2);
    }
  }
}

}  // namespace

// Looks at the first candidate alone, and the front is read only after the list is known not to be
// empty.
bool ReadsSectionSign(const SignatureCandidateList& list) {
  return Language124Enabled() && !list.candidates.empty() &&
         list.candidates.front().Code() == kSectionSign;
}

int ApplyCandidates(Letter& letter, const SignatureCandidateList& list,
                    const CandidateRules& rules) {
  if (ReadsSectionSign(list)) {
    for (const SignatureCandidate& candidate : list.candidates) {
      // The single characters go in as they are, without deductions, spellings or the rules'
      // limits on wanted codes and word beginnings.
      if (candidate.confidence < rules.floor || candidate.Code() >= kFirstMultiLetterCode) continue;
      GuessInsertCode(letter, candidate.Code(), candidate.confidence, 0);
    }
    // Guesses may have been added all the same, so a 0 does not mean that the letter is without
    // readings.
    return 0;
  }
  CandidateReadings readings(letter, list.slant, rules);
  for (const SignatureCandidate& candidate : list.candidates) readings.Add(candidate);
  // The best of this list alone; guesses that the letter had before are not counted.
  return readings.best();
}

}  // namespace dorvane
