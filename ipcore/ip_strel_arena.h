// Structuring elements as the image library takes them, and the memory for their compiled code.
//
// Dilation and erosion could run machine code made for one element. No element is compiled: the
// three entry points for it answer kIpNotSupported, and callers then leave the element as it is.
// The arena that would hold the code is one reserved region of 2048 blocks of 256 bytes, from
// which memory is taken only as far as blocks are in use.
#ifndef DORVANE_IPCORE_IP_STREL_ARENA_H_
#define DORVANE_IPCORE_IP_STREL_ARENA_H_

#include <cstddef>
#include <cstdint>

#include "ipcore/ip_context.h"

namespace dorvane {

// What a cell asks of the pixel it lies on; any other value asks nothing.
enum IpStrelCell : uint8_t { kIpCellIgnore = 0, kIpCellHit = 1, kIpCellMiss = 2 };

struct IpStrel {
  int width = 0, height = 0;
  int origin_x = 0, origin_y = 0;  // the cell that lies on the pixel being computed
  const uint8_t* cells = nullptr;  // width x height, row by row
  const void* code = nullptr;      // compiled for the operation it is given to, or null
};

// Needed once before the first allocation, which otherwise does it. An arena that could not be
// reserved stays empty until it is released.
void StrelCodeArenaInit();
void StrelCodeArenaRelease();

// Null when no run of free blocks is long enough, and for sizes of 0 or above 127 blocks.
void* StrelCodeAlloc(size_t bytes);
// Ignores whatever is not the start of an allocation.
void StrelCodeFree(void* code);

IpStatus IpStrelCodeSize(IpContext* context, const IpStrel& element, uint32_t* size);
IpStatus IpStrelCompile(IpContext* context, const IpStrel& element, uint32_t* parameter,
                        void** code, uint32_t* size);
IpStatus IpRunStrelCode(IpContext* context, const IpStrel& element);

}  // namespace dorvane

#endif  // DORVANE_IPCORE_IP_STREL_ARENA_H_
