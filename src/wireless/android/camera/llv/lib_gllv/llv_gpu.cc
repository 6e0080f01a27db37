/*
 * Forwards each GPU function through a table of pointers that is filled when the first engine
 * arrives and cleared when the last one leaves. A null pointer in the table is what sends a call
 * to the heap or turns it into a no-op. The mutex covers loading and unloading only; the wrappers
 * read the table without it, so an engine may call them only between its own load and unload.
 */
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstdlib>

#include "absl/base/attributes.h"
#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Has no path, so the dynamic linker searches its usual places.
constexpr char kLibraryName[] = "libzenv_llv_gpu.so";

// The library's functions have the arguments and results of ours.
struct EntryPoints {
  // These two have no wrapper, as only loading and unloading call them.
  void (*Init)();
  void (*Deinit)();
  // Types are taken from the wrappers, so a changed declaration changes the table too. dlsym
  // checks no signatures: a mismatch with the library itself would go unnoticed until the call.
  decltype(&GpuLlvResetBufferPool) ResetBufferPool;
  decltype(&GpuLlvMemAlloc) MemAlloc;
  decltype(&GpuLlvGpuMemAlloc) GpuMemAlloc;
  decltype(&GpuLlvGetStrideAlign) GetStrideAlign;
  decltype(&GpuLlvMemFree) MemFree;
  decltype(&GpuLlvInvalidate) Invalidate;
  decltype(&GpuLlvFlush) Flush;
  decltype(&GpuLlvFlushInvalidate) FlushInvalidate;
  decltype(&GpuLlvGaussUp) GaussUp;
  decltype(&GpuLlvLaplaceDown) LaplaceDown;
  decltype(&GpuLlvPyramidDown) PyramidDown;
  decltype(&GpuLlvProfiledLaplaceWienerFilter) ProfiledLaplaceWienerFilter;
  decltype(&GpuLlvProfiledGaussWienerFilter) ProfiledGaussWienerFilter;
  decltype(&GpuLlvLaplacePassthrough) LaplacePassthrough;
  decltype(&GpuLlvLapDenoisePyrDown) LapDenoisePyrDown;
  decltype(&GpuLlvLapDownDenoisePyrDown) LapDownDenoisePyrDown;
  decltype(&GpuLlvProfiledUVWienerFilter) ProfiledUVWienerFilter;
  decltype(&GpuLlvWaitFinish) WaitFinish;
};

// Initialized at compile time, so that it can be locked even while other static objects are being
// constructed.
ABSL_CONST_INIT absl::Mutex mutex(absl::kConstInit);
// Counts the engines that are alive, including those that found no library.
int32_t engines ABSL_GUARDED_BY(mutex) = 0;
// Null, and the functions are, unless the library is open and complete. They
// only change while there is no engine that could read them.
void* library = nullptr;
EntryPoints gpu = {};

// Stores null if the name is missing and leaves it to the caller whether that matters.
template <typename Function>
bool Resolve(void* handle, const char* name, Function* function) {
  *function = reinterpret_cast<Function>(dlsym(handle, name));
  if (*function == nullptr) LOG(ERROR) << name << " load failed";
  return *function != nullptr;
}

