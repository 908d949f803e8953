#include "engine/classify/composed_letters.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_candidates.h"
#include "engine/lines/blob.h"

namespace dorvane {
namespace {

enum Tone : uint8_t { kNoTone, kAcute, kGrave, kHook, kTilde, kDotBelow, kTones };
enum Vowel : uint8_t { kPlain, kBreve, kCircumflex, kVowels };

struct Accents {
  Vowel vowel = kPlain;
  Tone tone = kNoTone;
  bool has_dot = false;  // that of an i
};

// The codes of a letter with each tone, in the order of Tone.
using ToneCodes = std::array<uint8_t, kTones>;

// The forms of a body; no letter has a breve but a.
struct Body {
  uint8_t code;
  std::array<ToneCodes, kVowels> forms;
};
constexpr ToneCodes kNone{};
constexpr Body kBodies[] = {
    {'a',
     {{{'a', 0xE1, 0xE0, 0x13, 0xE3, 0x1D},
       {0x9B, 0x9D, 0x9E, 0xA0, 0xA6, 0x17},
       {0xE2, 0x96, 0x98, 0xA1, 0xA4, 0x18}}}},
    {'e', {{{'e', 0xE9, 0xE8, 0xAA, 0xAC, 0xA8}, kNone, {0xEA, 0x8E, 0x8D, 0x8F, 0xAF, 0x1A}}}},
    {'o', {{{'o', 0xF3, 0xF2, 0x89, 0xF5, 0xB7}, kNone, {0xF4, 0x7F, 0x81, 0x83, 0xB8, 0x16}}}},
    {'u', {{{'u', 0xFA, 0xF9, 0x85, 0xBA, 0x1B}, kNone, kNone}}},
    {'y', {{{'y', 0xFD, 0xDE, 0xFE, 0xB3, 0xB2}, kNone, kNone}}},
    {'i', {{{'i', 0xED, 0xEC, 0xB4, 0x90, 0xB5}, kNone, kNone}}},
    {0x87, {{{0x87, 0x19, 0x88, 0x8B, 0xB9, 0x1E}, kNone, kNone}}},  // o with a horn
    {0x15, {{{0x15, 0x14, 0x06, 0x1C, 0x86, 0xD7}, kNone, kNone}}},  // u with a horn
};

int ComposedCode(int body, Accents accents) {
  const bool may_have_dot = accents.tone == kNoTone || accents.tone == kDotBelow;
  if (accents.has_dot != (body == 'i' && may_have_dot)) return 0;
  const auto* found = std::ranges::find(kBodies, body, &Body::code);
  return found != std::end(kBodies) ? found->forms[accents.vowel][accents.tone] : 0;
}

// --- The shape of an accent ---

// An accent stretched over a square of cells; each tells how much of it is ink.
constexpr int kCells = 5;
using AccentShape = std::array<double, kCells * kCells>;

// What is common to the length of `span` and to one cell of a side of `length`, in cells.
double Shared(int first, int end, int cell, int length) {
  const double from = std::max<double>(first, double(cell) * length / kCells);
  const double to = std::min<double>(end, double(cell + 1) * length / kCells);
  return std::max(0.0, to - from) * kCells / length;
}

AccentShape ShapeOf(const Blob& accent) {
  AccentShape shape{};
  const int left = accent.box.left, top = accent.box.top;
  for (const Span& span : accent.spans) {
    for (int cell = 0; cell < kCells * kCells; ++cell) {
      shape[static_cast<size_t>(cell)] +=
          Shared(span.row - top, span.row - top + 1, cell / kCells, accent.box.Height()) *
          Shared(span.first - left, span.last - left + 1, cell % kCells, accent.box.Width());
    }
  }
  return shape;
}

// Means of many fonts, in ninths of a cell, with the width in percent of the height and the height
// in percent of the body's. The later ones are two accents that touch.
struct KnownAccents {
  std::string_view shape;
  int width;
  int height;
  Accents accents;
};
constexpr KnownAccents kKnownAccents[] = {
    {"0158703895279615861096200", 100, 36, {kPlain, kAcute}},
    {"7861069840169720269600269", 100, 36, {kPlain, kGrave}},
    {"5887444588115872576225720", 90, 39, {kPlain, kHook}},
    {"2831559737789877389551483", 260, 25, {kPlain, kTilde}},
    {"4797478987999997998758974", 100, 20, {kPlain, kNoTone, true}},
    {"0384006971286836616672027", 167, 36, {kCircumflex, kNoTone}},
    {"7101783038774764998317961", 200, 28, {kBreve, kNoTone}},
    {"0115703563157303675172243", 125, 54, {kCircumflex, kAcute}},
    {"5423124542148532676354236", 133, 50, {kCircumflex, kGrave}},
    {"0126501226144353776272351", 150, 46, {kCircumflex, kHook}},
    {"5963653784138411777153135", 100, 67, {kCircumflex, kTilde}},
    {"0028401671634467858728972", 133, 45, {kBreve, kAcute}},
    {"4721126611645367878728961", 131, 44, {kBreve, kGrave}},
    {"1377211483316537657838973", 100, 50, {kBreve, kHook}},
    {"3873664785622445757427951", 120, 64, {kBreve, kTilde}},
};

double Distance(const AccentShape& shape, double width, double height, const KnownAccents& known) {
  double distance = 1.5 * std::pow(std::log(100 * width / known.width), 2) +
                    std::pow(std::log(100 * height / known.height), 2);
  for (size_t cell = 0; cell < shape.size(); ++cell) {
    distance += std::pow(shape[cell] - (known.shape[cell] - '0') / 9.0, 2);
  }
  return distance;
}

// Nothing when two are about as near.
std::optional<Accents> ReadAccents(const Blob& blob, const Blob& body) {
  constexpr double kClearlyNearer = 1.15;
  const AccentShape shape = ShapeOf(blob);
  const double width = double(blob.box.Width()) / blob.box.Height();
  const double height = double(blob.box.Height()) / body.box.Height();
  double nearest = HUGE_VAL, second = HUGE_VAL;
  const KnownAccents* found = nullptr;
  for (const KnownAccents& known : kKnownAccents) {
    const double distance = Distance(shape, width, height, known);
    if (distance < nearest) {
      second = nearest;
      nearest = distance;
      found = &known;
    } else {
      second = std::min(second, distance);
    }
  }
  if (second < kClearlyNearer * nearest) return {};
  return found->accents;
}

// --- The letter ---

Blob& LargestBlob(const Letter& letter) {
  const LetterComb* largest = letter.combs;
  for (const LetterComb* comb = largest; comb != nullptr; comb = comb->next) {
    if (comb->blob->pixel_count > largest->blob->pixel_count) largest = comb;
  }
  return *largest->blob;
}

bool IsDotBelow(const Blob& blob, const Blob& body) {
  const int width = blob.box.Width(), height = blob.box.Height();
  const int middle = (blob.box.left + blob.box.right) / 2;
  return blob.box.top > body.box.bottom && width <= 2 * height && height <= 2 * width &&
         3 * height <= body.box.Height() && middle >= body.box.left && middle <= body.box.right;
}

// Of all pieces but the body. Nothing when they don't make accents of one letter.
std::optional<Accents> AccentsAround(const Letter& letter, const Blob& body) {
  Accents all;
  for (const LetterComb* comb = letter.combs; comb != nullptr; comb = comb->next) {
    const Blob& blob = *comb->blob;
    if (&blob == &body) continue;
    std::optional<Accents> read;
    if (IsDotBelow(blob, body)) {
      read = Accents{kPlain, kDotBelow};
    } else if (blob.box.bottom <= body.box.top + body.box.Height() / 8) {
      read = ReadAccents(blob, body);
    }
    if (!read || (read->vowel != kPlain && all.vowel != kPlain) ||
        (read->tone != kNoTone && all.tone != kNoTone)) {
      return {};
    }
    all.vowel = std::max(all.vowel, read->vowel);
    all.tone = std::max(all.tone, read->tone);
    all.has_dot |= read->has_dot;
  }
  return all;
}

// The body's readings with the accents. An O may be one, too: "Ông". The stem of an i is no I.
void AddReadings(const Letter& body, Accents accents, Letter& letter) {
  for (const Guess* guess = body.guesses; guess != nullptr; guess = guess->next) {
    if (!guess->IsSingleChar()) continue;
    const bool is_capital = CharClassTest(guess->FirstCode(), kCapital);
    if (is_capital && !CharRoleTest(guess->FirstCode(), kOfferAltCode)) continue;
    const int small = is_capital ? CharAltCode(guess->FirstCode()) : guess->FirstCode();
    const int composed = ComposedCode(small, accents);
    const int code = is_capital && composed != 0 ? CharAltCode(composed) : composed;
    if (code != 0) GuessInsertCode(letter, code, guess->confidence, kFromClassifier);
  }
}

}  // namespace

void ReadComposedLetter(const WordChunk& word, Letter& letter, int mode) {
  if (letter.combs == nullptr || letter.combs->next == nullptr ||
      letter.HasFlags(kCutLeft | kCutRight) || CharClassTest(letter.FirstCode(), kCapital)) {
    return;
  }
  Blob& largest = LargestBlob(letter);
  const std::optional<Accents> accents = AccentsAround(letter, largest);
  if (!accents) return;

  Letter body, composed;
  LetterAddComb(body, &largest);
  body.box = largest.box;
  body.piece_count = 1;
  ChooseBlobCandidates(body, word, mode);
  // An i without its dot reads as many things.
  const bool is_stroke = 2 * body.box.Width() < body.box.Height();
  if (is_stroke && CharLookalikeKey(letter.FirstCode()) == 'i') {
    GuessInsertCode(body, 'i', kFullConfidence, kFromClassifier);
  }
  AddReadings(body, *accents, composed);
  if (composed.guesses != nullptr) std::swap(letter.guesses, composed.guesses);
  LetterFreeContents(composed);
  LetterFreeContents(body);
}

}  // namespace dorvane
