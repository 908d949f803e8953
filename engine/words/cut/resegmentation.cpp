#include "engine/words/cut/resegmentation.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/reading_listener.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/cut/known_row.h"
#include "engine/words/cut/number_row.h"
#include "engine/words/cut/reseg_chunks.h"
#include "engine/words/cut/reseg_context.h"
#include "engine/words/cut/reseg_cuts.h"
#include "engine/words/cut/reseg_path_table.h"
#include "engine/words/cut/reseg_row.h"
#include "engine/words/cut/reseg_seeds.h"
#include "engine/words/cut/touching_marks.h"
#include "engine/words/verify/line_end_hyphen.h"
#include "engine/words/verify/text_language.h"
#include "engine/words/verify/word_verification.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kDoubtful = 600;
constexpr int kGoodLetter = 700;
constexpr int kGoodRow = 470;  // what its letters must be worth on average

class Search {
 public:
  Search(ResegContext& context, RunMode mode, bool is_half)
      : context_(context), mode_(mode), is_half_(is_half) {}

  void Run();
  bool TakeNumber(bool is_wanted);
  void TakeBestRow();

 private:
  // Reading.
  int Read(ResegChunk& chunk, RunMode mode);
  void ReadLater(ResegChunk* chunk);
  void ReadWaiting();
  void ReadNext(ResegChunk& chunk);
  void ShareResult(const ResegChunk& read, int confidence);
  void ReadPartsOf(const ResegChunk& chunk);

  // From one end of the word to the other.
  ResegChunk* MostPromising();
  void AddPromising(ResegChunk& chunk);
  bool ReadAcross();
  void NoteReadInk(const ResegChunk& chunk);
  template <class Leads>
  int FarthestCut(Leads leads) const;
  void ReadUnsure();
  void ReadNeighboursAsOne();

  // Judging rows.
  ResegRow BestRow();
  ResegRow RowOf(int place) const;  // in the table
  int DoubtfulConfidence(const ResegRow& row, int round);
  EngineVector<ResegChunk*> DoubtfulChunks(const ResegRow& row, int round);
  bool IsKnownWord();
  bool LexiconKnows(const EngineVector<ResegChunk*>& chunks, int average);
  enum class Serifs { kLeftOut, kKept };
  void LinkLetters(const EngineVector<ResegChunk*>& chunks, Serifs serifs = Serifs::kLeftOut);

  // Other ways to read doubtful chunks.
  bool ReadAnew(const EngineVector<ResegChunk*>& doubtful);
  void CutAnew(ResegChunk& chunk);
  void ReadInside(const ResegChunk& chunk);
  void ReadAround(const ResegChunk& chunk);
  bool ReadSpan(int first_cut, int last_cut);
  enum class Ink { kOfThese, kAlsoOfOthers };
  void SplitAll(const EngineVector<ResegChunk*>& open);
  void ReadAllFrom(int first, const EngineVector<ResegChunk*>& open, Ink ink);
  int LeastWidth() const;
  void RemoveDirt(ResegChunk& chunk);
  void Split(int first_cut);

  // The end.
  void Link(const EngineVector<Letter*>& letters);
  void Take(const ReadRow& row, Serifs serifs);
  bool TakeKnownRow(const ResegRow& best);

  ResegContext& context_;
  const RunMode mode_;
  const bool is_half_;                 // of a word that goes on in another line
  EngineVector<ResegChunk*> waiting_;  // to be read before rows are judged; the first one first
  Scraps scraps_ = Scraps::kPassedOver;
  PathTable rows_;

  // Only while chunks are read from one end of the word to the other.
  struct Promise {
    bool operator<(const Promise& other) const {
      return score != other.score ? score < other.score : chunk->number < other.chunk->number;
    }

    int score;  // the chunk's own may have changed since
    ResegChunk* chunk;
  };
  EngineVector<Promise> promises_;  // a heap
  EngineVector<bool> is_ink_read_;  // from a cut to the next one
  int unread_ = 0;                  // how much isn't
};

