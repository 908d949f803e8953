/*
 * Turns the recognised words of a page into the tokens from which the page document is built, then
 * corrects the characters in that document. EmitPageText starts the page and draws words one by
 * one; EmitWord cleans a word, finds its zone, opens or continues a line there and sends boxes,
 * fonts, marks and characters. What has been told so far is kept in g_emission, with one
 * ZoneProgress per zone number. Once the words are through, corrections that need the whole page
 * work directly on the zones' characters. The closing token of a page is sent by EmitStateReset,
 * so that has to be called while the page's extents and skew are still held.
 */
#include "engine/document/emission.h"

#include <algorithm>
#include <cassert>
#include <memory>
#include <span>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/reading_listener.h"
#include "engine/classify/settled_character.h"
#include "engine/classify/word.h"
#include "engine/classify/zone_language.h"
#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/line_baseline.h"
#include "engine/document/page_document.h"
#include "engine/document/page_tokens.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/host_words/host_words.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/page/page_comparisons.h"
#include "engine/words/page/page_marks.h"
#include "engine/words/records/word_records.h"
#include "engine/words/run/word_stream.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// How far the text of a zone has been told.
struct ZoneProgress {
  bool is_open = false;
  bool is_line_open = false;
  int32_t last_right = 0;             // of the last word
  const TextLineRec* line = nullptr;  // good while the line is open
  int32_t last_baseline = kDocUnset;
  int font = 0;
  bool is_told = false;  // that words of this zone come
  // Differs from the zone's own number where a chain shares out words: the part holds the text,
  // but the head's language applied when it was read.
  int read_in = 0;       // the zone whose characters its words have
};

// EmitStateReset replaces all of it at once. Positions and sizes in here are pixels; they are
// converted when a token is sent.
struct Emission {
  EngineVector<ZoneProgress> zones;  // by number
  int zone = 0;                      // the current one
  bool is_underlined = false;
  int32_t sequence = 0;  // of lines and white runs
  BaselineSamples baseline;

  int32_t text_width = 0;  // the page, or more where text reaches beyond
  int32_t text_height = 0;
  int64_t skew_sum = 0;
  int32_t skew_count = 0;

  int64_t character_count = 0;  // that the document must have got

  bool marks_all_uncertain = false;  // settings
  int32_t lowest_confidence = 0;
  bool has_boxes_in_pixels = false;
};

Emission g_emission;

// Growing the table may move its entries, so a reference from here holds until a call with a
// higher number. EmitWord ends the old zone's line before it fetches the entry of the new one.
ZoneProgress& ProgressOf(int zone) {
  EngineVector<ZoneProgress>& zones = g_emission.zones;
  if (zones.size() <= static_cast<size_t>(zone)) zones.resize(zone + 1);
  return zones[zone];
}

bool IsFramed(int zone) {
  const ZoneType type = ZoneGetType(zone);
  return type == ZoneType::kFramed || type == ZoneType::kFramedCaption;
}

// Heads a chain of zones that share out its words.
bool HasChain(int zone) {
  return ZoneGetInt(zone, ZoneProperty::kNextInChain) > 0 &&
         ZoneGetInt(zone, ZoneProperty::kTable) <= 0;
}

// Frames leave pieces of their rules behind. "_exit" is none.
bool IsPieceOfRule(const WordChunk& word) {
  if (word.letters == nullptr || !word.letters->Text().starts_with('_')) return false;
  const Letter* letter = word.letters;
  while (letter != nullptr && !TextHasClass(letter->Text(), kLetterOrDigit)) letter = letter->next;
  // A single letter or digit anywhere saves the word: "__" is a piece of a rule, "_1" isn't.
  return letter == nullptr;
}

const Guess* FirstGuess(const WordChunk& word) {
  return word.letters == nullptr ? nullptr : word.letters->guesses;
}

// One letter with a guess is enough. StartLine opens a zone on this condition.
bool HasReading(const WordChunk& word) {
  const Letter* letter = word.letters;
  while (letter != nullptr && letter->guesses == nullptr) letter = letter->next;
  return letter != nullptr;
}

