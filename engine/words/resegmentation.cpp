#include "engine/words/resegmentation.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "engine/classify/reading_listener.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/reseg_chunks.h"
#include "engine/words/reseg_context.h"
#include "engine/words/reseg_cuts.h"
#include "engine/words/reseg_path_table.h"
#include "engine/words/reseg_seeds.h"
#include "engine/words/word_stages.h"
#include "engine/words/word_verification.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kReadable = 400;
constexpr int kDoubtful = 600;
constexpr int kGoodLetter = 700;
constexpr int kGoodRow = 470;  // what its letters must be worth on average

// Chunks that cover the word from one end to the other, the last one first.
struct Row {
  EngineVector<ResegChunk*> chunks;
  int average = 0;  // what its letters are worth
  int lowest = 0;   // the confidence of the worst one
};

class Search {
 public:
  Search(ResegContext& context, int mode) : context_(context), mode_(mode) {}

  void Run();
  void TakeBestRow();

 private:
  // Reading.
  int Read(ResegChunk& chunk, int mode);
  int ReadOnce(ResegChunk& chunk);
  bool ReadThoroughly(ResegChunk& chunk);
  void ReadLater(ResegChunk* chunk);
  bool ReadWaiting();
  void ReadNext(ResegChunk& chunk);
  void ShareResult(const ResegChunk& read, int confidence);
  void ReadPartsOf(const ResegChunk& chunk);

  // From one end of the word to the other.
  ResegChunk* MostPromising() const;
  bool ReadAcross();
  bool IsAllInkRead() const;
  int FarthestReached() const;
  void ReadUnsure();

  // Judging rows.
  Row BestRow();
  bool PartPairs(const Row& row);
  std::optional<int> WantedConfidence(const Row& row, int round);
  bool LexiconKnows(const EngineVector<ResegChunk*>& chunks, int average);
  void LinkLetters(const EngineVector<ResegChunk*>& chunks);

  // Improving chunks up to a wanted confidence. What returns a number tells how well it reads then.
  void ImproveWeakest(const Row& row, int wanted);
  void Improve(ResegChunk& chunk, const ResegChunk* left, const ResegChunk* right, int wanted);
  bool RemoveDirt(ResegChunk& chunk);
  int TryJoined(const ResegChunk& chunk, const ResegChunk* neighbour, int wanted);
  int TryWidened(const ResegChunk& chunk, int wanted);
  bool MayPassOver(int cut) const;
  int TryPartsOnce(ResegChunk& chunk, int wanted);
  int TryParts(int first_cut, int last_cut, int wanted);
  int PartValue(ResegChunk* part, bool goes_deeper, int wanted);
  void CutAnew(ResegChunk& chunk, int wanted);
  bool Split(int first_cut, int last_cut);
  void InsertCut(int after, ResegCut cut);

  ResegContext& context_;
  const int mode_;
  EngineVector<ResegChunk*> waiting_;  // to be read before rows are judged; the first one first
  PathTable rows_;
};

void Search::Run() {
  constexpr int kMostRounds = 4;
  constexpr int kMostIdleRounds = 1;
  if (!ReadAcross()) return;
  int idle_rounds = 0;  // that left nothing new to read
  for (int round = 0;; ++round) {
    const Row row = BestRow();
    if (row.chunks.empty()) return;
    std::optional<int> wanted = WantedConfidence(row, round);
    if (!wanted.has_value() || round >= kMostRounds) return;
    // Its letters read evenly, but none of them well: one more try.
    if (row.average < kGoodRow && row.lowest >= *wanted) {
      wanted = row.lowest + 1;
      round = kMostRounds;
    }
    ImproveWeakest(row, *wanted);
    if (!ReadWaiting() && ++idle_rounds > kMostIdleRounds) return;
  }
}

// --- Reading chunks ---

int Search::Read(ResegChunk& chunk, int mode) {
  const ChunkReading reading = ReadChunk(context_, chunk, mode);
  ReadLater(reading.whole);
  return reading.confidence;
}

int Search::ReadOnce(ResegChunk& chunk) {
  return chunk.is_read ? LetterTopConfidence(chunk.letter) : Read(chunk, mode_);
}

// False when that has been done.
bool Search::ReadThoroughly(ResegChunk& chunk) {
  if (chunk.is_read_thoroughly) return false;
  Read(chunk, kFinalRun);
  return true;
}

