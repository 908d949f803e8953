// Finds the templates near a glyph. It holds their signatures a second time, up to sixteen of one
// character side by side, and compares a glyph with all of these in one go.
//
// It only picks out: none that is near enough is ever missing, and SignatureDistance has the last
// word on those that it names.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/classify/signature.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class SignatureScan {
 public:
  // Signatures of one character are best added one after the other.
  void Add(const GlyphSignature& signature, uint8_t radius, int code);

  // The places, in rising order, of all signatures of offered codes whose distance from the glyph
  // is at most their radius and the margin; `wide` lets in half as much again.
  EngineVector<uint16_t> Near(const GlyphSignature& glyph, int margin, bool wide,
                              std::span<const bool> offered) const;

 private:
  static constexpr size_t kLanes = 16;
  using Row = std::array<uint8_t, kLanes>;  // one byte of each signature
  struct alignas(kLanes) Block {
    std::array<Row, kSignatureBytes> bytes{};
    Row radii{};
    int code = 0;
    size_t first = 0;  // the place of the first signature
    size_t count = 0;
  };

  size_t count_ = 0;
  EngineVector<Block> blocks_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_SCAN_H_