// Letters that touch, read as one, and not well.
bool MayBePair(const ResegChunk& chunk) {
  const Guess* guess = chunk.letter != nullptr ? chunk.letter->guesses : nullptr;
  return guess != nullptr && (LooksLikePair(*guess) || IsForeignWithDots(*guess)) &&
         guess->confidence < kGoodLetter;
}

// Whether one of them has the ink from the cut to the next one.
bool HoldsInk(const EngineVector<ResegChunk*>& chunks, int cut) {
  return std::ranges::any_of(chunks, [cut](const ResegChunk* chunk) {
    return chunk->first_cut <= cut && cut < chunk->last_cut;
  });
}

void Search::Run() {
  constexpr int kMostRounds = 4;
  if (!ReadAcross() || TextIsOfOtherAlphabet()) return;
  ReadNeighboursAsOne();
  for (int round = 0; round < kMostRounds; ++round) {
    const EngineVector<ResegChunk*> doubtful = DoubtfulChunks(BestRow(), round);
    if (doubtful.empty() || ReadAnew(doubtful)) return;
  }
}

// --- Reading chunks ---

int Search::Read(ResegChunk& chunk, RunMode mode) {
  const ChunkReading reading = ReadChunk(context_, chunk, mode, scraps_);
  if (!is_ink_read_.empty()) NoteReadInk(chunk);
  ReadLater(reading.whole);
  return reading.confidence;
}

void Search::ReadLater(ResegChunk* chunk) {
  if (chunk == nullptr || chunk->is_read || std::exchange(chunk->is_waiting, true)) return;
  waiting_.push_back(chunk);
}

void Search::ReadWaiting() {
  for (size_t i = 0; i < waiting_.size(); ++i) {  // more come in meanwhile
    if (!waiting_[i]->is_read) ReadNext(*waiting_[i]);
  }
  for (ResegChunk* chunk : waiting_) chunk->is_waiting = false;
  waiting_.clear();
}

void Search::ReadNext(ResegChunk& chunk) {
  const int confidence = Read(chunk, mode_);
  if (!promises_.empty() && confidence >= std::min(context_.usual_confidence, kReadable)) {
    ShareResult(chunk, confidence);
  }
  if (confidence > 0 && confidence < kGoodLetter) ReadPartsOf(chunk);
}

// A good letter speaks for the chunks beside it and against those that share its ink.
void Search::ShareResult(const ResegChunk& read, int confidence) {
  for (int cut = std::max(read.first_cut - context_.filed.most_steps, 0); cut <= read.last_cut;
       ++cut) {
    for (ResegChunk* chunk : context_.Cut(cut).starting) {
      if (chunk == nullptr || chunk->is_read || chunk->last_cut < read.first_cut) continue;
      const int change = chunk->score * confidence / 1000;
      const bool is_beside = chunk->first_cut == read.last_cut || chunk->last_cut == read.first_cut;
      chunk->score =
          is_beside ? std::min(chunk->score + change, 1000) : std::max(chunk->score - change, 1);
      AddPromising(*chunk);
    }
  }
}

// A wide chunk that reads badly may be two letters.
void Search::ReadPartsOf(const ResegChunk& chunk) {
  if (chunk.Steps() != 2 || chunk.letter->box.Width() <= context_.letter_width) return;
  const int middle = chunk.first_cut + 1;
  const int outer =
      std::min(context_.Cut(chunk.first_cut).confidence, context_.Cut(chunk.last_cut).confidence);
  if (context_.Cut(middle).confidence < 0.6 * outer) return;
  ReadLater(FindChunk(context_, chunk.first_cut, middle));
  ReadLater(FindChunk(context_, middle, chunk.last_cut));
}

// --- From one end of the word to the other ---

void Search::AddPromising(ResegChunk& chunk) {
  promises_.push_back({chunk.score, &chunk});
  std::push_heap(promises_.begin(), promises_.end());
}

