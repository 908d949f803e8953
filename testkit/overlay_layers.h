// Layers of an Overlay: what the engine found on a page, drawn over the page.
//
//   Overlay picture(page.image, line_box, 4);
//   DrawFragments(picture, line.fragments);
//   DrawReadings(picture, word.letters, 3);
//   picture.WritePng("line.png");
//
// A program that draws them links the folder of the engine that made the records.
#ifndef DORVANE_TESTKIT_OVERLAY_LAYERS_H_
#define DORVANE_TESTKIT_OVERLAY_LAYERS_H_

#include <string>
#include <string_view>

#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/fragments/fragment_containers.h"
#include "engine/fragments/fragment_shape.h"
#include "engine/lines/line_record.h"
#include "testkit/overlay.h"
#include "testkit/utf8.h"

namespace dorvane::testkit {

// Colours the ink of each fragment, neighbours in the list differently: letters that touch, and
// those that fell apart, show at once. A fragment that has lost its shape is a box.
void DrawFragments(Overlay& picture, const FragmentContainer auto& fragments) {
  constexpr Colour kColours[] = {kRed, kBlue, kGreen, kOrange, kPurple};
  size_t next = 0;
  for (const SmartFragmentPointer& fragment : fragments) {
    const Colour colour = kColours[next++ % std::size(kColours)];
    const RunShape& shape = FragmentGetShape(*fragment);
    if (shape.IsEmpty()) picture.Box(fragment->box, colour);
    for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
      for (const ShapeRun& run : shape.Row(y)) picture.Fill({run.first, y, run.last, y}, colour);
    }
  }
}

// Colours the text of each line, draws its baseline and mean line, and stands a bar before each of
// its words. What is only attached to a line is boxed.
inline void DrawLines(Overlay& picture, const ZoneLineList& lines) {
  constexpr Colour kColours[] = {kBlue, kOrange, kGreen, kPurple};
  size_t next = 0;
  for (const LineRecord& line : lines) {
    const Colour colour = kColours[next++ % std::size(kColours)];
    for (const SmartFragmentPointer& fragment : line.main) {
      const RunShape& shape = FragmentGetShape(*fragment);
      for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
        for (const ShapeRun& run : shape.Row(y)) picture.Fill({run.first, y, run.last, y}, colour);
      }
    }
    const LineReferences& references = line.references;
    for (const int32_t row : {references.baseline, references.baseline - references.x_height}) {
      picture.Line(line.box.left, row, line.box.right, row, kRed);
    }
    for (const auto& start : line.word_starts) {
      const double x = (*start)->box.left - 3;
      picture.Line(x, line.box.top, x, line.box.bottom, kRed);
    }
    for (const FragmentList* attached : {&line.secondary, &line.marks, &line.rules}) {
      for (const SmartFragmentPointer& fragment : *attached) picture.Box(fragment->box, colour);
    }
  }
}

// What a reading looks like in print, as the current character set has it.
inline std::string ReadingToUtf8(std::string_view text) {
  const CharacterSet* set = CurrentCharacterSet();
  std::string result;
  for (const char character : text) {
    const auto code = static_cast<uint8_t>(character);
    const char32_t known = set != nullptr ? set->chars[code].unicode : 0;
    AppendUtf8(result, known != 0 ? known : code >= 0x20 && code < 0x7F ? code : U'\uFFFD');
  }
  return result;
}

// Boxes a letter and all to its right, and writes their best readings above them, the first one
// lowest. Green letters are read with confidence, orange ones in doubt, red ones not at all.
inline void DrawReadings(Overlay& picture, const Letter* letter, int most_readings = 1) {
  constexpr int kSure = kFullConfidence / 2;
  for (; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    const Colour colour = guess == nullptr ? kRed : guess->confidence < kSure ? kOrange : kGreen;
    picture.Box(letter->box, colour);
    double y = letter->box.top;
    for (int i = 0; i < most_readings && guess != nullptr; ++i, guess = guess->next) {
      picture.Label(letter->box.left, y, ReadingToUtf8(guess->Text()), colour);
      y -= picture.LabelSpacing();
    }
  }
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_OVERLAY_LAYERS_H_
