/*
 * Turns the guesses chosen for a word into text, finds what is odd about it, and decides whether
 * the reading replaces the best one so far. CandidateKeepBest leads: through CandidateEvaluate,
 * TextReader writes the text and counts in one pass, then the word classes are narrowed by
 * context, and flags and penalty points follow from them. All steps work on the same
 * VerifyCandidate, so their order matters: the span needs the text, the flags need the narrowed
 * classes, the cost needs the flags. A reading that isn't refused must still keep within limits on
 * lost confidence before it is copied.
 */
#include "engine/words/verify/reading_verdict.h"

#include <algorithm>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/languages.h"
#include "engine/classify/word.h"
#include "engine/classify/word_list.h"

namespace dorvane {
namespace {

constexpr uint16_t kRaisedOrLowered = kRaisedReading | kLoweredReading;

// --- What the text looks like ---

struct ReadingStats {
  CharCounts counts;
  int length = 0;           // of the reading's text
  int free_characters = 0;  // raised or lowered, no part of the lexicon's word
  int inner_capitals = 0;
  int mixed_case = 0;  // letters in the rarer case, over the parts between hyphens
  bool starts_with_capital = false;
  bool has_parts = false;  // letters behind a hyphen
  bool has_upright = false;
  bool has_italic = false;
  bool has_stroke_letter = false;
  bool has_plain_i = false;      // a stroke without a dot, behind other letters
  bool has_same_letter = false;  // in its other case, as a further reading of the first one
  int inserted_hyphen = -1;      // its place
};

int CodeAt(const VerifyCandidate& reading, int place) {
  return static_cast<uint8_t>(reading.text[static_cast<size_t>(place)]);
}

// A raised M is the trade mark.
void SpellOutTradeMark(Guess& guess) {
  if (guess.Text().find('M') != std::string_view::npos) {
    GuessChangeText(guess, "TM");
  } else if (guess.Text().find('m') != std::string_view::npos) {
    GuessChangeText(guess, "tm");
  }
}

// Only the nearest further guess that differs in code but not in CharLexByte decides. It counts
// when both guesses carry the kLoweredByBands mark or neither does.
bool HasSameLetter(const Guess& guess) {
  const int code = guess.FirstCode();
  for (const Guess* other = guess.next; other != nullptr; other = other->next) {
    if (other->FirstCode() != code && CharLexByte(other->FirstCode()) == CharLexByte(code)) {
      return ((guess.marks ^ other->marks) & kLoweredByBands) == 0;
    }
  }
  return false;
}

// An I that hardly looks like an i, whose dot may have run into its stem.
bool IsPlainI(const Guess& guess) {
  constexpr int kFarBehind = 200, kClear = 700;
  if (guess.Text() != "I") return false;
  const Guess* small = guess.next;
  while (small != nullptr && small->Text() != "i") small = small->next;
  const int confidence = small != nullptr ? small->confidence : 0;
  return guess.confidence >= kClear && confidence + kFarBehind < guess.confidence;
}

// Reads the characters one by one and counts.
class TextReader {
 public:
  explicit TextReader(VerifyCandidate& reading) : reading_(reading) {}

  // False when the reading can't be a word.
  bool Read(ReadingStats& stats) {
    for (int i = 0; i <= reading_.depth; ++i) {
      Guess& guess = *reading_.guesses[static_cast<size_t>(i)];
      if ((guess.marks & kInsertedHyphen) != 0) stats.inserted_hyphen = stats.length;
      if ((guess.marks & kNamedByStroke) != 0) stats.has_stroke_letter = true;
      const Guess as_read = guess;  // its text may change
      for (const char character : as_read.Text()) {
        if (stats.length == VerifyCandidate::kMaxLetters) return false;
        reading_.text[static_cast<size_t>(stats.length++)] = character;
        if (!ReadCharacter(static_cast<uint8_t>(character), guess, stats)) return false;
      }
    }
    // The last part has no hyphen behind it; without this call its capitals would never reach the
    // stats.
    EndPart(stats);
    if (stats.length < VerifyCandidate::kMaxLetters) {
      reading_.text[static_cast<size_t>(stats.length)] = 0;
    }
    return true;
  }

