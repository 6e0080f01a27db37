#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_FOLLOWER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_FOLLOWER_H_

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/kalmet/lib_kalmet/budget_timer.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/lib_face/face_box.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/lib_face/face_tracker.h"
#include "wireless/android/camera/lib_face/face_tracker_options.pb.h"

namespace wireless_android_camera {
namespace kalmet {

struct FollowedFace {
  lib_face::FaceInfo face;  // At most one.
  bool same_as_before = false;
};

// Finds in each frame the face that it found in the last, or else the one most
// like it. Without a face tracker it follows only the faces that it is told of.
class FaceFollower {
 public:
  using Luma = common::Plane<uint8_t, 1>;
  using Faces = util::StatusOr<lib_face::FaceInfo>;

  FaceFollower(const lib_face::FaceTrackerOptions& tracker_options,
               const KalmetOptimizationOptions& options);

  // Where detected faces lie in the picture: x, y, width and height, as
  // fractions of it.
  void SetCrop(const std::array<float, 4>& crop) { crop_ = crop; }

  // At most one of the two may be OK: `detected` faces, whose landmarks are
  // searched, and `complete` ones, which are taken as they are. Whoever needs
  // no landmarks saves that search. The log says why there is no face.
  FollowedFace Follow(const Luma& frame, const Faces& detected,
                      const Faces& complete, bool need_landmarks,
                      const BudgetTimer& timer);

 private:
  FollowedFace Choose(const lib_face::FaceInfo& listed) const;
  util::StatusOr<FollowedFace> Find(const Luma& frame, const Faces& detected,
                                    bool need_landmarks,
                                    const BudgetTimer& timer);
  Faces Detect(const Faces& detected);
  bool SetImage(const Luma& frame);
  void MapIntoPicture(lib_face::FaceInfo* face) const;
  void Complain(const std::string& reason);

  const lib_face::FaceTrackerOptions tracker_options_;
  const KalmetOptimizationOptions options_;
  const std::unique_ptr<lib_face::FaceTracker> tracker_;
  std::array<float, 4> crop_ = {0, 0, 1, 1};
  // As it was detected, before the mapping into the picture.
  std::optional<lib_face::FaceBox> last_face_;
  std::string last_complaint_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_FOLLOWER_H_
