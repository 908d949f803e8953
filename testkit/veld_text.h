// Page text as the engine writes it, made by hand: tests say what stands on a page, and see what
// comes out on the host's side.
//
//   VeldText text;
//   text.Zone(0).Line(50).Word("Two").Space().Word("words").EndLine();
//   ParseVELD(text.Page(), ...);
//
// A pixel is 1/10 mm. Characters are 8 pixels wide and 12 high, stand on the baseline and begin
// every 10 pixels.
#ifndef DORVANE_TESTKIT_VELD_TEXT_H_
#define DORVANE_TESTKIT_VELD_TEXT_H_

#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

namespace dorvane::testkit {

class VeldText {
 public:
  static constexpr int kResolution = 254;
  static constexpr int kPitch = 10, kWidth = 8, kHeight = 12;

  // A field is a number, a character or a text.
  using Field = std::variant<int, char, const char*>;
  VeldText& Record(char tag, std::initializer_list<Field> fields) {
    return Raw(MakeRecord(tag, fields));
  }
  VeldText& Raw(std::string_view bytes) {
    lines_ += bytes;
    return *this;
  }

  // Zones are told before all lines. `kind` is 'C', or 'T' for a table with its cells, 'c'.
  VeldText& Zone(int order, char kind = 'C') {
    zone_ = order + 1;
    zones_ +=
        MakeRecord('t', {zone_, order, 0, 500, kind, "", "", "", 0, 0, 900, 500, 0, 0, 0, 0, 0});
    return *this;
  }
  VeldText& Line(int baseline, int left = 10) {
    baseline_ = baseline;
    x_ = left;
    return Record('s', {zone_, 0, left, 1, baseline, 'p', 0});
  }
  VeldText& Word(std::string_view characters) {
    for (const char character : characters) {
      Record('Y', {x_, baseline_ - kHeight + 1, x_ + kWidth - 1, baseline_});
      if (character == '[') lines_ += '[';
      lines_ += character;
      x_ += kPitch;
    }
    return *this;
  }
  VeldText& Space(int count = 1) {
    Record('h', {x_, count * kPitch, 1, count});
    x_ += count * kPitch;
    return *this;
  }
  // `end` is 'H' where a paragraph ends, too.
  VeldText& EndLine(char end = 'S', int line_feeds = 1) {
    return Record('y', {900, 0, baseline_, line_feeds, end}).Raw("\r\n");
  }

  int x() const { return x_; }  // where the next character begins

  // The whole page. Font 0 has a line height of 4 mm and columns of 1 mm.
  std::string Page() const {
    return MakeRecord('a', {"VELD.12.0", 'E', "DVN12.6f"}) + MakeRecord('d', {""}) +
           MakeRecord('p',
                      {1, 'P', 0, 'S', 0, 0, kResolution, kResolution, 0, 0, 900, 500, 0, 1, 2}) +
           zones_ + MakeRecord('f', {0, "<DEFAULT>", 'R', 's', 1000, 'F', 20, 0, 0, 10, 100}) +
           lines_ + MakeRecord('g', {3810, 0, 0, 900, 500, 'O'});
  }

 private:
  static std::string MakeRecord(char tag, std::initializer_list<Field> fields) {
    std::string record = {'[', tag};
    for (const Field& field : fields) {
      record += ';';
      if (const int* number = std::get_if<int>(&field)) record += std::to_string(*number);
      if (const char* character = std::get_if<char>(&field)) record += *character;
      if (const auto* text = std::get_if<const char*>(&field)) ((record += '"') += *text) += '"';
    }
    return fields.size() == 0 ? record : record + ']';
  }

  std::string zones_, lines_;
  int zone_ = 1;
  int baseline_ = 0, x_ = 0;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_VELD_TEXT_H_
