// How the page prints characters that look alike, told by those that known words and numbers prove.
// Their profiles are compared, as a flag or a foot hardly counts in all their ink.
#ifndef DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_
#define DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_

#include <array>
#include <cstddef>
#include <optional>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/look_alike_forms.h"
#include "engine/words/page/page_alphabet.h"
#include "engine/words/page/stroke_profile.h"

namespace dorvane {

// Each form that a character may have has its price. One more is as bad as looking twice as
// strange.
using FormPrices = std::array<float, kMostForms>;

class ProvenForms {
 public:
  // The words' x-heights and profiles must be settled.
  explicit ProvenForms(const PageAlphabet& alphabet);

  // By its look alone. A form that the page doesn't show is hardly better or worse than the others,
  // only an i without a dot is strange where all others have theirs.
  struct Prices {
    FormPrices prices{};
    std::array<bool, kMostForms> is_shown{};  // on the page
  };
  Prices PricesOf(const PageLetter& letter) const;  // which needs its profile

 private:
  // How strange a character looks as each form; none that the page doesn't show.
  using Strangeness = std::array<std::optional<float>, kMostForms>;

  // Of two forms, how much stranger a character looks as the first one where both are as likely,
  // and how much that tells. In many types an I differs from an l by less than the scanner makes of
  // it, and the form that the page has more of always finds a twin.
  struct Border {
    float middle = 0, weight = 1;
  };

  struct Family {
    std::array<EngineVector<const PageLetter*>, kMostForms> shapes;
    std::array<size_t, kMostForms> counts{};  // in known words
    std::array<std::array<Border, kMostForms>, kMostForms> borders;
  };

  void Add(const PageLetter& letter);
  void MeasureDifferences();
  std::optional<float> DifferenceFrom(std::span<const PageLetter* const> form,
                                      const PageLetter& letter) const;
  Strangeness StrangenessOf(const Family& family, const PageLetter& letter) const;
  static Border BorderBetween(std::span<const Strangeness> of_first,
                              std::span<const Strangeness> of_second, size_t first, size_t second);

  std::array<Family, std::size(kLookAlikes)> families_;
  StrokeProfile usual_{};  // differences within a form
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_PROVEN_FORMS_H_
