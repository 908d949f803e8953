/*
 * Turns the engine's VELD text into the host's letters. The text is parsed into zones of boxes,
 * and LetterMaker walks these in order, gathering letters, spaces, leader dots and hyphens in one
 * list, with positions on the image that was read. Only when the list is complete are the letters
 * moved to the host's image and handed to the container, because later boxes still change the
 * flags of earlier letters. Leaders, and hyphens if so set, are looked for in the image's ink, so
 * its data must stay open throughout.
 */
#include "host/veld_letters.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <vector>

#include "engine/classify/romanian.h"
#include "engine/classify/vietnamese.h"
#include "engine/zones/page_record.h"
#include "host/customisation.h"
#include "host/host_log.h"
#include "host/ink_marks.h"
#include "host/language_setup.h"
#include "host/paragraphs.h"
#include "host/plain_marks.h"
#include "host/streams.h"
#include "host/veld_parser.h"
#include "host/vietnamese_capitals.h"
#include "host/zones.h"

namespace dorvane {
namespace {

constexpr char16_t kUnknownCharacter = u'\xFFFD';
constexpr uint8_t kUnknownConfidence = 255;
constexpr uint8_t kNotEqual = 16;  // which other hosts don't know
constexpr uint8_t kLeaderConfidence = 20;
constexpr int32_t kHeightWithoutFont = 64;  // in 1/10 mm

// Keeps a coordinate from wrapping round in 16 bits: -3 becomes 0, and what is too large becomes
// kMostPixels.
uint16_t ToWord(int32_t value) {
  return static_cast<uint16_t>(std::clamp(value, 0, kMostPixels));
}

// One past the last pixel: x 10 and width 5 give 15.
int32_t RightEdge(const LETTER& letter) {
  return letter.x + letter.width;
}

// Touches only the box, so one LETTER can serve for several marks in turn.
void SetBox(const InkMark& mark, LETTER& letter) {
  letter.x = ToWord(mark.left);
  letter.y = ToWord(mark.top);
  letter.width = ToWord(mark.width);
  letter.height = ToWord(mark.height);
}

// ---- Characters ----

struct HostCharacter {
  char16_t code;
  char16_t alternative = 0;  // what it was before it became a plainer one
};

// What has no counterpart comes out as kUnknownCharacter, not as 0. AddLetter deals with kNotEqual
// beforehand for a reader, so here it is unknown.
char16_t ToUnicode(uint8_t code, bool is_vietnamese) {
  switch (code) {
    case 1:
    case 2:
    case kNotEqual:
      return kUnknownCharacter;
    case 17:
      return u'\x2264';
    case 18:
      return u'\x2265';
    default:
      break;
  }
  char16_t character = 0;
  if (is_vietnamese) {
    character = VietCodeToUnicode(code);
  } else if (ChrConvCP2Unicode(CurrentCodePage(), code, &character) != 0) {
    character = 0;
  }
  return character == 0 ? kUnknownCharacter : character;
}

// Three quarters and the division sign count as unknown, but stay on as the alternative, as does
// each mark that is made plainer.
HostCharacter Simplified(char16_t character) {
  if (character == u'\x00BE' || character == u'\x00F7') return {kUnknownCharacter, character};
  const char16_t plain = PlainMark(character);
  return plain == character ? HostCharacter{character} : HostCharacter{plain, character};
}

// Letters that don't end on the baseline, or may not.
bool LeavesBaseline(char16_t character) {
  return std::string_view("(),/Qgjpq{}").find(static_cast<char>(U2I(character))) !=
         std::string_view::npos;
}

// ---- Letters ----

// The image whose text it is.
struct TextImage {
  InkImage ink;
  int32_t y_resolution;
  PageOrigin origin = {};  // on the host's image
};

// Call AddZone for the zones in reading order, then HandOver once. The page, the parsed text, the
// container and the image's data are only referred to and must outlive it.
class LetterMaker {
 public:
  LetterMaker(const CPage& page, const VELD_STPAGE& text, const TextImage& image,
              CLetterCont& container, LettersFor whom, std::FILE* warnings)
      : page_(page),
        text_(text),
        image_(image.ink),
        y_resolution_(image.y_resolution),
        origin_(image.origin),
        container_(container),
        warnings_(warnings),
        is_vietnamese_(IsEnabled(HostLanguage::kVietnamese)),
        is_for_reader_(whom == LettersFor::kReader),
        has_commas_(is_for_reader_ && IsEnabled(HostLanguage::kRomanian)) {}

