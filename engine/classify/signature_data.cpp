/*
 * Reads the signature templates from a stream into one shared state, from which the functions at
 * the end answer. SignatureSectionLoad must come first: it rebuilds the built-in list, then reads
 * up to four sets, each with an optional decision tree ahead of its templates. What a search needs
 * besides is derived from a set when SignatureTemplates is first asked for it. References and
 * spans given out point into the shared state, so another load or SignatureSectionFree can
 * invalidate them.
 */
#include "engine/classify/signature_data.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/data_reader.h"
#include "engine/classify/languages.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int32_t kOldestVersion = 5;
constexpr int32_t kVersionWithSize = 6;
constexpr size_t kMostInnerNodes = 2000;
// Each inner node has two children, so a tree has one leaf more than inner nodes: 2000 inner nodes
// and 2001 leaves make 4001.
constexpr size_t kMostNodes = 2 * kMostInnerNodes + 1;

struct SignatureState {
  std::array<SignatureTemplateSet, 4> sets;
  std::array<bool, kTemplateCode + 1> has_template{};
  EngineVector<SignatureTemplate> built_in;
};
constinit SignatureState g_signatures;

// Chosen by datakit.
enum class NeededFor : uint8_t { kAllLanguages, kVietnamese, kLanguage124 };
using enum NeededFor;
struct BuiltInTemplate {
  NeededFor needed_for;
  SignatureTemplate t;
};
constexpr BuiltInTemplate kBuiltInTemplates[] = {
#include "engine/classify/built_in_templates.inc"
};

void GlyphTemplateTable() {
  EngineVector<SignatureTemplate>& table = g_signatures.built_in;
  // Without this, a second load would append the same templates again.
  table.clear();
  for (const auto& [needed_for, t] : kBuiltInTemplates) {
    const bool is_needed = needed_for == kVietnamese    ? VietnameseEnabled()
                           : needed_for == kLanguage124 ? Language124Enabled()
                                                        : true;
    if (is_needed) table.push_back(t);
  }
}

bool ReadSize(DataReader& reader) {
  const int width = reader.U8();
  const int height = reader.U8();
  return width == kSignatureSide && height == kSignatureSide;
}

// Reads the node and all below it. False when the data is cut or the tree too large.
bool ReadTree(DataReader& reader, EngineVector<DecisionTreeNode>& tree) {
  if (tree.size() == kMostNodes || reader.Failed()) return false;
  const size_t place = tree.size();
  // Good only until the recursion below: that appends to the same vector, which may move its
  // nodes. From there on the node is reached through its place.
  DecisionTreeNode& node = tree.emplace_back();
  node.flags = reader.U8();
  if (node.IsLeaf()) {
    node.templates.resize(reader.U16());
    for (uint16_t& index : node.templates) index = reader.U16();
    return !reader.Failed();
  }
  reader.Bytes(node.weights);
  node.bias = reader.I32();
  if ((node.flags & DecisionTreeNode::kSoft) != 0) node.centre = reader.I32();
  // Nodes lie in the order they are read, so the left child directly follows its parent and the
  // right one comes after the whole left subtree. A root with two leaves gets left 1 and right 2.
  tree[place].left = static_cast<uint32_t>(tree.size());
  if (!ReadTree(reader, tree)) return false;
  tree[place].right = static_cast<uint32_t>(tree.size());
  return ReadTree(reader, tree);
}

// Many at once, and each field where it stays: there are tens of thousands.
bool ReadTemplates(DataReader& reader, size_t count, EngineVector<SignatureTemplate>& templates) {
  constexpr size_t kBytes = 2 + kSignatureBytes + 2, kAtOnce = 256;
  std::array<uint8_t, kAtOnce * kBytes> block;
  templates.reserve(count);
  while (templates.size() < count) {
    // The last block may be shorter: 600 templates are read as 256, 256 and 88.
    const size_t size = std::min(count - templates.size(), kAtOnce) * kBytes;
    reader.Bytes(std::span(block).first(size));
    if (reader.Failed()) return false;
    for (size_t at = 0; at < size; at += kBytes) {
      const auto bytes = std::span(block).subspan(at).first<kBytes>();
      SignatureTemplate& t = templates.emplace_back();
      // The high byte comes first: 0x12, 0x34 gives 0x1234.
      t.code_word = static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
      t.signature = GlyphSignature::OfBytes(bytes.subspan<2, kSignatureBytes>());
      t.radius = bytes[2 + kSignatureBytes];
      t.aspect = bytes[3 + kSignatureBytes];
      // SignatureSectionLoad later uses the code as an index without checking it again.
      if (t.Code() >= kCharCodes) return false;
    }
  }
  return true;
}

