/*
 * Checks Module against a scripted library: the fatal misuses, what a failed Load leaves behind,
 * and how often an error is logged. The scripts stay in the hands of the tests, which change them
 * after loading and read back what arrived.
 */
#include "albari/vision/face/sdk/internal/module.h"

#include "albari/vision/face/sdk/internal/scripted_face_library.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace albari_vision_face_sdk {
namespace {

using testing::ElementsAre;

// First, since the library stays ready.
TEST(ModuleDeathTest, MisuseEndsTheProcess) {
  Module module;
  // The statement runs in a child process, so this one lives on to call InitSdk.
  EXPECT_DEATH((void)module.Load("faces.emd"), "SDK was not initialized!");
  InitSdk();
  EXPECT_DEATH(module.SetRoll(90), "No module loaded!");
}

TEST(ModuleTest, KeepsTheLastOneThatWasLoaded) {
  InitSdk();
  ScriptedFaceLibrary library;
  ModuleScript& script = library.modules["faces.emd"];
  script.commands["set range"] = {0, 0};
  Module module;
  ASSERT_TRUE(module.Load("faces.emd"));
  const base::LogCapture log;
  EXPECT_FALSE(module.Load("nothing.emd"));
  EXPECT_FALSE(module.Load("picture", 7));
  EXPECT_THAT(log.Errors(), ElementsAre("nothing.emd is missing.",
                                        "Incorrect object loaded: picture"));
  // Both failed loads left the first module in place, so the range still reaches its script.
  EXPECT_TRUE(module.SetRange(12, 240));
  EXPECT_THAT(script.commands["set range"], ElementsAre(12, 240));
  EXPECT_FALSE(module.SetRoll(90));
}

TEST(ModuleTest, SaysOnceWhatGoesWrongInEveryFrame) {
  InitSdk();
  ScriptedFaceLibrary library;
  ModuleScript& script = library.modules["faces.emd"];
  Module module;
  ASSERT_TRUE(module.Load("faces.emd"));
  const base::LogCapture log;
  // Three frames fail, one of them after a good frame, yet one error is logged.
  for (const bool fails : {true, true, false, true}) {
    script.fails = fails;
    EXPECT_EQ(module.Process(ScriptedCarrier()), !fails);
  }
  EXPECT_THAT(log.Errors(), ElementsAre("Color image required"));
}

}  // namespace
}  // namespace albari_vision_face_sdk