// Names all that are missing.
bool ResolveAll(void* handle, EntryPoints* entries) {
  bool complete = true;
  const auto require = [&](const char* name, auto* function) {
    // Unlike &&, this evaluates the right side even after a failure, so the search goes on to the
    // last name.
    complete &= Resolve(handle, name, function);
  };
  require("GLlvInit", &entries->Init);
  require("GLlvDeinit", &entries->Deinit);
  require("GLlvResetBufferPool", &entries->ResetBufferPool);
  require("GLlvMemAlloc", &entries->MemAlloc);
  require("GLlvGpuMemAlloc", &entries->GpuMemAlloc);
  require("GLlvGetStrideAlign", &entries->GetStrideAlign);
  require("GLlvMemFree", &entries->MemFree);
  require("GLlvInvalidate", &entries->Invalidate);
  require("GLlvFlush", &entries->Flush);
  require("GLlvFlushInvalidate", &entries->FlushInvalidate);
  require("GLlvGaussUp", &entries->GaussUp);
  require("GLlvLaplaceDown", &entries->LaplaceDown);
  require("GLlvPyramidDown", &entries->PyramidDown);
  require("GLlvProfiledLaplaceWienerFilter",
          &entries->ProfiledLaplaceWienerFilter);
  require("GLlvProfiledGaussWienerFilter", &entries->ProfiledGaussWienerFilter);
  require("GLlvLaplacePassthrough", &entries->LaplacePassthrough);
  require("GLlvLapDenoisePyrDown", &entries->LapDenoisePyrDown);
  require("GLlvLapDownDenoisePyrDown", &entries->LapDownDenoisePyrDown);
  // The result is dropped on purpose: without this function the library still counts as complete,
  // and the null pointer tells HasGpuLlvUVWienerFilter so.
  Resolve(handle, "GLlvProfiledUVWienerFilter",
          &entries->ProfiledUVWienerFilter);
  require("GLlvWaitFinish", &entries->WaitFinish);
  return complete;
}

// All steps do nothing, successfully, without the library.
template <typename Function, typename... Arguments>
int32_t Run(Function* step, Arguments... arguments) {
  return step != nullptr ? step(arguments...) : 0;
}

// Turns the -1 of an overflowing size into null. A size of 0 gets one byte, because malloc(0) may
// return null, which would look like a failure.
void* HeapAlloc(int32_t size) {
  return size < 0 ? nullptr : std::malloc(std::max(size, 1));
}

}  // namespace

void LoadGpuLlvLibrary() {
  // Held until the table is complete, so a second engine that starts meanwhile waits and then
  // finds it ready.
  const absl::MutexLock lock(&mutex);
  // An engine that began without the library goes on without it.
  if (++engines > 1) return;
  // RTLD_NOW makes unresolved symbols fail here instead of in the middle of a frame. RTLD_LOCAL
  // keeps the library's symbols from serving others that are loaded later.
  void* const handle = dlopen(kLibraryName, RTLD_NOW | RTLD_LOCAL);
  if (handle == nullptr) {
    LOG(ERROR) << "Error loading " << kLibraryName << " " << dlerror();
    // The engine stays counted on failure, so its unload still matches. No further attempt is made
    // until the count is back at 0.
    return;
  }
  // A local table, so that an incomplete library leaves nothing behind in `gpu`.
  EntryPoints entries;
  if (!ResolveAll(handle, &entries)) {
    dlclose(handle);
    return;
  }
  // Runs before the table is published, so no wrapper can reach the library ahead of it.
  entries.Init();
  library = handle;
  gpu = entries;
}

void UnloadGpuLlvLibrary() {
  const absl::MutexLock lock(&mutex);
  // The order matters. The first test keeps a surplus call from making the count negative, the
  // second counts down even if loading had failed, and the third leaves when there is nothing to
  // close.
  if (engines == 0 || --engines > 0 || library == nullptr) return;
  gpu.Deinit();
  // Cleared before the library is closed, since the pointers would otherwise lead into code that
  // may be unmapped.
  gpu = {};
  dlclose(library);
  library = nullptr;
}

// One pointer answers for the whole table, because it is set only after all required functions
// were found.
bool IsGpuLlvAvailable() { return library != nullptr; }
bool HasGpuLlvUVWienerFilter() { return gpu.ProfiledUVWienerFilter != nullptr; }

