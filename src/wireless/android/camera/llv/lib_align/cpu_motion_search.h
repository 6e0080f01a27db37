/*
 * Joins the search on the CPU to the pyramids it reads. Update fills them, the two getters hand
 * out their Gaussian planes, and Refine compares these with the help of the gradients.
 */
#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_CPU_MOTION_SEARCH_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_CPU_MOTION_SEARCH_H_

#include <cstdint>

#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_align/alignment_pyramids.h"
#include "wireless/android/camera/llv/lib_align/motion_search.h"

namespace wireless_android_camera {
namespace llv {

// Searches on the CPU, in pyramids that the GPU may help to build. The denoiser
// works on the same pyramids.
class CpuMotionSearch : public MotionSearch {
 public:
  CpuMotionSearch(const AlignParam& param, int32_t width, int32_t height)
      : MotionSearch(width, height),
        param_(param),
        pyramids_(param, width, height) {}

  // The search keeps ownership, so the pointer must not outlive it.
  AlignmentPyramids* pyramids() { return &pyramids_; }

  bool valid() const override { return pyramids_.valid(); }
  bool Update(const Luma& frame, const Luma* previous_frame) override {
    return pyramids_.Update(frame, previous_frame);
  }
  // There is no check for null here: outside levels 1 to 4 there may be no plane to refer to.
  const Luma& CurrentLevel(int32_t level) const override {
    return *pyramids_.CurrentGaussianLevel(level);
  }
  const Luma& PreviousLevel(int32_t level) const override {
    return *pyramids_.PreviousGaussianLevel(level);
  }
  bool Refine(int32_t level, TileFlowField* flow) override;

 private:
  // A copy, so later changes to the caller's parameters don't reach the search.
  const AlignParam param_;
  AlignmentPyramids pyramids_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_CPU_MOTION_SEARCH_H_