bool ReadSet(DataReader& reader) {
  const int32_t index = reader.I32();
  if (index < 0 || index >= static_cast<int32_t>(g_signatures.sets.size())) return false;
  SignatureTemplateSet set;
  const bool has_tree = reader.U8() != 0;
  reader.U8();
  if (has_tree) {
    if (!ReadSize(reader)) return false;
    reader.U8();
    // The number of inner nodes is only held against the limit; where the tree ends follows from
    // the flags of its nodes.
    if (reader.U16() > kMostInnerNodes || !ReadTree(reader, set.tree)) return false;
  }
  const size_t count = reader.U16();
  if (!ReadTemplates(reader, count, set.templates) || reader.Failed()) return false;
  // Stored only once it is complete, so a set that fails midway leaves the former one in place.
  // The new one has no search data yet, which makes SignatureTemplates prepare it.
  g_signatures.sets[static_cast<size_t>(index)] = std::move(set);
  return true;
}

// By the aspect byte of a template: the aspect classes that it fits.
std::array<uint16_t, 256> FittingAspects() {
  std::array<uint16_t, 256> fitting{};
  for (size_t aspect = 0; aspect < fitting.size(); ++aspect) {
    SignatureTemplate t;
    t.aspect = static_cast<uint8_t>(aspect);
    // Bit i stands for class i: a template that fits classes 3 and 4 alone gets 0x18.
    for (int i = 0; i < 16; ++i) fitting[aspect] |= static_cast<uint16_t>(t.FitsAspect(i) << i);
  }
  return fitting;
}

// The kinds keep the order of the templates, so one index serves both. Rows are spans into the
// templates, which must not be changed or moved afterwards.
void PrepareSearch(SignatureTemplateSet& set) {
  set.kinds.reserve(set.templates.size());
  for (const SignatureTemplate& t : set.templates) {
    set.kinds.push_back({t.code_word, t.radius, t.aspect});
  }
  for (std::span<const SignatureTemplate> left = set.templates; !left.empty();) {
    const auto is_other = [&](const SignatureTemplate& t) { return t.Code() != left[0].Code(); };
    const auto end = std::ranges::find_if(left, is_other);
    // A row is a run of neighbours with the same code: codes A A B A give rows of 2, 1 and 1. The
    // first template always belongs to its own row, so each round gets further.
    set.rows.push_back(left.first(static_cast<size_t>(end - left.begin())));
    left = left.subspan(set.rows.back().size());
  }
  // Only sets without a tree get a scan.
  if (!set.tree.empty()) return;
  set.scan.Reserve(set.templates.size());
  const auto fitting = FittingAspects();
  for (const SignatureTemplate& t : set.templates) {
    const uint16_t marks = IsLongMark(t.Code()) ? kMarkAspects : 0;
    set.scan.Add(t.signature, t.radius, t.Code(), fitting[t.aspect] | marks);
  }
}

}  // namespace

int SignatureSectionLoad(EngineStream& stream) {
  constexpr int kMalformed = Result(EngineError::kMalformedData);
  GlyphTemplateTable();
  DataReader reader(stream);
  const int32_t version = reader.I32();
  if (version < kOldestVersion) return kMalformed;
  // Version 5 has no size here, so reading one would shift all that follows.
  if (version >= kVersionWithSize && !ReadSize(reader)) return kMalformed;
  const int32_t count = reader.I32();
  for (int32_t i = 0; i < count; ++i) {
    if (!ReadSet(reader)) return kMalformed;
  }
  if (reader.Failed()) return kMalformed;
  // Built anew from all four sets, including those that this stream didn't replace.
  g_signatures.has_template = {};
  for (const SignatureTemplateSet& set : g_signatures.sets) {
    for (const SignatureTemplate& t : set.templates) {
      g_signatures.has_template[static_cast<size_t>(t.Code())] = true;
    }
  }
  return 0;
}

void SignatureSectionFree() {
  g_signatures = SignatureState();
}

const SignatureTemplateSet& SignatureTemplates(SignatureSet id) {
  SignatureTemplateSet& set = g_signatures.sets[static_cast<size_t>(id)];
  // Most pages need one set alone.
  if (set.kinds.empty()) PrepareSearch(set);
  return set;
}

bool HasSignatureTemplate(int code) {
  return code >= 0 && code <= kTemplateCode && g_signatures.has_template[static_cast<size_t>(code)];
}

std::span<const SignatureTemplate> BuiltInTemplates() {
  return g_signatures.built_in;
}

}  // namespace dorvane
