/*
 * Collects letters and, in one string beside them, the alternatives for them. A LETTER holds only
 * the offset of its first alternative in that string and their number; each one ends with a zero.
 * So letters and string must change together, as they do in Append(). Nothing here shortens or
 * rewrites the string, which keeps earlier offsets good.
 */
#include <algorithm>
#include <cstring>
#include <limits>

#include "hostkit/host_api.h"

namespace dorvane {

void CLetterCont::AddLetter(const LETTER& letter) {
  letters_.push_back(letter);
}

void CLetterCont::AddSpace(int32_t end_x, int32_t count, bool /*tab*/) {
  LETTER space = {};
  // Without a letter before it, the space starts at 0. Behind a letter at 100 that is 10 wide, an
  // end_x of 130 gives x 110 and width 20.
  if (!letters_.empty()) {
    const LETTER& last = letters_.back();
    space.x = static_cast<uint16_t>(last.x + last.width);
    space.baseline = last.baseline;
    space.zone = last.zone;
  }
  if (end_x > space.x) space.width = static_cast<uint16_t>(end_x - space.x);
  space.code = u' ';
  space.space_count = static_cast<uint32_t>(count);
  space.dictionary = space.second_dictionary = kLetterNoDictionary;
  letters_.push_back(space);
}

void CLetterCont::AddLineEnd() {
  if (!letters_.empty()) letters_.back().flags |= kLetterLineEnd;
}

void CLetterCont::Append(const CLetterCont& page) {
  const size_t count = letters_.size();
  const auto first_alternative = static_cast<uint32_t>(alternatives_.size());
  alternatives_ += page.alternatives_;
  letters_.insert(letters_.end(), page.letters_.begin(), page.letters_.end());
  for (LETTER& letter : std::span(letters_).subspan(count)) {
    // The offset counted from the start of the page's own string: behind 7 characters, 3 becomes
    // 10.
    if (letter.alternative_count > 0) letter.alternatives += first_alternative;
  }
}

void CLetterCont::KeepFirst(int32_t count) {
  letters_.resize(std::min(letters_.size(), static_cast<size_t>(count)));
}

// The pointer leads into letters_, so adding letters may leave it dangling.
LETTER* CLetterCont::GetText(int32_t* count) {
  *count = static_cast<int32_t>(letters_.size());
  return letters_.data();
}

uint32_t CLetterCont::insertAltern(uint32_t* alternatives, uint8_t* alternative_count,
                                   int32_t index, const char16_t* text, int32_t /*reserved*/) {
  if (*alternative_count == std::numeric_limits<uint8_t>::max() || index < 0 ||
      index > *alternative_count) {
    return 1;
  }
  // A letter's alternatives stand together, so the grown list moves to the end of the store.
  std::u16string list;
  LETTER letter = {};
  letter.alternatives = *alternatives;
  letter.alternative_count = *alternative_count;
  // One round more than there are alternatives, so that an index equal to their number puts the
  // text last.
  for (int32_t i = 0; i <= *alternative_count; ++i) {
    if (i == index) (list += text) += u'\0';
    if (i < *alternative_count) (list += Alternative(letter, i)) += u'\0';
  }
  *alternatives = static_cast<uint32_t>(alternatives_.size());
  ++*alternative_count;
  alternatives_ += list;
  return 0;
}

std::u16string_view CLetterCont::Alternative(const LETTER& letter, int32_t index) const {
  if (index < 0 || index >= letter.alternative_count) return {};
  size_t begin = letter.alternatives;
  // Each zero passed is one alternative skipped. With "ab" and "c" stored from 0, index 1 finds
  // the zero at 2 and starts at 3.
  for (; index > 0; --index) begin = alternatives_.find(u'\0', begin) + 1;
  return std::u16string_view(alternatives_).substr(begin, alternatives_.find(u'\0', begin) - begin);
}

}  // namespace dorvane
