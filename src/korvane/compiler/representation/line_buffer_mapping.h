#ifndef KORVANE_COMPILER_REPRESENTATION_LINE_BUFFER_MAPPING_H_
#define KORVANE_COMPILER_REPRESENTATION_LINE_BUFFER_MAPPING_H_

#include <cstdint>
#include <limits>
#include <ostream>
#include <string>

#include "korvane/interfaces/hardware/line_buffer_address.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"

namespace korvane {

// The line buffer that stands for a buffer of a program or a pipeline: where it
// is, and how much it keeps.
struct LineBufferMapping {
  static constexpr int32_t kNone = -1;

  // Whether it has a place yet.
  bool IsAllocated() const { return address.pool_id != kNone; }
  // Whether line buffers can have slices like these.
  static bool IsSliceIdSupported(int32_t width, int32_t lsb);

  std::string line_buffer_name;
  common::hardware::LineBufferAddress address = {
      /*pool_id=*/kNone,
      /*lb_id=*/kNone,
      /*ptr_id=*/0,
      /*slice_id_width=*/0,
      /*slice_id_lsb=*/0,
      /*padding=*/{},
      /*x_abstract_min=*/std::numeric_limits<int32_t>::min(),
      /*x_abstract_max=*/std::numeric_limits<int32_t>::max(),
      /*y_abstract_min=*/std::numeric_limits<int32_t>::min(),
      /*y_abstract_max=*/std::numeric_limits<int32_t>::max()};
  common::hardware::LineBufferSize size;
  int32_t base_address = kNone;  // In its pool.
};

// Whether both are the same line buffer, whatever its name and through
// whichever read pointer.
bool IsSameLineBuffer(const LineBufferMapping& a, const LineBufferMapping& b);

// As in the text of a program:
//
//   __in[3:5:0] buffer_type: MAPPING_UNKNOWN base_address: -1
std::ostream& operator<<(std::ostream& stream,
                         const LineBufferMapping& mapping);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_LINE_BUFFER_MAPPING_H_