// What stands for characters in a reading, but for the soft hyphen, is written.
bool IsWritten(char character) {
  const auto code = static_cast<uint8_t>(character);
  // CountCharacters and SendReading share this test, so that the number counted and the characters
  // sent agree.
  return code != kRejectedCode && code != kSoftHyphen && !VeldCharIsBlank(code);
}

// Must follow what SendWord sends. A letter without guesses counts as one, for its 'E'; a reading
// of two written characters counts as two; a soft hyphen counts as none. A leader belongs to a
// white run and adds no characters.
int CountCharacters(const WordChunk& word) {
  if ((word.marks & kLeaderWord) != 0) return 0;
  int count = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    count += letter->guesses == nullptr
                 ? 1
                 : static_cast<int>(std::ranges::count_if(letter->guesses->Text(), IsWritten));
  }
  return count;
}

// Every character of the words must stand in the document once, and each in one line.
[[maybe_unused]] bool IsAllTextThere() {
  int64_t in_zones = 0, in_lines = 0;
  for (const DocZone& zone : CurrentDocument().page.zones) {
    in_zones += static_cast<int64_t>(zone.characters.size());
    // A deleted line has a negative first position, from which CharCount would make up characters.
    for (const DocLine& line : zone.lines) in_lines += line.IsDeleted() ? 0 : line.CharCount();
  }
  return in_zones == g_emission.character_count && in_lines == g_emission.character_count;
}

// 'U' is a toggle, so sending it with no underline open would begin one.
void CloseUnderline() {
  if (g_emission.is_underlined) SendToken('U');
  g_emission.is_underlined = false;
}

// --- Pages and lines ---

void StartPage() {
  SendPageStart();
  const PageRecord& page = CurrentPage();
  g_emission.text_width = page.width;
  g_emission.text_height = page.height;
  g_emission.skew_sum = 0;
  g_emission.skew_count = 0;
  g_emission.character_count = 0;
}

// Averages slopes and not their divisors. Lines with divisors 100 and 200 have added 100 and 50;
// the mean is 75, and 10000 / 75 gives a page divisor of 133. A mean of 0 would divide by zero and
// stands for no skew, and small means are held at the limit: 2 would give 5000 and becomes 3810.
int32_t PageSkew() {
  constexpr int32_t kScale = 10'000;
  if (g_emission.skew_count == 0) return kNoSkew;
  const int64_t mean = g_emission.skew_sum / g_emission.skew_count;
  return mean == 0 ? kNoSkew
                   : static_cast<int32_t>(std::clamp<int64_t>(kScale / mean, -kNoSkew, kNoSkew));
}

void EndPage() {
  // Lets EmitStateReset be called at any time, whether or not a page is open.
  if (!CurrentDocument().is_page_open) return;
  for (ZoneProgress& zone : g_emission.zones) zone.is_open = zone.is_line_open = false;
  SendToken('g', {PageSkew(), 0, 0, TenthMmFromX(g_emission.text_width),
                  TenthMmFromY(g_emission.text_height)});
}

int32_t BaselineOf(const TextLineRec& line, int32_t x) {
  if (line.estimate != nullptr) {
    // A weight of 0 means that the estimate has no baseline to offer; the samples of the line's
    // own letters answer then.
    const ReferenceValue row = EstimateValueAt(kBaseline, *line.estimate, x);
    if (row.weight != 0) return row.value;
  }
  return g_emission.baseline.RowAt(x, line.box);
}

void EndLine() {
  if (g_emission.zone == 0) return;
  ZoneProgress& progress = ProgressOf(g_emission.zone);
  if (!progress.is_line_open) return;
  progress.is_line_open = false;
  CloseUnderline();
  const Rect zone = ZoneGetBox(g_emission.zone);
  // Taken at the zone's left edge, not at the first word, and before the samples are cleared for
  // the next line.
  int32_t baseline = BaselineOf(*progress.line, std::max(zone.left, 0));
  g_emission.baseline.Clear();
  // Lines of a zone follow each other downwards.
  if (progress.last_baseline != kDocUnset) {
    // A line that comes out level with or above the one before is put one pixel below it: after
    // 500, a baseline of 498 becomes 501.
    baseline = std::max(baseline, progress.last_baseline + 1);
  }
  progress.last_baseline = baseline;
  SendToken('y', {TenthMmFromX(zone.right), TenthMmFromX(zone.right - progress.last_right),
                  TenthMmFromY(baseline)});
  // Text may reach beyond the page; EndPage reports the larger size.
  g_emission.text_width = std::max(g_emission.text_width, progress.last_right);
  g_emission.text_height = std::max(g_emission.text_height, baseline);
}

