/*
 * Learns from the page's proven look-alikes how each form is printed, and prices what another
 * character may be meant as. The constructor gathers samples by family and form, measures how much
 * samples of one form usually differ, and then sets a border between each two forms of a family.
 * PricesOf compares a letter with the samples in the same way and corrects the result by these
 * borders. Prices are relative to one base form, which costs 0, and a negative price means that a
 * form fits better than the base.
 */
#include "engine/words/page/proven_forms.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <string_view>

#include "engine/classify/text_characters.h"

namespace dorvane {
namespace {

// Those of its type, but none of words that read the same: one that was misread would prove itself.
// A typewriter's l has a foot as a 1.
bool MayCompare(const PageLetter& a, const PageLetter& b) {
  return a.text != b.text && a.word->is_typed == b.word->is_typed;
}

// Reads the profile without a check, so letters that come here must have one.
const StrokeProfile& ProfileOf(const PageLetter& letter) {
  return *letter.word->characters[letter.place].profile;
}

}  // namespace

// The order matters: differences are measured in units of usual_, and borders are drawn from those
// differences. The families keep pointers to the alphabet's letters, which must stay in place for
// as long as prices are asked for.
ProvenForms::ProvenForms(const PageAlphabet& alphabet) {
  for (const PageLetter& letter : alphabet.LookAlikes()) Add(letter);
  MeasureDifferences();
  for (Family& family : families_) {
    std::array<EngineVector<Strangeness>, kMostForms> shown;
    for (size_t form = 0; form < kMostForms; ++form) {
      for (const PageLetter* one : family.shapes[form]) {
        shown[form].push_back(StrangenessOf(family, *one));
      }
    }
    for (size_t first = 0; first < kMostForms; ++first) {
      for (size_t second = 0; second < kMostForms; ++second) {
        if (first == second) continue;
        family.borders[first][second] = BorderBetween(shown[first], shown[second], first, second);
      }
    }
  }
}

void ProvenForms::Add(const PageLetter& letter) {
  constexpr size_t kEnough = 60, kShortestProof = 3, kMostLitres = 3;  // characters
  const PageWord& word = *letter.word;
  const std::optional<LookAlike> read = word.LookAlikeAt(letter.place);
  if (!read) return;  // by now
  const std::string_view text = letter.text;
  if (read->family == kTwins && text.size() < kShortestProof) return;  // "MS" may be "M5"
  Family& family = families_[read->family];
  // Counted before the next two limits, so the count may be higher than the number of shapes kept.
  ++family.counts[read->form];
  const bool may_end_in_litres = !word.is_typed && std::ranges::all_of(text, IsFigure) &&
                                 text.size() <= kMostLitres;  // "51" or "5l"
  // Compares addresses, not characters, which works as long as the letter's text is a view into
  // its word's text. In "51" the 1 is left out, but in "15" it is kept.
  const bool is_end = &word.text[letter.place] == &text.back();
  if (read->family == kStrokes && may_end_in_litres && is_end) return;
  EngineVector<const PageLetter*>& shapes = family.shapes[read->form];
  if (shapes.size() < kEnough) shapes.push_back(&letter);
}

// Shapes of one form differ little in some places, and much in others.
void ProvenForms::MeasureDifferences() {
  constexpr float kLeast = 0.01f;
  // Starts at 1, so that a page without samples doesn't divide by 0. If two samples have 0.4 and
  // 0.6 in one place, both are 0.1 from their mean, which gives 0.01 + 0.2 / 3, or about 0.077.
  // The 0.01 keeps DifferenceFrom from dividing by 0 where samples agree.
  float count = 1;
  for (const Family& family : families_) {
    for (const EngineVector<const PageLetter*>& form : family.shapes) {
      StrokeProfile mean{};
      for (const PageLetter* other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          mean[i] += ProfileOf(*other)[i] / static_cast<float>(form.size());
        }
      }
      for (const PageLetter* other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          usual_[i] += std::abs(ProfileOf(*other)[i] - mean[i]);
        }
      }
      count += static_cast<float>(form.size());
    }
  }
  for (float& difference : usual_) difference = kLeast + difference / count;
}

// From the few of a form that look most like it; none where the page has none to compare with.
std::optional<float> ProvenForms::DifferenceFrom(std::span<const PageLetter* const> form,
                                                 const PageLetter& letter) const {
  constexpr size_t kNearest = 3;
  std::array<float, kNearest> nearest;
  nearest.fill(std::numeric_limits<float>::infinity());
  size_t count = 0;
  const StrokeProfile& profile = ProfileOf(letter);
  for (const PageLetter* other : form) {
    // Also keeps a sample from being compared with itself when the constructor measures the
    // samples, as its text equals its own.
    if (!MayCompare(letter, *other)) continue;
    ++count;
    float sum = 0;
    for (size_t i = 0; i < profile.size(); ++i) {
      const float difference = (profile[i] - ProfileOf(*other)[i]) / usual_[i];
      sum += difference * difference;
    }
    // The three are kept in rising order, so the last is the one to beat and to replace.
    if (sum >= nearest.back()) continue;
    nearest.back() = sum;
    std::ranges::sort(nearest);
  }
  if (count == 0) return std::nullopt;
  // With one or two samples, the mean is taken of these alone, and the infinite places are left
  // out.
  count = std::min(count, kNearest);
  float sum = 0;
  for (size_t i = 0; i < count; ++i) sum += nearest[i];
  return sum / static_cast<float>(count);
}

