#ifndef WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_H_

#include <cstddef>
#include <cstdint>

// ION memory, which the CPU, the GPU and the camera hardware share:
//
//   aion::Init();
//   void* const pixels = aion::Alloc(stride * height);
//   const uint32_t texture = aion::MapTexture2D(pixels, width, height, stride,
//                                               height, format, size, false);
//   ...                           // The GPU draws into the texture.
//   aion::Invalidate(pixels);     // Now the CPU may read.
//   aion::UnmapTexture2D(texture);
//   aion::Free(pixels);
//   aion::Deinit();
//
// The phone's "lib_aion_buffer.so" does the work. Without it, or before Init,
// memory comes from the heap, and whatever a heap cannot do logs an error and
// returns 0. Any thread may call; textures belong to the EGL context that is
// current on the calling thread.
namespace aion {

// Opens the phone's library: 0, or -1 if that failed. Either way a Deinit must
// follow, because every call counts.
int Init();

// The last one deletes the textures that are still mapped and closes the
// library, which stays open, and at work, until its last block is freed. Always
// 0.
int Deinit();

// Null if there is no memory.
void* Alloc(size_t size);
// Deletes the textures that still show the block, whatever their context.
void Free(void* block);

// Before the CPU reads what other hardware wrote. These three take any address
// in a block, also of the host's blocks, and return what the phone's library
// says.
int Invalidate(const void* address);
// After the CPU wrote what other hardware will read.
int Flush(const void* address);
int FlushInvalidate(const void* address);

// Makes a block the memory of a GL texture. The stride is in pixels, and the
// GPU wants it to be a multiple of 64; the scanline is the number of rows that
// the first plane has room for; the size is in bytes. Returns 0 on failure.
uint32_t MapTexture2D(void* buffer, uint32_t width, uint32_t height,
                      uint32_t stride, uint32_t scanline, uint32_t hal_format,
                      size_t size, bool protected_content);
// Wants the context in which the texture was mapped.
void UnmapTexture2D(uint32_t texture);

// The image behind such a texture: what EGL takes as a native buffer, or null.
void* MapNativeImageBuffer(void* buffer, uint32_t width, uint32_t height,
                           uint32_t stride, uint32_t scanline,
                           uint32_t hal_format, size_t size);
void UnmapNativeImageBuffer(void* native_buffer);

// The next multiple of 64, for rows that the GPU can use.
constexpr size_t AlignTo64(size_t value) { return (value + 63) / 64 * 64; }

}  // namespace aion

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_LIB_AION_AION_H_
