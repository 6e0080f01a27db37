#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_LENS_OFFSET_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_LENS_OFFSET_H_

#include <atomic>
#include <cstdint>

#include "wireless/android/camera/common/ring_buffer.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/sample_clock.h"

namespace wireless_android_camera {
namespace eis {

// How far the optical stabiliser has moved the lens along the image axes.
struct LensOffsetSample {
  float x = 0;
  float y = 0;
  int64_t timestamp = 0;  // Nanoseconds.
};

// The last lens offsets, to be read at any instant between them:
//
//   offsets.Enqueue(raw_sample, {pixels_per_step, pixels_per_step, delay_ns});
//   if (offsets.BlockTillTimeWithTimeout(frame_end_ns, 30)) {
//     offsets.GetLensOffset(row_time_ns, &offset);
//   }
//
// One thread may enqueue while others wait. Whoever reads offsets must keep
// enqueueing threads out.
class LensOffsetQueue {
 public:
  LensOffsetQueue();

  // Stores raw.x * conversion.x, raw.y * conversion.y and the raw timestamp
  // less that of the conversion. Drops samples that are not newer than the
  // last, and holds back those that are much newer until the next one confirms
  // that the clock has jumped.
  void Enqueue(const LensOffsetSample& raw, const LensOffsetSample& conversion);

  // Waits for a sample at or after the timestamp.
  bool BlockTillTimeWithTimeout(int64_t timestamp_ns, int64_t timeout_ms);

  // Whether the lens reported within a second of the timestamp. Some never do,
  // others stop, or keep a clock that the host does not tell.
  bool HasSamplesNear(int64_t timestamp_ns) const;
  bool IsTimestampValid(int64_t timestamp_ns) const;

  // Outside the covered time it answers false, yet gives the offset at the near
  // end, and logs that once until there are new samples: each frame asks for
  // more than a hundred instants. An empty queue leaves the offset as it is.
  bool GetLensOffset(int64_t timestamp_ns, common::Vector2_32f* offset) const;

 private:
  common::RingBuffer<LensOffsetSample> lens_offset_buffer_;
  SampleClock clock_;
  JumpGuard<LensOffsetSample> jump_guard_;
  mutable std::atomic<bool> logged_missing_ = false;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_LENS_OFFSET_H_