 private:
  // False when a letter or digit of normal height comes behind a raised or lowered one: those may
  // stand only at the end, as a footnote's figure does.
  bool ReadCharacter(int code, Guess& guess, ReadingStats& stats) {
    if (CharClassTest(code, kHyphenMark) || (guess.marks & kInsertedHyphen) != 0) {
      EndPart(stats);
      is_behind_hyphen_ = true;
      return true;
    }
    if (!CharClassTest(code, kLetterOrDigit)) return true;

    const bool is_letter = CharClassTest(code, kLetterClass);
    if ((guess.marks & kRaisedOrLowered) != 0) {
      ++stats.free_characters;
      // Only the first raised letter is tried. Where T and M are raised one by one, that is the T,
      // which stays as it is, and so does the M: no "TTM" comes out.
      if (is_letter && (guess.marks & kRaisedReading) != 0 && !found_raised_letter_) {
        found_raised_letter_ = true;
        SpellOutTradeMark(guess);
      }
    } else if (stats.free_characters > 0) {
      return false;
    }
    if (guess.style.italic == kMarkNo) stats.has_upright = true;
    if (guess.style.italic == kMarkYes) stats.has_italic = true;
    if (is_behind_hyphen_) stats.has_parts = true;
    if (is_letter && stats.counts.Letters() == 0) stats.has_same_letter = HasSameLetter(guess);
    // A part's first letter is no inner capital: neither the L of "Jean-Luc" nor the D of "3D", as
    // digits don't count as letters.
    if (CharClassTest(code, kCapital) && part_.Letters() > 0) {
      ++part_inner_capitals_;
      stats.has_plain_i |= IsPlainI(guess);
    }
    CountCharacter(code, stats.counts);
    CountCharacter(code, part_);
    return true;
  }

  void EndPart(ReadingStats& stats) {
    // Taken for each part by itself: "USA-hotel" gives min(0, 2) + min(5, 0) = 0, where the whole
    // text would give 2.
    stats.mixed_case += std::min(part_.small_letters, part_inner_capitals_);
    stats.inner_capitals += part_inner_capitals_;
    part_ = {};
    part_inner_capitals_ = 0;
  }

