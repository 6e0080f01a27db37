// What aion_standin.h describes, built as a "lib_aion_buffer.so" of its own.

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES3/gl3.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "wireless/android/camera/common/lib_aion/aion_standin.h"

namespace {

using Word = uintptr_t;

constexpr Word kRgba8888 = 1;

// Makes a context current, and the caller's again. Work of the one is finished
// before the other starts.
class ScopedContext {
 public:
  ScopedContext(EGLDisplay display, EGLContext context)
      : display_(display),
        callers_display_(eglGetCurrentDisplay()),
        callers_draw_(eglGetCurrentSurface(EGL_DRAW)),
        callers_read_(eglGetCurrentSurface(EGL_READ)),
        callers_context_(eglGetCurrentContext()) {
    // glFinish needs a current context. It completes what the caller has drawn into a shared
    // texture before another context uses that texture.
    if (callers_context_ != EGL_NO_CONTEXT) glFinish();
    ok_ = eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
  }
  ~ScopedContext() {
    if (ok_) glFinish();
    // Without a current context eglGetCurrentDisplay returned EGL_NO_DISPLAY, which eglMakeCurrent
    // refuses, so the release goes through the display that the constructor switched on.
    if (callers_display_ != EGL_NO_DISPLAY) {
      eglMakeCurrent(callers_display_, callers_draw_, callers_read_,
                     callers_context_);
    } else {
      eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }
  }

  bool ok() const { return ok_; }

 private:
  const EGLDisplay display_;
  const EGLDisplay callers_display_;
  const EGLSurface callers_draw_;
  const EGLSurface callers_read_;
  const EGLContext callers_context_;
  bool ok_;
};

// A part of a block and the GL texture that copies it. The texture is reached
// through a context of its own, which shares the mapper's textures: the
// mapper's may be current on another thread.
struct NativeBuffer {
  bool Create();
  void Destroy();
  bool Upload();    // The rows that the CPU has changed.
  bool Download();  // The bytes that the GPU has changed.

  uint8_t* pixels;  // Null once the block is freed.
  int width;
  int height;
  // Distance between the starts of two rows. It may exceed width * pixel_bytes, and the padding is
  // neither compared nor copied.
  size_t stride_bytes;
  int pixel_bytes;
  GLuint texture;
  EGLDisplay display;
  EGLContext context;
  std::vector<uint8_t> synced;  // What CPU and GPU last agreed on.
};

// Needs the mapper's context current, because the new context shares textures with it, and the
// pixels, sizes and texture name filled in. A failure may leave a context or texture behind for
// Destroy to remove.
bool NativeBuffer::Create() {
  display = eglGetCurrentDisplay();
  const EGLint version[] = {EGL_CONTEXT_CLIENT_VERSION, 3, EGL_NONE};
  context = eglCreateContext(display, EGL_NO_CONFIG_KHR, eglGetCurrentContext(),
                             version);
  if (context == EGL_NO_CONTEXT) return false;
  const ScopedContext scope(display, context);
  if (!scope.ok()) return false;
  // The name does not come from glGenTextures: OpenGL ES creates a texture when an unused name is
  // first bound.
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexStorage2D(GL_TEXTURE_2D, 1, pixel_bytes == 4 ? GL_RGBA8 : GL_R8, width,
                 height);
  if (glGetError() != GL_NO_ERROR) return false;
  return Upload();
}

void NativeBuffer::Destroy() {
  {
    const ScopedContext scope(display, context);
    if (scope.ok()) glDeleteTextures(1, &texture);
  }
  eglDestroyContext(display, context);
}

bool NativeBuffer::Upload() {
  const ScopedContext scope(display, context);
  if (!scope.ok()) return false;
  glBindTexture(GL_TEXTURE_2D, texture);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // Taken before resize fills synced with zeros. Otherwise the rows of a fresh, zeroed block would
  // seem unchanged and the texture would start with undefined content.
  const bool first = synced.empty();
  synced.resize(stride_bytes * height);
  for (int y = 0; y < height; ++y) {
    uint8_t* const known = synced.data() + y * stride_bytes;
    const uint8_t* const row = pixels + y * stride_bytes;
    // A row with one changed byte is sent whole, so it also replaces what the GPU has drawn in
    // that row since they last agreed.
    if (!first && memcmp(known, row, width * pixel_bytes) == 0) continue;
    memcpy(known, row, width * pixel_bytes);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, y, width, 1,
                    pixel_bytes == 4 ? GL_RGBA : GL_RED, GL_UNSIGNED_BYTE, row);
  }
  return glGetError() == GL_NO_ERROR;
}

