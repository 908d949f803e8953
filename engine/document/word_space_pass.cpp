#include "engine/document/word_space_pass.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/font_passes.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

// ---- Baselines ----

int32_t LineHeight(const DocLine& line) {
  const DocFont* font = DocFontGet(line.main_font);
  return font != nullptr ? font->line_height : kDocUnset;
}

void SetBaseline(DocLine& line, int32_t baseline) {
  if (baseline >= 0) line.baseline = baseline;
}

// A line that stands too close to the one above it was measured wrongly, or that one was: whichever
// has a regular neighbour on its far side is right.
void EvenOutBaseline(DocLine& line) {
  DocLine* const previous = DocLinePrev(line);
  const DocLine* const next = DocLineNext(line);
  if (previous == nullptr || next == nullptr || LineEvenlySpaced(line)) return;
  const int32_t above = line.baseline - previous->baseline;
  const int32_t below = next->baseline - line.baseline;
  const int32_t height = LineHeight(line);
  if (above >= below || above >= height) return;

  const DocLine* const before = DocLinePrev(*previous);
  const int32_t usual = before != nullptr ? previous->baseline - before->baseline : 0;
  if (before != nullptr && LineEvenlySpaced(*before)) {
    const int32_t room = above - usual + below;
    if (room > LineHeight(*next)) {
      SetBaseline(line, previous->baseline + (usual <= 2 * height ? usual : height));
    } else if (room > above) {
      SetBaseline(line, previous->baseline + (above + below) / 2);
    }
  } else if (LineEvenlySpaced(*next)) {
    const int32_t room = usual - below + above;
    if (before == nullptr) {
      SetBaseline(*previous, line.baseline - below);
    } else if (room > LineHeight(*previous)) {
      SetBaseline(*previous, line.baseline - (below > 2 * height ? height : below));
    } else if (room > above) {
      SetBaseline(*previous, line.baseline - (above + usual) / 2);
    }
  }
}

// ---- Edges of lines ----

constexpr int32_t kNearEdge = 4;  // this and the next in quarter characters
constexpr int32_t kWideWhite = 9;
constexpr int32_t kNarrowestLine = 8;

bool IsNoiseCode(uint8_t code) {
  constexpr std::string_view kLineEdgeNoiseChars = ".-,'/\\`~^I1il|!_";
  return code == kDegreeSign ||
         kLineEdgeNoiseChars.find(static_cast<char>(code)) != std::string_view::npos;
}

// Where the edges of most lines are: the first quarter of the left and the third of the right ones.
struct LineEdges {
  int32_t left = 0;
  int32_t right = 0;
};

LineEdges UsualEdges(const DocZone& zone) {
  constexpr size_t kMostLines = 100;
  EngineVector<int32_t> left, right;
  for (const DocLine* line = DocLineFirst(zone); line != nullptr && left.size() < kMostLines;
       line = DocLineNext(*line)) {
    left.push_back(line->left);
    right.push_back(line->right);
  }
  if (left.empty()) return {};
  std::ranges::sort(left);
  std::ranges::sort(right);
  const size_t quarter = left.size() / 4;
  return {left[quarter], right[3 * quarter]};
}

// From the leftmost to the rightmost line of the page that is wide enough to be surely text. Beside
// them are folds and the edges of the paper. On a page without such lines both are 0.
LineEdges TextEdges(const DocPage& page) {
  constexpr int32_t kSurelyText = 100;
  LineEdges text;
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      if (line->Across() < kSurelyText) continue;
      text.left = text.right == 0 ? line->left : std::min(text.left, line->left);
      text.right = std::max(text.right, line->right);
    }
  }
  return text;
}

class EdgeTrimmer {
 public:
  EdgeTrimmer(DocLine& line, const LineEdges& edges, const LineEdges& text)
      : line_(line),
        edges_(edges),
        text_(text),
        first_font_(FontAtPosition(*line.zone, line.first_position)),
        last_font_(FontAtPosition(*line.zone, line.last_position)) {}

