/*
 * Turns what is known of a letter, its reading and its word into inputs of a neural network, and
 * the network's output into the reading's confidence. A ConfidenceNet is made for one word: it
 * writes the word's inputs once, then overwrites the letter's inputs for each reading that it
 * weighs. LineConfidenceRescore does so with first readings and gives a word the confidence of its
 * weakest letter, while WordConfidenceCheck weighs the other readings too. Both read the
 * confidences that they replace, so a second run starts from the results of the first.
 * DoubtFigures has to come before, as it lowers what they start from.
 */
#include "engine/words/verify/word_confidence.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/lexicon.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/networks.h"
#include "engine/classify/number_characters.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"
#include "engine/words/measure/letter_gaps.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kMostConfident = 998;  // 999 is for those who need no network
constexpr int kLeastConfident = 1;
constexpr int kHardlyShown = 150, kHalfSure = 600;  // of figures
constexpr int kOutputOffset = 500;                  // outputs run from -499 to 499
constexpr int kFullInput = 512;

ConfidenceWitness g_witness = nullptr;

// Writes inputs one behind the other.
class FeatureWriter {
 public:
  // The order of the calls is the layout of the inputs: a feature put in between shifts all behind
  // it. Nothing checks the end of the array.
  FeatureWriter(NnValues& values, int first) : next_(values.begin() + first) {}

  void Value(int value) { *next_++ = value; }
  // About nine tenths and one tenth of kFullInput.
  void Switch(bool is_set) { Value(is_set ? 460 : 51); }
  // One input for each mask. A mask of several bits, such as kCutLeft | kCutRight, is on when at
  // least one of them is set.
  void Switches(uint32_t bits, std::initializer_list<uint32_t> masks) {
    for (const uint32_t mask : masks) Switch((bits & mask) != 0);
  }

 private:
  NnValues::iterator next_;
};

// The text must not be empty, since the width is divided by its length; Confidence() sees to that.
// These inputs must end before kNnLetterInputs, or they overwrite those of the word, which are
// written only once.
void WriteLetterFeatures(const Letter& letter, const Guess& guess, NnValues& values) {
  FeatureWriter features(values, 0);
  const int length = static_cast<int>(guess.Text().size());
  const int confidence = guess.confidence * kFullInput / kFullConfidence;
  // The network has learnt from type of up to 14 points. Larger letters look to it as if they were
  // that large: they are no less sure. A bar may be a piece of a rule, though.
  const RecognitionResolution& resolution = CurrentResolution();
  const int height = letter.box.Height(), largest = resolution.tall_letter_limit;
  const bool is_larger = height > largest && height < 5 * letter.box.Width();
  // With a limit of 40, a letter 80 high counts as 40, and its stroke of 10 as 5.
  const auto as_seen = [=](int size) { return is_larger ? size * largest / height : size; };
  features.Value(confidence);
  features.Value(length * 128);
  // Height plus width per character: "rn", 30 high and 40 wide, gives 30 + 20 = 50 and so the
  // input 256.
  features.Value(as_seen(height + letter.box.Width() / length) * kFullInput / 100);
  // A distance of 0 gives 512 and one of 150 gives 256; from 270 on it stays at 51. Without a
  // learnt class the confidence stands in.
  features.Value(guess.learnt_class != nullptr
                     ? std::max(300 - guess.match_distance, 30) * kFullInput / 300
                     : confidence);
  // The stroke relative to the resolution: 6 pixels at 300 give 20, and so 160. From a sixteenth
  // of the resolution on, the input stays at 512.
  features.Value(std::min(as_seen(letter.stroke_width) * 1024 / resolution.x, 64) * 8);

  const uint32_t marks = guess.marks;
  const bool is_raised_or_lowered = (marks & (kRaisedReading | kLoweredReading)) != 0;
  const bool is_learnt = (marks & kGuessLearnt) != 0;
  features.Switch((marks & kLexiconMayTry) != 0);
  features.Switch(is_raised_or_lowered);
  features.Switch(is_learnt);
  features.Switches(marks, {kLoweredByBands, kNamedByStroke, kFiveOfGenerator});
  features.Switch(CharClassTest(guess.FirstCode(), kPunctuation));
  features.Switch(CharShapeTest(guess.FirstCode(), kSingleStroke));
  features.Switches(guess.sources,
                    {kFromClassifier, kFromResegmentation, kFromSegmentTest, kFromNet, kFromLearnt,
                     kFromVerification, kFromConfusables, kFromPassOneNet});
  // Two switches for one mark, so that a slant that is neither yes nor no leaves both off.
  features.Switch(guess.style.italic == kMarkNo);
  features.Switch(guess.style.italic == kMarkYes);
  features.Switches(letter.flags, {kChosenInMode0, kChosenInMode1, kChosenInMode2,
                                   kResegmentedMode1, kResegmentedMode2, kCutLeft | kCutRight,
                                   kJoinsNext | kJoinsPrevious, kSuspect, kStackedPieces});
  features.Switch(letter.piece_count >= 2);
}

