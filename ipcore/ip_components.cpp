#include "ipcore/ip_components.h"

#include <algorithm>
#include <utility>

namespace dorvane {
namespace {

IpComponent* Root(IpComponent* component) {
  while (component->parent != nullptr) component = component->parent;
  return component;
}

}  // namespace

void IpEncodeRowRunItems(const uint32_t* row, IpRun columns, IpRowRuns& runs) {
  IpVisitRuns(row, columns, true, [&](IpRun run) { runs.Add(run); });
}

IpNext IpRowRunIter::operator()(IpRowRuns& runs) {
  IpEncodeRowRunItems(row, columns, runs);
  row += stride / 4;
  return IpNext::kGoOn;
}

IpCcExtractor::IpCcExtractor(IpContext* context)
    : rows_{IpRowRuns(context), IpRowRuns(context)},
      components_(context),
      kept_runs_(context),
      runs_(context),
      row_starts_(context) {}

// Only two rows of runs exist at a time. The runs of the row above point straight at their
// components; reading a row connects its runs to them, merges components that a run joins, and
// shows which components have come to their end. Merged components live on until the row is done,
// as other runs may still point at them.
IpStatus IpCcExtractor::Extract(const IpCcRequest& request, IpRowSource source,
                                IpComponentSink sink) {
  if (request.connectivity != IpConnectivity::kFour &&
      request.connectivity != IpConnectivity::kEight) {
    return kIpBadArgument;
  }
  components_.Reset();
  kept_runs_.Reset();
  merged_ = nullptr;
  current_->Clear();
  current_->Close();
  if (!current_->complete_) return kIpNoMemory;
  // One row more than there are: an empty one, which closes what is still open.
  for (int32_t i = 0; i <= request.row_count; ++i) {
    std::swap(above_, current_);
    current_->Clear();
    if (i < request.row_count && source(*current_) == IpNext::kStop) return kIpStoppedByCallback;
    current_->Close();
    const int32_t y = request.first_row + i;
    if (!current_->complete_ || !ConnectRow(y, request)) return kIpNoMemory;
    const IpStatus status = ReportFinished(y, request, sink);
    if (status != kIpOk) return status;
    ForgetMerged();
  }
  return kIpOk;
}

bool IpCcExtractor::ConnectRow(int32_t y, const IpCcRequest& request) {
  const int32_t reach = request.connectivity == IpConnectivity::kEight ? 1 : 0;
  const bool with_runs = request.with_runs;
  const IpRunItem* above = above_->items_.begin();
  for (IpRunItem& item : current_->Runs()) {
    const IpRun run = item.run;
    while (above->run.last < run.first - reach) ++above;
    IpComponent* component;
    if (above->run.first <= run.last + reach) {
      component = Root(above->component);
      // The last run that it touches may reach the next one as well.
      for (; above[1].run.first <= run.last + reach; ++above) {
        IpComponent* const touched = Root(above[1].component);
        if (component != touched) Merge(*component, *touched);
      }
    } else {
      component = components_.Get();
      if (component == nullptr) return false;
      *component = {
          .left = run.first, .right = run.last, .top = y, .seed_column = run.first, .seed_row = y};
    }
    item.component = component;
    component->left = std::min(component->left, run.first);
    component->right = std::max(component->right, run.last);
    component->last_item = &item;
    component->pixel_count += run.Length();
    ++component->run_count;
    if (with_runs && !KeepRun(*component, run, y)) return false;
  }
  return true;
}

inline bool IpCcExtractor::KeepRun(IpComponent& component, IpRun run, int32_t y) {
  IpKeptRun* kept = kept_runs_.Get();
  if (kept == nullptr) return false;
  *kept = {nullptr, y, run};
  (component.first_kept == nullptr ? component.first_kept : component.last_kept->next) = kept;
  component.last_kept = kept;
  return true;
}

void IpCcExtractor::Merge(IpComponent& left, IpComponent& right) {
  left.left = std::min(left.left, right.left);
  left.right = std::max(left.right, right.right);
  left.top = std::min(left.top, right.top);
  left.pixel_count += right.pixel_count;
  left.run_count += right.run_count;
  if (right.first_kept != nullptr) {
    left.last_kept->next = right.first_kept;
    left.last_kept = right.last_kept;
  }
  left.has_merged = true;
  right.parent = &left;
  right.last_item = nullptr;  // not finished
  right.next = merged_;
  merged_ = &right;
}

void IpCcExtractor::ForgetMerged() {
  if (merged_ == nullptr) return;
  for (IpRunItem& item : current_->Runs()) item.component = Root(item.component);
  while (merged_ != nullptr) components_.Put(std::exchange(merged_, merged_->next));
}

// Reports the components of the row above that have no run in row y.
IpStatus IpCcExtractor::ReportFinished(int32_t y, const IpCcRequest& request,
                                       IpComponentSink sink) {
  for (const IpRunItem& item : above_->Runs()) {
    IpComponent* component = item.component;
    if (component->last_item != &item) continue;
    const int32_t width = component->right - component->left + 1;
    const int32_t height = y - component->top;
    if (width >= request.least_width && height >= request.least_height) {
      if (request.with_runs && !SortRuns(*component, height)) return kIpNoMemory;
      const IpFoundComponent found{component->left,
                                   component->top,
                                   width,
                                   height,
                                   component->pixel_count,
                                   component->run_count,
                                   component->seed_column,
                                   component->seed_row,
                                   {runs_.begin(), runs_.end()},
                                   {row_starts_.begin(), row_starts_.end()}};
      if (sink(found) == IpNext::kStop) return kIpStoppedByCallback;
    }
    if (request.with_runs) kept_runs_.PutChain(component->first_kept, component->last_kept);
    components_.Put(component);
  }
  return kIpOk;
}

// Merging has only strung the runs together; here they are dealt out to their rows.
bool IpCcExtractor::SortRuns(const IpComponent& component, int32_t height) {
  const auto rows = static_cast<size_t>(height);
  if (!runs_.Resize(static_cast<size_t>(component.run_count)) ||
      !row_starts_.ResizeZeroed(rows + 2)) {
    return false;
  }
  // Counted two places further on, the starts end up in place when each has moved past its row.
  for (const IpKeptRun* kept = component.first_kept; kept != nullptr; kept = kept->next) {
    ++row_starts_[static_cast<size_t>(kept->row - component.top) + 2];
  }
  for (size_t i = 2; i < rows + 2; ++i) row_starts_[i] += row_starts_[i - 1];
  for (const IpKeptRun* kept = component.first_kept; kept != nullptr; kept = kept->next) {
    runs_[row_starts_[static_cast<size_t>(kept->row - component.top) + 1]++] = kept->run;
  }
  row_starts_.Truncate(rows + 1);
  if (!component.has_merged) return true;

  const auto by_column = [](IpRun a, IpRun b) { return a.first < b.first; };
  for (size_t i = 0; i < rows; ++i) {
    IpRun* const first = &runs_[row_starts_[i]];
    IpRun* const end = runs_.begin() + row_starts_[i + 1];
    if (!std::is_sorted(first, end, by_column)) std::sort(first, end, by_column);
  }
  return true;
}

IpStatus IpCcExtractImage(IpContext* context, const uint32_t* image, uint32_t stride, IpRun columns,
                          const IpCcRequest& request, IpComponentSink sink) {
  if (image == nullptr || request.first_row < 0 || columns.first < 0 ||
      columns.last / 32 >= static_cast<int64_t>(stride / 4)) {
    return kIpBadArgument;
  }
  IpCcExtractor extractor(context);
  IpRowRunIter rows{image + size_t{stride / 4} * static_cast<size_t>(request.first_row), stride,
                    columns};
  return extractor.Extract(request, rows, sink);
}

}  // namespace dorvane
