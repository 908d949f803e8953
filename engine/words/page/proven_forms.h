// How the page prints characters that look alike, told by those that known words and numbers prove.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_

#include <array>
#include <cstddef>
#include <optional>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/page_words.h"
#include "engine/words/page/stroke_profile.h"

namespace dorvane {

// What a character's shape is compared with: others of its type, but none of words that read the
// same, as one that was misread would prove itself.
struct ShapeOrigin {
  ShapeOrigin(const PageWord& word, const PageRun& run);

  bool MayCompareWith(const ShapeOrigin& other) const {
    return text != other.text && is_typed == other.is_typed;
  }

  size_t text;    // the same for all that read the same, but for their case
  bool is_typed;  // by a typewriter, whose l has a foot as a 1
};

// Each form that a character may have has its price. One more is as bad as looking twice as
// strange.
using FormPrices = std::array<float, kMostForms>;

class ProvenForms {
 public:
  // The words' x-heights and profiles must be settled.
  explicit ProvenForms(const EngineVector<PageWord>& words);

  // By its look alone. A form that the page doesn't show is hardly better or worse than the others,
  // only an i without a dot is strange where all others have theirs.
  struct Prices {
    FormPrices prices{};
    std::array<bool, kMostForms> is_shown{};  // on the page
  };
  Prices PricesOf(const LookAlike& read, const StrokeProfile& profile,
                  const ShapeOrigin& origin) const;

 private:
  struct Shape {
    StrokeProfile profile;
    ShapeOrigin origin;
  };

  // How strange a character looks as each form; none that the page doesn't show.
  using Strangeness = std::array<std::optional<float>, kMostForms>;

  // Of two forms, how much stranger a character looks as the first one where both are as likely,
  // and how much that tells. In many types an I differs from an l by less than the scanner makes of
  // it, and the form that the page has more of always finds a twin.
  struct Border {
    float middle = 0, weight = 1;
  };

  struct Family {
    std::array<EngineVector<Shape>, kMostForms> shapes;
    std::array<size_t, kMostForms> counts{};  // in known words
    std::array<std::array<Border, kMostForms>, kMostForms> borders;
  };

  void Add(const PageWord& word, const PageRun& run);
  void MeasureDifferences();
  std::optional<float> DifferenceFrom(const EngineVector<Shape>& form, const StrokeProfile& profile,
                                      const ShapeOrigin& origin) const;
  Strangeness StrangenessOf(const Family& family, const StrokeProfile& profile,
                            const ShapeOrigin& origin) const;
  static Border BorderBetween(std::span<const Strangeness> of_first,
                              std::span<const Strangeness> of_second, size_t first, size_t second);

  std::array<Family, std::size(kLookAlikes)> families_;
  StrokeProfile usual_{};  // differences within a form
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_
