#include "engine/words/page/money_signs.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>

#include "engine/classify/character_properties.h"
#include "engine/classify/code_page_table.h"
#include "engine/classify/text_characters.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/words/page/amounts.h"
#include "engine/words/page/look_alike_forms.h"

namespace dorvane {
namespace {

// Of a character that may be a sign.
struct Candidate {
  char Reading() const { return word->text[place]; }

  PageWord* word;
  size_t place;
  MoneySignVotes votes;
  bool is_behind;  // the amount
  bool has_cents;  // or counts thousands, so that it's an amount indeed
};

// Signs are as high as figures.
bool IsAsHigh(const PageCharacter& sign, const PageCharacter& figure) {
  return 4 * sign.box.Height() > 3 * figure.box.Height();
}

// No sign is as narrow as a 1: "10.15" begins with none.
bool IsNarrowStroke(char reading, const Rect& box) {
  const std::optional<LookAlike> look = LookAlikeOf(reading);
  return look && look->family == kStrokes && 2 * box.Width() < box.Height();
}

// "(186.38)" is a negative amount, and ends in no sign.
bool ClosesBracket(std::string_view word, size_t place) {
  return word[place] == ')' && word.substr(0, place).find('(') != word.npos;
}

// 0 of a sign that the host doesn't want.
using SignCodes = std::array<char, kMoneySigns.size()>;

// What its ink shows, and what it was read as if that is a sign: to the network some types have a
// euro like a pound.
MoneySignVotes VotesWithReading(MoneySignVotes votes, char reading, const SignCodes& codes) {
  constexpr float kOfReading = 0.3f;
  const auto read = static_cast<size_t>(std::ranges::find(codes, reading) - codes.begin());
  if (read == codes.size()) return votes;
  for (float& vote : votes) vote *= 1 - kOfReading;
  votes[read] += kOfReading;
  return votes;
}

EngineVector<Candidate> CandidatesOf(PageWords& page, const SignCodes& codes) {
  EngineVector<Candidate> candidates;
  EngineVector<PageWord>& words = page.words;
  for (size_t i = 0; i < words.size(); ++i) {
    PageWord& word = words[i];
    const auto is_amount = [&](size_t other) {
      return other < words.size() && words[other].line == word.line && HasCents(words[other].text);
    };
    for (const MoneySignPlace& sign : word.money_signs) {
      const PageCharacter& character = word.characters[sign.place];
      if (ClosesBracket(word.text, sign.place) ||
          IsNarrowStroke(word.text[sign.place], character.box)) {
        continue;
      }
      const PageCharacter* figure = nullptr;
      bool is_behind = false, has_cents = true;
      if (word.text.size() == 1) {
        is_behind = is_amount(i - 1);
        if (!is_behind && !is_amount(i + 1)) continue;
        figure = is_behind ? &words[i - 1].characters.back() : &words[i + 1].characters.front();
      } else {
        is_behind = EndsInCents(std::string_view(word.text).substr(0, sign.place));
        const bool is_unit = IsUnitOfThousands(word.text);
        has_cents = is_behind || is_unit || HasCents(word.text);
        figure = is_unit ? &word.characters.back()
                         : &word.characters[is_behind ? sign.place - 1 : sign.place + 1];
      }
      if (!IsAsHigh(character, *figure)) continue;
      const MoneySignVotes votes = VotesWithReading(sign.votes, word.text[sign.place], codes);
      candidates.push_back({&word, sign.place, votes, is_behind, has_cents});
    }
  }
  return candidates;
}

// How much less likely a sign is where no cents prove an amount: "A4" may be a size, "25" and "(25"
// hardly ever begin with one, and "E53882" is a code.
float SpeaksAgainstSign(const Candidate& candidate) {
  constexpr float kLetter = 4, kOther = 100;
  constexpr size_t kLongest = 5;  // of an amount without a comma
  if (candidate.has_cents) return 1;
  const std::string_view text = candidate.word->text;
  if (text.size() > kLongest && std::all_of(text.begin() + 1, text.end(), IsFigure)) return kOther;
  return IsOfClass(candidate.Reading(), kLetterClass) ? kLetter : kOther;
}

// Where the code page lacks it, nobody can read it: any other sign would be another amount.
char CodeOfSign(char16_t sign) {
  constexpr int kUpperHalf = 0x80;
  if (sign == u'\u00A5' && SettingGet(Setting::kYenSign) == 0) return 0;
  if (sign < kUpperHalf) return static_cast<char>(sign);
  const CodePage* page = FindCodePage(StatusGet(StatusWord::kCodePage));
  if (page == nullptr) return 0;
  const auto place = std::ranges::find(page->upper_half, sign);
  if (place == std::end(page->upper_half)) return kUnrecognisedCode;
  return static_cast<char>(kUpperHalf + (place - std::begin(page->upper_half)));
}

}  // namespace

void SettleMoneySigns(PageWords& page) {
  // How often each stands beside amounts, before the page has shown any.
  constexpr MoneySignVotes kUsual = {0.05f, 0.05f, 0.05f, 0.05f, 3, 0.3f};
  SignCodes codes;
  std::ranges::transform(kMoneySigns, codes.begin(), CodeOfSign);

  const EngineVector<Candidate> candidates = CandidatesOf(page, codes);
  MoneySignVotes shown[] = {kUsual, kUsual};  // before amounts and behind them
  for (const Candidate& candidate : candidates) {
    if (!candidate.has_cents) continue;
    for (size_t i = 0; i < kUsual.size(); ++i) {
      shown[candidate.is_behind][i] += candidate.votes[i];
    }
  }
  for (const Candidate& candidate : candidates) {
    const float against = SpeaksAgainstSign(candidate);
    MoneySignVotes votes = candidate.votes;
    for (size_t i = 0; i < votes.size(); ++i) {
      const float others = shown[candidate.is_behind][i] - (candidate.has_cents ? votes[i] : 0);
      votes[i] *= others * (i < kMoneySigns.size() ? 1 : against);
    }
    const auto best = static_cast<size_t>(std::ranges::max_element(votes) - votes.begin());
    if (best >= codes.size() || codes[best] == '\0') continue;
    const size_t place = candidate.place;
    candidate.word->characters[place].figure = -1;  // not to be compared with figures
    if (candidate.Reading() != codes[best]) {
      page.ReadAs(*candidate.word, place, codes[best], "money signs");
    }
  }
}

}  // namespace dorvane