  // True when anything was changed.
  bool Trim() {
    bool is_changed = TrimStart();
    is_changed |= TrimEnd();
    if (line_.Across() >= kNarrowestLine || IsNarrowText()) return is_changed;
    line_.first_position = line_.last_position = -1;
    return true;
  }

 private:
  bool IsNarrowText() const;
  bool TrimStart();
  bool TrimEnd();
  bool StartsWithNoise(const WhiteMarkup& white) const;
  bool EndsWithNoise(const WhiteMarkup& white) const;
  bool IsRemovable(int32_t first, int32_t last) const;
  bool FitsIntoLine(int32_t position, int32_t first, int32_t last) const;
  bool FitsIntoTable(int32_t position) const;
  void DropFirst(WhiteMarkup* white);
  void DropLast(WhiteMarkup* white);

  DocLine& line_;
  const LineEdges &edges_, &text_;
  const int32_t first_font_, last_font_;
};

// A character above or below other text, such as the number of page 1 or the brace that ends a
// block of code.
bool EdgeTrimmer::IsNarrowText() const {
  if (text_.right != 0 && (line_.right < text_.left || line_.left > text_.right)) return false;
  for (int32_t position = line_.first_position; position <= line_.last_position; ++position) {
    if (position < 0) return false;
    const uint8_t code = line_.zone->characters[static_cast<size_t>(position)].code;
    if (CharClassTest(code, kLetterOrDigit) || CharIsBracket(code) || code == kBulletMark ||
        code == '*') {
      return true;
    }
  }
  return false;
}

// A letter or digit that fills the same rows as one outside of these, such as the number of page 1
// in a table of contents. Folds leave strokes of any length.
bool EdgeTrimmer::FitsIntoLine(int32_t position, int32_t first, int32_t last) const {
  constexpr int kSureReading = 600;
  const EngineVector<DocChar>& characters = line_.zone->characters;
  const DocChar& character = characters[static_cast<size_t>(position)];
  if (!CharClassTest(character.code, kLetterOrDigit) || character.confidence < kSureReading) {
    return false;
  }
  const int32_t tolerance = character.box.Height() / 16;
  for (int32_t i = line_.first_position; i <= line_.last_position; ++i) {
    const DocChar& other = characters[static_cast<size_t>(i)];
    const bool is_outside = i < first || i > last;
    if (is_outside && CharClassTest(other.code, kLetterOrDigit) &&
        StandAlike(other.box, character.box, tolerance)) {
      return true;
    }
  }
  return false;
}

// A tick or a dash like another one of its row or its column. What folds leave differs in size.
bool EdgeTrimmer::FitsIntoTable(int32_t position) const {
  const EngineVector<DocChar>& characters = line_.zone->characters;
  const DocChar& mark = characters[static_cast<size_t>(position)];
  if (mark.code != '/' && mark.code != '-') return false;
  const int32_t width = mark.box.Width(), height = mark.box.Height();
  return std::ranges::any_of(characters, [&](const DocChar& other) {
    if (&other == &mark || other.code != mark.code) return false;
    const int32_t aside = std::abs(other.box.MiddleX() - mark.box.MiddleX());
    const int32_t down = std::abs(other.box.MiddleY() - mark.box.MiddleY());
    return std::abs(other.box.Width() - width) <= 1 + width / 8 &&
           std::abs(other.box.Height() - height) <= 1 + height / 8 &&
           ((aside > 2 * width && 4 * down <= width) || (4 * aside <= width && down > height));
  });
}

bool EdgeTrimmer::IsRemovable(int32_t first, int32_t last) const {
  const auto is_uncertain = [&](int32_t position) {
    for (const LineAttrEvent& event : line_.events) {
      if (event.tag == 'Q' && event.position == position) return true;
    }
    return false;
  };
  for (int32_t position = first; position <= last; ++position) {
    const uint8_t code = line_.zone->characters[static_cast<size_t>(position)].code;
    if (code == kUnrecognisedCode || is_uncertain(position)) continue;
    if (!IsNoiseCode(code) || FitsIntoLine(position, first, last) || FitsIntoTable(position)) {
      return false;
    }
  }
  return true;
}

