#include "engine/words/run/word_split.h"

#include <algorithm>
#include <array>
#include <functional>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon.h"
#include "engine/prep/preprocessing.h"
#include "engine/words/measure/word_white.h"
#include "engine/words/records/word_records.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/verify/word_verification.h"

namespace dorvane {
namespace {

constexpr int kMostCuts = 16;

bool IsSingleStroke(const Letter& letter) {
  return letter.guesses != nullptr && letter.guesses->IsSingleChar() &&
         CharShapeTest(letter.guesses->FirstCode(), kSingleStroke);
}

// Figures are all equally wide, so there is more white beside a 1.
bool IsBesideOne(const Letter& letter, const Letter& next) {
  return FirstReadingIs(&letter, kDigit) && FirstReadingIs(&next, kDigit) &&
         (letter.FirstCode() == '1' || next.FirstCode() == '1');
}

// Of those that stand on the baseline; 0 without any.
int TallestLetter(const WordChunk& word) {
  int tallest = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kLetterClass) &&
        CharExtentTest(letter->FirstCode(), kBottomAtBaseline)) {
      tallest = std::max(tallest, letter->box.Height());
    }
  }
  return tallest;
}

// Whether the white behind the letter may be a blank. Both ends of an f reach over one, as do the
// feet of other letters in italics; and no word ends with an opening bracket.
bool MayHaveBlankBehind(const Letter& letter, int height, bool is_italic) {
  constexpr std::string_view kOpening = "([{=";
  constexpr double kNarrowest = 0.37;
  const Letter& next = *letter.next;
  if (letter.Text().size() == 1 && kOpening.find(letter.Text()) != kOpening.npos) return false;
  return height == 0 || letter.LastCode() == 'f' || next.FirstCode() == 'f' ||
         (is_italic && CharExtentTest(next.FirstCode(), kBottomAtDescender)) ||
         WhiteBetween(letter, next, height) >= kNarrowest;
}

// --- A trial cut ---

// The letters after which the word is cut.
struct Cuts {
  bool IsFull() const { return count == kMostCuts; }
  void Add(Letter* letter) { letters[static_cast<size_t>(count++)] = letter; }

  std::array<Letter*, kMostCuts> letters{};
  int count = 0;
  bool stands_out = false;       // wider than the gaps to the words beside
  bool behind_overhang = false;  // the only one, and hidden by the letter before it
  int least_word = 0;            // narrow: only words of such a length on all sides make it one
  bool is_measured = false;      // there is enough white at each
  bool may_be_names = false;     // "of Kessab": what begins with a capital counts as a word, too
  bool beside_number = false;    // the only one; what isn't the number has to be a word
};

// What the lexicons say of the pieces.
struct PieceVerdicts {
  int verified = 0;  // some count twice
  int smallest = 65;
  int short_pieces = 0;
  int fragments = 0;
  int strong_fragments = 0;
  int single_letters = 0;
  bool has_unread_letter = false;
  int words = 0;  // and not only what fits a pattern, as of numbers
  int names = 0;  // that no lexicon knows
  bool has_single_capital = false;
};

// As a part of the height. Narrower white parts words only, unless it stands out in the line or
// behind a mark. Italics hide much of a blank.
constexpr double kClearBlank = 0.5;

class SplitTrial {
 public:
  SplitTrial(WordChunk& word, const Cuts& cuts, RunMode mode)
      : word_(word), cuts_(cuts), mode_(mode) {}

  bool Run() {
    const int height = TallestLetter(word_);
    const bool is_italic = WordIsItalic(word_);
    for (int i = 0; i < cuts_.count; ++i) {
      if (!cuts_.is_measured && !MayHaveBlankBehind(*Cut(i), height, is_italic)) return false;
      is_clear_ &= is_italic || CharClassTest(Cut(i)->LastCode(), kClosingMark) ||
                   (height > 0 && WhiteBetween(*Cut(i), *Cut(i)->next, height) >= kClearBlank);
    }
    pieces_.resize(static_cast<size_t>(cuts_.count) + 1);
    pieces_[0] = word_;
    for (int i = 1; i <= cuts_.count; ++i) {
      WordChunk& piece = pieces_[static_cast<size_t>(i)];
      piece.flags = word_.flags;
      piece.zone_id = word_.zone_id;
      piece.letters = Cut(i - 1)->next;
    }
    const bool starts_alone = Cut(0) == word_.letters && Cut(0)->guesses != nullptr &&
                              Cut(0)->guesses->IsSingleChar() && Cut(0)->FirstCode() != 0;
    const bool has_hyphen = CutsAtHyphen();
    const bool all_walked = VerifyPieces();
    if (!all_walked || has_hyphen || !IsGood(starts_alone)) return false;
    is_applied_ = true;
    Apply();
    return true;
  }

