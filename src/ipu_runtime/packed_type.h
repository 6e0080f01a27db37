#ifndef IPU_RUNTIME_PACKED_TYPE_H_
#define IPU_RUNTIME_PACKED_TYPE_H_

#include <cstdint>

namespace ipu_runtime {

// How pixels of an odd number of bits lie in a buffer whose elements have 8 or
// 16: one behind the other, without gaps. 0 is for pixels that are elements.
struct PackedType {
  int32_t bits;
  // So many fill bytes. Crops begin with a group.
  int32_t group_size;
};

// Null for 0 and types that do not exist.
const PackedType* FindPackedType(int32_t packed_type);

// How many elements a row of pixels takes.
uint32_t GetPackedExtent(uint32_t width, uint32_t element_bits,
                         const PackedType& type);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PACKED_TYPE_H_