void WriteWordFeatures(const WordChunk& word, NnValues& values) {
  FeatureWriter features(values, kNnLetterInputs);
  features.Switches(word.flags,
                    {kKeepLetters, kMatchedLexicon, kFitsPattern, kSegmented, kWordFinished});
  features.Switch(ZoneTestFlags(word.zone_id, ZoneFlag::kSpeckled));

  // A negative class counts as 1, whereas 0 leaves all these switches off.
  uint32_t word_class = word.verification_class < 0 ? 1 : word.verification_class;
  // Without lexicons the verification gives class 1 to words that nothing has confirmed, so it
  // mustn't count as a known word here.
  if (word.verification_class > 0 && !LexiconsLoaded()) word_class &= ~uint32_t{kOrdinaryWord};
  features.Switches(word_class,
                    {kOrdinaryWord, kWeakFragment, kPatternWord, kSpecialWords, kCapitalisedWord,
                     kWordOfOneCase, kFirstHalf | kSecondHalf, kFallbackWord});
  features.Switches(
      word.verification_flags,
      {kNotReadable, kReadByLetters, kOtherReading, kClassRefused, kLostCapital,
       kMixedCase | kLettersAndDigits | kMixedSlant, kHasRaisedLetters, kHasStrokeLetter});
  features.Switches(word.marks, {kBlobSplitPiece, kLeaderWord, kNearLargeBlobs, kUnderlined,
                                 kCutFromWord, kOutsideRowBand});
}

// A 1 and a 0 look like letters, and may have been chosen over these late. In a number with other
// figures, no doubt is left of that. A code, however, may have any of them.
bool TellsFigures(const WordChunk& word) {
  // The 9 in "1974" is a clear figure; "100" has none, and "1Q74" is given up at its Q.
  bool has_clear_figure = false;
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kCapital)) return false;
    const int code = letter->FirstCode();
    has_clear_figure |= FirstReadingIs(letter, kDigit) && code != '0' && code != '1';
  }
  return has_clear_figure && IsMostlyNumber(word);
}

// Works on a copy: only the network sees the 0 or 1 as if the classifier had read it, while the
// letter keeps its real sources and marks.
Guess AsFigure(Guess guess) {
  if (guess.Text() == "0" || guess.Text() == "1") {
    guess.sources = (guess.sources & ~kFromVerification) | kFromClassifier;
    guess.marks &= ~kNamedByStroke;
  }
  return guess;
}

// What the network makes of each reading of one word.
class ConfidenceNet {
 public:
  explicit ConfidenceNet(const WordChunk& word)
      : net_(NnConfidenceNet(PageIsCoarse())), tells_figures_(TellsFigures(word)) {
    WriteWordFeatures(word, values_);
  }

  int Confidence(const Letter& letter, const Guess& guess) {
    if (((guess.sources & kFromConfusables) != 0 && guess.confidence == 0) ||
        guess.Text().empty()) {
      return kLeastConfident;
    }
    // Without a network the reading keeps the confidence it has, and the witness isn't called.
    if (net_ == nullptr) return guess.confidence;
    WriteLetterFeatures(letter, tells_figures_ ? AsFigure(guess) : guess, values_);
    if (g_witness != nullptr) g_witness(letter, values_);
    // Moves -499 to 1, 0 to 500 and 499 to 999.
    return NnForward(*net_, values_)[0] + kOutputOffset;
  }

 private:
  const NeuralNet* net_;
  bool tells_figures_;
  NnValues values_{};
};

