#include "engine/words/cut/letter_building.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/stroke_letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/words/cut/accent_pieces.h"
#include "engine/words/cut/kerned_apostrophes.h"
#include "engine/words/cut/strange_signs.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

int CloseGap() {
  return CurrentResolution().x / 150;
}

// --- Whether a blob belongs to the letter before it ---

// In some row the ink of one starts close behind that of the other.
bool InkTouchesInSomeRow(const Letter& letter, const Blob& blob) {
  const auto follows_closely = [](int right_edge, int left_edge) {
    return left_edge >= right_edge && left_edge - right_edge <= CloseGap();
  };
  const EngineVector<InkExtent> letter_rows = LetterRowExtents(letter);
  const EngineVector<InkExtent> blob_rows = BlobRowExtents(blob, blob.box);
  const int top = std::max(letter.box.top, blob.box.top);
  const int bottom = std::min(letter.box.bottom, blob.box.bottom);
  for (int y = top; y <= bottom; ++y) {
    const InkExtent& mine = letter_rows[static_cast<size_t>(y - letter.box.top)];
    const InkExtent& other = blob_rows[static_cast<size_t>(y - blob.box.top)];
    if (!mine.HasInk() || !other.HasInk()) continue;
    if (follows_closely(mine.last, other.first)) return true;
    const bool they_overlap = mine.first <= other.last && other.first <= mine.last;
    if (they_overlap && follows_closely(other.last, mine.first)) return true;
  }
  return false;
}

// A flat stroke beside and below the other is an underscore, which touches its neighbours in many
// fonts. Pieces of letters stand under each other there.
bool AreLetterAndUnderscore(const Rect& a, const Rect& b, int gap) {
  const auto is_underscore_of = [](const Rect& stroke, const Rect& letter) {
    return stroke.Width() >= 4 * stroke.Height() && stroke.top > letter.bottom;
  };
  return gap >= 0 && (is_underscore_of(a, b) || is_underscore_of(b, a));
}

enum class Contact { kNone, kTouches, kInside };

// A small piece beside a tall one: a dot, an accent, the tail of a letter, or another letter.
Contact ContactOf(const Letter& letter, Blob& blob, int gap) {
  const int letter_height = letter.box.Down();
  const int blob_height = blob.box.Down();
  const bool differ = letter_height > 3 * blob_height || blob_height > 3 * letter_height;
  if (!differ || gap > CloseGap()) return Contact::kNone;
  const int margin = blob_height / 4 + 1;
  if (letter.box.top >= blob.box.top + margin && letter.box.bottom <= blob.box.bottom - margin) {
    return Contact::kInside;
  }
  const int shared_rows =
      std::min(letter.box.bottom, blob.box.bottom) - std::max(letter.box.top, blob.box.top);
  if (shared_rows < 1 || InkTouchesInSomeRow(letter, blob)) return Contact::kTouches;
  return Contact::kNone;
}

// A low piece high above the letter's middle, nearer to it than to what follows.
bool IsAccentOf(const Letter& letter, const Blob& blob, int gap) {
  if (blob.box.Down() > CurrentResolution().y / 100 ||
      blob.box.bottom >= letter.box.bottom - letter.box.Down() / 2) {
    return false;
  }
  return blob.next == nullptr || gap <= 0 || gap < blob.next->box.left - blob.box.right;
}

// The second accent of a Vietnamese letter may stand beside the first, close to the next letter.
bool IsSecondAccentOf(const Letter& letter, const Blob& blob, int gap) {
  const Rect& box = blob.box;
  return VietnameseEnabled() && letter.piece_count > 1 && gap <= box.Width() &&
         3 * box.Height() <= letter.box.Height() &&
         2 * box.bottom < letter.box.top + letter.box.bottom &&
         (blob.next == nullptr || box.left + box.right < 2 * blob.next->box.left);
}

// Nor has a letter the first accent of the next one, which may begin close behind it: "về".
bool StandsOverNext(const Blob& blob, int gap) {
  const Rect& box = blob.box;
  return VietnameseEnabled() && gap >= 0 && blob.next != nullptr &&
         box.bottom < blob.next->box.top && box.left + box.right >= 2 * blob.next->box.left;
}

