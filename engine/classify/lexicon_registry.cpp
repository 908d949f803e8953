/*
 * Keeps the loaded lexicons in one global state and answers from it whether a word is known and
 * which lexicons serve the current zone. Loading puts the records into a vector ordered by id; a
 * selection then holds pointers into that vector, and a small table holds answers worked out from
 * it. So a change to the lexicons has to drop the answers, and moving or freeing entries has to
 * drop the selection first. A caller loads, selects a lexicon set and reads the selection, and has
 * to select again after another load.
 */
#include "engine/classify/lexicon_registry.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "engine/classify/data_reader.h"
#include "engine/classify/languages.h"
#include "engine/classify/lexicon_sets.h"
#include "engine/classify/word_list.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

struct LexiconEntry {
  int id;
  Lexicon lexicon;
};

bool AnyLexiconHas(std::string_view text);

// Whether lexicons have a word. Judges ask for the same few again and again, so an answer is kept
// until another one takes its place.
class Answers {
 public:
  bool Of(std::string_view text) {
    // An unused slot has length 0 and would pass for a kept "no" to the empty text, so empty text
    // goes straight to the lexicons, as does text over 14 bytes, which a slot can't hold.
    if (text.empty() || text.size() > kLongest) return AnyLexiconHas(text);
    Answer& answer = answers_[std::hash<std::string_view>()(text) % answers_.size()];
    // Different texts can share a slot, so the stored text is compared in full; on a mismatch the
    // newcomer takes the slot.
    if (std::string_view(answer.text.data(), answer.length) != text) {
      answer = {{}, static_cast<uint8_t>(text.size()), AnyLexiconHas(text)};
      std::ranges::copy(text, answer.text.begin());
      has_any_ = true;
    }
    return answer.is_yes;
  }

  void Forget() {
    // The flag saves clearing all 1024 slots when no answer was kept since the last time, as when
    // several lexicons are loaded in a row.
    if (std::exchange(has_any_, false)) answers_ = {};
  }

 private:
  static constexpr size_t kLongest = 14;
  struct Answer {
    std::array<char, kLongest> text = {};
    uint8_t length = 0;
    bool is_yes = false;
  };

  std::array<Answer, 1024> answers_;
  bool has_any_ = false;
};

struct RegistryState {
  EngineVector<LexiconEntry> lexicons;  // ordered by id
  Answers answers;                      // of these lexicons
  ZoneLexicons selected;
  bool has_selected = false;
  LexiconHeaderTable header;
};
constinit RegistryState g_registry;

void ForgetSelection() {
  g_registry.selected = {};
  g_registry.has_selected = false;
}

bool AnyLexiconHas(std::string_view text) {
  return std::any_of(
      g_registry.lexicons.begin(), g_registry.lexicons.end(),
      [text](const LexiconEntry& entry) { return LexiconFind(entry.lexicon, text) != 0; });
}

Lexicon* Find(int id) {
  for (LexiconEntry& entry : g_registry.lexicons) {
    if (entry.id == id) return &entry.lexicon;
  }
  return nullptr;
}

int LexiconRegister(EngineStream& stream, int id) {
  std::optional<Lexicon> lexicon = LexiconLoad(stream);
  if (!lexicon || lexicon->classes.empty()) return Result(EngineError::kBadDataFile);
  // The selection points at entries that the code below may replace or move, so it goes first. A
  // record that can't be read has returned before this and changed nothing here.
  ForgetSelection();
  g_registry.answers.Forget();
  if (Lexicon* old = Find(id)) {
    *old = std::move(*lexicon);
  } else {
    // Inserting before the first greater id keeps the order: with 2 and 12 loaded, 5 goes between
    // them.
    const auto place = std::find_if(g_registry.lexicons.begin(), g_registry.lexicons.end(),
                                    [id](const LexiconEntry& entry) { return entry.id > id; });
    g_registry.lexicons.insert(place, {id, std::move(*lexicon)});
  }
  // It has hardly a word of its own, so it doesn't count before it is given some.
  if (id == kUserLexicon) StatusSet(StatusWord::kLexiconsLoaded, 0);
  return 0;
}

// Registers record after record up to the address lexicon, behind which the word list follows. If
// the stream ends before that lexicon, the next id can't be read and the load fails.
int LoadRecords(EngineStream& stream, bool all) {
  for (;;) {
    DataReader reader(stream);
    const int id = static_cast<uint16_t>(reader.U32());
    if (reader.Failed()) return Result(EngineError::kBadDataFile);
    if (const int result = LexiconRegister(stream, id)) return result;
    if (!all) return 0;
    if (id == kAddressLexicon) return WordListLoad(stream);
  }
}

