/*
 * Turns what the engine has learnt of letters and fonts into an archive of bytes, and back. Saving
 * builds the whole archive behind a prefix with its size, and the host then fetches it in
 * portions; loading gathers portions until that size is reached, and only then parses them. The
 * Archive functions serve both directions, so the order and width of their fields are the format
 * itself. Saving and loading share g_state, and starting either one drops what the other had under
 * way. Records take effect while they are being read, and a later fault does not undo them.
 */
#include "engine/api/learned_state.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <string>
#include <string_view>

#include "engine/api/acquisition.h"
#include "engine/classify/font_table.h"
#include "engine/classify/template_store.h"
#include "engine/runtime/archive_stream.h"
#include "engine/runtime/error.h"
#include "engine/runtime/rect.h"
#include "engine/runtime/status.h"
#include "engine/runtime/stream.h"

namespace dorvane {
namespace {

// The reader accepts this one version, so a change to the fields below needs a new number.
constexpr uint32_t kArchiveTag = 60156, kVersion = 4;
// A tag stands before each record and tells the reader what follows, so the lists need no counts
// of their own.
constexpr uint32_t kFontTag = 43777, kClassTag = 43778, kAlterTag = 43780, kTemplateTag = 43784,
                   kEndTag = 43903;

// The archive's size as text, right-aligned and with a 0 behind it.
constexpr size_t kPrefix = 8;
// The prefix has room for seven digits before its 0.
constexpr size_t kLargestArchive = 9'999'999;

// At most one archive is on its way out and one on its way in. `saved` begins with the prefix and
// handed_out counts from there; loading_size includes the prefix too, though `loading` does not.
struct {
  EngineVector<uint8_t> saved;
  size_t handed_out = 0;

  EngineVector<uint8_t> loading;  // without the prefix
  size_t loading_size = 0;        // 0 while nothing is on its way
} g_state;

// ---- The records, in both directions ----

struct StoreHeader {
  void Archive(ArchiveStream& archive) {
    archive.Number<uint32_t>(alter_count);
    archive.Number<int32_t>(class_count);
    archive.Number<uint16_t>(largest_height);
    archive.Number<uint16_t>(smallest_height);
    archive.Number<uint16_t>(largest_width);
    archive.Number<uint16_t>(smallest_width);
    archive.Number<uint16_t>(class_count);
    archive.Number<uint16_t>(is_in_use);
    archive.Number<int16_t>(resolution.mode);
    archive.Number<int16_t>(resolution.x);
    archive.Number<int16_t>(resolution.y);
  }

