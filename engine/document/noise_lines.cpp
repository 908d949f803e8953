#include "engine/document/noise_lines.h"

#include <algorithm>
#include <bitset>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <string>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/number_characters.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"

namespace dorvane {
namespace {

bool IsStroke(uint8_t code) {
  constexpr std::string_view kStrokes = "I1il|!";
  return kStrokes.find(static_cast<char>(code)) != std::string_view::npos;
}

// What speaks for a line: how sure its characters are, in percent, and a sure word above all.
class LineProof {
 public:
  explicit LineProof(const DocLine& line) {
    const WhiteMarkup* white = line.whites.first;
    for (int32_t position = line.first_position; position <= line.last_position; ++position) {
      while (white != nullptr && white->position < position) white = white->next;
      if (white != nullptr && white->position == position) {
        EndWord();
        EndMaskedNumber();
      }
      Add(line.zone->characters[static_cast<size_t>(position)]);
    }
    EndWord();
    EndMaskedNumber();
    for (const WhiteMarkup& gap : line.whites) leaders_ += gap.HasLeader();
  }

  bool IsSure() const { return has_sure_word_ || (count_ > 1 && has_shape_ && IsFair()); }

  // Short lines are often in doubt, like "* * *" and "£5". Among others they stay.
  bool IsText(bool is_among_text) const {
    if (leaders_ >= 2 && !has_shape_) return false;  // a dotted frame
    const bool ends_listing = is_among_text && first_code_ == '}';
    if (count_ <= kSplinters && digits_ == 0 && !ends_listing && !IsFair()) {
      return false;
    }
    if (count_ < kFew) {
      constexpr int64_t kHardly = 20;
      return is_among_text || digits_ > 0 || sureness_ >= kHardly * count_;
    }
    if (count_ >= kMany && 2 * repeated_ > count_) return false;  // zigzags, waves, plaits
    if (StandsInRow() || IsNumber()) return true;
    constexpr int64_t kFairLetters = 35, kFairWithoutStrokes = 20;
    if (is_row_ || has_masked_number_ || has_sure_word_ || IsFair()) return true;
    const int32_t count = CountWithoutBlanks();
    return of_letters_ >= kFairLetters * count &&
           (count < kMany || of_letters_ - of_strokes_ >= kFairWithoutStrokes * count);
  }

 private:
  static constexpr int64_t kFair = 60;      // percent
  static constexpr int32_t kSplinters = 2;  // what dust, creases and rules leave behind
  static constexpr int32_t kFew = 5;        // "- 8 -" is the number of a page
  static constexpr int32_t kMany = 12;
  static constexpr int32_t kLongWord = 3;

  // Blanks to be filled in say nothing of the sums beside them, "61 + 10 = ____". Elsewhere
  // underscores speak for the rules of a drawing.
  int32_t CountWithoutBlanks() const {
    const int32_t text = count_ - underscores_;
    return text >= kFew && digits_ > 0 ? text : count_;
  }
  bool IsFair() const { return sureness_ >= kFair * CountWithoutBlanks(); }

  // Letters of a faint or worn line stand on its baseline, however badly they are read. What is
  // read in drawings stands at all heights or is mostly marks, and a pattern has few different
  // letters.
  bool StandsInRow() const {
    constexpr int32_t kFewestLetters = 6, kManyCodes = 10;
    const auto codes = static_cast<int32_t>(codes_.count());
    return letters_ >= kFewestLetters && 3 * letters_ >= 2 * count_ &&
           20 * level_ >= 17 * (letters_ - 1) && (2 * codes >= letters_ || codes >= kManyCodes);
  }

  // The ones of "11:10-11:55" look like any stroke, and are in doubt.
  bool IsNumber() const {
    const int32_t figures = letters_ - strokes_;
    return digits_ == letters_ && figures >= kLongWord &&
           of_letters_ - of_strokes_ >= kFair * figures;
  }

  void AddToRow(const DocChar& letter) {
    const int32_t height = std::max(letter.box.Height(), latest_box_.Height());
    level_ += letters_ > 0 && 8 * std::abs(letter.box.bottom - latest_box_.bottom) <= height;
    latest_box_ = letter.box;
    ++letters_;
    codes_.set(letter.code);
  }