// Takes one sample per line, and none from an estimate with fewer than three slope samples. A
// divisor of 0 is taken as kNoSkew, so such a line adds 10000 / 3810 = 2.
void AddSkew(const TextLineRec* line) {
  constexpr int kEnoughSamples = 3;
  constexpr int32_t kScale = 10'000;
  if (line == nullptr || line->estimate == nullptr) return;
  const Estimate& estimate = *line->estimate;
  if (estimate.slope_samples < kEnoughSamples) return;
  g_emission.skew_sum += kScale / (estimate.slope_divisor == 0 ? kNoSkew : estimate.slope_divisor);
  ++g_emission.skew_count;
}

// A zone begins with its first recognised word. What comes before is taken for dirt.
void StartLine(const WordChunk& word, ZoneProgress& progress) {
  if (!progress.is_open) {
    // Leaves the line closed, by which EmitWord knows that the word is to be dropped.
    if (!HasReading(word)) return;
    if (!CurrentDocument().is_page_open) StartPage();
    // Forgets what an earlier page left under this number: baseline, font, and that the zone was
    // told.
    progress = {.is_open = true};
  }
  // In a chain the word already has the number of its part, so the indent is measured from the
  // part's edge.
  const int32_t left = ZoneGetBox(word.zone_id).left;
  SendToken('s', {word.zone_id, TenthMmFromX(left), TenthMmFromX(word.box.left - left),
                  g_emission.sequence++});
  progress.is_line_open = true;
  progress.line = word.line;
  if ((word.flags & kSpecialOrJoined) != 0) {
    SendToken('u', {TenthMmFromY(word.box.top), TenthMmFromX(word.box.left),
                    TenthMmFromX(word.box.right), TenthMmFromY(word.box.bottom),
                    (word.flags & kKeepPassResults) != 0 ? 1 : 0, kDocUnset});
  }
  AddSkew(word.line);
}

// --- Words ---

// What only fills a gap goes: leaders, and the underscores on a rule, which have no ink of their
// own.
void DropRefusedFillers(WordChunk& word) {
  // Walks by the link that points to a letter, so the first letter needs no case of its own. The
  // letter is unlinked before it is freed, and the link stays where it is to look at the
  // successor. Refused letters with ink remain until TakeOutRefusedMarks. The word may end up
  // without letters, which EmitWord checks.
  const bool is_leader = (word.marks & kLeaderWord) != 0;
  for (Letter** link = &word.letters; *link != nullptr;) {
    Letter& letter = **link;
    if ((is_leader || letter.piece_count == 0) && CharIsRefused(letter.FirstCode())) {
      LetterFree(std::exchange(*link, letter.next));
    } else {
      link = &letter.next;
    }
  }
}

// Soft hyphens aren't written. A refused one is, to be taken out with the other marks.
void WriteRefusedHyphens(const WordChunk& word) {
  // A soft hyphen would be sent as 'H' and never become a character, so TakeOutRefusedMarks
  // couldn't find it. As '-' it gets into the document and is replaced there.
  if (!CharIsRefused('-')) return;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (letter->guesses == nullptr) continue;
    std::ranges::replace(letter->guesses->text, static_cast<char>(kSoftHyphen), '-');
  }
}

// A word of marks that nobody could read is one unrecognised character.
void CollapseUnreadable(WordChunk& word) {
  constexpr int kFew = 2, kMany = 5;
  if ((word.verification_flags & kNotReadable) == 0) return;
  int letters = 0, rejects = 0, dots = 0;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    rejects += letter->guesses == nullptr;
    dots += letter->guesses != nullptr &&
            (letter->guesses->text[0] == ',' || letter->guesses->text[0] == '.');
  }
  // One reject never collapses a word and five always do. In between, rejects and dots together
  // must be more than half: of six letters, two rejects and one dot are 3 and the word stays; with
  // a second dot they are 4 and it collapses.
  if (rejects < kFew || (rejects < kMany && rejects + dots <= letters / 2)) return;
  // The first letter stays for the whole word, so it takes the word's box before the others are
  // freed.
  word.letters->box = word.box;
  LetterFreeChain(word.letters->next);
  word.letters->next = nullptr;
  LetterFreeGuesses(*word.letters);
}

