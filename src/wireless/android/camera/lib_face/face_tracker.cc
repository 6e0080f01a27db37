/*
 * Keeps a table from tracking method to factory and builds trackers from it. Registrations fill
 * the table; CreateFaceTracker looks up a factory, runs it and turns exceptions into a log line
 * and null, so callers have only null to check.
 */
#include "wireless/android/camera/lib_face/face_tracker.h"

#include <exception>
#include <map>
#include <utility>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

struct Registry {
  absl::Mutex mutex;
  std::map<Wrapper, FaceTrackerFactory> factories ABSL_GUARDED_BY(mutex);
};

// Works before and after main.
Registry& GetRegistry() {
  static Registry* const registry = new Registry;
  return *registry;
}

FaceTrackerFactory FindFactory(Wrapper wrapper) {
  Registry& registry = GetRegistry();
  absl::MutexLock lock(&registry.mutex);
  const auto factory = registry.factories.find(wrapper);
  // Returns a copy, so the factory runs after the lock is released and may use the registry
  // itself.
  return factory == registry.factories.end() ? nullptr : factory->second;
}

}  // namespace

void FaceTracker::Complain(const std::string& reason) {
  // The whole text is compared, so a reason with a changing number in it would be logged for each
  // number.
  if (complaints_.insert(reason).second) LOG(WARNING) << reason;
}

void RegisterFaceTracker(Wrapper wrapper, FaceTrackerFactory factory) {
  Registry& registry = GetRegistry();
  absl::MutexLock lock(&registry.mutex);
  registry.factories[wrapper] = std::move(factory);
}

std::unique_ptr<FaceTracker> CreateFaceTracker(
    int32_t method, const FaceTrackerOptions& options) {
  const auto wrapper = static_cast<Wrapper>(method);
  // Method 2, kFaceLibrary, is refused here too, even if a factory is registered for it.
  if (wrapper != Wrapper::kFaceSdk && wrapper != Wrapper::kGpuLandmarks) {
    LOG(ERROR) << "Undefined method for face tracker.";
    return nullptr;
  }
  const FaceTrackerFactory factory = FindFactory(wrapper);
  if (factory == nullptr) {
    LOG(WARNING) << "No face tracker: method " << method
                 << " is not part of this library.";
    return nullptr;
  }
  // The face library throws.
  try {
    // A factory may also return null without throwing, which is passed on without a further
    // message.
    return factory(options);
  } catch (const std::exception& error) {
    LOG(WARNING) << "No face tracker: " << error.what();
  } catch (...) {
    LOG(WARNING) << "No face tracker: its models cannot be loaded.";
  }
  return nullptr;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
