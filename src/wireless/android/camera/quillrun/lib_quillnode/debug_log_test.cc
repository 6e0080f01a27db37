/*
 * Writes logs into a temporary folder, reads them back and compares them with the expected text.
 * The fixture makes that folder the camera's data folder for the length of a test. The formatting
 * functions need no files and are tested without it.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/debug_log.h"

#include <filesystem>
#include <fstream>
#include <iterator>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/camera_data_dir.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

class DebugLogTest : public testing::Test {
 protected:
  DebugLogTest() {
    // DebugLog creates no folders, so "warping" has to exist before a test opens a file in it.
    std::filesystem::create_directories(dir_ + "/warping");
    platform::SetCameraDataDir(dir_);
  }
  ~DebugLogTest() override {
    platform::SetCameraDataDir("");
    // Each test starts with an empty folder, whatever the one before it wrote.
    std::filesystem::remove_all(dir_);
  }

  const std::string dir_ = testing::TempDir() + "debug_log_test";
};

TEST_F(DebugLogTest, StartsANewFileForEachVideo) {
  DebugLog log("Gyro log");
  ASSERT_TRUE(log.Open("warping/gyro_log", "134507_123456"));
  log.Write("a\n");
  log.Write("b\n");
  // Opens the second file without closing the first, whose two lines must still be complete.
  ASSERT_TRUE(log.Open("warping/gyro_log", "134508_000000"));
  log.Write("c\n");
  // The stream buffers its output, so the file is read only after closing.
  log.Close();
  const auto read = [this](const char* name) {
    std::ifstream file(dir_ + "/warping/" + name);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
  EXPECT_EQ(read("gyro_log_134507_123456.txt"), "a\nb\n");
  EXPECT_EQ(read("gyro_log_134508_000000.txt"), "c\n");
}

TEST_F(DebugLogTest, ReportsWhatItCannotWrite) {
  const base::LogCapture errors;
  DebugLog log("Gyro log");
  // Fails because the folder "nowhere" does not exist.
  EXPECT_FALSE(log.Open("nowhere/gyro_log", "1"));
  log.Write("lost\n");
  EXPECT_THAT(errors.Errors(), ElementsAre("opening file failed: " + dir_ +
                                               "/nowhere/gyro_log_1.txt",
                                           "Gyro log file is not open."));
  // An earlier failure must not keep the same object from opening a file later.
  EXPECT_TRUE(log.Open("warping/gyro_log", "1"));
}

TEST(DebugLogLinesTest, HaveTheFormatOfTheAnalysisTools) {
  EXPECT_THAT(DebugLogTime(),
              MatchesRegex("[0-2][0-9][0-5][0-9][0-5][0-9]_[0-9]{6}"));
  EXPECT_EQ(GyroLogLine({123456789012, 123456790000, 0.5f, -1, 0}, 7),
            "123456789 0.500000 -1.000000 0.000000 123456790 7\n");
  // Negative times are cut towards zero: -1500 gives -1, and -999 gives 0.
  EXPECT_EQ(GyroLogLine({-1500, -999, 0, 0, 0}, 0),
            "-1 0.000000 0.000000 0.000000 0 0\n");

  eis::FrameMetadata frame;
  frame.gyro_timestamp_ns = 1008750000;
  frame.exposure_time_ns = 10000000;
  frame.readout_duration_ns = 22500000;
  // Half of the 10 ms exposure, 5000000, is added to 1008750000. The lens offset was left at its
  // default, so that half stands alone in the fifth column.
  EXPECT_EQ(FrameLogLine(frame, 350, 42),
            "1013750000 10000000 350 22500000 5000000 1.0000 42\n");
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