  ~SplitTrial() {
    for (size_t i = 1; !is_applied_ && i < pieces_.size(); ++i) {
      cuts_.letters[i - 1]->next = pieces_[i].letters;
    }
  }
  SplitTrial(const SplitTrial&) = delete;
  SplitTrial& operator=(const SplitTrial&) = delete;

 private:
  Letter* Cut(int i) const { return cuts_.letters[static_cast<size_t>(i)]; }

  bool CutsAtHyphen() const {
    for (int i = 1; i < cuts_.count; ++i) {
      const Letter* next = Cut(i)->next;
      if (CharClassTest(Cut(i)->FirstCode(), kHyphenMark) ||
          (next != nullptr && CharClassTest(next->FirstCode(), kHyphenMark))) {
        return true;
      }
    }
    return false;
  }

  // False when the letters beside a cut overlap: then there is no gap at all.
  bool VerifyPieces() {
    for (int i = 0; i <= cuts_.count; ++i) {
      WordChunk& piece = pieces_[static_cast<size_t>(i)];
      if (i > 0) {
        for (const LetterComb* comb = piece.letters->combs; comb != nullptr; comb = comb->next) {
          if (comb->blob->box.left < Cut(i - 1)->box.right) return false;
        }
      }
      if (i < cuts_.count) Cut(i)->next = nullptr;
      CountCharacters(piece);
      VerifyPiece(piece, i < cuts_.count ? Cut(i) : nullptr);
    }
    return true;
  }

  void CountCharacters(const WordChunk& piece) {
    int characters = 0;
    for (const Letter* letter = piece.letters; letter != nullptr; letter = letter->next) {
      if (letter->guesses == nullptr) {
        ++characters;
        verdicts_.has_unread_letter = true;
      } else if (!CharClassTest(letter->FirstCode(), kPunctuation)) {
        characters += static_cast<int>(letter->guesses->Text().size());
      }
    }
    if (characters <= 3) ++verdicts_.short_pieces;
    verdicts_.smallest = std::min(verdicts_.smallest, characters);
  }

  void VerifyPiece(WordChunk& piece, const Letter* cut) {
    const WordVerdict verdict = VerifyWordScore(piece, mode_);
    const Letter& first = *piece.letters;
    const bool is_single =
        first.next == nullptr && first.guesses != nullptr && first.guesses->IsSingleChar();
    const bool is_lone_digit = is_single && CharClassTest(first.FirstCode(), kDigit);
    const bool is_known = (verdict.flags & kMatchedLexicon) != 0 && !is_lone_digit &&
                          (verdict.verification_flags & kLostCapital) == 0;
    const bool may_stand_alone = is_single && CharClassTest(first.FirstCode(), kStandsAlone) &&
                                 !IsSingleStroke(first) && !DotMatrixFlag();
    verdicts_.names +=
        !is_known && FirstReadingIs(&first, kCapital) && FirstReadingIs(first.next, kSmallLetter);
    verdicts_.has_single_capital |= is_single && FirstReadingIs(&first, kCapital);
    if (!is_known && !may_stand_alone) return;

    const auto classes = static_cast<uint32_t>(verdict.word_class);
    const bool is_fragment = (classes & kWeakFragment) != 0;
    verdicts_.words += (classes & ~uint32_t{kPatternWord}) != 0;
    if (is_fragment) {
      ++verdicts_.fragments;
      if ((classes & kSpecialWords) != 0) ++verdicts_.strong_fragments;
    }
    if (is_single) ++verdicts_.single_letters;
    piece.verification_signature = verdict.signature;
    piece.flags &= ~kMatchedLexicon;
    ++verdicts_.verified;
    if (cut != nullptr && !is_fragment && CharClassTest(cut->LastCode(), kSentenceEnd)) {
      ++verdicts_.verified;
    }
  }

