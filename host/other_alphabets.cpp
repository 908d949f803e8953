/*
 * Puts lines from readings in other alphabets into a page that has been read in one code page. The
 * letters are first gathered into lines, and a line goes on only if it covers much the same area
 * as a line of the document. LetterCodes then shares out codes that the remaining text doesn't
 * use, and SetText replaces characters, gaps and events of the old line. Since new gaps come
 * without a number, the page's words are numbered afresh at the end.
 */
#include "host/other_alphabets.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/document/page_tokens.h"
#include "engine/output/text_encoding.h"
#include "engine/zones/page_record.h"
#include "host/plain_marks.h"
#include "host/unread_ink.h"

namespace dorvane {
namespace {

// The confidence is that of the document, which runs against that of LETTER: 1000 is no doubt, 0 a
// doubt of 100 or more.
struct Letter {
  char16_t code;
  int16_t confidence;
  Rect box;  // on the page, as the next
  int32_t baseline;
  bool begins_word;
};

struct Line {
  std::vector<Letter> letters;
  Rect box;
  bool is_hyphenated = false;  // the last word goes on in the next line
  DocLine* place = nullptr;    // what was read there
};

// Documents have dashes and quotes as they are printed.
char16_t PrintedLetter(const CLetterCont& letters, const LETTER& letter) {
  // The first alternative counts only as another shape of the same mark: its plain form must be
  // the letter's own code. An alternative that is a different reading is passed over.
  if (letter.alternative_count > 0) {
    const std::u16string_view printed = letters.Alternative(letter, 0);
    if (printed.size() == 1 && kPrintedMarks.find(printed[0]) != kPrintedMarks.npos &&
        PlainMark(printed[0]) == letter.code) {
      return printed[0];
    }
  }
  return letter.code;
}

std::vector<Line> LinesOf(CLetterCont& letters) {
  constexpr int kCertain = 100, kScale = 10;
  const PageOrigin& origin = CurrentPage().origin;
  std::vector<Line> lines;
  Line line;
  bool begins_word = true;
  int32_t count = 0;
  const LETTER* const first = letters.GetText(&count);
  for (const LETTER& letter : std::span(first, static_cast<size_t>(count))) {
    if (letter.code == u' ') {
      begins_word = true;
    } else {
      const int32_t right = letter.x + letter.width - 1, bottom = letter.y + letter.height - 1;
      // The flag for unverified letters shares the number with the doubt and has to go first. A
      // doubt of 37 gives 10 * (100 - 37) = 630.
      const int doubt = std::min(letter.confidence & ~kLetterUnverified, kCertain);
      const Rect box = origin.WithinPage({letter.x, letter.y, right, bottom});
      // The baseline is kept as a distance from the lower edge, so that it follows the box into
      // the page's coordinates.
      const int32_t below = letter.baseline - letter.y - letter.height;
      line.letters.push_back({.code = PrintedLetter(letters, letter),
                              .confidence = static_cast<int16_t>(kScale * (kCertain - doubt)),
                              .box = box,
                              .baseline = box.bottom + below,
                              .begins_word = begins_word});
      BoxUnion(line.box, box);
      begins_word = false;
    }
    if ((letter.flags & kLetterLineEnd) == 0 && &letter != first + count - 1) continue;
    // A hyphen divides a word if it ends the line right behind a letter. One with a space behind
    // it stays, and so does one that stands alone as a dash. The box of the line still includes
    // the hyphen that is taken off, as the line in the document was read with it.
    if (line.letters.size() > 1 && line.letters.back().code == u'-' && !begins_word) {
      line.is_hyphenated = !line.letters.back().begins_word;
      if (line.is_hyphenated) line.letters.pop_back();
    }
    if (!line.letters.empty()) lines.push_back(std::move(line));
    line = {};
    begins_word = true;
  }
  return lines;
}

// The line that has most of the ink, if it has hardly anything else.
DocLine* PlaceOf(const Line& line, DocPage& page) {
  // More than half of the width and of the height must be shared. PlaceOf asks this both ways, or
  // a short word would fit into a long line.
  const auto is_mostly_in = [](const Rect& inner, const Rect& outer) {
    const int64_t width = std::min(inner.right, outer.right) - std::max(inner.left, outer.left);
    const int64_t height = std::min(inner.bottom, outer.bottom) - std::max(inner.top, outer.top);
    return width > 0 && height > 0 && 2 * width > inner.Across() && 2 * height > inner.Down();
  };
  for (DocZone& zone : page.zones) {
    for (DocLine& place : zone.lines) {
      const Rect box = LineBox(place);
      if (!box.IsEmpty() && is_mostly_in(box, line.box) && is_mostly_in(line.box, box)) {
        return &place;
      }
    }
  }
  return nullptr;
}

// ---- Codes ----

// By the order of the alphabets in Unicode.
bool IsCapital(char16_t letter) {
  if (letter >= 0x400) return letter < 0x430;                     // Cyrillic
  if (letter >= 0x370) return letter < 0x3AC && letter != 0x390;  // Greek
  if (letter < 0x100) return letter < 0xDF;                       // Latin, and the next
  // In these ranges capitals have odd numbers, as U+017B with its small letter U+017C; in the rest
  // of the block they are even, as U+0104 with U+0105.
  if (letter > 0x178 || (letter > 0x138 && letter < 0x149)) return letter % 2 == 1;
  return letter % 2 == 0;
}

constexpr char16_t kUnknownCharacter = u'\xFFFD';

// The codes for the letters of all lines on a page.
class LetterCodes {
 public:
  // `lines` are replaced.
  LetterCodes(DocPage& page, const std::vector<Line>& lines) : page_(page) {
    for (DocZone& zone : page.zones) {
      for (const DocLine& line : zone.lines) {
        // Text that is about to be replaced, or is deleted, keeps no code from being given away.
        if (line.IsDeleted() || std::ranges::count(lines, &line, &Line::place) > 0) continue;
        for (const DocChar& character : LineCharacters(line)) is_used_[character.code] = true;
      }
    }
    const TextEncoding encoding = EncodingOf(page);
    letters_ = encoding.letters;
    // Letters that the code page has already are reserved for the whole page beforehand. Otherwise
    // a new letter in the first line could take the code that a later line needs.
    for (const Line& line : lines) {
      for (const Letter& letter : line.letters) {
        const auto known = std::ranges::find(letters_, letter.code);
        if (known != letters_.end()) is_used_[static_cast<size_t>(known - letters_.begin())] = true;
      }
    }
  }

