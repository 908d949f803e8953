#include "engine/document/lone_marks.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <span>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

struct PlacedWord {
  std::span<const DocChar> Characters() const { return ZoneCharacters(*line->zone, first, last); }

  DocLine* line = nullptr;
  int32_t first = 0, last = -1;  // positions
  Rect box;
  bool is_mark = false;  // it may be dust
  bool is_text = false;  // surely
};

// Also two specks side by side.
bool MayBeDust(std::span<const DocChar> characters) {
  static constexpr std::string_view kMarks = "'`*+.,~^-\"|";
  const auto is_mark = [](const DocChar& character) {
    const uint8_t code = character.code;
    return code == kBulletMark || code == kMiddleDot || code == kDegreeSign ||
           code == kOpeningSingleQuote || code == kClosingSingleQuote ||
           code == kUnrecognisedCode || kMarks.find(static_cast<char>(code)) != kMarks.npos;
  };
  return characters.size() <= 2 && std::ranges::all_of(characters, is_mark);
}

int64_t CountLetters(std::span<const DocChar> characters) {
  return std::ranges::count_if(characters, [](const DocChar& character) {
    return CharClassTest(character.code, kLetterOrDigit);
  });
}

bool IsUnsure(std::span<const DocChar> characters) {
  constexpr int kUnsure = 200;
  return std::ranges::all_of(
      characters, [](const DocChar& character) { return character.confidence < kUnsure; });
}

// What a pen, a staple or the rim of a hole leaves is read as strokes, maybe with a letter: a tick
// is "V/". Of letters with other marks there are "I." and "a)".
bool MayBeScrawl(std::span<const DocChar> characters) {
  static constexpr std::string_view kStrokes = "/\\|<`^~_={}", kMarks = "()[]'\".,:;%";
  constexpr size_t kLongest = 3;
  size_t strokes = 0, marks = 0, letters = 0;
  for (const DocChar& character : characters) {
    const char code = static_cast<char>(character.code);
    strokes += character.code == kUnrecognisedCode || kStrokes.find(code) != kStrokes.npos;
    marks += kMarks.find(code) != kMarks.npos;
    letters += CharClassTest(character.code, kLetterOrDigit);
  }
  return characters.size() <= kLongest && strokes + marks + letters == characters.size() &&
         (letters == 0 || (letters == 1 && strokes > 0));
}

// The rim of a hole.
bool MayBeRing(std::span<const DocChar> characters) {
  static constexpr std::string_view kRings = "O0CcoQGD";
  return characters.size() == 1 &&
         kRings.find(static_cast<char>(characters.front().code)) != kRings.npos;
}

// All words that have a place on the page.
class PageOfMarks {
 public:
  explicit PageOfMarks(DocPage& page) {
    EngineVector<int32_t> heights;
    for (DocZone& zone : page.zones) {
      for (DocLine& line : zone.lines) {
        if (!line.IsDeleted()) AddWords(line);
      }
      for (const DocChar& character : zone.characters) {
        if (CharClassTest(character.code, kLetterOrDigit)) {
          heights.push_back(character.box.Height());
        }
      }
    }
    if (!heights.empty()) height_ = Median(heights);
    for (const PlacedWord& word : words_) {
      if (!word.is_text) continue;
      BoxUnion(text_, word.box);
      ++words_of_text_;
    }
  }

  EngineVector<PlacedWord> FindDust() const {
    EngineVector<PlacedWord> dust;
    if (height_ == 0) return dust;
    std::ranges::copy_if(words_, std::back_inserter(dust), [this](const PlacedWord& word) {
      if (AreTypedDots(word)) return false;
      return IsStray(word) ||
             (word.is_mark && (IsHole(word) || (IsSmall(word) && StandsApart(word) &&
                                                !HasFellow(word) && !IsDashInColumn(word))));
    });
    return dust;
  }

 private:
  void AddWords(DocLine& line) {
    int32_t first = line.first_position;
    for (const WhiteMarkup& white : line.whites) {
      AddWord(line, first, white.position - 1);
      first = white.position;
    }
    AddWord(line, first, line.last_position);
  }

  void AddWord(DocLine& line, int32_t first, int32_t last) {
    if (first > last) return;
    PlacedWord word = {.line = &line, .first = first, .last = last, .box = {}};
    for (const DocChar& character : word.Characters()) BoxUnion(word.box, character.box);
    word.is_mark = MayBeDust(word.Characters());
    word.is_text = CountLetters(word.Characters()) > 1 && !IsUnsure(word.Characters());
    words_.push_back(word);
  }