// Letters under whose arm a full stop or a comma may stand: these at the end of a word, and any
// other that is whole without it, like an r or an italic k.
bool ReadsOverhangingLetter(const Letter& letter, bool ends_word) {
  constexpr std::string_view kOverhanging = "FPTVWYrvwy";
  constexpr int kWhole = 700;
  if (letter.guesses == nullptr) return false;
  if (letter.guesses->confidence >= kWhole) return true;
  if (!ends_word) return false;
  const int code = letter.guesses->FirstCode();
  const int key = CharLookalikeKey(code);
  return kOverhanging.find(static_cast<char>(key != 0 ? key : code)) != std::string_view::npos;
}

// "8.50". A piece that broke off a worn figure may have the full stop behind it.
bool IsFigureBeforePoint(const Letter& letter, const Blob& point) {
  constexpr int kFair = 450;
  return FirstReadingIs(&letter, kDigit) && LetterTopConfidence(&letter) >= kFair &&
         point.next != nullptr && point.next->box.Height() > 2 * point.box.Height();
}

// The letter has no ink to the right of the mark's left edge, nor for some way above it: a piece
// that broke off stands right under the rest.
bool KeepsClearOf(const Letter& letter, const Rect& mark) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter);
  const int top = std::max(mark.top - 2 * mark.Height(), letter.box.top);
  for (int y = top; y <= std::min(mark.bottom, letter.box.bottom); ++y) {
    const InkExtent& ink = rows[static_cast<size_t>(y - letter.box.top)];
    if (ink.HasInk() && ink.last >= mark.left) return false;
  }
  return true;
}

// The lower dot of a colon under the letter's arm, for its upper one. Any other blob stands for
// itself, as do the dots of a ÷.
const Blob& FootOfMark(const Letter& letter, const Blob& blob) {
  const Blob* below = blob.next;
  const bool is_colon = below != nullptr && below->box.top > blob.box.bottom &&
                        letter.box.top < blob.box.top &&
                        std::abs(below->box.left - blob.box.left) <= 1 &&
                        std::abs(below->box.right - blob.box.right) <= 1;
  return is_colon ? *below : blob;
}

// A mark on the baseline is no piece of a letter that reaches over it, nor, at the end of a word,
// of letters that touch. If it is one such letter, the letter keeps its readings.
bool IsMarkBehindLetter(const WordChunk& word, Letter& letter, const Blob& blob, RunMode mode) {
  const LineReferences& line = word.line->references;
  const int stroke = line.median_stroke_width;
  if (stroke < 3 || letter.box.Across() <= 2 * blob.box.Across()) return false;
  const bool ends_word = word.box.right - blob.box.right < stroke;
  const Rect& foot = FootOfMark(letter, blob).box;
  const int above = line.baseline - foot.top;
  const int below = foot.bottom - line.baseline;
  const auto is_near = [stroke](int distance) {
    return distance > -stroke && distance < 2 * stroke;
  };
  if (!is_near(above) || !is_near(below)) return false;
  const bool is_speck = 4 * std::min(blob.box.Width(), blob.box.Height()) < 3 * stroke;
  if (!ends_word && (is_speck || !KeepsClearOf(letter, blob.box))) return false;
  ChooseBlobCandidates(letter, word, mode);
  if (ReadsOverhangingLetter(letter, ends_word) || IsFigureBeforePoint(letter, blob)) return true;
  const int usual_width = SpacingOf(word).letter_width;
  if (ends_word && letter.guesses == nullptr && 4 * letter.box.Width() > 5 * usual_width) {
    return true;
  }
  LetterFreeGuesses(letter);
  letter.flags &= ~(kJoinsNext | kJoinsPrevious);
  return false;
}

// The strokes of a quotation mark: both as high, and raised beside a letter.
bool AreQuoteStrokes(const Blob& left, const Blob& right, const Rect& letter) {
  const Rect &a = left.box, &b = right.box;
  return StandAlike(a, b, a.Height() / 4) && a.Height() > a.Width() && b.Height() > b.Width() &&
         b.left - a.right <= std::min(a.Height(), b.Height()) &&
         2 * a.bottom <= letter.top + letter.bottom && 2 * (a.bottom - letter.top) > a.Height();
}