  int32_t alter_count = 0;
  int32_t class_count = 0;
  int32_t largest_height = 0, smallest_height = 0;
  int32_t largest_width = 0, smallest_width = 0;
  int32_t is_in_use = 0;
  ResolutionKey resolution;
};

// The archive has room for the sum of some hundred pages. A larger one is stored with as many
// samples as fit, so that the mean is right.
void Archive(ArchiveStream& archive, RunningAverage& average) {
  int32_t count = average.count;
  // With a sum of 3,000,000,000 and a mean of 1000, 2,147,483 samples are stored.
  if (average.sum > INT32_MAX) count = INT32_MAX / average.mean;
  archive.Number<int32_t>(average.sum);
  archive.Number<int32_t>(average.mean);
  archive.Number<int32_t>(count);
  // Saving works on a copy of the count, so the live average keeps all its samples.
  if (archive.IsReading()) average.count = count;
}

void Archive(ArchiveStream& archive, FontVotes& votes) {
  archive.Number<uint32_t>(votes.first);
  archive.Number<uint32_t>(votes.second);
  archive.Number<uint32_t>(votes.third);
}

void Archive(ArchiveStream& archive, FontRecord& font) {
  Archive(archive, font.big_height);
  Archive(archive, font.small_height);
  Archive(archive, font.third_height);
  archive.Number<int16_t>(font.size);
  for (RunningAverage& width : font.widths) Archive(archive, width);
  archive.Number<int32_t>(font.char_width);
  archive.Number<int16_t>(font.pitch_per_inch);
  Archive(archive, font.stroke_weight);
  Archive(archive, font.pitch);
  Archive(archive, font.slant);
  Archive(archive, font.serif);
  // The archive has a text for the face where the record has a single character. That goes first,
  // with zeros behind it, and is all that is taken back.
  std::array<char, 21> face = {font.face};
  archive.Text(face);
  font.face = face[0];
  archive.Number<uint16_t>(font.flags);
  archive.Number<uint16_t>(font.related);
}

void Archive(ArchiveStream& archive, MpdClass& learnt) {
  archive.Number<int32_t>(learnt.learn_stamp);
  archive.Number<uint16_t>(learnt.height);
  archive.Number<uint16_t>(learnt.width);
  archive.Number<int16_t>(learnt.pixel_sum);
  archive.Number<int16_t>(learnt.blob_count);
  archive.Number<uint16_t>(learnt.match_count);
}

// The link to the next reading is not stored. WriteState writes a chain as records in a row, and
// ReadClass collects them until another tag comes.
void Archive(ArchiveStream& archive, MpdAlter& alter) {
  archive.Number<uint32_t>(alter.word);
  archive.Number<uint16_t>(alter.quality);
  archive.Number<uint16_t>(alter.best_confidence);
  archive.Number<int32_t>(alter.tolerance);
  archive.Number<int32_t>(alter.lexicon_count);
  archive.Number<int32_t>(alter.host_count);
  archive.Number<int32_t>(alter.letter_count);
  archive.Number<int32_t>(alter.penalties);
  archive.Number<int8_t>(alter.style.serif);
  archive.Number<int8_t>(alter.style.italic);
  archive.Text(alter.text);
}

// The size of the cells comes first, then the grids that they fill.
void Archive(ArchiveStream& archive, MpdTemplate& glyph) {
  size_t size = glyph.cells.size();
  archive.Number<uint32_t>(size);
  archive.Number<uint16_t>(glyph.density);
  archive.Number<int16_t>(glyph.stroke_width);
  int64_t cells = 0;
  for (MpdGrid& grid : glyph.grids) {
    archive.Number<uint16_t>(grid.columns);
    archive.Number<uint16_t>(grid.rows);
    // The start of a grid is computed, not stored: grids of 10 x 12 and 5 x 6 cells start at 0 and
    // 120. The limit keeps the cast within an int, as a single grid of 65,535 x 65,535 would
    // exceed it; such a size is refused below.
    grid.start = static_cast<int>(std::min<int64_t>(cells, kLargestArchive));
    cells += int64_t{grid.columns} * grid.rows;
  }
  if (archive.IsReading()) {
    // The size must agree with the grids and be covered by the bytes that are left before memory
    // is taken for it, or a few bad bytes could ask for gigabytes.
    if (std::cmp_not_equal(cells, size) || size > archive.BytesLeft()) return archive.Fail();
    glyph.cells.resize(size);
  }
  archive.Bytes(glyph.cells);
}

// ---- Saving ----

void WriteTag(ArchiveStream& archive, uint32_t tag) {
  // Number also reads into its argument and so needs a variable. Passing the tag by value makes
  // one of a constant.
  archive.Number<uint32_t>(tag);
}

StoreHeader HeaderOf(const MpdSlot& slot) {
  size_t classes = 0;
  for (const MpdSlot::Bucket& bucket : slot.buckets) classes += bucket.size();
  const auto class_count = static_cast<int32_t>(classes);
  // A store without classes gets a header of defaults, marked as not in use, and WriteState then
  // leaves out the fonts as well.
  if (class_count == 0) return {};
  return {.alter_count = slot.alter_count,
          .class_count = class_count,
          .largest_height = slot.largest_height,
          .smallest_height = slot.smallest_height,
          .largest_width = slot.largest_width,
          .smallest_width = slot.smallest_width,
          .is_in_use = 1,
          .resolution = CurrentResolutionContext()};
}

void WriteState(ArchiveStream& archive) {
  const MpdSlot& slot = MpdCurrentSlot();
  WriteTag(archive, kArchiveTag);
  WriteTag(archive, kVersion);
  int32_t stamp = MpdLastStamp();
  archive.Number<int32_t>(stamp);
  int32_t code_page = StatusGet(StatusWord::kCodePage);
  archive.Number<int32_t>(code_page);
  StoreHeader header = HeaderOf(slot);
  header.Archive(archive);
  if (header.class_count > 0) {
    // The numbers of the fonts are not written. They follow from the order, as ReadFont counts up
    // from kFirstFont in the same way.
    for (int font = kFirstFont; FontRecord* record = FontRecordGet(font); ++font) {
      WriteTag(archive, kFontTag);
      Archive(archive, *record);
    }
    for (const MpdSlot::Bucket& bucket : slot.buckets) {
      for (const MpdEntry& entry : bucket) {
        // A class, its readings and its template always come in this order; the template closes
        // the group.
        WriteTag(archive, kClassTag);
        Archive(archive, *entry.learnt);
        for (MpdAlter* alter = entry.learnt->alters; alter != nullptr; alter = alter->next) {
          WriteTag(archive, kAlterTag);
          Archive(archive, *alter);
        }
        WriteTag(archive, kTemplateTag);
        Archive(archive, entry.learnt->glyph);
      }
    }
  }
  WriteTag(archive, kEndTag);
}

// ---- Loading ----

bool IsWithin(int64_t value, int64_t low, int64_t high) {
  return low <= value && value <= high;
}

// A mean without samples was estimated from others, and will be again.
bool IsSound(RunningAverage& average, int32_t largest_mean = kMaxPageSide) {
  if (average.count == 0 && average.sum == 0) {
    average.mean = 0;
    return true;
  }
  // Samples are at least 1, so there cannot be more of them than their sum. This also refuses a
  // negative sum or count.
  if (!IsWithin(average.count, 1, average.sum)) return false;
  // The stored mean is not relied on but computed again, rounded to the nearest: a sum of 18 over
  // 5 samples gives (18 + 2) / 5 = 4.
  average.mean = static_cast<int32_t>((average.sum + average.count / 2) / average.count);
  return average.mean <= largest_mean;
}

// Reads one archive from front to back, once. The font counter and the slot carry over from record
// to record.
class StateReader {
 public:
  explicit StateReader(std::span<const uint8_t> body) : archive_(body) {}

