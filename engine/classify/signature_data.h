// The templates that signatures are compared with: section 't' of the recognition data.
#ifndef DORVANE_ENGINE_CLASSIFY_SIGNATURE_DATA_H_
#define DORVANE_ENGINE_CLASSIFY_SIGNATURE_DATA_H_

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <span>

#include "engine/classify/signature.h"
#include "engine/classify/signature_scan.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class EngineStream;

// What the template's code word says beside the character.
inline constexpr uint16_t kTemplateCode = 0x1FF;
inline constexpr uint16_t kItalicTemplate = 0x4000;
inline constexpr uint16_t kUprightTemplate = 0x8000;

struct SignatureTemplate {
  int Code() const { return code_word & kTemplateCode; }
  int AspectClass() const { return aspect & 15; }
  int AspectTolerance() const { return aspect >> 4 & 7; }  // beyond the usual one
  bool IsStrictInTheMiddle() const { return (aspect & 0x80) != 0; }

  // Whether a glyph with these proportions may be the template's character.
  bool FitsAspect(int aspect_class) const {
    const bool is_in_the_middle = aspect_class >= 3 && aspect_class <= 13;
    const int tolerance = !is_in_the_middle ? 3 : IsStrictInTheMiddle() ? 4 : 5;
    return std::abs(AspectClass() - aspect_class) <= std::max(tolerance, AspectTolerance());
  }

  GlyphSignature signature;
  uint16_t code_word = 0;
  uint8_t radius = 0;  // a glyph at less than this distance may be the character
  uint8_t aspect = 0;
};

// Leads a glyph to the templates that are worth a comparison. An inner node weighs the glyph's
// pixels and shares its score out between its children.
struct DecisionTreeNode {
  enum Flag : uint8_t { kLeaf = 1, kSoft = 4 };

  bool IsLeaf() const { return (flags & kLeaf) != 0; }

  uint8_t flags = 0;
  int32_t bias = 0;
  int32_t centre = 0;  // of a soft node
  std::array<uint8_t, kSignatureBits> weights{};
  uint32_t left = 0, right = 0;      // nodes
  EngineVector<uint16_t> templates;  // of a leaf
};

// Glyphs of these aspect classes may be long commas or short hyphens, whatever proportions the
// templates of the two have.
inline constexpr uint16_t kMarkAspects = 1 << 2 | 1 << 3;
inline bool IsLongMark(int code) {
  return code == '-' || code == ',';
}

// A template without its signature. Searches look at dozens that a scan has found near, so these
// lie close together.
struct SignatureKind {
  operator SignatureTemplate() const { return {{}, code_word, radius, aspect}; }
  int Code() const { return code_word & kTemplateCode; }

  uint16_t code_word;
  uint8_t radius;
  uint8_t aspect;
};

struct SignatureTemplateSet {
  EngineVector<SignatureTemplate> templates;
  EngineVector<SignatureKind> kinds;                      // theirs
  EngineVector<std::span<const SignatureTemplate>> rows;  // of them, each of one character
  EngineVector<DecisionTreeNode> tree;  // the root first; empty: all templates are compared
  SignatureScan scan;                   // of the templates, where there is no tree
};

enum class SignatureSet {
  kMain,
  kSmallGlyphs,
  kCoarsePages,
  kPrinterDots,  // as tills print them: for letters of typed lines that no other set is sure of
};

int SignatureSectionLoad(EngineStream& stream);  // 0 or kMalformedData
void SignatureSectionFree();

const SignatureTemplateSet& SignatureTemplates(SignatureSet id);
bool HasSignatureTemplate(int code);  // in any set

// Those that are compared whatever the data brings. The host's languages count as they were when
// the section was loaded.
std::span<const SignatureTemplate> BuiltInTemplates();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_SIGNATURE_DATA_H_