// Where print leans, the quotation mark reaches into the box of the letter beside it, as in "To.
bool IsQuoteBesideLetter(const WordChunk& word, const Letter& letter, const Blob& blob) {
  if (blob.next != nullptr && AreQuoteStrokes(blob, *blob.next, letter.box)) return true;
  if (letter.piece_count != 1) return false;
  const Blob* stroke = letter.combs->blob;
  if (IsApostropheBeside(*stroke, blob) || IsApostropheBeside(blob, *stroke)) return true;
  for (const Blob* before = word.blobs; before != nullptr; before = before->next) {
    if (before->next == stroke) return AreQuoteStrokes(*before, *stroke, blob.box);
  }
  return false;
}

// The dots of a colon that leans stand side by side. The upper one is no higher than an x, where a
// line knows how high that is, while that of an i is.
bool IsLeaningColon(const WordChunk& word, const Blob& lower_dot, const Blob& upper_dot) {
  const LineReferences& line = word.line->references;
  const Rect &lower = lower_dot.box, &upper = upper_dot.box;
  const int rise = lower.bottom - upper.bottom, run = upper.left - lower.left;
  const auto [less, more] = std::minmax(lower_dot.pixel_count, upper_dot.pixel_count);
  const auto is_dot = [&line](const Blob& blob) {  // what is left of a thin stroke is smaller
    const auto [shorter, longer] = std::minmax({blob.box.Width(), blob.box.Height()});
    return 4 * shorter >= 3 * line.median_stroke_width && 2 * longer <= 3 * shorter + 1 &&
           MayBeRoundDot(blob.box, blob.pixel_count, static_cast<int64_t>(blob.spans.size()));
  };
  return upper.bottom < lower.top && (rise < line.x_height || line.x_height == 0) &&
         2 * run <= rise + 1 && 2 * run > lower.Width() && 4 * less >= 3 * more &&
         is_dot(lower_dot) && is_dot(upper_dot);
}

bool BlobJoinsLetter(const WordChunk& word, Letter& letter, Blob& blob, int gap,
                     const LetterLimits& limits) {
  if (AreLetterAndUnderscore(letter.box, blob.box, gap)) return false;
  const Contact contact = ContactOf(letter, blob, gap);
  if (contact == Contact::kInside || StandsOverNext(blob, gap) ||
      IsQuoteBesideLetter(word, letter, blob)) {
    return false;
  }
  if (letter.piece_count == 1 && IsLeaningColon(word, *letter.combs->blob, blob)) {
    return true;
  }
  const int smaller_width = std::min(letter.box.Across(), blob.box.Across());
  const bool overlaps_well = -gap >= (smaller_width + 2) / 4 + smaller_width / 8;
  if (!overlaps_well) {
    if (gap > limits.gap && contact != Contact::kTouches && !IsAccentOf(letter, blob, gap) &&
        !IsSecondAccentOf(letter, blob, gap)) {
      return false;
    }
    const int width = std::max(letter.box.right, blob.box.right) - letter.box.left;
    if (width > limits.width) return false;
  }
  return !IsMarkBehindLetter(word, letter, blob, limits.mode);
}

void TakeBlob(Letter& letter, Blob& blob) {
  LetterAddComb(letter, &blob);
  BoxUnion(letter.box, blob.box);
  ++letter.piece_count;
  if ((blob.flags & kBlobSplitPiece) != 0) letter.flags |= kHoldsSplitPiece;
}

// --- Whether a letter is one character ---

// Two of its blobs stand side by side.
bool HasNeighbours(const Letter& letter) {
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    if (comb->next == nullptr) break;
    const Rect& box = comb->blob->box;
    const Rect& next = comb->next->blob->box;
    const int shared_rows = std::min(box.bottom, next.bottom) - std::max(box.top, next.top);
    if (next.left >= box.right && 2 * shared_rows > std::max(box.Down(), next.Down())) return true;
  }
  return false;
}