void Search::ReadLater(ResegChunk* chunk) {
  if (chunk == nullptr || chunk->is_read) return;
  if (std::find(waiting_.begin(), waiting_.end(), chunk) == waiting_.end()) {
    waiting_.push_back(chunk);
  }
}

// False when there were none.
bool Search::ReadWaiting() {
  if (waiting_.empty()) return false;
  for (size_t i = 0; i < waiting_.size(); ++i) ReadNext(*waiting_[i]);  // more come in meanwhile
  waiting_.clear();
  return true;
}

void Search::ReadNext(ResegChunk& chunk) {
  const int confidence = Read(chunk, mode_);
  if (confidence >= std::min(context_.usual_confidence, kReadable)) ShareResult(chunk, confidence);
  if (confidence > 0 && confidence < kGoodLetter) ReadPartsOf(chunk);
}

// A good letter speaks for the chunks beside it and against those that share its ink.
void Search::ShareResult(const ResegChunk& read, int confidence) {
  for (const auto& chunk : context_.chunks) {
    if (chunk->is_read) continue;
    const int change = chunk->score * confidence / 1000;
    if (chunk->first_cut == read.last_cut || chunk->last_cut == read.first_cut) {
      chunk->score = std::min(chunk->score + change, 1000);
    } else if (chunk->first_cut < read.last_cut && chunk->last_cut > read.first_cut) {
      chunk->score = std::max(chunk->score - change, 1);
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

ResegChunk* Search::MostPromising() const {
  ResegChunk* best = nullptr;
  for (auto chunk = context_.chunks.rbegin(); chunk != context_.chunks.rend(); ++chunk) {
    if (!(*chunk)->is_read && (best == nullptr || (*chunk)->score > best->score)) {
      best = chunk->get();
    }
  }
  return best;
}

// Reads chunks, the most promising ones first, until they make a row. False when none does.
bool Search::ReadAcross() {
  for (;;) {
    ReadWaiting();
    ResegChunk* next = MostPromising();
    if (next == nullptr) return false;
    ReadNext(*next);
    if (!IsAllInkRead()) continue;
    const int farthest = FarthestReached();
    if (farthest == context_.LastCut()) break;
    for (ResegChunk* chunk : context_.Cut(farthest).starting) ReadLater(chunk);
  }
  ReadUnsure();
  ReadWaiting();
  return true;
}

bool Search::IsAllInkRead() const {
  EngineVector<bool> is_read(static_cast<size_t>(context_.LastCut()));  // up to the next cut
  for (const auto& chunk : context_.chunks) {
    if (!chunk->is_read) continue;
    std::fill(is_read.begin() + chunk->first_cut, is_read.begin() + chunk->last_cut, true);
  }
  return std::find(is_read.begin(), is_read.end(), false) == is_read.end();
}

// The last cut that chunks lead to which were read, each starting where the one before ends.
int Search::FarthestReached() const {
  int farthest = 0;
  EngineVector<bool> is_reached(context_.cuts.size());
  is_reached[0] = true;
  for (int cut = 0; cut <= context_.LastCut(); ++cut) {
    if (!is_reached[static_cast<size_t>(cut)]) continue;
    farthest = cut;
    for (const ResegChunk* next : context_.Cut(cut).starting) {
      if (next != nullptr && next->is_read) is_reached[static_cast<size_t>(next->last_cut)] = true;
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

// --- Judging rows ---

Row Search::BestRow() {
  constexpr int kRows = 3;
  const auto find = [this] {
    rows_.Build(context_, kRows);
    Row row = {rows_.Chunks(context_, 0), rows_.Last(0).average, kFullConfidence};
    for (const ResegChunk* chunk : row.chunks) {
      row.lowest = std::min(row.lowest, LetterTopConfidence(chunk->letter));
    }
    return row;
  };
  Row best = find();
  return PartPairs(best) ? find() : best;
}

// Cuts letters that touch and don't read well as one. True when there was something to cut.
bool Search::PartPairs(const Row& row) {
  bool has_parted = false;
  for (ResegChunk* chunk : row.chunks) {
    const Letter* letter = chunk->letter;
    if (chunk->is_tried_in_parts || letter == nullptr || letter->guesses == nullptr ||
        !LooksLikePair(*letter->guesses) || letter->guesses->confidence >= kGoodLetter) {
      continue;
    }
    chunk->is_tried_in_parts = true;
    // An n with a speck above it looks like "ri".
    if (HasSmallPieces(context_, *chunk) && ReadWithoutSpecks(context_, *chunk, mode_)) {
      has_parted = true;
      continue;
    }
    if (chunk->Steps() == 1 && !Split(chunk->first_cut, chunk->last_cut)) continue;
    TryParts(chunk->first_cut, chunk->last_cut, kReadable);
    has_parted = true;
  }
  return has_parted;
}

void Search::LinkLetters(const EngineVector<ResegChunk*>& chunks) {
  Letter* next = nullptr;
  for (const ResegChunk* chunk : chunks) {
    if (chunk == nullptr || chunk->letter == nullptr) continue;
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

// Up to which confidence the chunks of a row must be improved; nothing when the row will do.
std::optional<int> Search::WantedConfidence(const Row& row, int round) {
  constexpr size_t kLongWord = 5;
  int sum = context_.usual_confidence;
  for (const ResegChunk* chunk : row.chunks) sum += LetterTopConfidence(chunk->letter);
  const int mean_of = static_cast<int>(row.chunks.size()) + 1;
  int wanted = (round == 0 ? sum * 7 / 10 : sum / 2) / mean_of;
  if (row.lowest > wanted && row.average >= kGoodRow) {
    // In a word that no lexicon knows a doubtful letter may be two.
    if (row.lowest >= kDoubtful || round > 1 || LexiconKnows(row.chunks, row.average)) return {};
    wanted = kDoubtful;
  }
  const bool is_fair = row.lowest > 0 && (wanted < 350 || wanted - row.lowest < 200);
  if (is_fair && row.chunks.size() >= kLongWord && LexiconKnows(row.chunks, row.average)) return {};
  return wanted;
}

// --- Improving chunks ---

void Search::ImproveWeakest(const Row& row, int wanted) {
  constexpr int kMostChunks = 2;
  const EngineVector<ResegChunk*>& chunks = row.chunks;
  const auto confidence = [&chunks](size_t i) { return LetterTopConfidence(chunks[i]->letter); };
  size_t previous = chunks.size();
  for (int turn = 0; turn < kMostChunks; ++turn) {
    size_t weakest = chunks.size();
    for (size_t i = 0; i < chunks.size(); ++i) {
      if (i == previous || chunks[i]->is_cut_anew) continue;
      if (weakest == chunks.size() || confidence(i) < confidence(weakest)) weakest = i;
    }
    if (weakest == chunks.size() || confidence(weakest) > wanted) return;
    if (turn > 0 && confidence(weakest) > 0 && confidence(previous) == 0) return;
    previous = weakest;
    Improve(*chunks[weakest], weakest + 1 < chunks.size() ? chunks[weakest + 1] : nullptr,
            weakest > 0 ? chunks[weakest - 1] : nullptr, wanted);
  }
}

// A chunk that reads badly gets every chance, each of them once: all classifiers, its ink without
// dirt, its parts, its neighbours, and at last a new cut.
void Search::Improve(ResegChunk& chunk, const ResegChunk* left, const ResegChunk* right,
                     int wanted) {
  if (!chunk.is_read && Read(chunk, mode_) > wanted) return;
  const auto is_weak = [wanted](const ResegChunk* neighbour) {
    return neighbour != nullptr && LetterTopConfidence(neighbour->letter) <= wanted;
  };
  bool has_changed = !is_weak(left) && !is_weak(right) && ReadThoroughly(chunk);
  has_changed |= RemoveDirt(chunk);
  int best = 0;
  if (chunk.Steps() > 1) {
    if (ReadThoroughly(chunk)) best = LetterTopConfidence(chunk.letter);
    const int parts = TryPartsOnce(chunk, wanted);
    has_changed |= parts > wanted;
    best = std::max(best, parts);
  }
  if (best < kReadable) best = std::max(best, TryJoined(chunk, left, wanted));
  if (best < kReadable) best = std::max(best, TryJoined(chunk, right, wanted));
  if (best < kReadable) best = std::max(best, TryWidened(chunk, wanted));
  if (!context_.is_light && !has_changed && best < wanted && chunk.Steps() <= 2) {
    CutAnew(chunk, wanted);
  }
}

// False when the chunk has no dirt that could be removed.
bool Search::RemoveDirt(ResegChunk& chunk) {
  if (context_.is_light || chunk.is_searched_for_dirt || !HasSmallPieces(context_, chunk)) {
    return false;
  }
  if (RemoveSmallPieces(context_, chunk)) Read(chunk, mode_);
  ReadWithoutSpecks(context_, chunk, mode_);
  return true;
}

// The chunk together with its neighbour in the row.
int Search::TryJoined(const ResegChunk& chunk, const ResegChunk* neighbour, int wanted) {
  if (neighbour == nullptr) return 0;
  ResegChunk* joined = FindChunk(context_, std::min(chunk.first_cut, neighbour->first_cut),
                                 std::max(chunk.last_cut, neighbour->last_cut));
  if (joined == nullptr) return 0;
  ReadLater(joined);
  return TryPartsOnce(*joined, wanted);
}

bool Search::MayPassOver(int cut) const {
  const ResegCut& passed = context_.Cut(cut);
  return context_.broken_class >= 2 ? passed.left_x - passed.right_x < context_.letter_gap
                                    : passed.ink_rows > 0;
}

// The chunk with what lies beside it, as far as it may belong to it.
int Search::TryWidened(const ResegChunk& chunk, int wanted) {
  int first = chunk.first_cut;
  int last = chunk.last_cut;
  const auto may_grow_over = [&](int cut) {
    return context_.Columns(first, last) <= context_.MostColumns() && MayPassOver(cut);
  };
  while (first > 0 && may_grow_over(first)) --first;
  while (last < context_.LastCut() && may_grow_over(last)) ++last;
  if (first == chunk.first_cut && last == chunk.last_cut) return 0;
  ResegChunk* wide = FindChunk(context_, first, last);
  if (wide == nullptr) {
    wide = &AddChunk(context_, first, last, nullptr, context_.Columns(first, last));
    return TryPartsOnce(*wide, wanted);
  }
  const int confidence = ReadOnce(*wide);
  return std::max(confidence, TryPartsOnce(*wide, wanted));
}

int Search::TryPartsOnce(ResegChunk& chunk, int wanted) {
  if (std::exchange(chunk.is_tried_in_parts, true)) return 0;
  return TryParts(chunk.first_cut, chunk.last_cut, wanted);
}

// How well the span reads as two letters.
int Search::TryParts(int first_cut, int last_cut, int wanted) {
  constexpr int kMostSteps = 15;
  if (last_cut - first_cut > kMostSteps) return 0;
  EngineVector<int> inner;
  for (int cut = first_cut + 1; cut < last_cut; ++cut) inner.push_back(cut);
  const auto score = [&](int cut) {
    const ResegChunk* part = FindChunk(context_, first_cut, cut);
    return part != nullptr ? part->score : 0;
  };
  std::stable_sort(inner.begin(), inner.end(), [&](int a, int b) { return score(a) > score(b); });
  int best = 0;
  for (const bool goes_deeper : {false, true}) {
    if (best >= kReadable) break;
    for (const int cut : inner) {
      const int left = PartValue(FindChunk(context_, first_cut, cut), goes_deeper, wanted);
      if (left == 0 && best > wanted) continue;
      const int right = PartValue(FindChunk(context_, cut, last_cut), goes_deeper, wanted);
      best = std::max(best, std::min(left, right));
      if (best >= kGoodLetter) return best;
    }
  }
  return best;
}

int Search::PartValue(ResegChunk* part, bool goes_deeper, int wanted) {
  if (part == nullptr) return 0;
  if (goes_deeper && part->Steps() > 1 &&
      context_.Columns(part->first_cut, part->last_cut) >= context_.letter_width) {
    return TryParts(part->first_cut, part->last_cut, wanted);
  }
  return ReadOnce(*part);
}

// Cuts the wider half of a chunk that has two, or else the chunk itself.
void Search::CutAnew(ResegChunk& chunk, int wanted) {
  const int least_width =
      std::max(3 * context_.letter_width / 10, CurrentResolution().min_char_width);
  int first = chunk.first_cut;
  int last = chunk.last_cut;
  if (chunk.Steps() == 2) {
    const int middle = first + 1;
    const int left_width = context_.Columns(first, middle);
    const bool is_left = left_width > least_width && left_width > context_.Columns(middle, last);
    (is_left ? last : first) = middle;
  }
  if (context_.Columns(first, last) <= least_width || !Split(first, last)) return;
  TryParts(chunk.first_cut, chunk.last_cut, wanted);
  chunk.is_tried_in_parts = true;
}

bool Search::Split(int first_cut, int last_cut) {
  if (ResegChunk* chunk = FindChunk(context_, first_cut, last_cut)) chunk->is_cut_anew = true;
  EngineVector<ResegCut> cuts =
      ResegFindCuts(context_, context_.Cut(first_cut), context_.Cut(last_cut));
  for (ResegCut& cut : cuts) InsertCut(first_cut, std::move(cut));  // from right to left
  return !cuts.empty();
}

void Search::InsertCut(int after, ResegCut cut) {
  const int added = after + 1;
  context_.cuts.insert(context_.cuts.begin() + added, std::move(cut));
  for (const auto& chunk : context_.chunks) {
    chunk->first_cut += chunk->first_cut >= added;
    chunk->last_cut += chunk->last_cut >= added;
  }
  const int least_width = std::max(context_.letter_width / 5, CurrentResolution().min_char_width);
  const auto add = [&](int first, int last) {
    const int width = context_.Columns(first, last);
    if (width > 2 * context_.letter_width) return false;
    if (width >= least_width) ReadLater(&AddChunk(context_, first, last, nullptr, width));
    return true;
  };
  for (int first = after; first >= 0 && add(first, added); --first) {
  }
  for (int last = added + 1; last <= context_.LastCut() && add(added, last); ++last) {
  }
  IndexChunks(context_);
}

// --- The end ---

void Search::TakeBestRow() {
  constexpr int kNone = -1;
  const int most_rows = context_.broken_class + (mode_ == kFinalRun ? 8 : 4);
  rows_.Build(context_, most_rows);
  int first_valid = kNone;
  for (int row = 0; row < most_rows && rows_.Last(row).total > 0; ++row) {
    const EngineVector<ResegChunk*> chunks = rows_.Chunks(context_, row);
    const bool is_valid = std::all_of(chunks.begin(), chunks.end(), [](const ResegChunk* chunk) {
      return LetterTopConfidence(chunk->letter) > 0;
    });
    if (!is_valid) continue;
    if (first_valid == kNone) first_valid = row;
    // No word of the lexicons is worth letters that read much worse.
    if (6 * rows_.Last(row).average < 5 * rows_.Last(first_valid).average) break;
    if (LexiconKnows(chunks, rows_.Last(row).average)) {
      context_.word.flags &= ~kMatchedLexicon;
      LinkLetters(chunks);
      return;
    }
  }
  LinkLetters(rows_.Chunks(context_, std::max(first_valid, 0)));
  if (context_.word.letters != nullptr) return;

  // Nothing better was found than what there was.
  Letter* next = nullptr;
  for (auto letter = context_.letters.rbegin(); letter != context_.letters.rend(); ++letter) {
    (*letter)->next = std::exchange(next, *letter);
  }
  context_.word.letters = next;
}

// Letters that have fallen apart are closed before they are cut.
void RefineBrokenInk(ResegContext& context) {
  constexpr int kMostMerged = 2;
  if (context.broken_class < 2 || context.merged_class > kMostMerged) return;
  const bool is_inverted = ZoneGetInt(context.word.zone_id, ZoneProperty::kInversion) ==
                           static_cast<int32_t>(ZoneInversion::kWhiteOnBlack);
  if (!is_inverted) ResegRefineImage(context);
}

}  // namespace

void WordResegment(WordChunk& word, int mode) {
  if (word.blobs == nullptr || word.box.Width() < CurrentResolution().min_char_width) return;
  const std::unique_ptr<ResegContext> context = ResegContextBuild(word, mode);
  if (context == nullptr) return;
  if (mode == kLaterRun) word.flags |= kKeepLetters;
  RefineBrokenInk(*context);
  ResegCutsBuild(*context);
  ResegSeedChunks(*context);
  Search search(*context, mode);
  search.Run();
  search.TakeBestRow();
}

}  // namespace dorvane
