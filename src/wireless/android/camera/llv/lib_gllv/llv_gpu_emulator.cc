#include "wireless/android/camera/llv/lib_gllv/llv_gpu_emulator.h"

#include <HalideBuffer.h>

#include <cmath>
#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "base/check.h"
#include "llv_pipelines/pyramid.h"
#include "llv_pipelines/wiener_filters.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_gllv/llv_gpu.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using Arguments = std::vector<LlvGpuArgument>;

// Not negative, and finite.
float HalfToFloat(uint16_t half) {
  // The low ten bits are the mantissa, and a set sign bit would count as exponent. For 0x3800 the
  // exponent is 14 and the mantissa 0: 1024 * 2^(14 - 25) = 0.5.
  const int exponent = half >> 10, mantissa = half & 1023;
  return exponent == 0 ? std::ldexp(mantissa, -24)
                       : std::ldexp(1024 + mantissa, exponent - 25);
}

// An image as the CPU sees it, and as the GPU does.
class SharedImage {
 public:
  // The stride counts pixels. Both copies start out equal to the host's pixels, so a Flush right
  // after this finds nothing to carry over. clean_ is made from gpu_, which therefore has to be
  // declared before it.
  SharedImage(uint8_t* cpu, int32_t width, int32_t height, int32_t stride,
              int32_t bytes_per_pixel)
      : width_(width),
        height_(height),
        stride_(stride),
        cpu_(cpu),
        gpu_(cpu, cpu + static_cast<size_t>(stride) * height * bytes_per_pixel),
        clean_(gpu_) {}

  template <typename T, int C>
  Halide::Runtime::Buffer<T> OnGpu() {
    return common::PlaneBuffer(common::Plane<T, C>(
        reinterpret_cast<T*>(gpu_.data()), width_, height_, stride_));
  }

  // Touches only bytes the host has changed, so what a step wrote elsewhere survives. If a byte
  // was 5 in clean_, a step has made it 9 and the host still holds 5, the 9 stays.
  void Flush() {
    for (size_t i = 0; i < gpu_.size(); ++i) {
      if (cpu_[i] != clean_[i]) gpu_[i] = clean_[i] = cpu_[i];
    }
  }

  // Overwrites all of the host's pixels, even changes not yet flushed, which is why
  // GLlvFlushInvalidate flushes first.
  void Invalidate() {
    std::copy(gpu_.begin(), gpu_.end(), cpu_);
    clean_ = gpu_;
    cpu_forgot_ = true;
  }

  // An Invalidate that came before the step ran still gets the host this one result, but no later
  // ones. The flag is cleared last because Invalidate sets it.
  void GpuHasWritten() {
    if (cpu_forgot_) Invalidate();
    cpu_forgot_ = false;
  }

 private:
  int32_t width_;
  int32_t height_;
  int32_t stride_;
  uint8_t* cpu_;
  std::vector<uint8_t> gpu_;
  std::vector<uint8_t> clean_;  // The CPU has changed what differs.
  bool cpu_forgot_ = false;     // It will fetch what the GPU writes next.
};

}  // namespace

class LlvGpuEmulator::Device {
 public:
  // Sharing an address again replaces its entry with fresh copies of what the host's memory holds
  // now.
  void Share(void* pixels, int32_t width, int32_t height, int32_t stride,
             int32_t bytes_per_pixel) {
    images_.insert_or_assign(
        pixels, SharedImage(static_cast<uint8_t*>(pixels), width, height,
                            stride, bytes_per_pixel));
  }

