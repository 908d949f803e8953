// FaStateRead: the second part of the format text becomes the document's averages, descriptions,
// relations and fonts again.
//
// The text comes from outside. A value that no field could have held is a fault, and so is a name
// of something that has not been read before. After a fault every record that was begun is whole,
// so that it can be taken out again.
#include <algorithm>
#include <cstdlib>

#include "engine/classify/font_table.h"
#include "engine/document/format_text_reader.h"
#include "engine/document/fuzzy_average.h"
#include "engine/document/page_document.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/table_description.h"
#include "engine/document/table_relations.h"
#include "engine/runtime/engine_state.h"
#include "engine/runtime/trace.h"

namespace dorvane {
namespace {

constexpr int32_t kLargestPlace = 32767;  // of coordinates, also of their averages
constexpr int32_t kUnsetWord = 65534;     // kDocUnset in a field without a sign
constexpr int32_t kLargestNumber = 1'000'000'000;

// Each of them answers false for a value that can't be.
bool TakeIn(int32_t value, int32_t low, int32_t high, int32_t& field) {
  // Both ends belong to the range. A refused value leaves the field as it was.
  if (value < low || value > high) return false;
  field = value;
  return true;
}
bool TakePlace(int32_t value, int32_t& field) {
  return TakeIn(value, -kLargestPlace, kLargestPlace, field);
}
bool TakeWord(int32_t value, int32_t& field) {
  // 65534 turns into kDocUnset before the range is tested, so it can't be taken for an ordinary
  // number.
  return TakeIn(value == kUnsetWord ? kDocUnset : value, kDocUnset, 65535, field);
}
bool TakeFont(int32_t value, int32_t& field) {
  // Unset may come in either form. Other negative numbers must be refused here, because -1 lies
  // above kDocUnset and would pass the range test below.
  if (value == kUnsetWord || value == kDocUnset)
    value = kDocUnset;
  else if (value < 0)
    return false;
  return TakeIn(value, kDocUnset, kLastDocFont, field);
}
template <typename Enum>
bool TakeEnum(int32_t value, Enum last, Enum& field) {
  // Only the ends are tested, so the enumerators have to run from 1 to last without a gap. 0 is
  // refused, and both forms of unset are stored as kDocUnset.
  const bool is_unset = value == kUnsetWord || value == kDocUnset;
  if (!is_unset && (value < 1 || value > static_cast<int32_t>(last))) return false;
  field = static_cast<Enum>(is_unset ? kDocUnset : value);
  return true;
}

// A record gets its id at the end of its block, when the text hasn't told a sound one.
class IdGuard {
 public:
  // It keeps a reference, so the destructor sees the id that the text has set meanwhile. The
  // record has to outlive the guard.
  explicit IdGuard(int32_t& id) : id_(id) {}
  ~IdGuard() {
    // This runs on every way out of the block, also after a fault. With a last_id of 7, a record
    // without an id gets 8; one that brought 12 raises last_id to 12, and the next gets 13.
    int32_t& last = LearntFormats().last_id;
    if (id_ < 1) id_ = last + 1;
    last = std::max(last, id_);
  }

 private:
  int32_t& id_;
};

// The methods share text_, which holds the current line. A block method is entered on the line
// that opens its block and leaves, if all went well, on the last line of it, so that the caller
// can go on with Next. False is a fault and is passed straight up to FaStateRead.
class StateReader {
 public:
  explicit StateReader(FormatTextSource get) : text_(get) {}

  bool Read();

 private:
  bool ReadBlock(bool& is_end);
  bool ReadPageValue();
  bool ReadFont();
  bool ReadAverages(int32_t list);
  bool ReadAverage(int32_t list, int32_t id, FuzzyAverage*& last);
  bool ReadParagraph();
  bool ReadTable();
  bool ReadColumn(TpdRecord& table);
  bool ReadRelation();

  // Calls take(value) for each line up to the end of a block of single values.
  template <typename Take>
  bool ReadValues(std::string_view end, Take take);