  // "git add .", "cd ..": one typed place behind a word.
  bool AreTypedDots(const PlacedWord& mark) const {
    constexpr int32_t kMicronsInInch = 25'400;
    const auto is_dot = [](const DocChar& character) { return character.code == '.'; };
    if (!std::ranges::all_of(mark.Characters(), is_dot)) return false;
    return std::ranges::any_of(words_, [&](const PlacedWord& word) {
      const int32_t gap = mark.box.left - word.box.right;
      if (word.line != mark.line || gap <= 0) return false;
      const DocFont& font = DocFontOrDefault(FontAtPosition(*word.line->zone, word.first));
      const int32_t place = font.char_width * CurrentDocument().page.x_resolution / kMicronsInInch;
      return font.pitch != DocFont::kProportional && gap < 2 * place;
    });
  }

  // That of a punch is larger than any mark.
  bool IsHole(const PlacedWord& word) const {
    return word.Characters().front().code == kBulletMark &&
           2 * std::min(word.box.Width(), word.box.Height()) > 3 * height_;
  }

  bool IsSmall(const PlacedWord& word) const {
    return 5 * std::max(word.box.Width(), word.box.Height()) <= 2 * height_;
  }

  // It lies around all of the text, where scrawls, holes and stains are, and no letters are
  // missing.
  bool IsStray(const PlacedWord& word) const {
    constexpr int32_t kFewestWords = 8, kNextLine = 4;  // heights
    if (words_of_text_ < kFewestWords) return false;
    const int32_t x = word.box.MiddleX(), y = word.box.MiddleY();
    const int32_t beside = std::max(text_.left - x, x - text_.right);
    const int32_t above = std::max(text_.top - y, y - text_.bottom);
    if (3 * std::max(beside, above) < height_) return false;
    const std::span<const DocChar> characters = word.Characters();
    // The line next to the text may be a brace or a row of dots.
    const bool may_be_line = beside <= 0 && above <= kNextLine * height_;
    const bool may_be_scrawl = !may_be_line && MayBeScrawl(characters);
    if (may_be_scrawl && x < text_.left) return true;
    if (may_be_scrawl && IsCellOfTicks(word)) return false;
    if (IsBesideWord(word)) return false;
    // A heading may have white between its letters.
    if (may_be_scrawl || (beside > above && IsUnsure(characters))) return true;
    if (MayBeRing(characters)) return 2 * word.box.Height() > 3 * height_ && !IsAmongLetters(word);
    const bool is_bullet = characters.size() == 1 && characters.front().code == kBulletMark;
    return is_bullet && above > 2 * height_ && !HasFellow(word);
  }

  // As a slash is at the end of a line, and an initial at the beginning of several. The blanks of a
  // typewriter are wide.
  bool IsBesideWord(const PlacedWord& mark) const {
    return std::ranges::any_of(words_, [&](const PlacedWord& word) {
      const int32_t row = word.box.MiddleY();
      const int32_t gap = std::max(word.box.left - mark.box.right, mark.box.left - word.box.right);
      return &word != &mark && word.is_text && mark.box.top < row && row < mark.box.bottom &&
             gap < 2 * height_;
    });
  }

  // No other text is near. Before a word, where bullets stand, there may be one behind what is
  // smaller than these.
  bool StandsApart(const PlacedWord& mark) const {
    const int32_t reach = height_ + height_ / 4, slack = height_ / 3;
    const bool is_tiny = 10 * std::max(mark.box.Width(), mark.box.Height()) <= 3 * height_;
    const int32_t reach_behind = is_tiny ? slack : reach;
    const int32_t row = mark.box.MiddleY();
    return std::ranges::none_of(words_, [&](const PlacedWord& word) {
      return &word != &mark && !word.is_mark && word.box.top - slack < row &&
             row < word.box.bottom + slack && word.box.left - mark.box.right < reach_behind &&
             mark.box.left - word.box.right < reach;
    });
  }

  static bool AreAlike(int32_t size, int32_t other) {
    return std::abs(size - other) <= std::max(1, size / 5);
  }

  // In one row or column.
  bool AreAligned(const PlacedWord& mark, const PlacedWord& other) const {
    const int32_t near = height_ / 3;
    return &other != &mark && (std::abs(other.box.MiddleY() - mark.box.MiddleY()) <= near ||
                               std::abs(other.box.MiddleX() - mark.box.MiddleX()) <= near);
  }

