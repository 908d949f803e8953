/*
 * Takes a learnt reading that was just added to a letter and adds what else the glyph could be.
 * RunAltGenerators runs the one generator that the character set names for the reading, then adds
 * the template spellings of a single character. All of them pass through AltCandidates::Add, which
 * inserts into the letter's own list of guesses in the style of the learnt reading. How sure an
 * alternate is depends on the shape: the pieces and holes of the letter are compared with the blob
 * count of the learnt class.
 */
#include "engine/classify/alt_generators.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/template_store.h"
#include "engine/lines/blob_shape.h"

namespace dorvane {
namespace {

constexpr int kLowQuote = 130;  // looks like a comma
constexpr int kEGrave = 232;
constexpr int kIAcute = 237;

// Numbered as the recognition data names them.
enum class Generator {
  kNone = 0,
  kStrokesForI = 1,
  kIForStrokes = 2,
  kSAndFive = 3,
  kComma = 4,
  kApostrophes = 5,
  kFlForFi = 6,
  kFiForFl = 7,
  kFflForFfi = 8,
  kFfiForFfl = 9,
  kE = 10,
  kC = 11,
  kAccentedE = 12,
  kAccentedI = 13,
};

// Adds the readings that one learnt reading brings.
class AltCandidates {
 public:
  AltCandidates(Letter& letter, const Guess& learnt, int confidence, int floor)
      : letter_(letter), learnt_(learnt), match_(confidence), floor_(floor) {
    // A derived reading is worth 60 less than the match: 640 for 700. Where that falls below the
    // floor it is raised halfway back: with a floor of 300, a match of 310 gives 250 and then 275,
    // still below the floor.
    derived_ = std::max(confidence - 60, 0);
    if (derived_ < floor) derived_ = (derived_ + floor) / 2;
  }

  void Run(Generator generator);

  void AddDerived(std::string_view text) { Add(text, derived_); }

 private:
  Guess* Add(std::string_view text, int confidence);
  void AddCode(int code, int confidence) {
    const char text = static_cast<char>(code);
    Add({&text, 1}, confidence);
  }
  void AddStrokes(int confidence) {
    for (const char* stroke : {"l", "I", "1"}) Add(stroke, confidence);
  }
  void AddIOrStrokes();
  void AddSAndFive();

  // One more than the learnt reading, so that the alternate is ranked before it.
  int NearCopy() const { return std::min(learnt_.confidence + 1, kFullConfidence); }
  bool IsNarrow() const { return 2 * letter_.box.Width() < letter_.box.Height(); }
  bool HasPieces() const { return letter_.piece_count >= 2; }
  // A reading without a class counts as one whose class has several blobs.
  bool ClassHasOneBlob() const {
    return learnt_.learnt_class != nullptr && learnt_.learnt_class->blob_count == 1;
  }
  // The number of holes tells an e from a c.
  bool HasHoles(int count) const {
    // False for any count when the letter has no combs, so neither an e nor a c is offered then.
    return letter_.combs != nullptr && BlobHoleCount(*letter_.combs->blob) == count;
  }