  bool IsGood(bool starts_alone) {
    const int cuts = cuts_.count;
    const PieceVerdicts& v = verdicts_;
    if (cuts_.beside_number) return v.words > 0;
    int verified = v.verified;
    if (cuts_.behind_overhang && verified > 0) ++verified;
    int needed = (cuts + 1) / 2 + (v.smallest < 3 ? 1 : 0);
    if (starts_alone || (v.short_pieces > 1 && mode_ != kFinalRun)) needed = cuts + 1;

    if (cuts_.least_word > 0) {
      const int names = cuts_.may_be_names && v.words > 0 ? v.names : 0;
      // "ing thinning too much" began in the line above.
      const bool are_most_words = cuts_.may_be_names && v.words > 1 && 2 * v.words > cuts + 1;
      return (v.words + names > cuts || are_most_words) && v.fragments == 0 &&
             v.smallest >= cuts_.least_word && !v.has_single_capital;  // "A ram" is Aram
    }
    // "pdf latex", "f stat": in a name, too, there may be a word.
    if (v.words <= (is_clear_ ? 0 : cuts) && !cuts_.stands_out) return false;
    if (mode_ != kFinalRun && v.has_unread_letter) return false;
    if (verified < needed && verified <= 2 && !cuts_.stands_out) return false;
    if (v.fragments > verified / 2 && v.strong_fragments == 0) return false;
    if (v.fragments > 0 && v.single_letters > 0 && verified < cuts + 1 &&
        5 * verified <= 4 * (cuts + 1)) {
      return false;
    }
    return (word_.flags & kVerdictOpen) == 0 || verified >= cuts + 1;
  }

  // The first piece stays in the word's record.
  void Apply() {
    WordChunk* piece = &word_;
    word_.font_id = 0;
    word_.flags &= ~kFontPassDone;
    word_.marks |= kCutFromWord;
    const WordChunk pattern = word_;
    VerifyWord(piece, mode_);
    for (int i = 1; i <= cuts_.count; ++i) {
      const WordChunk& trial = pieces_[static_cast<size_t>(i)];
      piece->blank_behind.reset();
      WordChunk* added = WordAlloc();
      *added = pattern;
      added->queue_next = added->queue_previous = nullptr;
      added->blobs = nullptr;
      added->letters = trial.letters;
      added->verification_signature = trial.verification_signature;
      WordQueueInsertAfter(piece, *added);
      added->previous = piece;
      added->next = piece->next;
      piece->next = added;
      if (added->next != nullptr) added->next->previous = added;
      if (added->line->last_word == piece) added->line->last_word = added;
      VerifyWord(added, mode_);
      // Behind the widest gap there may be more: "Half ofthem".
      if ((added->flags & kMatchedLexicon) == 0) added->flags &= ~kLetterPassDone;
      piece = added;
    }
    ShareBlobs(piece->next);
  }

  // Each piece gets the blobs of its letters, and those that lie in its box.
  void ShareBlobs(const WordChunk* end) {
    Blob* left = word_.blobs;
    word_.blobs = nullptr;
    for (WordChunk* piece = &word_; piece != end; piece = piece->next) {
      WordBoxFromLetters(*piece);
      Blob** tail = &piece->blobs;
      for (const Letter* letter = piece->letters; letter != nullptr; letter = letter->next) {
        for (const LetterComb* comb = letter->combs; comb != nullptr; comb = comb->next) {
          if (!TakeOut(left, comb->blob)) continue;
          *tail = comb->blob;
          tail = &comb->blob->next;
        }
      }
    }
    while (left != nullptr) {
      Blob* blob = left;
      left = blob->next;
      blob->next = nullptr;
      WordChunk* piece = &word_;
      while (piece != end && !Contains(piece->box, blob->box)) piece = piece->next;
      if (piece != end) {
        piece->blobs = BlobChainMergeByLeft(piece->blobs, blob);
      } else {
        BlobFree(blob);
      }
    }
  }

  static bool TakeOut(Blob*& chain, Blob* blob) {
    Blob** link = &chain;
    while (*link != nullptr && *link != blob) link = &(*link)->next;
    if (*link == nullptr) return false;
    *link = blob->next;
    blob->next = nullptr;
    return true;
  }

