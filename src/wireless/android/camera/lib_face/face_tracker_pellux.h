#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_PELLUX_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_PELLUX_H_

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

#include "wireless/android/camera/lib_face/face_tracker.h"
#include "wireless/android/camera/lib_face/module_collector.h"

namespace wireless_android_camera {
namespace lib_face {

// What the tracker below asks of a module of the face library.
class PelluxModule {
 public:
  virtual ~PelluxModule() = default;
  virtual bool CanExecute(const std::string& command) const = 0;
  // The command says what `argument` points to.
  virtual void Execute(const std::string& command, const void* argument) = 0;
};

// Makes a module of a file's contents. Throws if these are broken.
using PelluxModuleReader =
    std::function<std::unique_ptr<PelluxModule>(const void* data, size_t size)>;

// The face library's build for this tracker offers itself when it is loaded.
void RegisterPelluxModuleReader(PelluxModuleReader reader);

// Prepares models that the owner brings for finding faces and landmarks. There
// are no frames to give it yet.
template <>
class FaceTrackerWrapper<Wrapper::kFaceLibrary>
    : public FaceTrackerWrapperBase {
 public:
  // Models whose names end in ".emd" are files in the options' folder, others
  // come from the collector. What is missing is an error in the log.
  FaceTrackerWrapper(const FaceTrackerOptions& options,
                     const ModuleCollector* collector);

  // Null if the model is missing.
  const PelluxModule* detection_module() const {
    return detection_module_.get();
  }
  const PelluxModule* landmark_module() const { return landmark_module_.get(); }

 private:
  std::unique_ptr<PelluxModule> detection_module_;
  std::unique_ptr<PelluxModule> landmark_module_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_FACE_TRACKER_PELLUX_H_
