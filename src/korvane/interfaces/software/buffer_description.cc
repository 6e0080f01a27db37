/*
 * Turns the co-ordinates of a component into bits and bytes of an image, and reads or writes it
 * there. ComputeStrides() derives the pixel group and the strides from size and encoding, and
 * sizes, offsets and accesses build on these fields. An access checks its co-ordinates, finds the
 * bytes through FindRawValue() or FindFlatValue(), and lets a reader copy them into a small array
 * on the stack; a write changes its bits there and hands the bytes to a writer. So host memory and
 * other memories share the same code. Wrong use ends the process in a CHECK, while a failed
 * allocation is reported by a return value.
 */
#include "korvane/interfaces/software/buffer_description.h"

#include <cstring>
#include <limits>
#include <new>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/bit_field.h"
#include "korvane/base/integer_math.h"

namespace common::software {
namespace {

constexpr int64_t kTileSize = 4;  // In pixels, both ways.
// The most bytes that one component may touch.
constexpr int64_t kMaxPixelSizeInBytes = 16;

// Rounds up, as a tile that is only partly inside the image still takes its full space: 10 pixels
// need 3 tiles.
int64_t CountTiles(int64_t pixels) {
  return base::CeilOfRatio(pixels, kTileSize);
}

// Counts one component per pixel, which ComputeStrides() demands of tiled layouts. With 16 bits, a
// tile has 16 * 4 * 4 / 8 = 32 bytes.
int64_t GetTileSizeInBytes(const BufferDescription& buffer) {
  return buffer.bits_per_component * kTileSize * kTileSize / 8;
}

void SetPixelGroup(int32_t pixels, int64_t bits, BufferDescription* buffer) {
  buffer->pixelgroup_size_in_pixels = pixels;
  buffer->pixelgroup_stride_in_bits = bits;
}

void ComputePixelGroup(BufferDescription* buffer) {
  switch (buffer->encoding) {
    case BUFFER_ENCODING_FLAT:
      // A flat group is a single pixel and need not end at a byte: 3 components of 10 bits give a
      // stride of 30 bits. Only whole rows are rounded up to bytes.
      return SetPixelGroup(
          1, buffer->components_per_plane * buffer->bits_per_component, buffer);
    case BUFFER_ENCODING_RAW10:
      // Four values share 5 bytes, so two components per pixel make a group of 4 / 2 = 2 pixels.
      // The lower bound also keeps the division below from dividing by zero.
      CHECK_GE(buffer->components_per_plane, 1);
      CHECK_LE(buffer->components_per_plane, 4);
      return SetPixelGroup(
          4 / static_cast<int32_t>(buffer->components_per_plane), 40, buffer);
    case BUFFER_ENCODING_RAW12:
      return SetPixelGroup(2, 24, buffer);
    case BUFFER_ENCODING_RGBA1010102:
    case BUFFER_ENCODING_ARGB2101010:
      return SetPixelGroup(1, 32, buffer);
  }
  LOG(FATAL) << "Unimplemented code " << buffer->encoding;
}

// Strides set by hand would be overwritten by ComputeStrides(), and ComputeSize() does not trust
// them for several planes or interleaved tiles. Both call this first.
void CheckNotConfiguredManually(bool manually_configured) {
  CHECK(manually_configured == false) << "This DmaBufferLayout is configured "
                                         "manually and cannot be changed!";
}

// RAW10 and RAW12 store the high 8 bits of a few values, then one byte with the
// low bits of all.
struct RawValue {
  int64_t group_offset;  // In bytes.
  int32_t group_size;
  int32_t index;  // In the group.
  int32_t low_bits;