  static bool Contains(const Rect& box, const Rect& inner) {
    return inner.left >= box.left && inner.right <= box.right && inner.top >= box.top &&
           inner.bottom <= box.bottom;
  }

  WordChunk& word_;
  const Cuts& cuts_;
  const RunMode mode_;
  EngineVector<WordChunk> pieces_;
  PieceVerdicts verdicts_;
  bool is_clear_ = true;  // much white at each cut
  bool is_applied_ = false;
};

// --- By gaps that rise above their neighbours ---

// A word's letters with the gap before each of them.
struct SpacedLetter {
  Letter* letter;
  int gap_before;
};
using SpacedLetters = EngineVector<SpacedLetter>;

bool ReadsRaised(const Letter& letter) {
  return letter.guesses != nullptr && (letter.guesses->marks & kRaisedReading) != 0;
}

SpacedLetters MeasureGaps(const WordChunk& word, const LetterGapTable& table) {
  SpacedLetters letters;
  Letter* previous = nullptr;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    int gap = 0;
    if (previous != nullptr) {
      gap = letter->box.left - previous->box.right;
      const size_t i = letters.size();
      if (i < static_cast<size_t>(table.letters)) gap = std::max(gap, table.gaps[i]);
      if (ReadsRaised(*previous) && !ReadsRaised(*letter)) gap += gap / 8;
    }
    letters.push_back({letter, gap});
    previous = letter;
  }
  return letters;
}

// Characters without marks, as a measure of how much there is to cut.
int TextLength(const WordChunk& word) {
  constexpr int kMostOfOne = 5;
  int length = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) continue;
    int characters = 0;
    for (const char character : letter->guesses->Text()) {
      if (characters == kMostOfOne ||
          CharClassTest(static_cast<uint8_t>(character), kPunctuation)) {
        break;
      }
      ++characters;
    }
    length += characters;
  }
  return length;
}

// Whether the largest gap hardly stands out from the middle one.
bool GapsAreEven(const WordChunk& word, const SpacedLetters& letters, bool is_italic) {
  constexpr int kManyRuns = 3;
  EngineVector<int32_t> gaps;
  for (size_t i = 1; i < letters.size(); ++i) gaps.push_back(letters[i].gap_before);
  const size_t widest =
      static_cast<size_t>(std::max_element(gaps.begin(), gaps.end()) - gaps.begin());
  const bool beside_f =
      letters[widest].letter->FirstCode() == 'f' || letters[widest + 1].letter->FirstCode() == 'f';
  std::sort(gaps.begin(), gaps.end());
  const int median = gaps[gaps.size() / 2];
  const int largest = gaps.back();

  // In tenths.
  int factor = is_italic ? 12 : 13;
  const auto is_even = [&] { return median * factor > largest * 10; };
  const int count = static_cast<int>(letters.size());
  if (count >= 4 && !(is_italic && beside_f) && is_even()) return true;

  // Codes of capitals and digits are spaced more loosely.
  if (word.pass_count < kManyRuns || count < 4 || count > 10) return false;
  int capitals = 0, digits = 0;
  for (const SpacedLetter& spaced : letters) {
    if (CharClassTest(spaced.letter->FirstCode(), kCapital)) ++capitals;
    if (CharClassTest(spaced.letter->FirstCode(), kDigit)) ++digits;
  }
  factor += 2;
  return capitals > 0 && digits > 0 && capitals + digits == count && is_even();
}

enum class PeakResult { kCut, kNothing, kTooEven };

