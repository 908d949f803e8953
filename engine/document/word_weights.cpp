#include "engine/document/word_weights.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <numeric>

#include "engine/bitmap/bit_rows.h"
#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

struct Measure {
  int32_t height = 0;  // pixels
  int32_t weight = 0;
};

uint64_t RowBits(int32_t y, const Rect& box) {
  std::array<uint8_t, 8> bytes = {};
  BitSpanAdd(CurrentPage().Row(y), box.left, box.right, bytes.data(), 0);
  uint64_t bits = 0;
  for (const uint8_t byte : bytes) bits = bits << 8 | byte;
  return bits;
}

// The ink of a letter by the length of its edges: how wide its strokes are, whichever way they run.
// 0 for what has no place on the page, or isn't a letter.
Measure MeasureLetter(const DocChar& letter) {
  constexpr int32_t kWidest = 62, kWeightUnit = 1024;
  const Rect& box = letter.box;
  const Rect page = CurrentPage().Box();
  if (!CharClassTest(letter.code, kLetterOrDigit) || box.left < 0 || box.top < 0 ||
      box.right > page.right || box.bottom > page.bottom || box.IsEmpty() ||
      box.Width() > kWidest) {
    return {};
  }
  int32_t ink = 0, edges = 0;
  uint64_t above = 0;
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    const uint64_t row = RowBits(y, box);
    ink += std::popcount(row);
    edges +=
        std::popcount(row ^ row >> 1) + std::popcount(row ^ above) + static_cast<int>(row >> 63);
    above = row;
  }
  edges += std::popcount(above);
  return {box.Height(), edges == 0 ? 0 : ink * kWeightUnit / edges};
}

// So many percent of the values are less.
int32_t Rank(EngineVector<int32_t>& values, size_t percent) {
  const auto place = values.begin() + static_cast<ptrdiff_t>(values.size() * percent / 100);
  std::ranges::nth_element(values, place);
  return *place;
}

bool IsAsHigh(int32_t height, int32_t usual) {
  constexpr int32_t kShare = 8;
  return std::abs(height - usual) <= std::max(usual / kShare, 1);
}

// ---- Letters and their like ----

enum Face { kSerifFace, kSansFace, kTypewriterFace, kFaceCount };

// Commands in prose are told as its face, but their letters stand in cells of one width. Those of
// few letters, or of narrow ones alone, tell nothing.
bool AreInCells(std::span<const DocChar> letters) {
  constexpr size_t kFewest = 4;
  constexpr int32_t kShare = 7;  // of a cell that letters may be off its middle
  const auto is_mark = [](const DocChar& letter) {
    return !CharClassTest(letter.code, kLetterOrDigit);  // at the ends, those of the prose around
  };
  while (!letters.empty() && is_mark(letters.front())) letters = letters.subspan(1);
  while (!letters.empty() && is_mark(letters.back())) letters = letters.first(letters.size() - 1);
  if (letters.size() < kFewest || letters.front().box.left < 0) return false;
  const auto middle = [](const DocChar& letter) { return letter.box.left + letter.box.right; };
  const auto count = static_cast<int32_t>(letters.size()) - 1;
  const int32_t start = middle(letters.front()), width = middle(letters.back()) - start;
  int32_t least_height = letters.front().box.Height();
  for (int32_t i = 0; i <= count; ++i) {
    const DocChar& letter = letters[static_cast<size_t>(i)];
    if (std::abs((middle(letter) - start) * count - i * width) * kShare > width) return false;
    if (CharClassTest(letter.code, kLetterOrDigit)) {
      least_height = std::min(least_height, letter.box.Height());
    }
  }
  return width >= 2 * count * least_height * 9 / 10;
}

Face FaceOf(const DocLine& line, std::span<const DocChar> word) {
  const DocFont& font = DocFontOrDefault(line.main_font);
  if (font.pitch != DocFont::kProportional || AreInCells(word)) return kTypewriterFace;
  return font.face_class == DocFontFaceClass::kS ? kSansFace : kSerifFace;
}