  Letter& letter_;
  const Guess& learnt_;
  int match_;
  int floor_;
  int derived_;
};

// A reading that the letter already has in this style keeps its sources: one that came from the
// classifier alone is not turned into a learnt one, and so gets no class or distance below.
Guess* AltCandidates::Add(std::string_view text, int confidence) {
  uint16_t sources = kFromLearnt;
  for (const Guess* guess = letter_.guesses; guess != nullptr; guess = guess->next) {
    if (guess->Text() == text && guess->style == learnt_.style) {
      sources = guess->sources;
      break;
    }
  }
  Guess* added = GuessInsert(letter_, text, &learnt_.style, confidence, sources);
  if (added != nullptr && added->learnt_class == nullptr && (added->sources & kFromLearnt) != 0) {
    added->learnt_class = learnt_.learnt_class;
    added->match_distance = learnt_.match_distance;
  }
  return added;
}

void AltCandidates::AddIOrStrokes() {
  // An l with a separate dot, though its class has none, is rather an i: 701 beside a learnt 700.
  // Otherwise the three strokes follow at 640.
  if (IsNarrow() && HasPieces() && ClassHasOneBlob() && CharIsKnown('i')) {
    Add("i", NearCopy());
  } else {
    AddStrokes(derived_);
  }
}

void AltCandidates::AddSAndFive() {
  const char* other_case = learnt_.FirstCode() == 'S' ? "s" : "S";
  // The other case gets the floor, or half the derived value when that is no higher: 300 for a
  // match of 700 above a floor of 300, but 137 for a match of 310.
  Add(other_case, derived_ <= floor_ ? derived_ / 2 : floor_);
  if (Guess* five = Add("5", derived_)) five->marks |= kFiveOfGenerator;
}

void AltCandidates::Run(Generator generator) {
  // What is printed in one piece though its class has several, or the other way round, is nearly
  // sure to be the other ligature.
  const int fl = ClassHasOneBlob() || letter_.piece_count != 1 ? derived_ : NearCopy();
  // The two cases mirror each other. A class of several blobs printed in one piece makes fl 701
  // beside a learnt 700; a class of one blob printed in two pieces does the same for fi.
  const int fi = !ClassHasOneBlob() || !HasPieces() ? derived_ : NearCopy();
  switch (generator) {
    case Generator::kNone:
      break;
    case Generator::kStrokesForI:
      if (IsNarrow() && letter_.piece_count == 1) {
        // If the class has one blob too, the missing dot says nothing new and the strokes get only
        // the floor.
        AddStrokes(ClassHasOneBlob() ? floor_ : NearCopy());
      }
      break;
    case Generator::kIForStrokes:
      AddIOrStrokes();
      break;
    case Generator::kSAndFive:
      AddSAndFive();
      break;
    case Generator::kComma:
      Add(",", match_ - 1);
      break;
    case Generator::kApostrophes:
      Add("'", match_ - 1);
      AddCode(kLowQuote, match_ - 1);
      break;
    case Generator::kFlForFi:
      Add("fl", fl);
      break;
    case Generator::kFiForFl:
      Add("fi", fi);
      break;
    case Generator::kFflForFfi:
      Add("ffl", fl);
      break;
    case Generator::kFfiForFfl:
      Add("ffi", fi);
      break;
    case Generator::kE:
      // At most the floor, since the hole speaks against the learnt reading but is weak evidence
      // for another.
      if (HasHoles(1)) Add("e", std::min(floor_, derived_));
      break;
    case Generator::kC:
      if (HasHoles(0)) {
        Add("c", std::min(floor_, derived_));
        Add("C", std::min(floor_, derived_));
      }
      break;
    case Generator::kAccentedE:
      if (HasPieces()) AddCode(kEGrave, derived_);
      break;
    case Generator::kAccentedI:
      if (HasPieces()) AddCode(kIAcute, derived_);
      break;
  }
}

bool ReachSameHeight(int code, int other) {
  return CharExtentGet(code, kTopMask) == CharExtentGet(other, kTopMask);
}

}  // namespace

void RunAltGenerators(Letter& letter, const Guess& guess, int confidence, int floor) {
  AltCandidates candidates(letter, guess, confidence, floor);
  // Numbers of the data that name no generator fall through the switch.
  candidates.Run(static_cast<Generator>(CharCodeOfText(guess.text)));
  if (guess.IsSingleChar() && CharRoleTest(guess.FirstCode(), kTemplateSpellings)) {
    CharSpellings spellings(guess.FirstCode(), kTemplateSpelling);
    while (spellings.Next()) {
      // Only old-style figures have a zero as low as an o, and none as high as an O.
      const int code = static_cast<uint8_t>(spellings.text[0]);
      if (CharClassTest(code, kDigit) && !ReachSameHeight(code, guess.FirstCode())) continue;
      candidates.AddDerived(spellings.text);
    }
  }
}

}  // namespace dorvane
