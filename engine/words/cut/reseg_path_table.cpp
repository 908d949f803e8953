#include "engine/words/cut/reseg_path_table.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/words/cut/reseg_chunks.h"

namespace dorvane {
namespace {

// Whether text stands on both sides of the chunk, as far as the word's letters were read. The
// question mark of "(Why?)" has none behind it.
bool IsBetweenText(const ResegContext& context, const ResegCut& first, const ResegCut& last) {
  const auto is_text = [](const Letter* letter) {
    return letter->guesses == nullptr || !CharClassTest(letter->guesses->FirstCode(), kPunctuation);
  };
  const EngineVector<Letter*>& letters = context.letters;
  const auto begin = std::find_if(letters.begin(), letters.end(), is_text);
  if (begin == letters.end()) return false;
  const auto end = std::find_if(letters.rbegin(), letters.rend(), is_text);
  const int word_left = context.word.box.left;
  return first.position > (*begin)->box.left - word_left &&
         last.position < (*end)->box.right - word_left;
}

// No letter but an old 1 is a bar of the height of an x. An i may have lost its dot, but what was
// cut off and has none is the half of an n.
bool IsLowBar(const ResegContext& context, const Letter& letter) {
  const bool is_half = letter.HasFlags(kCutLeft | kCutRight) && letter.Text() == "i";
  if (context.is_number && !is_half) return false;
  if (!context.HasLines() || !(is_half || ReadsSingleStroke(&letter))) return false;
  const int mean_line = context.bands.x.value;
  const int top = context.bands.cap.count > 0 && context.bands.cap.value < mean_line
                      ? (context.bands.cap.value + mean_line) / 2
                      : mean_line - context.XHeight() / 5;
  return letter.box.top > top;
}

// Letters that touch have no gap between them.
bool HasGap(const ResegContext& context, const ResegChunk& chunk) {
  for (int cut = chunk.first_cut + 1; cut < chunk.last_cut; ++cut) {
    if (context.Cut(cut).ink_rows == 0) return true;
  }
  return false;
}

// No figure has a dash that stands clear of it: that's the minus before it, or a hyphen. With one,
// a 4 also looks like an A.
bool HoldsMinus(const ResegContext& context, const ResegChunk& chunk) {
  const auto reads = [](const ResegChunk* part, auto is_such) {
    return part != nullptr && LetterTopConfidence(part->letter) > 0 &&
           is_such(part->letter->guesses->FirstCode());
  };
  const auto is_figure = [](int code) { return CharClassTest(code, kDigit); };
  for (int cut = chunk.first_cut + 1; cut < chunk.last_cut; ++cut) {
    if (context.Cut(cut).ink_rows == 0 &&
        reads(FindChunk(context, chunk.first_cut, cut), CharIsFlatStroke) &&
        (reads(&chunk, is_figure) || reads(FindChunk(context, cut, chunk.last_cut), is_figure))) {
      return true;
    }
  }
  return false;
}

// Nor a point, as in ".5". But what broke off a worn figure leaves none that reads as well, and
// isn't a clear point beside a whole that hardly reads.
bool HoldsPoint(const ResegContext& context, const ResegChunk& chunk) {
  const int whole = LetterTopConfidence(chunk.letter);
  const auto are_point_and_figure = [whole](const ResegChunk* point, const ResegChunk* figure) {
    constexpr int kClearPoint = 900;
    if (point == nullptr || figure == nullptr || LetterTopConfidence(point->letter) == 0) {
      return false;
    }
    const Guess* as_point = LetterFindGuess(*point->letter, ".");
    return as_point != nullptr &&
           ((FirstReadingIs(figure->letter, kDigit) &&
             LetterTopConfidence(figure->letter) >= whole) ||
            (as_point->confidence >= kClearPoint && as_point->confidence > 2 * whole));
  };
  for (int cut = chunk.first_cut + 1; cut < chunk.last_cut; ++cut) {
    if (context.Cut(cut).ink_rows > 0) continue;
    const ResegChunk* left = FindChunk(context, chunk.first_cut, cut);
    const ResegChunk* right = FindChunk(context, cut, chunk.last_cut);
    if (are_point_and_figure(left, right) || are_point_and_figure(right, left)) return true;
  }
  return false;
}

// A mark may touch the letters around it, but most that were cut off are pieces of one.
bool IsLikelyPiece(const ResegContext& context, const ResegChunk& chunk) {
  const int code = chunk.letter->guesses->FirstCode();
  if (code == '\'' || code == '`') return true;
  if (CharIsFlatStroke(code))
    return chunk.letter->box.Width() < 2 * context.stroke_width;  // of a 4's bar
  if (code != ',' && code != '.') return false;
  return IsCutOffSerif(context, chunk) ||
         IsBetweenText(context, context.Cut(chunk.first_cut), context.Cut(chunk.last_cut));
}

// The halves of most letters look like letters, too, so a cut has to make better ones.
constexpr double kCutThroughInk = 0.8;

// A pair that touches has the shape of several others, ry that of ty, so two letters tell more.
constexpr double kPair = 0.75;

bool IsLigature(std::string_view text) {
  return text[0] == 'f' && text.find_first_not_of("fil") == text.npos;
}

// Few chunks that were passed over are worth more once they're read.
constexpr int kHopeOfPassedOver = 400;

// A letter with the dot of an i above it is rather an i and another.
constexpr double kStrangeDot = 0.5;

}  // namespace

ChunkValue ValueOf(const ResegContext& context, const ResegChunk& chunk, WordKind kind) {
  const ResegCut& first = context.Cut(chunk.first_cut);
  const ResegCut& last = context.Cut(chunk.last_cut);
  const bool is_cut_out = first.ink_rows > 0 || last.ink_rows > 0;
  const int width = std::max(last.position - first.position, 1);
  if (chunk.is_passed_over) return {int64_t{kHopeOfPassedOver} * width, width};
  const int confidence = LetterTopConfidence(chunk.letter);
  int value = std::min(
      confidence,
      static_cast<int>(std::min(first.confidence, last.confidence) * 0.3 + confidence * 0.7));
  if (confidence > 0) {
    const Guess& guess = *chunk.letter->guesses;
    const int code = guess.FirstCode();
    const bool is_number = kind == WordKind::kNumber;
    double factor = ReadsSingleStroke(chunk.letter) && !is_number ? 0.7 : 1;
    if (!is_number && IsLowBar(context, *chunk.letter)) factor = 0.3;
    if (HasStrangeDot(context.dots, *chunk.letter)) factor *= kStrangeDot;
    const bool has_gap = HasGap(context, chunk);
    const bool is_in_parts = code == '%' && has_gap;  // as percent signs are
    const bool is_trusted = kind == WordKind::kKnown && IsLigature(guess.Text());
    if (LooksLikePair(guess) && !is_in_parts && !is_trusted) factor *= has_gap ? 0.5 : kPair;
    if (chunk.Steps() > 1) factor *= ChunkFactor(context, chunk, context.broken_class);
    if (first.ink_rows > 0) factor *= kCutThroughInk;
    if (last.ink_rows > 0) factor *= kCutThroughInk;
    if (is_cut_out && !(is_number && code == '/') && CharClassTest(code, kPunctuation) &&
        !CharClassTest(code, kInnerMark) && !CharIsFlatStroke(code) &&
        IsBetweenText(context, first, last)) {
      factor = 0;
    }
    if (is_cut_out && IsLikelyPiece(context, chunk)) factor *= 0.3;
    if (HoldsMinus(context, chunk) || (is_number && HoldsPoint(context, chunk))) factor = 0;
    value = static_cast<int>(value * factor);
  }
  if (value <= 0) return {0, context.letter_width + 2 * width};
  // A sliver that was cut off to make the rest look better counts as much as a narrow letter.
  const int weight = is_cut_out ? std::max(width, 2 * context.letter_width / 5) : width;
  return {int64_t{value} * weight, weight};
}

void PathTable::Build(const ResegContext& context, int paths, PassedOver passed_over) {
  cuts_ = static_cast<int>(context.cuts.size());
  paths_ = paths;
  entries_.assign(static_cast<size_t>(cuts_ * paths_), {});
  entries_[0].total = 1;
  for (int cut = 1; cut < cuts_; ++cut) {
    for (const ResegChunk* chunk : context.cuts[static_cast<size_t>(cut)].ending) {
      if (chunk == nullptr) continue;
      if (chunk->is_passed_over && passed_over == PassedOver::kLeftOut) continue;
      const auto [value, weight] = ValueOf(context, *chunk, WordKind::kAny);
      for (int i = 0; i < paths_; ++i) {
        const Entry& start = At(chunk->first_cut, i);
        if (start.total == 0) break;
        Entry entry;
        entry.total = start.total + value;
        entry.weight = start.weight + weight;
        entry.average = static_cast<int>(entry.total / entry.weight);
        entry.letters = start.letters + 1;
        entry.previous_cut = chunk->first_cut;
        entry.previous_entry = i;
        Insert(cut, entry);
      }
    }
  }
}

void PathTable::Insert(int cut, const Entry& entry) {
  const auto first = entries_.begin() + cut * paths_;
  const auto last = first + paths_;
  const auto place = std::find_if(first, last, [&entry](const Entry& other) {
    return other.total == 0 || other.average < entry.average ||
           (other.average == entry.average && other.letters >= entry.letters);
  });
  if (place == last) return;
  std::move_backward(place, last - 1, last);
  *place = entry;
}

EngineVector<ResegChunk*> PathTable::Chunks(const ResegContext& context, int path) const {
  EngineVector<ResegChunk*> chunks;
  for (int cut = cuts_ - 1; cut > 0;) {
    const Entry& entry = At(cut, path);
    if (entry.total == 0) return {};
    chunks.push_back(FindChunk(context, entry.previous_cut, cut));
    cut = entry.previous_cut;
    path = entry.previous_entry;
  }
  return chunks;
}

}  // namespace dorvane
