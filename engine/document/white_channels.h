// White channels: the space between the columns of a table, followed from line to line.
//
// A scan goes down a zone line by line. Each white run that may be a tab opens a channel, which
// goes on as long as the next line has white there, or begins to the right of it, or ends to the
// left.
#ifndef DORVANE_ENGINE_DOCUMENT_WHITE_CHANNELS_H_
#define DORVANE_ENGINE_DOCUMENT_WHITE_CHANNELS_H_

#include <cstdint>

#include "engine/document/document_queries.h"

namespace dorvane {

struct WhiteChannel {
  int32_t Across() const { return right - left; }

  int32_t left = 0;
  int32_t right = 0;
  DocLine* first_line = nullptr;
  DocLine* last_line = nullptr;
  uint16_t tab_flags = 0;  // TabFlag, of the white runs it goes through
  uint8_t leader = 0;
  uint8_t second_leader = 0;
  bool is_margin = false;  // it began beside a line, not within one

  // What block building makes of it for the lines of a block.
  bool is_used = false;
  DocSpan fitted;
  const DocLine* kept_first = nullptr;
  const DocLine* kept_last = nullptr;
  int32_t longest_run = 0;  // of lines that have white there
};
using ChannelList = EngineVector<WhiteChannel>;  // by their left edge

void ChannelKeep(const WhiteChannel& channel, ChannelList& list);

enum class ChannelSpacing {
  kIgnored,
  kWatched,  // a scan ends where the distance of the lines changes
};

struct ChannelScanResult {
  bool HasFound() const { return !channels.empty(); }

  DocLine* first_line = nullptr;
  DocLine* last_line = nullptr;
  ChannelList channels;
};

// The next channels from a line on. Without any, the result is empty.
ChannelScanResult ChannelScan(DocLine& start, ChannelSpacing spacing);

// The white run of a line that spans a channel; null for none.
struct SpanningWhite {
  WhiteMarkup* white = nullptr;
  bool passes_label = false;  // it, or one before it, has kLabelOrChannel
};
SpanningWhite ChannelWhiteAt(DocSpan channel, const DocLine& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_WHITE_CHANNELS_H_