// Of those with the same score the newest one. Null when all are read.
ResegChunk* Search::MostPromising() {
  while (!promises_.empty()) {
    std::pop_heap(promises_.begin(), promises_.end());
    const Promise best = promises_.back();
    promises_.pop_back();
    if (!best.chunk->is_read && best.chunk->score == best.score) return best.chunk;
  }
  return nullptr;
}

// Reads chunks, the most promising ones first, until they make a row. False when none does.
bool Search::ReadAcross() {
  for (const auto& chunk : context_.chunks) AddPromising(*chunk);
  unread_ = context_.LastCut();
  is_ink_read_.resize(static_cast<size_t>(unread_));
  for (;;) {
    ReadWaiting();
    ResegChunk* next = MostPromising();
    if (next == nullptr) return false;
    ReadNext(*next);
    if (unread_ > 0) continue;
    const int farthest = FarthestCut([](const ResegChunk& chunk) { return chunk.is_read; });
    if (farthest == context_.LastCut()) break;
    for (ResegChunk* chunk : context_.Cut(farthest).starting) ReadLater(chunk);
  }
  promises_.clear();
  is_ink_read_.clear();
  ReadUnsure();
  ReadWaiting();
  return true;
}

void Search::NoteReadInk(const ResegChunk& chunk) {
  for (int cut = chunk.first_cut; cut < chunk.last_cut; ++cut) {
    const auto place = static_cast<size_t>(cut);
    unread_ -= is_ink_read_[place] ? 0 : 1;
    is_ink_read_[place] = true;
  }
}

// The last cut that such chunks lead to, each starting where the one before ends.
template <class Leads>
int Search::FarthestCut(Leads leads) const {
  EngineVector<bool> is_reached(context_.cuts.size());
  is_reached[0] = true;
  int farthest = 0;
  for (int cut = 0; cut <= farthest; ++cut) {
    if (!is_reached[static_cast<size_t>(cut)]) continue;
    for (const ResegChunk* next : context_.Cut(cut).starting) {
      if (next == nullptr || !leads(*next)) continue;
      is_reached[static_cast<size_t>(next->last_cut)] = true;
      farthest = std::max(farthest, next->last_cut);
    }
  }
  return farthest;
}

// Letters that came in and were passed over so far.
void Search::ReadUnsure() {
  if (mode_ == kFirstRun) return;
  for (size_t i = 0; i < context_.chunks.size(); ++i) {
    ResegChunk& chunk = *context_.chunks[i];
    if (chunk.letter != nullptr && !chunk.is_read &&
        LetterTopConfidence(chunk.letter) < kGoodLetter) {
      Read(chunk, mode_);
    }
  }
}

// A cut may go through a letter. When both halves of an m read as sure ones, nobody doubts them.
void Search::ReadNeighboursAsOne() {
  if (!context_.places.IsNone()) return;
  const EngineVector<ResegChunk*> row = BestRow().chunks;
  for (size_t i = 1; i < row.size(); ++i) {
    const int cut = row[i]->last_cut;
    if (context_.Cut(cut).ink_rows > 0) ReadSpan(row[i]->first_cut, row[i - 1]->last_cut);
  }
  IndexChunks(context_);
  ReadWaiting();
}

// --- Judging rows ---

// Pieces that were passed over are read when they may belong to the best row.
ResegRow Search::BestRow() {
  constexpr int kRows = 3;
  for (;;) {
    rows_.Build(context_, kRows, PathTable::PassedOver::kHopeful);
    ResegRow row = RowOf(0);
    bool is_read = true;
    for (ResegChunk* chunk : row.chunks) {
      if (!chunk->is_passed_over) continue;
      Read(*chunk, mode_);
      is_read = false;
    }
    if (is_read) return row;
  }
}