  // The first value of a group has the lowest bits of the shared byte. In RAW10, the value with
  // index 3 finds its two bits at 2 * 3 = 6; in RAW12, index 1 means a shift by 4.
  int32_t LowBitsShift() const { return low_bits * index; }
  int32_t LowBitsMask() const { return (1 << low_bits) - 1; }
};

bool IsRaw(const BufferDescription& buffer) {
  return buffer.encoding == BUFFER_ENCODING_RAW10 ||
         buffer.encoding == BUFFER_ENCODING_RAW12;
}

// Finds the group of bytes that holds a value, and the value's place in it. RAW10 numbers the
// components along the row: with 2 per pixel, component 1 at x = 3 is value 7, so it is the last
// one of the group that starts at byte 7 / 4 * 5 = 5. The division must come first, or the offset
// would fall inside a group.
RawValue FindRawValue(const BufferDescription& buffer, int64_t x, int64_t y,
                      int64_t component) {
  const int64_t row = y * buffer.row_stride_in_bytes;
  RawValue value;
  if (buffer.encoding == BUFFER_ENCODING_RAW10) {
    CHECK(component <= 3) << buffer.GetLayoutText();
    const int64_t i = component + buffer.components_per_plane * x;
    value = {row + i / 4 * 5, 5, static_cast<int32_t>(i % 4), 2};
  } else {
    CHECK(component == 0) << buffer.GetLayoutText();
    value = {row + x / 2 * 3, 3, static_cast<int32_t>(x % 2), 4};
  }
  // Reading and writing copy the whole group even for one value, so its last byte has to be within
  // the image too.
  CHECK_LE(value.group_offset + value.group_size, buffer.ComputeSize())
      << buffer.GetLayoutText();
  return value;
}

struct BitsInBytes {
  int64_t byte_offset;
  int32_t byte_count;
  int32_t bit_offset;  // In the first byte.
  int32_t bit_count;
};

// Serves the encodings whose components lie in consecutive bits. Bits 900 to 909, for example,
// touch bytes 112 and 113 and start at bit 900 - 8 * 112 = 4 of the first.
BitsInBytes FindFlatValue(const BufferDescription& buffer, int64_t x, int64_t y,
                          int64_t component) {
  int64_t bit_offset, bit_count, byte_offset, byte_count;
  buffer.GetComponentBitRange(x, y, component, &bit_offset, &bit_count);
  buffer.GetByteRange(bit_offset, bit_count, &byte_offset, &byte_count);
  // The callers copy this many bytes into an array of kMaxPixelSizeInBytes. The limit of 32 bits
  // is there because Swizzle() takes the value, and WriteWith() hands it on, as a uint32_t.
  CHECK_LE(byte_count, kMaxPixelSizeInBytes);
  CHECK_LE(bit_count, 32);
  return {byte_offset, static_cast<int32_t>(byte_count),
          static_cast<int32_t>(bit_offset - 8 * byte_offset),
          static_cast<int32_t>(bit_count)};
}

// Called on the way out of ReadWith() only. The value stays unsigned throughout, so a negative
// number comes back as its bit pattern.
uint64_t Swizzle(const BufferDescription& buffer, uint32_t value) {
  const auto width = static_cast<int32_t>(buffer.bits_per_component);
  switch (buffer.swizzle) {
    case BUFFER_SWIZZLE_DISABLED:
      return value;
    case BUFFER_SWIZZLE_BIG_ENDIAN:
      return base::ReverseBytes(value, width);
    case BUFFER_SWIZZLE_16BIT_BYTE_SWAP:
      return base::SwapBytesIn16(value, width);
  }
  LOG(FATAL) << "Unimplemented code " << buffer.swizzle;
  return 0;
}

// Must run before an offset is computed: the later checks compare with the size of the whole
// image, and an x past the end of a row could still land inside that.
void CheckCoordinates(const BufferDescription& buffer, int64_t x, int64_t y,
                      int64_t component) {
  CHECK(buffer.AreCoordinatesInBounds(x, y, component))
      << "Co-ordinates: (" << x << "," << y << "," << component << ") "
      << buffer.GetLayoutText();
}

// Templates, so that access to host memory costs no call per component.
template <typename Reader>
int64_t ReadWith(const BufferDescription& buffer, int64_t x, int64_t y,
                 int64_t component, const Reader& reader) {
  CheckCoordinates(buffer, x, y, component);
  uint8_t bytes[kMaxPixelSizeInBytes];
  if (IsRaw(buffer)) {
    const RawValue raw = FindRawValue(buffer, x, y, component);
    reader(buffer.base_address + raw.group_offset, raw.group_size, bytes);
    // Puts the value together again from its high byte and its share of the last byte. In RAW12, a
    // high byte 0x81 at index 1 and a last byte 0xb7 give 0xb7 >> 4 & 15 = 0xb, and so 0x81b.
    const int32_t low =
        bytes[raw.group_size - 1] >> raw.LowBitsShift() & raw.LowBitsMask();
    return Swizzle(buffer, bytes[raw.index] << raw.low_bits | low);
  }
  const BitsInBytes bits = FindFlatValue(buffer, x, y, component);
  reader(buffer.base_address + bits.byte_offset, bits.byte_count, bytes);
  return Swizzle(buffer,
                 base::ExtractBits(bytes, bits.bit_offset, bits.bit_count));
}

// Reads, changes and writes back, because the bytes may also hold bits of neighbours. That is why
// writing needs a reader as well.
template <typename Reader, typename Writer>
void WriteWith(const BufferDescription& buffer, int64_t x, int64_t y,
               int64_t component, int64_t value, const Reader& reader,
               const Writer& writer) {
  CheckCoordinates(buffer, x, y, component);
  uint8_t bytes[kMaxPixelSizeInBytes];
  if (IsRaw(buffer)) {
    const RawValue raw = FindRawValue(buffer, x, y, component);
    const uint64_t address = buffer.base_address + raw.group_offset;
    reader(address, raw.group_size, bytes);
    uint8_t& low = bytes[raw.group_size - 1];
    // The high byte and the shared byte are different ones, since an index is at most group_size -
    // 2. The cast drops bits above the width of the value.
    bytes[raw.index] = static_cast<uint8_t>(value >> raw.low_bits);
    low = static_cast<uint8_t>(
        (low & ~(raw.LowBitsMask() << raw.LowBitsShift())) |
        (value & raw.LowBitsMask()) << raw.LowBitsShift());
    writer(address, raw.group_size, bytes);
    return;
  }
  const BitsInBytes bits = FindFlatValue(buffer, x, y, component);
  const int32_t bit_count = bits.bit_count;
  // Takes signed and unsigned numbers alike: with 8 bits, from -128 to 255. Both 200 and -56 are
  // stored as 0xc8, and the reader of the image has to know which was meant.
  if (value < 0) {
    CHECK(value >= -(1ll << (bit_count - 1))) << value;
  } else {
    CHECK(value < 1ll << bit_count) << value;
  }
  const uint64_t address = buffer.base_address + bits.byte_offset;
  reader(address, bits.byte_count, bytes);
  // The mask cuts a negative number down to its low bits, so that its sign does not spill into
  // neighbours. It is computed in 64 bits, as a shift by 32 would not fit an int.
  base::InsertBits(bytes, bits.bit_offset, bit_count,
                   static_cast<uint32_t>(value & ((1ll << bit_count) - 1)));
  writer(address, bits.byte_count, bytes);
}

// In host memory the address is a pointer kept as an integer. Copying with memcpy needs no
// alignment, which the bytes of a packed component may lack.
void ReadHostMemory(uint64_t address, int32_t size, uint8_t* bytes) {
  std::memcpy(bytes,
              reinterpret_cast<const void*>(static_cast<uintptr_t>(address)),
              size);
}

void WriteHostMemory(uint64_t address, int32_t size, const uint8_t* bytes) {
  std::memcpy(reinterpret_cast<void*>(static_cast<uintptr_t>(address)), bytes,
              size);
}

template <size_t N>
const char* NameOf(const char* const (&names)[N], int32_t number) {
  return number >= 0 && number < static_cast<int32_t>(N) ? names[number] : " ?";
}

}  // namespace

// The constructors with arguments compute the strides last, from members that are set by then.
// They do so for the flat encoding; whoever picks another one afterwards has to call
// ComputeStrides() again.
BufferDescription::BufferDescription(int64_t width, int64_t bits_per_component)
    : width(width), bits_per_component(bits_per_component) {
  ComputeStrides();
}

BufferDescription::BufferDescription(int64_t width, int64_t height,
                                     int64_t planes, int64_t bits_per_component)
    : width(width),
      height(height),
      planes(planes),
      bits_per_component(bits_per_component) {
  ComputeStrides();
}

BufferDescription::BufferDescription(BufferLayout layout, int64_t width,
                                     int64_t height, int64_t planes,
                                     int64_t bits_per_component,
                                     int64_t components_per_plane)
    : width(width),
      height(height),
      planes(planes),
      components_per_plane(components_per_plane),
      layout(layout),
      bits_per_component(bits_per_component) {
  ComputeStrides();
}

void BufferDescription::ComputeStrides() {
  CheckNotConfiguredManually(manually_configured);
  CHECK_GE(bits_per_component, 8);
  if (layout == BUFFER_LAYOUT_LINEAR) {
    ComputePixelGroup(this);
    // The division below would silently drop the pixels of an unfinished group: in RAW10 with one
    // component, a width of 6 would count as one group of 4.
    CHECK_EQ(width % pixelgroup_size_in_pixels, 0);
    // Rows start at a byte. Five pixels of 30 bits are 150 bits, which take 19 bytes and leave 2
    // bits unused.
    row_stride_in_bytes = base::CeilOfRatio(
        width / pixelgroup_size_in_pixels * pixelgroup_stride_in_bits, 8);
    plane_stride_in_bytes = height * row_stride_in_bytes;
    return;
  }
  // The tile arithmetic knows neither several components per pixel nor packed encodings, and whole
  // bytes per component keep its pixels at byte boundaries.
  CHECK_EQ(components_per_plane, 1);
  CHECK_EQ(encoding, BUFFER_ENCODING_FLAT);
  CHECK_EQ(bits_per_component % 8, 0);
  ComputePixelGroup(this);
  const int64_t tile_size = GetTileSizeInBytes(*this);
  if (layout == BUFFER_LAYOUT_TILED) {
    row_stride_in_bytes = CountTiles(width) * tile_size;
    plane_stride_in_bytes = CountTiles(height) * row_stride_in_bytes;
  } else {
    // Here the next plane is just one tile away, and a row of tiles runs through all planes. With
    // 10 pixels, 3 planes and 16 bits that is 3 * 3 * 32 = 288 bytes per row.
    plane_stride_in_bytes = tile_size;
    row_stride_in_bytes = CountTiles(width) * planes * tile_size;
  }
}

int64_t BufferDescription::ComputeSize() const {
  if (planes > 1 || layout == BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED) {
    CheckNotConfiguredManually(manually_configured);
  }
  // The plane stride is a single tile in this layout, so planes times stride would fall far short;
  // rows of tiles already contain the planes.
  if (layout == BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED) {
    return CountTiles(height) * row_stride_in_bytes;
  }
  return planes * plane_stride_in_bytes;
}

// Counts full strides for the planes and rows before the last, and then only what the last row
// really fills. Padding behind that row is left out, which matters when strides are wider than the
// pixels need. Interleaved tiles get their full size.
int64_t BufferDescription::ComputeUsedSize() const {
  if (layout == BUFFER_LAYOUT_TILED_PLANE_INTERLEAVED) return ComputeSize();
  const bool is_tiled = layout == BUFFER_LAYOUT_TILED;
  const int64_t row_size =
      is_tiled ? CountTiles(width) * GetTileSizeInBytes(*this)
               : base::CeilOfRatio(
                     base::CeilOfRatio(width, pixelgroup_size_in_pixels) *
                         pixelgroup_stride_in_bits,
                     8);
  return (planes - 1) * plane_stride_in_bytes +
         ((is_tiled ? CountTiles(height) : height) - 1) * row_stride_in_bytes +
         row_size;
}

bool BufferDescription::AreCoordinatesInBounds(int64_t x, int64_t y,
                                               int64_t component) const {
  return 0 <= x && x < width && 0 <= y && y < height && 0 <= component &&
         component < GetTotalComponents();
}

int64_t BufferDescription::GetBitOffset(int64_t x, int64_t y,
                                        int64_t plane) const {
  int64_t group = x;
  if (pixelgroup_size_in_pixels != 1) {  // Rare, and divisions take long.
    // Pixels inside a group have no start of their own, so x = 5 is refused where groups have 4
    // pixels.
    CHECK_EQ(x % pixelgroup_size_in_pixels, 0);
    group /= pixelgroup_size_in_pixels;
  }
  if (layout == BUFFER_LAYOUT_LINEAR) {
    return group * pixelgroup_stride_in_bits +
           8 * (y * row_stride_in_bytes + plane * plane_stride_in_bytes);
  }
  CHECK_EQ(1, components_per_plane);
  const int64_t tile_size = GetTileSizeInBytes(*this);
  // For x = 9 in plane 2 of 3, the tiled layout takes tile 2 of the row within that plane, and the
  // interleaved one takes tile 2 * 3 + 2 = 8 of the shared row.
  const int64_t tile =
      layout == BUFFER_LAYOUT_TILED
          ? plane * plane_stride_in_bytes + x / kTileSize * tile_size
          : (x / kTileSize * planes + plane) * tile_size;
  const int64_t pixel_in_tile = x % kTileSize + y % kTileSize * kTileSize;
  return 8 * (tile + y / kTileSize * row_stride_in_bytes) +
         pixel_in_tile * bits_per_component;
}

void BufferDescription::GetComponentBitRange(int64_t x, int64_t y,
                                             int64_t component,
                                             int64_t* bit_offset,
                                             int64_t* bit_count) const {
  // Component 5 with 3 per plane is the third one of plane 1. The test for 1 spares the usual case
  // a division.
  const int64_t plane =
      components_per_plane == 1 ? component : component / components_per_plane;
  const int64_t pixel = GetBitOffset(x, y, plane);
  const bool is_alpha = component == 3;
  switch (encoding) {
    case BUFFER_ENCODING_FLAT:
      *bit_offset = pixel + (component - plane * components_per_plane) *
                                bits_per_component;
      *bit_count = bits_per_component;
      return;
    // The colours take bits 0 to 29 and alpha the two above them. In the next case alpha comes
    // first, and the colours start at bits 2, 12 and 22.
    case BUFFER_ENCODING_RGBA1010102:
      *bit_offset = pixel + 10 * component;
      *bit_count = is_alpha ? 2 : 10;
      return;
    case BUFFER_ENCODING_ARGB2101010:
      *bit_offset = is_alpha ? pixel : pixel + 10 * component + 2;
      *bit_count = is_alpha ? 2 : 10;
      return;
    // These have no single range of bits. ReadWith() and WriteWith() branch off to FindRawValue()
    // before they would get here.
    case BUFFER_ENCODING_RAW10:
    case BUFFER_ENCODING_RAW12:
      break;
  }
  LOG(FATAL) << "Unimplemented code " << encoding;
}

void BufferDescription::GetByteRange(int64_t bit_offset, int64_t bit_count,
                                     int64_t* byte_offset_start,
                                     int64_t* byte_count) const {
  *byte_offset_start = bit_offset / 8;
  *byte_count = (bit_offset + bit_count - 1) / 8 - *byte_offset_start + 1;
  CHECK_LE(*byte_offset_start + *byte_count, ComputeSize());
}

// Strides, swizzle and the fields for sharing stay as they are. The cleared address and memory
// space are what AllocateHostMemory() expects, so the copy can get memory of its own.
BufferDescription BufferDescription::CopyLayout() const {
  BufferDescription copy = *this;
  copy.base_address = 0;
  copy.memory_space = BUFFER_MEMORY_SPACE_NONE;
  return copy;
}

// The memory space is not looked at: the reader gets base_address plus the offset and has to know
// what that address means.
int64_t BufferDescription::ReadComponent(int64_t x, int64_t y,
                                         int64_t component,
                                         Reader reader) const {
  return ReadWith(*this, x, y, component, reader);
}

void BufferDescription::WriteComponent(int64_t x, int64_t y, int64_t component,
                                       int64_t value, Reader reader,
                                       Writer writer) const {
  WriteWith(*this, x, y, component, value, reader, writer);
}

int64_t BufferDescription::ReadComponent(int64_t x, int64_t y,
                                         int64_t component) const {
  // Without a reader, base_address is used as a pointer, which it is only in this memory space.
  CHECK_EQ(memory_space, BUFFER_MEMORY_SPACE_HOST);
  return ReadWith(*this, x, y, component, ReadHostMemory);
}

void BufferDescription::WriteComponent(int64_t x, int64_t y, int64_t component,
                                       int64_t value) const {
  CHECK_EQ(memory_space, BUFFER_MEMORY_SPACE_HOST);
  WriteWith(*this, x, y, component, value, ReadHostMemory, WriteHostMemory);
}

uint8_t* BufferDescription::GetBaseAddressAsPointer() const {
  return reinterpret_cast<uint8_t*>(static_cast<uintptr_t>(base_address));
}

bool BufferDescription::AllocateHostMemory() {
  CHECK_EQ(BUFFER_MEMORY_SPACE_NONE, memory_space);
  CHECK(!GetBaseAddressAsPointer());
  // Still 0 if ComputeStrides() has not run, and then the size would mean nothing. The checks
  // above keep an earlier address from being overwritten and its memory lost.
  CHECK_NE(pixelgroup_stride_in_bits, 0);
  const int64_t size = ComputeSize();
  CHECK_GT(size, 0);
  if (size > std::numeric_limits<ptrdiff_t>::max()) return false;
  // Returns null instead of throwing. The bytes are not initialised. The fields change only after
  // success, so a failed call leaves the description as it was.
  auto* const memory = new (std::nothrow) uint8_t[static_cast<size_t>(size)];
  if (memory == nullptr) return false;
  memory_space = BUFFER_MEMORY_SPACE_HOST;
  base_address = static_cast<int64_t>(reinterpret_cast<uintptr_t>(memory));
  VLOG(3) << "AllocateHostMemory " << size << " @ "
          << static_cast<void*>(memory);
  return true;
}

// The memory must come from AllocateHostMemory(), as it is released with delete[]; an image that
// points into somebody else's bytes must not get here. Resetting the fields makes a second call
// fail its check and allows a new allocation, but copies keep the old address.
void BufferDescription::FreeHostMemory() {
  VLOG(3) << "FreeHostMemory @ "
          << static_cast<void*>(GetBaseAddressAsPointer());
  CHECK_EQ(BUFFER_MEMORY_SPACE_HOST, memory_space);
  CHECK(GetBaseAddressAsPointer() != nullptr);
  delete[] GetBaseAddressAsPointer();
  memory_space = BUFFER_MEMORY_SPACE_NONE;
  base_address = 0;
}

std::string BufferDescription::GetLayoutText() const {
  // Indexed by the values of the enums, so the order must match theirs. NameOf() prints a question
  // mark for other numbers, which matters because failing checks print this text too.
  constexpr const char* kLayouts[] = {" LINEAR", " TILED",
                                      " TILED_PLANE_INTERLEAVED"};
  constexpr const char* kNumericTypes[] = {" VOID",  " UINT",  " SINT",
                                           " UNORM", " SNORM", " FLOAT"};
  constexpr const char* kEncodings[] = {" FLAT", " RAW10", " RAW12",
                                        " RGBA1010102", " ARGB2101010"};
  return absl::StrCat(
      absl::StrFormat("dim:%d/%d/%d/%d bits:%d/%d/%d/%d", width, height, planes,
                      components_per_plane, bits_per_component,
                      pixelgroup_stride_in_bits, row_stride_in_bytes,
                      plane_stride_in_bytes),
      NameOf(kLayouts, layout), NameOf(kNumericTypes, numeric_type),
      NameOf(kEncodings, encoding), " @ 0x", absl::Hex(base_address));
}

std::ostream& operator<<(std::ostream& stream,
                         const BufferDescription& buffer) {
  stream << buffer.GetLayoutText();
  switch (buffer.memory_space) {
    case BUFFER_MEMORY_SPACE_HOST:
      return stream << " HOST (0x"
                    << absl::StrCat(absl::Hex(buffer.base_address)) << " ) ";
    case BUFFER_MEMORY_SPACE_IPU:
      return stream << " IPU (" << buffer.base_address << ")";
    case BUFFER_MEMORY_SPACE_NONE:
      break;
  }
  return stream << " none (+" << buffer.base_address << ")";
}

}  // namespace common::software
