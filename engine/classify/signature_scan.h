// Finds the templates near a glyph. It holds their signatures a second time, 64 side by side, and
// compares a glyph with all of these in one go.
//
// Words whose letters touch are cut again and again, so it remembers what it has found.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/classify/signature.h"
#include "engine/classify/signature_compare.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/wide_vector.h"

namespace dorvane {

class SignatureScan {
 public:
  void Reserve(size_t signatures);

  // `place` is what a neighbour is named by; `aspects` has a bit for each aspect class of the
  // glyphs that this one is worth comparing with. Signatures of one character are best added one
  // after the other, and all before the first search.
  void Add(const GlyphSignature& signature, uint8_t radius, uint16_t place, uint16_t aspects);

  struct Neighbour {
    uint16_t place;
    uint8_t distance;  // 255 for more
    friend bool operator==(const Neighbour&, const Neighbour&) = default;
  };

  // All signatures of fitting aspects whose distance from the glyph is at most their radius and the
  // margin, as they were added; `wide` lets in half as much again. There may be others as near
  // among them: looking up what each one is takes longer here than where it is needed anyway. Valid
  // until the next call.
  std::span<const Neighbour> Near(const SignatureGlyph& glyph, int margin, bool wide) const;

 private:
  using Question = std::array<uint64_t, 3>;
  struct Answer {
    Question question{};
    uint32_t first = 0, count = 0;  // of the neighbours
  };

  // What calls leave for the next one.
  struct Memory {
    std::array<EngineVector<uint16_t>, 16> worth_it;  // by aspect class; empty until asked for
    WideVector<NearSignatures> near;
    EngineVector<Answer> answers;        // each in the place of its question
    EngineVector<Neighbour> neighbours;  // of all answers
  };

  const EngineVector<uint16_t>& BlocksWorthIt(int aspect_class) const;

  void Forget() const;
  std::span<const Neighbour> Neighbours(const Answer& answer) const {
    return std::span(memory_.neighbours).subspan(answer.first, answer.count);
  }

  WideVector<SignatureBlock> blocks_;
  EngineVector<uint16_t> aspects_;  // of the signatures in each block
  EngineVector<uint16_t> places_;   // of each signature
  mutable Memory memory_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
