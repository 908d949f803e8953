/*
 * Groups languages by alphabet and merges two readings of a page line by line. Letters are cut
 * into lines, which are spans into their container; lines of both readings are paired by position,
 * and the surer one is copied with its alternatives into a new container. TakenLines then compares
 * the merged text with a copy made before the merge, so that copy has to be taken first.
 */
#include "program/alphabets.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <span>
#include <string>
#include <utility>

#include "host/language_table.h"

namespace dorvane {
namespace {

using Line = std::span<const LETTER>;

// Vietnamese has letters of its own in the code page of the western languages.
std::pair<ShapeGroup, bool> AlphabetOf(HostLanguage language) {
  // A language that the table lacks counts as Latin 1.
  const auto* row = std::ranges::find(kLanguageTable, static_cast<int32_t>(language),
                                      &LanguageRow::host_language);
  const ShapeGroup group = row != std::end(kLanguageTable) ? row->group : ShapeGroup::kLatin1;
  return {group, language == HostLanguage::kVietnamese};
}

// The spans hold only while the container keeps its letters unchanged. No line is empty, so front
// and back may be used, and the last letter ends a line even without the flag.
std::vector<Line> LinesOf(CLetterCont& letters) {
  int32_t count = 0;
  const LETTER* const text = letters.GetText(&count);
  std::vector<Line> lines;
  for (const LETTER *first = text, *letter = text; letter != text + count; ++letter) {
    if ((letter->flags & kLetterLineEnd) == 0 && letter + 1 != text + count) continue;
    lines.emplace_back(first, letter + 1);
    first = letter + 1;
  }
  return lines;
}

// How sure its letters are, 1 at most. Those of unknown words count half. Marks are none, and the
// dots of a leader are many.
double Certainty(Line line) {
  double sum = 0;
  int count = 0;
  for (const LETTER& letter : line) {
    if (IsPlainMark(letter.code)) continue;
    ++count;
    // The unverified flag shares the byte with the doubt. A doubt of 40 gives 0.6, or 0.3 with the
    // flag.
    const int doubt = letter.confidence & ~kLetterUnverified;
    const double certainty = std::max(100 - doubt, 0) / 100.0;
    sum += (letter.confidence & kLetterUnverified) != 0 ? certainty / 2 : certainty;
  }
  return count > 0 ? sum / count : 0;
}

// Both readings may find other columns; then the lines don't correspond.
bool IsSameLine(Line line, Line other) {
  const LETTER &first = line.front(), &last = line.back();
  const LETTER &other_first = other.front(), &other_last = other.back();
  // At a height of 30, baselines may differ by 15 and either end of the line by 30.
  const int height = std::max<int>(first.font_height, first.height);
  const auto is_near = [height](int a, int b) { return std::abs(a - b) <= height; };
  return 2 * std::abs(first.baseline - other_first.baseline) <= height &&
         is_near(first.x, other_first.x) &&
         is_near(last.x + last.width, other_last.x + other_last.width);
}

void Append(const CLetterCont& from, Line line, uint16_t last_flags, CLetterCont& to) {
  for (const LETTER& letter : line) {
    LETTER copy = letter;
    // The alternatives belong to the other container, so the copy starts with none and gets them
    // anew in this one.
    copy.alternatives = copy.alternative_count = 0;
    if (&letter == &line.back()) copy.flags = last_flags;
    for (int32_t i = 0; i < letter.alternative_count; ++i) {
      const std::u16string text(from.Alternative(letter, i));
      to.insertAltern(&copy.alternatives, &copy.alternative_count, i, text.c_str(), 0);
    }
    to.AddLetter(copy);
  }
}

}  // namespace

std::vector<std::vector<HostLanguage>> ByAlphabet(const std::vector<HostLanguage>& languages) {
  std::vector<std::vector<HostLanguage>> groups;
  for (const HostLanguage language : languages) {
    const auto group = std::ranges::find_if(groups, [language](const auto& known) {
      return AlphabetOf(known.front()) == AlphabetOf(language);
    });
    if (group != groups.end()) {
      group->push_back(language);
    } else {
      groups.push_back({language});
    }
  }
  return groups;
}

bool IsPlainMark(char16_t character) {
  return character < 0x80 && std::isalnum(character) == 0;
}

double CertaintyOf(CLetterCont& letters) {
  int32_t count = 0;
  const LETTER* const text = letters.GetText(&count);
  return Certainty({text, static_cast<size_t>(count)});
}

void TakeSurerLines(CLetterCont& letters, CLetterCont& other) {
  const std::vector<Line> other_lines = LinesOf(other);
  CLetterCont best;
  bool is_surer = false;
  for (const Line line : LinesOf(letters)) {
    const auto same = std::ranges::find_if(
        other_lines, [line](Line candidate) { return IsSameLine(line, candidate); });
    // Between equals, the line is in the alphabet of the one before it.
    const double gain = same != other_lines.end() ? Certainty(*same) - Certainty(line) : -1;
    if (gain != 0) is_surer = gain > 0;
    // The flags at the end come from the line replaced, which keeps the page's division into
    // lines.
    Append(is_surer ? other : letters, is_surer ? *same : line, line.back().flags, best);
  }
  letters = std::move(best);
}

CLetterCont TakenLines(CLetterCont& letters, CLetterCont& before) {
  CLetterCont taken;
  const std::vector<Line> old_lines = LinesOf(before);
  size_t index = 0;
  for (const Line line : LinesOf(letters)) {
    // Lines are paired by number, so the earlier reading must have at least as many, in the same
    // order.
    const Line old = old_lines[index++];
    if (std::ranges::equal(line, old, {}, &LETTER::code, &LETTER::code)) continue;
    Append(letters, line, line.back().flags | kLetterLineEnd, taken);
  }
  return taken;
}

}  // namespace dorvane