// `widest` is the only place that was tried, if there was one.
PeakResult SplitByGapPeaks(WordChunk& word, const LetterGapTable& table, RunMode mode,
                           const Letter*& widest) {
  constexpr int kMostLetters = 119, kShortestText = 5;
  const bool is_italic = WordIsItalic(word);
  const SpacedLetters letters = MeasureGaps(word, table);
  const int count = static_cast<int>(letters.size());
  if (count < 3 || count > kMostLetters || GapsAreEven(word, letters, is_italic)) {
    return PeakResult::kTooEven;
  }
  int threshold = SplitGapThreshold(word);
  if (TextLength(word) < kShortestText) return PeakResult::kNothing;

  const int outer = threshold + threshold / 4;
  const int to_previous = table.ToPreviousWord(), to_next = table.ToNextWord();
  const bool has_neighbours =
      to_previous != LetterGapTable::kNoPreviousWord && to_next != LetterGapTable::kNoNextWord;
  const auto gap_before = [&](int i) {
    return i <= 0 || i >= count ? outer : letters[static_cast<size_t>(i)].gap_before;
  };
  Cuts cuts;
  int largest_cut = 0;
  const Letter* at_largest = nullptr;
  for (int i = 0; i + 1 < count; ++i) {
    Letter& letter = *letters[static_cast<size_t>(i)].letter;
    const Letter& next = *letters[static_cast<size_t>(i) + 1].letter;
    const int before = gap_before(i), gap = gap_before(i + 1), behind = gap_before(i + 2);
    if (gap < threshold || IsBesideOne(letter, next)) continue;
    const bool is_peak = gap >= before + before / 2 + 1 && gap >= behind + behind / 2 + 1;
    const auto is_no_wider = [gap, threshold](int other) {
      return gap >= other / 2 || other > 5 * threshold;
    };
    if (!is_peak || next.FirstCode() == '\'' || !is_no_wider(to_previous) ||
        !is_no_wider(to_next)) {
      const bool rises = gap > 2 * before || gap > behind;
      if (word.previous != nullptr || word.next != nullptr ||
          (!rises && (cuts.count == 0 || gap < largest_cut)) || is_italic || DotMatrixFlag() ||
          letter.guesses == nullptr || IsSingleStroke(letter)) {
        continue;
      }
    }
    if (cuts.IsFull()) return PeakResult::kNothing;
    if (gap > largest_cut) {
      largest_cut = gap;
      at_largest = &letter;
    }
    if (has_neighbours && gap >= std::max(to_previous, to_next)) {
      cuts.stands_out = true;
      threshold = std::max(threshold, gap);
    }
    cuts.Add(&letter);
  }
  if (cuts.count == 1) widest = at_largest;
  return cuts.count > 0 && SplitTrial(word, cuts, mode).Run() ? PeakResult::kCut
                                                              : PeakResult::kNothing;
}

// --- At the one widest gap ---

// What slanted and overhanging letters hide of the gap between them.
int HiddenGap(const Letter& previous, const Letter& letter) {
  if (previous.guesses == nullptr || letter.guesses == nullptr ||
      !CharClassTest(letter.FirstCode(), kLetterClass)) {
    return 0;
  }
  const bool is_hidden =
      CharExtentTest(letter.FirstCode(), kBottomAtDescender) || HangsOver(previous, letter);
  return is_hidden ? letter.box.Height() / 8 : 0;
}

bool MayStandBesideCut(const Letter& letter) {
  return letter.guesses != nullptr && !CharClassTest(letter.FirstCode(), kPunctuation);
}

bool SplitAtWidestGap(WordChunk& word, RunMode mode, const Letter* tried) {
  constexpr int kFewLetters = 5;
  const LineSpacing& spacing = SpacingOf(word);
  const int threshold = SplitGapThreshold(word);
  const int narrow = spacing.letter_width / 4 + spacing.letter_width / 8;
  const int least = spacing.letter_gap > narrow ? threshold : spacing.letter_gap;
  const bool is_italic = WordIsItalic(word);

  int widest = least, second = 0;
  Letter* cut = nullptr;
  int count = 1;
  for (Letter* previous = word.letters; previous->next != nullptr; previous = previous->next) {
    const Letter& letter = *previous->next;
    int gap = letter.box.left - previous->box.right;
    if (is_italic && ++count >= 3) gap += HiddenGap(*previous, letter);
    const bool ends_word = letter.next == nullptr;
    if (gap < widest || !MayStandBesideCut(*previous) || IsSingleStroke(*previous) ||
        !MayStandBesideCut(letter) || IsBesideOne(*previous, letter) ||
        (ends_word && !CharClassTest(letter.FirstCode(), kLetterOrDigit))) {
      continue;
    }
    second = widest;
    widest = gap;
    cut = previous;
  }
  if (cut == nullptr) return false;
  const bool is_behind_overhang = HangsOver(*cut, *cut->next);
  if (widest < second || (widest == second && !is_behind_overhang)) return false;
  // In a tight line, blanks are hardly wider than the largest gaps between letters.
  const bool is_narrow = widest < threshold;
  if (!is_behind_overhang && ((is_narrow && widest < 2 * spacing.letter_gap) ||
                              WordLetterCount(word) < kFewLetters || cut == tried)) {
    return false;
  }
  Cuts cuts;
  cuts.Add(cut);
  cuts.behind_overhang = is_behind_overhang;
  if (is_narrow && !is_behind_overhang) cuts.least_word = 3;
  return SplitTrial(word, cuts, mode).Run();
}

