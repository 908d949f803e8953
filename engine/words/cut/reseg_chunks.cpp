/*
 * Turns the ink between two cuts of a word into a letter with readings, and takes specks out of it
 * again. A chunk is added to the context, then filed under both its cuts, and can be found by them
 * only from then on. Reading draws the letter from the word's labelled image, has the network
 * judge it, calls the recognizer if no reading is good enough yet, and then corrects the guesses
 * by line, cuts and votes. Specks are looked for first and removed second; those that are whole
 * blobs leave the word's shared image, too.
 */
#include "engine/words/cut/reseg_chunks.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/take_ink.h"
#include "engine/classify/character_codes.h"
#include "engine/classify/letter_recognizer.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/stems_of_m.h"
#include "engine/classify/stroke_letter.h"
#include "engine/lines/blob.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/words/cut/letter_building.h"
#include "engine/words/cut/piece_judge.h"
#include "engine/words/cut/strange_signs.h"
#include "engine/words/measure/band_check.h"

namespace dorvane {
namespace {

constexpr int kGoodEnough = 700;  // letters read with this confidence aren't read again
constexpr int kMarkConfidence = 200;

// --- The chunk's image ---

// Whether the rows from the pixel on, as far as they have ink below each other, are more than
// `most` pixels. Nearly all ink that a cut crosses is a stroke, and that shows soon.
bool IsStroke(const ByteMap& glyph, int x, int y, size_t most) {
  const uint8_t value = glyph.Row(y)[x];
  size_t ink = 0;
  // Each row counts only the run through column x, so ink that bends away is missed, and false
  // proves nothing: TakeInk must then measure the whole. For strokes 6 wide `most` is 17, and a
  // plain stem ends the walk in its third row, at 18 pixels.
  for (; y < glyph.height && glyph.Row(y)[x] == value; ++y) {
    const uint8_t* const row = glyph.Row(y);
    int first = x, end = x + 1;
    while (first > 0 && row[first - 1] == value) --first;
    while (end < glyph.width && row[end] == value) ++end;
    ink += static_cast<size_t>(end - first);
    if (ink > most) return true;
  }
  return false;
}

// A cut through ink may leave a splinter of the next letter: ink apart from the rest, smaller than
// any dot, that the cut has crossed.
void DropSplinters(const ResegContext& context, const ResegCut& cut, int left, ByteMap& glyph) {
  const int smallest_dot = context.stroke_width * context.stroke_width / 2;
  // A stroke width of 1 gives 0 here; without the return, `most` would wrap round to a huge size.
  if (smallest_dot < 2) return;
  constexpr size_t kNeighbours = 8;  // of a pixel
  const auto most = static_cast<size_t>(smallest_dot - 1);
  EngineVector<InkPixel> splinter;
  splinter.reserve(most + kNeighbours);  // it's given up at the first pixel beyond `most`
  bool follows_body = false;             // the row above was cut through larger ink
  for (int y = 0; y < glyph.height; ++y) {
    const int x = cut.path[static_cast<size_t>(y)] - left;
    const uint8_t value = x >= 0 && x < glyph.width ? glyph.Row(y)[x] : uint8_t{0};
    if (value == 0) follows_body = false;
    if (value == 0 || follows_body) continue;
    follows_body =
        IsStroke(glyph, x, y, most) || !TakeInk(glyph, {x, y}, 0, glyph.height - 1, most, splinter);
    if (follows_body) continue;
    // If the glyph has no more ink than the splinter, that ink stays, or the chunk might be left
    // with no letter at all.
    const bool is_all = ByteMapInkCount(glyph) <= std::ssize(splinter);
    for (const InkPixel& pixel : splinter) glyph.Row(pixel.y)[pixel.x] = is_all ? value : 0;
  }
}

// Copies the ink between the chunk's cuts out of the word. Returns the number of its components, 0
// without ink.
int CutOutLetter(const ResegContext& context, const ResegChunk& chunk, Letter& letter) {
  const ResegCut& first = context.Cut(chunk.first_cut);
  const ResegCut& last = context.Cut(chunk.last_cut);
  const int left = std::max(first.left_x, 0);
  const int right = std::min(last.right_x, context.image.width - 1);
  if (right < left) return 0;

  std::array<bool, 256> labels = {};
  ByteMap glyph(right - left + 1, context.image.height);
  for (int y = 0; y < glyph.height; ++y) {
    const auto row = static_cast<size_t>(y);
    // Both ends count, so the column on a cut's path goes to the chunks on both sides of it. The
    // clamps keep a slanting path inside this chunk's columns; where two paths cross, `from`
    // passes `to` and nothing is copied.
    const int from = first.path.empty() ? left : std::max<int>(first.path[row], left);
    const int to = last.path.empty() ? right : std::min<int>(last.path[row], right);
    const uint8_t* const source = context.image.Row(y);
    uint8_t* const target = glyph.Row(y);
    if (from <= to) std::copy(source + from, source + to + 1, target + from - left);
    ForEachRunOfRow(glyph, y, [&](int run, int) { labels[target[run]] = true; });
  }
  if (first.ink_rows > 0) DropSplinters(context, first, left, glyph);
  if (last.ink_rows > 0) DropSplinters(context, last, left, glyph);
  int top = 0, inner_left = 0;
  // The glyph is cropped to its ink here, and the box must match its new size. With the word at
  // column 100, `left` at 20, 3 white columns and 10 of ink, the box runs from 123 to 132.
  if (!ByteMapInkBox(glyph, top, inner_left)) return 0;
  const Rect& word = context.word.box;
  letter.box.left = word.left + left + inner_left;
  letter.box.top = word.top + top;
  letter.box.right = letter.box.left + glyph.width - 1;
  letter.box.bottom = letter.box.top + glyph.height - 1;
  letter.glyph = std::move(glyph);
  return static_cast<int>(std::count(labels.begin() + 1, labels.end(), true));
}

// Sums up the pixels and the page box of each label. Pieces are appended, so the chunk must have
// none yet. `places` keeps a piece's index plus 1, as 0 means a new label: if 7 comes before 3,
// places[7] is 1 and places[3] is 2. Sorting ends its use.
void FindPieces(const ResegContext& context, ResegChunk& chunk) {
  std::array<uint8_t, 256> places = {};  // among the pieces, by label, counted from 1
  const Letter& letter = *chunk.letter;
  auto& pieces = chunk.pieces;
  for (int y = 0; y < letter.glyph.height; ++y) {
    const uint8_t* row = letter.glyph.Row(y);
    for (int x = 0; x < letter.glyph.width;) {
      const int first = x;
      const uint8_t label = row[first];
      while (x < letter.glyph.width && row[x] == label) ++x;
      if (label == 0) continue;
      if (places[label] == 0) {
        pieces.emplace_back().label = label;
        places[label] = static_cast<uint8_t>(pieces.size());
      }
      ResegPiece& piece = pieces[places[label] - size_t{1}];
      const int page_y = letter.box.top + y;
      BoxUnion(piece.box, {letter.box.left + first, page_y, letter.box.left + x - 1, page_y});
      piece.pixel_count += x - first;
    }
  }
  std::ranges::sort(pieces, {}, &ResegPiece::label);
  // A letter that came in may still have what was taken out of the word.
  if (std::ranges::find(context.letters, &letter) == context.letters.end()) return;
  for (ResegPiece& piece : pieces) {
    piece.is_removed = piece.label <= context.blobs.size() &&
                       (context.blobs[piece.label - size_t{1}]->flags & kBlobRemoved) != 0;
  }
}

// Draws the chunk's letter. False without ink.
bool DrawLetter(const ResegContext& context, ResegChunk& chunk) {
  Letter* letter = chunk.letter;
  if (letter != nullptr) {
    const ByteMap& glyph = letter->glyph;
    // An empty glyph counts as drawn: HasSmallPieces cuts out such a letter when it needs pixels.
    // A glyph of another size than its box is stale, so the letter is emptied and drawn from the
    // image again.
    const bool is_drawn = glyph.IsEmpty() || (glyph.width == letter->box.Width() &&
                                              glyph.height == letter->box.Height());
    if (is_drawn) return true;
    LetterFreeContents(*letter);
    *letter = {};
  } else {
    letter = LetterAlloc();
  }
  const int pieces = CutOutLetter(context, chunk, *letter);
  if (pieces == 0) {
    if (chunk.letter == nullptr) LetterFree(letter);
    return false;
  }
  chunk.letter = letter;
  letter->piece_count = static_cast<uint16_t>(pieces);
  return true;
}

// --- Readings ---

// Of the letters that came in, those beside the box are figures. What stands low between them is no
// dirt, but belongs to the number.
bool StandsBetweenFigures(const ResegContext& context, const Rect& box) {
  // Takes the last letter that ends left of the box and the first that begins right of it, so the
  // letters must come from left to right. At either end of the word one is missing, and the answer
  // is no.
  const Letter *before = nullptr, *after = nullptr;
  for (const Letter* letter : context.letters) {
    if (letter == nullptr) continue;
    if (letter->box.right < box.left) before = letter;
    if (letter->box.left > box.right && after == nullptr) after = letter;
  }
  const auto is_figure = [](const Letter* letter) {
    return letter != nullptr && letter->guesses != nullptr &&
           CharClassTest(letter->FirstCode(), kDigit);
  };
  return is_figure(before) && is_figure(after);
}

// Small marks are hard to tell by their shape alone; their place in the line helps.
void GuessPunctuation(const ResegContext& context, const ResegChunk& chunk) {
  if (!context.HasLines()) return;
  Letter& letter = *chunk.letter;
  const int height = letter.box.Height();
  const int width = letter.box.Width();
  const int lower = context.bands.base.value;
  const int x_height = context.XHeight();
  // With the baseline at row 100 and an x 20 high, the mark must lie within rows 94 to 108.
  const bool is_low =
      letter.box.top >= lower - 3 * x_height / 10 && letter.box.bottom <= lower + 4 * x_height / 10;
  const int narrow = std::max(CurrentResolution().min_char_width, context.stroke_width);
  const int last_cut = context.LastCut();
  const bool is_in_number = is_low && StandsBetweenFigures(context, letter.box);
  const auto add = [&letter](std::string_view text) {
    GuessInsert(letter, text, nullptr, kMarkConfidence, kFromResegmentation);
  };
  // A mark 4 wide has the shape of a full stop at heights of 3 to 6, and of a comma from 7 on.
  // Flatter ones are neither.
  const bool is_comma = 2 * height > 3 * width;
  const bool is_full_stop = 2 * height > width;
  if (context.stroke_width > 1 && width < narrow) {
    // In front of a word, dirt may be as high as letters, but seldom stands on the line.
    const bool is_on_line = 8 * std::abs(letter.box.bottom - lower) <= x_height;
    if ((chunk.first_cut != 0 || is_on_line) && 10 * height > 8 * x_height) return;
    // A thin mark may be a full stop or comma only if it's low and either stands between figures
    // or ends no more than one cut before the word's last. Others get "\x01", unless they read
    // surely as a single stroke.
    if ((chunk.last_cut < last_cut - 1 && !is_in_number) || !is_low) {
      if (LetterTopConfidence(&letter) < kGoodEnough || !ReadsSingleStroke(&letter)) add("\x01");
    } else if (is_comma || is_full_stop) {
      add(is_comma ? "," : ".");
    }
    return;
  }
  if (width > 2 * narrow || (chunk.last_cut != last_cut && !is_in_number) || !is_low) return;
  if (is_comma || is_full_stop) add(is_comma ? "," : ".");
}

// Where strokes are at least 4 wide, a quote in a box of fewer than 8 pixels is turned down with
// all its other readings: one of 2 by 3 goes, one of 2 by 4 stays.
void RejectSpecks(const ResegContext& context, Letter& letter) {
  const TextLineRec* line = context.word.line;
  if (letter.guesses == nullptr || line == nullptr || line->references.median_stroke_width < 4 ||
      letter.box.Width() * letter.box.Height() >= 8) {
    return;
  }
  const int code = letter.guesses->FirstCode();
  if (code != '\'' && code != '`' && code != kClosingSingleQuote) return;
  LetterFreeGuesses(letter);
  GuessInsert(letter, "\x01", nullptr, kMarkConfidence, kFromResegmentation);
}

// A letter may turn out to be the part of one that reaches over the next cut.
ResegChunk* FollowJoins(const ResegContext& context, const ResegChunk& chunk) {
  Letter& letter = *chunk.letter;
  if (!letter.HasFlags(kJoinsNext | kJoinsPrevious) || letter.guesses == nullptr) return nullptr;
  const RefBand& x_band = context.bands.x;
  if (x_band.count > 0 && letter.box.top < x_band.lower_limit && ReadsSingleStroke(&letter)) {
    letter.flags &= ~(kJoinsNext | kJoinsPrevious);
    return nullptr;
  }
  const bool joins_next = letter.HasFlags(kJoinsNext);
  const ResegCut& cut = joins_next ? context.Cut(chunk.last_cut) : context.Cut(chunk.first_cut);
  // A part torn off through ink loses the confidence of its first guess, while a cut through white
  // leaves it. A letter that joins both ways is followed to the right only. The result is null at
  // the word's front, where first_cut - 1 is negative, and for a chunk that isn't filed.
  if (cut.ink_rows > 0) letter.guesses->confidence = 0;
  return joins_next ? FindChunk(context, chunk.first_cut, chunk.last_cut + 1)
                    : FindChunk(context, chunk.first_cut - 1, chunk.last_cut);
}

void RemoveReadings(Letter& letter, std::string_view characters) {
  Guess* cursor = nullptr;
  while (LetterNextGuess(letter, cursor) != nullptr) {
    if (cursor->IsSingleChar() && characters.find(cursor->text[0]) != std::string_view::npos) {
      LetterRemoveGuess(letter, cursor);
    }
  }
}

// A letter in front may reach over the full stop at the word's end, so that a cut between both
// crosses ink, though none of the mark's own.
bool IsEndMark(const ResegContext& context, const ResegChunk& chunk) {
  const Rect& box = chunk.letter->box;
  return chunk.last_cut == context.LastCut() &&
         std::ranges::any_of(context.blobs, [&box](const Blob* blob) { return blob->box == box; });
}

// One of the two dots above an ö, with the other one beside it: however small, it's no speck.
bool IsDotOfPair(const WordChunk& word, const Rect& dot) {
  if (word.line == nullptr) return false;
  // The gap is above 0 only where two boxes stand apart, which also keeps the dot from being its
  // own twin. With an x 20 high, the twin may be 10 columns away, and the letter must be over 10
  // high, span the dot and begin at most 10 rows below it.
  const int reach = word.line->references.x_height / 2;
  const auto is_twin = [&](const Rect& box) {
    const int gap = std::max(box.left - dot.right, dot.left - box.right);
    return gap > 0 && gap <= reach && std::abs(box.top - dot.top) <= 1 &&
           std::abs(box.bottom - dot.bottom) <= 1;
  };
  const auto is_letter = [&](const Rect& box) {
    return box.left <= dot.left && dot.right <= box.right && box.Height() > reach &&
           dot.bottom < box.top && box.top - dot.bottom <= reach;
  };
  bool has_twin = false, has_letter = false;
  for (const Blob* other = word.blobs; other != nullptr; other = other->next) {
    has_twin |= is_twin(other->box);
    has_letter |= is_letter(other->box);
  }
  return has_twin && has_letter;
}

// In small print the round dot of an i has as little ink as dirt, but without it "in" reads well as
// an m.
bool IsDotOfLetter(const ResegContext& context, const Rect& piece) {
  return IsDotOfPair(context.word, piece) ||
         std::ranges::any_of(context.dots, [&piece](const HangingDot& hanging) {
           return hanging.dot->box == piece;
         });
}

// A figure reads with its own foot, too, but not with a point that touches it.
bool IsPointBehindFigure(const ResegContext& context, const ResegChunk& chunk) {
  constexpr int kFair = 400;
  bool is_behind_figure = false;
  for (const ResegChunk* before : context.Cut(chunk.first_cut).ending) {
    if (before == nullptr || !FirstReadingIs(before->letter, kDigit)) continue;
    const ResegChunk* whole = FindChunk(context, before->first_cut, chunk.last_cut);
    // Only a figure that has been read together with this piece tells anything, so the larger
    // chunk must be read first. One such reading at 400 or more makes the piece the figure's own
    // foot; if all stay below, say at 150 and 300, it's a point.
    if (whole == nullptr || !whole->is_read) continue;
    if (LetterTopConfidence(whole->letter) >= kFair) return false;
    is_behind_figure = true;
  }
  return is_behind_figure;
}

}  // namespace

bool IsCutOffSerif(const ResegContext& context, const ResegChunk& chunk) {
  const bool is_cut_left = context.Cut(chunk.first_cut).ink_rows > 0;
  const bool is_cut_right = context.Cut(chunk.last_cut).ink_rows > 0;
  // The confidence is asked for first, as the switch reads the first guess without a test for
  // null. A piece with white at both cuts was torn from nothing and is no serif.
  if (LetterTopConfidence(chunk.letter) == 0 || (!is_cut_left && !is_cut_right)) return false;
  const Rect& box = chunk.letter->box;
  switch (chunk.letter->guesses->FirstCode()) {
    case '.':
    case ',':
      return chunk.first_cut == 0 ||
             (std::min(box.Width(), box.Height()) < context.stroke_width &&
              !IsEndMark(context, chunk) && !IsPointBehindFigure(context, chunk));
    case '\'':
    case '`':
      // With strokes 5 wide, a quote 9 high is a serif if either cut crosses ink, one 10 high only
      // if both do.
      return (is_cut_left && is_cut_right) || box.Height() < 2 * context.stroke_width;
    default:
      return false;
  }
}

bool IsDroppedSerif(const ResegContext& context, const ResegChunk& chunk) {
  constexpr int kOftenMerged = 2;
  return context.merged_class < kOftenMerged && IsCutOffSerif(context, chunk);
}

bool LooksLikePair(const Guess& guess) {
  return !guess.IsSingleChar() || guess.FirstCode() == '%';
}

bool IsForeignWithDots(const Guess& guess) {
  const int code = guess.FirstCode();
  return guess.IsSingleChar() && CharIsScriptLetter(code) && CharWeight(code) > 2;
}

// Lowers the score of a chunk by the share of white at its inner cuts. With gaps of 10 in a width
// of 40 the factor is 0.75, or 0.85 from a broken_class of 2 on. Below that class, one gap wider
// than 0.3 of an x's height makes it 0.2, whatever the sum, if an x has more than 5 pixels.
double ChunkFactor(const ResegContext& context, const ResegChunk& chunk, int broken_class) {
  int sum = 0;
  int widest = 0;
  for (int i = chunk.first_cut + 1; i < chunk.last_cut; ++i) {
    const ResegCut& cut = context.Cut(i);
    const int gap = cut.left_x - cut.right_x;
    sum += gap;
    widest = std::max(widest, gap);
  }
  const int width = context.Columns(chunk.first_cut, chunk.last_cut) - 1;
  if (sum <= 0 || width <= 0) return 1;
  double share = static_cast<double>(sum) / width;
  if (broken_class >= 2) share *= 0.6;
  if (broken_class < 2 && context.HasLines() && context.XHeight() > 5 &&
      widest > 0.3 * context.XHeight())
    share = 0.8;
  return 1 - share;
}

ResegChunk& AddChunk(ResegContext& context, int first_cut, int last_cut, Letter* letter,
                     int width) {
  auto chunk = std::make_unique<ResegChunk>();
  chunk->number = context.chunks.size();
  chunk->letter = letter;
  chunk->first_cut = first_cut;
  chunk->last_cut = last_cut;
  const int usual = context.letter_width;
  const int last_confidence = context.Cut(last_cut).confidence;
  // Also what a chunk pays that is wider than width_factor allows, or at most a third of the usual
  // width. With a usual width of 20 and a factor of 1.5, one 25 wide pays 150, or 300 if its last
  // cut is below 900; one 10 wide pays 300.
  double penalty = 1000;
  if (usual <= 0) {
    penalty = 400;
  } else if (width >= usual && width <= context.width_factor * usual) {
    penalty = (width - usual) * (last_confidence < 900 ? 600 : 300) /
              ((context.width_factor - 1) * usual);
  } else if (width < usual && width > usual / 3) {
    penalty = (usual - width) * 600 / usual;
  }
  // With cuts of 800 and 900, a letter at 700 and a penalty of 150, this is 3250 / 4, so 812. The
  // 1000 makes up for the highest penalty.
  double score = (context.Cut(first_cut).confidence + 1000 + LetterTopConfidence(letter) -
                  static_cast<int>(penalty) + last_confidence) /
                 4;
  if (chunk->Steps() > 1) score *= ChunkFactor(context, *chunk, 0);
  chunk->score = std::max(static_cast<int>(score), 1);
  // The chunk has its own place on the heap, so pointers to it outlast the growth of the list.
  // FindChunk doesn't know it until IndexChunks has run.
  context.chunks.push_back(std::move(chunk));
  return *context.chunks.back();
}

void IndexChunks(ResegContext& context) {
  ResegContext::Filed& filed = context.filed;
  // With another number of cuts the old lists no longer hold, so they are emptied and each chunk
  // is filed again. Otherwise only chunks added since the last call are filed, and the cuts of
  // earlier ones must not have changed.
  if (filed.cuts != context.cuts.size()) {
    for (ResegCut& cut : context.cuts) {
      cut.starting.clear();
      cut.ending.clear();
    }
    filed = {.cuts = context.cuts.size()};
  }
  const auto file = [](EngineVector<ResegChunk*>& list, ResegChunk& chunk) {
    // A chunk from cut 2 to cut 5 takes place 2 in the lists of both. Places skipped on the way
    // hold null, which users of the lists must test for. A second chunk with the same cuts
    // replaces the first.
    const auto place = static_cast<size_t>(chunk.Steps() - 1);
    if (list.size() <= place) list.resize(place + 1);
    list[place] = &chunk;
  };
  for (; filed.chunks < context.chunks.size(); ++filed.chunks) {
    ResegChunk& chunk = *context.chunks[filed.chunks];
    filed.most_steps = std::max(filed.most_steps, chunk.Steps());
    file(context.cuts[static_cast<size_t>(chunk.first_cut)].starting, chunk);
    file(context.cuts[static_cast<size_t>(chunk.last_cut)].ending, chunk);
  }
}

ResegChunk* FindChunk(const ResegContext& context, int first_cut, int last_cut) {
  // `last_cut` may lie past the word's end, as the list is just too short then; `first_cut` has no
  // upper test and must be a cut of the word.
  if (first_cut < 0 || last_cut <= first_cut) return nullptr;
  const EngineVector<ResegChunk*>& list = context.cuts[static_cast<size_t>(first_cut)].starting;
  const auto place = static_cast<size_t>(last_cut - first_cut - 1);
  return place < list.size() ? list[place] : nullptr;
}

ChunkReading ReadChunk(ResegContext& context, ResegChunk& chunk, RunMode mode, Scraps scraps) {
  const bool is_new = chunk.letter == nullptr;
  chunk.is_read = true;
  chunk.is_passed_over = false;
  if (!DrawLetter(context, chunk)) return {};
  Letter& letter = *chunk.letter;
  const std::optional<PieceVotes> votes = JudgePiece(context, chunk);
  // Only a chunk that had no letter can be passed over. As its letter stays when this returns, a
  // second call reads it in full. `is_new` must therefore be set before DrawLetter, which gives
  // the chunk its letter.
  chunk.is_passed_over = is_new && votes &&
                         ((scraps == Scraps::kPassedOver && IsSurelyNone(*votes)) ||
                          IsSurelySeveral(context, letter, *votes));
  if (chunk.is_passed_over) return {};
  const ResegCut& first = context.Cut(chunk.first_cut);
  const ResegCut& last = context.Cut(chunk.last_cut);
  letter.stroke_width = static_cast<uint16_t>(context.stroke_width);
  if (mode == kLaterRun) letter.flags |= kResegmentedMode1;
  if (mode == kFinalRun) letter.flags |= kResegmentedMode2;
  if (first.ink_rows > 0) letter.flags |= kCutLeft;
  if (last.ink_rows > 0) letter.flags |= kCutRight;
  letter.flags &= ~kHasRaisedReading;

  WordChunk& word = context.word;
  if (LetterTopConfidence(&letter) < kGoodEnough) {
    RecognizeLetter(word, letter, mode, true, LetterOrigin::kPiece);
    SettleStrangeSigns(letter);
    ReadCurvedL(letter);
    // New guesses haven't been held against the line yet, so an earlier check mustn't spare them
    // the one below.
    letter.flags &= ~kPositionChecked;
  }
  if (!letter.HasFlags(kPositionChecked) || (word.flags & kTopsFitUpperLine) != 0) {
    LetterPositionCheck(word, context.bands, letter);
  }
  GuessPunctuation(context, chunk);
  RejectSpecks(context, letter);
  ResegChunk* whole = FollowJoins(context, chunk);
  if (LetterTopConfidence(&letter) > 0 && context.merged_class < 2) {
    // A cut through two strokes leaves shapes that look like brackets.
    if (first.ink_stretches >= 2) RemoveReadings(letter, ")>]}");
    if (last.ink_stretches >= 2) RemoveReadings(letter, "(<C[{");
  }
  // A full stop in front of a note's number looks like the dot of a question mark.
  if (ByteMapHasWhiteColumn(letter.glyph)) RemoveReadings(letter, "?!");
  if (context.has_bands && LetterTopConfidence(&letter) > 0) {
    constexpr int kFloor = 100;
    letter.next = nullptr;
    LetterBandCheck(word, letter, kFloor, context.bands, false, false);
  }
  // The votes were cast on the ink before recognition, but can be weighed only now that the
  // guesses are in.
  if (votes) WeighReadings(letter, *votes);
  TellMFromRn(letter);  // the ink knows better than the network, which takes one for the other
  DropLettersOfOnes(letter, context.XHeight());
  DropPairsInOnePlace(word, letter);
  chunk.is_read_thoroughly |= mode != kLaterRun;
  if (ReadingListener* listener = CurrentReadingListener()) listener->OnPieceRead(word, letter);
  return {LetterTopConfidence(&letter), whole};
}

// --- Small pieces ---

namespace {

// The blob that the piece is all of. Null for what a cut left of one, whose rest is in other
// chunks.
Blob* WholeBlobOf(const ResegContext& context, const ResegPiece& piece) {
  if (piece.label > context.blobs.size()) return nullptr;
  Blob* blob = context.blobs[piece.label - 1u];
  return int64_t{blob->pixel_count} == piece.pixel_count ? blob : nullptr;
}

}  // namespace

bool HasSmallPieces(ResegContext& context, ResegChunk& chunk) {
  Letter* letter = chunk.letter;
  if (letter == nullptr || letter->piece_count < 2 ||
      (letter->guesses != nullptr && letter->guesses->IsSingleChar() &&
       CharLookalikeKey(letter->guesses->FirstCode()) != 0)) {
    return false;
  }
  // For strokes 4 wide, pieces below 32 pixels are small here, while RemoveSmallPieces takes only
  // those below 16 or 8. So true means that it's worth a try, not that something will go.
  const int64_t small = 2 * int64_t{context.stroke_width} * context.stroke_width;
  // A letter without pixels is first judged by its blobs, and is cut out of the image only if one
  // of them is small. With fewer than two components there is nothing to take away.
  if (letter->glyph.IsEmpty()) {
    const auto is_small = [small](const LetterComb* comb) {
      return (comb->blob->flags & kBlobRemoved) == 0 && comb->blob->pixel_count < small;
    };
    const LetterComb* comb = letter->combs;
    while (comb != nullptr && !is_small(comb)) comb = comb->next;
    if (comb == nullptr || CutOutLetter(context, chunk, *letter) < 2) return false;
  }
  // Pieces found before are kept with their marks of removal; a second search would add them once
  // more.
  if (chunk.pieces.empty()) FindPieces(context, chunk);
  return std::any_of(chunk.pieces.begin(), chunk.pieces.end(), [small](const ResegPiece& piece) {
    return !piece.is_removed && piece.pixel_count < small;
  });
}

// Needs the pieces that HasSmallPieces finds. The largest one left is taken for the letter's body
// and stays.
bool RemoveSmallPieces(ResegContext& context, ResegChunk& chunk) {
  const ResegPiece* big = nullptr;
  for (const ResegPiece& piece : chunk.pieces) {
    if (!piece.is_removed && (big == nullptr || piece.pixel_count > big->pixel_count)) {
      big = &piece;
    }
  }
  // For strokes 4 wide this is 8: the body needs 32 pixels, and a speck has fewer than 16, or
  // fewer than 8 if it's above the body or the print is broken or coarse. At a width of 1 it's 0,
  // and nothing is small enough to go.
  const int half = context.stroke_width * context.stroke_width / 2;
  if (big == nullptr || big->pixel_count < 4 * half) return false;
  const bool may_be_large = context.broken_class < 2 && !PageIsCoarse();

  Letter& letter = *chunk.letter;
  const Rect outer = big->box;
  bool has_removed = false;
  for (ResegPiece& piece : chunk.pieces) {
    const Rect& box = piece.box;
    // The dots of heavy print have hardly more ink than dirt.
    const bool may_be_dot =
        box.bottom < outer.top && box.left <= outer.right && box.right >= outer.left;
    // A "≤" has no dirt below it.
    const bool is_bar = box.Width() > 2 * box.Height() && 4 * box.Width() > 3 * outer.Width();
    const int limit = may_be_large && !may_be_dot ? 2 * half : half;
    if (piece.is_removed || piece.pixel_count >= limit || is_bar || RectsOverlap(box, outer) ||
        IsDotOfLetter(context, box)) {
      continue;
    }
    std::replace(letter.glyph.pixels.begin(), letter.glyph.pixels.end(), piece.label, uint8_t{0});
    piece.is_removed = true;
    has_removed = true;
    Blob* blob = WholeBlobOf(context, piece);
    // What a cut left of a blob goes from this letter only. A whole blob is marked and wiped from
    // the word's image as well, so that chunks drawn later don't get it back.
    if (blob == nullptr) continue;
    blob->flags |= kBlobRemoved;
    std::replace(context.image.pixels.begin(), context.image.pixels.end(), piece.label, uint8_t{0});
    // These sums count the image's ink, which has just changed. Once emptied, they are made anew
    // when JudgePiece next needs them.
    context.ink_left.clear();
    for (LetterComb** link = &letter.combs; *link != nullptr;) {
      if ((*link)->blob == blob) {
        // The comb is unlinked before it's freed, and `link` stays where it is, as it now holds
        // the next one.
        LetterCombFree(std::exchange(*link, (*link)->next));
      } else {
        link = &(*link)->next;
      }
    }
  }
  if (!has_removed) return false;
  int top = 0, left = 0;
  // The crop may shrink the glyph, and the box must follow. If their sizes differed, DrawLetter
  // would take the letter for stale and draw it from the image, where removed bits of cut blobs
  // still are.
  ByteMapInkBox(letter.glyph, top, left);
  letter.box.left += left;
  letter.box.top += top;
  letter.box.right = letter.box.left + letter.glyph.width - 1;
  letter.box.bottom = letter.box.top + letter.glyph.height - 1;
  letter.flags |= kPiecesCutAway;
  return true;
}

}  // namespace dorvane