  intptr_t Call(const std::string& function, const Arguments& a) {
    static const std::map<std::string, void (Device::*)(const Arguments&)>
        kSteps = {
            {"GLlvGaussUp", &Device::GaussUp},
            {"GLlvLaplaceDown", &Device::LaplaceDown},
            {"GLlvPyramidDown", &Device::PyramidDown},
            {"GLlvProfiledLaplaceWienerFilter", &Device::FilterLaplace},
            {"GLlvProfiledGaussWienerFilter", &Device::FilterGauss},
            {"GLlvProfiledUVWienerFilter", &Device::FilterUv},
            {"GLlvLaplacePassthrough", &Device::PassLaplace},
            {"GLlvLapDenoisePyrDown", &Device::FilterAndCollapse},
            {"GLlvLapDownDenoisePyrDown", &Device::SplitFilterAndCollapse},
        };
    if (const auto step = kSteps.find(function); step != kSteps.end()) {
      // Captures the arguments by value, since the step may run after the caller's vector is gone.
      late_steps_.push_back([=] { (this->*step->second)(a); });
      // The last argument decides. For GLlvLaplacePassthrough that is an address, whose number is
      // 0, so it runs at once, after all that was queued before it.
      const bool no_wait = a.back().number != 0;
      if (!no_wait) Finish();
      // What these return means nothing.
      if (function == "GLlvProfiledUVWienerFilter" ||
          function == "GLlvLaplacePassthrough" ||
          function == "GLlvLapDenoisePyrDown" ||
          function == "GLlvLapDownDenoisePyrDown") {
        return 1;
      }
    } else if (function == "GLlvMemAlloc" || function == "GLlvGpuMemAlloc") {
      return reinterpret_cast<intptr_t>(Allocate(a));
    } else if (function == "GLlvMemFree") {
      // A queued step that still names this buffer would fail in images_.at, so the host has to
      // wait before it frees.
      images_.erase(a[0].address);
      memory_.erase(a[0].address);
    } else if (function == "GLlvFlush") {
      // Does not run the queued steps first: they will see these pixels although they were called
      // earlier.
      images_.at(a[0].address).Flush();
    } else if (function == "GLlvInvalidate") {
      images_.at(a[0].address).Invalidate();
    } else if (function == "GLlvFlushInvalidate") {
      images_.at(a[0].address).Flush();
      images_.at(a[0].address).Invalidate();
    } else if (function == "GLlvWaitFinish") {
      Finish();
    }
    return 0;
  }

 private:
  // Works out the bytes per pixel: a size of 2560 with a stride of 128 and 10 rows gives 2. Stride
  // and height must not be zero.
  void* Allocate(const Arguments& a) {
    const int32_t size = a[0].number, width = a[1].number, height = a[2].number,
                  stride = a[4].number;
    std::vector<uint8_t> memory(size, 0xa5);
    void* const address = memory.data();
    Share(address, width, height, stride, size / (stride * height));
    // The move hands over the heap block itself, so `address` and the pointer in images_ stay
    // valid.
    memory_[address] = std::move(memory);
    return address;
  }

  void Finish() {
    // The queue is emptied before the first step runs, so no step can run twice.
    for (const auto& step : std::exchange(late_steps_, {})) step();
  }

  template <typename T, int C = 1>
  Halide::Runtime::Buffer<T> Image(const LlvGpuArgument& argument) {
    return images_.at(argument.address).OnGpu<T, C>();
  }

  // Noise arrives as half floats in int16_t pixels. The pipelines get a new float buffer, and the
  // shared image stays as it is.
  Halide::Runtime::Buffer<float> Noise(const LlvGpuArgument& argument) {
    const auto half = Image<int16_t>(argument);
    Halide::Runtime::Buffer<float> noise(half.width(), half.height());
    noise.for_each_element(
        [&](int x, int y) { noise(x, y) = HalfToFloat(half(x, y)); });
    return noise;
  }

  // The pipeline has already run when this is entered, as its result is an argument. Each write to
  // a shared image needs this call, or an earlier Invalidate would miss it.
  void Written(const LlvGpuArgument& argument, int result) {
    CHECK_EQ(result, 0);
    images_.at(argument.address).GpuHasWritten();
  }

  // The steps take the arguments of the functions in llv_gpu.h.
  void GaussUp(const Arguments& a) {
    const auto pipeline =
        a[1].number == kGpuGauss3x3   ? llv_pipelines::PyramidGaussUp3x3Halide
        : a[1].number == kGpuGauss4x4 ? llv_pipelines::PyramidGaussUp4x4Halide
                                      : llv_pipelines::PyramidGaussUp5x5Halide;
    Written(a[2], pipeline(Image<uint8_t>(a[0]), Image<uint8_t>(a[2])));
  }

  void LaplaceDown(const Arguments& a) {
    const auto pipeline = a[2].number != 0
                              ? llv_pipelines::PyramidLaplaceDown3x3Halide
                              : llv_pipelines::PyramidLaplaceDown4x4Halide;
    Written(a[3], pipeline(Image<uint8_t>(a[0]), Image<uint8_t>(a[1]),
                           Image<int16_t>(a[3])));
  }

  void PyramidDown(const Arguments& a) {
    const auto pipeline = a[2].number != 0
                              ? llv_pipelines::PyramidDown3x3Halide
                              : llv_pipelines::PyramidDown4x4Halide;
    Written(a[3], pipeline(Image<uint8_t>(a[0]), Image<int16_t>(a[1]),
                           Image<uint8_t>(a[3])));
  }

