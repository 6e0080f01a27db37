#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_H_

#include <cstdint>

// The phone's GPU library for low-light video, libzenv_llv_gpu.so, which takes
// over single steps of the engine:
//
//   if (IsGpuLlvAvailable()) {
//     GpuLlvFlush(level);  // What the CPU wrote.
//     GpuLlvGaussUp(level, kGpuGauss3x3, next_level, /*no_wait=*/0);
//   }
//
// Without the library nothing fails: buffers lie on the heap, and all other
// functions do nothing and return 0.
//
// The library knows a buffer by its address. It sees what the CPU wrote after a
// Flush. The CPU sees what the library wrote if an Invalidate came before the
// step. Steps that were told not to wait need GpuLlvWaitFinish before the CPU
// uses their result. A step returns 0 on success; what the combined steps, the
// chroma filter and the passthrough return says nothing.
//
// Engines may come and go on any thread. Whether two of them may work at the
// same time is up to the library.
namespace wireless_android_camera {
namespace llv {

// Every engine calls the first function when it is created and the second one
// when it has gone. The library is open from the first engine to the last; if
// it cannot be opened, the next first engine tries again.
void LoadGpuLlvLibrary();
void UnloadGpuLlvLibrary();

bool IsGpuLlvAvailable();
// The chroma filter is the only step that a library may lack.
bool HasGpuLlvUVWienerFilter();

// What a buffer holds.
enum GpuBufferFormat : int32_t {
  kGpuFrame420 = 1,         // 8 bits, with its chroma.
  kGpuGaussLevel = 2,       // 8 bits.
  kGpuLaplaceLevel = 3,     // 16 bits, also for noise profiles.
  kGpuGradientLevel = 4,    // Two times 16 bits.
  kGpuDisplacementMap = 5,  // Three times 16 bits.
};

// The layout that the library wants: the stride in pixels and the size in
// bytes, which is -1 if it is no 32-bit number.
void GpuBufferStrideAndSize(int32_t width, int32_t height, int32_t format,
                            int32_t* stride, int32_t* size);

// Memory for CPU and GPU; the second one suits buffers that mostly the GPU
// uses. Null if there is none. The engine uses the height as `scanline`.
void* GpuLlvMemAlloc(int32_t size, int32_t width, int32_t height,
                     int32_t format, int32_t stride, int32_t scanline);
void* GpuLlvGpuMemAlloc(int32_t size, int32_t width, int32_t height,
                        int32_t format, int32_t stride, int32_t scanline);
void GpuLlvMemFree(void* buffer);
// Lets go of memory that the library keeps for later.
void GpuLlvResetBufferPool();
int32_t GpuLlvGetStrideAlign();  // In pixels, at least 1.

int32_t GpuLlvInvalidate(void* buffer);
int32_t GpuLlvFlush(void* buffer);
int32_t GpuLlvFlushInvalidate(void* buffer);
void GpuLlvWaitFinish();

enum GpuGaussKernel : int32_t {
  kGpuGauss3x3 = 1,
  kGpuGauss4x4 = 2,
  kGpuGauss5x5 = 3,
};

// The steps between pyramid levels. `use_3x3` chooses between the 3x3 and the
// 4x4 kernel.
int32_t GpuLlvGaussUp(const void* gauss_level, int32_t kernel,
                      void* next_gauss_level, int32_t no_wait);
int32_t GpuLlvLaplaceDown(const void* gauss_level, const void* next_gauss_level,
                          int32_t use_3x3, void* laplace_level,
                          int32_t no_wait);
int32_t GpuLlvPyramidDown(const void* next_gauss_level,
                          const void* laplace_level, int32_t use_3x3,
                          void* gauss_level, int32_t no_wait);

// The filters blend a level with the denoised one of the previous frame. The
// noise profile is in half precision. `min_tx` to `extent_ty` are a range of
// alignment tiles.
int32_t GpuLlvProfiledLaplaceWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, float contrast_boost,
    int32_t speedup_factor, int32_t min_tx, int32_t min_ty, int32_t extent_tx,
    int32_t extent_ty, float min_current_weight, int32_t level, void* output,
    int32_t no_wait);
int32_t GpuLlvProfiledGaussWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, void* output, int32_t no_wait);
// Writes the filtered chroma to both outputs.
int32_t GpuLlvProfiledUVWienerFilter(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, float noise_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, void* denoised, void* output, int32_t no_wait);

// Stands for the filter on a first frame: `previous` becomes `current`.
int32_t GpuLlvLaplacePassthrough(const void* current, void* previous,
                                 void* denoised_gauss_level);

// Two steps in one: filters a Laplacian level and rebuilds the Gaussian one.
int32_t GpuLlvLapDenoisePyrDown(
    const void* current, const void* previous, const void* alignment_map,
    const void* noise_profile, const void* next_denoised_gauss_level,
    float noise_factor, float contrast_boost, int32_t speedup_factor,
    int32_t min_tx, int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, int32_t use_3x3,
    void* denoised_laplace_level, void* denoised_gauss_level, int32_t no_wait);
// Three steps in one: also makes the Laplacian level before.
int32_t GpuLlvLapDownDenoisePyrDown(
    const void* gauss_level, const void* next_gauss_level, const void* previous,
    const void* alignment_map, const void* noise_profile,
    const void* next_denoised_gauss_level, float noise_factor,
    float contrast_boost, int32_t speedup_factor, int32_t min_tx,
    int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float min_current_weight, int32_t level, int32_t use_3x3,
    void* denoised_laplace_level, void* denoised_gauss_level, int32_t no_wait);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_GLLV_LLV_GPU_H_
