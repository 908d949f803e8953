#include "engine/words/settle/roman_numbers.h"

#include <string>
#include <string_view>

#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// Takes one decimal place from the front of the number: "IX", "IV", or a V with up to three I.
void SkipPlace(char one, char five, char ten, std::string_view& number) {
  for (const char larger : {ten, five}) {
    if (number.starts_with(std::string{one, larger})) {
      number.remove_prefix(2);
      return;
    }
  }
  if (number.starts_with(five)) number.remove_prefix(1);
  for (int i = 0; i < 3 && number.starts_with(one); ++i) number.remove_prefix(1);
}

bool IsRomanNumber(std::string_view text) {
  constexpr char kNone = 0;
  std::string_view rest = text;
  SkipPlace('M', kNone, kNone, rest);
  SkipPlace('C', 'D', 'M', rest);
  SkipPlace('X', 'L', 'C', rest);
  SkipPlace('I', 'V', 'X', rest);
  return !text.empty() && rest.empty();
}

// Two strokes whose serifs touch look like an H, but no bar joins their middles.
bool IsHWithoutBar(const Letter& letter) {
  if (letter.Text() != "H" || !letter.HasInk()) return false;
  ByteMap scratch;
  const ByteMap& glyph = LetterGlyph(letter, scratch);
  for (int y = glyph.height / 3; y < 2 * glyph.height / 3; ++y) {
    if (glyph.Row(y)[glyph.width / 2] != 0) return false;
  }
  return true;
}

// What the letter is in a Roman number; empty when it can't stand in one.
std::string_view RomanReading(const Letter& letter) {
  constexpr std::string_view kStrokes = "I1l|", kOthers = "VXLCDM";
  const std::string_view text = letter.Text();
  if (IsHWithoutBar(letter) || text == "ll" || text == "11" || text == "II") return "II";
  if (text.size() != 1) return {};
  if (kStrokes.find(text) != kStrokes.npos) return "I";
  return kOthers.find(text) != kOthers.npos ? text : std::string_view();
}

// The number between the word's marks; empty when it is none.
std::string RomanNumberOf(const WordChunk& word) {
  std::string number;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (IsMarkOfNumbers(*letter)) continue;
    const std::string_view reading = RomanReading(*letter);
    if (reading.empty()) return {};
    number += reading;
  }
  return IsRomanNumber(number) ? number : std::string();
}

// The initial of "H. G. Wells" may have lost its bar, but then it's in two pieces.
bool HasTouchingPair(const WordChunk& word, const std::string& number) {
  const Letter* letter = word.letters;
  while (letter != nullptr && !IsHWithoutBar(*letter)) letter = letter->next;
  return letter != nullptr && (number.size() > 2 || letter->piece_count == 1);
}

}  // namespace

void PartTouchingStrokes(WordChunk& word) {
  const std::string number = RomanNumberOf(word);
  if (number.size() < 2 || !HasTouchingPair(word, number)) return;
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const std::string reading(RomanReading(*letter));
    if (reading.empty() || letter->Text() == reading) continue;
    LetterReadAs(*letter, reading, kFromVerification);
  }
}

}  // namespace dorvane
