#include "engine/classify/net_opinion.h"

#include <algorithm>

#include "engine/classify/charset.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/net_passes.h"
#include "engine/classify/networks.h"

namespace dorvane {
namespace {

constexpr int kNoCode = -1;

// The network answers with one code for characters of the same shape.
bool HaveSameShape(int code, int net_code) {
  switch (code) {
    case 'o':
      return net_code == 'O';
    case 'p':
      return net_code == 'P';
    case 'P':
      return net_code == 'p';
    case 'u':
      return net_code == 'U';
    case '1':
    case 'I':
      return net_code == '1' || net_code == 'I' || net_code == '|';
    default:
      return false;
  }
}

// One of the network's answers, while it looks for its candidate.
struct NetAnswer {
  // Takes the candidate when it means the same. Shapes match only until the very code was found.
  bool Claims(SignatureCandidate& candidate) {
    const bool is_same = candidate.Code() == code;
    if (!is_same && (!is_pending || !HaveSameShape(candidate.Code(), code))) return false;
    confidence = std::max<int>(confidence, candidate.confidence);
    candidate.confidence = static_cast<uint16_t>(confidence);
    if (is_same) is_pending = false;
    return true;
  }

  int code;
  int confidence;
  bool is_pending = true;
};

}  // namespace

int NnMergeOpinion(SignatureCandidateList& list, NetOpinion opinion) {
  constexpr int kSureTemplate = 300, kWeakTemplate = 250, kLeastOpinion = 200;
  const SignatureCandidate first = list.candidates.front();
  NetAnswer best{opinion.best_code, opinion.best};
  NetAnswer second{opinion.second_code, opinion.second};
  if (first.confidence < kSureTemplate) {
    if (HaveSameShape(first.Code(), best.code)) {
      best.confidence = (best.confidence + first.confidence) / 2;
    } else if (first.confidence < kWeakTemplate) {
      best.confidence = std::min<int>(first.confidence, best.confidence);
      second = {kNoCode, 0, false};
    }
  }
  if (best.confidence < kLeastOpinion) return first.confidence;

  for (SignatureCandidate& candidate : list.candidates) {
    candidate.net_code = static_cast<uint16_t>(opinion.net_code);
    if (best.Claims(candidate) || second.Claims(candidate)) continue;
    candidate.confidence =
        static_cast<uint16_t>(std::min(best.confidence * 9 / 10, candidate.confidence * 3 / 4));
  }

  const auto push_front = [&](const NetAnswer& answer) {
    constexpr int kStyleBits = 0xf000;
    SignatureCandidate added;
    added.code_word = static_cast<uint16_t>(answer.code | (first.code_word & kStyleBits));
    added.confidence = static_cast<uint16_t>(answer.confidence);
    added.net_code = static_cast<uint16_t>(opinion.net_code);
    list.candidates.insert(list.candidates.begin(), added);
  };
  const bool second_is_near =
      best.confidence - second.confidence < 300 && second.confidence > kLeastOpinion;
  if (second.is_pending && (first.Code() == second.code || second_is_near)) {
    push_front(second);
    SetSignatureScoreFloor(300);
  }
  if (best.is_pending) push_front(best);
  return best.confidence;
}

std::optional<int> NnSecondOpinion(SignatureCandidateList& list, const Letter& letter) {
  constexpr int kLeastOutput = -1000;
  const SignatureCandidate& first = list.candidates.front();
  const CodeNet net = NnNetForCode(first.Code(), letter.box.Height() <= kSmallLetterHeight);
  if (net.net == nullptr) return std::nullopt;
  ByteMap scratch;
  if (!NnFeatureVector(LetterGlyph(letter, scratch)) || NnForward(*net.net) != 0) {
    return std::nullopt;
  }

  const std::span<const int32_t> outputs = net.net->Outputs();
  const auto find_best = [&](int besides) {
    int best = -1;
    int highest = kLeastOutput;
    for (int i = 0; i < static_cast<int>(outputs.size()); ++i) {
      const size_t at = static_cast<size_t>(i);
      if (i == besides || outputs[at] <= highest || !CharIsKnown(net.net->codes[at])) continue;
      best = i;
      highest = outputs[at];
    }
    return best;
  };
  const int best = find_best(-1);
  if (best < 0) return std::nullopt;
  const int best_code = net.net->codes[static_cast<size_t>(best)];
  if (best_code == kUnrecognisedCode) {
    list.candidates.clear();
    return 0;
  }
  if (first.confidence < 200) return first.confidence;
  const int second = find_best(best);
  if (second < 0) return std::nullopt;
  return NnMergeOpinion(
      list, {best_code, NnOutputToConfidence(outputs[static_cast<size_t>(best)]),
             net.net->codes[static_cast<size_t>(second)],
             NnOutputToConfidence(outputs[static_cast<size_t>(second)]), net.first_code});
}

}  // namespace dorvane
