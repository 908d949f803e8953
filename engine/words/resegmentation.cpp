#include "engine/words/resegmentation.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/reading_listener.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/reseg_chunks.h"
#include "engine/words/reseg_context.h"
#include "engine/words/reseg_cuts.h"
#include "engine/words/reseg_path_table.h"
#include "engine/words/word_stages.h"
#include "engine/words/word_verification.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

constexpr int kReadable = 400;
constexpr int kDoubtful = 600;
constexpr int kGoodLetter = 700;
constexpr int kGoodPath = 470;  // what its letters must be worth on average
constexpr int kFirst = 1000;    // scores of queued work
constexpr int kSoon = 999;

// --- The search ---

class Search {
 public:
  Search(ResegContext& context, int mode) : context_(context), mode_(mode) {}

  void Run();
  void Commit();

 private:
  enum class Work { kRead, kRemovePieces, kEvaluate };
  struct Entry {
    int score;
    Work work;
    ResegChunk* chunk;  // null: the most promising one
    int number;
  };

  void Push(Work work, ResegChunk* chunk, int score);
  void PushUntested(ResegChunk* chunk) {
    if (chunk != nullptr && !chunk->is_tested) Push(Work::kRead, chunk, kFirst);
  }
  void Remove(const Entry& entry);

  void Seed();
  void SeedFrom(int first_cut);

  int Read(ResegChunk& chunk, int mode);
  int ReadOnce(ResegChunk& chunk);
  ResegChunk* MostPromising() const;
  void RunRead(const Entry& entry);
  void ShareResult(const ResegChunk& read, int confidence);
  void ReadPartsOf(const ResegChunk& chunk);
  bool CoversWord(const ResegChunk& chunk);
  void ReadUnsureAgain();

  bool PartPairs(const EngineVector<ResegChunk*>& chunks);
  bool Evaluate();  // true: the search is over
  bool LexiconKnows(const EngineVector<ResegChunk*>& chunks, int average);
  void LinkLetters(const EngineVector<ResegChunk*>& chunks);

  void Refine(const EngineVector<ResegChunk*>& chunks);
  void Improve(ResegChunk& chunk, const ResegChunk* left, const ResegChunk* right);
  bool ReadThoroughly(ResegChunk& chunk);  // false: that has been done
  bool QueueDirt(ResegChunk& chunk);
  int TryJoined(const ResegChunk& chunk, const ResegChunk* neighbour);
  int TryWidened(const ResegChunk& chunk);
  bool MayPassOver(int cut) const;
  int TryPartsOnce(ResegChunk& chunk);
  int TryParts(int first_cut, int last_cut);
  void CutAnew(ResegChunk& chunk);
  int PartValue(ResegChunk* part, bool goes_deeper);
  bool Split(int first_cut, int last_cut);
  void InsertCut(int after, ResegCut cut);

  int XSpan(int first_cut, int last_cut) const {
    return Cut(last_cut).right_x - Cut(first_cut).left_x + 1;
  }
  const ResegCut& Cut(int index) const { return context_.cuts[static_cast<size_t>(index)]; }
  int LastCut() const { return static_cast<int>(context_.cuts.size()) - 1; }
  int MostColumns() const {
    return static_cast<int>(context_.width_factor * context_.letter_width);
  }

  ResegContext& context_;
  int mode_;
  EngineVector<Entry> queue_;  // the oldest first
  int last_entry_ = 0;
  PathTable paths_;

  // Which cuts have been reached from the start by chunks that were read.
  enum class Reach : uint8_t { kNone, kCovered, kReached };
  EngineVector<Reach> reach_;
  bool is_covered_ = false;
  int passes_ = 0;
  int threshold_ = 0;
  int read_since_evaluation_ = 0;
};

void Search::Push(Work work, ResegChunk* chunk, int score) {
  for (Entry& entry : queue_) {
    if (entry.work != work || entry.chunk != chunk) continue;
    if (work == Work::kEvaluate && entry.score != score) continue;
    entry.score = std::max(entry.score, score);
    return;
  }
  queue_.push_back({score, work, chunk, ++last_entry_});
}