  static bool AreFellows(const PlacedWord& mark, const PlacedWord& other) {
    return other.Characters().front().code == mark.Characters().front().code &&
           AreAlike(mark.box.Width(), other.box.Width()) &&
           AreAlike(mark.box.Height(), other.box.Height());
  }

  // One of the same reading and size in its column or its row.
  bool HasFellow(const PlacedWord& mark) const {
    return std::ranges::any_of(words_, [&](const PlacedWord& other) {
      return other.is_mark && AreAligned(mark, other) && AreFellows(mark, other);
    });
  }

  // The last columns of a table may hold nothing but ticks. Some of its rows have others among the
  // text, as those that a pen has set in the margin don't.
  bool IsCellOfTicks(const PlacedWord& mark) const {
    const auto has_fellow_in_row = [this](const PlacedWord& tick) {
      return std::ranges::any_of(words_, [&](const PlacedWord& other) {
        return std::abs(other.box.MiddleY() - tick.box.MiddleY()) <= height_ / 2 &&
               other.box.right < text_.right && &other != &tick && AreFellows(tick, other);
      });
    };
    return has_fellow_in_row(mark) || std::ranges::any_of(words_, [&](const PlacedWord& other) {
             return AreAligned(mark, other) && AreFellows(mark, other) && has_fellow_in_row(other);
           });
  }

  // As "C" is in an index, below "A" and "B". Holes have only other holes.
  bool IsAmongLetters(const PlacedWord& letter) const {
    return std::ranges::any_of(words_, [&](const PlacedWord& other) {
      return AreAligned(letter, other) && CountLetters(other.Characters()) > 0 &&
             !MayBeRing(other.Characters()) && AreAlike(letter.box.Height(), other.box.Height());
    });
  }

  // "-" may be the only one among the figures of its column, set as they are.
  bool IsDashInColumn(const PlacedWord& mark) const {
    constexpr int kFewestCells = 2, kReach = 6;  // in heights of letters
    if (mark.Characters().front().code != '-' || mark.box.Width() <= mark.box.Height()) {
      return false;
    }
    const int32_t slack = height_ / 6;
    const auto is_cell = [&](const PlacedWord& word) {
      const bool is_aligned = std::abs(word.box.left - mark.box.left) <= slack ||
                              std::abs(word.box.MiddleX() - mark.box.MiddleX()) <= slack ||
                              std::abs(word.box.right - mark.box.right) <= slack;
      const int32_t apart = std::abs(word.box.MiddleY() - mark.box.MiddleY());
      return is_aligned && apart <= kReach * height_ && !word.is_mark && StandsApart(word);
    };
    return std::ranges::count_if(words_, is_cell) >= kFewestCells;
  }

  EngineVector<PlacedWord> words_;
  int32_t height_ = 0;  // of most letters
  Rect text_;           // around all words of more than one letter
  int32_t words_of_text_ = 0;
};

// The blanks on both sides of a word become one.
void RemoveWord(const PlacedWord& word) {
  DocLine& line = *word.line;
  if (word.first == line.first_position && word.last == line.last_position) {
    line.first_position = line.last_position = -1;
    return;
  }
  WhiteMarkup *before = nullptr, *behind = nullptr;
  for (WhiteMarkup& white : line.whites) {
    if (white.position == word.first) before = &white;
    if (white.position == word.last + 1) behind = &white;
  }
  if (before != nullptr && behind != nullptr) {
    before->end = behind->end;
    before->word = behind->word;
  } else if (behind != nullptr) {
    line.left = line.true_left = behind->end;
    line.first_word = behind->word;
  } else if (before != nullptr) {
    line.right = line.true_right = before->start;
  }
  WhiteMarkup* const needless = behind != nullptr ? behind : before;
  if (needless != nullptr) {
    line.whites.Remove(needless);
    WhiteMarkupFree(needless);
  }
  ReplaceCharacters(*line.zone, word.first, word.last - word.first + 1, {});
}

}  // namespace

void DropLoneMarks() {
  EngineVector<PlacedWord> dust = PageOfMarks(CurrentDocument().page).FindDust();
  // From the end, as places behind a word move.
  std::ranges::sort(dust, std::greater(), &PlacedWord::first);
  std::ranges::for_each(dust, RemoveWord);
}

}  // namespace dorvane