// The zone of the chain that the middle of the word lies in, or 0.
int FindPart(int zone, const Rect& word) {
  // The head itself isn't tried, and the first part that fits wins. A middle exactly on an edge
  // lies in no part. The 0 then goes into the word's zone number, for which EmitWord drops the
  // word.
  const int32_t x = word.right - (word.right - word.left + 1) / 2;
  const int32_t y = word.bottom - (word.bottom - word.top + 1) / 2;
  for (int part = ZoneGetInt(zone, ZoneProperty::kNextInChain); part > 0;
       part = ZoneGetInt(part, ZoneProperty::kNextInChain)) {
    const Rect box = ZoneGetBox(part);
    if (box.left < x && x < box.right && box.top < y && y < box.bottom) return part;
  }
  return 0;
}

// Collects the feet of letters for BaselineOf. Suspects and raised or lowered readings would pull
// the row away from the line.
void AddBaselineSamples(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    const Guess* guess = letter->guesses;
    if (guess == nullptr || letter->HasFlags(kSuspect) ||
        (guess->marks & (kRaisedReading | kLoweredReading)) != 0) {
      continue;
    }
    bool stands_on_line = true;
    // Keeps the class bits that all characters of the reading share. A reading of punctuation, or
    // of characters with no class in common, gives no sample, nor does one in which a single
    // character doesn't end at the baseline.
    uint32_t common_class = kLetterOrDigit;
    for (const char character : guess->Text()) {
      const auto code = static_cast<uint8_t>(character);
      stands_on_line = stands_on_line && CharExtentTest(code, kBottomAtBaseline);
      common_class &= CharClassGet(code, kLetterOrDigit);
    }
    if (stands_on_line && common_class != 0) {
      g_emission.baseline.Add(letter->box.left, letter->box.bottom);
    }
  }
}

void SendWordBox(const WordChunk& word) {
  const bool is_special = (word.flags & kSpecialOrJoined) != 0;
  // A special or joined word has its own bottom for a baseline, whatever the row of the line is.
  const int32_t baseline = is_special ? word.box.bottom : word.baseline_row;
  const int32_t is_leader = (word.marks & kLeaderWord) != 0 ? 1 : 0;
  const Rect& box = word.box;
  if (g_emission.has_boxes_in_pixels) {
    SendToken('b', {box.left, box.top, box.right, box.bottom, baseline, is_leader});
  } else {
    SendToken('b', {TenthMmFromX(box.left), TenthMmFromY(box.top), TenthMmFromX(box.right),
                    TenthMmFromY(box.bottom), TenthMmFromY(baseline), is_leader});
  }
}

// Goes ahead of the character it describes. These boxes are pixels whatever the setting for word
// boxes says.
void SendBoxAndConfidence(const Rect& box, int32_t confidence) {
  SendToken('Y', {box.left, box.top, box.right, box.bottom});
  SendToken('q', {confidence});
}

// Runs of readings that the passes keep apart are enclosed in a pair of marks each.
struct MarkedRuns {
  // Closes before it opens, so a change from one kind to the other doesn't overlap: going from
  // first to second sends the closing 'B' and then the opening 'S'.
  void Set(bool is_first, bool is_second) {
    if (!is_first) Toggle('B', has_first, false);
    if (!is_second) Toggle('S', has_second, false);
    Toggle('B', has_first, is_first);
    Toggle('S', has_second, is_second);
  }
  static void Toggle(char tag, bool& state, bool wanted) {
    if (state != wanted) SendToken(tag);
    state = wanted;
  }

  bool has_first = false;
  bool has_second = false;
};

