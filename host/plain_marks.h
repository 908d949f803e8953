// Hosts get the plain form of dashes and quotes, and the printed one as its alternative.
#ifndef DORVANE_HOST_PLAIN_MARKS_H_
#define DORVANE_HOST_PLAIN_MARKS_H_

#include <string_view>

#include "hostkit/host_api.h"

namespace dorvane {

inline constexpr std::u16string_view kPrintedMarks = u"\u2013\u2014\u2018\u2019\u201C\u201D";

// The character itself when it has no plain form, or the host wants quotes as they are printed.
inline char16_t PlainMark(char16_t character) {
  switch (character) {
    case u'\x2013':
    case u'\x2014':
      return u'-';
    case u'\x2018':
    case u'\x2019':
      return sts_quoteInDvn ? character : u'\'';
    case u'\x201C':
    case u'\x201D':
      return sts_quoteInDvn ? character : u'"';
    default:
      return character;
  }
}

}  // namespace dorvane

#endif  // DORVANE_HOST_PLAIN_MARKS_H_