  // The next line has this keyword and so many values.
  bool Expect(std::string_view keyword, size_t value_count) {
    // Next moves on even if the line turns out to be another one, so a mismatch has to be a fault.
    // Optional lines are tested with Next and Is instead.
    return text_.Next() && text_.Is(keyword, value_count);
  }
  // Only for a line that is known to have a value, so the number of values is tested first.
  int32_t value() const { return text_.values()[0]; }
  bool IsAt(std::string_view keyword) const { return text_.keyword() == keyword; }

  FormatTextReader text_;
};

// The average at a place in the list of its type; place 0 names none. False when there is no such.
bool FindAverage(int32_t type, int32_t place, FuzzyAverage*& found) {
  // Places count from 1, so place 3 follows next twice. Only averages that are in the list already
  // can be found, so their blocks must stand before the records that name them.
  found = nullptr;
  if (place == 0) return true;
  if (place < 0) return false;
  found = LearntFormats().averages[FuzzyListOf(static_cast<FuzzyType>(type))];
  while (found != nullptr && --place > 0) found = found->next;
  return found != nullptr;
}

bool StateReader::Read() {
  // Skips the part that other programs read. A text without END is a fault.
  do {
    if (!text_.Next()) return false;
  } while (!IsAt("END"));
  bool is_end = false;
  while (!is_end && text_.Next()) {
    if (!ReadBlock(is_end)) return false;
  }
  // Text that stops between two blocks is accepted even without an end line. Inside a block it is
  // a fault, since the block methods answer false when Next does.
  return true;
}

bool StateReader::ReadBlock(bool& is_end) {
  // Words that open a block are tried first. What is left must be the end line or a page value,
  // and an unknown keyword fails there.
  if (IsAt("relation")) return ReadRelation();
  if (text_.Is("font", 0)) return ReadFont();
  if (text_.Is("ppd", 0)) return ReadParagraph();
  if (text_.Is("tpd", 0)) return ReadTable();
  if (text_.Is("permfztype", 1)) return ReadAverages(value());
  is_end = text_.Is("end", 0);
  return is_end || ReadPageValue();
}

template <typename Take>
bool StateReader::ReadValues(std::string_view end, Take take) {
  // The callback gets only the value and tells the keywords apart with IsAt, as the line is still
  // the current one.
  while (text_.Next()) {
    if (text_.Is(end, 0)) return true;
    if (text_.values().size() != 1 || !take(value())) return false;
  }
  return false;
}

// ---- Fonts ----

bool StateReader::ReadFont() {
  constexpr int32_t kWidest = 16'000, kHighest = 1'000'000;
  constexpr int32_t kProportionalWord = 65532;
  constexpr size_t kLongestName = 20;
  PageDocument& document = CurrentDocument();
  if (!Expect("id", 1) || value() < 0 || value() > kLastDocFont) return false;
  const int32_t id = value();
  DocFont& font = document.fonts[id];
  // Font 0 may be filled already and is then overwritten; any other id has to be free.
  if (id != 0 && font.IsSet()) return false;
  font.is_used_on_page = true;
  const bool is_sound = ReadValues("endfont", [&](int32_t value) {
    if (IsAt("name")) {
      const std::string_view name = text_.text();
      // Clearing it first leaves nothing of a longer old name behind the new one. The array must
      // be longer than kLongestName, since WriteFont reads up to a zero. A name of 21 characters
      // is dropped, not cut.
      font.name = {};
      if (name != "<UN-NAMED>" && name.size() <= kLongestName) {
        std::ranges::copy(name, font.name.begin());
      }
      return true;
    }
    if (IsAt("style")) return TakeEnum(value, DocFontStyle::kBoldItalic, font.style);
    if (IsAt("colw")) {
      // Too wide a value is cut instead of refused; zero and less are replaced after the block.
      font.char_width = std::min(value, kWidest);
      return true;
    }
    if (IsAt("lineht")) return TakeWord(value, font.line_height);
    if (IsAt("htbigwod")) return TakeIn(value, kDocUnset, kHighest, font.heights[0]);
    if (IsAt("htsmwd")) return TakeIn(value, kDocUnset, kHighest, font.heights[1]);
    if (IsAt("pitch")) {
      // TakeWord lets 65532 through as an ordinary number, and the second step then replaces it
      // with kProportional, the value that WriteFont tests for.
      return TakeWord(value, font.pitch) &&
             (value != kProportionalWord ||
              TakeIn(DocFont::kProportional, DocFont::kProportional, 0, font.pitch));
    }
    if (IsAt("ptsize")) return TakeIn(value, 0, 65535, font.point_size);
    return IsAt("width") && TakeIn(value, 0, 65535, font.width_percent);
  });
  // Everything is measured in them.
  if (font.char_width < 1) font.char_width = kTenToAnInch;
  // Falls back on font 0, and on 1 if that has no height either, as when font 0 itself is being
  // read. It is done after a faulty value too, so the font isn't left with a height of zero.
  if (font.line_height < 1) font.line_height = std::max(document.fonts[0].line_height, 1);
  document.highest_font = std::max(document.highest_font, id);
  return is_sound;
}

// ---- Averages ----

bool StateReader::ReadAverages(int32_t list) {
  if (list < 0 || list >= kFuzzyTypes) return false;
  // New averages go behind those already in the list, and the numbering goes on: with three there,
  // last stops at the third, count is 3, and the next id must be 4. So an id equals the place that
  // FindAverage counts.
  FuzzyAverage* last = LearntFormats().averages[list];
  int32_t count = last != nullptr ? 1 : 0;
  for (; last != nullptr && last->next != nullptr; last = last->next) ++count;
  while (text_.Next()) {
    if (text_.Is("endpermfztype", 0)) return true;
    if (!text_.Is("permfz", 0) || !ReadAverage(list, ++count, last)) return false;
  }
  return false;
}

bool StateReader::ReadAverage(int32_t list, int32_t id, FuzzyAverage*& last) {
  if (!Expect("id", 1) || value() != id) return false;
  // Filled on the side, so that a fault in the block leaves no half-read average in the list.
  FuzzyAverage read;
  // The list number serves as the type until fztype comes. If it never does, the test after the
  // block still refuses a type that belongs to another list.
  read.type = static_cast<FuzzyType>(list);
  const bool is_sound = ReadValues("endpermfz", [&](int32_t value) {
    if (IsAt("fztype")) {
      read.type = static_cast<FuzzyType>(value);
      return value >= 0 && value < kFuzzyTypes && FuzzyListOf(read.type) == list;
    }
    if (IsAt("count")) return TakeIn(value, 0, kLargestNumber, read.count);
    if (IsAt("font")) return TakeFont(value, read.font);
    if (IsAt("mn")) return TakePlace(value, read.min);
    if (IsAt("mx")) return TakePlace(value, read.max);
    if (IsAt("u")) return TakePlace(value, read.extra);
    // Set before the keyword is known; with any but xavg the block fails and the copy is dropped.
    // The sum may not exceed count times 32767, so 2 samples allow 65534 and none allow only 0.
    // The product needs 64 bits, as the count may be a thousand million.
    read.sum = value;
    return IsAt("xavg");
  });
  // A mean is a place, too.
  if (!is_sound || FuzzyListOf(read.type) != list ||
      std::abs(read.sum) > int64_t{read.count} * kLargestPlace) {
    return false;
  }
  FuzzyAverage* average = FuzzyAverageNew(read.type, read.font);
  *average = read;
  // Holders are counted again as the records that name this average are read.
  average->permanent_references = 0;
  (last != nullptr ? last->next : LearntFormats().averages[list]) = average;
  // The next average can then be linked without another walk through the list.
  last = average;
  return true;
}

// ---- Paragraphs ----

bool StateReader::ReadParagraph() {
  PpdRecord& paragraph = *PpdInitPermanent();
  // Made before the first line is read, so that a block that fails at once still leaves a record
  // with an id.
  const IdGuard id_guard(paragraph.id);
  while (text_.Next()) {
    if (text_.Is("endppd", 0)) return true;
    if (text_.Is("ppdfz", kParagraphSlots)) {
      // The slot number doubles as the type, so each value is a place in the list for that slot. A
      // 0 empties the slot.
      for (int slot = 0; slot < kParagraphSlots; ++slot) {
        FuzzyAverage* average = nullptr;
        if (!FindAverage(slot, text_.values()[slot], average)) return false;
        // The old average is let go only after the new one is held. If both are the same, it
        // doesn't lose its last holder in between.
        FuzzyAverage* old = paragraph.averages[slot];
        FuzzyAverageHold(paragraph.averages[slot], average, true);
        FuzzyAverageRelease(old, true);
      }
      continue;
    }
    if (text_.values().size() != 1) return false;
    // A negative compid becomes 0, for which the guard then gives a new id. A keyword that fits
    // none of these ends at the jrule test and is a fault.
    const bool is_sound =
        IsAt("inst")        ? TakeIn(value(), 0, 65535, paragraph.usage_count)
        : IsAt("primfont")  ? TakeFont(value(), paragraph.font)
        : IsAt("mnspbelow") ? TakePlace(value(), paragraph.spacing_below)
        : IsAt("compid")    ? TakeIn(std::max(value(), 0), 0, kLargestNumber, paragraph.id)
        : IsAt("type")
            ? value() > 0 && TakeEnum(value(), ParagraphKind::kCentred, paragraph.kind)
            : IsAt("jrule") && TakeEnum(value(), Justification::kRagged, paragraph.justification);
    if (!is_sound) return false;
  }
  return false;
}

// ---- Tables ----

bool StateReader::ReadTable() {
  TpdRecord& table = *TpdInitPermanent();
  const IdGuard id_guard(table.id);
  while (text_.Next()) {
    if (text_.Is("endtpd", 0)) return true;
    if (text_.Is("tabstop", 0)) {
      if (!ReadColumn(table)) return false;
      continue;
    }
    const auto values = text_.values();
    if (IsAt("lfcol") || IsAt("rtcol")) {
      const bool is_left = IsAt("lfcol");
      // The columns must be there before their edges, so the tabstop blocks come first. After
      // three of them, each of these lines needs three values.
      if (values.size() != table.columns.size()) return false;
      for (size_t i = 0; i < values.size(); ++i) {
        TpdColumn& column = table.columns[i];
        if (!TakePlace(values[i], is_left ? column.left : column.right)) return false;
      }
      continue;
    }
    if (values.size() != 1) return false;
    FuzzyAverage* average = nullptr;
    bool is_sound = false;
    if (IsAt("ivspfz")) {
      // If the place isn't found, the average is null: the field is emptied and the old one
      // released before the fault is answered, so the table stays whole.
      is_sound = FindAverage(static_cast<int32_t>(FuzzyType::kLineSpacing), value(), average);
      FuzzyAverage* old = table.line_spacing;
      FuzzyAverageHold(table.line_spacing, average, true);
      FuzzyAverageRelease(old, true);
    } else {
      is_sound = IsAt("inst") ? TakeIn(value(), 0, 65535, table.usage_count)
                 : IsAt("primfont")
                     ? TakeFont(value(), table.font)
                     : IsAt("compid") && TakeIn(std::max(value(), 0), 0, kLargestNumber, table.id);
    }
    if (!is_sound) return false;
  }
  return false;
}

bool StateReader::ReadColumn(TpdRecord& table) {
  // In the order of TpdColumn::counters, which may not have more entries than this.
  constexpr std::string_view kCounters[] = {"tsmxtancur", "tsmxtacur",   "dtsmxccncur",
                                            "dtsmxcccur", "dtsmxrtncur", "dtsmxrtcur"};
  FuzzyAverage* position = nullptr;
  if (table.columns.size() == TpdRecord::kMostColumns || !Expect("ts", 1) ||
      !FindAverage(static_cast<int32_t>(FuzzyType::kTabPosition), value(), position)) {
    return false;
  }
  TpdColumn& column = table.columns.emplace_back();
  // The column belongs to the table from here on, so its position is held at once. A later fault
  // then leaves a column that can be deleted like the others.
  FuzzyAverageHold(column.position, position, true);
  if (!Expect("tstype", 1) || !TakeEnum(value(), TabKind::kCentre, column.kind)) return false;

  // The leader line may be missing, so a line is read ahead. Up to maxnextcol each step leaves the
  // next unread line current, and that is why Is is used there and not Expect.
  if (!text_.Next()) return false;
  if (text_.Is("leader", 2)) {
    column.leader = static_cast<uint8_t>(text_.values()[0]);
    column.second_leader = static_cast<uint8_t>(text_.values()[1]);
    if (!text_.Next()) return false;
  }
  const auto take_word = [](int32_t value, uint16_t& field) {
    field = static_cast<uint16_t>(value);
    return value >= 0 && value <= 65535;
  };
  for (size_t i = 0; i < column.counters.size(); ++i) {
    if (!text_.Is(kCounters[i], 1) || !take_word(value(), column.counters[i]) || !text_.Next()) {
      return false;
    }
  }
  // last_between is an index, so it stays one below kMostBetween. With a value of 2 each of the
  // two lists below must bring three values.
  if (!text_.Is("maxnextcol", 1) ||
      !TakeIn(value(), 0, TpdColumn::kMostBetween - 1, column.last_between)) {
    return false;
  }
  const auto take_list = [&](std::string_view keyword, auto& fields) {
    const size_t count = column.last_between + 1;
    if (!Expect(keyword, count)) return false;
    for (size_t i = 0; i < count; ++i) {
      if (!take_word(text_.values()[i], fields[i])) return false;
    }
    return true;
  };
  return take_list("maxbetweenncur", column.between_numbers) &&
         take_list("maxbetweencur", column.between);
}

// Other keywords are left out here.
bool StateReader::ReadRelation() {
  RelationRecord& relation = *RelationNew();
  // It joins the list while still empty, so that Restore finds it after a fault.
  LearntFormats().relations.Append(&relation);
  size_t table_count = 0;
  const auto take_count = [this](size_t most, size_t& count) {
    if (text_.values().size() != 1 || value() < 0) return false;
    count = static_cast<size_t>(value());
    return count <= most;
  };
  while (text_.Next()) {
    const auto values = text_.values();
    if (text_.Is("endrelation", 0)) return true;
    if (IsAt("ntpds")) {
      if (!take_count(RelationRecord::kMostTables, table_count)) return false;
    } else if (IsAt("reltpd")) {
      // Until ntpds has come the count is 0, and a line that names tables fails.
      if (values.size() != table_count) return false;
      relation.tables.clear();
      // Tables are named by id, so their blocks have to be read before the relation.
      for (const int32_t id : values) {
        TpdRecord* table = LearntFormats().tables.first;
        while (table != nullptr && table->id != id) table = table->next;
        if (table == nullptr) return false;
        relation.tables.push_back(table);
      }
    } else if (IsAt("ncols")) {
      size_t column_count = 0;
      if (!take_count(RelationRecord::kMostColumns, column_count)) return false;
      // Makes the columns that lfedge and rtedge fill, so ncols has to come before them.
      relation.columns.resize(column_count);
    } else if (IsAt("lfedge") || IsAt("rtedge")) {
      const bool is_left = IsAt("lfedge");
      if (values.size() != relation.columns.size()) return false;
      for (size_t i = 0; i < values.size(); ++i) {
        DocSpan& column = relation.columns[i];
        if (!TakePlace(values[i], is_left ? column.start : column.end)) return false;
      }
    }
  }
  return false;
}

// ---- Page values ----

bool StateReader::ReadPageValue() {
  // The same order as document.paper_measures, as both are walked with one index.
  constexpr std::string_view kMeasures[] = {"pgwd",      "pght",    "pgTopMarg",
                                            "pgBotMarg", "pgLMarg", "pgRMarg"};
  PageDocument& document = CurrentDocument();
  // These are references to the document's own fields, so setting one changes the document. Their
  // lines have two values, the type and the place in its list, and are tried before the lines with
  // one.
  const struct {
    std::string_view keyword;
    FuzzyAverage*& value;
  } averages[] = {{"cfz_bpvsp", document.paragraph_distance},
                  {"bi_lmarg", document.list_left_margin},
                  {"bi_rmarg", document.list_right_margin},
                  {"mrnpnbi_lmarg", document.next_list_left_margin},
                  {"mrnpnbi_rmarg", document.next_list_right_margin}};
  const auto values = text_.values();
  for (const auto& [keyword, named] : averages) {
    if (!IsAt(keyword)) continue;
    FuzzyAverage* average = nullptr;
    if (values.size() != 2 || values[0] < 0 || values[0] >= kFuzzyTypes ||
        !FindAverage(values[0], values[1], average)) {
      return false;
    }
    FuzzyValueSet(named, average);
    return true;
  }
  if (values.size() != 1) return false;
  if (IsAt("cfont")) return TakeFont(value(), document.current_font);
  if (IsAt("pv_primfont")) return TakeFont(value(), document.primary_font);
  for (size_t i = 0; i < document.paper_measures.size(); ++i) {
    if (IsAt(kMeasures[i])) return TakeWord(value(), document.paper_measures[i]);
  }
  if (!IsAt("bi")) return false;
  document.is_list_open = value() != 0;
  return true;
}

// ---- Damaged text ----

// What the document had learnt before the text.
class LearntBefore {
 public:
  // One more reference for each average: if the text replaces the only holder, the count goes from
  // 2 to 1, and the average is still there for Restore.
  LearntBefore() {
    for (FuzzyAverage* average : lists_.averages) {
      for (; average != nullptr; average = average->next) averages_.push_back(average);
    }
    // The text may take their last holders.
    for (FuzzyAverage* average : averages_) ++average->permanent_references;
  }
  ~LearntBefore() {
    // This goes by averages_ and not by the lists, where averages of the text may stand by now
    // that never got the extra reference.
    for (FuzzyAverage* average : averages_) --average->permanent_references;
  }
  // A copy would take the extra references off a second time.
  LearntBefore(const LearntBefore&) = delete;
  LearntBefore& operator=(const LearntBefore&) = delete;