bool LetterFitsOne(const WordChunk& word, const Letter& letter, const LetterLimits& limits) {
  const int widest = limits.mode == 0 ? 2 * limits.width : limits.width * 16 / 10;
  if (2 * letter.box.Height() >= SpacingOf(word).letter_height && letter.box.Width() > widest) {
    return false;
  }
  return limits.mode != 0 || !HasNeighbours(letter);
}

// The more a colon leans, the less the classifiers know it.
void ReadLeaningColon(const WordChunk& word, Letter& letter) {
  constexpr int kWellRead = 720;
  const LetterComb* lower = letter.combs;
  const LetterComb* upper = lower != nullptr ? lower->next : nullptr;
  if (upper != nullptr && upper->next == nullptr &&
      IsLeaningColon(word, *lower->blob, *upper->blob)) {
    GuessInsertCode(letter, ':', kWellRead, kFromClassifier);
  }
}

// --- Joining letters ---

// How many blobs the letter has; 0 unless they follow each other in the word.
int CountIfConsecutive(const Letter& letter) {
  int count = 0;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    if (comb->next != nullptr && comb->blob->next != comb->next->blob) return 0;
    ++count;
  }
  return count;
}

// Both parts are letters of their own. The halves of a ring look like brackets, and ".1" like a j.
bool ReadsWorse(const Letter& joined, const Letter& left, const Letter& right) {
  if (left.guesses == nullptr || right.guesses == nullptr) return false;
  const bool is_ring = left.guesses->Text() == "(" && right.guesses->Text() == ")";
  const bool starts_with_point = left.guesses->Text() == "." &&
                                 3 * left.box.Height() < right.box.Height() &&
                                 2 * left.box.top > right.box.top + right.box.bottom;
  const auto [worse, better] = std::minmax(left.guesses->confidence, right.guesses->confidence);
  return !is_ring && joined.guesses->confidence < (starts_with_point ? better : worse);
}

// Without a right one, the next blob is read for it.
bool IsBetterJoined(const WordChunk& word, const Letter& joined, const Letter& left,
                    const Letter* right, const LetterLimits& limits) {
  if (right != nullptr) return !ReadsWorse(joined, left, *right);
  const LetterPointer next = LetterFromBlobs(word, *LetterLastBlob(left)->next, 1, 1, limits);
  RecognizeLetter(word, *next, limits.mode, true);
  return !ReadsWorse(joined, left, *next);
}

// One letter from two that stand side by side; null when they don't, or when it can't be read.
// Without a right one the next blob takes its place, if no letter has it yet.
LetterPointer JoinedLetter(const WordChunk& word, const Letter& left, const Letter* right,
                           int distance, const LetterLimits& limits) {
  const int left_count = CountIfConsecutive(left);
  if (left_count == 0) return nullptr;
  const Blob* next = LetterLastBlob(left)->next;
  if (next == nullptr) return nullptr;
  int right_count = 1;
  if (right != nullptr) {
    right_count = CountIfConsecutive(*right);
    if (right_count == 0 || right->combs->blob != next) return nullptr;
  }
  const Rect& right_box = right != nullptr ? right->box : next->box;
  if (right_box.left - left.box.right > distance) return nullptr;

  const int count = left_count + right_count;
  LetterPointer joined = LetterFromBlobs(word, *left.combs->blob, count, count, limits);
  RecognizeLetter(word, *joined, limits.mode, true);
  return joined->guesses != nullptr ? std::move(joined) : nullptr;
}

}  // namespace

LetterLimits LetterLimitsFor(const WordChunk& word, RunMode mode) {
  const LineSpacing& spacing = SpacingOf(word);
  const int width = spacing.letter_width;
  LetterLimits limits{.mode = mode};
  switch (mode) {
    case 0:
      if (PageIsCoarse()) {
        limits.gap = spacing.letter_gap / 2;
      } else {
        limits.gap = spacing.letter_height >= CurrentResolution().y / 9 ? -4 : 0;
      }
      limits.width = width + width / 2;
      break;
    case 1:
      limits.gap = spacing.letter_gap / 2 + 1;
      limits.width = 2 * width - 1;
      break;
    default:
      limits.gap = (spacing.letter_gap + 1) / 2;
      limits.width = 2 * width;
  }
  if ((word.flags & kSpecialOrJoined) != 0) limits.width = 8 * width;
  return limits;
}

