#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>

#include "util/task/status.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/lib_face/face_tracker_options.pb.h"

namespace wireless_android_camera {
namespace lib_face {

// The ways to find faces. The numbers are part of settings.
enum class Wrapper : int32_t {
  kFaceSdk = 0,       // The face library finds faces and landmarks.
  kGpuLandmarks = 1,  // The same for faces; the GPU follows landmarks.
  kFaceLibrary = 2,   // The face library with models that the owner brings.
};

// What all ways share. Each keeps its own copy of the options.
class FaceTrackerWrapperBase {
 public:
  explicit FaceTrackerWrapperBase(const FaceTrackerOptions& options)
      : options_(options) {}
  FaceTrackerWrapperBase(const FaceTrackerWrapperBase&) = delete;
  FaceTrackerWrapperBase& operator=(const FaceTrackerWrapperBase&) = delete;
  virtual ~FaceTrackerWrapperBase() = default;

  const FaceTrackerOptions& options() const { return options_; }

 private:
  const FaceTrackerOptions options_;
};

// Each way specialises this in a file of its own.
template <Wrapper wrapper>
class FaceTrackerWrapper;

// Follows faces through a video:
//
//   if (tracker->SetImage(small_luma)) {
//     util::StatusOr<FaceInfo> faces = tracker->DetectFaces();
//     if (faces.ok()) tracker->DetectLandmarks(luma, 0, &*faces);
//   }
//
// One thread uses a tracker at a time.
class FaceTracker : public FaceTrackerWrapperBase {
 public:
  using Image = common::Plane<uint8_t, 1>;
  using FaceTrackerWrapperBase::FaceTrackerWrapperBase;

  // Copies a frame for the calls below, no larger than the options allow. False
  // if that failed.
  virtual bool SetImage(const Image& image) = 0;

  // The faces in that image, with the needed landmarks. Once for each image: a
  // second call finds none.
  virtual util::StatusOr<FaceInfo> DetectFaces() = 0;

  // Gives a face the landmarks that the options name, or none if they cannot be
  // seen. `frame` is the frame in its full size. An error says that there is no
  // such face.
  virtual util::Status DetectLandmarks(const Image& frame, int32_t face_index,
                                       FaceInfo* face_info) = 0;

 protected:
  // Logs why there is no result. Most reasons hold for many frames: each is
  // logged once.
  void Complain(const std::string& reason);

 private:
  std::set<std::string> complaints_;
};

using FaceTrackerFactory =
    std::function<std::unique_ptr<FaceTracker>(const FaceTrackerOptions&)>;

// Offers a way to find faces, in place of what was offered before. Each does so
// when the library is loaded.
void RegisterFaceTracker(Wrapper wrapper, FaceTrackerFactory factory);

// Null, and a warning in the log, if the tracker or its models are missing.
// `method` is kFaceSdk or kGpuLandmarks; any other number is an error.
std::unique_ptr<FaceTracker> CreateFaceTracker(
    int32_t method, const FaceTrackerOptions& options);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_H_
