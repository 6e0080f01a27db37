/*
 * Builds a face tracker on a collector with a single model entry and checks that its detection
 * module accepts one command, rejects another and logs no error.
 */
#include "wireless/android/camera/lib_face/toolkit_pellux_module.h"

#include <exception>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_module.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

TEST(ToolkitPelluxModuleTest, ServesTheTracker) {
  pellux_face::esa_initLib();
  const std::string file = "esa_TestModule";
  ModuleCollector collector;
  // Both model options below name this entry. The string is declared before the collector and the
  // tracker, so its bytes outlive them.
  collector.Add("faces", file.data(), file.size());
  FaceTrackerOptions options;
  options.set_face_detection_model("faces");
  options.set_landmark_model("faces");
  // Capturing starts before the tracker exists, so errors from its construction count too.
  const base::LogCapture log;
  // Refers to the reader, so that the linker keeps what registers it.
  EXPECT_THROW(ReadToolkitModule("", 0), std::exception);
  const FaceTrackerWrapper<Wrapper::kFaceLibrary> tracker(options, &collector);
  ASSERT_NE(tracker.detection_module(), nullptr);
  EXPECT_TRUE(tracker.detection_module()->CanExecute("set gain"));
  EXPECT_FALSE(tracker.detection_module()->CanExecute("set roll"));
  EXPECT_THAT(log.Errors(), testing::IsEmpty());
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
