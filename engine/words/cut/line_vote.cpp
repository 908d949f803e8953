#include "engine/words/cut/line_vote.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/known_word.h"
#include "engine/classify/letter.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/verify/text_language.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int kUpright = 2, kUpsideDown = -2;

// What speaks for a way up.
struct Score {
  int32_t characters = 0;  // that read well and would not be the same upside down
  int32_t confidence = 0;  // of each word's letters, on average; unread ones have none
  bool has_known_words = false;

  void operator+=(const Score& other) {
    characters += other.characters;
    confidence += other.confidence;
    has_known_words |= other.has_known_words;
  }
};

struct Vote {
  Score sum;  // upright, less upside down
  int32_t lines = 0;
  int32_t known_in_margins = 0;  // words of headers and footers
  bool has_known_below = false;  // words that came after the verdict
};
Vote g_vote;
const ReadingState g_vote_state(g_vote);

// Asked for when the page has been read.
struct Outcome {
  bool reads_better_upside_down = false;
  bool has_known_words = false;
};
Outcome g_outcome;

bool IsTrial() {
  return StateHasAny(EngineState::kPreprocessing);
}

// These don't vote on a page of several lines.
bool IsHeaderOrFooter(const Rect& word) {
  constexpr int kManyLines = 4;
  const int32_t height = CurrentPage().height, inch = CurrentResolution().y;
  const int32_t margin = height > 2 * inch ? inch / 2 : 0;
  return ZoneImageStatTotal() >= kManyLines && (word.bottom < margin || word.top > height - margin);
}

Score WordReadingScore(const WordChunk& word) {
  constexpr int kSureReading = 350;
  constexpr size_t kShortestWord = 3;
  int characters = 0, confidence = 0, letters = 0, unread = 0;
  std::string text;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    ++letters;
    if (letter->guesses == nullptr) {
      ++unread;
      continue;
    }
    confidence += letter->guesses->confidence;
    if (FirstReadingIs(letter, kLetterClass)) text += letter->Text();
    if (letter->guesses->confidence > kSureReading) {
      for (const char character : letter->guesses->Text()) {
        const int code = static_cast<uint8_t>(character);
        if (code != '_' && !CharShapeTest(code, kSameUpsideDown)) ++characters;
      }
    }
  }
  const int score = std::max(characters - unread / 2, 0);
  return {(word.flags & kMatchedLexicon) != 0 ? 2 * score : score,
          confidence / std::max(letters, 1), text.size() >= kShortestWord && IsKnownWord(text)};
}

// Turns the word's ink by half a turn. The same once more restores all of it.
void TurnWord(WordChunk& word, int32_t width, int32_t height) {
  const auto turn = [width, height](const Rect& box) {
    return Rect{width - box.right, height - box.bottom, width - box.left, height - box.top};
  };
  word.box = turn(word.box);
  Blob* turned = nullptr;
  for (Blob* blob = word.blobs; blob != nullptr;) {
    blob->box = turn(blob->box);
    for (Span& span : blob->spans) {
      span = {height - span.row, width - span.last, width - span.first};
    }
    std::reverse(blob->spans.begin(), blob->spans.end());
    Blob* next = std::exchange(blob->next, turned);
    turned = blob;
    blob = next;
  }
  word.blobs = turned;
}

// A word is upside down and without letters for as long as this lives.
class TurnedWord {
 public:
  explicit TurnedWord(WordChunk& word)
      : word_(word),
        letters_(std::exchange(word.letters, nullptr)),
        flags_(word.flags),
        marks_(word.marks),
        box_(word.box),
        width_(word.box.right + 1),
        height_(word.box.bottom + 1) {
    for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) {
      blob_flags_.push_back(blob->flags);
    }
    word.flags &= ~kMatchedLexicon;
    TurnWord(word, width_, height_);
  }
  ~TurnedWord() {
    LetterFreeChain(word_.letters);
    TurnWord(word_, width_, height_);
    // Reading may take blobs for strays, as none stands where letters do.
    auto flags = blob_flags_.begin();
    for (Blob* blob = word_.blobs; blob != nullptr; blob = blob->next) blob->flags = *flags++;
    word_.box = box_;  // reading widens it
    word_.letters = letters_;
    word_.flags = flags_;
    word_.marks = marks_;
  }
  TurnedWord(const TurnedWord&) = delete;
  TurnedWord& operator=(const TurnedWord&) = delete;

 private:
  WordChunk& word_;
  Letter* letters_;
  uint32_t flags_;
  uint16_t marks_;
  EngineVector<uint16_t> blob_flags_;
  Rect box_;
  int32_t width_;
  int32_t height_;
};

