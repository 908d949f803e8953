/*
 * Reads the engine's page text in one pass and builds the tree of zones, boxes and fonts. Run()
 * takes one sign at a time and hands records to ReadTag() and characters to ParseVeldTextChar().
 * Records about a coming character fill next_, which the character moves into zone_; records about
 * what follows a character, such as line ends, hyphens and leaders, are written to last_. These
 * pointers, and those to fonts, stay valid because zones are in lists and boxes and fonts in
 * deques that grow only at their end. Resolution, zones and fonts have to arrive before the lines
 * that use them.
 */
#include "host/veld_parser.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdarg>
#include <limits>
#include <utility>

#include "engine/document/veld_tags.h"
#include "host/host_log.h"

namespace dorvane {
namespace {

// Longer strings are still read to their closing quote, but the rest is dropped.
constexpr size_t kMostStringBytes = 256;
constexpr int32_t kMostSpaces = 255;
constexpr int32_t kMostLeaderCharacters = 10000;  // more than a line has room for
// Stored as the character for the tag 'E'. A byte of 2 in the text gives the same.
constexpr uint8_t kUnrecognised = 2;

// Arguments that were not given are 0.
struct VeldArgs {
  // Indexed by the argument's place in the record. A string leaves a 0 in its place, so in a font
  // record, where the name comes second, the weight is still numbers[2].
  std::array<int32_t, 11> numbers = {};  // and characters
  std::string string;                    // the last one; no record needs two
};

// Holds values within 0 to 65535, so that later sums and differences of coordinates can't
// overflow.
int32_t Coordinate(int32_t value) {
  return std::clamp(value, 0, kMostPixels);
}

// The text with a place in it. No read passes the end.
class VeldCursor {
 public:
  explicit VeldCursor(std::string_view text) : text_(text) {}

  bool AtEnd() const { return at_ == text_.size(); }
  // Only to be called when AtEnd() is false.
  char Next() { return text_[at_++]; }
  bool Take(char expected) {
    if (AtEnd() || text_[at_] != expected) return false;
    ++at_;
    return true;
  }

  VeldArgs ParseArgs(char tag);

 private:
  void ReadString(std::string& string);
  int32_t ReadNumber();

  std::string_view text_;
  size_t at_ = 0;
};

// Reads as many arguments as the tag is known to have, each behind a ';'. A missing ';' or an
// early ']' ends the record, and the arguments that are left stay 0.
VeldArgs VeldCursor::ParseArgs(char tag) {
  VeldArgs args;
  VeldArgKind kind;
  // The kind is asked before the ';' is taken, so that a ';' behind the last known argument stays
  // in the text.
  for (size_t i = 0; (kind = VeldTagArgKind(tag, i)) != VeldArgKind::kNone && Take(';'); ++i) {
    int32_t number = 0;
    if (kind == VeldArgKind::kString) {
      ReadString(args.string);
    } else if (kind == VeldArgKind::kNumber) {
      number = ReadNumber();
    } else if (!AtEnd()) {
      // The detour over uint8_t keeps bytes from 0x80 up positive.
      number = static_cast<uint8_t>(Next());
    }
    // An argument beyond the array is still read, or its digits would be taken for characters of
    // the page.
    if (i < args.numbers.size()) args.numbers[i] = number;
    if (Take(']')) break;
  }
  return args;
}

void VeldCursor::ReadString(std::string& string) {
  string.clear();
  Take('"');
  while (!AtEnd()) {
    const char sign = Next();
    // A doubled quote stands for one quote: "fig ""1""" is read as fig "1". Without a closing
    // quote the string runs to the end of the text.
    if (sign == '"' && !Take('"')) return;
    if (string.size() < kMostStringBytes) string += sign;
  }
}

int32_t VeldCursor::ReadNumber() {
  const char* begin = text_.data() + at_;
  int32_t number = 0;
  const auto [end, error] = std::from_chars(begin, text_.data() + text_.size(), number);
  at_ += static_cast<size_t>(end - begin);
  // from_chars moves past all digits but leaves the number untouched here, so the nearest limit is
  // returned: 99999999999 gives 2147483647. With no digits at all, nothing is skipped and the
  // result is 0.
  if (error == std::errc::result_out_of_range) {
    return *begin == '-' ? std::numeric_limits<int32_t>::min()
                         : std::numeric_limits<int32_t>::max();
  }
  return number;
}

// LETTER::style of a font record.
uint8_t StyleByte(const VeldArgs& font) {
  const auto& [numbers, name] = font;
  const int32_t weight = numbers[2], serifs = numbers[3], pitch = numbers[5];
  int style = pitch == 'F' ? 0x80 : 0x40;
  if (serifs == 's') style |= 0x10;
  if (serifs != 's' && serifs != 'U') style |= 0x20;
  style |= weight == 'B' || weight == 'T' ? 8 : 4;
  style |= weight == 'I' || weight == 'T' ? 2 : 1;
  return static_cast<uint8_t>(style);
}

class VeldParser {
 public:
  VeldParser(std::string_view text, VELD_STPAGE& page, std::FILE* warnings)
      : cursor_(text), page_(page), warnings_(warnings) {}
  void Run();