void GpuBufferStrideAndSize(int32_t width, int32_t height, int32_t format,
                            int32_t* stride, int32_t* size) {
  // The lower bound prevents a division by zero. Being 64 bits wide, it also makes the arithmetic
  // below 64-bit, so that a size beyond INT32_MAX can be recognized at the end.
  const int64_t align = std::max(GpuLlvGetStrideAlign(), 1);
  // Rounds up to a multiple of the alignment: for a width of 70 and an alignment of 64, 133 / 64 *
  // 64 gives 128.
  const int64_t pixels_per_row = (width + align - 1) / align * align;
  const int64_t pixels = pixels_per_row * height;
  int64_t bytes = pixels;
  // Gaussian levels, and formats not listed here, stay at one byte per pixel.
  switch (format) {
    case kGpuFrame420:
      // The two chroma planes have a quarter of the luma pixels each: 128 * 20 pixels take 2560 +
      // 1280 = 3840 bytes.
      bytes = pixels * 3 / 2;
      break;
    case kGpuLaplaceLevel:
      bytes = pixels * 2;
      break;
    case kGpuGradientLevel:
      bytes = pixels * 4;
      break;
    case kGpuDisplacementMap:
      bytes = pixels * 6;
      break;
  }
  *stride = static_cast<int32_t>(pixels_per_row);
  *size = bytes > INT32_MAX ? -1 : static_cast<int32_t>(bytes);
}

// On the heap only `size` matters, so the caller must already have included the stride in it.
void* GpuLlvMemAlloc(int32_t size, int32_t width, int32_t height,
                     int32_t format, int32_t stride, int32_t scanline) {
  return gpu.MemAlloc
             ? gpu.MemAlloc(size, width, height, format, stride, scanline)
             : HeapAlloc(size);
}

void* GpuLlvGpuMemAlloc(int32_t size, int32_t width, int32_t height,
                        int32_t format, int32_t stride, int32_t scanline) {
  return gpu.GpuMemAlloc
             ? gpu.GpuMemAlloc(size, width, height, format, stride, scanline)
             : HeapAlloc(size);
}

// Chooses by the table as it is now, not as it was at allocation. A heap buffer freed after the
// library was loaded, or the reverse, would reach the wrong allocator.
void GpuLlvMemFree(void* buffer) {
  gpu.MemFree ? gpu.MemFree(buffer) : std::free(buffer);
}

void GpuLlvResetBufferPool() {
  if (gpu.ResetBufferPool) gpu.ResetBufferPool();
}

int32_t GpuLlvGetStrideAlign() {
  // An alignment of 1 leaves rows without padding.
  return gpu.GetStrideAlign ? gpu.GetStrideAlign() : 1;
}

// For the heap there is nothing to synchronize, so doing nothing is correct for these three.
int32_t GpuLlvInvalidate(void* buffer) { return Run(gpu.Invalidate, buffer); }
int32_t GpuLlvFlush(void* buffer) { return Run(gpu.Flush, buffer); }
int32_t GpuLlvFlushInvalidate(void* buffer) {
  return Run(gpu.FlushInvalidate, buffer);
}

void GpuLlvWaitFinish() {
  // Cannot go through Run, which needs a step that returns a number.
  if (gpu.WaitFinish) gpu.WaitFinish();
}

// `kernel` is a GpuGaussKernel, whereas the two steps below take a mere choice between two
// kernels.
int32_t GpuLlvGaussUp(const void* gauss_level, int32_t kernel,
                      void* next_gauss_level, int32_t no_wait) {
  return Run(gpu.GaussUp, gauss_level, kernel, next_gauss_level, no_wait);
}

// Without the library the result is 0 as well, yet `laplace_level` stays unwritten. As with the
// other steps, callers must ask IsGpuLlvAvailable before they use an output.
int32_t GpuLlvLaplaceDown(const void* gauss_level, const void* next_gauss_level,
                          int32_t use_3x3, void* laplace_level,
                          int32_t no_wait) {
  return Run(gpu.LaplaceDown, gauss_level, next_gauss_level, use_3x3,
             laplace_level, no_wait);
}

int32_t GpuLlvPyramidDown(const void* next_gauss_level,
                          const void* laplace_level, int32_t use_3x3,
                          void* gauss_level, int32_t no_wait) {
  return Run(gpu.PyramidDown, next_gauss_level, laplace_level, use_3x3,
             gauss_level, no_wait);
}

