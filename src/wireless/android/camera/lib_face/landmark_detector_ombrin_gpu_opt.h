#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_OPT_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_OPT_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/lib_face/described_network.h"
#include "wireless/android/camera/lib_face/embedded_files.h"
#include "wireless/android/camera/lib_face/gpu_landmark_detector.h"

namespace wireless_android_camera {
namespace lib_face {

// The compiled programs of a detector, which spare later ones the compiler.
// Threads may share it.
class ProgramBinaryStore {
 public:
  struct Binaries {
    std::vector<uint8_t> crop;
    std::vector<uint8_t> reader;
    DescribedNetwork::Binaries network;
  };

  // The one that all detectors of the process share.
  static ProgramBinaryStore* OfProcess();

  // Null as long as there are none. They never change.
  const Binaries* Get() const;
  // Keeps what is there already.
  void Set(Binaries binaries);

 private:
  mutable absl::Mutex mutex_;
  std::optional<Binaries> binaries_ ABSL_GUARDED_BY(mutex_);
};

// Runs the landmark model as hand-written programs, which takes less time than
// the inference engine does.
class OmbrinLandmarkDetectorGPUOptimized : public GpuLandmarkDetector {
 public:
  // The files hold "contours.tfl.json" with all that it names, see
  // embedded_files.h.
  explicit OmbrinLandmarkDetectorGPUOptimized(
      const common::EmbeddedFile* files = kShaderRepository,
      ProgramBinaryStore* store = ProgramBinaryStore::OfProcess());

  // Lets later detectors start faster. False if there is nothing to store.
  bool StoreProgramBinaries();

 private:
  class Network;

  bool InitializeModel(const common::EmbeddedFile* files);

  ProgramBinaryStore* const store_;
  const Network* network_ = nullptr;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_LANDMARK_DETECTOR_OMBRIN_GPU_OPT_H_
