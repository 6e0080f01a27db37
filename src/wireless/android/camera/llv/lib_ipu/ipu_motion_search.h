#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_MOTION_SEARCH_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_MOTION_SEARCH_H_

#include <HalideBuffer.h>

#include <array>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/llv/lib_align/motion_search.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_pyramids.h"

namespace wireless_android_camera {
namespace llv {

// Lets the image processor build the pyramids and search levels 2 to 4, which
// have the tiles that AlignParam gives them by default.
class IpuMotionSearch : public MotionSearch {
 public:
  using Image = Halide::Runtime::Buffer<uint8_t>;

  IpuMotionSearch(int32_t width, int32_t height);

  // The current frame's, for the denoiser. Level 0 looks into the frame, so it
  // is good as long as that.
  std::vector<Image*> CurrentPyramid();

  bool valid() const override { return valid_; }
  bool Update(const Luma& frame, const Luma* previous_frame) override;
  const Luma& CurrentLevel(int32_t level) const override {
    return current_.planes[level];
  }
  const Luma& PreviousLevel(int32_t level) const override {
    return previous_.planes[level];
  }
  bool Refine(int32_t level, TileFlowField* flow) override;

 private:
  struct Pyramid {
    std::array<Image, kNumGaussianPyramidLevels> images;
    std::array<Luma, kNumGaussianPyramidLevels> planes;  // The same, but 0.
  };

  static std::vector<Image*> ImagesOf(Pyramid* pyramid);
  bool Allocate(Pyramid* pyramid) const;
  static bool Build(const Luma& frame, Pyramid* pyramid);

  Pyramid previous_;
  Pyramid current_;
  bool valid_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_MOTION_SEARCH_H_