bool NativeBuffer::Download() {
  const ScopedContext scope(display, context);
  if (!scope.ok()) return false;
  GLuint framebuffer = 0;
  glGenFramebuffers(1, &framebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                         texture, 0);
  // Every OpenGL ES reads four channels, few read one.
  std::vector<uint8_t> rgba(size_t{4} * width * height);
  glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rgba.data());
  glDeleteFramebuffers(1, &framebuffer);
  if (glGetError() != GL_NO_ERROR) return false;
  for (int y = 0; y < height; ++y) {
    for (int i = 0; i < width * pixel_bytes; ++i) {
      // With one byte per pixel the step is 4 and picks the red channel: for width 8, y 1 and i 3
      // the index is 32 + 12 = 44. With four bytes the step is 1.
      const uint8_t seen = rgba[size_t{4} * width * y + i * (4 / pixel_bytes)];
      const size_t place = y * stride_bytes + i;
      // Bytes that the GPU left alone are not written, so a CPU change that still waits for Flush
      // survives, and a later Upload finds it.
      if (seen != synced[place]) pixels[place] = synced[place] = seen;
    }
  }
  return true;
}

std::mutex mutex;  // Guards everything below.
aion::StandinCounts counts;
Word (*image_target)();
std::map<uint8_t*, size_t> blocks;  // Start and size.
// Texture names serve as addresses, so they are unique among all contexts. They
// count down, because GL may give its own next name above the highest.
std::map<GLuint, NativeBuffer> native_buffers;
GLuint next_texture = 1 << 20;

// The block that holds an address, or end().
std::map<uint8_t*, size_t>::iterator FindBlock(const void* address) {
  auto* const byte = static_cast<uint8_t*>(const_cast<void*>(address));
  // Only the last block that starts at or before the address can hold it. With blocks of 50 bytes
  // at 100 and 200, address 149 belongs to the first and 150 to none.
  const auto next = blocks.upper_bound(byte);
  if (next == blocks.begin()) return blocks.end();
  const auto block = std::prev(next);
  return byte < block->first + block->second ? block : blocks.end();
}

std::vector<NativeBuffer*> BuffersIn(
    std::map<uint8_t*, size_t>::iterator block) {
  std::vector<NativeBuffer*> found;
  for (auto& [texture, buffer] : native_buffers) {
    if (buffer.pixels != nullptr && FindBlock(buffer.pixels) == block) {
      found.push_back(&buffer);
    }
  }
  return found;
}

// Runs the operation on each buffer in the block, wherever in the block the address points. One
// failure does not keep the others from running, and a block without buffers succeeds.
int Synchronize(const void* address, bool (NativeBuffer::*operation)()) {
  const std::lock_guard<std::mutex> lock(mutex);
  const auto block = FindBlock(address);
  if (block == blocks.end()) return -1;
  int result = 0;
  for (NativeBuffer* const buffer : BuffersIn(block)) {
    if (!(buffer->*operation)()) result = -1;
  }
  return result;
}

}  // namespace