// The line loses the white run at its start, and what the run knows of its word is the line's.
void EdgeTrimmer::DropFirst(WhiteMarkup* white) {
  line_.left = line_.true_left = white->end;
  line_.first_word = white->word;
  line_.whites.Remove(white);
  WhiteMarkupFree(white);
}

void EdgeTrimmer::DropLast(WhiteMarkup* white) {
  line_.right = white->start;
  line_.whites.Remove(white);
  WhiteMarkupFree(white);
}

bool EdgeTrimmer::StartsWithNoise(const WhiteMarkup& white) const {
  const int32_t width = white.HasLeader()
                            ? ToQuarterChars(white.leader_start - white.start, first_font_)
                            : ToQuarterChars(white.end - white.start, last_font_);
  return white.start < edges_.left &&
         ToQuarterChars(white.start - line_.left, first_font_) <= kNearEdge &&
         width >= kWideWhite && IsRemovable(line_.first_position, white.position - 1);
}

bool EdgeTrimmer::TrimStart() {
  WhiteMarkup* const white = line_.whites.first;
  if (white == nullptr || white->position > line_.last_position) return false;
  if (white->position > line_.first_position) {
    if (!StartsWithNoise(*white)) return false;
    line_.first_position = white->position;
    if (white->HasLeader()) {
      line_.left = line_.true_left = white->start = white->leader_start;
    } else {
      DropFirst(white);
    }
    return true;
  }
  if (!white->HasLeader()) {
    DropFirst(white);
    return true;
  }
  const bool is_moved = white->leader_start > white->start;
  if (is_moved) line_.left = line_.true_left = white->start = white->leader_start;
  const bool is_noise =
      white->second_leader == 0 && IsNoiseCode(white->leader) && white->leader_end < edges_.left;
  const bool stands_apart =
      ToQuarterChars(white->end - white->leader_end, first_font_) >= kWideWhite;
  if (!is_noise && !stands_apart) return is_moved;
  DropFirst(white);
  return true;
}

bool EdgeTrimmer::EndsWithNoise(const WhiteMarkup& white) const {
  const int32_t width = white.HasLeader() ? ToQuarterChars(white.end - white.leader_end, last_font_)
                                          : ToQuarterChars(white.end - white.start, first_font_);
  return white.end > edges_.right &&
         ToQuarterChars(line_.right - white.end, last_font_) <= kNearEdge && width >= kWideWhite &&
         IsRemovable(white.position, line_.last_position);
}

bool EdgeTrimmer::TrimEnd() {
  WhiteMarkup* const white = line_.whites.last;
  if (white == nullptr || white->position <= line_.first_position) return false;
  if (white->position <= line_.last_position) {
    if (!EndsWithNoise(*white)) return false;
    line_.last_position = white->position - 1;
    if (white->HasLeader()) {
      line_.right = white->end = white->leader_end;
    } else {
      DropLast(white);
    }
    return true;
  }
  if (!white->HasLeader()) {
    DropLast(white);
    return true;
  }
  const bool is_moved = white->leader_end < white->end;
  if (is_moved) line_.right = white->end = white->leader_end;
  const bool is_noise =
      white->second_leader == 0 && IsNoiseCode(white->leader) && white->leader_start > edges_.right;
  const bool stands_apart =
      ToQuarterChars(white->leader_start - white->start, last_font_) >= kWideWhite;
  if (!is_noise && !stands_apart) return is_moved;
  DropLast(white);
  return true;
}

void TrimLineEdges(DocZone& zone, const LineEdges& text) {
  for (bool is_changed = true; is_changed;) {
    is_changed = false;
    const LineEdges edges = UsualEdges(zone);
    for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      is_changed |= EdgeTrimmer(*line, edges, text).Trim();
    }
  }
}

}  // namespace

void PageWordSpacePass(DocPage& page) {
  FontChangeNormalize(page);
  const LineEdges text = TextEdges(page);
  for (DocZone& zone : page.zones) {
    if (!zone.HasLayoutFlags(kTableCell)) {
      for (DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
        EvenOutBaseline(*line);
      }
    }
    TrimLineEdges(zone, text);
  }
  FontChangeNormalize(page);
}

}  // namespace dorvane
