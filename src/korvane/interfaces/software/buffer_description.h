#ifndef KORVANE_INTERFACES_SOFTWARE_BUFFER_DESCRIPTION_H_
#define KORVANE_INTERFACES_SOFTWARE_BUFFER_DESCRIPTION_H_

#include <cstdint>
#include <ostream>
#include <string>

#include "absl/functional/function_ref.h"

namespace common::software {

enum BufferLayout : int32_t {
  BUFFER_LAYOUT_LINEAR = 0,  // Row by row, plane by plane.
  BUFFER_LAYOUT_TILED = 1,   // Tiles of 4 x 4 pixels, plane by plane.
  // The tiles that the planes have in one place lie side by side.
  BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED = 2,
};

// How components share bytes.
enum BufferEncoding : int32_t {
  BUFFER_ENCODING_FLAT = 0,   // One after the other, without gaps.
  BUFFER_ENCODING_RAW10 = 1,  // The high bytes of 4 values, then all low bits.
  BUFFER_ENCODING_RAW12 = 2,  // The same with 2 values.
  BUFFER_ENCODING_RGBA1010102 = 3,
  BUFFER_ENCODING_ARGB2101010 = 4,
};

enum BufferRgbaPacking : int32_t {
  BUFFER_RGBA_PACKING_DISABLED = 0,
  BUFFER_RGBA_PACKING_RGBA = 1,
  BUFFER_RGBA_PACKING_ARGB = 2,
};

enum BufferNumericType : int32_t {
  BUFFER_NUMERIC_TYPE_VOID = 0,
  BUFFER_NUMERIC_TYPE_UINT = 1,
  BUFFER_NUMERIC_TYPE_SINT = 2,
  BUFFER_NUMERIC_TYPE_UNORM = 3,
  BUFFER_NUMERIC_TYPE_SNORM = 4,
  BUFFER_NUMERIC_TYPE_FLOAT = 5,
};

enum BufferSwizzle : int32_t {
  BUFFER_SWIZZLE_DISABLED = 0,
  BUFFER_SWIZZLE_BIG_ENDIAN = 1,
  BUFFER_SWIZZLE_16BIT_BYTE_SWAP = 2,
};

enum BufferMemorySpace : int32_t {
  BUFFER_MEMORY_SPACE_NONE = 0,
  BUFFER_MEMORY_SPACE_IPU = 1,
  BUFFER_MEMORY_SPACE_HOST = 2,
};

// An image in memory: its size, how its bytes are packed, and where they are.
//
//   BufferDescription image(1920, 1080, 3, 16);  // 3 planes of 16 bits
//   if (!image.AllocateHostMemory()) return false;
//   image.WriteComponent(x, y, 2, value);
//   image.FreeHostMemory();
//
// Components are counted over all planes. Whoever changes the size or the
// packing then calls ComputeStrides(); until then all strides are 0. A plain
// value: copies share the memory, and nobody frees it but FreeHostMemory().
// Threads must not write components that share a byte.
struct BufferDescription {
  // Copies bytes from an address, or to one. Addresses count from where
  // `base_address` does.
  using Reader =
      absl::FunctionRef<void(uint64_t address, int32_t size, uint8_t* bytes)>;
  using Writer = absl::FunctionRef<void(uint64_t address, int32_t size,
                                        const uint8_t* bytes)>;

  BufferDescription() = default;
  // One row.
  BufferDescription(int64_t width, int64_t bits_per_component);
  // One component in each plane.
  BufferDescription(int64_t width, int64_t height, int64_t planes,
                    int64_t bits_per_component);
  BufferDescription(BufferLayout layout, int64_t width, int64_t height,
                    int64_t planes, int64_t bits_per_component,
                    int64_t components_per_plane);

  void ComputeStrides();
  int64_t ComputeSize() const;  // In bytes.
  // To the end of the last pixel, which may come before that of its row.
  int64_t ComputeUsedSize() const;
  int64_t GetTotalComponents() const { return planes * components_per_plane; }
  bool AreCoordinatesInBounds(int64_t x, int64_t y, int64_t component) const;

  // Where a pixel starts, and, if it does so at a byte, its address. x must be
  // the first of a pixel group.
  int64_t GetBitOffset(int64_t x, int64_t y, int64_t plane) const;
  int64_t GetPixelAddress(int64_t x, int64_t y, int64_t plane) const {
    return base_address + GetBitOffset(x, y, plane) / 8;
  }
  // Where a component is. Not for RAW10 and RAW12, which tear it apart.
  void GetComponentBitRange(int64_t x, int64_t y, int64_t component,
                            int64_t* bit_offset, int64_t* bit_count) const;
  // The bytes that hold these bits.
  void GetByteRange(int64_t bit_offset, int64_t bit_count,
                    int64_t* byte_offset_start, int64_t* byte_count) const;

  // The same image without memory.
  BufferDescription CopyLayout() const;

  // Never sign-extended. Only reading swizzles.
  int64_t ReadComponent(int64_t x, int64_t y, int64_t component,
                        Reader reader) const;
  void WriteComponent(int64_t x, int64_t y, int64_t component, int64_t value,
                      Reader reader, Writer writer) const;
  // In host memory.
  int64_t ReadComponent(int64_t x, int64_t y, int64_t component) const;
  void WriteComponent(int64_t x, int64_t y, int64_t component,
                      int64_t value) const;

  uint8_t* GetBaseAddressAsPointer() const;
  // False if there is not that much memory.
  [[nodiscard]] bool AllocateHostMemory();
  void FreeHostMemory();

  std::string GetLayoutText() const;

  int64_t width = 1;
  int64_t height = 1;
  int64_t planes = 1;
  int64_t components_per_plane = 1;
  BufferLayout layout = BUFFER_LAYOUT_LINEAR;
  bool is_raw_packing = false;
  BufferRgbaPacking rgba_packing = BUFFER_RGBA_PACKING_DISABLED;
  BufferEncoding encoding = BUFFER_ENCODING_FLAT;
  int64_t base_address = 0;  // A pointer, if memory_space is the host's.
  int64_t bits_per_component = 16;
  BufferNumericType numeric_type = BUFFER_NUMERIC_TYPE_UNORM;

  // What ComputeStrides() sets. A group is the fewest pixels that fill bytes; a
  // row of a tiled layout is one of tiles.
  int32_t pixelgroup_size_in_pixels = 1;
  int64_t pixelgroup_stride_in_bits = 0;
  int64_t row_stride_in_bytes = 0;
  int64_t plane_stride_in_bytes = 0;

  BufferSwizzle swizzle = BUFFER_SWIZZLE_DISABLED;
  bool manually_configured = false;  // The strides must stay as they are.

  BufferMemorySpace memory_space = BUFFER_MEMORY_SPACE_NONE;
  // For memory that another process may open.
  bool shareable = false;
  int32_t share_fd = -1;
  int64_t share_offset_bytes = 0;
};

std::ostream& operator<<(std::ostream& stream, const BufferDescription& buffer);

}  // namespace common::software

#endif  // KORVANE_INTERFACES_SOFTWARE_BUFFER_DESCRIPTION_H_
