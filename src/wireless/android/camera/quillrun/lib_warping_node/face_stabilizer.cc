/*
 * Puts a KalmetManager behind the FaceStabilizer interface. MakeFaceStabilizer turns the
 * properties into settings, from which the adapter builds its manager; after that, calls are
 * handed straight on, and Process fills in the arguments that the interface does not offer.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/face_stabilizer.h"

#include "util/task/status.h"
#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Plane;
using common::Vector2_32i;
using kalmet::KalmetManager;
using kalmet::KalmetSettings;

class KalmetStabilizer : public FaceStabilizer {
 public:
  KalmetStabilizer(const Vector2_32i& frame_size,
                   const KalmetSettings& settings)
      : manager_(frame_size.x(), frame_size.y(), settings) {}

  void AddGyroSample(const eis::GyroSample& sample) override {
    manager_.AddGyroSample(sample);
  }
  Vector2_32i GridSize() const override { return manager_.GridSize(); }
  void SetFaceCrop(const std::array<float, 4>& crop) override {
    manager_.SetFaceCrop(crop);
  }
  void SetGyroOnly(bool gyro_only) override { manager_.SetGyroOnly(gyro_only); }
  void Process(const Plane<uint8_t, 1>& luma, const eis::FrameMetadata& params,
               const util::StatusOr<lib_face::FaceInfo>& faces,
               kalmet::FilterMode mode, kalmet::KalmetResult* result) override {
    // The second status tells the manager that this optional input is absent. With a wait of zero
    // it is not asked to wait for gyro samples, so those that belong to a frame should be added
    // before it is processed.
    manager_.Process(luma, params, faces, util::NotFoundError("No data given."),
                     mode, /*gyro_wait_ms=*/0, result);
  }

 private:
  // Held by value, so its state carries over from frame to frame and ends with the stabilizer.
  KalmetManager manager_;
};

}  // namespace

std::unique_ptr<FaceStabilizer> MakeFaceStabilizer(
    const Vector2_32i& frame_size, const WarpingProperties& properties) {
  // Defaults are filled in first and the properties applied on top; in the other order the
  // defaults could overwrite them.
  KalmetSettings settings;
  settings.motion_filter = eis::GetMotionFilteringParams(eis::kSelfieDevice);
  kalmet::KalmetDefaultOptions(&settings.optimization, eis::kSelfieDevice);
  // Only a timeout of zero has an effect here. With another value the default time budget stays as
  // it is.
  if (properties.timeout == 0) settings.optimization.set_time_budget_ms(0);
  settings.optimization.set_face_tracker_method(properties.ftmethod);
  kalmet::KalmetDefaultFaceTrackerOptions(&settings.face_tracker);
  // The property is a number, and anything but zero switches external detection on.
  settings.face_tracker.set_use_external_face_detection(properties.extfd != 0);
  return std::make_unique<KalmetStabilizer>(frame_size, settings);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