// Between white runs; `visit` gets the position and the characters.
template <class Visit>
void ForEachWord(const DocLine& line, Visit visit) {
  int32_t first = line.first_position;
  const auto end_at = [&](int32_t end) {
    if (end > first) visit(first, ZoneCharacters(*line.zone, first, end - 1));
    first = std::max(first, end);
  };
  for (const WhiteMarkup& white : line.whites) {
    end_at(std::min(white.position, line.last_position + 1));
  }
  end_at(line.last_position + 1);
}

// What most letters of a code are like in one face. Without a height there are too few.
class UsualLetters {
 public:
  explicit UsualLetters(const DocPage& page);

  // The strokes of a letter in percent of the usual ones; 0 when it has no like.
  int32_t Compare(const DocChar& letter, Face face) const;

  // How far most letters are from that, in percent: far on worn pages.
  int32_t spread() const { return spread_; }

 private:
  int32_t spread_ = 0;
  std::array<std::array<Measure, 256>, kFaceCount> usual_ = {};
};

UsualLetters::UsualLetters(const DocPage& page) {
  constexpr size_t kFewest = 4;
  constexpr size_t kShortText = 150;  // letters: those of a poster are of many kinds
  constexpr size_t kRegular = 40;     // percent: of rare letters, half may stand in bold words
  std::array<std::array<EngineVector<Measure>, 256>, kFaceCount> letters;
  EngineVector<int32_t> distances;
  for (const DocZone& zone : page.zones) {
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      ForEachWord(*line, [&](int32_t /*first*/, std::span<const DocChar> word) {
        const Face face = FaceOf(*line, word);
        for (const DocChar& letter : word) {
          const Measure measure = MeasureLetter(letter);
          if (measure.weight > 0) letters[face][letter.code].push_back(measure);
        }
      });
    }
  }
  for (size_t face = 0; face < letters.size(); ++face) {
    size_t count = 0;
    for (const EngineVector<Measure>& measures : letters[face]) count += measures.size();
    if (count < kShortText) continue;
    for (size_t code = 0; code < letters[face].size(); ++code) {
      const EngineVector<Measure>& measures = letters[face][code];
      if (measures.size() < kFewest) continue;
      EngineVector<int32_t> values;
      for (const Measure& measure : measures) values.push_back(measure.height);
      const int32_t height = Median(values);
      values.clear();
      for (const Measure& measure : measures) {
        if (IsAsHigh(measure.height, height)) values.push_back(measure.weight);
      }
      const int32_t weight = Rank(values, kRegular);
      usual_[face][code] = {height, weight};
      for (const int32_t value : values) {
        distances.push_back(std::abs(value - weight) * 100 / weight);
      }
    }
  }
  if (!distances.empty()) spread_ = Median(distances);
}

int32_t UsualLetters::Compare(const DocChar& letter, Face face) const {
  const Measure& usual = usual_[face][letter.code];
  const Measure measure = usual.weight > 0 ? MeasureLetter(letter) : Measure{};
  if (measure.weight == 0 || !IsAsHigh(measure.height, usual.height)) return 0;
  return 100 * measure.weight / usual.weight;
}

// ---- Words ----

struct MeasuredWord {
  int32_t first = 0;
  int32_t letters = 0;  // that have their like
  int32_t weight = 0;   // that of their lighter half, in percent of the usual one
};

using MeasuredLine = EngineVector<MeasuredWord>;

// Strokes of a few pixels come out one wider or not, letter by letter. Bold words have no light
// ones.
int32_t LighterHalf(EngineVector<int32_t>& weights) {
  if (weights.empty()) return 0;
  const auto end = weights.begin() + std::ssize(weights) / 2 + 1;
  std::partial_sort(weights.begin(), end, weights.end());
  return std::accumulate(weights.begin(), end, 0) / static_cast<int32_t>(end - weights.begin());
}

