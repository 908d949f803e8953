// The most likely word of the lexicons among all pieces of a word.
//
// Worn print makes two sure letters of one that fell apart, and one of two that touch: "tokl" for
// told, "govermnent". Such a row reads best as a whole, and the true one stands far behind it,
// after hundreds that are no words. So this search follows the pieces and the lexicons together,
// and pieces are only read where a word may go on.
#ifndef DORVANE_ENGINE_WORDS_CUT_KNOWN_ROW_H_
#define DORVANE_ENGINE_WORDS_CUT_KNOWN_ROW_H_

#include "engine/words/cut/reseg_context.h"
#include "engine/words/cut/reseg_row.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

// For a word whose best row of chunks is `best`. Empty when no row that makes a word is worth
// `least_average`, as rows are (reseg_path_table.h). A word that may be a name is taken for a known
// one only where the ink of no letter refutes that. `read_from` reads the pieces that start at a
// cut.
ReadRow FindKnownRow(const ResegContext& context, const EngineVector<ResegChunk*>& best,
                     int least_average, bool may_be_name, IpFunctionRef<void(int)> read_from);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_KNOWN_ROW_H_
