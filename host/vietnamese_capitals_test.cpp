/*
 * Runs RestoreVietnameseCapitals over letters built from short texts and compares the codes it
 * leaves with the expected text. All letters stand on one baseline, so only their heights and
 * their neighbours differ.
 */
#include "host/vietnamese_capitals.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace dorvane {
namespace {

TEST(VietnameseCapitals, AreToldByTheirNeighboursAndTheirHeight) {
  constexpr uint16_t kCapital = 20;
  const struct {
    std::u16string_view read;
    uint16_t height;  // of each letter that may be either; plain capitals have 20
    std::u16string_view text;
  } kCases[] = {
      {u"MụC LụC", 15, u"MỤC LỤC"},
      {u"mục lục", 15, u"mục lục"},
      {u"Bộ Giáo dục", 22, u"Bộ Giáo dục"},
      {u"Bộ GIÁO DụC", 22, u"BỘ GIÁO DỤC"},
      {u"ở đây Hà", 22, u"ở đây Hà"},
      {u"ở đây Hà", 27, u"Ở đây Hà"},
      {u"ủy ban Hà", 27, u"Ủy ban Hà"},
      {u"3 ợ", 15, u"3 ợ"},
      {u"XÃ Hộl VlệT Tạ0", 22, u"XÃ HỘI VIỆT TẠO"},
  };
  for (const auto& [read, height, text] : kCases) {
    std::vector<LETTER> letters;
    for (const char16_t character : read) {
      LETTER letter = {};
      letter.code = character;
      letter.baseline = 100;
      // Letters up to 0xFF, such as "Ã" and "à", keep height 20. "ụ", "ộ" and "đ" lie above and
      // get the case's height: 27 puts their top at y 73, where a plain letter has 80.
      letter.height = character > 0xFF ? height : kCapital;
      letter.y = static_cast<uint16_t>(letter.baseline - letter.height);
      letters.push_back(letter);
    }
    RestoreVietnameseCapitals(letters, [](const LETTER&, char16_t) { return true; });
    std::u16string result;
    for (const LETTER& letter : letters) result += letter.code;
    EXPECT_EQ(result, text);
  }
}

}  // namespace
}  // namespace dorvane
