#include "engine/classify/signature_data.h"

#include "engine/classify/charset.h"
#include "engine/classify/data_reader.h"
#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int32_t kOldestVersion = 5;
constexpr int32_t kVersionWithSize = 6;
constexpr size_t kMostInnerNodes = 2000;
constexpr size_t kMostNodes = 2 * kMostInnerNodes + 1;

struct SignatureState {
  std::array<SignatureTemplateSet, 3> sets;
  std::array<bool, kTemplateCode + 1> has_template{};
};
constinit SignatureState g_signatures;

// A font's letters that the templates of the data tend to miss. Rows of 12 pixels.
struct SourceTemplate {
  std::array<uint16_t, kSignatureSide> rows;
  uint16_t code;
  uint8_t height, width;
  uint8_t radius;
};
constexpr SourceTemplate kSourceTemplates[] = {
    {{0xe03, 0xe03, 0xe03, 0xe03, 0xfff, 0xfff, 0x607, 0x603, 0xe03, 0x603, 0x603, 0x603},
     'H',
     22,
     16,
     31},
};

SignatureTemplate Pack(const SourceTemplate& source) {
  ByteMap map(kSignatureSide, kSignatureSide);
  for (int y = 0; y < kSignatureSide; ++y) {
    for (int x = 0; x < kSignatureSide; ++x) {
      map.Row(y)[x] = source.rows[static_cast<size_t>(y)] >> (kSignatureSide - 1 - x) & 1;
    }
  }
  const int aspect = SignatureAspect(source.width, source.height, 1, 1);
  return {GlyphSignaturePack(map), source.code, source.radius, static_cast<uint8_t>(aspect >> 4)};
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
  tree[place].left = static_cast<uint32_t>(tree.size());
  if (!ReadTree(reader, tree)) return false;
  tree[place].right = static_cast<uint32_t>(tree.size());
  return ReadTree(reader, tree);
}

void ReadTemplate(DataReader& reader, SignatureTemplate& result) {
  result.code_word = reader.U16();
  std::array<uint8_t, kSignatureBytes> bytes;
  reader.Bytes(bytes);
  for (int i = 0; i < kSignatureBytes; ++i) {
    result.signature.SetByte(i, bytes[static_cast<size_t>(i)]);
  }
  result.radius = reader.U8();
  result.aspect = reader.U8();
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
    if (reader.U16() > kMostInnerNodes || !ReadTree(reader, set.tree)) return false;
  }
  const int count = reader.U16();
  for (int i = 0; i < count && !reader.Failed(); ++i) {
    ReadTemplate(reader, set.templates.emplace_back());
    const SignatureTemplate& read = set.templates.back();
    if (read.Code() >= kCharCodes) return false;
    set.scan.Add(read.signature, read.radius);
  }
  if (reader.Failed()) return false;
  g_signatures.sets[static_cast<size_t>(index)] = std::move(set);
  return true;
}

}  // namespace

int SignatureSectionLoad(EngineStream& stream) {
  constexpr int kMalformed = Result(EngineError::kMalformedData);
  DataReader reader(stream);
  const int32_t version = reader.I32();
  if (version < kOldestVersion) return kMalformed;
  if (version >= kVersionWithSize && !ReadSize(reader)) return kMalformed;
  const int32_t count = reader.I32();
  for (int32_t i = 0; i < count; ++i) {
    if (!ReadSet(reader)) return kMalformed;
  }
  if (reader.Failed()) return kMalformed;
  g_signatures.has_template = {};
  for (const SignatureTemplateSet& set : g_signatures.sets) {
    for (const SignatureTemplate& t : set.templates) {
      g_signatures.has_template[static_cast<size_t>(t.Code())] = true;
    }
  }
  return 0;
}

void SignatureSectionFree() {
  g_signatures = {};
}

const SignatureTemplateSet& SignatureTemplates(SignatureSet set) {
  return g_signatures.sets[static_cast<size_t>(set)];
}

bool HasSignatureTemplate(int code) {
  return code >= 0 && code <= kTemplateCode && g_signatures.has_template[static_cast<size_t>(code)];
}

std::span<const SignatureTemplate> BuiltInTemplates() {
  static const std::array<SignatureTemplate, std::size(kSourceTemplates)> templates = [] {
    std::array<SignatureTemplate, std::size(kSourceTemplates)> packed;
    for (size_t i = 0; i < packed.size(); ++i) packed[i] = Pack(kSourceTemplates[i]);
    return packed;
  }();
  return templates;
}

}  // namespace dorvane