MeasuredLine MeasureWords(const DocLine& line, const UsualLetters& usual) {
  MeasuredLine words;
  EngineVector<int32_t> weights;
  ForEachWord(line, [&](int32_t first, std::span<const DocChar> word) {
    const Face face = FaceOf(line, word);
    weights.clear();
    for (const DocChar& letter : word) {
      if (const int32_t weight = usual.Compare(letter, face)) weights.push_back(weight);
    }
    // A few letters of a headline may be as high as others in the text.
    if (2 * weights.size() < word.size()) weights.clear();
    words.push_back({first, static_cast<int32_t>(weights.size()), LighterHalf(weights)});
  });
  return words;
}

// Of most letters in these lines; 0 without letters.
int32_t CommonWeight(std::span<const MeasuredLine> lines) {
  EngineVector<int32_t> weights;
  for (const MeasuredLine& line : lines) {
    for (const MeasuredWord& word : line) {
      weights.insert(weights.end(), static_cast<size_t>(word.letters), word.weight);
    }
  }
  return weights.empty() ? 0 : Median(weights);
}

// How heavy a bold word is, in percent of the usual weight: halfway to those that the page has, and
// more than its wear makes of others.
int32_t BoldLimit(const EngineVector<EngineVector<MeasuredLine>>& zones, int32_t spread) {
  constexpr int32_t kSeveral = 3, kHeavy = 112, kLeast = 110, kMost = 118;
  constexpr int32_t kFarOff = 5;  // times the spread
  EngineVector<int32_t> heavy;
  for (const EngineVector<MeasuredLine>& lines : zones) {
    for (const MeasuredLine& line : lines) {
      for (const MeasuredWord& word : line) {
        if (word.letters >= kSeveral && word.weight >= kHeavy) heavy.push_back(word.weight);
      }
    }
  }
  const int32_t halfway = heavy.empty() ? kMost : std::midpoint(100, Median(heavy));
  return std::max(std::clamp(halfway, kLeast, kMost), 100 + kFarOff * spread);
}

// Words of few letters, and those that nearly reach the limit, are as bold as a neighbour.
void WeighLine(const MeasuredLine& words, int32_t limit, ZoneWeights& weights) {
  constexpr int32_t kFewLetters = 2, kNearly = 4;
  const auto is_sure = [&](size_t i) {
    return i < words.size() && words[i].weight >= limit && words[i].letters > kFewLetters;
  };
  for (size_t i = 0; i < words.size(); ++i) {
    const MeasuredWord& word = words[i];
    const bool is_beside_bold = (i > 0 && is_sure(i - 1)) || is_sure(i + 1);
    const bool is_nearly = word.letters == 0 || word.weight >= limit - kNearly;
    const bool is_bold = is_sure(i) || (is_beside_bold && is_nearly);
    weights.push_back({word.first, is_bold             ? Weight::kBold
                                   : word.letters == 0 ? Weight::kUnknown
                                                       : Weight::kRegular});
  }
}

}  // namespace

EngineVector<ZoneWeights> WeighWords(const DocPage& page) {
  EngineVector<EngineVector<MeasuredLine>> zones;
  EngineVector<ZoneWeights> weights;
  if (!PageHasPixels()) return weights;
  const UsualLetters usual(page);
  for (const DocZone& zone : page.zones) {
    EngineVector<MeasuredLine>& lines = zones.emplace_back();
    for (const DocLine* line = DocLineFirst(zone); line != nullptr; line = DocLineNext(*line)) {
      lines.push_back(MeasureWords(*line, usual));
    }
  }
  const int32_t limit = BoldLimit(zones, usual.spread());
  for (const EngineVector<MeasuredLine>& lines : zones) {
    ZoneWeights& zone = weights.emplace_back();
    for (size_t i = 0; i < lines.size(); ++i) {
      const size_t first = i > 0 ? i - 1 : 0, end = std::min(i + 2, lines.size());
      const std::span around(lines.data() + first, end - first);
      if (CommonWeight(around) < std::midpoint(100, limit)) WeighLine(lines[i], limit, zone);
    }
  }
  return weights;
}

}  // namespace dorvane
