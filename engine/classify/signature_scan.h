// Finds the templates near a glyph. It holds their signatures a second time, up to 32 of one
// character side by side, and compares a glyph with all of these in one go.
//
// It only picks out: none that is near enough is ever missing, and SignatureDistance has the last
// word on those that it names.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/classify/signature.h"
#include "engine/classify/signature_compare.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class SignatureScan {
 public:
  bool IsEmpty() const { return count_ == 0; }

  // Makes room for signatures of so many characters.
  void Reserve(size_t signatures, size_t characters);

  // `aspects` has a bit for each aspect class of the glyphs that this one is worth comparing with.
  // Signatures of one character are best added one after the other.
  void Add(const GlyphSignature& signature, uint8_t radius, int code, uint16_t aspects);

  // The places, in rising order, of all signatures of offered codes whose distance from the glyph
  // is at most their radius and the margin; `wide` lets in half as much again. Some that are a
  // little too far away are among them.
  EngineVector<uint16_t> Near(const SignatureGlyph& glyph, int margin, bool wide,
                              std::span<const bool> offered) const;

 private:
  struct Members {
    int code;
    uint32_t first;  // the place of the first signature
    uint32_t count;
    uint32_t aspects;  // of any of them
  };

  uint32_t count_ = 0;
  EngineVector<SignatureBlock> blocks_;
  EngineVector<Members> members_;  // of each block
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