// The white behind a letter of a word.
struct White {
  double width;  // as a part of the height
  int place;
  Letter* letter;
};

// An l may read as a bar until the word is settled.
bool IsLetterOrBar(const Letter* letter) {
  return FirstReadingIs(letter, kLetterClass) || letter->Text() == "|";
}

// The widest first. Marks have more white beside them, so only letters are compared.
EngineVector<White> WhitesWithin(const WordChunk& word, int height) {
  EngineVector<White> whites;
  int place = 0;
  for (Letter* letter = word.letters; letter->next != nullptr; letter = letter->next, ++place) {
    if (IsLetterOrBar(letter->next) && (IsLetterOrBar(letter) || letter->Text() == ",")) {
      whites.push_back({WhiteBetween(*letter, *letter->next, height), place, letter});
    }
  }
  std::ranges::sort(whites, std::greater<>(), &White::width);
  return whites;
}

// Justified lines have blanks of several widths, and the narrow ones count as gaps between letters.
// But they are clearly wider than all others of their word. In tight lines they are hardly wider,
// and then only three words or more tell: "super fine" may be one. Letters that stand close to each
// other have narrow blanks as well: "Total to pay" in bold.
bool SplitAtClearWhite(WordChunk& word, RunMode mode) {
  constexpr double kUsualBlank = 0.4, kBesideLetters = 0.12, kClearStep = 0.06;
  constexpr double kNarrowestOfSeveral = 0.34, kLeastStep = 0.04;
  constexpr int kShortWord = 3;
  constexpr size_t kEnoughToTell = 4;
  const int height = TallestLetter(word);
  if (height == 0 || WordIsItalic(word)) return false;
  const EngineVector<White> whites = WhitesWithin(word, height);
  double narrowest_blank = kUsualBlank;
  if (whites.size() >= kEnoughToTell) {
    narrowest_blank = std::min(kUsualBlank, whites[whites.size() / 2].width + kBesideLetters);
  }
  for (size_t count = std::min<size_t>(whites.size(), kMostCuts); count > 0; --count) {
    const double narrowest = whites[count - 1].width;
    const double next = count < whites.size() ? whites[count].width : 0;
    if (next >= narrowest_blank) return false;
    if (narrowest < std::min(kNarrowestOfSeveral, narrowest_blank) || narrowest - next < kLeastStep)
      continue;
    const bool is_clear = narrowest >= narrowest_blank && narrowest - next >= kClearStep;
    if (!is_clear && count == 1) return false;
    EngineVector<White> blanks(whites.begin(), whites.begin() + static_cast<ptrdiff_t>(count));
    std::ranges::sort(blanks, {}, &White::place);
    Cuts cuts;
    for (const White& blank : blanks) cuts.Add(blank.letter);
    cuts.least_word = is_clear ? 1 : kShortWord;
    cuts.may_be_names = is_clear;
    cuts.is_measured = true;
    if (SplitTrial(word, cuts, mode).Run()) return true;
  }
  return false;
}

// "a few" and "of figure" in italics: the foot of the f fills the space, and no gap rises above its
// neighbours.
bool SplitBeforeItalicF(WordChunk& word, const LetterGapTable& table, RunMode mode) {
  constexpr int kFewestLetters = 3;
  if (table.letters < kFewestLetters || !WordIsItalic(word)) return false;
  int widest = SplitGapThreshold(word) - 1;
  Letter* cut = nullptr;
  Letter* previous = word.letters;
  for (size_t i = 1; i < static_cast<size_t>(table.letters); ++i, previous = previous->next) {
    if (previous->next->FirstCode() != 'f' || table.gaps[i] <= widest) continue;
    widest = table.gaps[i];
    cut = previous;
  }
  if (cut == nullptr) return false;
  Cuts cuts;
  cuts.Add(cut);
  return SplitTrial(word, cuts, mode).Run();
}

