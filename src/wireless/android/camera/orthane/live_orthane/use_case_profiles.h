#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_USE_CASE_PROFILES_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_USE_CASE_PROFILES_H_

#include <cstdint>
#include <string>

#include "util/task/statusor.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane.pb.h"

namespace wireless_android_camera {
namespace orthane {

// What face correction is needed for. Callers use the numbers.
enum UseCase : int32_t {
  kDefaultUseCase = 0,
  kLinuxOfflineProcessing = 1,
  kFrontPhotoPreview = 2,
  kMoment = 3,
  kRearPhoto = 4,
  kTavik = 5,
  kUnsupported = 6,
};

// The name of its profile; that of kDefaultUseCase for other numbers.
std::string UseCaseName(int32_t use_case);

UseCaseProfiles BuildUseCaseProfiles();

// INVALID_ARGUMENT for those without a profile.
util::StatusOr<UseCaseOptions> GetUseCaseOptions(int32_t use_case);

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_USE_CASE_PROFILES_H_