// Which lexicons serve a zone's languages.
void LexiconSetResolve(std::span<const int> languages, ZoneLexicons& zone) {
  // Languages that are read together with English.
  constexpr struct {
    int language;
    int lexicon;
  } kWithEnglish[] = {{84, 32}, {85, 33}, {86, 34}, {87, 13}, {88, 36}};

  EngineVector<int> ids;
  const auto add = [&ids](int id) {
    if (std::find(ids.begin(), ids.end(), id) == ids.end()) ids.push_back(id);
  };
  // Mode 1 takes the languages' lexicons and the user lexicon, mode 0 the user lexicon alone, and
  // another mode none.
  if (zone.mode == 1) {
    ids.assign(languages.begin(), languages.end());
    add(kUserLexicon);
    // Languages 84 and 2 give 84, 2, 48; then 32 takes the place of 84, and the plain English id
    // goes to the end.
    for (const auto& [language, lexicon] : kWithEnglish) {
      const auto place = std::find(ids.begin(), ids.end(), language);
      if (place == ids.end()) continue;
      *place = lexicon;
      add(kPlainEnglishId);
    }
  } else if (zone.mode == 0) {
    add(kUserLexicon);
  }
  for (const int id : ids) {
    // An id without a loaded lexicon is passed over, so a zone may get fewer lexicons than it has
    // languages.
    if (const Lexicon* lexicon = Find(id)) zone.lexicons.push_back(lexicon);
  }
}

}  // namespace

int LexiconSectionLoad(EngineStream& stream, bool all) {
  // Set before the records are read, because registering the user lexicon sets it back to 0.
  StatusSet(StatusWord::kLexiconsLoaded, 1);
  const int result = LoadRecords(stream, all);
  if (result != 0) LexiconStateFree();
  return result;
}

const Lexicon* LexiconMapFind(int id) {
  return Find(id);
}

bool LexiconsLoaded() {
  return StatusGet(StatusWord::kLexiconsLoaded) != 0;
}

bool LexiconsAcceptString(std::string_view text) {
  return g_registry.answers.Of(text);
}

int AddLexiconWord(std::string_view text, uint32_t classes) {
  if (const int refused = ApiStateCheck(ApiCall::kAddUserWord)) return refused;
  Lexicon* lexicon = Find(kUserLexicon);
  if (lexicon == nullptr) return Result(EngineError::kNoTable);
  g_registry.answers.Forget();
  if (const int result = LexiconInsertWord(*lexicon, text, classes)) return result;
  StatusSet(StatusWord::kLexiconsLoaded, 1);
  return 0;
}

void UserLexiconCommit() {
  g_registry.answers.Forget();
  if (Lexicon* lexicon = Find(kUserLexicon)) LexiconCommit(*lexicon);
}

void LexiconStateFree() {
  ForgetSelection();
  g_registry.answers.Forget();
  VectorFree(g_registry.lexicons);
  g_registry.header = {};
  WordListFree();
  StatusSet(StatusWord::kLexiconsLoaded, 0);
}

bool SelectLanguageLexicons(int lexicon_set) {
  ForgetSelection();
  const std::span<const int> languages = LanguageSetLanguages(LexiconSetLanguageSet(lexicon_set));
  if (languages.empty()) return false;
  ZoneLexicons& zone = g_registry.selected;
  // These numbers are used as class bits, not as lexicon ids: 4 and 16 give 20.
  for (const int classes : LexiconSetLexicons(lexicon_set)) {
    zone.user_classes |= static_cast<uint32_t>(classes);
  }
  zone.mode = LexiconSetFlag(lexicon_set);
  // This reads the mode and appends to the zone's lexicons, so the mode must be set and the old
  // selection gone by now.
  LexiconSetResolve(languages, zone);
  g_registry.has_selected = true;
  return true;
}

const ZoneLexicons* CurrentZoneLexicons() {
  return g_registry.has_selected ? &g_registry.selected : nullptr;
}

int LexiconHeaderRead(EngineStream& stream) {
  constexpr size_t kFields = 23;
  DataReader reader(stream);
  long fields[kFields];
  for (long& field : fields) {
    char text[17];
    reader.Text(text);
    field = std::strtol(text, nullptr, 10);
  }
  // Checked before the header is assigned, so that a short stream leaves the old marks in place.
  if (reader.Failed()) return Result(EngineError::kBadDataFile);
  const auto mark = [&fields](int field) { return static_cast<uint8_t>(fields[field]); };
  g_registry.header = {mark(0), mark(1), mark(2), mark(3), mark(4), mark(5), fields[7] != 0};
  return 0;
}

const LexiconHeaderTable& LexiconHeader() {
  return g_registry.header;
}

uint8_t LanguageMark(Setting setting) {
  const char* text = SettingGetString(setting);
  // Only the first character of the setting counts; an empty string falls through to the
  // language's mark.
  if (text != nullptr && text[0] != 0) return static_cast<uint8_t>(text[0]);
  const LexiconHeaderTable& header = g_registry.header;
  switch (setting) {
    case Setting::kThousandsSeparator:
      return header.thousands_separator;
    case Setting::kDecimalSeparator:
      return header.decimal_separator;
    case Setting::kOpeningSingleQuote:
      return header.opening_single_quote;
    case Setting::kClosingSingleQuote:
      return header.closing_single_quote;
    case Setting::kOpeningDoubleQuote:
      return header.opening_double_quote;
    case Setting::kClosingDoubleQuote:
      return header.closing_double_quote;
    default:
      return 0;
  }
}

}  // namespace dorvane