  void Restore();

 private:
  const DocumentHead head_ = CurrentDocument();
  const CarriedFormat carried_ = CurrentDocument();
  // Copies the pointers, not the records. Each last pointer marks where the old records end.
  const FormatLists lists_ = LearntFormats();
  EngineVector<FuzzyAverage*> averages_;
};

// Records of the text stand behind the others.
void LearntBefore::Restore() {
  PageDocument& document = CurrentDocument();
  // These go through FuzzyValueSet while the document still has the values of the text; the plain
  // copy below would just write over the pointers.
  for (const auto value : {&CarriedFormat::paragraph_distance, &CarriedFormat::list_left_margin,
                           &CarriedFormat::list_right_margin, &CarriedFormat::next_list_left_margin,
                           &CarriedFormat::next_list_right_margin}) {
    FuzzyValueSet(document.*value, carried_.*value);
  }
  static_cast<DocumentHead&>(document) = head_;
  static_cast<CarriedFormat&>(document) = carried_;

  FormatLists& learnt = LearntFormats();
  // Relations go first because they point to tables, and the averages go last because tables and
  // paragraphs hold them. Each loop cuts from the back until the old last record is reached, or
  // until the list is empty if there was none.
  while (learnt.relations.last != lists_.relations.last) {
    RelationRecord* relation = learnt.relations.last;
    learnt.relations.Remove(relation);
    RelationFree(relation);
  }
  while (learnt.tables.last != lists_.tables.last) TpdDelete(learnt.tables.last);
  while (learnt.paragraphs.last != lists_.paragraphs.last) PpdDelete(learnt.paragraphs.last);
  for (FuzzyAverage* average : learnt.averages) {
    while (average != nullptr) {
      FuzzyAverage* const next = average->next;
      // Old averages still have the extra reference, so a zero is found only on those of the text.
      if (average->permanent_references == 0) FuzzyAverageDelete(average);
      average = next;
    }
  }
  learnt.last_id = lists_.last_id;
}

}  // namespace

void FaStateRead(FormatTextSource get) {
  // Made before anything is read, and destroyed last, so the extra references are still there
  // during Restore.
  LearntBefore before;
  StateReader reader(get);
  if (!reader.Read()) ReportFatalStep(FatalStepCode::kBadFormatAnalysis);
  // The engine state is asked, not the reader's answer, so a fatal error reported by a called
  // function brings the old state back as well.
  if (StateHasAny(EngineState::kFatalError)) before.Restore();
}

}  // namespace dorvane
