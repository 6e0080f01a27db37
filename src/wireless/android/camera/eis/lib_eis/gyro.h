#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/ring_buffer.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/sample_clock.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {

struct GyroSample {
  // Angular velocity about the camera's axes, in radians per second, over the
  // interval that ends at the timestamp.
  float x = 0;
  float y = 0;
  float z = 0;
  int64_t timestamp = 0;  // Nanoseconds, on the clock of the frames.
  // Orientation since the first sample. The queue fills it in.
  Quaternion rotation;
};

// The rotation that an angular velocity causes in a time.
Quaternion AngularVelocityToQuaternion(const common::Vector3_32f& velocity,
                                       float seconds);

// The part of a rotation about an axis.
Quaternion ProjectOnAxis(const Quaternion& rotation,
                         const common::Vector3_32f& direction);

// Rewrites the angular velocity from the sensor's axes to those of a camera.
void MapGyroAxes(GyroSample* sample, int camera_id);

// Turns gyro samples into the camera's orientation over time:
//
//   queue.ProcessAndEnqueGyro(sample, 0);
//   if (queue.BlockTillTimeWithTimeout(frame_end_ns, 30)) {
//     queue.GetQuaternion(row_time_ns, &rotation, nullptr);
//   }
//
// Beside the full orientation it keeps a decomposed one: only the part of each
// movement about the mean axis of the last second, so only what a pan turns.
//
// One thread may enqueue while others wait. Whoever reads samples or
// orientations must keep enqueueing threads out.
class GyroQueue {
 public:
  static constexpr int kDefaultCapacity = 10000;

  explicit GyroQueue(int capacity = kDefaultCapacity);

  // Refuses samples that are not newer than the last, or much newer: those wait
  // for the next one to confirm that the clock has jumped. With a look-ahead,
  // which must be the same in all calls, a sample is decomposed once the newest
  // is that much later, about the mean axis known then. Until then, the newest
  // mean axis has to do.
  bool ProcessAndEnqueGyro(const GyroSample& sample, int64_t lookahead_ns);

  // Waits for a sample at or after the timestamp.
  bool BlockTillTimeWithTimeout(int64_t timestamp_ns, int64_t timeout_ms);

  // Whether a first sample came, at or before the timestamp. It may be
  // forgotten by now.
  bool HasStartedBy(int64_t timestamp_ns) const {
    return first_timestamp_ns_ != -1 && first_timestamp_ns_ <= timestamp_ns;
  }

  bool IsTimestampValid(int64_t timestamp_ns, bool need_decomposed) const;

  // `decomposed_rotation` may be null. Both stay as they are on failure.
  bool GetQuaternion(int64_t timestamp_ns, Quaternion* rotation,
                     Quaternion* decomposed_rotation) const;

  // The rotation that leads from one orientation to the other.
  bool GetRelativeRotation(int64_t from_ns, int64_t to_ns,
                           Quaternion* rotation) const;

  // Carries directions in the first sample's frame to pixels.
  bool GetProjectionMatrix(
      int64_t timestamp_ns, float focal_length,
      const common::Vector2_32f& principal_point,
      common::HomographyTransform* projection_matrix) const;

  // The samples from `begin_ns` up to, but not at, `end_ns`.
  std::vector<GyroSample> GetSamplesInRange(int64_t begin_ns,
                                            int64_t end_ns) const;

 private:
  using Buffer = common::RingBuffer<GyroSample>;

  void Begin(const GyroSample& first, int64_t lookahead_ns);
  bool Append(const GyroSample& sample, int64_t lookahead_ns);

  // Adds the newest sample to the mean of the last second; gives the mean's
  // axis, or zero without one.
  common::Vector3_32f UpdateMeanAxis();
  bool DecomposeUpTo(int64_t timestamp_ns, int64_t lookahead_ns);
  void Decompose(const GyroSample& sample);
  Quaternion DecomposedRotationAt(int64_t timestamp_ns) const;

  Buffer gyro_buffer_;
  Buffer decomposed_buffer_;
  SampleClock clock_;
  JumpGuard<GyroSample> jump_guard_;

  // Where the streams begin. A clock that jumps turns no camera.
  Quaternion first_rotation_;
  Quaternion first_decomposed_rotation_;

  // Of the samples since `average_start_ns_`. In single precision the sum would
  // drift over the hours.
  common::Vector<double, 3> average_sum_;
  int64_t average_count_ = 0;
  int64_t average_start_ns_ = -1;
  common::Vector3_32f mean_axis_;

  // The next sample to decompose, if there is a look-ahead.
  int64_t lookahead_timestamp_ns_ = -1;
  int64_t first_timestamp_ns_ = -1;

  // The newest timestamp when a sample was last refused; -1 if there was none.
  std::optional<int64_t> last_refusal_ns_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_H_
