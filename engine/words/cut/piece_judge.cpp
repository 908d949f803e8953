#include "engine/words/cut/piece_judge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <utility>

#include "engine/classify/code_page_table.h"
#include "engine/classify/languages.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/worn_glyph.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constinit PieceWitness g_witness = nullptr;

// --- What the network sees ---

constexpr int kOne = 512;
constexpr int kHeightMarks = 8, kWidthMarks = 6;
constexpr int kSideColumns = 4, kSideRows = 10;
static_assert(kPieceInputs ==
              kWornGlyphInputs + 2 * kHeightMarks + kWidthMarks + 2 + 2 * kSideColumns * kSideRows);

// A measure as shares of the two marks that it lies between. Returns where the next input is.
int32_t* PutMeasure(double value, int marks, int32_t* inputs) {
  const double place = std::clamp(value, 0.0, marks - 1.0);
  const int mark = std::min(static_cast<int>(place), marks - 2);
  const auto share = static_cast<int32_t>(kOne * (place - mark));
  inputs[mark] = kOne - share;
  inputs[mark + 1] = share;
  return inputs + marks;
}

// The pixels of an image that a cell covers.
struct CellRange {
  CellRange() = default;
  CellRange(double from, double size, int length)
      : first(std::clamp(static_cast<int>(std::lround(from)), 0, length)),
        end(std::clamp(static_cast<int>(std::lround(from + size)), 0, length)) {}

  int first = 0;
  int end = 0;
};

// The word's ink beside a piece is seen in cells, from the ascenders of its line to the descenders.
// All pieces have the same rows of them.
constexpr double kTop = 1.6, kCellHeight = 0.21, kCellWidth = 0.15;  // in heights of an x

// Counts the ink left of each column, row by row of cells.
void CountInk(ResegContext& context) {
  const ByteMap& image = context.image;
  const int x_height = context.XHeight();
  const double top = context.bands.base.value - context.word.box.top - kTop * x_height;
  const double height = kCellHeight * x_height;
  EngineVector<uint16_t> ink(static_cast<size_t>(image.width));  // of each column of pixels
  context.ink_left.reserve(kSideRows * (ink.size() + 1));
  for (int row = 0; row < kSideRows; ++row) {
    const CellRange rows(top + row * height, height, image.height);
    std::ranges::fill(ink, 0);
    for (int y = rows.first; y < rows.end; ++y) {
      const uint8_t* const pixels = image.Row(y);
      for (size_t x = 0; x < ink.size(); ++x) ink[x] += pixels[x] != 0;
    }
    int32_t sum = 0;
    context.ink_left.push_back(sum);
    for (const uint16_t of_column : ink) context.ink_left.push_back(sum += of_column);
  }
}

// Column by column away from the piece.
int32_t* PutSide(const ResegContext& context, int edge, int direction, int32_t* inputs) {
  const int x_height = context.XHeight();
  const double height = kCellHeight * x_height, width = kCellWidth * x_height;
  const double full = std::max(width * height, 1.0);
  for (int i = 0; i < kSideColumns; ++i) {
    const CellRange columns(edge + (direction > 0 ? i : -i - 1) * width, width,
                            context.image.width);
    const int32_t* ink_left = context.ink_left.data();
    for (int row = 0; row < kSideRows; ++row, ink_left += context.image.width + 1) {
      const int32_t sum = ink_left[columns.end] - ink_left[columns.first];
      *inputs++ = std::min(static_cast<int32_t>(kOne * sum / full), kOne);
    }
  }
  return inputs;
}

NnValues InputOf(const ResegContext& context, const ResegChunk& chunk) {
  constexpr double kLowest = 0.6;  // below the baseline, in heights of an x
  constexpr int kMarksEach = 3;
  const Letter& letter = *chunk.letter;
  const Rect& box = letter.box;
  const int x_height = context.XHeight();
  const auto height_of = [&](int row) {
    const double above = static_cast<double>(context.bands.base.value - row) / x_height;
    return kMarksEach * (above + kLowest);
  };
  NnValues values = WornGlyphInput(letter);
  int32_t* next = values.data() + kWornGlyphInputs;
  next = PutMeasure(height_of(box.top), kHeightMarks, next);
  next = PutMeasure(height_of(box.bottom), kHeightMarks, next);
  next = PutMeasure(static_cast<double>(kMarksEach) * box.Width() / x_height, kWidthMarks, next);
  for (const int cut : {chunk.first_cut, chunk.last_cut}) {
    *next++ = std::min(kOne * context.Cut(cut).ink_rows / x_height, kOne);
  }
  const int word_left = context.word.box.left;
  next = PutSide(context, box.left - word_left, -1, next);
  PutSide(context, box.right + 1 - word_left, 1, next);
  return values;
}

// --- What its votes change ---

constexpr float kShareOfNet = 0.2f;

constexpr size_t kStem = kPieceLetters.find('l');

