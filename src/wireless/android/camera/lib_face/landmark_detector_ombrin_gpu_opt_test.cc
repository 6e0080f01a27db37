/*
 * Tests the detector from creation to teardown on a small network whose results are known, next to
 * a host that uses GL itself. ExpectDetection is the common check: it runs a detection, compares
 * the landmarks and makes sure that the host can still draw. Two GL functions are replaced for the
 * whole test program, so that a test can pretend that the GPU has run out of memory. The other
 * tests fill the store with good or broken binaries, or leave out or spoil files, and look at the
 * result and the log.
 */
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"

#include <GLES3/gl31.h>
#include <dlfcn.h>

#include <atomic>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/lib_face/gpu_test_util.h"

namespace {

// Atomic because dispatches may come from another thread than the test's.
std::atomic<bool> gpu_is_full{false};
// One per thread, as GL errors belong to a context and a context is current on one thread at a
// time.
thread_local GLenum gpu_error = GL_NO_ERROR;

}  // namespace

// A GPU without memory leaves out what it should do, and only says so later.
extern "C" void glDispatchCompute(GLuint x, GLuint y, GLuint z) {
  // The test program's own definition is found before the driver's, and RTLD_NEXT finds the one
  // behind it. Being static, the lookup happens once.
  static const auto drivers = reinterpret_cast<decltype(&glDispatchCompute)>(
      dlsym(RTLD_NEXT, "glDispatchCompute"));
  if (gpu_is_full) {
    gpu_error = GL_OUT_OF_MEMORY;
  } else {
    drivers(x, y, z);
  }
}

