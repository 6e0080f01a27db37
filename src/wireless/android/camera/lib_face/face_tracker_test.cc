/*
 * Checks how face trackers are registered and created by method number, and which bytes their
 * options turn into. BlindTracker succeeds without looking at an image, so that nothing but the
 * creation is tested. MayBeMissing needs method 1 to have no maker when it begins, so no earlier
 * test may register one.
 */
#include "wireless/android/camera/lib_face/face_tracker.h"

#include <stdexcept>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::ElementsAre;

class BlindTracker : public FaceTracker {
 public:
  using FaceTracker::FaceTracker;
  bool SetImage(const Image&) override { return true; }
  util::StatusOr<FaceInfo> DetectFaces() override { return FaceInfo(); }
  util::Status DetectLandmarks(const Image&, int32_t, FaceInfo*) override {
    return util::OkStatus();
  }
};

TEST(FaceTrackerTest, IsMadeByWhoOffersIt) {
  RegisterFaceTracker(Wrapper::kFaceSdk, [](const FaceTrackerOptions& options) {
    return std::make_unique<BlindTracker>(options);
  });
  FaceTrackerOptions options;
  options.set_max_num_faces(2);
  const std::unique_ptr<FaceTracker> tracker = CreateFaceTracker(0, options);
  ASSERT_NE(tracker, nullptr);
  // The tracker must keep the 2 it was made with, whatever the caller does to the options later.
  options.set_max_num_faces(5);
  EXPECT_EQ(tracker->options().max_num_faces(), 2);
}

TEST(FaceTrackerTest, MayBeMissing) {
  const base::LogCapture log;
  EXPECT_EQ(CreateFaceTracker(1, {}), nullptr);
  RegisterFaceTracker(
      Wrapper::kGpuLandmarks,
      [](const FaceTrackerOptions&) -> std::unique_ptr<FaceTracker> {
        // The exception must not get out of CreateFaceTracker: it becomes null and a warning with
        // this text.
        throw std::runtime_error("Broken model");
      });
  EXPECT_EQ(CreateFaceTracker(1, {}), nullptr);
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre("No face tracker: method 1 is not part of this library.",
                  "No face tracker: Broken model"));

  // An unknown number is logged as an error, unlike a known method without a maker.
  EXPECT_EQ(CreateFaceTracker(2, {}), nullptr);
  EXPECT_THAT(log.Errors(), ElementsAre("Undefined method for face tracker."));
}

// Other programs read these bytes.
TEST(FaceTrackerOptionsTest, KeepTheirForm) {
  FaceTrackerOptions options;
  options.set_max_num_faces(-1);
  // 0x48 is field 9 as a varint (9 * 8 + 0). A negative int32 is extended to 64 bits, so that -1
  // takes ten bytes.
  EXPECT_EQ(options.SerializeAsString(),
            "\x48\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01");

  // 0x1A is field 3 in packed form, here with two bytes of values. It is read, but written back
  // unpacked, with the tag 0x18 before each value.
  ASSERT_TRUE(options.ParseFromString(std::string("\x1A\x02\x05\x07", 4)));
  EXPECT_THAT(options.landmark_ids(), ElementsAre(5, 7));
  EXPECT_EQ(options.SerializeAsString(), "\x18\x05\x18\x07");
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
