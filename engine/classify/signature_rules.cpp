#include "engine/classify/signature_rules.h"

#include <algorithm>
#include <array>

#include "engine/classify/code_page_table.h"
#include "engine/runtime/status.h"

// Bytes of a signature are two rows of a tile, so byte 0 shows the glyph's top left corner, byte 4
// its top right one, byte 13 the bottom left and byte 17 the bottom right one (signature.h).

namespace dorvane {
namespace {

constexpr int kYen = 165;
constexpr int kPound = 163;

class Rules {
 public:
  Rules(SignatureCandidateList& list, const GlyphSignature& glyph) : list_(list), glyph_(glyph) {}

  bool Offers(int code) const {
    return std::ranges::any_of(list_.candidates,
                               [code](const auto& candidate) { return candidate.Code() == code; });
  }
  void Refuse(int code) {
    for (SignatureCandidate& candidate : list_.candidates) {
      if (candidate.Code() == code) candidate.confidence = 0;
    }
  }
  bool Any(int byte, int mask) const { return (glyph_.Byte(byte) & mask) != 0; }
  bool All(int byte, int mask) const { return (glyph_.Byte(byte) & mask) == mask; }
  int Byte(int i) const { return glyph_.Byte(i); }

 private:
  SignatureCandidateList& list_;
  const GlyphSignature& glyph_;
};

// A yen sign's left edge goes in and comes out again where its bars are; a Y's does not.
bool SignatureYenTest(const Rules& glyph) {
  struct RowPair {
    int left_byte, middle_byte;
  };
  constexpr std::array<RowPair, 3> kPairs = {{{6, 8}, {7, 9}, {12, 14}}};
  std::array<int, 6> margins;
  for (size_t i = 0; i < margins.size(); ++i) {
    const RowPair& pair = kPairs[i / 2];
    const int left = i % 2 == 0 ? glyph.Byte(pair.left_byte) >> 4 : glyph.Byte(pair.left_byte) & 15;
    // Both rows of a pair look at the middle of the upper one.
    const int edge = left << 2 | glyph.Byte(pair.middle_byte) >> 6;
    margins[i] = 0;
    while (margins[i] < 6 && (edge >> (5 - margins[i]) & 1) == 0) ++margins[i];
  }
  int out = 0, far_out = 0, in = 0;
  for (size_t i = 0; i + 1 < margins.size(); ++i) {
    const int step = margins[i] - margins[i + 1];
    out += step == 1;
    far_out += step >= 2;
    in += step <= -1;
  }
  return (far_out >= 1 || far_out + out >= 2) && in >= 1;
}

bool IsTOnly(const Rules& glyph) {
  const bool left_of_bar = glyph.All(0, 0xE0) || glyph.All(0, 0xC0) || glyph.All(0, 0x60);
  return glyph.Any(0, 0xE0) && ((glyph.Byte(0) + 4) & 0x70) != 0 &&
         ((left_of_bar && glyph.All(4, 0x30)) || glyph.All(4, 0x60)) && !glyph.Any(13, 0x0E) &&
         !glyph.Any(17, 0x07);
}

bool HasEmptyNibble(const Rules& glyph) {
  return std::ranges::any_of(std::array{1, 6, 7, 12}, [&](int byte) {
    return !glyph.Any(byte, 0xF0) || !glyph.Any(byte, 0x0F);
  });
}

}  // namespace

void SignatureShapeRules(SignatureCandidateList& list, const GlyphSignature& signature,
                         const Rect& letter_box) {
  Rules glyph(list, signature);
  if (glyph.Offers('Y') && glyph.Offers(kYen)) glyph.Refuse(SignatureYenTest(glyph) ? 'Y' : kYen);
  if (glyph.Offers('T') && glyph.Offers('I') && IsTOnly(glyph)) glyph.Refuse('I');
  if (glyph.Any(0, 0x80)) glyph.Refuse('4');
  if (glyph.Any(5, 0x33) && glyph.Any(10, 0x30) && !glyph.Any(1, 0x0E) && !glyph.Any(6, 0xEE)) {
    glyph.Refuse('5');
  }
  const int code_page = StatusGet(StatusWord::kCodePage);
  if (code_page != kCentralEuropeanCodePage && code_page != kCyrillicCodePage &&
      glyph.Any(0, 0xC8)) {
    glyph.Refuse(kPound);
  }
  if (!HasEmptyNibble(glyph)) glyph.Refuse('3');

  const double height = letter_box.Down();
  if (glyph.Any(6, 0x08) && glyph.All(7, 0x88) && glyph.Any(12, 0x80) &&
      height > 1.5 * letter_box.Across()) {
    glyph.Refuse('s');
  }
  if (!glyph.Any(0, 0x80)) {
    if (!glyph.Any(5, 0x70) || !glyph.Any(5, 0x07)) glyph.Refuse('B');
    int left_edge = 0;
    for (const int byte : {1, 6, 7}) left_edge += glyph.Any(byte, 0x80) + glyph.Any(byte, 0x08);
    if (!glyph.Any(13, 0x08) && glyph.Any(2, 0xF0) && left_edge >= 4) glyph.Refuse('b');
  }
  if (glyph.Offers('Q') && !glyph.Any(10, 0x01) && !glyph.Any(11, 0x10) && !glyph.Any(15, 0x06) &&
      glyph.Any(17, 0x33)) {
    glyph.Refuse('o');
  }
}

bool SignatureOneTest(const GlyphSignature& glyph) {
  // Whether the left and middle four pixels of a row may belong to the flag or stem of a 1.
  const auto fits = [](int left, int middle) {
    const auto in = [](int value, std::initializer_list<int> values) {
      return std::ranges::find(values, value) != values.end();
    };
    if (left == 0) return !in(middle, {0b0101, 0b1001, 0b1010, 0b1011, 0b1101});
    if (left % 2 == 0) return left != 0b1010 && middle == 0;
    return !in(left, {0b0101, 0b1001, 0b1011, 0b1101}) &&
           in(middle, {0b0000, 0b1000, 0b1100, 0b1110, 0b1111});
  };
  const auto low = [&](int byte) { return glyph.Byte(byte) & 15; };
  const auto high = [&](int byte) { return glyph.Byte(byte) >> 4; };
  return !fits(low(0), low(2)) || (!fits(high(1), high(3)) && !fits(low(1), low(3)));
}

}  // namespace dorvane