ResegRow Search::RowOf(int place) const {
  ResegRow row = {rows_.Chunks(context_, place), rows_.Last(place).average, kFullConfidence};
  for (const ResegChunk* chunk : row.chunks) {
    row.lowest = std::min(row.lowest, LetterTopConfidence(chunk->letter));
  }
  return row;
}

void Search::LinkLetters(const EngineVector<ResegChunk*>& chunks, Serifs serifs) {
  Letter* next = nullptr;
  for (const ResegChunk* chunk : chunks) {
    if (chunk == nullptr || chunk->letter == nullptr) continue;
    if (serifs == Serifs::kLeftOut && chunks.size() > 1 && IsDroppedSerif(context_, *chunk)) {
      continue;
    }
    chunk->letter->next = next;
    next = chunk->letter;
  }
  context_.word.letters = next;
}

bool Search::LexiconKnows(const EngineVector<ResegChunk*>& chunks, int average) {
  LinkLetters(chunks);
  const WordVerdict verdict = VerifyWordScore(context_.word, mode_);
  const bool is_known = (verdict.flags & kMatchedLexicon) != 0;
  if (ReadingListener* listener = CurrentReadingListener()) {
    listener->OnRowJudged(context_.word, average, is_known);
  }
  context_.word.letters = nullptr;
  return is_known;
}

// Chunks of the row that read no better than this are doubtful; 0 when the row will do.
int Search::DoubtfulConfidence(const ResegRow& row, int round) {
  constexpr size_t kLongWord = 5;
  int sum = context_.usual_confidence;
  for (const ResegChunk* chunk : row.chunks) sum += LetterTopConfidence(chunk->letter);
  const int mean = sum / (static_cast<int>(row.chunks.size()) + 1);
  int limit = round == 0 ? mean * 7 / 10 : mean / 2;
  if (row.lowest > limit && row.average >= kGoodRow) {
    // In a word that no lexicon knows a fair letter may be two, unless they know hardly any.
    if (row.lowest >= kDoubtful || round > 1 || !LexiconsKnowLanguage() ||
        LexiconKnows(row.chunks, row.average)) {
      return 0;
    }
    limit = kDoubtful;
  }
  const bool is_fair = row.lowest > 0 && (limit < 350 || limit - row.lowest < 200);
  if (is_fair && row.chunks.size() >= kLongWord && LexiconKnows(row.chunks, row.average)) return 0;
  return std::max(limit, row.lowest);
}

// The worst one first. Each is doubted only once.
EngineVector<ResegChunk*> Search::DoubtfulChunks(const ResegRow& row, int round) {
  const int confidence = DoubtfulConfidence(row, round);
  EngineVector<ResegChunk*> doubtful;
  for (ResegChunk* chunk : row.chunks) {
    const bool is_doubtful = LetterTopConfidence(chunk->letter) <= confidence || MayBePair(*chunk);
    if (is_doubtful && !std::exchange(chunk->is_read_around, true)) doubtful.push_back(chunk);
  }
  std::ranges::stable_sort(
      doubtful, {}, [](const ResegChunk* chunk) { return LetterTopConfidence(chunk->letter); });
  return doubtful;
}

// Fair letters that make a word of the lexicons. Those pass over marks, which may be strokes of a
// letter that has fallen apart; only the last one may be a full stop or the like.
bool Search::IsKnownWord() {
  // Most words have none from one end to the other, which shows long before their rows are judged.
  const auto is_fair = [](const ResegChunk& chunk) {
    return LetterTopConfidence(chunk.letter) >= kReadable;
  };
  if (!LexiconsLoaded() || FarthestCut(is_fair) < context_.LastCut()) return false;
  const ResegRow row = BestRow();
  return row.average >= kGoodRow && row.lowest >= kReadable &&
         std::all_of(row.chunks.begin() + 1, row.chunks.end(),
                     [](const ResegChunk* chunk) {
                       return CharClassTest(chunk->letter->FirstCode(), kLetterOrDigit);
                     }) &&
         LexiconKnows(row.chunks, row.average);
}