void SendReading(const Letter& letter, bool marks_uncertain) {
  const Guess& guess = *letter.guesses;
  const std::string_view text = guess.Text();
  for (size_t i = 0; i < text.size(); ++i) {
    const char character = text[i];
    if (marks_uncertain && guess.confidence < g_emission.lowest_confidence) SendToken('Q');
    // A reading of several characters has one box and one confidence; each character gets its
    // share of the box and the whole confidence.
    SendBoxAndConfidence(BoxOfPart(letter.box, i, text.size()), guess.confidence);
    if (static_cast<uint8_t>(character) == kSoftHyphen) {
      SendToken('H');
    } else if (IsWritten(character)) {
      VeldCharAdd(static_cast<uint8_t>(character));
    }
  }
}

void ChangeFont(int font, ZoneProgress& progress) {
  // The font is noted when SendFontChange reports success, so a change that wasn't sent is tried
  // again with the next word.
  if (font != progress.font && SendFontChange(font)) progress.font = font;
}

void SendLeader(const WordChunk& word, ZoneProgress& progress) {
  if (word.font_id != 0) ChangeFont(word.font_id, progress);
  const Guess* guess = FirstGuess(word);
  // A leader that wasn't read is told as dots.
  const char leader = guess == nullptr ? '.' : guess->text[0];
  SendToken('l', {std::string_view(&leader, 1), TenthMmFromX(word.box.left),
                  TenthMmFromX(word.box.Across()), g_emission.sequence++});
}

void SendWord(const WordChunk& word, ZoneProgress& progress) {
  constexpr int32_t kMustBeInLexicon = 2;
  SendWordBox(word);
  if ((word.marks & kLeaderWord) != 0) return SendLeader(word, progress);
  // Comes once for each opening of a zone, ahead of its first characters. Leaders have returned
  // above and don't count as text.
  if (!progress.is_told) {
    progress.is_told = true;
    SendToken('e', {word.zone_id});
    if (ZoneGetType(word.zone_id) == ZoneType::kTableCell) {
      SendToken('n', {ZoneGetInt(word.zone_id, ZoneProperty::kTable)});
    }
  }
  ChangeFont(word.font_id, progress);
  if ((word.verification_class & kMarkedWords) != 0) SendToken('v');
  // Where the zone demands words from the lexicon, a word without a verification class is sent
  // with confidence 0. Its characters then get no marks of their own unless the setting asks for
  // marks everywhere.
  const bool is_refused = word.verification_class == 0 &&
                          ZoneGetInt(word.zone_id, ZoneProperty::kWordChecking) == kMustBeInLexicon;
  SendToken('w', {is_refused ? 0 : word.confidence});
  const bool marks_uncertain = !is_refused || g_emission.marks_all_uncertain;
  MarkedRuns runs;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    // Skips the change of runs, so an open run goes on across an unread letter.
    if (letter->guesses == nullptr) {
      SendBoxAndConfidence(letter->box, 0);
      SendToken('E');
      continue;
    }
    const uint16_t marks = letter->guesses->marks;
    runs.Set((marks & kLoweredReading) != 0, (marks & kRaisedReading) != 0);
    SendReading(*letter, marks_uncertain);
  }
  // Without this, an open mark would reach into the next word.
  runs.Set(false, false);
}

