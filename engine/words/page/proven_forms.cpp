#include "engine/words/page/proven_forms.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <string_view>

#include "engine/classify/text_characters.h"

namespace dorvane {
namespace {

// A 1 alone may be an I, "11" may be "II", and "00" the end of "WOO".
bool IsNumber(std::string_view run) {
  const bool has_both = run.find('0') != run.npos && run.find('1') != run.npos;
  return std::ranges::all_of(run, IsFigure) &&
         (has_both || run.find_first_not_of("01") != run.npos);
}

// Numbers and words whose letters aren't all like others. The classifiers tell an S from a 5 well
// enough for that.
bool IsProof(const PageWord& word, const PageRun& run) {
  const auto is_clear = [](char character) {
    const std::optional<LookAlike> place = LookAlikeOf(character);
    return !place || place->family == kTwins;
  };
  return IsNumber(word.TextOf(run)) ||
         (run.is_known && std::ranges::any_of(word.TextOf(run), is_clear));
}

size_t FoldedText(std::string_view text) {
  std::string folded(text);
  for (char& character : folded) {
    if (character >= 'A' && character <= 'Z') character = static_cast<char>(character - 'A' + 'a');
  }
  return std::hash<std::string_view>()(folded);
}

}  // namespace

ShapeOrigin::ShapeOrigin(const PageWord& word, const PageRun& run)
    : text(FoldedText(word.TextOf(run))), is_typed(word.is_typed) {}

ProvenForms::ProvenForms(const EngineVector<PageWord>& words) {
  for (const PageWord& word : words) {
    for (const PageRun& run : word.runs) Add(word, run);
  }
  MeasureDifferences();
  for (Family& family : families_) {
    std::array<EngineVector<Strangeness>, kMostForms> shown;
    for (size_t form = 0; form < kMostForms; ++form) {
      for (const Shape& one : family.shapes[form]) {
        shown[form].push_back(StrangenessOf(family, one.profile, one.origin));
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

void ProvenForms::Add(const PageWord& word, const PageRun& run) {
  constexpr size_t kEnough = 60, kShortestProof = 3, kMostLitres = 3;  // characters
  if (!IsProof(word, run)) return;
  const std::string_view text = word.TextOf(run);
  const bool may_end_in_litres =
      !word.is_typed && IsNumber(text) && text.size() <= kMostLitres;  // "51" or "5l"
  const ShapeOrigin origin(word, run);
  for (size_t place = run.begin; place < run.end; ++place) {
    const PageCharacter& character = word.characters[place];
    const std::optional<LookAlike> read = word.LookAlikeAt(place);
    if (!character.profile || !read) continue;
    if (read->family == kTwins && text.size() < kShortestProof) continue;  // "MS" may be "M5"
    Family& family = families_[read->family];
    ++family.counts[read->form];
    if (read->family == kStrokes && may_end_in_litres && place + 1 == run.end) continue;
    EngineVector<Shape>& shapes = family.shapes[read->form];
    if (shapes.size() < kEnough) shapes.push_back({*character.profile, origin});
  }
}

// Shapes of one form differ little in some places, and much in others.
void ProvenForms::MeasureDifferences() {
  constexpr float kLeast = 0.01f;
  float count = 1;
  for (const Family& family : families_) {
    for (const EngineVector<Shape>& form : family.shapes) {
      StrokeProfile mean{};
      for (const Shape& other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          mean[i] += other.profile[i] / static_cast<float>(form.size());
        }
      }
      for (const Shape& other : form) {
        for (size_t i = 0; i < mean.size(); ++i) {
          usual_[i] += std::abs(other.profile[i] - mean[i]);
        }
      }
      count += static_cast<float>(form.size());
    }
  }
  for (float& difference : usual_) difference = kLeast + difference / count;
}

// From the few of a form that look most like it; none where the page has none to compare with.
std::optional<float> ProvenForms::DifferenceFrom(const EngineVector<Shape>& form,
                                                 const StrokeProfile& profile,
                                                 const ShapeOrigin& origin) const {
  constexpr size_t kNearest = 3;
  std::array<float, kNearest> nearest;
  nearest.fill(std::numeric_limits<float>::infinity());
  size_t count = 0;
  for (const Shape& other : form) {
    if (!origin.MayCompareWith(other.origin)) continue;
    ++count;
    float sum = 0;
    for (size_t i = 0; i < profile.size(); ++i) {
      const float difference = (profile[i] - other.profile[i]) / usual_[i];
      sum += difference * difference;
    }
    if (sum >= nearest.back()) continue;
    nearest.back() = sum;
    std::ranges::sort(nearest);
  }
  if (count == 0) return std::nullopt;
  count = std::min(count, kNearest);
  float sum = 0;
  for (size_t i = 0; i < count; ++i) sum += nearest[i];
  return sum / static_cast<float>(count);
}

ProvenForms::Strangeness ProvenForms::StrangenessOf(const Family& family,
                                                    const StrokeProfile& profile,
                                                    const ShapeOrigin& origin) const {
  constexpr float kSame = 2;
  Strangeness strangeness;
  for (size_t form = 0; form < kMostForms; ++form) {
    const auto difference = DifferenceFrom(family.shapes[form], profile, origin);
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

ProvenForms::Prices ProvenForms::PricesOf(const LookAlike& read, const StrokeProfile& profile,
                                          const ShapeOrigin& origin) const {
  constexpr float kStrange = 5.7f, kStrangeI = 7.7f, kUnseen = 1.5f, kUnseenAsRead = 0.5f;
  const Family& family = families_[read.family];
  Prices result;
  const Strangeness strangeness = StrangenessOf(family, profile, origin);
  for (size_t form = 0; form < kMostForms; ++form) {
    result.is_shown[form] = MayBeMeant(read, form) && strangeness[form].has_value();
  }
  size_t base = read.form;  // what all others are compared with
  for (size_t form = 0; form < kMostForms && !result.is_shown[read.form]; ++form) {
    if (!result.is_shown[form]) continue;
    if (!strangeness[base] || *strangeness[form] < *strangeness[base]) base = form;
  }
  if (!strangeness[base]) return result;
  // In another type than all that the page proves, one form is hardly likelier than the others.
  constexpr float kNear = 4, kFar = 6, kMostOfOne = 2;
  float least = *strangeness[base];
  for (const auto& one : strangeness) least = std::min(least, one.value_or(least));
  const float trust = std::clamp((kFar - least) / (kFar - kNear), 0.0f, 1.0f);
  // What a stroke's form has shown a few times tells little of how else it may look.
  const auto most = [&family](size_t form) {
    return kMostOfOne * std::log2(1 + static_cast<float>(family.counts[form]));
  };
  const std::string_view forms = kLookAlikes[read.family];
  for (size_t form = 0; form < forms.size(); ++form) {
    const bool is_i = forms[form] == kUndottedI;
    const Border& border = family.borders[form][base];
    float& price = result.prices[form];
    if (form == base) continue;
    price = strangeness[form].value_or(is_i ? kStrangeI : kStrange) - *strangeness[base];
    if (result.is_shown[form]) {
      price = (price - border.middle) * border.weight;
      if (read.family == kStrokes) price = trust * std::clamp(price, -most(base), most(form));
    } else if (!is_i && read.family != kTwins) {
      price = std::clamp(price, 0.0f, form == read.form ? kUnseenAsRead : kUnseen);
    }
  }
  return result;
}

}  // namespace dorvane