// Of a reading that stands at `place` among the network's outputs.
uint16_t WeighedConfidence(uint16_t confidence, size_t place, bool is_stem,
                           const PieceVotes& votes) {
  constexpr size_t kFirstRareSign = kPieceLetters.find('&');
  const auto was = static_cast<float>(confidence);
  const float kept = was * (1 - kShareOfNet * votes[kNoLetter]);
  const bool is_unknown = place == kPieceLetters.npos;  // a sign that the network never saw
  const float seen = is_unknown ? was * (votes[kSeveralLetters] + votes[kNoLetter])
                                : kFullConfidence * votes[place];
  const float weighed = (1 - kShareOfNet) * kept + kShareOfNet * seen;
  // Which kind of stem it is, others tell, who mustn't take it for sure.
  if (place == kStem) return static_cast<uint16_t>(is_stem ? kept : std::min(weighed, kept));
  // Signs have strange shapes in some fonts.
  const bool is_rare = place >= kFirstRareSign && place < kSeveralLetters;
  return static_cast<uint16_t>(is_rare ? std::max(weighed, kept) : weighed);
}

// The network takes many a j for a J, which has no dot, and the other way round where a J hangs
// below its line. One piece is what the templates see in it, as a dot may have run into its stem.
void TellJByItsDot(const Letter& letter, PieceVotes& votes) {
  constexpr size_t kDotted = kPieceLetters.find('j'), kPlain = kPieceLetters.find('J');
  const bool has_dot = letter.piece_count > 1 || letter.Text() == "j";
  if (has_dot) {
    votes[kDotted] += std::exchange(votes[kPlain], 0);
  } else if (letter.Text() == "J") {
    votes[kPlain] += std::exchange(votes[kDotted], 0);
  }
}

// The network takes an acute that stands low for a dot. It's one where the classifiers are sure. In
// italics the dot of an i leans, too.
void TellIByItsAcute(const Letter& letter, PieceVotes& votes) {
  constexpr size_t kAccented = kPieceLetters.find('~'), kDotted = kPieceLetters.find('i');
  constexpr std::string_view kAcuteI = "\xED";
  constexpr int kClearLead = 50;
  if (letter.Text() != kAcuteI || letter.guesses->style.italic == kMarkYes) return;
  const Guess* dotted = LetterFindGuess(letter, "i");
  const int lead = letter.guesses->confidence - (dotted != nullptr ? dotted->confidence : 0);
  if (lead >= kClearLead) votes[kAccented] += votes[kDotted];
}

// Beside the 7 that the classifiers see first, a 1 is a reading like any.
bool MayBeStem(const Letter& letter) {
  return !FirstReadingIs(&letter, kDigit) || PieceLetterOf(letter.FirstCode()) == kStem;
}

}  // namespace

std::optional<PieceVotes> JudgePiece(ResegContext& context, const ResegChunk& chunk) {
  constexpr int kLeastHeight = 12;  // of an x that has enough pixels
  const Letter& letter = *chunk.letter;
  if (!context.HasLines() || context.XHeight() < kLeastHeight || !letter.HasInk() ||
      StatusGet(StatusWord::kCodePage) != kWesternCodePage || VietnameseEnabled()) {
    return std::nullopt;
  }
  if (context.ink_left.empty()) CountInk(context);
  const NnValues input = InputOf(context, chunk);
  if (g_witness != nullptr) {
    g_witness(letter, input);
    return std::nullopt;
  }
  return VoteForPiece(input);
}

bool IsSurelyNone(const PieceVotes& votes) {
  constexpr float kSure = 0.9f;
  return votes[kNoLetter] > kSure;
}

bool IsSurelySeveral(const ResegContext& context, const Letter& letter, const PieceVotes& votes) {
  constexpr int kOftenMerged = 2;
  constexpr double kWide = 1.6;  // usual letters
  constexpr float kSure = 0.95f;
  return context.merged_class >= kOftenMerged &&
         letter.box.Width() > kWide * context.letter_width &&
         votes[kSeveralLetters] + votes[kNoLetter] > kSure;
}

void WeighReadings(Letter& letter, PieceVotes votes) {
  constexpr float kLeastVote = 0.03f;
  constexpr size_t kAccented = kPieceLetters.find('~');
  TellJByItsDot(letter, votes);
  TellIByItsAcute(letter, votes);
  const bool is_stem = MayBeStem(letter);
  std::array<bool, kSeveralLetters> is_read = {};
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    const size_t place =
        guess->IsSingleChar() ? PieceLetterOf(guess->FirstCode()) : kSeveralLetters;
    if (place < kSeveralLetters) is_read[place] = true;
    guess->confidence = WeighedConfidence(guess->confidence, place, is_stem, votes);
  }
  LetterSortGuesses(letter);
  for (size_t i = 0; i < kSeveralLetters; ++i) {
    if (is_read[i] || votes[i] < kLeastVote || i == kAccented) continue;
    const auto confidence = static_cast<int>(kShareOfNet * kFullConfidence * votes[i]);
    const auto code = static_cast<uint8_t>(kPieceLetters[i]);
    GuessInsertCode(letter, code, confidence, kFromResegmentation);
  }
}

void SetPieceWitness(PieceWitness witness) {
  g_witness = witness;
}

}  // namespace dorvane
