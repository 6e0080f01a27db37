#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_FRAME_SELECTOR_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_FRAME_SELECTOR_H_

#include <cstdint>
#include <optional>

#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

namespace wireless_android_camera {
namespace quillrun {

// Decides which frames of a video are denoised. Those that follow one another
// quickly are not: there is no time for it, and no need, since the camera uses
// such rates in good light. Between those that are far apart, too much changes.
// Nor does denoising go on if it is too slow.
//
//   if (selector.Select(frame_id, timing, fuse).denoise) {
//     ...
//     selector.AddRuntime(runtime_us);
//   }
class FrameSelector {
 public:
  // What to do if denoising takes more time than a frame has.
  enum Fuse : int32_t { kIgnore = 0, kWarn = 1, kStop = 2 };

  // What the host says about a frame, in nanoseconds. Unknown times speak for
  // denoising.
  struct Timing {
    // When the frame, the one before and the one before that were taken.
    std::optional<int64_t> start[3];
    std::optional<int64_t> duration;
    // The camera's own noise reduction: 0 is none, 1 a fast one.
    std::optional<uint32_t> noise_reduction_mode;
  };

  struct Decision {
    bool denoise;
    // The frames before cannot help; remember this if the frame is not
    // denoised.
    bool starts_video;
  };

  Decision Select(int64_t frame_id, const Timing& timing, int32_t fuse);

  void AddRuntime(int64_t runtime_us);

 private:
  bool HasTime(int64_t frame_id, int32_t fuse);
  bool IsInNeed(int64_t frame_id, const Timing& timing, bool starts_video);

  std::optional<int64_t> last_frame_id_;
  int64_t first_frame_id_ = 0;
  std::optional<int64_t> last_denoised_start_;

  OncePerVideo is_fast_;
  OncePerVideo is_slow_;
  OncePerVideo has_other_denoiser_;

  // Of the frames since the average was last renewed.
  int32_t num_runtimes_ = 0;
  int64_t total_runtime_us_ = 0;
  int64_t average_runtime_us_ = 0;
  bool over_budget_ = false;  // For good.
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_FRAME_SELECTOR_H_