  void FilterLaplace(const Arguments& a) {
    // Both index the filter table directly, so they have to lie within its bounds.
    const int speedup = a[6].number, level = a[12].number;
    Written(a[13], llv_pipelines::kLaplaceWienerFilters[speedup][level](
                       nullptr, Image<int16_t>(a[0]), Image<int16_t>(a[1]),
                       Image<int16_t, 3>(a[2]), Noise(a[3]), a[4].number,
                       a[5].number, a[7].number, a[8].number, a[9].number,
                       a[10].number, a[11].number, Image<int16_t>(a[13])));
  }

  void FilterGauss(const Arguments& a) {
    const int level = a[10].number;
    Written(a[11], llv_pipelines::kGaussWienerFilters[level](
                       nullptr, Image<uint8_t>(a[0]), Image<uint8_t>(a[1]),
                       Image<int16_t, 3>(a[2]), Noise(a[3]), a[4].number,
                       a[5].number, a[6].number, a[7].number, a[8].number,
                       a[9].number, Image<uint8_t>(a[11])));
  }

  void FilterUv(const Arguments& a) {
    Written(a[10],
            llv_pipelines::ProfiledUVWienerFilterHalide(
                nullptr, Image<uint8_t, 2>(a[0]), Image<uint8_t, 2>(a[1]),
                Image<int16_t, 3>(a[2]), Noise(a[3]), a[4].number, a[5].number,
                a[6].number, a[7].number, a[8].number, a[9].number,
                Image<uint8_t, 2>(a[10])));
    // The filter fills a[10] and a[11] gets the same pixels. Both are reported, since the host may
    // have invalidated either.
    Image<uint8_t, 2>(a[11]).copy_from(Image<uint8_t, 2>(a[10]));
    Written(a[11], 0);
  }

  void PassLaplace(const Arguments& a) {
    Image<int16_t>(a[1]).copy_from(Image<int16_t>(a[0]));
    Written(a[1], 0);
  }

  void FilterAndCollapse(const Arguments& a) {
    // Leaves out a[4] and a[14], which only the second step needs. The filtered image lands in
    // a[15], where PyramidDown then reads it.
    FilterLaplace({a[0], a[1], a[2], a[3], a[5], a[6], a[7], a[8], a[9], a[10],
                   a[11], a[12], a[13], a[15]});
    PyramidDown({a[4], a[15], a[14], a[16]});
  }

  void SplitFilterAndCollapse(const Arguments& a) {
    // The temporary image has the size of a[2] and no padding. For 100 x 10 pixels its size is
    // 2000 and its stride 100, from which Allocate gets 2 bytes per pixel.
    const auto size = Image<int16_t>(a[2]);
    const LlvGpuArgument laplace = {
        Allocate({{nullptr, 2.0 * size.width() * size.height()},
                  {nullptr, 1.0 * size.width()},
                  {nullptr, 1.0 * size.height()},
                  {},
                  {nullptr, 1.0 * size.width()}}),
        0};
    LaplaceDown({a[0], a[1], a[15], laplace});
    FilterAndCollapse({laplace, a[2], a[3], a[4], a[5], a[6], a[7], a[8], a[9],
                       a[10], a[11], a[12], a[13], a[14], a[15], a[16], a[17]});
    Call("GLlvMemFree", {laplace});
  }

  // Owns what Allocate made. Shared frames appear only in images_, as their memory belongs to the
  // host.
  std::map<void*, std::vector<uint8_t>> memory_;
  std::map<void*, SharedImage> images_;
  std::vector<std::function<void()>> late_steps_;
};

// device_ is declared before library_, so it exists before the library can call it and is
// destroyed after the library has dropped the function that captures `this`.
LlvGpuEmulator::LlvGpuEmulator()
    : device_(std::make_unique<Device>()),
      library_(LlvGpuStandin::kComplete,
               [this](const std::string& function, const Arguments& arguments) {
                 return device_->Call(function, arguments);
               }) {}

LlvGpuEmulator::~LlvGpuEmulator() = default;

void LlvGpuEmulator::ShareFrame(const common::Frame420& frame) {
  // Keeps the addresses, not the frame, so the planes must stay alive while calls name them.
  device_->Share(frame.y.data, frame.y.width, frame.y.height, frame.y.stride,
                 1);
  device_->Share(frame.uv.data, frame.uv.width, frame.uv.height,
                 frame.uv.stride, 2);
}

}  // namespace llv
}  // namespace wireless_android_camera