void Search::Remove(const Entry& entry) {
  queue_.erase(std::find_if(queue_.begin(), queue_.end(),
                            [&entry](const Entry& other) { return other.number == entry.number; }));
}

// --- Seeding ---

bool IsSureLetter(const Letter& letter) {
  return LetterTopConfidence(&letter) > kGoodLetter && !ReadsSingleStroke(&letter);
}

// A full stop or a comma, which may stand under the arm of the letter before it.
bool IsLowMark(const Letter& letter) {
  constexpr int kFairMark = 500;
  const int code = LetterTopConfidence(&letter) >= kFairMark ? letter.guesses->FirstCode() : 0;
  return code == '.' || code == ',';
}

// Whether two letters look like the parts of one.
bool MayBeOne(const Letter& letter, const Letter& next) {
  if (letter.guesses == nullptr || next.guesses == nullptr) return true;
  const int a = letter.guesses->FirstCode();
  const int b = next.guesses->FirstCode();
  if (a == '(' || b == ')') return true;
  return (a == 'n' && ReadsSingleStroke(&next)) || (a == 'i' && b == 'i') || a == kRejectedCode ||
         b == kRejectedCode || a == 0 || b == 0 || a == '\'' || b == '\'';
}

void Search::SeedFrom(int first_cut) {
  const EngineVector<Letter*>& letters = context_.letters;
  const int word_left = context_.word.box.left;
  const int first_letter = Cut(first_cut).letter;
  const int most_letters = context_.broken_class >= 2 ? 4 : 3;
  bool has_chunk = false;
  bool goes_on = false;  // past letters that are sure
  for (int cut = first_cut + 1; cut <= LastCut(); ++cut) {
    const bool ends_word = cut == LastCut();
    const int last_letter =
        ends_word ? static_cast<int>(letters.size()) - 1 : std::max(Cut(cut).letter, 0) - 1;
    Letter* last = last_letter >= 0 ? letters[static_cast<size_t>(last_letter)] : nullptr;
    if (has_chunk && !goes_on && cut != first_cut + 1 && last != nullptr && IsSureLetter(*last)) {
      return;
    }
    if (has_chunk && ends_word && first_letter != last_letter && last != nullptr &&
        IsLowMark(*last)) {
      return;
    }
    Letter* known = nullptr;
    if (first_letter != ResegCut::kNoLetter && last != nullptr) {
      if (last_letter - first_letter >= most_letters) continue;
      if (last_letter == first_letter) known = last;
    }
    const int left = first_letter != ResegCut::kNoLetter
                         ? letters[static_cast<size_t>(first_letter)]->box.left - word_left
                         : Cut(first_cut).left_x;
    const int right = last != nullptr ? last->box.right - word_left : Cut(cut).right_x;
    const int width = right - left + 1;
    if (width < 1) continue;
    if (known == nullptr) {
      if (width > MostColumns() && has_chunk) return;
      const bool is_sure = Cut(first_cut).confidence >= 900 && Cut(cut).confidence >= 900;
      if (width < 3 * context_.letter_width / 10 && !is_sure) continue;
    } else if (last_letter + 1 < static_cast<int>(letters.size())) {
      const Letter& next = *letters[static_cast<size_t>(last_letter) + 1];
      const auto reads = [](const Letter& letter, int code) {
        return letter.guesses != nullptr && letter.guesses->FirstCode() == code;
      };
      if (reads(*known, '(') && reads(next, ')') &&
          last_letter + 2 < static_cast<int>(letters.size())) {
        continue;
      }
      goes_on |= MayBeOne(*known, next);
    }
    AddChunk(context_, first_cut, cut, known, width);
    has_chunk = true;
    if (known != nullptr && IsSureLetter(*known) && !goes_on) return;
  }
}

void Search::Seed() {
  for (int cut = 0; cut < LastCut(); ++cut) SeedFrom(cut);
  IndexChunks(context_);
  reach_.assign(context_.cuts.size(), Reach::kNone);
}

