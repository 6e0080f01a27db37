/*
 * Declares the narrow interface through which frames, gyro samples and faces reach the stabilizer,
 * and the factory type that creates one from a frame size and properties. Since the factory is
 * passed in as a value, a caller can be given another implementation, or a real one that is
 * adjusted first. Samples and settings go in through the smaller methods, and Process then writes
 * the outcome for a frame to its result.
 */
#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_

#include <array>
#include <functional>
#include <memory>

#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_manager.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_result.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// What the warping node asks of a KalmetManager, which see. Tests put a
// recorder in its place.
class FaceStabilizer {
 public:
  // Stabilizers are owned and deleted through pointers to this base, so the destructor has to be
  // virtual.
  virtual ~FaceStabilizer() = default;

  virtual void AddGyroSample(const eis::GyroSample& sample) = 0;

  virtual common::Vector2_32i GridSize() const = 0;
  virtual void SetFaceCrop(const std::array<float, 4>& crop) = 0;
  // With false, faces steady the picture as well as the gyro.
  virtual void SetGyroOnly(bool gyro_only) = 0;

  // An error in `faces` is a legal input and means that the host gave none for this frame. The
  // outcome goes to `result`, which the caller owns.
  virtual void Process(const common::Plane<uint8_t, 1>& luma,
                       const eis::FrameMetadata& params,
                       const util::StatusOr<lib_face::FaceInfo>& faces,
                       kalmet::FilterMode mode,
                       kalmet::KalmetResult* result) = 0;
};

using FaceStabilizerFactory = std::function<std::unique_ptr<FaceStabilizer>(
    const common::Vector2_32i& frame_size,
    const WarpingProperties& properties)>;

// The real one, set up as the properties say.
std::unique_ptr<FaceStabilizer> MakeFaceStabilizer(
    const common::Vector2_32i& frame_size, const WarpingProperties& properties);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_