  int Read();

 private:
  static constexpr int kMalformed = Result(EngineError::kMalformedData);

  uint32_t ReadTag() {
    uint32_t tag = 0;
    archive_.Number<uint32_t>(tag);
    return tag;
  }
  bool ReadFont();
  int ReadClass();
  int PrepareSlot();

  ArchiveStream archive_;
  StoreHeader header_;
  int32_t stamp_ = 0;
  int32_t code_page_ = 0;
  int next_font_ = kFirstFont;
  MpdSlot* slot_ = nullptr;  // from the first class on
};

int StateReader::Read() {
  // The two are read in the order in which they are declared, tag before version.
  const uint32_t tag = ReadTag(), version = ReadTag();
  archive_.Number<int32_t>(stamp_);
  archive_.Number<int32_t>(code_page_);
  // Comes before the check of tag and version, so data of another code page is reported as such
  // even if those are wrong too.
  if (archive_.IsSound() && !CodePageMatches(code_page_)) {
    return Result(EngineError::kWrongCodePage);
  }
  header_.Archive(archive_);
  // Leaves over a thousand million further stamps before an int32_t is full.
  constexpr int32_t kLargestStamp = 1'000'000'000;
  if (!archive_.IsSound() || tag != kArchiveTag || version != kVersion ||
      !IsWithin(stamp_, 0, kLargestStamp)) {
    return kMalformed;
  }
  for (;;) {
    // Readings and templates have no case here: ReadClass consumes them, and one that stands
    // outside a class is malformed.
    switch (ReadTag()) {
      case kFontTag:
        if (!ReadFont()) return kMalformed;
        break;
      case kClassTag:
        if (const int error = ReadClass()) return error;
        break;
      case kEndTag:
        // Bytes behind the end tag make the archive malformed, although its records have been
        // taken over by then.
        return archive_.AtEnd() ? 0 : kMalformed;
      default:
        return kMalformed;
    }
  }
}

bool StateReader::ReadFont() {
  constexpr int32_t kWidestStroke = 1024 * kMaxPageSide;
  FontRecord font;
  Archive(archive_, font);
  // IsSound also sets the means anew, so these calls change the font and must come before it is
  // copied into the table.
  bool is_sound = archive_.IsSound() && IsSound(font.big_height) && IsSound(font.small_height) &&
                  IsSound(font.third_height) && IsSound(font.stroke_weight, kWidestStroke);
  for (RunningAverage& width : font.widths) is_sound = is_sound && IsSound(width);
  // A record is set up for a sound font alone. None may be had, and then loading ends as for a
  // malformed one.
  FontRecord* const record = is_sound ? FontRecordInit(next_font_) : nullptr;
  if (record == nullptr) return false;
  *record = font;
  ++next_font_;
  return true;
}

// The first class says that the state is wanted at all: until then, nothing but fonts has changed.
int StateReader::PrepareSlot() {
  if (slot_ != nullptr) return 0;
  const ResolutionKey& key = header_.resolution;
  // Checked here and not with the header, because an archive without classes has no resolution to
  // offer and is still valid.
  if (key.x < 1 || key.y < 1) return kMalformed;
  slot_ = ResolutionContextRestore(key);
  if (slot_ == nullptr) return Result(EngineError::kNoResolutionSlot);
  // The stamp does not go back: with 500 in the archive and 800 in the engine it stays at 800.
  MpdSetLastStamp(std::max(stamp_, MpdLastStamp()));
  StatusSet(StatusWord::kCodePage, code_page_);
  return 0;
}

// A glyph with its readings.
int StateReader::ReadClass() {
  constexpr int kMostCount = 250'000'000;  // the quality is computed from several times as many
  if (const int error = PrepareSlot()) return error;
  MpdClass learnt;
  Archive(archive_, learnt);
  // The readings wait here until the glyph has proved sound too, so that no part of a faulty class
  // is filed.
  EngineVector<MpdAlter> alters;
  uint32_t tag = ReadTag();
  for (; tag == kAlterTag; tag = ReadTag()) {
    MpdAlter& alter = alters.emplace_back();
    Archive(archive_, alter);
    const bool is_sound =
        archive_.IsSound() && alter.text[0] != 0 && alter.quality <= 100 &&
        alter.best_confidence <= kFullConfidence && IsWithin(alter.tolerance, 1, kMostCount) &&
        IsWithin(alter.lexicon_count, 0, kMostCount) && IsWithin(alter.host_count, 0, kMostCount) &&
        IsWithin(alter.letter_count, 0, kMostCount) && IsWithin(alter.penalties, 0, kMostCount);
    if (!is_sound) return kMalformed;
  }
  // The loop ends at the first tag that is not a reading's, and that one has to announce the
  // template.
  if (tag != kTemplateTag) return kMalformed;
  Archive(archive_, learnt.glyph);
  // The greatest width that still falls into the last bucket of a slot; one more would lie beyond
  // them.
  constexpr int kMostWidth = MpdSlot::kBuckets * MpdSlot::kBucketWidth - 1;
  if (!archive_.IsSound() || !IsWithin(learnt.width, 1, kMostWidth) || learnt.height < 1) {
    return kMalformed;
  }
  // The class has to be filed first, since its readings are attached to the filed one. `learnt` is
  // moved from and must not be used afterwards.
  MpdClass& filed = MpdClassRestore(*slot_, std::move(learnt));
  for (const MpdAlter& alter : alters) MpdAlterRestore(*slot_, filed, alter);
  return 0;
}

int DocStateRestore(std::span<const uint8_t> body) {
  const int result = StateReader(body).Read();
  // Fonts of a page that is given up are forgotten, but not these.
  if (result == 0) FontTableSave();
  return result;
}

// The size that an archive tells of itself, or 0.
size_t SizeFromPrefix(std::string_view prefix) {
  // Without its last byte the prefix is blanks and digits: "   1234" gives 1234. With nothing but
  // blanks an empty text is left, from_chars changes nothing, and the size stays 0.
  prefix = prefix.substr(0, kPrefix - 1);
  prefix.remove_prefix(std::min(prefix.find_first_not_of(' '), prefix.size()));
  size_t size = 0;
  std::from_chars(prefix.data(), prefix.data() + prefix.size(), size);
  return size;
}

bool StartLoading(int32_t count, EngineStream& stream) {
  std::array<char, kPrefix> prefix;
  // The prefix has to arrive whole, with at least one byte behind it, in the first portion.
  if (std::cmp_less_equal(count, kPrefix) || stream.Read(prefix.data(), kPrefix, 1) != 1) {
    return false;
  }
  g_state.loading_size = SizeFromPrefix({prefix.data(), prefix.size()});
  // The size includes the prefix. A smaller one would wrap around when DocStateLoad subtracts
  // kPrefix.
  return g_state.loading_size >= kPrefix;
}

}  // namespace

int DocStateSave() {
  // Comes before the check, so a call that is refused also loses the archive of an earlier one.
  DocStateDrop();
  if (const int refused = ApiStateCheck(ApiCall::kDocStateSave)) return refused;
  const int error = CallResult([] {
    // Keeps room for the prefix, whose digits are not known until everything behind it has been
    // written.
    g_state.saved.resize(kPrefix);
    ArchiveStream archive(g_state.saved);
    WriteState(archive);
    return g_state.saved.size() <= kLargestArchive ? 0 : Result(EngineError::kMalformedData);
  });
  if (error != 0) {
    DocStateDrop();
    return error;
  }
  const std::string size = std::to_string(g_state.saved.size());
  std::fill_n(g_state.saved.begin(), kPrefix - 1, ' ');
  // A size of 1234 starts at 8 - 1 - 4 = 3, behind three blanks. The eighth byte keeps the 0 from
  // resizing.
  std::ranges::copy(size, g_state.saved.begin() + (kPrefix - 1 - size.size()));
  return static_cast<int>(g_state.saved.size());
}

int DocStateRead(int32_t most, EngineStream& stream) {
  const size_t left = g_state.saved.size() - g_state.handed_out;
  // A negative `most` counts as 0, and so does any request while there is no archive.
  const auto count = static_cast<int32_t>(std::clamp<int64_t>(most, 0, left));
  if (count == 0) return 0;
  const auto taken =
      static_cast<int32_t>(stream.Write(g_state.saved.data() + g_state.handed_out, 1, count));
  // The stream may take fewer bytes than it is offered. The next call goes on behind those that it
  // took.
  g_state.handed_out += taken;
  if (g_state.handed_out == g_state.saved.size()) DocStateDrop();
  return taken;
}

int DocStateLoad(int32_t count, EngineStream& stream) {
  if (const int refused = ApiStateCheck(ApiCall::kDocStateLoad)) return refused;
  const int result = CallResult([&] {
    // True for the first portion, which brings the prefix. An archive that was saved but not
    // fetched to its end is dropped here as well.
    if (g_state.loading_size == 0) {
      DocStateDrop();
      if (!StartLoading(count, stream)) return Result(EngineError::kMalformedData);
      count -= kPrefix;
    }
    const size_t body = g_state.loading_size - kPrefix;
    // GetByte is asked last, so no byte is taken from the stream beyond the count or the end of
    // the archive.
    for (int byte; count > 0 && g_state.loading.size() < body && (byte = stream.GetByte()) >= 0;
         --count) {
      g_state.loading.push_back(static_cast<uint8_t>(byte));
    }
    // With a size of 100 and a first portion of 50, 42 of the 92 bytes behind the prefix are in,
    // and 50 is returned. The host calls again with the rest.
    if (g_state.loading.size() < body) return static_cast<int>(body - g_state.loading.size());
    return DocStateRestore(g_state.loading);
  });
  // Finished or failed, the bytes are freed. A positive result keeps them for the next portion,
  // and a call refused above leaves them alone.
  if (result <= 0) DocStateDrop();
  return result;
}

void DocStateDrop() {
  VectorFree(g_state.saved);
  VectorFree(g_state.loading);
  g_state.handed_out = g_state.loading_size = 0;
}

}  // namespace dorvane