  void AddZone(const VELD_TZONE& zone);
  void HandOver();

 private:
  bool IsEnabled(HostLanguage language) const {
    return page_.GetEnabledLanguages()[static_cast<size_t>(language)] == 1;
  }
  void AddLetter(const VELD_CBOX& box);
  void AddLeader(const VELD_CBOX& box);
  InkStrip LeaderStrip(const VELD_CBOX& box, int32_t font_height) const;
  void AddHyphen(const VELD_CBOX& box);

  LETTER NewLetter(const VELD_CBOX& box) const;
  void SetCharacter(HostCharacter character, LETTER& letter);
  uint16_t FindBaseline(const VELD_CBOX& box, const LETTER& letter);
  void AddSpace(int32_t x, int32_t end_x, int32_t count);
  int32_t GetZoneID(const VELD_TZONE& zone, const VELD_STLINE& line, int32_t right) const;
  LETTER OnHostImage(LETTER letter) const;

  const CPage& page_;
  const VELD_STPAGE& text_;
  const InkImage image_;
  const int32_t y_resolution_;
  const PageOrigin origin_;
  CLetterCont& container_;
  std::FILE* const warnings_;
  // The order matters: has_commas_ is worked out from is_for_reader_, which must be set before it.
  const bool is_vietnamese_, is_for_reader_, has_commas_;

