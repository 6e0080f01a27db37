/*
 * Builds the fixed option sets for face correction and looks them up by use case number.
 * BuildUseCaseProfiles stores two of them in a map under the names that UseCaseName gives, and
 * GetUseCaseOptions builds that map afresh on each call and copies one entry out. No state is kept
 * between calls.
 */
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

Vec2i Size(int32_t x, int32_t y) {
  Vec2i size;
  size.set_x(x);
  size.set_y(y);
  return size;
}

UseCaseOptions DefaultOptions() {
  UseCaseOptions options;
  *options.mutable_grid_size() = Size(100, 75);
  PipelineOptions* const pipeline = options.mutable_pipeline_options();
  pipeline->set_segmenter_type(PORTRAIT_SEGMENTER);
  pipeline->set_mask_sampler_type(NEAREST_FACE_WEIGHT_SAMPLER);
  pipeline->set_optimizer_type(SPARSE_OPTIMIZER);
  // Profiles were written with single precision, which shows in their bytes.
  options.mutable_modulator_option()->set_center_radius(0.1f);
  options.mutable_modulator_option()->set_softness(0.1f);
  return options;
}

UseCaseOptions FrontPhotoPreviewOptions() {
  UseCaseOptions options;
  *options.mutable_grid_size() = Size(33, 25);
  PipelineOptions* const pipeline = options.mutable_pipeline_options();
  pipeline->set_segmenter_type(FACE_BOX_SEGMENTER);
  pipeline->set_mask_sampler_type(NEAREST_FACE_WEIGHT_SAMPLER);
  pipeline->set_optimizer_type(SPARSE_OPTIMIZER);
  options.mutable_face_box_padding()->set_x(0.2f);
  options.mutable_face_box_padding()->set_y(0.2f);

  lib_face::FaceTrackerOptions* const tracker =
      pipeline->mutable_face_tracker_options();
  tracker->set_model_dir("");
  tracker->set_face_detection_model("Portrait_FD_model");
  tracker->set_landmark_model("LMspeed_600");
  // The ids are not sorted, and the repeated field keeps the order in which they are added.
  for (const int32_t id :
       {312, 4, 302, 5, 241, 316, 314, 315, 240, 2, 300, 3}) {
    tracker->add_landmark_ids(id);
  }
  return options;
}

}  // namespace

std::string UseCaseName(int32_t use_case) {
  switch (use_case) {
    case kLinuxOfflineProcessing:
      return "linux_offline_processing";
    case kFrontPhotoPreview:
      return "tolva19_front_photo_preview";
    case kMoment:
      return "tolva19_moment";
    case kRearPhoto:
      return "tolva19_rear_photo";
    case kTavik:
      return "tolva19_tavik";
    case kUnsupported:
      return "unsupported";
    // kDefaultUseCase comes here together with numbers outside the enum, so the name alone does
    // not show that a use case is known.
    default:
      return "default";
  }
}

UseCaseProfiles BuildUseCaseProfiles() {
  UseCaseProfiles profiles;
  auto& options = *profiles.mutable_profiles();
  options[UseCaseName(kDefaultUseCase)] = DefaultOptions();
  options[UseCaseName(kFrontPhotoPreview)] = FrontPhotoPreviewOptions();
  return profiles;
}

util::StatusOr<UseCaseOptions> GetUseCaseOptions(int32_t use_case) {
  // Tested before the lookup because the name is no guard: 7 is named "default" and would find
  // that profile, while kMoment has a name that is not in the map, where at() is fatal.
  if (use_case != kDefaultUseCase && use_case != kFrontPhotoPreview) {
    return util::InvalidArgumentError("Unsupported use case.");
  }
  // The map belongs to a temporary, so the entry is copied into the result before the temporary
  // goes away at the end of the statement.
  return BuildUseCaseProfiles().profiles().at(UseCaseName(use_case));
}

}  // namespace orthane
}  // namespace wireless_android_camera
