/*
 * Compares and prints the records of where a line buffer lies and how large it is, and checks
 * slice ids against their limits.
 */
#include "korvane/compiler/representation/line_buffer_mapping.h"

namespace korvane {

bool LineBufferMapping::IsSliceIdSupported(int32_t width, int32_t lsb) {
  // What fits into the registers.
  return width >= 0 && width < 4 && lsb >= 0 && lsb < 16;
}

// The abstract ranges of x and y are left out too. Two mappings without a place yet can be equal.
bool IsSameLineBuffer(const LineBufferMapping& a, const LineBufferMapping& b) {
  return a.address.pool_id == b.address.pool_id &&
         a.address.lb_id == b.address.lb_id &&
         a.address.slice_id_width == b.address.slice_id_width &&
         a.address.slice_id_lsb == b.address.slice_id_lsb && a.size == b.size &&
         a.base_address == b.base_address;
}

std::ostream& operator<<(std::ostream& stream,
                         const LineBufferMapping& mapping) {
  return stream << mapping.line_buffer_name << mapping.address << mapping.size
                << " base_address: " << mapping.base_address;
}

}  // namespace korvane
