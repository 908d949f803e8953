// Articles that begin below others, as those of a newspaper do. A headline owns the columns below
// it, as far as its article reaches, and these are read before anything else. So where headings,
// and what else begins at their height, stand beside or below an article of several columns, or
// where columns below them are of other widths, all columns above end at once, whichever of them go
// on straight below. So they do above a heading and a picture at its height, if both stand below
// one article.
#ifndef DORVANE_ENGINE_PLAN_ARTICLES_H_
#define DORVANE_ENGINE_PLAN_ARTICLES_H_

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/plan/text_cells.h"

namespace dorvane {

struct PageOfArticles {
  int32_t letter_size;
  double slope = 0;               // of the page's text
  bool is_beside_others = false;  // whether further columns stand beside the rows
  std::span<const Rect> pictures = {};
};

// The rows at which articles begin below other text.
EngineVector<size_t> FindArticles(std::span<const TextCells> rows, const PageOfArticles& page);

// Whether a line of a column leads what comes below it there: it's in larger type than the text, or
// in bold and no smaller.
bool IsHeadingIn(const TextCells& column, const TextCell& line, int32_t letter_size);
// Whether a column begins with a heading. Those in which an article goes on have none.
bool BeginsArticle(const TextCells& column, int32_t letter_size);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PLAN_ARTICLES_H_