  void Add(const DocChar& character) {
    constexpr int kNone = 80, kSure = 810, kHalfSure = 50;
    const int sureness =
        100 * (std::clamp<int>(character.confidence, kNone, kSure) - kNone) / (kSure - kNone);
    is_row_ &= count_ == 0 || character.code == first_code_;  // "*****" parts paragraphs
    if (count_++ == 0) first_code_ = character.code;
    sureness_ += sureness;
    underscores_ += character.code == '_';
    const bool is_placeholder = character.code == 'X' || character.code == 'x';
    repeated_ += character.code == latest_code_ && !is_placeholder &&
                 CharClassTest(character.code, kLetterClass);
    latest_code_ = character.code;
    if (character.code == '*' || !masked_.empty()) masked_ += static_cast<char>(character.code);
    if (!CharClassTest(character.code, kLetterOrDigit)) {
      if (!is_number_ || (character.code != '.' && character.code != ',')) EndWord();
      return;
    }
    AddToRow(character);
    const bool is_stroke = IsStroke(character.code);
    is_number_ = CharClassTest(character.code, kDigit);
    digits_ += is_number_;
    of_letters_ += sureness;
    if (is_stroke) {
      of_strokes_ += sureness;
      ++strokes_;
    }
    ++word_letters_;
    word_has_shape_ |= !is_stroke;
    has_shape_ |= !is_stroke;
    word_is_sure_ &= sureness >= kHalfSure;
  }

  void EndWord() {
    has_sure_word_ |= word_letters_ >= kLongWord && word_has_shape_ && word_is_sure_;
    word_letters_ = 0;
    word_has_shape_ = false;
    word_is_sure_ = true;
    is_number_ = false;
  }

  // Blanks may part its stars: "**** **** **** 1234".
  void EndMaskedNumber() {
    has_masked_number_ |= CountMasked(masked_) > 0;
    if (masked_.find_first_not_of('*') != masked_.npos) masked_.clear();
  }

  int64_t sureness_ = 0, of_letters_ = 0, of_strokes_ = 0;
  int32_t count_ = 0, underscores_ = 0, word_letters_ = 0, leaders_ = 0;
  int32_t repeated_ = 0;              // letters that are like the one before
  int32_t letters_ = 0, level_ = 0;   // and digits; those on the baseline of the one before
  int32_t digits_ = 0, strokes_ = 0;  // among them
  Rect latest_box_;
  std::bitset<256> codes_;  // of letters and digits
  std::string masked_;      // from a star to a blank
  uint8_t first_code_ = 0, latest_code_ = 0;
  bool is_row_ = true, has_sure_word_ = false, has_shape_ = false;
  bool has_masked_number_ = false;
  bool word_has_shape_ = false, word_is_sure_ = true;
  bool is_number_ = false;  // so far: a point doesn't end that
};

// As high as letters are, unlike other marks.
bool IsTall(const DocChar& character) {
  return CharClassTest(character.code, kLetterOrDigit) || CharIsBracket(character.code);
}

// In one row of a table, a cell that's hard to read is as much text as the others. Most of its
// characters stand as high and as low as well-read ones; a rule below it may read as underscores.
bool StandsInRowOf(const DocLine& line, const DocLine& text) {
  constexpr int64_t kFewest = 3;
  constexpr int kFair = 400;
  const std::span<const DocChar> fellows =
      ZoneCharacters(*text.zone, text.first_position, text.last_position);
  const std::span<const DocChar> characters =
      ZoneCharacters(*line.zone, line.first_position, line.last_position);
  const int64_t in_row = std::ranges::count_if(characters, [&](const DocChar& character) {
    return IsTall(character) && std::ranges::any_of(fellows, [&](const DocChar& fellow) {
             return IsTall(fellow) && fellow.confidence >= kFair &&
                    StandAlike(character.box, fellow.box, fellow.box.Height() / 4);
           });
  });
  const int64_t underscores = std::ranges::count(characters, '_', &DocChar::code);
  return in_row >= kFewest && 2 * in_row > std::ssize(characters) - underscores;
}

}  // namespace

void DropNoiseLines() {
  EngineVector<const DocLine*> text;
  EngineVector<DocLine*> noise;
  for (DocZone& zone : CurrentDocument().page.zones) {
    bool has_text = false;
    for (const DocLine& line : zone.lines) {
      has_text |= !line.IsDeleted() && LineProof(line).IsSure();
    }
    for (DocLine& line : zone.lines) {
      if (line.IsDeleted()) continue;
      if (LineProof(line).IsText(has_text)) {
        text.push_back(&line);
      } else {
        noise.push_back(&line);
      }
    }
  }
  for (DocLine* const line : noise) {
    const auto is_row = [line](const DocLine* other) { return StandsInRowOf(*line, *other); };
    if (std::ranges::none_of(text, is_row)) line->first_position = line->last_position = -1;
  }
}

}  // namespace dorvane
