/*
 * Lets a letter network confirm or contradict the candidates that a letter already has.
 * NnSecondOpinion picks the network by the first candidate and the letter's height, and takes its
 * two best known codes; NnMergeOpinion then adjusts the confidences and puts codes that are
 * missing in front. Both read the front candidate at once, so the list must not be empty. It isn't
 * sorted again here.
 */
#include "engine/classify/net_opinion.h"

#include <algorithm>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter_shape.h"
#include "engine/classify/net_features.h"
#include "engine/classify/net_passes.h"
#include "engine/classify/networks.h"

namespace dorvane {
namespace {

// For a second answer that was dropped; HaveSameShape matches it with nothing.
constexpr int kNoCode = -1;

// The network answers with one code for characters of the same shape.
bool HaveSameShape(int code, int net_code) {
  // Not symmetric: a candidate 'o' goes with the answer 'O', but a candidate 'O' doesn't go with
  // 'o'.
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
    // The higher confidence wins on both sides, and candidates claimed later get it too. A match
    // by shape alone leaves the answer pending, so its own code is still added to the list
    // afterwards.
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
  // A copy, because the loop below changes the confidences and inserting moves the elements.
  const SignatureCandidate first = list.candidates.front();
  NetAnswer best{opinion.best_code, opinion.best};
  NetAnswer second{opinion.second_code, opinion.second};
  // A weak template holds the network back. With 280 against 900 for the same shape, the answer
  // drops to 590; with 240 for another shape it drops to 240 and the second answer is given up.
  // From 250 to 299 another shape changes nothing.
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
    candidate.has_net_opinion = true;
    // The best answer chooses first; the second is asked only about what that one refused.
    if (best.Claims(candidate) || second.Claims(candidate)) continue;
    // Keeps a candidate that neither answer supports below the best one: 900 against a best of 800
    // becomes min(720, 675) = 675.
    candidate.confidence =
        static_cast<uint16_t>(std::min(best.confidence * 9 / 10, candidate.confidence * 3 / 4));
  }

  const auto push_front = [&](const NetAnswer& answer) {
    constexpr int kStyleBits = 0xf000;
    SignatureCandidate added;
    added.code_word = static_cast<uint16_t>(answer.code | (first.code_word & kStyleBits));
    added.confidence = static_cast<uint16_t>(answer.confidence);
    added.has_net_opinion = true;
    list.candidates.insert(list.candidates.begin(), added);
  };
  // The second answer is added only if it is less than 300 behind and above 200, or if it is the
  // very code that the templates put first.
  const bool second_is_near =
      best.confidence - second.confidence < 300 && second.confidence > kLeastOpinion;
  if (second.is_pending && (first.Code() == second.code || second_is_near)) {
    push_front(second);
    list.score_floor = 300;
  }
  // Inserted last, so that it stands before the second answer.
  if (best.is_pending) push_front(best);
  return best.confidence;
}

// Without a value the list is unchanged: there was no network, no features or fewer than two known
// answers. A result of 0 with an empty list means that the network rejects the letter.
std::optional<int> NnSecondOpinion(SignatureCandidateList& list, const Letter& letter) {
  constexpr int kLeastOutput = -1000;
  const SignatureCandidate& first = list.candidates.front();
  const NeuralNet* net = NnNetForCode(first.Code(), letter.box.Height() <= kSmallLetterHeight);
  ByteMap scratch;
  NnValues outputs;
  if (net == nullptr || !NnForwardGlyph(*net, LetterGlyph(letter, scratch), outputs)) {
    return std::nullopt;
  }

  constexpr size_t kNone = SIZE_MAX;
  // Called twice, the second time without the winner. SIZE_MAX is no index, so the first call
  // leaves nothing out.
  const auto find_best = [&](size_t besides) {
    size_t best = kNone;
    int highest = kLeastOutput;
    for (size_t i = 0; i < net->codes.size(); ++i) {
      if (i == besides || outputs[i] <= highest || !CharIsKnown(net->codes[i])) continue;
      best = i;
      highest = outputs[i];
    }
    return best;
  };
  const size_t best = find_best(kNone);
  if (best == kNone) return std::nullopt;
  if (net->codes[best] == kUnrecognisedCode) {
    list.candidates.clear();
    return 0;
  }
  // The network may reject so weak a candidate, as above, but not change it.
  if (first.confidence < 200) return first.confidence;
  const size_t second = find_best(best);
  if (second == kNone) return std::nullopt;
  return NnMergeOpinion(list, {net->codes[best], NnOutputToConfidence(outputs[best]),
                               net->codes[second], NnOutputToConfidence(outputs[second])});
}

}  // namespace dorvane