extern "C" GLenum glGetError() {
  static const auto drivers =
      reinterpret_cast<decltype(&glGetError)>(dlsym(RTLD_NEXT, "glGetError"));
  // Reading an error clears it, as in GL. An error of the driver's own stays pending until the
  // next call.
  const GLenum error = std::exchange(gpu_error, GL_NO_ERROR);
  return error != GL_NO_ERROR ? error : drivers();
}

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class OmbrinLandmarkDetectorGPUOptimizedTest : public testing::Test {
 protected:
  OmbrinLandmarkDetectorGPUOptimizedTest() { aion::Init(); }
  ~OmbrinLandmarkDetectorGPUOptimizedTest() override { aion::Deinit(); }

  void ExpectDetection(OmbrinLandmarkDetectorGPUOptimized* detector) {
    DieImage die;
    std::vector<common::Vector3_32f> landmarks;
    EXPECT_TRUE(detector->DetectLandmarks(die.plane(), kDie, &landmarks));
    EXPECT_THAT(landmarks, SizeIs(133));
    ExpectSpots(landmarks);
    // The detector works on the host's thread and must leave the host's context current and
    // usable.
    EXPECT_TRUE(host_.Works());
  }

  const platform::EglTestHost host_;
  const aion::Standin ion_;
  const std::vector<common::EmbeddedFile> files_ = MakeSpotNetwork();
  ProgramBinaryStore store_;
};

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, FindsLandmarksInATiltedRegion) {
  {
    OmbrinLandmarkDetectorGPUOptimized detector(files_.data(), &store_);
    EXPECT_TRUE(host_.Works());
    ExpectDetection(&detector);
  }
  EXPECT_TRUE(host_.Works());
  // The detector and the image are gone by now, so anything still counted would be a leak.
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  EXPECT_EQ(ion_.counts().blocks, 0);
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, ComesAndGoesWhileTheHostDraws) {
  std::atomic<bool> done{false};
  std::thread painter([&done] {
    // Has a context of its own and draws without pause while detectors are created and destroyed
    // on the other threads.
    const platform::EglTestHost canvas;
    while (!done) ASSERT_TRUE(canvas.Works());
  });
  std::vector<std::thread> threads;
  for (int i = 0; i < 2; ++i) {
    // Two threads make ten detectors each. They share the files and the store, which stays empty
    // because none of them stores binaries.
    threads.emplace_back([this] {
      for (int j = 0; j < 10; ++j) {
        OmbrinLandmarkDetectorGPUOptimized detector(files_.data(), &store_);
        DieImage die;
        std::vector<common::Vector3_32f> landmarks;
        EXPECT_TRUE(detector.DetectLandmarks(die.plane(), kDie, &landmarks));
        ExpectSpots(landmarks);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // Set after the detectors have finished, so the painter draws during all of their work. The join
  // must follow before done goes out of scope, as the painter reads it.
  done = true;
  painter.join();
  EXPECT_TRUE(host_.Works());
  EXPECT_EQ(ion_.counts().native_buffers, 0);
  EXPECT_EQ(ion_.counts().blocks, 0);
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, SparesLaterOnesTheCompiler) {
  {
    OmbrinLandmarkDetectorGPUOptimized first(files_.data(), &store_);
    EXPECT_TRUE(first.StoreProgramBinaries());
  }
  const ProgramBinaryStore::Binaries* const stored = store_.Get();
  ASSERT_NE(stored, nullptr);
  // Starts after the first detector, so the log holds only what happens from the second one on.
  const base::LogCapture log;
  OmbrinLandmarkDetectorGPUOptimized second(files_.data(), &store_);
  EXPECT_THAT(log.Infos(), Contains("Using precompiled binaries. Number = 2"));
  ExpectDetection(&second);
  // Succeeds because the store is already filled, and leaves the first set in place.
  EXPECT_TRUE(second.StoreProgramBinaries());
  EXPECT_EQ(store_.Get(), stored);
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, CompilesWhatTheDriverRefuses) {
  ProgramBinaryStore::Binaries binaries;
  // Five bytes that are no program: the driver must refuse them, and the detector has to compile
  // the source instead of giving up.
  binaries.crop = binaries.reader = {1, 2, 3, 4, 5};
  // The key names a program by its header, its layout line with workgroups of 8 by 4, and its
  // body.
  binaries.network[{"mediump.header.comp",
                    "layout(local_size_x = 8, local_size_y = 4, local_size_z = "
                    "1) in;\n",
                    "square.body.comp"}] = {1, 2, 3, 4, 5};
  store_.Set(binaries);
  OmbrinLandmarkDetectorGPUOptimized detector(files_.data(), &store_);
  ExpectDetection(&detector);
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, SaysWhatIsMissing) {
  // The detector gets a pointer without a count. A single default entry makes a list in which no
  // file is found.
  const std::vector<common::EmbeddedFile> nothing(1);
  const base::LogCapture log;
  OmbrinLandmarkDetectorGPUOptimized detector(nothing.data(), &store_);
  EXPECT_FALSE(detector.initialized());
  EXPECT_FALSE(detector.StoreProgramBinaries());
  EXPECT_EQ(store_.Get(), nullptr);
  EXPECT_THAT(log.Errors(),
              ElementsAre("contours.tfl.json is not part of this library."));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Contour model cannot be initialized!"));
  EXPECT_THAT(
      log.Infos(),
      ElementsAre("Failed to initialize model for precompiled binaries."));
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, FindsNothingByBrokenWeights) {
  std::vector<common::EmbeddedFile> files = files_;
  // At the front, so a search from the start meets it before any other file of that name. The
  // length is given because the data contains zero bytes, which would end a C string.
  files.insert(
      files.begin(),
      MakeEmbeddedFile("buffer_3_1.f16", {"\0\x7E\0\x7E\0\x7E\0\x7E", 8}));
  OmbrinLandmarkDetectorGPUOptimized detector(files.data(), &store_);
  DieImage die;
  std::vector<common::Vector3_32f> landmarks;
  // Starts after creation, so the one error expected below comes from the detection.
  const base::LogCapture log;
  EXPECT_FALSE(detector.DetectLandmarks(die.plane(), kDie, &landmarks));
  EXPECT_THAT(landmarks, IsEmpty());
  EXPECT_THAT(log.Errors(),
              ElementsAre("The landmark network gives no numbers."));
}

TEST_F(OmbrinLandmarkDetectorGPUOptimizedTest, FindsNothingOnAFullGpu) {
  OmbrinLandmarkDetectorGPUOptimized detector(files_.data(), &store_);
  ExpectDetection(&detector);
  // The buffers still hold the result of the detection before. Without a look at the GL error,
  // those old landmarks could pass for new ones.
  gpu_is_full = true;
  DieImage die;
  std::vector<common::Vector3_32f> landmarks;
  EXPECT_FALSE(detector.DetectLandmarks(die.plane(), kDie, &landmarks));
  EXPECT_THAT(landmarks, IsEmpty());
  // The flag is shared by all tests of the program and must not stay set. The detection that
  // follows shows that the detector recovers.
  gpu_is_full = false;
  ExpectDetection(&detector);
}

// A network description that lacks something, and the one error it must lead to.
struct IncompleteCase {
  const char* name;
  const char* description;
  const char* error;
};

class IncompleteNetworkTest
    : public OmbrinLandmarkDetectorGPUOptimizedTest,
      public testing::WithParamInterface<IncompleteCase> {};

TEST_P(IncompleteNetworkTest, FindsNothing) {
  const std::vector<common::EmbeddedFile> files =
      MakeSpotNetwork(GetParam().description);
  const base::LogCapture log;
  OmbrinLandmarkDetectorGPUOptimized detector(files.data(), &store_);
  EXPECT_FALSE(detector.initialized());
  // Exactly one error, so the first problem found must also end the initialization.
  EXPECT_THAT(log.Errors(), ElementsAre(GetParam().error));
  DieImage die;
  std::vector<common::Vector3_32f> landmarks;
  // A detector that failed to initialize can still be called, and it reports failure with no
  // landmarks.
  EXPECT_FALSE(detector.DetectLandmarks(die.plane(), kDie, &landmarks));
  EXPECT_THAT(landmarks, IsEmpty());
}

// An output needs 2 * 133 * 4 = 1064 bytes. The 1088 of the first case are enough, so only the
// input is missing there, while 1060 is one float short and counts as no output.
INSTANTIATE_TEST_SUITE_P(
    OmbrinLandmarkDetectorGPUOptimized, IncompleteNetworkTest,
    testing::Values(
        IncompleteCase{
            "NoInput",
            R"({"buffers": [{"texbuf_id": "output", "size": 1088}]})",
            "Can't find input buffer!"},
        IncompleteCase{"NoOutput",
                       R"({"textures": [{"texbuf_id": "input",
                           "dimension": [9, 9], "type": "GL_RGBA8"}]})",
                       "Can't find output buffer!"},
        IncompleteCase{"ShortOutput",
                       R"({"buffers": [{"texbuf_id": "output", "size": 1060}],
                           "textures": [{"texbuf_id": "input",
                           "dimension": [9, 9], "type": "GL_RGBA8"}]})",
                       "Can't find output buffer!"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
