#ifndef KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_ADDRESS_H_
#define KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_ADDRESS_H_

#include <cstdint>
#include <ostream>

#include "korvane/base/buffer_padding.h"
#include "korvane/base/image_region.h"
#include "korvane/base/range.h"

// Where the columns and rows of an image lie in a line buffer.
//
// A line buffer is addressed by abstract coordinates. Outside the image,
// padding maps them to others. A buffer may be spread over several pools, its
// slices: the slice id is then a field in the middle of the abstract x
// coordinate, and within one slice the other bits count on without it. With
// slice_id_lsb 4 and slice_id_width 1, columns 0-15 and 32-47 are columns 0-31
// of slice 0.
namespace common::hardware {

// The way to a line buffer, for the unit that reads or writes it.
struct LineBufferAddress {
  int32_t pool_id = 0;  // Of an STP terminal, the stencil processor.
  int32_t lb_id = 0;
  int32_t ptr_id = 0;  // Read pointer.

  int32_t slice_id_width = 0;  // In bits; 0 is one slice.
  int32_t slice_id_lsb = 0;

  struct Padding {
    PaddingMethod method = PaddingMethod::DO_NOT_PAD;
    int32_t value_or_period = 0;
  } padding;

  // The image. Only the low 32 bits count.
  int64_t x_abstract_min = 0;
  int64_t x_abstract_max = 0;
  int64_t y_abstract_min = 0;
  int64_t y_abstract_max = 0;
};

// "[pool:lb:ptr]", or "[pool:lb:ptr:width:lsb]" with slices.
std::ostream& operator<<(std::ostream& stream,
                         const LineBufferAddress& address);

enum class Axis : int32_t { kX = 0, kY = 1 };

// Neighbouring buffer coordinates that lie side by side in the image.
struct AbstractCoordinateRun {
  int64_t coordinate;  // Of the first.
  bool reversed;       // They run downwards, after an odd number of mirrorings.
  int64_t length;
  int64_t repeat;  // How often the same run follows itself.
};

// What the buffer holds at a coordinate and, up to `limit` coordinates, next to
// it. `reversed` tells in which direction the caller goes on. Paddings that
// cannot be computed, as those with a period of 0, count as constant.
AbstractCoordinateRun MapBufferCoordinate(const LineBufferAddress& address,
                                          Axis axis, int64_t coordinate,
                                          bool reversed, int64_t limit);

// Outside the image, that of the nearest column.
int32_t SliceId(const LineBufferAddress& address, int64_t x);

// The coordinate within its slice. Outside the image it counts on from the
// edge.
int64_t Slice1DCoordinate(const LineBufferAddress& address, Axis axis,
                          int64_t coordinate);

// How many coordinates, at most `limit`, stay in the slice of the first.
int64_t GetRunLengthInSlice(const LineBufferAddress& address, Axis axis,
                            int64_t coordinate, bool reversed, int64_t limit);

// Where a slice is when the whole buffer is at this coordinate: within the
// slice as above, else where it goes on, less the offset.
int64_t GetSliceCoordinateForSlice(const LineBufferAddress& address, Axis axis,
                                   int64_t coordinate, int32_t slice_id,
                                   int64_t offset);

// The smallest part of a slice that holds all that a part of the buffer shows,
// padding included. Empty if the slice has no share in it.
base::Range MapBufferRangeToSlice(const LineBufferAddress& address, Axis axis,
                                  int64_t first, int64_t last,
                                  int32_t slice_id);
// The same for both axes. A region that is not valid comes back as it is.
base::ImageRegion MapBufferRegionToSlice(const LineBufferAddress& address,
                                         const base::ImageRegion& region,
                                         int32_t slice_id);

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_ADDRESS_H_