  std::vector<LETTER> letters_;  // spaces are letters here, too
  int32_t zone_index_ = 0;
  // The last baseline that a box gave, as the lowest row of the letters. 0 means that none is
  // known yet.
  int32_t line_baseline_ = 0;
  int32_t baseline_ = 0;  // follows the letters, where the line isn't straight
  // Set by a leader of one dot and used up by the next box.
  bool space_is_due_ = false;
};

// Of the line that begins there.
int32_t RightEndOfLine(const VELD_TZONE& zone, size_t start) {
  // The box at `start` must hold a line record. Boxes count up to the next such record; a line
  // without any gives its own left edge.
  int32_t right = zone.boxes[start].line->left;
  for (size_t i = start + 1; i < zone.boxes.size() && !zone.boxes[i].line; ++i) {
    right = std::max(right, zone.boxes[i].box.right);
  }
  return right;
}

// A box either opens a line or is a letter, and a leader, hyphen or space may follow it in that
// order. Its baseline is taken first, because the letter and the leader both use it. Cells of a
// table come after the zone's own boxes.
void LetterMaker::AddZone(const VELD_TZONE& zone) {
  zone_index_ = zone.order;
  for (size_t i = 0; i < zone.boxes.size(); ++i) {
    const VELD_CBOX& box = zone.boxes[i];
    if (box.baseline != -1) baseline_ = line_baseline_ = box.baseline;
    if (box.line) {
      zone_index_ = GetZoneID(zone, *box.line, RightEndOfLine(zone, i));
    } else {
      AddLetter(box);
    }
    // Cleared after AddLetter has used it and before AddLeader may set it for the next box.
    space_is_due_ = false;
    if (box.leader) AddLeader(box);
    if (box.hyphen_follows && !letters_.empty()) AddHyphen(box);
    // Goes to the last entry, which is the hyphen or the leader's last dot if one was just added.
    if (box.space_follows && !letters_.empty()) letters_.back().flags |= kLetterSpaceBelow;
  }
  for (const VELD_TZONE& cell : zone.cells) AddZone(cell);
}

// The host's zone in which the line begins. Zones that were joined in the engine share one order.
// A word that stands across the side of its zone is read whole, and may begin in another one.
int32_t LetterMaker::GetZoneID(const VELD_TZONE& zone, const VELD_STLINE& line,
                               int32_t right) const {
  // The point is moved to the host's image first, since the host's zones are measured there.
  const auto holds = [&](int32_t index, int32_t x) {
    const CZone& host_zone = page_.OCRZone(index);
    const Rect place = origin_.OnImage({x, line.baseline, x, line.baseline});
    return IsReadHere(host_zone) && host_zone.PntInZone({place.left, place.top}) >= 0;
  };
  // The middle of the line is tried before its left end: a line from 100 to 500 is tested at 300.
  // Only zones from the engine's order onwards are searched, and a negative order starts at 0.
  const int32_t first = std::max(zone.order, 0);
  if (first < page_.OCRZoneCount() && holds(first, (line.left + right) / 2)) return first;
  for (int32_t i = first; i < page_.OCRZoneCount(); ++i) {
    if (holds(i, line.left)) return i;
  }
  WarnLog(warnings_,
          "Warning in GetZoneID(): Can't find zone for line start: left=%d; baseline=%d -> "
          "pZoneObj->GetOutputOrder() is used\n",
          line.left, line.baseline);
  return zone.order;
}

LETTER LetterMaker::NewLetter(const VELD_CBOX& box) const {
  LETTER letter = {};
  const int32_t height = box.font == nullptr ? 0 : ToPixels(box.font->height, y_resolution_);
  // Without a font height the box's size serves, in hundredths of an inch: 12 at 300 pixels to the
  // inch gives 36.
  letter.font_height = ToWord(height != 0 ? height : box.size * y_resolution_ / 100);
  letter.zone = ToWord(zone_index_);
  letter.style = box.style;
  letter.dictionary = letter.second_dictionary = kLetterNoDictionary;
  return letter;
}

void LetterMaker::SetCharacter(HostCharacter character, LETTER& letter) {
  letter.code = character.code;
  if (character.alternative == 0) return;
  // The alternatives are passed as text that ends with a zero.
  const char16_t text[] = {character.alternative, 0};
  container_.insertAltern(&letter.alternatives, &letter.alternative_count, 0, text, 0);
}

void LetterMaker::AddLetter(const VELD_CBOX& box) {
  LETTER letter = NewLetter(box);
  letter.x = ToWord(box.box.left);
  letter.y = ToWord(box.box.top);
  letter.width = ToWord(box.box.Width());
  letter.height = ToWord(box.box.Height());
  const bool is_not_equal = is_for_reader_ && box.character == kNotEqual;
  // Only a reader gets the sign for "not equal"; for others ToUnicode makes it unknown.
  const char16_t character = is_not_equal ? u'\x2260' : ToUnicode(box.character, is_vietnamese_);
  SetCharacter(Simplified(has_commas_ ? CommaForCedilla(character) : character), letter);
  letter.confidence =
      letter.code == kUnknownCharacter ? kUnknownConfidence : static_cast<uint8_t>(box.confidence);
  // Must come after SetCharacter and the box, as it looks at the letter's code and its lower edge.
  letter.baseline = FindBaseline(box, letter);

  const int32_t spaces = box.spaces_before | (space_is_due_ ? 1 : 0);
  // The space goes in before the letter is pushed, so that it takes its start from the letter
  // before. The first letter has nothing to be parted from.
  if (spaces != 0 && !letters_.empty()) {
    letters_.back().flags |= kLetterWordEnd;
    AddSpace(RightEdge(letters_.back()), letter.x, spaces);
  }
  // A letter with a leader doesn't end the line itself: the last dot does, or AddLeader sets the
  // flag afterwards if it finds no dots. A hyphen at the line's end doesn't end the word.
  if (box.leader) {
    letter.flags = kLetterWordEnd;
  } else if (box.ends_line && !box.hyphen_follows) {
    letter.flags = kLetterLineEnd | (letter.code == u'-' ? 0 : kLetterWordEnd);
  }
  letters_.push_back(letter);
}

// Answers the row below the letters' lowest one, while baseline_ and line_baseline_ hold the
// lowest itself. Without any baseline, a letter at y 100 with height 20 sets both to 119 and gets
// 120.
uint16_t LetterMaker::FindBaseline(const VELD_CBOX& box, const LETTER& letter) {
  if (baseline_ == 0) {
    WarnLog(warnings_,
            "Warning in baseline detection: there is no initial baseline info, letter height is "
            "used\n");
    baseline_ = line_baseline_ = letter.y + letter.height - 1;
    return ToWord(letter.y + letter.height);
  }
  if (dvn_correct_char_baseline == 0 || box.baseline != -1) return ToWord(line_baseline_ + 1);
  const int32_t bottom = letter.y + letter.height - 1;
  // Follows a letter only if its foot is near: with a height of 40, less than 8 pixels away.
  // Letters with tails would pull the baseline down.
  if (std::abs(baseline_ - bottom) < letter.height / 5 && !LeavesBaseline(letter.code)) {
    baseline_ = bottom;
  }
  // Small drift is ignored: with the line at 200, 202 still gives 201, but 203 gives 204.
  return ToWord((std::abs(baseline_ - line_baseline_) > 2 ? baseline_ : line_baseline_) + 1);
}

// Letters that touch have no space between them, even where a word ends.
void LetterMaker::AddSpace(int32_t x, int32_t end_x, int32_t count) {
  // Needs a letter before it, whose top and height the space takes over.
  if (x >= end_x) return;
  LETTER space = {};
  space.x = ToWord(x);
  space.y = letters_.back().y;
  space.width = ToWord(end_x - x);
  space.height = letters_.back().height;
  space.code = u' ';
  space.space_count = static_cast<uint32_t>(count);
  letters_.push_back(space);
}

// A leader begins behind its letter, or where its record says when it begins the line.
InkStrip LetterMaker::LeaderStrip(const VELD_CBOX& box, int32_t font_height) const {
  const VELD_LEADER& leader = *box.leader;
  InkStrip strip = {.left = 0,
                    .width = ToPixels(leader.width, text_.x_resolution),
                    .baseline = baseline_ + 1,
                    .glyph_height = font_height};
  // With a line record there may be no letter to start from. Otherwise AddLetter has just pushed
  // one.
  if (box.line) {
    const int32_t height = box.font == nullptr ? kHeightWithoutFont : box.font->height;
    strip.glyph_height = ToPixels(height, y_resolution_) * 7 / 8;
    strip.left = ToPixels(leader.left, text_.x_resolution) + 1;
  } else {
    strip.left = RightEdge(letters_.back());
  }
  // Keeps the strip from reaching above the image's first row.
  strip.glyph_height = std::min(strip.glyph_height, strip.baseline);
  return strip;
}

// Every dot of the leader becomes a letter.
void LetterMaker::AddLeader(const VELD_CBOX& box) {
  const bool ends_line = box.ends_line && !box.hyphen_follows;
  LETTER dot = NewLetter(box);
  const InkStrip strip = LeaderStrip(box, dot.font_height);
  // The number of marks is limited by the leader's own record.
  const auto marks = FindInkMarks(image_, strip, InkMarkKind::kLeader, box.leader->most_marks);
  if (marks.empty()) {
    // The letter before the leader ends the line in its place.
    if (!box.line && ends_line) letters_.back().flags |= kLetterLineEnd;
    return;
  }
  // A gap counts as a space when it's wider than 3/8 of the glyph height: with 40, from 16 pixels
  // on. No space is put behind a letter that has ended its line.
  if (!letters_.empty() && (letters_.back().flags & kLetterLineEnd) == 0 &&
      marks[0].left - RightEdge(letters_.back()) > 3 * strip.glyph_height / 8) {
    AddSpace(RightEdge(letters_.back()), marks[0].left, 1);
    space_is_due_ = marks.size() == 1;  // a single dot stands free on both sides
  }

  char16_t character = kUnknownCharacter;
  ChrConvCP2Unicode(HostCodePage::k1252, box.leader->character, &character);
  // Done once before the loop: the dots are copies and share the same alternatives.
  SetCharacter(Simplified(character), dot);
  // Commas and hyphens don't rest on the baseline, so they can't correct it.
  const bool stands_on_baseline = dot.code != u',' && dot.code != u'-';
  dot.confidence = kLeaderConfidence;
  dot.baseline = ToWord(strip.baseline);
  for (const InkMark& mark : marks) {
    SetBox(mark, dot);
    const int32_t bottom = mark.top + mark.height;
    // The corrected baseline carries over to the next dot, so a leader that slopes is followed
    // step by step.
    if (stands_on_baseline && std::abs(dot.baseline - bottom) < strip.glyph_height / 5) {
      dot.baseline = ToWord(bottom);
    }
    letters_.push_back(dot);
  }
  // Only the last dot ends the word, so the dots stay together.
  letters_.back().flags = kLetterWordEnd | (ends_line ? kLetterLineEnd : 0);
  baseline_ = dot.baseline - 1;
}

// The engine reads a word that is broken at a line's end as a whole; the host gets its hyphen back.
void LetterMaker::AddHyphen(const VELD_CBOX& box) {
  // A copy, which keeps the style, baseline and confidence of the letter that the hyphen follows.
  const LETTER last = letters_.back();
  LETTER hyphen = last;
  hyphen.code = u'-';
  // Without this the hyphen would show the alternatives of the letter before it.
  hyphen.alternatives = hyphen.alternative_count = 0;
  hyphen.zone = ToWord(zone_index_);
  hyphen.flags = box.ends_line ? kLetterLineEnd : 0;
  hyphen.x = ToWord(RightEdge(last));
  // An estimate, which stands if no ink is looked for or none is found.
  hyphen.width =
      ToWord(box.font == nullptr ? 2 * last.height
                                 : ToPixels(box.font->column_width / 100, text_.x_resolution));
  if (dvn_exact_hyphen_box != 0) {
    const int32_t length = box.font == nullptr ? 20 : box.font->column_width / 100;
    const InkStrip strip = {.left = RightEdge(last),
                            .width = ToPixels(length, text_.x_resolution),
                            .baseline = last.baseline,
                            .glyph_height = std::min(last.baseline, last.font_height)};
    // At most one mark is asked for, and its box replaces the estimate.
    for (const InkMark& mark : FindInkMarks(image_, strip, InkMarkKind::kHyphen, 1)) {
      SetBox(mark, hyphen);
    }
  }
  letters_.push_back(hyphen);
}

// ---- Into the container ----

LETTER LetterMaker::OnHostImage(LETTER letter) const {
  // A Rect holds its last pixel, a LETTER its width, so 1 is taken off before the move and added
  // again after it.
  const int32_t right = RightEdge(letter) - 1, bottom = letter.y + letter.height - 1;
  const Rect box = origin_.OnImage({letter.x, letter.y, right, bottom});
  const Rect foot = origin_.OnImage({letter.x, letter.baseline, letter.x, letter.baseline});
  letter.x = ToWord(box.left);
  letter.y = ToWord(box.top);
  letter.width = ToWord(box.right + 1 - box.left);
  letter.height = ToWord(box.bottom + 1 - box.top);
  letter.baseline = ToWord(foot.top);
  return letter;
}

// Walks the finished list once, keeping track of whether a line has just ended, and turns flags
// and space entries into calls on the container.
void LetterMaker::HandOver() {
  if (is_vietnamese_) {
    RestoreVietnameseCapitals(letters_, [this](const LETTER& letter, char16_t character) {
      return ZoneAllows(page_, letter, character);
    });
  }
  for (LETTER& letter : letters_) letter = OnHostImage(letter);
  // The last entry is a letter, since spaces are only added when something follows them.
  if (!letters_.empty()) letters_.back().flags |= kLetterPageEnd;
  const auto is_space = [&](size_t i) { return letters_[i].code == u' '; };
  // True at the start, so that a space before the first letter would be dropped like those at the
  // start of a line.
  bool line_has_ended = true;
  for (size_t i = 0; i < letters_.size(); ++i) {
    LETTER& letter = letters_[i];
    const bool ends_line = (letter.flags & kLetterLineEnd) != 0;
    if (letter.code == u' ') {
      if (!line_has_ended) {
        container_.AddSpace(RightEdge(letter), static_cast<int32_t>(letter.space_count), false);
      }
    } else if (letter.code == u'-' && ends_line) {
      // Behind a word it's a hyphen, and the word goes on in the next line.
      const bool follows_word = i > 0 && !is_space(i - 1) && !line_has_ended;
      // A hyphen behind a word keeps kLetterLineEnd and adds no line end of its own; one that
      // stands free gets a line end, unless a space follows.
      const bool space_follows = i + 1 < letters_.size() && is_space(i + 1);
      container_.AddLetter(letter);
      if (!follows_word && !space_follows) container_.AddLineEnd();
      line_has_ended = true;
    } else {
      // For other letters the flag becomes a word end, and the line end a separate call.
      if (ends_line) letter.flags = (letter.flags & ~kLetterLineEnd) | kLetterWordEnd;
      container_.AddLetter(letter);
      if (ends_line) container_.AddLineEnd();
      line_has_ended = ends_line;
    }
  }
}

// The image's data for as long as it lives.
class OpenImage {
 public:
  // Closes the data only if it was opened here. It can't be copied, because the copy would close
  // it a second time.
  explicit OpenImage(HostImage& image) : image_(image), is_open_(image.OpenData(0) == 0) {}
  ~OpenImage() {
    if (is_open_) image_.CloseData();
  }
  OpenImage(const OpenImage&) = delete;
  OpenImage& operator=(const OpenImage&) = delete;

