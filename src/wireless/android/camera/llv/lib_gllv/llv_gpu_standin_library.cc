// What llv_gpu_standin.h describes, built as a "libzenv_llv_gpu.so" of its own.

#include <cstdint>
#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

using wireless_android_camera::llv::LlvGpuArgument;
using wireless_android_camera::llv::LlvGpuDevice;

extern "C" {

// LlvGpuStandin finds this and the next variable by name with dlsym, so a new name here needs the
// same change there.
std::vector<std::string> llv_gpu_standin_calls;
// Set right after the library is opened and cleared before it is closed. While it is empty, calls
// are only logged and buffers come from the heap.
LlvGpuDevice llv_gpu_standin_device;

}  // extern "C"

namespace {

// Takes the Buffer arguments and writes them in decimal, so that address 1 appears as "1".
// Streaming the pointer itself would leave its form to the standard library, often "0x1".
void Print(std::ostream& out, const void* address) {
  out << reinterpret_cast<uintptr_t>(address);
}
// Uses the stream's default format, in which a float of 5 appears as "5", just like an integer.
template <typename Number>
void Print(std::ostream& out, Number number) {
  out << number;
}

// The number of an address is 0. The emulator relies on it when it reads the last argument of a
// call as a number.
LlvGpuArgument ToArgument(const void* address) {
  return {const_cast<void*>(address), 0};
}
// A double holds each int32_t and each float exactly, so one type serves all numbers.
LlvGpuArgument ToArgument(double number) { return {nullptr, number}; }

// Logs a call and passes it to the device, if there is one. Record("GLlvGaussUp", source, 2,
// destination, 4) with addresses 1 and 3 logs "GLlvGaussUp 1 2 3 4". The entry is added before the
// device runs. The result is an intptr_t because it may be an address; the steps narrow it to
// int32_t. The list has no lock, so calls must not overlap.
template <typename... Arguments>
intptr_t Record(const char* name, Arguments... arguments) {
  std::ostringstream call;
  call << name;
  ((call << ' ', Print(call, arguments)), ...);
  llv_gpu_standin_calls.push_back(call.str());
  if (llv_gpu_standin_device) {
    return llv_gpu_standin_device(name, {ToArgument(arguments)...});
  }
  return 5;  // No step of the real library would succeed with it.
}

// With a device, `result` is the address it returned. Without one, it is the 5 from Record, which
// is dropped in favour of the heap.
void* Allocate(intptr_t result, int32_t size) {
  return llv_gpu_standin_device ? reinterpret_cast<void*>(result)
                                : std::malloc(size);
}

using Buffer = const void*;

}  // namespace

