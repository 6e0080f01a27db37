/*
 * Describes the packed pixel types and computes how many buffer elements a packed row takes.
 */
#include "ipu_runtime/packed_type.h"

namespace ipu_runtime {
namespace {

// From type 1 on. They differ in how images are transferred.
constexpr PackedType kPackedTypes[] = {
    {10, 4}, {12, 2}, {14, 4}, {10, 4}, {10, 1}};

}  // namespace

const PackedType* FindPackedType(int32_t packed_type) {
  return packed_type >= 1 && packed_type <= 5 ? &kPackedTypes[packed_type - 1]
                                              : nullptr;
}

uint32_t GetPackedExtent(uint32_t width, uint32_t element_bits,
                         const PackedType& type) {
  const auto group_size = static_cast<uint32_t>(type.group_size);
  // Whole groups first, then whole elements: 641 pixels of type 1 become 644, thus 6440 bits or
  // 805 elements of 8 bits.
  const uint32_t pixels = (width + group_size - 1) / group_size * group_size;
  const auto bits = static_cast<uint32_t>(type.bits);
  return (pixels * bits + element_bits - 1) / element_bits;
}

}  // namespace ipu_runtime