// "Leeds, Mass." and "the end. Journal": small print has narrow blanks, and a J reaches back below
// them. The letters beside the mark tell better than the mark itself how much white there is.
bool SplitBehindMark(WordChunk& word, RunMode mode) {
  constexpr double kNarrowest = 0.5;  // of the height, with the mark
  constexpr int kShortestWord = 3;    // before a full stop: "v.t."
  const int height = TallestLetter(word);
  if (height == 0) return false;
  int place = 1;
  for (Letter* before = word.letters; before->next != nullptr; before = before->next, ++place) {
    Letter* mark = before->next;
    if (!FirstReadingIs(mark->next, kCapital)) continue;
    const bool ends_sentence =
        mark->Text() == "." && place >= kShortestWord && mark->next->Text() == "J";
    if ((!ends_sentence && mark->Text() != ",") ||
        WhiteBetween(*before, *mark->next, height) < kNarrowest) {
      continue;
    }
    Cuts cuts;
    cuts.Add(mark);
    return SplitTrial(word, cuts, mode).Run();
  }
  return false;
}

// Also the O of "20O4Bank", which may read as a 0.
bool IsFigure(const Letter& letter) {
  if (FirstReadingIs(&letter, kDigit)) return true;
  return FirstReadingIs(&letter, kCapital) && !FirstReadingIs(letter.next, kSmallLetter) &&
         LetterFindGuess(letter, "0") != nullptr;
}

// "Way 76" and "5.45, telephone": blanks beside figures may be hardly wider than what stands
// between letters. In a table even the last column may be missing between both, but hardly a word
// begins with figures and goes on with a capital: "2001 Night editor".
bool SplitBesideNumber(WordChunk& word, RunMode mode) {
  constexpr int kFewestFigures = 2, kFewestBefore = 2, kFewestBehind = 3;  // letters; "12th"
  // Of the height. A 1 leaves more white free, but an f reaches over some of it.
  constexpr double kNarrowest = 0.36, kNarrowestBeforeOne = 0.45, kNarrowestFromFToOne = 0.4;
  const auto is_letter = [](const Letter& letter) {
    return FirstReadingIs(&letter, kLetterClass) && !IsFigure(letter);
  };
  Letter* cut = nullptr;
  int figures = 0, letters = 0;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    figures += IsFigure(*letter);
    letters += is_letter(*letter);
    const Letter* next = letter->next;
    if (next == nullptr) break;
    const bool ends_number = IsFigure(*letter) || letter->Text() == ",";
    const bool ends_word = is_letter(*letter) && IsFigure(*next);
    if (!ends_word && !(ends_number && is_letter(*next))) continue;
    if (cut != nullptr || (ends_word && FirstReadingIs(letter, kCapital))) return false;  // a code
    cut = letter;
  }
  if (cut == nullptr) return false;
  const Letter& next = *cut->next;
  const bool is_behind = is_letter(next);
  if (figures < kFewestFigures || letters < (is_behind ? kFewestBehind : kFewestBefore)) {
    return false;
  }
  const double narrowest = next.Text() != "1"       ? kNarrowest
                           : cut->LastCode() == 'f' ? kNarrowestFromFToOne
                                                    : kNarrowestBeforeOne;
  const bool begins_name =
      is_behind && FirstReadingIs(&next, kCapital) && FirstReadingIs(next.next, kSmallLetter);
  if (!begins_name && WhiteBetween(*cut, next, TallestLetter(word)) < narrowest) return false;
  Cuts cuts;
  cuts.Add(cut);
  cuts.beside_number = cuts.is_measured = true;
  return SplitTrial(word, cuts, mode).Run();
}

}  // namespace

bool SplitWord(WordChunk& word, const LetterGapTable& table, RunMode mode) {
  const Letter* tried = nullptr;
  switch (SplitByGapPeaks(word, table, mode, tried)) {
    case PeakResult::kCut:
      return true;
    case PeakResult::kTooEven:
      return SplitBeforeItalicF(word, table, mode) || SplitBehindMark(word, mode) ||
             SplitBesideNumber(word, mode);
    case PeakResult::kNothing:
      break;
  }
  return SplitAtWidestGap(word, mode, tried) || SplitBeforeItalicF(word, table, mode) ||
         SplitAtClearWhite(word, mode) || SplitBehindMark(word, mode) ||
         SplitBesideNumber(word, mode);
}

}  // namespace dorvane