  // kUnrecognisedCode when there is none left.
  uint8_t CodeOf(char16_t letter) {
    if (const auto known = std::ranges::find(letters_, letter); known != letters_.end()) {
      return static_cast<uint8_t>(known - letters_.begin());
    }
    if (letter == kUnknownCharacter) return kUnrecognisedCode;
    const uint32_t wanted = IsCapital(letter) ? kCapital : kSmallLetter;
    // A free code of the same case comes first, then one of a letter of either case, then whatever
    // is free, so that tests of a code's class go wrong as seldom as possible. Codes below 0x80
    // are never given away.
    for (const uint32_t mask : {wanted, uint32_t{kLetterClass}, uint32_t{0}}) {
      for (size_t code = 0x80; code < letters_.size(); ++code) {
        if (!IsFree(code) || (mask != 0 && !CharClassTest(static_cast<int>(code), mask))) continue;
        is_used_[code] = true;
        // Noted twice: in the page for whoever writes it, and here so that the same letter gets
        // the same code next time.
        letters_[code] = page_.other_letters[code] = letter;
        return static_cast<uint8_t>(code);
      }
    }
    return kUnrecognisedCode;
  }

 private:
  // Marks mean something to writers, even on other pages.
  bool IsFree(size_t code) const {
    constexpr char16_t kFirstLetter = 0xC0, kFirstMark = 0x2000;
    const char16_t letter = letters_[code];
    return !is_used_[code] && (letter == 0 || (letter >= kFirstLetter && letter < kFirstMark));
  }

  DocPage& page_;
  std::array<bool, 256> is_used_ = {};
  std::array<char16_t, 256> letters_;
};

// ---- Lines ----

DocWord WordFrom(std::span<const Letter> letters) {
  // `letters` starts at the word and may run on to the end of the line; the next letter that
  // begins a word ends it. It must not be empty. The least certain letter decides for the word.
  DocWord word;
  word.confidence = letters.front().confidence;
  word.baseline = letters.front().baseline;
  for (const Letter& letter : letters) {
    if (&letter != letters.data() && letter.begins_word) break;
    word.confidence = std::min<int32_t>(word.confidence, letter.confidence);
    BoxUnion(word.box, letter.box);
  }
  return word;
}

void SetText(const Line& line, LetterCodes& codes) {
  DocLine& place = *line.place;
  const int32_t start = place.first_position;
  EngineVector<DocChar> characters;
  for (const Letter& letter : line.letters) {
    characters.push_back({letter.confidence, codes.CodeOf(letter.code), letter.box, true});
  }
  ReplaceCharacters(*place.zone, start, place.CharCount(), characters);

  // The old gaps and events belong to the characters just replaced, and their positions would be
  // wrong for the new ones.
  place.whites.Clear(WhiteMarkupFree);
  while (!place.events.IsEmpty()) LineAttrRemove(place, place.events.first);
  const std::span<const Letter> letters(line.letters);
  place.first_word = WordFrom(letters);
  // The first word is held by the line itself; each later one hangs on the gap before it.
  for (size_t i = 1; i < letters.size(); ++i) {
    if (!letters[i].begins_word) continue;
    WhiteMarkup& white = *WhiteMarkupNew(place);
    white.start = TenthMmFromX(letters[i - 1].box.right);
    // Boxes of neighbours may overlap; the gap is then empty rather than negative.
    white.end = std::max(TenthMmFromX(letters[i].box.left), white.start);
    white.position = start + static_cast<int32_t>(i);
    white.word = WordFrom(letters.subspan(i));
  }
  if (line.is_hyphenated) LineAttrNew(place, 'H', place.last_position + 1);
}

// A line's number is that of its first word, and its gaps count on from there: a line with two
// gaps takes 0, 1 and 2, the next starts at 3.
void NumberWords(DocPage& page) {
  int32_t sequence = 0;
  for (DocZone& zone : page.zones) {
    for (DocLine& line : zone.lines) {
      line.sequence = sequence++;
      for (WhiteMarkup& white : line.whites) white.sequence = sequence++;
    }
  }
}

}  // namespace

void TakeLinesOfOtherAlphabets(CLetterCont& letters, DocPage& page) {
  std::vector<Line> lines = LinesOf(letters);
  for (Line& line : lines) line.place = PlaceOf(line, page);
  std::erase_if(lines, [](const Line& line) { return line.place == nullptr; });
  if (lines.empty()) return;
  // Needs the places of all lines, and the old text still in them, to tell which codes are in use.
  // So it comes before the first SetText.
  LetterCodes codes(page, lines);
  for (const Line& line : lines) SetText(line, codes);
  NumberWords(page);
}

}  // namespace dorvane