ProvenForms::Strangeness ProvenForms::StrangenessOf(const Family& family,
                                                    const PageLetter& letter) const {
  constexpr float kSame = 2;
  Strangeness strangeness;
  for (size_t form = 0; form < kMostForms; ++form) {
    const auto difference = DifferenceFrom(family.shapes[form], letter);
    // A difference of 0 gives 1, 2 gives 2 and 6 gives 3. The added 2 keeps tiny differences
    // between near twins from counting as large steps.
    if (difference) strangeness[form] = std::log2(*difference + kSame);
  }
  return strangeness;
}

ProvenForms::Border ProvenForms::BorderBetween(std::span<const Strangeness> of_first,
                                               std::span<const Strangeness> of_second, size_t first,
                                               size_t second) {
  constexpr float kLeastSpread = 0.3f;
  float means[2] = {}, squares = 0, count = 0;
  for (const size_t side : {0, 1}) {
    EngineVector<float> leads;
    for (const Strangeness& one : side == 0 ? of_first : of_second) {
      if (one[first] && one[second]) leads.push_back(*one[first] - *one[second]);
    }
    if (leads.empty()) return {};
    for (const float lead : leads) means[side] += lead / static_cast<float>(leads.size());
    for (const float lead : leads) squares += (lead - means[side]) * (lead - means[side]);
    count += static_cast<float>(leads.size());
  }
  const float spread = kLeastSpread + squares / count;
  return {(means[0] + means[1]) / 2, std::clamp((means[1] - means[0]) / spread, 0.0f, 1.0f)};
}

ProvenForms::Prices ProvenForms::PricesOf(const PageLetter& letter) const {
  constexpr float kStrange = 5.7f, kStrangeI = 7.7f, kUnseen = 1.5f, kUnseenAsRead = 0.5f;
  // The letter must still read as a look-alike by now, as this is taken without a check.
  const LookAlike read = *letter.word->LookAlikeAt(letter.place);
  const Family& family = families_[read.family];
  Prices result;
  const Strangeness strangeness = StrangenessOf(family, letter);
  for (size_t form = 0; form < kMostForms; ++form) {
    result.is_shown[form] = MayBeMeant(read, form) && strangeness[form].has_value();
  }
  size_t base = read.form;  // what all others are compared with
  // Runs only if the form that was read isn't shown. The least strange of the shown forms then
  // becomes the base.
  for (size_t form = 0; form < kMostForms && !result.is_shown[read.form]; ++form) {
    if (!result.is_shown[form]) continue;
    if (!strangeness[base] || *strangeness[form] < *strangeness[base]) base = form;
  }
  if (!strangeness[base]) return result;
  // In another type than all that the page proves, one form is hardly likelier than the others.
  constexpr float kNear = 4, kFar = 6, kMostOfOne = 2;
  float least = *strangeness[base];
  for (const auto& one : strangeness) least = std::min(least, one.value_or(least));
  // Full trust up to a strangeness of 4, half at 5 and none from 6 on. It is used for strokes
  // alone.
  const float trust = std::clamp((kFar - least) / (kFar - kNear), 0.0f, 1.0f);
  // What a stroke's form has shown a few times tells little of how else it may look.
  const auto most = [&family](size_t form) {
    // A form counted once may move a price by 2 at most, one counted three times by 4.
    return kMostOfOne * std::log2(1 + static_cast<float>(family.counts[form]));
  };
  const std::string_view forms = kLookAlikes[read.family];
  for (size_t form = 0; form < forms.size(); ++form) {
    const bool is_i = forms[form] == kUndottedI;
    const Border& border = family.borders[form][base];
    float& price = result.prices[form];
    if (form == base) continue;
    // Strangeness 5 against a base of 3 gives 2. With a border at 0.5 and a weight of 0.8, that
    // becomes 1.2.
    price = strangeness[form].value_or(is_i ? kStrangeI : kStrange) - *strangeness[base];
    if (result.is_shown[form]) {
      price = (price - border.middle) * border.weight;
      // How often the base was counted limits how much cheaper another form can get, and that
      // form's own count limits how much dearer.
      if (read.family == kStrokes) price = trust * std::clamp(price, -most(base), most(form));
    } else if (!is_i && read.family != kTwins) {
      // With a base of 3, an unseen form would cost 2.7 and is held to 1.5, or to 0.5 if it is
      // what was read. Twins and the undotted i skip this limit and keep the full difference.
      price = std::clamp(price, 0.0f, form == read.form ? kUnseenAsRead : kUnseen);
    }
  }
  return result;
}

}  // namespace dorvane
