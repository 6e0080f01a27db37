#include "research/ombrin/flow/opengl31/shader_code.h"

#include "base/data_type_size.h"

namespace research::ombrin::flow::opengl {

size_t SizeOf(DataType type) {
  return DataTypeSize(static_cast<uint32_t>(type));
}

}  // namespace research::ombrin::flow::opengl