Score ScoreUpsideDown(WordChunk& word, RunMode mode) {
  const TurnedWord turned(word);
  WordChunk* reference = &word;
  WordRecognizeStage(reference, mode);
  return WordReadingScore(word);
}

// Figures become letters when they are turned, as a 1 becomes a T, but no longer read as well: what
// counts in a word are only the characters of the way up in which it reads better.
Score VoteOf(WordChunk& word, RunMode mode) {
  const Score upright = WordReadingScore(word);
  // A leader keeps but one of its dots when it is read. It looks the same upside down.
  if ((word.marks & kLeaderWord) != 0) return upright;
  const Score upside_down = ScoreUpsideDown(word, mode);
  const int32_t characters = upright.characters - upside_down.characters;
  const int32_t confidence = upright.confidence - upside_down.confidence;
  if (int64_t{characters} * confidence <= 0) return {0, confidence};
  return {characters, confidence, (characters > 0 ? upright : upside_down).has_known_words};
}

// A line of numbers or capitals may read well either way, and turning a page for it loses all. What
// a picture leaves may do so, too, but makes no words.
void Decide(bool is_last) {
  constexpr int kClear = 5, kSurelyUpsideDown = 10, kMuchBetter = 100, kManyLines = 20;
  constexpr int kFewWords = 3;
  const auto& [sum, lines, known_in_margins, has_known_below] = g_vote;
  // Below its only line of text, a page may have nothing but pictures.
  const bool is_text_in_margins = !sum.has_known_words && known_in_margins >= kFewWords;
  const bool is_of_text =
      is_last || sum.has_known_words || lines >= kManyLines || !LexiconsKnowLanguage();
  const bool is_upright = is_of_text && sum.characters >= kClear;
  const bool is_upside_down = is_of_text && !is_text_in_margins &&
                              sum.characters <= (is_last ? -kClear : -kSurelyUpsideDown);
  const int undecided = is_last ? kUpright : 0;
  StatusSet(StatusWord::kLineVote,
            is_upside_down ? kUpsideDown : (is_upright ? kUpright : undecided));
  g_outcome = {!is_upright && !is_text_in_margins && sum.confidence <= -kMuchBetter,
               sum.has_known_words || has_known_below};
}

}  // namespace

void LineVoteReset() {
  StatusSet(StatusWord::kLineVote, 0);
  g_outcome = {};
}

void LineVotePass(WordChunk*& word, RunMode mode) {
  word->flags |= kLineVoteDone;
  if ((word->marks & kOutsideRowBand) != 0) return;
  if (!IsTrial() && mode == kFinalRun) Decide(true);
  if (StatusGet(StatusWord::kLineVote) != 0) {
    // Noise above the text may have led to the verdict.
    if (!g_outcome.has_known_words && WordReadingScore(*word).has_known_words) {
      g_vote.has_known_below = g_outcome.has_known_words = true;
    }
    return;
  }
  TextLineRec* line = word->line;
  if (line == nullptr || std::exchange(line->has_voted, true)) return;
  if (!IsTrial() && IsHeaderOrFooter(word->box)) {
    for (const WordChunk* other = line->first_word; other != nullptr; other = other->next) {
      g_vote.known_in_margins += WordReadingScore(*other).has_known_words ? 1 : 0;
    }
    return;
  }
  ++g_vote.lines;
  for (WordChunk* other = line->first_word; other != nullptr; other = other->next) {
    g_vote.sum += VoteOf(*other, mode == kFinalRun ? kLaterRun : kFirstRun);
  }
  Decide(false);
}

bool LinesReadBetterUpsideDown() {
  return g_outcome.reads_better_upside_down;
}

bool LinesHoldKnownWords() {
  return g_outcome.has_known_words;
}

}  // namespace dorvane
