// Finds the templates near a glyph. It holds their signatures a second time, up to 32 of one
// character side by side, and compares a glyph with all of these in one go.
//
// Pages keep asking for the same characters, so it remembers which signatures these rule out.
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
  bool IsEmpty() const { return count_ == 0; }

  // Makes room for signatures of so many characters.
  void Reserve(size_t signatures, size_t characters);

  // `aspects` has a bit for each aspect class of the glyphs that this one is worth comparing with.
  // Signatures of one character are best added one after the other, and all before the first
  // search.
  void Add(const GlyphSignature& signature, uint8_t radius, int code, uint16_t aspects);

  struct Neighbour {
    uint16_t place;
    uint8_t distance;  // 255 for more
    friend bool operator==(const Neighbour&, const Neighbour&) = default;
  };

  // All signatures of offered codes whose distance from the glyph is at most their radius and the
  // margin, in the order of their places; `wide` lets in half as much again. Valid until the next
  // call.
  std::span<const Neighbour> Near(const SignatureGlyph& glyph, int margin, bool wide,
                                  std::span<const bool> offered) const;

 private:
  struct Members {
    int code;
    uint32_t first;  // the place of the first signature
    uint32_t count;
    uint32_t aspects;  // of any of them
  };

  // What calls leave for the next one.
  struct Memory {
    EngineVector<uint8_t> offered;                    // the codes that the lists are for
    std::array<EngineVector<uint16_t>, 16> worth_it;  // by aspect class; empty until asked for
    EngineVector<NearSignatures> near;
    EngineVector<Neighbour> neighbours;
  };

  const EngineVector<uint16_t>& BlocksWorthIt(int aspect_class,
                                              std::span<const bool> offered) const;

  uint32_t count_ = 0;
  WideVector<SignatureBlock> blocks_;
  EngineVector<Members> members_;  // of each block
  mutable Memory memory_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
