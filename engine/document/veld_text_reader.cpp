#include "engine/document/veld_text_reader.h"

#include <algorithm>
#include <array>
#include <limits>
#include <span>

#include "engine/document/veld_builder.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

void ReportBadField() {
  ReportFatalStep(FatalStepCode::kBadPageTextToken);
}

class Reader {
 public:
  bool Read(char byte);

 private:
  enum class Place {
    kText,
    kBracket,      // behind it, before the letter of the tag
    kField,        // and not in quotes
    kQuoted,       // in quotes
    kQuoteInside,  // behind a quote in them: the first of two, or the closing one
  };

  bool StartToken(char tag);
  void ReadField(char byte);
  void AddToString(char byte);
  void StartField();
  void EndField();
  bool EndToken();

  Place place_ = Place::kText;
  bool skips_semicolon_ = true;  // before the first field

  char tag_ = 0;
  size_t arg_count_ = 0;
  std::array<VeldArg, VeldToken::kMaxArgs> args_{};

  // The field.
  VeldArgKind kind_ = VeldArgKind::kNone;
  size_t length_ = 0;
  int32_t number_ = 0;  // without its sign; or the character
  bool is_negative_ = false;

  // The strings of the token, one behind the other.
  std::array<char, 256> strings_{};
  size_t strings_length_ = 0;
  size_t string_start_ = 0;
};

bool Reader::Read(char byte) {
  const bool is_skipped = skips_semicolon_ && byte == ';';
  skips_semicolon_ = false;
  if (is_skipped) return false;
  switch (place_) {
    case Place::kText:
      if (byte == '[') {
        place_ = Place::kBracket;
      } else {
        VeldCharAdd(static_cast<uint8_t>(byte));
      }
      return false;
    case Place::kBracket:
      if (byte != '[') return StartToken(byte);
      place_ = Place::kText;
      VeldCharAdd('[');
      return false;
    case Place::kQuoted:
      if (byte == '"') {
        place_ = Place::kQuoteInside;
      } else {
        AddToString(byte);
      }
      return false;
    case Place::kQuoteInside:
      if (byte == '"') {
        place_ = Place::kQuoted;
        AddToString(byte);
        return false;
      }
      place_ = Place::kField;
      break;
    case Place::kField:
      break;
  }
  if (byte != ';' && byte != ']') {
    ReadField(byte);
    return false;
  }
  EndField();
  if (byte == ']') return EndToken();
  StartField();
  return false;
}

// A tag without fields has no closing bracket: text follows at once.
bool Reader::StartToken(char tag) {
  tag_ = tag;
  arg_count_ = 0;
  strings_length_ = 0;
  StartField();
  if (kind_ == VeldArgKind::kNone) return EndToken();
  place_ = Place::kField;
  skips_semicolon_ = true;
  return false;
}

void Reader::StartField() {
  kind_ = VeldTagArgKind(tag_, arg_count_);
  length_ = 0;
  number_ = 0;
  is_negative_ = false;
  string_start_ = strings_length_;
}

void Reader::ReadField(char byte) {
  const bool is_first = length_++ == 0;
  switch (kind_) {
    case VeldArgKind::kNone:  // more than the tag has
      return;
    case VeldArgKind::kString:
      if (!is_first || byte != '"') return ReportBadField();
      place_ = Place::kQuoted;
      return;
    case VeldArgKind::kCharacter:
      if (!is_first) return ReportBadField();
      number_ = static_cast<uint8_t>(byte);
      return;
    case VeldArgKind::kNumber:
      if (is_first && byte == '-') {
        is_negative_ = true;
      } else if (byte >= '0' && byte <= '9') {
        constexpr int64_t kLargest = std::numeric_limits<int32_t>::max();
        number_ = static_cast<int32_t>(std::min(int64_t{number_} * 10 + (byte - '0'), kLargest));
      } else {
        ReportBadField();
      }
      return;
  }
}

void Reader::AddToString(char byte) {
  if (strings_length_ == strings_.size()) return ReportBadField();
  strings_[strings_length_++] = byte;
}

void Reader::EndField() {
  const bool may_be_empty = kind_ == VeldArgKind::kNone || kind_ == VeldArgKind::kNumber;
  if (length_ == 0 && !may_be_empty) ReportBadField();
  if (arg_count_ == args_.size()) return ReportBadField();
  VeldArg& arg = args_[arg_count_++];
  arg = {};
  arg.kind = kind_;
  arg.number = is_negative_ ? -number_ : number_;
  arg.text = {strings_.data() + string_start_, strings_length_ - string_start_};
}

bool Reader::EndToken() {
  place_ = Place::kText;
  return VeldTokenWrite({tag_, std::span(args_).first(arg_count_)}) == VeldResult::kPageEnds;
}

constinit Reader g_reader;

}  // namespace

void VeldTextReaderReset() {
  g_reader = {};
}

bool VeldTextRead(uint8_t byte) {
  return g_reader.Read(static_cast<char>(byte));
}

}  // namespace dorvane