extern "C" {

void GLlvInit() { Record("GLlvInit"); }
void GLlvDeinit() { Record("GLlvDeinit"); }
void GLlvResetBufferPool() { Record("GLlvResetBufferPool"); }

// Record is an argument of Allocate, so the call is logged before any heap memory is taken. The
// device finds the size, width, height and stride at positions 0, 1, 2 and 4.
void* GLlvMemAlloc(int32_t size, int32_t width, int32_t height, int32_t format,
                   int32_t stride, int32_t scanline) {
  return Allocate(
      Record("GLlvMemAlloc", size, width, height, format, stride, scanline),
      size);
}
void* GLlvGpuMemAlloc(int32_t size, int32_t width, int32_t height,
                      int32_t format, int32_t stride, int32_t scanline) {
  return Allocate(
      Record("GLlvGpuMemAlloc", size, width, height, format, stride, scanline),
      size);
}
// Frees only what malloc gave. A device owns its buffers and lets go of them inside Record, so a
// free here would release them twice.
void GLlvMemFree(void* buffer) {
  Record("GLlvMemFree", buffer);
  if (!llv_gpu_standin_device) std::free(buffer);
}
// Not logged, so asking for a layout leaves no trace in TakeCalls. A width of 100 has to become a
// stride of 128.
int32_t GLlvGetStrideAlign() { return 64; }

int32_t GLlvInvalidate(Buffer buffer) {
  return Record("GLlvInvalidate", buffer);
}
int32_t GLlvFlush(Buffer buffer) { return Record("GLlvFlush", buffer); }
int32_t GLlvFlushInvalidate(Buffer buffer) {
  return Record("GLlvFlushInvalidate", buffer);
}
#ifndef WITHOUT_WAIT_FINISH
// Built without this function, the library lacks the symbol, which lets a test see how the loader
// refuses it.
void GLlvWaitFinish() { Record("GLlvWaitFinish"); }
#endif

// Here and in the other steps with a no_wait, it has to stay the last argument: the emulator looks
// for it there and puts the step off unless it is 0.
int32_t GLlvGaussUp(Buffer source, int32_t kernel, Buffer destination,
                    int32_t no_wait) {
  return Record("GLlvGaussUp", source, kernel, destination, no_wait);
}
int32_t GLlvLaplaceDown(Buffer fine, Buffer coarse, int32_t use_3x3,
                        Buffer laplace, int32_t no_wait) {
  return Record("GLlvLaplaceDown", fine, coarse, use_3x3, laplace, no_wait);
}
int32_t GLlvPyramidDown(Buffer coarse, Buffer laplace, int32_t use_3x3,
                        Buffer fine, int32_t no_wait) {
  return Record("GLlvPyramidDown", coarse, laplace, use_3x3, fine, no_wait);
}

// The emulator reads these by position: speedup is 6, level 12 and output 13. A changed order has
// to change there too.
int32_t GLlvProfiledLaplaceWienerFilter(
    Buffer current, Buffer previous, Buffer alignment, Buffer noise,
    float noise_factor, float contrast_boost, int32_t speedup, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty, float weight,
    int32_t level, Buffer output, int32_t no_wait) {
  return Record("GLlvProfiledLaplaceWienerFilter", current, previous, alignment,
                noise, noise_factor, contrast_boost, speedup, min_tx, min_ty,
                extent_tx, extent_ty, weight, level, output, no_wait);
}
// Without a contrast boost and a speedup, the arguments after noise_factor move up: min_tx is 5
// here rather than 7, and output 11 rather than 13.
int32_t GLlvProfiledGaussWienerFilter(Buffer current, Buffer previous,
                                      Buffer alignment, Buffer noise,
                                      float noise_factor, int32_t min_tx,
                                      int32_t min_ty, int32_t extent_tx,
                                      int32_t extent_ty, float weight,
                                      int32_t level, Buffer output,
                                      int32_t no_wait) {
  return Record("GLlvProfiledGaussWienerFilter", current, previous, alignment,
                noise, noise_factor, min_tx, min_ty, extent_tx, extent_ty,
                weight, level, output, no_wait);
}
#ifndef WITHOUT_UV_FILTER
// The emulator writes the same pixels to `denoised` and `output`. It treats `zero` like a no_wait,
// so any other number would put the step off.
int32_t GLlvProfiledUVWienerFilter(Buffer current, Buffer previous,
                                   Buffer alignment, Buffer noise,
                                   float noise_factor, int32_t min_tx,
                                   int32_t min_ty, int32_t extent_tx,
                                   int32_t extent_ty, float weight,
                                   Buffer denoised, Buffer output,
                                   int32_t zero) {
  return Record("GLlvProfiledUVWienerFilter", current, previous, alignment,
                noise, noise_factor, min_tx, min_ty, extent_tx, extent_ty,
                weight, denoised, output, zero);
}
#endif

// Ends in an address rather than a number, so the emulator never puts it off.
int32_t GLlvLaplacePassthrough(Buffer current, Buffer previous, Buffer gauss) {
  return Record("GLlvLaplacePassthrough", current, previous, gauss);
}
// Filters into `laplace` and then combines that with `coarse` into `gauss`, so the host finds both
// results.
int32_t GLlvLapDenoisePyrDown(Buffer current, Buffer previous, Buffer alignment,
                              Buffer noise, Buffer coarse, float noise_factor,
                              float contrast_boost, int32_t speedup,
                              int32_t min_tx, int32_t min_ty, int32_t extent_tx,
                              int32_t extent_ty, float weight, int32_t level,
                              int32_t use_3x3, Buffer laplace, Buffer gauss,
                              int32_t zero) {
  return Record("GLlvLapDenoisePyrDown", current, previous, alignment, noise,
                coarse, noise_factor, contrast_boost, speedup, min_tx, min_ty,
                extent_tx, extent_ty, weight, level, use_3x3, laplace, gauss,
                zero);
}
// Takes `fine` and `next` where GLlvLapDenoisePyrDown takes `current`, which the emulator first
// computes from the two. This moves each later argument by one: laplace is 16 and gauss 17.
int32_t GLlvLapDownDenoisePyrDown(Buffer fine, Buffer next, Buffer previous,
                                  Buffer alignment, Buffer noise, Buffer coarse,
                                  float noise_factor, float contrast_boost,
                                  int32_t speedup, int32_t min_tx,
                                  int32_t min_ty, int32_t extent_tx,
                                  int32_t extent_ty, float weight,
                                  int32_t level, int32_t use_3x3,
                                  Buffer laplace, Buffer gauss, int32_t zero) {
  return Record("GLlvLapDownDenoisePyrDown", fine, next, previous, alignment,
                noise, coarse, noise_factor, contrast_boost, speedup, min_tx,
                min_ty, extent_tx, extent_ty, weight, level, use_3x3, laplace,
                gauss, zero);
}

}  // extern "C"
