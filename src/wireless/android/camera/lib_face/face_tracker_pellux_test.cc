/*
 * Checks how models are found, read and set up, without the real face library. The fixture
 * registers a reader that makes a scripted module from any bytes, and the module's contents are
 * simply the commands it accepts. Tests fill the collector or a folder, construct a tracker, and
 * then look at the recorded settings or the log.
 */
#include "wireless/android/camera/lib_face/face_tracker_pellux.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

using PelluxTracker = FaceTrackerWrapper<Wrapper::kFaceLibrary>;

// Its file lists the commands that it knows.
class ScriptedModule : public PelluxModule {
 public:
  explicit ScriptedModule(const std::string& commands) : commands_(commands) {}

  bool CanExecute(const std::string& command) const override {
    // A plain search in the text, so an empty file knows none of the commands used here.
    return commands_.find(command) != std::string::npos;
  }
  void Execute(const std::string& command, const void* argument) override {
    // Reads a float because that is what the tracker passes. It is copied, as the pointer need not
    // outlive the call.
    settings[command] = *static_cast<const float*>(argument);
  }

  std::map<std::string, float> settings;

 private:
  const std::string commands_;
};

const std::map<std::string, float>& SettingsOf(const PelluxModule* module) {
  // Throws if the module is of another type. The pointer itself must not be null.
  return dynamic_cast<const ScriptedModule&>(*module).settings;
}

class PelluxTrackerTest : public testing::Test {
 protected:
  PelluxTrackerTest() {
    RegisterPelluxModuleReader([](const void* data, size_t size) {
      return std::make_unique<ScriptedModule>(
          std::string(static_cast<const char*>(data), size));
    });
    Add("Portrait_FD_model", "set roll, set max objects");
    Add("LMspeed_600", "set roll");
    options_.set_face_detection_model("Portrait_FD_model");
    options_.set_landmark_model("LMspeed_600");
  }
  // The reader is global, so it is withdrawn to keep it from reaching later tests.
  ~PelluxTrackerTest() override { RegisterPelluxModuleReader(nullptr); }

  void Add(const char* name, const char* commands) {
    // The length leaves out the terminating zero.
    collector_.Add(name, commands, std::char_traits<char>::length(commands));
  }

  FaceTrackerOptions options_;
  ModuleCollector collector_;
};

TEST_F(PelluxTrackerTest, SetsUpItsModules) {
  const base::LogCapture log;
  const PelluxTracker tracker(options_, &collector_);
  // The map sorts its keys, which puts "set max objects" first although the tracker sets the roll
  // before it. The values are those of options that the test leaves alone.
  EXPECT_THAT(SettingsOf(tracker.detection_module()),
              ElementsAre(Pair("set max objects", 3), Pair("set roll", 90)));
  EXPECT_THAT(SettingsOf(tracker.landmark_module()),
              ElementsAre(Pair("set roll", 90)));
  EXPECT_THAT(log.Warnings(), IsEmpty());
}

TEST_F(PelluxTrackerTest, WarnsOfSettingsThatAModuleLacks) {
  // The entry exists but is empty: the modules load, and each setting leads to a warning instead
  // of an error.
  Add("nothing", "");
  options_.set_face_detection_model("nothing");
  options_.set_landmark_model("nothing");
  const base::LogCapture log;
  const PelluxTracker tracker(options_, &collector_);
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Ignore roll_angle in face detection.",
                          "Ignore max_num_faces in face detection.",
                          "Ignore roll_angle in landmark detection."));
}

TEST_F(PelluxTrackerTest, ReadsFilesFromTheModelFolder) {
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / "pellux_tracker";
  std::filesystem::create_directory(folder);
  // The temporary stream closes at the end of the statement, so the text is in the file before the
  // tracker reads it.
  std::ofstream(folder / "faces.emd") << "set roll";
  options_.set_model_dir(folder);
  options_.set_face_detection_model("faces.emd");
  // Only the end of the name counts.
  Add("landmarks.emd.2", "set roll");
  options_.set_landmark_model("landmarks.emd.2");
  const PelluxTracker tracker(options_, &collector_);
  EXPECT_THAT(SettingsOf(tracker.detection_module()),
              ElementsAre(Pair("set roll", 90)));
  // Had the name been taken for a file, this would be null, since the folder has no such file.
  EXPECT_NE(tracker.landmark_module(), nullptr);
  std::filesystem::remove_all(folder);
}

TEST_F(PelluxTrackerTest, SaysWhichModelsAreMissing) {
  options_.set_model_dir("models");
  options_.set_face_detection_model("faces.emd");
  options_.set_landmark_model("landmarks");
  const base::LogCapture log;
  const PelluxTracker tracker(options_, &collector_);
  // The first missing model does not stop the constructor, so the log names both, in the order of
  // loading.
  EXPECT_EQ(tracker.detection_module(), nullptr);
  EXPECT_EQ(tracker.landmark_module(), nullptr);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Cannot open models/faces.emd",
                          "The face module landmarks is not part of this "
                          "library."));
}

TEST_F(PelluxTrackerTest, NeedsTheFaceLibrary) {
  // Undoes the fixture's registration. Both models are still in the collector, so the errors can
  // only come from the absent reader.
  RegisterPelluxModuleReader(nullptr);
  const base::LogCapture log;
  const PelluxTracker tracker(options_, &collector_);
  EXPECT_EQ(tracker.detection_module(), nullptr);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Portrait_FD_model needs the face library, which is missing.",
                  "LMspeed_600 needs the face library, which is missing."));
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
