/*
 * Runs NnMergeOpinion over a table of candidate lists and network answers. Each row becomes a
 * SignatureCandidateList, is merged in place and is written out again as text such as "a 700, e
 * 300". One string comparison so covers order, codes and confidences together, while the returned
 * best confidence is checked apart from it.
 */
#include "engine/classify/net_opinion.h"

#include <gtest/gtest.h>

#include <string>

namespace dorvane {
namespace {

using Candidates = std::vector<std::pair<int, int>>;  // code word, confidence

TEST(NetOpinion, ChangesWhatTheTemplatesSay) {
  struct Case {
    const char* what;
    Candidates candidates;
    NetOpinion opinion;  // best, second
    int result;
    const char* merged;
  };
  // Where a new shape wins, the templates' candidate is expected to keep three quarters: 600
  // becomes 450, 500 becomes 375. For the same shape the row expects the mean, (280 + 700) / 2 =
  // 490.
  const Case cases[] = {
      {"agreement", {{'a', 600}, {'e', 400}}, {'a', 700, 'c', 300}, 700, "a 700, e 300"},
      {"another order", {{'a', 600}, {'e', 400}}, {'e', 700, 'a', 300}, 700, "a 600, e 700"},
      {"a new reading", {{'a', 600}}, {'s', 700, 'z', 300}, 700, "s 700, a 450"},
      {"two new readings", {{'a', 600}}, {'s', 700, 'z', 450}, 700, "s 700, z 450, a 450"},
      {"the same shape", {{'o', 280}}, {'O', 700, 'Q', 150}, 490, "O 490, o 490"},
      {"weak templates", {{'a', 220}}, {'s', 700, 'z', 600}, 220, "s 220, a 165"},
      {"no opinion", {{'a', 300}}, {'s', 190, 'z', 150}, 300, "a 300"},
      {"one shape, several characters",
       {{'I', 600}, {'1', 500}, {'l', 400}},
       {'|', 700, 'l', 450},
       700,
       "| 700, I 700, 1 700, l 450"},
      {"the very code ends the search",
       {{'1', 600}, {'I', 500}},
       {'1', 700, 'x', 150},
       700,
       "1 700, I 375"},
  };
  for (const Case& test : cases) {
    SignatureCandidateList list;
    for (const auto& [code, confidence] : test.candidates) {
      SignatureCandidate& candidate = list.candidates.emplace_back();
      // The template bits go in here so that the check after the merge can show that newly added
      // candidates carry them too.
      candidate.code_word = static_cast<uint16_t>(code | kUprightTemplate);
      candidate.confidence = static_cast<uint16_t>(confidence);
    }
    EXPECT_EQ(NnMergeOpinion(list, test.opinion), test.result) << test.what;
    std::string merged;
    for (const SignatureCandidate& candidate : list.candidates) {
      if (!merged.empty()) merged += ", ";
      merged += static_cast<char>(candidate.Code());
      merged += " " + std::to_string(candidate.confidence);
      EXPECT_EQ(candidate.code_word & 0xf000, kUprightTemplate);
    }
    EXPECT_EQ(merged, test.merged) << test.what;
  }
}

}  // namespace
}  // namespace dorvane
