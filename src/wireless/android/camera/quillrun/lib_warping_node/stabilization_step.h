#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_STABILIZATION_STEP_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_STABILIZATION_STEP_H_

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <utility>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_warping_node/face_stabilizer.h"
#include "wireless/android/camera/quillrun/lib_warping_node/frame_pace.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// What the property "process" asks of a call. Unknown numbers only crop.
kalmet::FilterMode ToFilterMode(uint32_t process);
// Whether such a call gives the frame its mesh.
bool MakesMesh(kalmet::FilterMode mode);

// How the warping node answers frames of the camera that films its user: with
// the mesh of face-aware stabilisation. Frames that cannot be stabilised are
// only cropped, and once frames came irregularly, all are.
//
// The records belong to the node. Only AddGyroSample may be called from another
// thread than the frames'.
class StabilizationStep {
 public:
  StabilizationStep(const WarpingProperties* properties,
                    const WarpingMetadata* metadata,
                    FaceStabilizerFactory factory)
      : properties_(*properties),
        metadata_(*metadata),
        factory_(std::move(factory)) {}

  bool IsSetUp() const { return stabilizer_ != nullptr; }
  void SetUp(const common::Vector2_32i& frame_size);

  // Drops samples that come before the set-up.
  void AddGyroSample(const eis::GyroSample& sample);

  // Makes the frame's mesh, or none if the properties ask for that.
  // `crop_scale` enlarges the picture if it is below 1. `faces` become those
  // that had a say.
  FrameWarp Run(int64_t frame_id, const FrameSeries& frames,
                const eis::FrameMetadata& params, float crop_scale,
                lib_face::FaceInfo* faces);

 private:
  bool CanStabilize(int64_t frame_id, const eis::FrameMetadata& params) const;
  void CheckRuntime(int64_t frame_id);
  void CheckFrameRate(int64_t frame_id);

  const WarpingProperties& properties_;
  const WarpingMetadata& metadata_;
  const FaceStabilizerFactory factory_;

  std::unique_ptr<FaceStabilizer> stabilizer_;
  // The same, for the thread that brings samples.
  std::atomic<FaceStabilizer*> gyro_receiver_{nullptr};

  // Of the frame so far, without the time between its calls.
  std::chrono::steady_clock::duration runtime_ = {};
  RuntimeBudget budget_;
  bool irregular_frame_rate_ = false;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_STABILIZATION_STEP_H_