void EmitWord(WordChunk& word) {
  // Comes first because the tests for refused characters below go by the selected language.
  SelectZoneLanguage(word);
  const bool is_hosts = IsHostsWord(word);
  // Words that the host has read are passed on as they are, without clean-up and without the test
  // for pieces of rules.
  if (!is_hosts) {
    DropRefusedFillers(word);
    if (word.letters == nullptr) return;
    WriteRefusedHyphens(word);
    CollapseUnreadable(word);
  }
  // Kept before the chain puts the number of a part in its place.
  const int read_in = word.zone_id;
  bool is_part = false;
  if (HasChain(word.zone_id)) {
    SendTableGrid(word.zone_id);
    word.zone_id = static_cast<uint16_t>(FindPart(word.zone_id, word.box));
    is_part = true;
  }
  // Also catches the 0 of a word that lies in no part of its chain.
  if (word.zone_id < 1 || word.zone_id > kLastDocZone) return;
  const bool is_framed = IsFramed(word.zone_id);
  if ((is_framed || is_part) && !is_hosts && IsPieceOfRule(word)) return;

  if (word.zone_id != g_emission.zone) {
    // EndLine works on the current zone, so it has to run before the number changes. It also
    // clears the baseline samples, which is why those of this word are added afterwards.
    EndLine();
    g_emission.zone = word.zone_id;
  }
  ZoneProgress& progress = ProgressOf(word.zone_id);
  AddBaselineSamples(word);
  const bool may_underline = !is_framed && !is_part;
  const bool is_leader = (word.marks & kLeaderWord) != 0;
  const bool is_underlined = (word.marks & kUnderlined) != 0;
  // Closed before the white run is sent and opened again after it, so the gaps at both ends stay
  // without underline. A leader leaves an underline open, so it may run on through one.
  if (may_underline && !is_leader && !is_underlined) CloseUnderline();
  if (progress.is_line_open) {
    // Words may touch or overlap: with the last one ending at 300 and this one starting at 298,
    // the gap is 1 and not -2.
    const int32_t gap = std::max(word.box.left - progress.last_right, 1);
    SendToken('h', {TenthMmFromX(progress.last_right), TenthMmFromX(gap), g_emission.sequence++});
  } else {
    SendUsedFonts();
    StartLine(word, progress);
  }
  // StartLine has refused the word as dirt before the zone's first reading.
  if (!progress.is_line_open) return;
  if (may_underline && is_underlined && !is_leader && !g_emission.is_underlined) {
    SendToken('U');
    g_emission.is_underlined = true;
  }
  // Set before the characters go out; the corrections at the end of the page leave characters
  // marked so alone.
  CurrentDocument().building.is_hosts = is_hosts;
  SendWord(word, progress);
  progress.read_in = read_in;
  progress.last_right = word.box.right;
  // Counted after the clean-up, from the letters that were sent.
  g_emission.character_count += CountCharacters(word);
}

// Word after word, until the page ends or the host has enough.
void EmitWords() {
  for (;;) {
    WordChunk* word = nullptr;
    int zone = 0;
    const WordResult result = NextRecognizedWord(word, zone);
    // Asked for results other than words, so a word that has been handed over is still sent and
    // freed.
    if (result != WordResult::kWord && StateHasAny(EngineState::kCancelRequested)) return;
    switch (result) {
      case WordResult::kWord: {
        // Frees the word on every way out of this case, including the early returns of EmitWord.
        const std::unique_ptr<WordChunk, decltype(&WordFree)> owner(word, WordFree);
        EmitWord(*word);
        break;
      }
      case WordResult::kLineEnd:
        EndLine();
        break;
      case WordResult::kZoneEnd:
        CloseUnderline();
        // With no current zone, EndLine does nothing until the next word names one.
        g_emission.zone = 0;
        break;
      case WordResult::kPageEnd:
        return;
      default:
        break;
    }
  }
}

void SelectLanguageOf(const DocZone& zone, const DocChar& character) {
  // Asks for the zone that the words were read in, since a part of a chain isn't the zone whose
  // language applied.
  SelectZoneLanguage(ProgressOf(zone.id).read_in, character.box);
}

// Whether the rest of the page may tell that these characters are others. It may not where the host
// has read them, or where the zone can't have the others.
bool MayBeReadAs(const DocZone& zone, std::span<const DocChar> characters,
                 std::string_view others) {
  // Needs at least one character. The language is selected first because it decides which
  // characters TextIsKnown accepts.
  SelectLanguageOf(zone, characters.front());
  return std::ranges::none_of(characters, &DocChar::is_hosts) && TextIsKnown(others);
}

// Characters that turned out to be others when the whole page was known.
void CorrectCharacters(EngineVector<SettledCharacter> settled) {
  const auto corner_of = [](const auto& character) {
    return std::pair(character.box.left, character.box.top);
  };
  // Sorted by corner so that each character finds its candidates by binary search. The sort is
  // stable, so corrections for the same corner keep their order.
  std::ranges::stable_sort(settled, {}, corner_of);
  for (DocZone& zone : CurrentDocument().page.zones) {
    for (DocChar& character : zone.characters) {
      for (const SettledCharacter& other :
           std::ranges::equal_range(settled, corner_of(character), {}, corner_of)) {
        // A shared corner isn't enough; box and reading must agree too. The code may have been
        // changed by the previous round, so a later entry applies if it names the new reading:
        // after 'l' became '1', a second entry for 'l' no longer fits.
        if (other.box != character.box || other.reading != static_cast<char>(character.code)) {
          continue;
        }
        if (MayBeReadAs(zone, {&character, 1}, {&other.meant, 1})) {
          character.code = static_cast<uint8_t>(other.meant);
          ReportPageRule(other.box, other.rule, {&other.meant, 1});
        }
      }
    }
  }
}

