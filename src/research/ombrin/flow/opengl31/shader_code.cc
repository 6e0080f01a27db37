/*
 * Gives the byte size of a data type and widens sizes of one or two extents to three, so {3, 2}
 * becomes {3, 2, 1}.
 */
#include "research/ombrin/flow/opengl31/shader_code.h"

#include "base/data_type_size.h"

namespace research::ombrin::flow::opengl {

size_t SizeOf(DataType type) {
  // Passes on the bare number, so the enum's values must agree with DataTypeSize.
  return DataTypeSize(static_cast<uint32_t>(type));
}

uint3 ExtentsOf(const Object::Size& size) {
  if (const auto* x = std::get_if<uint32_t>(&size)) return {*x, 1, 1};
  if (const auto* xy = std::get_if<uint2>(&size)) return {xy->x, xy->y, 1};
  return std::get<uint3>(size);
}

}  // namespace research::ombrin::flow::opengl
