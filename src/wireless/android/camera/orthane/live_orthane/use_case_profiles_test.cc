/*
 * Pins the contents of the two stored profiles and the refusal of other use cases. Use cases and
 * module types are written as plain numbers, so renumbering an enum makes a test fail even where
 * the code still agrees with itself. Parts that a profile leaves out are checked through their
 * has_ methods, since a plain read would give default values.
 */
#include "wireless/android/camera/orthane/live_orthane/use_case_profiles.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

TEST(UseCaseProfilesTest, PreviewsFromTheFrontCameraByFaceBoxes) {
  const UseCaseOptions options = *GetUseCaseOptions(2);
  EXPECT_EQ(options.grid_size().x(), 33);
  EXPECT_EQ(options.grid_size().y(), 25);
  EXPECT_FALSE(options.has_modulator_option());
  // Single precision, widened.
  EXPECT_EQ(options.face_box_padding().x(), 0.20000000298023224);
  EXPECT_EQ(options.face_box_padding().y(), 0.20000000298023224);

  const PipelineOptions& pipeline = options.pipeline_options();
  EXPECT_EQ(pipeline.segmenter_type(), 1);
  EXPECT_EQ(pipeline.mask_sampler_type(), 22);
  EXPECT_EQ(pipeline.optimizer_type(), 12);
  EXPECT_FALSE(pipeline.has_mesh_optimizer_options());

  const lib_face::FaceTrackerOptions& tracker = pipeline.face_tracker_options();
  EXPECT_TRUE(tracker.has_model_dir());
  EXPECT_EQ(tracker.model_dir(), "");
  EXPECT_EQ(tracker.face_detection_model(), "Portrait_FD_model");
  EXPECT_EQ(tracker.landmark_model(), "LMspeed_600");
  // ElementsAre compares the order too, so sorting the ids in the profile would fail here.
  EXPECT_THAT(
      tracker.landmark_ids(),
      testing::ElementsAre(312, 4, 302, 5, 241, 316, 314, 315, 240, 2, 300, 3));
}

TEST(UseCaseProfilesTest, SegmentsPortraitsByDefault) {
  const UseCaseOptions options = *GetUseCaseOptions(0);
  EXPECT_EQ(options.grid_size().x(), 100);
  EXPECT_EQ(options.grid_size().y(), 75);
  EXPECT_FALSE(options.has_face_box_padding());
  // Widening 0.1f gives this value and not the double 0.1, so dropping the suffix in the profile
  // would fail here.
  EXPECT_EQ(options.modulator_option().center_radius(), 0.10000000149011612);
  EXPECT_EQ(options.modulator_option().softness(), 0.10000000149011612);
  EXPECT_EQ(options.pipeline_options().segmenter_type(), 2);
  EXPECT_EQ(options.pipeline_options().mask_sampler_type(), 22);
  EXPECT_EQ(options.pipeline_options().optimizer_type(), 12);
  EXPECT_FALSE(options.pipeline_options().has_face_tracker_options());
}

TEST(UseCaseProfilesTest, RefusesAllOthers) {
  // -1 and 7 lie just outside the enum. UseCaseName calls both "default", yet they must not get
  // the default profile.
  for (const int32_t use_case : {-1, 1, 3, 4, 5, 6, 7}) {
    EXPECT_EQ(GetUseCaseOptions(use_case).status(),
              util::InvalidArgumentError("Unsupported use case."))
        << use_case;
  }
}

TEST(UseCaseProfilesTest, NamesItsProfiles) {
  const UseCaseProfiles profiles = BuildUseCaseProfiles();
  EXPECT_EQ(profiles.profiles_size(), 2);
  EXPECT_TRUE(profiles.profiles().contains("tolva19_front_photo_preview"));
  EXPECT_TRUE(profiles.profiles().contains("default"));
  // A use case can have a name of its own without having a profile.
  EXPECT_EQ(UseCaseName(5), "tolva19_tavik");
  EXPECT_EQ(UseCaseName(7), "default");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
