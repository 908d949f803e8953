// Connected components of a sequence of rows of runs: of a packed 1-bit image, or of whatever a
// row source hands over (the part of an image under a shape, the runs of a shape, white gaps).
//
// Rows are read from the top down and never again. A component is reported as soon as the first
// row without it has been read, so components come in the order of their last rows, and those
// that end on the same row in the order of their rightmost runs on it.
#ifndef DORVANE_IPCORE_IP_COMPONENTS_H_
#define DORVANE_IPCORE_IP_COMPONENTS_H_

#include <cstdint>
#include <span>

#include "ipcore/ip_context.h"
#include "ipcore/ip_function_ref.h"
#include "ipcore/ip_memory.h"
#include "ipcore/ip_row_scan.h"

namespace dorvane {

enum class IpNext { kGoOn, kStop };

enum class IpConnectivity : int {
  kFour = 0,   // runs of adjacent rows join when they share a column
  kEight = 1,  // also when they touch diagonally
};

struct IpCcRequest {
  int32_t first_row = 0;
  int32_t row_count = 0;
  int32_t least_width = 1;  // smaller components are not reported
  int32_t least_height = 1;
  IpConnectivity connectivity = IpConnectivity::kEight;
  bool with_runs = false;
};

struct IpFoundComponent {
  int32_t left, top, width, height;
  int32_t pixel_count, run_count;
  int32_t seed_column, seed_row;  // one of its pixels, not always on its first row

  // Only with runs, and only during the callback: all runs, top row first and each row from left
  // to right. Those of row top + i are runs[rows[i]] up to, without, runs[rows[i + 1]].
  std::span<const IpRun> runs;
  std::span<const uint32_t> rows;
};

// A run that its component keeps for the report.
struct IpKeptRun {
  IpKeptRun* next;
  int32_t row;
  IpRun run;
};

struct IpRunItem;

// A component while its rows are being read.
struct IpComponent {
  IpComponent* next = nullptr;
  IpComponent* parent = nullptr;  // what it was merged into while the current row was read
  int32_t left, right, top;
  const IpRunItem* last_item = nullptr;  // its rightmost run in the latest row that has one
  int32_t pixel_count = 0, run_count = 0;
  int32_t seed_column, seed_row;
  IpKeptRun* first_kept = nullptr;
  IpKeptRun* last_kept = nullptr;
  bool has_merged = false;  // with another, so its runs aren't in order
};

// One run of a row, with its component once that is known.
struct IpRunItem {
  IpRun run;
  IpComponent* component;
};

// The row that a row source fills: it adds the row's runs from left to right. When memory runs
// out, the extraction ends with kIpNoMemory by itself; the source need not look.
class IpRowRuns {
 public:
  explicit IpRowRuns(IpContext* context) : items_(context) {}

  void Add(IpRun run) {
    if (!items_.Add({run, nullptr})) complete_ = false;
  }
  void Clear() {
    items_.Clear();
    complete_ = true;
  }

 private:
  friend class IpCcExtractor;

  // Behind the last run stands one that no other reaches.
  void Close() { Add({INT32_MAX, INT32_MAX}); }
  std::span<IpRunItem> Runs() const { return {items_.begin(), items_.size() - 1}; }

  IpArray<IpRunItem> items_;
  bool complete_ = true;
};

// Called once a row, from the first row down.
using IpRowSource = IpFunctionRef<IpNext(IpRowRuns& row)>;
using IpComponentSink = IpFunctionRef<IpNext(const IpFoundComponent& component)>;

// Adds the runs of ink of a packed row that lie in `columns`, cut at both ends.
void IpEncodeRowRunItems(const uint32_t* row, IpRun columns, IpRowRuns& runs);

// The row source of a packed image: each call hands over the ink in `columns` of the next row.
struct IpRowRunIter {
  const uint32_t* row;  // the first word of the first row
  uint32_t stride;      // bytes
  IpRun columns;

  IpNext operator()(IpRowRuns& runs);
};

// Keeps its memory from one extraction to the next. It runs one at a time: a callback must not
// start another on the extractor that called it.
class IpCcExtractor {
 public:
  explicit IpCcExtractor(IpContext* context);

  // kIpStoppedByCallback when the source or the sink answered kStop; components that were still
  // open are then forgotten.
  IpStatus Extract(const IpCcRequest& request, IpRowSource source, IpComponentSink sink);

 private:
  bool ConnectRow(int32_t y, const IpCcRequest& request);
  bool KeepRun(IpComponent& component, IpRun run, int32_t y);
  void Merge(IpComponent& left, IpComponent& right);
  void ForgetMerged();
  IpStatus ReportFinished(int32_t y, const IpCcRequest& request, IpComponentSink sink);
  bool SortRuns(const IpComponent& component, int32_t height);

  IpRowRuns rows_[2];
  IpRowRuns* above_ = &rows_[0];
  IpRowRuns* current_ = &rows_[1];
  IpPool<IpComponent, 128> components_;
  IpComponent* merged_ = nullptr;  // into others, while the current row was read
  IpPool<IpKeptRun, 256> kept_runs_;
  IpArray<IpRun> runs_;  // of the component that is being reported
  IpArray<uint32_t> row_starts_;
};

// The components of the ink in `columns` of the requested rows of a packed image.
IpStatus IpCcExtractImage(IpContext* context, const uint32_t* image, uint32_t stride, IpRun columns,
                          const IpCcRequest& request, IpComponentSink sink);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_COMPONENTS_H_
