/*
 * Turns two model names into modules of the face library and passes the options on to them as
 * commands. A name leads either to a file or to an entry of the collector, and the bytes found
 * there go through one registered reader, which has to be in place before a tracker is
 * constructed. A step that fails is logged and leaves a null module, and construction goes on with
 * the rest.
 */
#include "wireless/android/camera/lib_face/face_tracker_pellux.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/file_path.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

// Set when the library is loaded, read afterwards.
PelluxModuleReader& RegisteredReader() {
  // Created at first use, so it is ready even if a registration runs during static initialization.
  // It is not deleted, so it also outlasts static destructors.
  static PelluxModuleReader* const reader = new PelluxModuleReader;
  return *reader;
}

std::unique_ptr<PelluxModule> ReadModule(const void* data, size_t size,
                                         const std::string& name) {
  // Calling an empty std::function would throw.
  if (RegisteredReader() == nullptr) {
    LOG(ERROR) << name << " needs the face library, which is missing.";
    return nullptr;
  }
  return RegisteredReader()(data, size);
}

std::unique_ptr<PelluxModule> LoadModule(const std::string& name,
                                         const FaceTrackerOptions& options,
                                         const ModuleCollector& collector) {
  if (base::FileExtension(name) == "emd") {
    const std::string path = base::JoinPath(options.model_dir(), name);
    const std::optional<std::vector<uint8_t>> file =
        pellux::ReadFileToVector(path);
    if (!file.has_value()) {
      LOG(ERROR) << "Cannot open " << path;
      return nullptr;
    }
    // The file's bytes are freed on return, so the module must not keep pointers to them.
    return ReadModule(file->data(), file->size(), path);
  }
  const void* data;
  size_t size;
  if (!collector.Get(name, &data, &size)) {
    LOG(ERROR) << "The face module " << name << " is not part of this library.";
    return nullptr;
  }
  return ReadModule(data, size, name);
}

void Set(PelluxModule* module, const char* command, float value,
         const char* warning) {
  // LoadModule has already logged why the module is missing, so no warning follows.
  if (module == nullptr) return;
  if (module->CanExecute(command)) {
    // The commands used here take a float, so max_num_faces is converted too. The pointer is good
    // for the duration of the call.
    module->Execute(command, &value);
  } else {
    LOG(WARNING) << warning;
  }
}

}  // namespace

// Passing null withdraws the reader.
void RegisterPelluxModuleReader(PelluxModuleReader reader) {
  RegisteredReader() = std::move(reader);
}

FaceTrackerWrapper<Wrapper::kFaceLibrary>::FaceTrackerWrapper(
    const FaceTrackerOptions& options, const ModuleCollector* collector)
    : FaceTrackerWrapperBase(options) {
  // Required even if both names lead to files and the collector is not asked.
  CHECK(collector != nullptr) << "Invalid module collector.";
  detection_module_ =
      LoadModule(options.face_detection_model(), options, *collector);
  Set(detection_module_.get(), "set roll", options.roll_angle(),
      "Ignore roll_angle in face detection.");
  Set(detection_module_.get(), "set max objects", options.max_num_faces(),
      "Ignore max_num_faces in face detection.");
  landmark_module_ = LoadModule(options.landmark_model(), options, *collector);
  Set(landmark_module_.get(), "set roll", options.roll_angle(),
      "Ignore roll_angle in landmark detection.");
}

}  // namespace lib_face
}  // namespace wireless_android_camera