extern "C" {

const aion::StandinCounts* AionStandinGetCounts() { return &counts; }

void AIonInit(Word (*target)(), void*, void* (*)(void*)) {
  const std::lock_guard<std::mutex> lock(mutex);
  image_target = target;
  ++counts.sessions;
}

void AIonDeinit() {
  const std::lock_guard<std::mutex> lock(mutex);
  --counts.sessions;
}

void* AIonAlloc(Word size, Word heap, Word flags, Word cached) {
  if (heap != 12 || flags != 0x2000000 || cached != 1) return nullptr;
  const std::lock_guard<std::mutex> lock(mutex);
  // calloc may return null for zero bytes, and FindBlock finds no address in an empty block.
  size = std::max<Word>(size, 1);
  void* const block = calloc(size, 1);
  if (block == nullptr) return nullptr;
  blocks[static_cast<uint8_t*>(block)] = size;
  ++counts.blocks;
  return block;
}

void AIonFree(void* block) {
  const std::lock_guard<std::mutex> lock(mutex);
  const auto found = blocks.find(static_cast<uint8_t*>(block));
  if (found == blocks.end()) abort();  // It came from elsewhere.
  // Has to come before the erase, since BuffersIn looks the block up. The buffers and their
  // textures stay until they are unmapped.
  for (NativeBuffer* const buffer : BuffersIn(found)) buffer->pixels = nullptr;
  blocks.erase(found);
  --counts.blocks;
  free(block);
}

void* AIonMapNativeImageBuffer(void* buffer, Word width, Word height,
                               Word stride, Word, Word format, Word, Word, Word,
                               Word, Word, Word, Word, Word) {
  const std::lock_guard<std::mutex> lock(mutex);
  const auto block = FindBlock(buffer);
  // The checks on width and stride also keep stride_bytes above zero for the division below.
  if (image_target() != EGL_GL_TEXTURE_2D_KHR || block == blocks.end() ||
      width == 0 || height == 0 || stride < width) {
    return nullptr;
  }
  NativeBuffer mapped = {};
  mapped.pixels = static_cast<uint8_t*>(buffer);
  mapped.width = width;
  mapped.height = height;
  mapped.pixel_bytes = format == kRgba8888 ? 4 : 1;
  mapped.stride_bytes = stride * mapped.pixel_bytes;
  mapped.texture = next_texture;
  const size_t room = block->first + block->second - mapped.pixels;
  // The last row needs its full stride too. In 512 bytes a stride of 256 bytes leaves room for 2
  // rows; from an address 256 bytes in, for 1.
  if (room / mapped.stride_bytes < height) return nullptr;
  if (!mapped.Create()) {
    // Clears up whatever Create got done. next_texture has not moved, so the next mapping tries
    // the same name.
    mapped.Destroy();
    return nullptr;
  }
  native_buffers.emplace(next_texture, std::move(mapped));
  ++counts.native_buffers;
  // The handle is the texture name, which AIonUnmapNativeImageBuffer turns back into the key of
  // the map.
  return reinterpret_cast<void*>(Word{next_texture--});
}

void AIonUnmapNativeImageBuffer(void* native_buffer) {
  const std::lock_guard<std::mutex> lock(mutex);
  const auto found = native_buffers.find(reinterpret_cast<Word>(native_buffer));
  if (found == native_buffers.end()) abort();
  found->second.Destroy();
  native_buffers.erase(found);
  --counts.native_buffers;
}

int AIonInvalidate(const void* address, Word) {
  return Synchronize(address, &NativeBuffer::Download);
}

int AIonFlush(const void* address, Word) {
  return Synchronize(address, &NativeBuffer::Upload);
}

int AIonFlushInvalidate(const void* address, Word) {
  // In rows that both sides changed the CPU wins, since Upload replaces them in the texture.
  // Download then fetches the GPU's changes to the other rows; it runs even after a failed Upload.
  const int flushed = Synchronize(address, &NativeBuffer::Upload);
  const int invalidated = Synchronize(address, &NativeBuffer::Download);
  return flushed != 0 ? flushed : invalidated;
}

// Nobody here shares memory with other processes.
int AIonGetFd(const void*) { return -1; }
void* AIonFindFromFd(int) { return nullptr; }
void* AIonImportFd(int) { return nullptr; }
void* AIonImportView(int) { return nullptr; }

}  // extern "C"