  bool IsOpen() const { return is_open_; }
  InkImage ink() const { return {image_.data, image_.row_bytes, image_.height}; }

 private:
  HostImage& image_;
  bool is_open_;
};

// The order is fixed: paragraphs are marked on the parsed text before any letter is made, and
// HandOver comes after the last zone. The maker refers to `veld` and `warnings`, so both are
// declared ahead of it.
void MakeLetters(std::string_view text, const TextImage& image, const CPage& page,
                 CLetterCont& letters, LettersFor whom) {
  HostFile warnings;
  // Opened anew for each text, which replaces the warnings of the one before. Without a file name
  // the pointer stays null.
  if (dvn_debug_logfile.IsSet()) warnings.reset(fopenU8(dvn_debug_logfile.text(), "w"));
  VELD_STPAGE veld;
  ParseVeld2Obj(text, veld, warnings.get());
  if (whom == LettersFor::kReader) MarkParagraphs(veld);
  LetterMaker maker(page, veld, image, letters, whom, warnings.get());
  for (const VELD_TZONE& zone : veld.zones) maker.AddZone(zone);
  maker.HandOver();
}

// Each failure returns before any letter is made, so `letters` is then as it was.
bool FillLetters(std::string_view text, PageHandle handle, CLetterCont& letters,
                 int32_t y_resolution, LettersFor whom) {
  const CPage* page = CPage::CheckHandle(handle);
  if (page == nullptr) {
    TraceError("ParseVELD", "Invalid page!");
    return false;
  }
  HostImage* host_image = nullptr;
  if (ImgGetImg(handle, kRecognitionImage, &host_image) != 0) {
    TraceError("ParseVELD", "ImgGetImg(II_OCR) failed!");
    return false;
  }
  // Has to live until MakeLetters returns, since the ink only points into its data.
  const OpenImage image(*host_image);
  if (!image.IsOpen()) return false;
  // The origin keeps its default, as this text was read from the host's own image.
  MakeLetters(text, {.ink = image.ink(), .y_resolution = y_resolution}, *page, letters, whom);
  return true;
}

}  // namespace

bool ParseVELD(std::string_view text, PageHandle handle, CLetterCont& letters, int32_t y_resolution,
               LettersFor whom) {
  TraceEntry("ParseVELD", "VELDBuff=%p BuffSize=%zu hPage=%p lpLC=%p DPI={y:%d}",
             static_cast<const void*>(text.data()), text.size(), handle,
             static_cast<void*>(&letters), y_resolution);
  const bool is_filled = FillLetters(text, handle, letters, y_resolution, whom);
  if (!is_filled) {
    TraceErrorReturn("ParseVELD", HostResult::kPageTextFailed);
    return false;
  }
  TraceReturn("ParseVELD", HostResult::kOk);
  return true;
}

// The ink comes from the turned page, while the zones are the host's. The record's origin leads
// each letter back to the host's image.
void ParseTurnedVELD(std::string_view text, const PageRecord& turned, const CPage& page,
                     CLetterCont& letters, LettersFor whom) {
  const InkImage ink = {turned.data, turned.stride, turned.height};
  MakeLetters(text, {ink, turned.y_resolution, turned.origin}, page, letters, whom);
}

}  // namespace dorvane
