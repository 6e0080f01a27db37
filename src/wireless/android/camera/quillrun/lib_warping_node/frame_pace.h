#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PACE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PACE_H_

#include <array>
#include <cstdint>

namespace wireless_android_camera {
namespace quillrun {

// How long a frame was exposed, and from when.
struct Exposure {
  int64_t start_ns = 0;
  uint32_t duration_ns = 0;
};

constexpr int kFrameRateWindow = 10;

// Whether frames come too irregularly to be stabilised: with a rate that jumps
// up and down again and again, to less than 30 a second. Takes the last frames
// in order, one more than the rates that it compares, and logs what it finds.
// Exposures that lack a duration or follow each other at once say nothing.
bool IsFrameRateIrregular(
    const std::array<Exposure, kFrameRateWindow + 1>& exposures);

// Watches how long a step takes on average.
//
//   if (budget.Add(runtime_us)) LOG(ERROR) << "Too slow";  // Once.
class RuntimeBudget {
 public:
  // True for the frame at which the average first exceeds the budget.
  bool Add(int64_t runtime_us);

  // Of the last complete window of frames; 0 before.
  int64_t average_us() const { return average_us_; }

 private:
  int32_t num_frames_ = 0;
  int64_t total_us_ = 0;
  int64_t average_us_ = 0;
  bool exceeded_ = false;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FRAME_PACE_H_
