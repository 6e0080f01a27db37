/*
 * Measures the time per frame of three ways to stabilise a video: an EisManager with gyro and lens
 * samples, the same with images, and OpenCV's videostab. CompareStabilizers makes one noisy clip
 * and hands it to functions of the same signature, with one thread and with eight. They prepare
 * their input before they start the stopwatch, and throw the resulting motions away.
 */
#include "wireless/android/camera/quillrun/compare/stabilizers.h"

#include <cstdio>
#include <vector>

#include "opencv2/core.hpp"
#include "opencv2/videostab/global_motion.hpp"
#include "opencv2/videostab/motion_stabilizing.hpp"
#include "wireless/android/camera/eis/lib_eis/eis_manager.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/quillrun/compare/stopwatch.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using eis::EisManager;
using eis::SyntheticCamera;
using Video = std::vector<llv::TestClip::Luma>;

constexpr int kNumFrames = 60;

// Each of these tells how many milliseconds a frame took.

double TimeManager(eis::Device device, int num_threads, bool reads_images,
                   const Video& video) {
  // Drops the results. It is declared before the manager, which holds a pointer to it, and is
  // therefore destroyed after it.
  class Ignore : public EisManager::EisCallbackBase {
    void OnResult(int64_t, const common::HomographyTransform&,
                  const eis::VertexGrid&) override {}
  } callback;
  eis::FastKLTParams tracking;
  tracking.num_detection_threads = tracking.tracker_num_threads = num_threads;
  EisManager manager(eis::CameraInfo(), SyntheticCamera::kWidth,
                     SyntheticCamera::kHeight, tracking,
                     eis::GetMotionFilteringParams(device), &callback);
  const SyntheticCamera camera;
  constexpr int kSamplesPerFrame = 7;  // At most.
  // All samples are there before the first frame, so handing them over costs no measured time.
  // These are 7 * (60 + 8) = 476, which reach at least eight frames beyond the last one.
  for (int i = 0; i < kSamplesPerFrame * (kNumFrames + 8); ++i) {
    manager.AddGyroSample(camera.Gyro(i));
    manager.AddLensOffsetSample(camera.LensOffset(i));
  }
  const Stopwatch stopwatch;
  for (int frame = 0; frame < kNumFrames; ++frame) {
    manager.ProcessFrame(video[frame], SyntheticCamera::Metadata(frame),
                         /*skip_motion_estimation=*/!reads_images,
                         /*timeout_ms=*/0);
  }
  // Elapsed time rather than processor time, so that the gain from more threads shows.
  return stopwatch.Milliseconds() / kNumFrames;
}

double TimeSensors(int num_threads, const Video& video) {
  return TimeManager(eis::kVideoDevice, num_threads, false, video);
}

double TimeImages(int num_threads, const Video& video) {
  return TimeManager(eis::kImageMotionDevice, num_threads, true, video);
}

double TimeOpenCv(int num_threads, const Video& video) {
  cv::setNumThreads(num_threads);
  std::vector<cv::Mat> frames;
  for (const llv::TestClip::Luma& luma : video) {
    // The matrix merely points at the luma plane and takes its rows to follow each other without
    // gaps, so the video has to outlive the frames.
    frames.emplace_back(luma.height, luma.width, CV_8UC1, luma.data);
  }
  cv::videostab::KeypointBasedMotionEstimator estimator(
      cv::makePtr<cv::videostab::MotionEstimatorRansacL2>());
  cv::videostab::GaussianMotionFilter filter;
  std::vector<cv::Mat> motions;
  const Stopwatch stopwatch;
  // Motions lie between neighbouring frames, so 60 frames give 59 of them, and the mean below
  // divides by that.
  for (int frame = 1; frame < kNumFrames; ++frame) {
    motions.push_back(estimator.estimate(frames[frame - 1], frames[frame]));
    // The range ends with the motion just added, so the filter smooths with the past alone, as if
    // the frames came live.
    filter.stabilize(frame - 1, motions, {0, frame - 1});
  }
  return stopwatch.Milliseconds() / (kNumFrames - 1);
}

}  // namespace

void CompareStabilizers() {
  const llv::TestClip clip(llv::TestClip::kPan, SyntheticCamera::kWidth,
                           SyntheticCamera::kHeight);
  Video video;
  for (int t = 0; t < kNumFrames; ++t) video.push_back(clip.NoisyFrame(t));
  const struct {
    const char* name;
    double (*time)(int num_threads, const Video& video);
  } stabilizers[] = {
      {"Stabiliser, gyro and lens", TimeSensors},
      {"Stabiliser, images", TimeImages},
      {"OpenCV videostab, images", TimeOpenCv},
  };
  std::printf(
      "                          Time per frame, ms\n"
      "                            1 thread  8 threads\n");
  // C++ leaves open which of the two calls below runs first. That does no harm, since each sets
  // its own number of threads and builds its own state.
  for (const auto& stabilizer : stabilizers) {
    std::printf("%-25s %10.2f %10.2f\n", stabilizer.name,
                stabilizer.time(1, video), stabilizer.time(8, video));
  }
}

}  // namespace quillrun
}  // namespace wireless_android_camera