void Search::Run() {
  constexpr int kMostBrokenMerged = 2;
  const bool may_refine = ZoneGetInt(context_.word.zone_id, ZoneProperty::kInversion) !=
                          static_cast<int32_t>(ZoneInversion::kWhiteOnBlack);
  if (may_refine && context_.broken_class >= 2 && context_.merged_class <= kMostBrokenMerged) {
    ResegRefineImage(context_);
  }
  ResegCutsBuild(context_);
  Seed();
  Push(Work::kRead, nullptr, 300);
  Push(Work::kEvaluate, nullptr, 1);
  while (!queue_.empty()) {
    const Entry next =
        *std::max_element(queue_.begin(), queue_.end(),
                          [](const Entry& a, const Entry& b) { return a.score < b.score; });
    switch (next.work) {
      case Work::kRead:
        RunRead(next);
        break;
      case Work::kRemovePieces:
        Remove(next);
        if (RemoveSmallPieces(context_, *next.chunk)) Read(*next.chunk, mode_);
        if (ReadWithoutSpecks(context_, *next.chunk, mode_)) ++read_since_evaluation_;
        break;
      case Work::kEvaluate:
        Remove(next);
        if (Evaluate()) return;
    }
  }
}

// --- Reading chunks ---

int Search::Read(ResegChunk& chunk, int mode) {
  ResegChunk* again = nullptr;
  const int confidence = ReadChunk(context_, chunk, mode, again);
  PushUntested(again);
  if (confidence > 0) ++read_since_evaluation_;
  return confidence;
}

int Search::ReadOnce(ResegChunk& chunk) {
  return chunk.is_tested ? LetterTopConfidence(chunk.letter) : Read(chunk, mode_);
}

ResegChunk* Search::MostPromising() const {
  ResegChunk* best = nullptr;
  for (auto chunk = context_.chunks.rbegin(); chunk != context_.chunks.rend(); ++chunk) {
    if (!(*chunk)->is_tested && (best == nullptr || (*chunk)->score > best->score)) {
      best = chunk->get();
    }
  }
  return best;
}