// --- Doubtful chunks ---

// Cuts the chunks in other places and reads whatever else may be a letter there. Most words are
// known before all of that is done, and then the result is true.
bool Search::ReadAnew(const EngineVector<ResegChunk*>& doubtful) {
  const bool may_move_cuts = context_.places.IsNone();
  for (ResegChunk* chunk : doubtful) {
    CutAnew(*chunk);
    if (!may_move_cuts) continue;
    ReadInside(*chunk);
    ReadWaiting();
    if (IsKnownWord()) return true;
  }
  if (may_move_cuts) {
    for (const ResegChunk* chunk : doubtful) ReadAround(*chunk);
  }
  ReadWaiting();
  return false;
}

// Reads the chunk with all classifiers and without dirt, and cuts it wherever a path leads through
// it.
void Search::CutAnew(ResegChunk& chunk) {
  if (!chunk.is_read_thoroughly) Read(chunk, kFinalRun);
  RemoveDirt(chunk);
  if (!context_.places.IsNone()) return;
  for (int cut = chunk.last_cut - 1; cut >= chunk.first_cut && !context_.is_light; --cut) {
    if (context_.Columns(cut, cut + 1) > LeastWidth()) Split(cut);
  }
  IndexChunks(context_);
}

void Search::ReadInside(const ResegChunk& chunk) {
  for (int first = chunk.first_cut; first < chunk.last_cut; ++first) {
    for (int last = first + 1; last <= chunk.last_cut && ReadSpan(first, last);) ++last;
  }
  IndexChunks(context_);
}

// What touches the chunk may have to be cut elsewhere, too.
void Search::ReadAround(const ResegChunk& chunk) {
  int start = chunk.first_cut, end = chunk.last_cut;
  while (start > 0 && context_.Cut(start).ink_rows > 0) --start;
  while (end < context_.LastCut() && context_.Cut(end).ink_rows > 0) ++end;
  for (int first = 0; first < end; ++first) {
    int last = std::max(first, start) + 1;
    while (last <= context_.LastCut() && ReadSpan(first, last)) ++last;
  }
  IndexChunks(context_);
}

// False when the span, and any longer one, is too wide for a letter.
bool Search::ReadSpan(int first_cut, int last_cut) {
  const int width = context_.Columns(first_cut, last_cut);
  if (width > context_.MostColumns()) return false;
  if (width < LeastWidth() / 2) return true;
  ResegChunk* span = FindChunk(context_, first_cut, last_cut);
  ReadLater(span != nullptr ? span : &AddChunk(context_, first_cut, last_cut, nullptr, width));
  return true;
}

int Search::LeastWidth() const {
  return std::max(3 * context_.letter_width / 10, CurrentResolution().min_char_width);
}

void Search::RemoveDirt(ResegChunk& chunk) {
  if (context_.is_light || !HasSmallPieces(context_, chunk)) return;
  if (RemoveSmallPieces(context_, chunk)) Read(chunk, mode_);
}

void Search::Split(int first_cut) {
  EngineVector<ResegCut> cuts =
      ResegFindCuts(context_, context_.Cut(first_cut), context_.Cut(first_cut + 1));
  const int added = static_cast<int>(cuts.size());
  context_.cuts.insert(context_.cuts.begin() + first_cut + 1, std::make_move_iterator(cuts.begin()),
                       std::make_move_iterator(cuts.end()));
  for (const auto& chunk : context_.chunks) {
    if (chunk->first_cut > first_cut) chunk->first_cut += added;
    if (chunk->last_cut > first_cut) chunk->last_cut += added;
  }
}

void Search::SplitAll(const EngineVector<ResegChunk*>& open) {
  for (int cut = context_.LastCut() - 1; cut >= 0 && !context_.is_light; --cut) {
    if (HoldsInk(open, cut) && context_.Columns(cut, cut + 1) > LeastWidth()) Split(cut);
  }
  IndexChunks(context_);
}