 private:
  bool ReadTag();  // false at the end of the page
  void ParseVeldTextChar(uint8_t character);

  void StartZone(const VeldArgs& args);
  void StartLine(const VeldArgs& args);
  void EndLine(int32_t line_feeds, bool ends_paragraph);
  void AddFont(const VeldArgs& args);
  void AddLeader(const VeldArgs& args);

  VELD_TZONE* FindZone(int32_t id);
  const VELD_FONTINFO* FindFont(int32_t id) const;
  int32_t LeaderCharacters(const VeldArgs& leader) const;
  void AddSpaces(int32_t count);

  VeldCursor cursor_;
  VELD_STPAGE& page_;
  std::FILE* warnings_;
  VELD_TZONE* zone_ = nullptr;  // takes the characters
  VELD_CBOX next_;              // what is known of the next character
  // May also be the box that begins a line, as long as no character has followed it.
  VELD_CBOX* last_ = nullptr;   // the last one that a zone took
  bool underlined_ = false;
  bool joins_initial_ = false;  // the line's large initial begins the word behind it
};

// An unknown font changes nothing, so the box keeps the one it had.
void TakeFont(const VELD_FONTINFO* font, VELD_CBOX& box) {
  if (font == nullptr) return;
  box.font = font;
  box.style = font->style;
  box.size = font->size;
}

void VeldParser::Run() {
  while (!cursor_.AtEnd()) {
    const char sign = cursor_.Next();
    if (sign == '\t' || sign == '\n' || sign == '\r' || sign == ' ') continue;
    // Two brackets in a row are one printed bracket, and both are taken here.
    if (sign != '[' || cursor_.Take('[')) {
      ParseVeldTextChar(static_cast<uint8_t>(sign));
    } else if (cursor_.AtEnd() || !ReadTag()) {
      return;
    }
  }
}

bool VeldParser::ReadTag() {
  const char tag = cursor_.Next();
  // The rest of the text is not read.
  if (tag == 'Z' || tag == 'g') return false;
  const VeldArgs args = cursor_.ParseArgs(tag);
  const auto& numbers = args.numbers;
  switch (tag) {
    case 'p':
      // StartLine() needs these: with a resolution of 0 all its measures become 0.
      page_.x_resolution = numbers[6];
      page_.y_resolution = numbers[7];
      break;
    case 't':
      StartZone(args);
      break;
    case 's':
      StartLine(args);
      break;
    case 'y':
      if (last_ != nullptr) EndLine(numbers[3], numbers[4] == 'H');
      break;
    case 'u':
      joins_initial_ = numbers[4] == 1;
      break;
    case 'J':
      break;
    case 'h':
      // Only the first gap behind a joining initial is swallowed; the exchange clears the mark, so
      // the next gap counts again.
      if (!std::exchange(joins_initial_, false)) AddSpaces(numbers[3]);
      break;
    case 'q':
      // Turns the scale round: 810 becomes 0, 445 becomes 50 and 80 becomes 100. It is reckoned in
      // 64 bits because the smallest int32_t would overflow the difference.
      next_.confidence = static_cast<int32_t>(
          std::clamp<int64_t>((int64_t{810} - numbers[0]) * 100 / 730, 0, 100));
      break;
    case 'Y':
      next_.box = {Coordinate(numbers[0]), Coordinate(numbers[1]), Coordinate(numbers[2]),
                   Coordinate(numbers[3])};
      break;
    case 'b':
      // While last_ is still the line's box, this record belongs to the initial itself, and the
      // mark has to stay.
      if (last_ != nullptr && !last_->line) joins_initial_ = false;  // no gap came before this word
      if (numbers[4] == 0) {
        WarnLog(warnings_, "Warning in VELD_WBOX: baseline is 0 -> skipped\n");
      } else {
        // Holds for the next character alone, since next_ is emptied after each one.
        next_.baseline = Coordinate(numbers[4]);
      }
      break;
    case 'c':
      TakeFont(FindFont(numbers[0]), next_);
      break;
    case 'f':
      AddFont(args);
      break;
    case 'l':
      AddLeader(args);
      break;
    case 'U':
      underlined_ = !underlined_;
      break;
    case 'H':
      if (last_ != nullptr) last_->hyphen_follows = true;
      break;
    case 'E':
      ParseVeldTextChar(kUnrecognised);
      break;
    case 'B':
    case 'S':
      break;
    default:
      WarnLog(warnings_, "Warning in ParseVELD(): Unhandled tag [%c]\n", tag);
  }
  return true;
}

void VeldParser::ParseVeldTextChar(uint8_t character) {
  // Nothing in next_ is cleared here, so a gap or a confidence that was read waits for the next
  // character that has a box.
  if (next_.box == Rect{0, 0, 0, 0} || zone_ == nullptr) {
    WarnLog(warnings_, "Warning in ParseVELD(): No cbox for char [%c] -> skipped\n", character);
    return;
  }
  next_.character = character;
  last_ = &zone_->boxes.emplace_back(std::move(next_));
  // Box, gap, confidence and baseline start afresh, while the font goes on until a record changes
  // it.
  next_ = {};
  next_.font = last_->font;
  next_.style = last_->style;
  next_.size = last_->size;
}

// With >=, a zone goes in front of those with the same order.
VELD_TZONE& ZoneListInsertByOrder(std::list<VELD_TZONE>& list, VELD_TZONE zone) {
  const auto next = std::ranges::find_if(
      list, [&](const VELD_TZONE& other) { return other.order >= zone.order; });
  return *list.insert(next, std::move(zone));
}

void VeldParser::StartZone(const VeldArgs& args) {
  VELD_TZONE zone;
  zone.id = args.numbers[0];
  zone.order = args.numbers[1];
  zone.kind = static_cast<char>(args.numbers[4]);
  // zone_ stays at the table, so that the cells that follow find it, too. Characters reach a cell
  // only when a line names it.
  if (zone_ != nullptr && zone_->kind == 'T' && zone.kind == 'c') {
    ZoneListInsertByOrder(zone_->cells, std::move(zone));
  } else {
    zone_ = &ZoneListInsertByOrder(page_.zones, std::move(zone));
  }
}

void VeldParser::StartLine(const VeldArgs& args) {
  const auto& numbers = args.numbers;
  VELD_TZONE* zone = FindZone(numbers[0]);
  // The characters of such a line go on into the current zone.
  if (zone == nullptr) return;
  zone_ = zone;
  joins_initial_ = false;
  // Each part may be as large as kMostPixels, so the sum is limited once more.
  const int32_t left = Coordinate(ToPixels(numbers[1], page_.x_resolution) +
                                  ToPixels(numbers[2], page_.x_resolution));
  const int32_t baseline = ToPixels(numbers[4], page_.y_resolution);
  last_ = &zone_->boxes.emplace_back();
  last_->line = {left, baseline};
  last_->baseline = next_.baseline = baseline;
  const VELD_FONTINFO* font = FindFont(numbers[6]);
  TakeFont(font, *last_);
  TakeFont(font, next_);
}

// ReadTag() makes sure that there is a last_. In a line without characters the mark lands on the
// line's own box.
void VeldParser::EndLine(int32_t line_feeds, bool ends_paragraph) {
  last_->ends_line = true;
  last_->line_feeds = line_feeds;
  last_->ends_paragraph = ends_paragraph;
}

void VeldParser::AddFont(const VeldArgs& args) {
  const auto& numbers = args.numbers;
  page_.fonts.push_back({.id = numbers[0],
                         .column_width = numbers[4],
                         .height = numbers[6],
                         .style = StyleByte(args),
                         .size = static_cast<uint8_t>(numbers[9])});
  // Taken from the end of the deque, not by its id: for an id that is given twice, FindFont()
  // returns the first font.
  TakeFont(&page_.fonts.back(), next_);
}

void VeldParser::AddLeader(const VeldArgs& args) {
  if (args.string.empty()) return;
  const int32_t characters = LeaderCharacters(args);
  // An underlined gap becomes spaces before the next character and leaves no leader.
  if (underlined_ && args.string[0] == '_') {
    AddSpaces(characters);
  } else if (last_ == nullptr || last_->leader) {
    WarnLog(warnings_, "Warning in ParseVELD(): Double leader arrived -> the second skipped\n");
  } else {
    last_->leader = {.character = static_cast<uint8_t>(args.string[0]),
                     .left = args.numbers[1],
                     .width = args.numbers[2],
                     .most_marks = 4 * characters};
  }
}

// Uses the count in the record, or else the width over the font's column. The factor 100 turns
// tenths of a millimetre into thousandths: 80 over a column of 1500 is 8000 / 1500 = 5.
int32_t VeldParser::LeaderCharacters(const VeldArgs& leader) const {
  const int32_t width = leader.numbers[2], given = leader.numbers[3];
  const VELD_FONTINFO* font = next_.font != nullptr ? next_.font : FindFont(0);
  int64_t characters = given;
  if (given < 1 && font != nullptr && font->column_width != 0 && width >= 0) {
    characters = int64_t{width} * 100 / font->column_width;
  }
  return static_cast<int32_t>(std::clamp<int64_t>(characters, 1, kMostLeaderCharacters));
}

// A gap counts as one space at least, even if the record says 0 or less. The count is limited
// before it is added, so the sum can't overflow.
void VeldParser::AddSpaces(int32_t count) {
  next_.spaces_before =
      std::min(next_.spaces_before + std::clamp(count, 1, kMostSpaces), kMostSpaces);
}

// Looks through the zones and the cells one level below them; the first match wins.
VELD_TZONE* VeldParser::FindZone(int32_t id) {
  for (VELD_TZONE& zone : page_.zones) {
    if (zone.id == id) return &zone;
    for (VELD_TZONE& cell : zone.cells) {
      if (cell.id == id) return &cell;
    }
  }
  return nullptr;
}

const VELD_FONTINFO* VeldParser::FindFont(int32_t id) const {
  const auto found = std::ranges::find(page_.fonts, id, &VELD_FONTINFO::id);
  return found == page_.fonts.end() ? nullptr : &*found;
}

}  // namespace

// An inch has 254 tenths of a millimetre: 100 at a resolution of 300 gives 30000 / 254 = 118.
// Negative results become 0.
int32_t ToPixels(int32_t tenths_of_mm, int32_t resolution) {
  return static_cast<int32_t>(
      std::clamp<int64_t>(int64_t{tenths_of_mm} * resolution / 254, 0, kMostPixels));
}

void WarnLog(std::FILE* file, const char* format, ...) {
  if (file == nullptr) return;
  va_list arguments;
  va_start(arguments, format);
  std::vfprintf(file, format, arguments);
  va_end(arguments);
}

void ParseVeld2Obj(std::string_view text, VELD_STPAGE& page, std::FILE* warnings) {
  TraceEntry("ParseVeld2Obj", "VELDBuff=%p BuffSize=%zu", static_cast<const void*>(text.data()),
             text.size());
  VeldParser(text, page, warnings).Run();
  TraceReturn("ParseVeld2Obj", HostResult::kOk);
}

}  // namespace dorvane