// Arguments are passed on by position, and many neighbors share a type. Two swapped ones would
// still compile, so keep the order of the declaration.
int32_t GpuLlvProfiledLaplaceWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, float contrast_boost,
    int32_t speedup_factor, int32_t min_tx, int32_t min_ty, int32_t extent_tx,
    int32_t extent_ty, float min_current_weight, int32_t level, void* output,
    int32_t no_wait) {
  return Run(gpu.ProfiledLaplaceWienerFilter, current, previous, alignment_map,
             noise_profile, noise_factor, contrast_boost, speedup_factor,
             min_tx, min_ty, extent_tx, extent_ty, min_current_weight, level,
             output, no_wait);
}

// Takes neither `contrast_boost` nor `speedup_factor`, so its argument list is not interchangeable
// with the Laplacian one.
int32_t GpuLlvProfiledGaussWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, void* output, int32_t no_wait) {
  return Run(gpu.ProfiledGaussWienerFilter, current, previous, alignment_map,
             noise_profile, noise_factor, min_tx, min_ty, extent_tx, extent_ty,
             min_current_weight, level, output, no_wait);
}

int32_t GpuLlvProfiledUVWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, void* denoised, void* output, int32_t no_wait) {
  // The log is the only sign of a missing filter, for Run then returns 0 like a success. Callers
  // have to ask HasGpuLlvUVWienerFilter first.
  if (gpu.ProfiledUVWienerFilter == nullptr) {
    LOG(ERROR) << "GLlvProfiledUVWienerFilter called but not initialized.";
  }
  return Run(gpu.ProfiledUVWienerFilter, current, previous, alignment_map,
             noise_profile, noise_factor, min_tx, min_ty, extent_tx, extent_ty,
             min_current_weight, denoised, output, no_wait);
}

// `previous` is written here, unlike in the filters, which only read it.
int32_t GpuLlvLaplacePassthrough(const void* current, void* previous,
                                 void* denoised_gauss_level) {
  return Run(gpu.LaplacePassthrough, current, previous, denoised_gauss_level);
}

// Reads the denoised Gaussian level that follows this one in the pyramid, so the levels must be
// processed from the last to the first.
int32_t GpuLlvLapDenoisePyrDown(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, const void* next_denoised_gauss_level,
    float noise_factor, float contrast_boost, int32_t speedup_factor,
    int32_t min_tx, int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, int32_t use_3x3,
    void* denoised_laplace_level, void* denoised_gauss_level, int32_t no_wait) {
  return Run(gpu.LapDenoisePyrDown, current, previous, alignment_map,
             noise_profile, next_denoised_gauss_level, noise_factor,
             contrast_boost, speedup_factor, min_tx, min_ty, extent_tx,
             extent_ty, min_current_weight, level, use_3x3,
             denoised_laplace_level, denoised_gauss_level, no_wait);
}

// Takes two Gaussian levels where the step above takes `current`, because it derives the Laplacian
// level from them itself.
int32_t GpuLlvLapDownDenoisePyrDown(
    const void* gauss_level, const void* next_gauss_level, const void* previous,
    const void* alignment_map, const void* noise_profile,
    const void* next_denoised_gauss_level, float noise_factor,
    float contrast_boost, int32_t speedup_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, int32_t use_3x3,
    void* denoised_laplace_level, void* denoised_gauss_level, int32_t no_wait) {
  return Run(gpu.LapDownDenoisePyrDown, gauss_level, next_gauss_level, previous,
             alignment_map, noise_profile, next_denoised_gauss_level,
             noise_factor, contrast_boost, speedup_factor, min_tx, min_ty,
             extent_tx, extent_ty, min_current_weight, level, use_3x3,
             denoised_laplace_level, denoised_gauss_level, no_wait);
}

}  // namespace llv
}  // namespace wireless_android_camera