// Whatever may be a letter, starts at the cut and has ink of these chunks, and perhaps of others
// beside them.
void Search::ReadAllFrom(int first, const EngineVector<ResegChunk*>& open, Ink ink) {
  bool has_open = false;
  for (int last = first + 1; last <= context_.LastCut(); ++last) {
    if (context_.Columns(first, last) > context_.MostColumns()) break;
    const bool is_open = HoldsInk(open, last - 1);
    if (ink == Ink::kOfThese && !is_open) break;
    has_open |= is_open;
    if (has_open) ReadSpan(first, last);
  }
  IndexChunks(context_);
  scraps_ = Scraps::kRead;
  ReadWaiting();
  scraps_ = Scraps::kPassedOver;
}

// --- The end ---

void Search::Link(const EngineVector<Letter*>& letters) {
  Letter* next = nullptr;
  for (auto letter = letters.rbegin(); letter != letters.rend(); ++letter) {
    (*letter)->next = std::exchange(next, *letter);
  }
  context_.word.letters = next;
}

void Search::Take(const ReadRow& row, Serifs serifs) {
  for (size_t i = 0; i < row.chunks.size(); ++i) {
    LetterReadAs(*row.chunks[i]->letter, row.readings[i], kFromResegmentation);
  }
  LinkLetters(row.chunks, serifs);
}

// Whatever the lexicons said, which take figures and letters for a code.
bool Search::TakeNumber(bool is_wanted) {
  if (!context_.places.IsNone()) return false;
  const ResegRow best = BestRow();
  const NumberKind kind = NumberKindOf(context_, best);
  if (kind == NumberKind::kNone || (kind == NumberKind::kFigures && !is_wanted)) return false;
  if (kind != NumberKind::kBroken) {
    LinkLetters(best.chunks);
    return true;
  }
  EngineVector<Letter*> taken;  // reading others unlinks them
  for (Letter* letter = context_.word.letters; letter != nullptr; letter = letter->next) {
    taken.push_back(letter);
  }
  context_.word.letters = nullptr;
  const EngineVector<ResegChunk*> open = ChunksThatBreakNumber(context_, best);
  SplitAll(open);
  for (int cut = 0; cut < context_.LastCut(); ++cut) ReadAllFrom(cut, open, Ink::kOfThese);
  const ReadRow number = FindNumberRow(context_, best);
  if (number.chunks.empty()) {
    Link(taken);
    return false;
  }
  Take(number, Serifs::kKept);
  return true;
}

// For a word that is left unknown: takes the letters that make one of the lexicons, if they read
// nearly as well. Where all letters are clear, none is missing.
bool Search::TakeKnownRow(const ResegRow& best) {
  constexpr int kLeastPercent = 91;  // so many rows make some word by chance
  if (mode_ != kFinalRun || is_half_ || !context_.places.IsNone() || HasNumber(best) ||
      IsClearName(context_.word, best) || !LexiconsKnowLanguage() || TextIsOfOtherAlphabet()) {
    return false;
  }
  const EngineVector<ResegChunk*> open = OpenChunks(context_, best);
  if (open.empty()) return false;
  SplitAll(open);
  const bool may_be_name = MayBeName(context_.word, best);
  const int least_average = LeastAverage(context_.word, best, kLeastPercent);
  const ReadRow row = FindKnownRow(context_, best.chunks, least_average, may_be_name,
                                   [&](int cut) { ReadAllFrom(cut, open, Ink::kAlsoOfOthers); });
  if (row.chunks.empty()) return false;
  Take(row, Serifs::kLeftOut);
  return true;
}