  VerifyCandidate& reading_;
  CharCounts part_;
  int part_inner_capitals_ = 0;
  bool is_behind_hyphen_ = false;
  bool found_raised_letter_ = false;
};

// The text without the marks around it.
void FindSpan(VerifyCandidate& reading, ReadingStats& stats) {
  // Both loops leave at least one character, even of a text that is all marks. One opening mark in
  // front of "Wien" and two closing ones behind it give start 1 and end 4.
  const int last = std::max(stats.length - 1, 0);
  int start = 0;
  while (start < last && CharClassTest(CodeAt(reading, start), kOpeningMark)) ++start;
  int end = last;
  while (end > start && CharClassTest(CodeAt(reading, end), kClosingMark)) --end;
  stats.starts_with_capital = CharClassTest(CodeAt(reading, start), kCapital);
  reading.span_start = static_cast<uint8_t>(start);
  reading.span_end = static_cast<uint8_t>(end);
  // Inner marks count, raised and lowered characters don't: "Wien" with a raised 2 has length 4.
  reading.length = static_cast<uint8_t>(std::max(end - start + 1 - stats.free_characters, 0));
}

std::string_view SpanText(const VerifyCandidate& reading) {
  return {reading.text.data() + reading.span_start,
          static_cast<size_t>(reading.span_end - reading.span_start + 1)};
}

// A hyphen that nobody printed stands between two names alone.
bool InsertedHyphenFits(const VerifyCandidate& reading, const ReadingStats& stats) {
  // Takes the inserted hyphen for a single character. "Jean-Luc" fits; "jean-Luc" doesn't, nor
  // does a hyphen with nothing behind it.
  const int behind = stats.inserted_hyphen + 1;
  return stats.starts_with_capital && stats.inner_capitals == 0 && behind < stats.length &&
         CharClassTest(CodeAt(reading, behind), kCapital);
}

bool CandidateStats(VerifyCandidate& reading, ReadingStats& stats) {
  if (!TextReader(reading).Read(stats)) return false;
  FindSpan(reading, stats);
  const auto classes = static_cast<uint32_t>(reading.word_class);
  const int behind = reading.span_end + 1;
  // FindSpan has left closing marks outside the span, so this looks at the character right behind
  // the abbreviation: a full stop may belong to it, other punctuation refuses the reading.
  if ((classes & kAbbreviation) != 0 && behind < stats.length) {
    const int code = CodeAt(reading, behind);
    if (CharClassTest(code, kPunctuation) && code != '.') return false;
  }
  if (stats.free_characters > 0 && (classes & kFallbackWord) != 0) return false;
  return stats.inserted_hyphen < 0 || InsertedHyphenFits(reading, stats);
}

// --- What speaks against it ---

bool IsBesideItsOtherHalf(const VerifyCandidate& reading) {
  return (reading.next_word_class & kSecondHalf) != 0 ||
         (reading.previous_word_class & kFirstHalf) != 0;
}

// The classes that are left when the text and the next word are looked at.
uint32_t ClassesInContext(const VerifyCandidate& reading, const ReadingStats& stats) {
  constexpr uint32_t kCapitalisedClasses = kAddressNames | kCapitalisedWord;
  constexpr uint32_t kAnyClass = 0x7fffffff;
  auto classes = static_cast<uint32_t>(reading.word_class);
  const uint32_t next = reading.next_word_class;
  if (((classes | next) & (kCapitalisedClasses | kPostcode)) != 0) {
    if ((classes & kCapitalisedClasses) != 0 && !stats.starts_with_capital) {
      classes &= ~kAddressNames;
    }
    // A place name holds up only before a region name, a region name only before a postcode, and
    // both before a word without a class. A next word that has some other class as well takes them
    // away.
    if ((next & (kAnyClass & ~kRegionName)) != 0) classes &= ~kPlaceName;
    if ((next & (kAnyClass & ~kPostcode)) != 0) classes &= ~kRegionName;
  }
  const std::string_view text(reading.text.data(), static_cast<size_t>(stats.length));
  // CandidateCost refuses a capitalised word of two characters that lacks its capital; without the
  // class, that rule passes these two by.
  if (text == "\xE9n" || text == "\xE9s") classes &= ~kCapitalisedWord;
  return classes;
}

uint16_t MatchFlags(const VerifyCandidate& reading, const ReadingStats& stats) {
  const auto classes = static_cast<uint32_t>(reading.word_class);
  // Such a word gets kClassRefused and no other flag. Weak fragments and pattern words go on to
  // the tests below.
  if ((classes & (kWeakFragment | kPatternWord)) == 0 && IsBesideItsOtherHalf(reading)) {
    return kClassRefused;
  }
  int flags = 0;
  const CharCounts& counts = stats.counts;
  if (stats.has_same_letter) flags |= kOtherReading;
  if (stats.has_stroke_letter) flags |= kHasStrokeLetter;
  if (stats.free_characters > 0) flags |= kHasRaisedLetters;
  if (stats.has_upright && stats.has_italic) flags |= kMixedSlant;
  if ((classes & kOrdinaryWord) == 0 && counts.Letters() > 0 && counts.digits > 0) {
    flags |= kLettersAndDigits;
  }
  if ((classes & kCapitalisedWord) != 0 && !stats.starts_with_capital && !stats.has_parts) {
    flags |= kLostCapital;
  }
  // "Nato" sets the flag; "NATO" and "nato" don't.
  if ((classes & kWordOfOneCase) != 0 && !stats.has_parts && counts.small_letters > 0 &&
      (stats.inner_capitals > 0 || stats.starts_with_capital)) {
    flags |= kMixedCase;
  }
  return static_cast<uint16_t>(flags);
}

constexpr int kRefused = -1;

int CandidateCost(const VerifyCandidate& reading, const ReadingStats& stats, int case_rank) {
  const auto classes = static_cast<uint32_t>(reading.word_class);
  const auto has = [&reading](int flags) { return (reading.match_flags & flags) != 0; };
  if (has(kMustBeInLexicon)) return kRefused;
  // Equality, not a bit test: a word that has another class besides the pattern isn't held to
  // these rules.
  if (classes == kPatternWord) {
    // A lone stroke may as well be an I.
    const bool is_lone_digit = stats.counts.digits == 1 && SpanText(reading) != "1";
    if ((reading.length == 1 && !is_lone_digit) ||
        has(kMixedSlant | kLettersAndDigits | kMixedCase))
      return kRefused;
  } else if ((classes & kCapitalisedWord) != 0 && reading.length < 3 &&
             !stats.starts_with_capital) {
    return kRefused;
  }
  if (reading.negated_class != 0) return 0;

  int points = 0;
  if (has(kMixedCase)) points += 330;
  if (classes == 0) points += 1000;
  if (reading.length < 4) points += 20;
  if (has(kHasStrokeLetter)) points += 500;
  if (has(kLettersAndDigits)) points += 500;
  if (has(kLostCapital)) points += 250;
  if (has(kHasRaisedLetters)) points += 160;
  if ((classes & kWeakFragment) != 0 && stats.length == 1) points += 100;
  // Replaces the points gathered above instead of adding to them; only the case rank comes on top.
  if (has(kClassRefused)) points = 200;
  // "hOUse" has two letters in the rarer case, so rank 1. If nothing else speaks against it, it
  // costs 330 + 250 = 580.
  return points + 250 * case_rank;
}

int CandidateEvaluate(VerifyCandidate& reading) {
  ReadingStats stats;
  if (!CandidateStats(reading, stats)) return kRefused;
  if (reading.negated_class == 0) {
    reading.word_class = static_cast<int32_t>(ClassesInContext(reading, stats));
    reading.match_flags = MatchFlags(reading, stats);
  }
  const auto classes = static_cast<uint32_t>(reading.word_class);
  if ((classes & kFallbackWord) != 0 && stats.has_upright && stats.has_italic) return kRefused;

  int case_rank = 0;
  if ((classes & kExactSpelling) != 0) {
    if (!WordListHas(SpanText(reading))) reading.match_flags |= kMixedCase;
  } else if (stats.mixed_case > 0) {
    if (stats.has_plain_i) return kRefused;  // "cillum" is no "cilium"
    // One letter in the rarer case costs only the 330 points of the flag; each further one adds
    // 250.
    case_rank = stats.mixed_case - 1;
    reading.match_flags |= kMixedCase;
  }
  // Tests the narrowed classes, so a word whose only accepted class fell to its context fails as
  // well. The option decides whether that refuses the reading or gives it a fixed price.
  if ((reading.accepted_classes & classes) == 0 &&
      (reading.user_classes & reading.negated_class) == 0) {
    reading.match_flags |=
        (reading.options & kOnlyLexiconWords) != 0 ? kMustBeInLexicon : kClassRefused;
  }
  return CandidateCost(reading, stats, case_rank);
}

// Two words with different letters have different signatures, nearly always; case doesn't count.
uint64_t Signature(const VerifyCandidate& reading) {
  std::array<uint32_t, 4> bytes{};
  size_t count = 0;
  for (int i = reading.span_start; i <= reading.span_end; ++i) {
    const int code = CodeAt(reading, i);
    if (!CharClassTest(code, kLetterOrDigit)) continue;
    // The first character goes to bytes[1], the fourth to bytes[0], the fifth to bytes[1] again.
    // Two letters four places apart can thus change places unnoticed.
    bytes[++count % bytes.size()] ^= static_cast<uint32_t>(CharLexByte(code));
  }
  return bytes[0] << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

}  // namespace

void CountCharacter(int code, CharCounts& counts) {
  if (CharClassTest(code, kCapital)) ++counts.capitals;
  if (CharClassTest(code, kSmallLetter)) ++counts.small_letters;
  if (CharClassTest(code, kDigit)) ++counts.digits;
}

bool CandidateKeepBest(VerifyCandidate& reading, VerifyCandidate& kept) {
  constexpr uint32_t kMostLoss = 2000, kMostLossPerLetter = 330, kMostLossOfWeakWord = 200;
  constexpr uint32_t kMostLossOfWord = 130, kMostLossInStrangeText = 20;  // per letter
  constexpr uint32_t kMostOfLetters = 90, kMostInMixedCase = 50;          // "RGB" is no "ROB"
  constexpr int kShortWord = 3, kLongName = 8;
  if (reading.word_class < 0) {
    // A class of -0x40 becomes a negated_class of 0x40. Unsigned arithmetic keeps even the lowest
    // int32_t from overflowing.
    reading.negated_class = 0 - static_cast<uint32_t>(reading.word_class);
    reading.word_class = 0;
  }
  const int penalty = CandidateEvaluate(reading);
  if (penalty == kRefused) {
    reading.word_class = 0;
    reading.negated_class = 0;
    return false;
  }
  // Strictly less, so that of two equal readings the earlier one stays.
  const bool is_cheaper = reading.cost + static_cast<uint32_t>(penalty) <
                          kept.cost + static_cast<uint32_t>(int32_t{kept.penalty});
  const bool kept_is_word = (static_cast<uint32_t>(kept.word_class) & ~kFallbackWord) != 0;
  const auto keep = [&] {
    // Copies what the reading holds at this moment, so its flags and signature must be set before.
    kept = reading;
    kept.penalty = static_cast<int16_t>(penalty);
  };

  // Both limits count from first_loss: at 330 a letter, six letters may lose less than 1980, while
  // seven would come to 2310 and are held to 2000.
  const auto is_within = [&reading](uint32_t per_letter) {
    return reading.cost < reading.first_loss + kMostLoss &&
           reading.cost < reading.first_loss + per_letter * reading.length;
  };
  const bool is_mixed_case = (reading.match_flags & kMixedCase) != 0;
  if (is_mixed_case && reading.overruled > 0) return false;  // "Jöns" is no "JOns"
  if ((static_cast<uint32_t>(reading.word_class) & kFallbackWord) != 0) {
    // A fallback word doesn't replace a real one, whatever it costs, and doesn't end the search.
    if (!kept_is_word && is_cheaper && is_within(kMostLossPerLetter)) keep();
    return false;
  }
  // Nearly everything fits a pattern once its marks are left out, and some short word. That proves
  // nothing against a letter that was read clearly.
  const bool is_pattern = reading.word_class == kPatternWord;
  const bool is_strange = (reading.options & kStrangeLanguage) != 0;
  const bool is_ordinary = (static_cast<uint32_t>(reading.word_class) & kOrdinaryWord) != 0;
  const uint32_t most_of_letters = is_mixed_case ? kMostInMixedCase : kMostOfLetters;
  // An ordinary word of four letters must lose less than 520 in all, and its loss_of_letters must
  // stay below 360, or below 200 in mixed case.
  if (is_ordinary && (!is_within(kMostLossOfWord) ||
                      reading.loss_of_letters >= most_of_letters * reading.length)) {
    return false;
  }
  if (is_strange && !is_pattern && !is_within(kMostLossInStrangeText)) return false;
  if ((is_pattern || reading.length == 1) && !is_within(kMostLossOfWeakWord)) return false;
  // Vietnamese words are single syllables, and another accent makes another one.
  const bool is_short = reading.length <= kShortWord || VietnameseEnabled();
  if ((is_pattern || is_short) && reading.overruled > 0) return false;
  // Lexicons know few names: "Gomer" is no "Comer".
  const bool may_be_name =
      reading.length < kLongName && CharClassTest(CodeAt(reading, reading.span_start), kCapital);
  if (may_be_name && reading.exchanged > 0) return false;
  if (is_short && is_mixed_case) return false;  // "10K" is no "lok"
  reading.signature = Signature(reading);
  // Both words get the flag, even when the new one isn't kept afterwards. As keep() copies the
  // reading, this has to come first.
  if (kept_is_word && (reading.match_flags & kMixedCase) == 0 &&
      reading.signature != kept.signature) {
    reading.match_flags |= kOtherReading;
    kept.match_flags |= kOtherReading;
  }
  // A negated class wins over a kept reading without one even when it costs more; otherwise only a
  // cheaper reading is kept.
  if (!is_cheaper && (reading.negated_class == 0 || kept.negated_class != 0)) return false;
  keep();
  return reading.cost == reading.first_loss && penalty == 0;
}

}  // namespace dorvane