LetterPointer LetterFromBlobs(const WordChunk& word, Blob& first, int most, int least,
                              const LetterLimits& limits) {
  LetterPointer letter(LetterAlloc());
  TakeBlob(*letter, first);
  for (Blob* blob = first.next; blob != nullptr && letter->piece_count < most; blob = blob->next) {
    const int gap = blob->box.left - letter->box.right;
    if (letter->piece_count >= least && !BlobJoinsLetter(word, *letter, *blob, gap, limits)) break;
    TakeBlob(*letter, *blob);
    letter->widest_inner_gap = static_cast<int16_t>(std::max<int>(letter->widest_inner_gap, gap));
  }
  return letter;
}

void DropPairsInOnePlace(const WordChunk& word, Letter& letter) {
  const TypedPlaces places = WordTypedPlaces(word);
  if (places.IsNone() || places.Of(letter.box.left, letter.box.right).Count() > 1) return;
  const auto reads_single = [&letter] {
    const Guess* guess = letter.guesses;
    while (guess != nullptr && !guess->IsSingleChar()) guess = guess->next;
    return guess != nullptr;
  };
  if (!reads_single()) return;  // a ligature, which shows that the word isn't typed
  Guess* cursor = nullptr;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (!cursor->IsSingleChar()) LetterRemoveGuess(letter, cursor);
  }
}

int RecognizeBuiltLetter(const WordChunk& word, Letter& letter, const LetterLimits& limits) {
  RecognizeLetter(word, letter, limits.mode, LetterFitsOne(word, letter, limits));
  DropPairsInOnePlace(word, letter);
  PreferFormOfItsPieces(word, letter);
  ReadDottedStem(word, letter);
  ReadLeaningColon(word, letter);
  SettleStrangeSigns(letter);
  ReadCurvedL(letter);
  return LetterTopConfidence(&letter);
}

int LetterCombCount(const Letter& letter) {
  int count = 0;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) ++count;
  return count;
}

Blob* LetterLastBlob(const Letter& letter) {
  Blob* last = nullptr;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) last = comb->blob;
  return last;
}

Letter* LetterMergeApply(WordChunk& word, Letter* letter, const LetterLimits& limits) {
  Letter** link = &word.letters;
  Letter* previous = nullptr;
  while (*link != letter) {
    previous = *link;
    link = &previous->next;
  }
  const int reach = CurrentResolution().x / 60 * (letter->HasFlags(kMergeRequested) ? 2 : 1);
  const bool with_next = letter->HasFlags(kJoinsNext);
  Letter* left = with_next ? letter : previous;
  Letter* right = with_next ? letter->next : letter;
  LetterPointer joined =
      left != nullptr ? JoinedLetter(word, *left, right, reach, limits) : nullptr;
  if (joined == nullptr || !IsBetterJoined(word, *joined, *left, right, limits)) {
    letter->flags &= ~(with_next ? kJoinsNext : kJoinsPrevious);
    return letter;
  }

  Letter* last = right != nullptr ? right : left;
  joined->next = last->next;
  for (link = &word.letters; *link != left;) link = &(*link)->next;
  *link = joined.release();
  last->next = nullptr;
  LetterFreeChain(left);
  return *link;
}

bool AreRAndNApart(const WordChunk& word, const Letter& left, const Letter& right) {
  return left.Text() == "r" && right.Text() == "n" &&
         3 * (right.box.left - left.box.right) >= 2 * SpacingOf(word).letter_gap;
}

Letter* LetterMergeRetry(WordChunk& word, Letter* letter, const LetterLimits& limits) {
  do {
    letter = LetterMergeApply(word, letter, limits);
  } while (letter->HasFlags(kJoinsNext | kJoinsPrevious));
  return letter;
}

}  // namespace dorvane