// Stores the new confidence in the first reading and returns it. A letter without a reading stores
// nothing but returns the least, which pulls its whole word down. A rejected one keeps its
// confidence.
int RescoreLetter(Letter& letter, ConfidenceNet& net) {
  Guess* guess = letter.guesses;
  if (guess == nullptr || guess->Text().empty()) return kLeastConfident;
  int confidence = guess->confidence;
  if ((guess->sources & kFromHost) != 0) {
    confidence = kMostConfident;
  } else if (guess->FirstCode() != kRejectedCode) {
    confidence = net.Confidence(letter, *guess);
    // No word tells which figure it is, so one that its own ink hardly shows isn't sure.
    const bool is_hardly_shown = guess->confidence <= kHardlyShown;
    // Goes by the confidence from before the network, which DoubtFigures may have set to exactly
    // this limit. A result of 900 becomes 600, and one of 400 stays.
    if (is_hardly_shown && FirstReadingIs(&letter, kDigit)) {
      confidence = std::min(confidence, kHalfSure);
    }
  }
  if (confidence == kMostConfident + 1) confidence = kMostConfident;
  GuessSetConfidence(*guess, confidence, 0);
  return confidence;
}

bool IsUnderscoreLeader(const WordChunk& word) {
  return (word.marks & kLeaderWord) != 0 && word.letters != nullptr &&
         word.letters->guesses != nullptr && word.letters->guesses->text[0] == '_';
}

// Whether a figure looks nearly as much like another one, or like a letter. Whether it's a 0 or an
// O, however, its neighbours tell.
bool MayBeAnother(const Letter& figure) {
  // The search ends at the first reading that is 30 or more behind, whatever follows it: next to a
  // figure at 700, one at 671 is still compared and one at 670 is not.
  constexpr int kHardlyBetter = 30, kFirstForeign = 0x80;
  for (const Guess* other = figure.guesses->next; other != nullptr; other = other->next) {
    if (figure.guesses->confidence - other->confidence >= kHardlyBetter) return false;
    if (other->IsSingleChar() && other->FirstCode() < kFirstForeign &&
        CharClassTest(other->FirstCode(), kLetterOrDigit) &&
        FigureLike(other->text[0]) != figure.guesses->text[0]) {
      return true;
    }
  }
  return false;
}

}  // namespace

// The word is const, but its readings are changed through its pointers. Figures at or below the
// limit are left alone, so none is raised.
void DoubtFigures(const WordChunk& word) {
  for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    if (FirstReadingIs(letter, kDigit) && letter->guesses->IsSingleChar() &&
        letter->guesses->confidence > kHardlyShown && MayBeAnother(*letter)) {
      GuessSetConfidence(*letter->guesses, kHardlyShown, 0);
    }
  }
}

void SetConfidenceWitness(ConfidenceWitness witness) {
  g_witness = witness;
}

void LineConfidenceRescore(TextLineRec& line) {
  if (line.first_word != nullptr) line.first_word->confidence = 0;
  for (WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    if (IsUnderscoreLeader(*word)) continue;
    ConfidenceNet net(*word);
    // Starts above every valid confidence, so that a word without letters is told apart and keeps
    // its own.
    int lowest = kFullConfidence + 1;
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      lowest = std::min(lowest, RescoreLetter(*letter, net));
    }
    if (lowest <= kFullConfidence) word->confidence = static_cast<uint16_t>(lowest);
  }
}

bool WordConfidenceCheck(WordChunk& word) {
  const int suspect_limit = SettingGet(Setting::kSuspectConfidence);
  if (suspect_limit == 0) return false;

  struct Weighed {
    Guess* guess;
    int confidence;
  };
  // Readings beyond the 99th can still make the word suspect, but they keep their old confidence.
  std::array<Weighed, 99> weighed;
  size_t count = 0;
  bool is_suspect = false;
  ConfidenceNet net(word);
  for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
    is_suspect |= letter->guesses == nullptr;
    for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
      // At any place among the readings, a rejected one makes the word suspect unless its class is
      // negative. It is never weighed.
      if (guess->FirstCode() == kRejectedCode) {
        is_suspect |= word.verification_class >= 0;
        continue;
      }
      const int confidence = net.Confidence(*letter, *guess);
      if (guess == letter->guesses) {
        const bool is_doubtful = confidence <= suspect_limit || CharIsUnread(guess->FirstCode());
        // The flag is itself an input of the network, so the letter's other readings are weighed
        // with what is set here.
        letter->flags = is_doubtful ? letter->flags | kSuspect : letter->flags & ~kSuspect;
        is_suspect |= is_doubtful;
      }
      if (count < weighed.size()) weighed[count++] = {guess, confidence};
    }
  }
  if (is_suspect) {
    for (size_t i = 0; i < count; ++i) {
      GuessSetConfidence(*weighed[i].guess, weighed[i].confidence, 0);
    }
  }
  return is_suspect;
}

}  // namespace dorvane