// A good letter speaks for the chunks beside it and against those that share its ink.
void Search::ShareResult(const ResegChunk& read, int confidence) {
  for (const auto& chunk : context_.chunks) {
    if (chunk->is_tested) continue;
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
  const int outer = std::min(Cut(chunk.first_cut).confidence, Cut(chunk.last_cut).confidence);
  if (Cut(middle).confidence < 0.6 * outer) return;
  PushUntested(FindChunk(context_, chunk.first_cut, middle));
  PushUntested(FindChunk(context_, middle, chunk.last_cut));
}

void Search::RunRead(const Entry& entry) {
  ResegChunk* chunk = entry.chunk != nullptr ? entry.chunk : MostPromising();
  if (chunk == nullptr) {
    Remove(entry);
    return;
  }
  const int confidence = Read(*chunk, mode_);
  if (confidence >= std::min(context_.usual_confidence, kReadable)) ShareResult(*chunk, confidence);
  if (confidence > 0 && confidence < kGoodLetter) ReadPartsOf(*chunk);
  if (!is_covered_) {
    if (CoversWord(*chunk)) {
      ReadUnsureAgain();
      is_covered_ = true;
      Push(Work::kEvaluate, nullptr, kSoon);
    } else if (entry.chunk == nullptr) {
      return;
    }
  }
  Remove(entry);
  if (is_covered_ && read_since_evaluation_ > 0) Push(Work::kEvaluate, nullptr, kSoon);
}

// Whether chunks that were read lead from one end of the word to the other.
bool Search::CoversWord(const ResegChunk& chunk) {
  if (reach_[0] != Reach::kReached) {
    std::fill(reach_.begin() + chunk.first_cut + 1, reach_.begin() + chunk.last_cut + 1,
              Reach::kCovered);
    if (std::find(reach_.begin() + 1, reach_.end(), Reach::kNone) != reach_.end()) return false;
    reach_[0] = Reach::kReached;
  }
  int farthest = 0;
  for (int cut = 0; cut < LastCut(); ++cut) {
    if (reach_[static_cast<size_t>(cut)] != Reach::kReached) continue;
    farthest = cut;
    for (const ResegChunk* next : Cut(cut).starting) {
      if (next != nullptr && next->is_tested) {
        reach_[static_cast<size_t>(next->last_cut)] = Reach::kReached;
      }
    }
  }
  if (reach_.back() == Reach::kReached) return true;
  for (ResegChunk* next : Cut(farthest).starting) PushUntested(next);
  return false;
}

void Search::ReadUnsureAgain() {
  if (mode_ == kFirstRun) return;
  for (size_t i = 0; i < context_.chunks.size(); ++i) {
    ResegChunk& chunk = *context_.chunks[i];
    const bool was_read =
        mode_ == kLaterRun ? chunk.tested_in_later_run : chunk.tested_in_final_run;
    if (chunk.letter != nullptr && !was_read && LetterTopConfidence(chunk.letter) < kGoodLetter) {
      Read(chunk, mode_);
    }
  }
}

// --- Judging paths ---

// Cuts letters that touch and don't read well as one. True when there was something to cut.
bool Search::PartPairs(const EngineVector<ResegChunk*>& chunks) {
  bool has_parted = false;
  for (ResegChunk* chunk : chunks) {
    const Letter* letter = chunk->letter;
    if (chunk->parts_tried || letter == nullptr || letter->guesses == nullptr ||
        !LooksLikePair(*letter->guesses) || letter->guesses->confidence >= kGoodLetter) {
      continue;
    }
    chunk->parts_tried = true;
    // An n with a speck above it looks like "ri".
    if (HasSmallPieces(context_, *chunk) && ReadWithoutSpecks(context_, *chunk, mode_)) {
      has_parted = true;
      continue;
    }
    if (chunk->Steps() == 1 && !Split(chunk->first_cut, chunk->last_cut)) continue;
    TryParts(chunk->first_cut, chunk->last_cut);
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

bool Search::Evaluate() {
  constexpr int kMostPasses = 4;
  constexpr int kMostPaths = 3;
  constexpr size_t kLongWord = 5;
  read_since_evaluation_ = 0;
  paths_.Build(context_, kMostPaths);
  EngineVector<ResegChunk*> chunks = paths_.Chunks(context_, 0);
  if (PartPairs(chunks)) {
    paths_.Build(context_, kMostPaths);
    chunks = paths_.Chunks(context_, 0);
  }
  if (chunks.empty()) return true;
  int sum = context_.usual_confidence;
  int lowest = kFullConfidence;
  for (const ResegChunk* chunk : chunks) {
    const int confidence = LetterTopConfidence(chunk->letter);
    sum += confidence;
    lowest = std::min(lowest, confidence);
  }
  const int letters = static_cast<int>(chunks.size());
  threshold_ = (passes_ == 0 ? sum * 7 / 10 : sum / 2) / (letters + 1);
  const int average = paths_.Last(0).average;
  if (lowest > threshold_ && average >= kGoodPath) {
    // In a word that no lexicon knows a doubtful letter may be two.
    if (lowest >= kDoubtful || passes_ > 1 || LexiconKnows(chunks, average)) return true;
    threshold_ = kDoubtful;
  }
  if (lowest > 0 && (threshold_ < 350 || threshold_ - lowest < 200) && chunks.size() >= kLongWord &&
      LexiconKnows(chunks, average)) {
    return true;
  }
  if (passes_ >= kMostPasses) return true;
  if (average < kGoodPath && lowest >= threshold_) {
    passes_ = kMostPasses;
    threshold_ = lowest + 1;
  }
  Refine(chunks);
  return false;
}

// --- Refining the best path ---

// A chunk that reads badly gets every chance, each of them once: all classifiers, its ink without
// dirt, its parts, its neighbours, and at last a new cut.

bool Search::ReadThoroughly(ResegChunk& chunk) {
  if (chunk.tested_in_final_run) return false;
  Read(chunk, kFinalRun);
  return true;
}

bool Search::QueueDirt(ResegChunk& chunk) {
  if (context_.is_light || chunk.pieces_checked || !HasSmallPieces(context_, chunk)) return false;
  Push(Work::kRemovePieces, &chunk, kFirst);
  return true;
}

int Search::TryPartsOnce(ResegChunk& chunk) {
  return std::exchange(chunk.parts_tried, true) ? 0 : TryParts(chunk.first_cut, chunk.last_cut);
}

// The chunk together with its neighbour on the path.
int Search::TryJoined(const ResegChunk& chunk, const ResegChunk* neighbour) {
  if (neighbour == nullptr) return 0;
  ResegChunk* joined = FindChunk(context_, std::min(chunk.first_cut, neighbour->first_cut),
                                 std::max(chunk.last_cut, neighbour->last_cut));
  if (joined == nullptr) return 0;
  PushUntested(joined);
  return TryPartsOnce(*joined);
}

bool Search::MayPassOver(int cut) const {
  const ResegCut& passed = Cut(cut);
  return context_.broken_class >= 2 ? passed.left_x - passed.right_x < context_.letter_gap
                                    : passed.ink_rows > 0;
}

// The chunk with what lies beside it, as far as it may belong to it.
int Search::TryWidened(const ResegChunk& chunk) {
  int first = chunk.first_cut;
  int last = chunk.last_cut;
  while (first > 0 && XSpan(first, last) <= MostColumns() && MayPassOver(first)) --first;
  while (last < LastCut() && XSpan(first, last) <= MostColumns() && MayPassOver(last)) ++last;
  if (first == chunk.first_cut && last == chunk.last_cut) return 0;
  ResegChunk* wide = FindChunk(context_, first, last);
  if (wide == nullptr) {
    return TryPartsOnce(AddChunk(context_, first, last, nullptr, XSpan(first, last)));
  }
  const int confidence = ReadOnce(*wide);
  return std::max(confidence, TryPartsOnce(*wide));
}

// Cuts the wider half of a chunk that has two, or else the chunk itself.
void Search::CutAnew(ResegChunk& chunk) {
  const int least_width =
      std::max(3 * context_.letter_width / 10, CurrentResolution().min_char_width);
  int first = chunk.first_cut;
  int last = chunk.last_cut;
  if (chunk.Steps() == 2) {
    const int middle = first + 1;
    const int left_width = XSpan(first, middle);
    const bool is_left = left_width > least_width && left_width > XSpan(middle, last);
    (is_left ? last : first) = middle;
  }
  if (XSpan(first, last) <= least_width || !Split(first, last)) return;
  TryParts(chunk.first_cut, chunk.last_cut);
  chunk.parts_tried = true;
}

void Search::Improve(ResegChunk& chunk, const ResegChunk* left, const ResegChunk* right) {
  if (!chunk.is_tested && Read(chunk, mode_) > threshold_) return;
  const auto is_weak = [this](const ResegChunk* neighbour) {
    return neighbour != nullptr && LetterTopConfidence(neighbour->letter) <= threshold_;
  };
  bool has_changed = !is_weak(left) && !is_weak(right) && ReadThoroughly(chunk);
  has_changed |= QueueDirt(chunk);
  int best = 0;
  if (chunk.Steps() > 1) {
    if (ReadThoroughly(chunk)) best = LetterTopConfidence(chunk.letter);
    const int parts = TryPartsOnce(chunk);
    has_changed |= parts > threshold_;
    best = std::max(best, parts);
  }
  if (best < kReadable) best = std::max(best, TryJoined(chunk, left));
  if (best < kReadable) best = std::max(best, TryJoined(chunk, right));
  if (best < kReadable) best = std::max(best, TryWidened(chunk));
  if (!context_.is_light && !has_changed && best < threshold_ && chunk.Steps() <= 2) CutAnew(chunk);
}

// Improves the two weakest chunks of a path.
void Search::Refine(const EngineVector<ResegChunk*>& chunks) {
  constexpr int kTurns = 2;
  ++passes_;
  size_t previous = chunks.size();
  for (int turn = 0; turn < kTurns; ++turn) {
    const auto confidence = [&chunks](size_t i) { return LetterTopConfidence(chunks[i]->letter); };
    size_t weakest = chunks.size();
    for (size_t i = 0; i < chunks.size(); ++i) {
      if (i == previous || chunks[i]->was_split) continue;
      if (weakest == chunks.size() || confidence(i) < confidence(weakest)) weakest = i;
    }
    if (weakest == chunks.size() || confidence(weakest) > threshold_) return;
    if (turn > 0 && confidence(weakest) > 0 && confidence(previous) == 0) return;
    previous = weakest;
    Improve(*chunks[weakest], weakest + 1 < chunks.size() ? chunks[weakest + 1] : nullptr,
            weakest > 0 ? chunks[weakest - 1] : nullptr);
  }
}

int Search::PartValue(ResegChunk* part, bool goes_deeper) {
  if (part == nullptr) return 0;
  if (goes_deeper && part->Steps() > 1 && ChunkWidth(context_, *part) >= context_.letter_width) {
    return TryParts(part->first_cut, part->last_cut);
  }
  return ReadOnce(*part);
}

// How well the span reads as two letters.
int Search::TryParts(int first_cut, int last_cut) {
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
      const int left = PartValue(FindChunk(context_, first_cut, cut), goes_deeper);
      if (left == 0 && best > threshold_) continue;
      const int right = PartValue(FindChunk(context_, cut, last_cut), goes_deeper);
      best = std::max(best, std::min(left, right));
      if (best >= kGoodLetter) return best;
    }
  }
  return best;
}

bool Search::Split(int first_cut, int last_cut) {
  if (ResegChunk* chunk = FindChunk(context_, first_cut, last_cut)) chunk->was_split = true;
  EngineVector<ResegCut> cuts = ResegFindCuts(context_, Cut(first_cut), Cut(last_cut));
  for (ResegCut& cut : cuts) InsertCut(first_cut, std::move(cut));  // from right to left
  return !cuts.empty();
}

void Search::InsertCut(int after, ResegCut cut) {
  const int added = after + 1;
  context_.cuts.insert(context_.cuts.begin() + added, std::move(cut));
  reach_.insert(reach_.begin() + added, Reach::kNone);
  for (const auto& chunk : context_.chunks) {
    chunk->first_cut += chunk->first_cut >= added;
    chunk->last_cut += chunk->last_cut >= added;
  }
  const int least_width = std::max(context_.letter_width / 5, CurrentResolution().min_char_width);
  const auto add = [&](int first, int last) {
    const int width = XSpan(first, last);
    if (width > 2 * context_.letter_width) return false;
    if (width >= least_width) {
      Push(Work::kRead, &AddChunk(context_, first, last, nullptr, width), kFirst);
    }
    return true;
  };
  for (int first = after; first >= 0 && add(first, added); --first) {
  }
  for (int last = added + 1; last <= LastCut() && add(added, last); ++last) {
  }
  IndexChunks(context_);
}

// --- The end ---

void Search::Commit() {
  constexpr int kNone = -1;
  const int most_paths = context_.broken_class + (mode_ == kFinalRun ? 8 : 4);
  paths_.Build(context_, most_paths);
  int first_valid = kNone;
  for (int path = 0; path < most_paths && paths_.Last(path).total > 0; ++path) {
    const EngineVector<ResegChunk*> chunks = paths_.Chunks(context_, path);
    const bool is_valid = std::all_of(chunks.begin(), chunks.end(), [](const ResegChunk* chunk) {
      return LetterTopConfidence(chunk->letter) > 0;
    });
    if (!is_valid) continue;
    if (first_valid == kNone) first_valid = path;
    // No word of the lexicons is worth letters that read much worse.
    if (6 * paths_.Last(path).average < 5 * paths_.Last(first_valid).average) break;
    if (LexiconKnows(chunks, paths_.Last(path).average)) {
      context_.word.flags &= ~kMatchedLexicon;
      LinkLetters(chunks);
      return;
    }
  }
  LinkLetters(paths_.Chunks(context_, std::max(first_valid, 0)));
  if (context_.word.letters != nullptr) return;

  // Nothing better was found than what there was.
  Letter* next = nullptr;
  for (auto letter = context_.letters.rbegin(); letter != context_.letters.rend(); ++letter) {
    (*letter)->next = std::exchange(next, *letter);
  }
  context_.word.letters = next;
}

}  // namespace

void WordResegment(WordChunk& word, int mode) {
  if (word.blobs == nullptr || word.box.Width() < CurrentResolution().min_char_width) return;
  const std::unique_ptr<ResegContext> context = ResegContextBuild(word, mode);
  if (context == nullptr) return;
  if (mode == kLaterRun) word.flags |= kKeepLetters;
  Search search(*context, mode);
  search.Run();
  search.Commit();
}

}  // namespace dorvane