void Search::TakeBestRow() {
  constexpr int kMostRows = 30, kHardlyRead = 50, kLeastPercent = 84;
  rows_.Build(context_, kMostRows, PathTable::PassedOver::kLeftOut);
  std::optional<ResegRow> best;
  int least_average = 0;
  for (int place = 0; place < kMostRows && rows_.Last(place).total > 0; ++place) {
    const ResegRow row = RowOf(place);
    if (row.lowest <= kHardlyRead) continue;
    if (!best) {
      best = row;
      least_average = LeastAverage(context_.word, row, kLeastPercent);
    } else {
      if (IsClearName(context_.word, *best)) break;
      if (!LexiconsKnowLanguage() || IsAddress(row)) break;
      // No word of the lexicons is worth letters that read much worse.
      if (row.average < least_average) break;
      // Nor is ink that nobody could read, which lexicons pass over, nor a stroke more or less:
      // they know "XI" and "XII".
      if (HasUnread(row) || IsOfStrokes(row) || LosesCapital(row, *best) ||
          LosesPoint(row, *best)) {
        continue;
      }
    }
    if (LexiconKnows(row.chunks, row.average)) {
      context_.word.flags &= ~kMatchedLexicon;
      LinkLetters(row.chunks);
      return;
    }
  }
  if (!best) best = BestRow();
  if (TakeKnownRow(*best)) return;
  LinkLetters(best->chunks);
  if (context_.word.letters != nullptr) return;

  Link(context_.letters);  // nothing better was found than what there was
}

// Letters that have fallen apart are closed before they are cut.
void RefineBrokenInk(ResegContext& context) {
  constexpr int kMostMerged = 2;
  if (context.broken_class < 2 || context.merged_class > kMostMerged) return;
  const bool is_inverted = ZoneGetInt(context.word.zone_id, ZoneProperty::kInversion) ==
                           static_cast<int32_t>(ZoneInversion::kWhiteOnBlack);
  if (!is_inverted) ResegRefineImage(context);
}

// Noise, screens of dots and hatching fall into thousands of letters that read badly and may be cut
// in very many ways. On a page of text most of those that are cut anew make words in the end.
struct PageCuts {
  bool HasNoText() const {
    constexpr int kEnough = 2000, kLeastShare = 3;
    return letters >= kEnough && kLeastShare * in_words < letters;
  }

  void Add(const WordChunk& word) {
    constexpr int kShortestWord = 3, kFair = 400;
    int count = 0, proper = 0, sum = 0;
    for (const Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      ++count;
      proper += CharClassTest(letter->FirstCode(), kLetterOrDigit);
      sum += LetterTopConfidence(letter);
    }
    letters += count;
    if (proper >= kShortestWord && sum >= kFair * count) in_words += count;
  }

  int letters = 0;  // of words that were cut anew
  int in_words = 0;
};

constinit PageCuts g_page_cuts;
const ReadingState g_page_cuts_state(g_page_cuts);

bool Resegment(WordChunk& word, RunMode mode, bool wants_number) {
  if (word.blobs == nullptr || word.box.Width() < CurrentResolution().min_char_width) return false;
  if (word.letters != nullptr && g_page_cuts.HasNoText()) return false;
  const bool is_half = IsCutByLineEnd(word);  // as its letters tell
  const bool is_number = NumberKindOf(word.letters) != NumberKind::kNone;
  std::unique_ptr<ResegContext> context = ResegContextBuild(word, mode);
  if (context == nullptr) return false;
  context->is_number = is_number;
  if (mode == kLaterRun) word.flags |= kKeepLetters;
  RefineBrokenInk(*context);
  ResegCutsBuild(*context);
  ResegSeedChunks(*context);
  Search search(*context, mode, is_half);
  search.Run();
  if (!wants_number) search.TakeBestRow();
  const bool has_number = search.TakeNumber(wants_number);
  context.reset();  // frees the letters that weren't taken
  PartTouchingMarks(word, mode);
  g_page_cuts.Add(word);
  return has_number;
}

}  // namespace

void WordResegment(WordChunk& word, RunMode mode) {
  Resegment(word, mode, false);
}

bool WordResegmentAsNumber(WordChunk& word, RunMode mode) {
  return Resegment(word, mode, true);
}

}  // namespace dorvane
