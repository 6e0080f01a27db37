#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_H_

#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/lib_face/embedded_files.h"
#include "wireless/android/camera/lib_face/gpu_landmark_detector.h"

namespace wireless_android_camera {
namespace lib_face {

// Runs the landmark model in the inference engine. It takes any model with a
// grey image in three channels as its first input, and x and y of each landmark
// as its first output, in a single row of numbers.
class OmbrinLandmarkDetectorGPU : public GpuLandmarkDetector {
 public:
  // The models hold "contours.tfl", see embedded_files.h.
  explicit OmbrinLandmarkDetectorGPU(
      const common::EmbeddedFile* models = kContourModel);

 private:
  bool InitializeModel(const common::EmbeddedFile* models);
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_H_