void CorrectLetters(const RecutLetters& letters) {
  for (DocZone& zone : CurrentDocument().page.zones) {
    // Finds the letters as an unbroken run of characters with exactly these boxes. Nothing found,
    // or nothing to look for, leaves the zone as it is.
    const auto read = std::ranges::search(zone.characters, letters.read, {}, &DocChar::box);
    if (read.empty() || !MayBeReadAs(zone, read, letters.meant)) continue;
    // Each new character starts as a copy of the least confident old one, so a correction doesn't
    // raise confidence. Codes and boxes are then filled in by index, so there must be as many of
    // one as of the other.
    EngineVector<DocChar> meant(letters.boxes.size(),
                                *std::ranges::min_element(read, {}, &DocChar::confidence));
    Rect place;
    for (size_t i = 0; i < meant.size(); ++i) {
      meant[i].code = static_cast<uint8_t>(letters.meant[i]);
      meant[i].box = letters.boxes[i];
    }
    for (const Rect& box : letters.read) BoxUnion(place, box);
    // Start and count are worked out before the call. The found range points into the array that
    // is changed here and mustn't be used afterwards.
    ReplaceCharacters(zone, static_cast<int32_t>(read.begin() - zone.characters.begin()),
                      static_cast<int32_t>(read.size()), meant);
    ReportPageRule(place, letters.rule, letters.meant);
    return;
  }
}

// They are printed, so each stays as a character that nobody could read. What the host has answered
// is final.
void TakeOutRefusedMarks() {
  for (DocZone& zone : CurrentDocument().page.zones) {
    for (DocChar& character : zone.characters) {
      if (character.is_hosts) continue;
      SelectLanguageOf(zone, character);
      if (!CharIsRefused(character.code)) continue;
      // Overwritten, not removed, so the positions that lines and white runs name stay right.
      character.code = kUnrecognisedCode;
      character.confidence = 0;
    }
  }
}

}  // namespace

int EmitSessionStart() {
  PageDocumentNewPage();
  EmitStateReset();
  SendHeader();
  return 0;
}

void EmitSessionEnd() {
  // Goes first, so an open page gets its closing token before the document turns to a new page.
  EmitStateReset();
  PageDocumentNewPage();
}

void EmitPageText() {
  g_emission.marks_all_uncertain = SettingGet(Setting::kWordConfidences) != 0;
  g_emission.lowest_confidence = SettingGet(Setting::kLowestConfidence);
  g_emission.has_boxes_in_pixels = SettingGet(Setting::kBoxesInPixels) != 0;
  StartPage();
  EmitWords();
  // While a page is prepared, zones are tried one by one. Nobody sees their text.
  if (StateHasAny(EngineState::kCancelRequested | EngineState::kPreprocessing)) return;
  // Holds at this point only: CorrectLetters may change the number of characters, and the count
  // isn't carried along.
  assert(IsAllTextThere());
  const PageWords& words = ComparePageCharacters();
  CorrectCharacters(words.settled);
  for (const RecutLetters& letters : words.recut) CorrectLetters(letters);
  // SettlePageMarks is called after the corrections above have been made, and the refused marks go
  // last, so that a character which a correction has just put in is tested too.
  CorrectCharacters(SettlePageMarks());
  TakeOutRefusedMarks();
  SendRuleLines(g_emission.text_width, g_emission.text_height);
  SendUsedFonts();
}

void EmitStateReset() {
  // Reads the skew and extents that are wiped below, so it has to be the first step.
  EndPage();
  StateClear(EngineState::kPageTextAnalysed);
  ForgetUsedFonts();
  g_emission = {};
}

}  // namespace dorvane
