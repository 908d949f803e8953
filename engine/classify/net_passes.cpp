/*
 * Corrects the readings of a letter with two small networks, one for accents and one for digits.
 * The accent pass scores the top of the glyph, folds together accents that are easily mistaken,
 * picks a winner, then raises, drops or inserts readings to match it. The digit pass puts another
 * digit in front when the net prefers it by a clear lead. Both passes use the first guess and
 * their net without a check, so the matching gate must have found them first. Both sort the
 * guesses again after changing confidences.
 */
#include "engine/classify/net_passes.h"

#include <algorithm>
#include <array>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/glyph_top.h"
#include "engine/classify/net_features.h"
#include "engine/classify/networks.h"

namespace dorvane {
namespace {

// The positions of accented letters in their LookalikeGroup, and the outputs of the pass-one net.
enum Accent {
  kNoAccent,
  kAcute,
  kDoubleAcute,
  kBreve,
  kCaron,
  kCedilla,
  kDiaeresis,
  kGrave,
  kCircumflex,
  kMacron,
  kOgonek,
  kRing,  // or a hook above
  kTilde,
  kDot,
  // The dot is 13, so 14 has no name here, yet loops up to kAccents, which is 16, still visit it.
  kDiaeresisWithTonos = 15,
  kAccents,
};
using AccentScores = std::array<int, kAccents>;

constexpr int kHornedU = 21, kHornedO = 135;  // codes of Vietnamese letters

bool IsBelow(int accent) {
  return accent == kCedilla || accent == kOgonek;
}

// Gives 0 for a reading of several characters as well, so callers can take 0 as "can't carry an
// accent".
int KeyOf(const Guess& guess) {
  return guess.IsSingleChar() ? CharLookalikeKey(guess.FirstCode()) : 0;
}
const LookalikeGroup* GroupOf(const Guess& guess) {
  const int key = KeyOf(guess);
  return key != 0 ? LookalikeGroupFind(key) : nullptr;
}

// The map stays in the letter, so a second pass over the same letter doesn't build it again.
void EnsureGlyph(Letter& letter) {
  if (letter.glyph.IsEmpty()) ByteMapFromRuns(letter, letter.glyph);
}

bool HasAccent(int accent) {
  return CurrentCharacterSet()->positions[static_cast<size_t>(accent)];
}

// Codes from kAccents up are ignored, which keeps the index in range. An accent that the net has
// no output for stays at 0, and JudgeReadings drops readings with a score that low.
AccentScores ScoreAccents(const NeuralNet& net, const NnValues& outputs) {
  AccentScores scores{};
  for (size_t i = 0; i < net.codes.size(); ++i) {
    if (net.codes[i] < kAccents) scores[net.codes[i]] = NnOutputToConfidence(outputs[i]);
  }
  return scores;
}

// Accents that the language doesn't have speak for the ones they are mistaken for.
void MergeAccents(int key, AccentScores& scores) {
  // Takes the larger score and doesn't add them, so an accent can't lose by the merge.
  const auto raise = [&scores](int accent, int other) {
    scores[accent] = std::max(scores[accent], scores[other]);
  };
  if (HasAccent(kDot)) {
    const bool own_i = key == 'i' && CharIsKnown('i') && !CharIsScriptLetter('i');
    if (!own_i) raise(kDot, kDiaeresis);
    raise(kDot, kAcute);
  } else {
    raise(kDiaeresis, kDot);
  }
  if (!HasAccent(kDoubleAcute)) raise(kDiaeresisWithTonos, kDoubleAcute);
  if (HasAccent(kBreve)) scores[kBreve] = scores[kCaron];  // the net knows them as one
  if (!HasAccent(kMacron)) raise(kTilde, kMacron);
}

bool TakesHookAbove(int key) {
  constexpr int kKeys[] = {'a', 'o', 'u', kHornedU, kHornedO, 155, 234, 244};
  return std::find(std::begin(kKeys), std::end(kKeys), key) != std::end(kKeys);
}

struct Winner {
  int accent = kNoAccent;  // none: the net has no opinion
  int score = 0;
};

// The plain letter's score is the one to beat, and on a tie the earlier entry stays. An accent
// below 200 counts as no winner and leaves only the hook to try.
Winner ChooseAccent(int key, AccentScores& scores) {
  Winner winner{kNoAccent, scores[kNoAccent]};
  for (int accent = kAcute; accent < kAccents; ++accent) {
    if (HasAccent(accent) && scores[accent] > winner.score) winner = {accent, scores[accent]};
  }
  if (winner.score < 200 || winner.accent == kNoAccent) {
    // A hook above looks a little like each of three accents, and like none of them enough.
    const int hook = scores[kDiaeresis] + scores[kRing] + scores[kDot];
    // The sum has to beat the plain letter too, as winner.score may be its score. With 150 for
    // each of the three accents the hook gets 450 and wins against 300, but not against 500.
    const int best_other = std::max({winner.score, scores[kAcute], scores[kGrave]});
    if (!TakesHookAbove(key) || hook <= best_other) return {};
    scores[kRing] = hook;
    winner.accent = kRing;
  }
  // For an i a tilde is taken as a diaeresis. The score moves along because JudgeReadings looks
  // scores up by the accent of each reading.
  if (key == 'i' && winner.accent == kTilde) {
    scores[kDiaeresis] = scores[kTilde];
    winner.accent = kDiaeresis;
  }
  return winner;
}

// Strengthens the readings with the winning accent and drops those with an unlikely one. True when
// the best letter is among them with that accent.
bool JudgeReadings(Letter& letter, const Guess& best, const Winner& winner,
                   const AccentScores& scores) {
  // Both are copied before the loop, since best is itself in the list and may be set to 0 before
  // its accented form comes up. With e 700, é 650 and an acute score of 774, e drops to 0 and é
  // still gets 700 + 700 * 774 / 6000 = 790.
  const int best_key = KeyOf(best);
  const int best_confidence = best.confidence;
  bool found = false;
  for (Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if (GroupOf(*guess) == nullptr) continue;
    const int accent = CharSecondMapping(guess->FirstCode());
    const int score = scores[static_cast<size_t>(accent)];
    // With a winner at 774, accents that score below 524 are dropped. A winning diaeresis spares
    // them, and then only a score below 100 drops a reading.
    const bool far_behind = winner.accent != kDiaeresis && winner.score - 250 > score;
    int confidence = guess->confidence;
    if (score < 100 || far_behind) {
      confidence = 0;
    } else if (accent != winner.accent) {
      continue;
    } else if (KeyOf(*guess) == best_key) {
      found = true;
      confidence = best_confidence + best_confidence * score / 6000;
    } else {
      // Another letter with the winning accent rises from its own confidence and by less: 600 with
      // a score of 774 becomes 646.
      confidence += confidence * score / 10000;
    }
    GuessSetConfidence(*guess, std::min(confidence, kFullConfidence), kFromPassOneNet);
  }
  return found;
}

}  // namespace

// Rises in pieces that don't all meet: 450 gives 700, but 451 gives 767. Below zero five steps of
// output cost one of confidence, so -499 gives 101, and from -1000 down it's 0.
int NnOutputToConfidence(int output) {
  if (output >= 2000) return kFullConfidence;
  if (output > 450) return 700 + output * 300 / 2000;
  if (output >= 0) return 200 + output * 500 / 450;
  return output > -1000 ? 200 + output / 5 : 0;
}

bool NnPass1Gate(const Letter& letter) {
  const Guess* first = letter.guesses;
  if (first == nullptr || !CharsetNetFlag() || NnPassOneNet() == nullptr) return false;
  if (first->IsSingleChar() && CharClassTest(first->FirstCode(), kPunctuation)) return false;
  // The upper part of a letter can't show what hangs below it.
  if (first->IsSingleChar() && IsBelow(CharSecondMapping(first->FirstCode()))) return false;
  int last_accent = kNoAccent;
  for (const Guess* guess = first; guess != nullptr; guess = guess->next) {
    // Readings that the pass has already set don't ask for it again.
    if (!guess->IsSingleChar() || (guess->sources & kFromPassOneNet) != 0) continue;
    const int code = guess->FirstCode();
    if (letter.piece_count == 1 && code == 'i') continue;
    if (letter.piece_count == 1 && code == '/') return false;
    const LookalikeGroup* group = GroupOf(*guess);
    if (group == nullptr) continue;
    // Rivals are other accented forms that the character set knows, so a letter with a single
    // accented form has them only while it's read as plain.
    bool has_rivals = false;
    for (int accent = kAcute; accent < kAccents; ++accent) {
      const int member = group->AtPosition(accent);
      if (member == code) last_accent = accent;
      has_rivals |=
          member != code && member != 0 && CharIsKnown(member) && !CharIsScriptLetter(member);
    }
    // The first reading with rivals decides, and later ones aren't looked at. It may trail the
    // first guess by 300 at most: 400 behind 700 passes, 399 doesn't.
    if (has_rivals && !IsBelow(last_accent)) return first->confidence - guess->confidence <= 300;
  }
  return false;
}

void NnPass1(Letter& letter) {
  EnsureGlyph(letter);
  const int first_key = KeyOf(*letter.guesses);
  const bool has_horn = first_key == kHornedU || first_key == kHornedO;
  const ByteMap top = NnGlyphTopCrop(letter.glyph, has_horn);
  const Guess* best = letter.guesses;
  while (best != nullptr && KeyOf(*best) == 0) best = best->next;
  NnValues outputs;
  // Without a reading that has a key, or when the net can't run, the guesses stay as they are.
  if (best == nullptr || !NnForwardGlyph(*NnPassOneNet(), top, outputs)) return;

  const int key = KeyOf(*best);
  // Kept from before JudgeReadings, which may set this reading to 0.
  const int confidence = best->confidence;
  AccentScores scores = ScoreAccents(*NnPassOneNet(), outputs);
  MergeAccents(key, scores);
  const Winner winner = ChooseAccent(key, scores);
  if (winner.accent == kNoAccent) return;
  const LookalikeGroup* group = LookalikeGroupFind(key);
  if (!JudgeReadings(letter, *best, winner, scores) && group != nullptr) {
    const int code = group->AtPosition(winner.accent);
    // Two more than the unaccented reading had is enough to come before it: e 700 brings in é 702.
    const int raised = std::min(confidence + 2, kFullConfidence);
    if (code != 0) GuessInsertCode(letter, code, raised, kFromPassOneNet);
  }
  LetterSortGuesses(letter);
}

bool DigitNetGate(const Letter& letter) {
  const Guess* first = letter.guesses;
  if (NnDigitNet() == nullptr || first == nullptr || !first->IsSingleChar()) return false;
  if (first->FirstCode() < '0' || first->FirstCode() > '9' || first->confidence > 700) return false;
  // One later reading with the blocking role is enough to refuse, however weak it is.
  for (const Guess* guess = first->next; guess != nullptr; guess = guess->next) {
    if (guess->IsSingleChar() && CharRoleTest(guess->FirstCode(), kBlocksDigitNet)) return false;
  }
  return true;
}

void DigitNetPass(Letter& letter) {
  EnsureGlyph(letter);
  const NeuralNet& net = *NnDigitNet();
  NnValues outputs;
  if (!NnForwardGlyph(net, letter.glyph, outputs)) return;
  size_t best = 0;
  int score = 0, second_score = 0;
  for (size_t i = 0; i < net.codes.size(); ++i) {
    const int other = NnOutputToConfidence(outputs[i]);
    // When a new best appears, the old one becomes the runner-up, so the lead is right whatever
    // the order of the outputs.
    if (other > score) {
      second_score = score;
      score = other;
      best = i;
    } else {
      second_score = std::max(second_score, other);
    }
  }
  const int code = net.codes[best];
  const Guess& first = *letter.guesses;
  // A score of 774 against 520 leads by 254, which replaces a 3 but not a 7.
  const int needed_lead = first.FirstCode() == '7' ? 300 : 200;
  const bool is_reading = code < kFirstMultiLetterCode && CharIsKnown(code);
  if (!is_reading || code == first.FirstCode()) return;
  if (score < 300 || score - second_score < needed_lead) return;

  // Counted from the first guess and not from the net's score, so the new digit just passes it:
  // 600 gives 602. A reading that was already there at 100 is lifted to the same 602.
  const int confidence = std::min(first.confidence + 2, kFullConfidence);
  const char text = static_cast<char>(code);
  if (Guess* guess = LetterFindGuess(letter, {&text, 1})) {
    GuessSetConfidence(*guess, confidence, kFromNet);
  } else {
    GuessInsertCode(letter, code, confidence, kFromNet);
  }
  LetterSortGuesses(letter);
}

}  // namespace dorvane
