#include "korvane/compiler/representation/line_buffer_mapping.h"

namespace korvane {

std::ostream& operator<<(std::ostream& stream,
                         const LineBufferMapping& mapping) {
  return stream << mapping.line_buffer_name << mapping.address << mapping.size
                << " base_address: " << mapping.base_address;
}

}  // namespace korvane
