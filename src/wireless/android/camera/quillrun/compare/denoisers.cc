#include "wireless/android/camera/quillrun/compare/denoisers.h"

#include <HalideRuntime.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "base/check.h"
#include "opencv2/core.hpp"
#include "opencv2/photo.hpp"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/llv/lib_llv/clip_score.h"
#include "wireless/android/camera/quillrun/compare/stopwatch.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using llv::ClipScore;
using llv::TestClip;
using Video = std::vector<TestClip::Luma>;

constexpr int32_t kWidth = ClipScore::kWidth;
constexpr int32_t kHeight = ClipScore::kHeight;

struct Denoiser {
  const char* name;
  int num_frames;  // At least ClipScore::kNumFrames.
  // Replaces the frames by what becomes of them, and tells how many
  // milliseconds each took.
  std::function<double(int num_threads, Video* video)> denoise;
};

double DenoiseByNode(const std::string& tuning, int num_threads, Video* video) {
  // Threads that exist already would work on.
  halide_shutdown_thread_pool();
  halide_set_num_threads(num_threads);
  LlvTestHost host(kWidth, kHeight, tuning);
  double total_ms = 0;
  for (size_t t = 0; t < video->size(); ++t) {
    host.Process(t, (*video)[t]);
    (*video)[t] = host.output().y;
    total_ms += host.runtime_ms();
  }
  return total_ms / video->size();
}

// Sends the frames through a filter of the command-line tool, and tells how
// many milliseconds that took. "null" does nothing.
double RunFfmpeg(const std::string& filter, int num_threads, Video* video) {
  const std::filesystem::path dir =
      std::filesystem::temp_directory_path() / "quillrun_compare";
  std::filesystem::create_directories(dir);
  const std::string input = dir / "input.yuv", output = dir / "output.yuv";
  const std::string grey_chroma(kWidth * kHeight / 2, '\x80');
  std::ofstream input_file(input, std::ios::binary);
  for (const TestClip::Luma& frame : *video) {
    input_file.write(reinterpret_cast<const char*>(frame.data),
                     kWidth * kHeight);
    input_file << grey_chroma;
  }
  input_file.close();

  const std::string format = absl::StrCat("-f rawvideo -pix_fmt yuv420p -s ",
                                          kWidth, "x", kHeight, " ");
  const std::string command = absl::StrCat(
      "ffmpeg -v error -y -filter_threads ", num_threads, " ", format, "-i '",
      input, "' -vf ", filter, " ", format, "'", output, "'");
  const Stopwatch stopwatch;
  CHECK_EQ(std::system(command.c_str()), 0) << command;
  const double runtime_ms = stopwatch.Milliseconds();

  std::ifstream output_file(output, std::ios::binary);
  for (TestClip::Luma& frame : *video) {
    output_file.read(reinterpret_cast<char*>(frame.data), kWidth * kHeight);
    output_file.ignore(grey_chroma.size());
  }
  CHECK(output_file.good());
  std::filesystem::remove_all(dir);
  return runtime_ms;
}

double DenoiseByFfmpeg(const std::string& filter, int num_threads,
                       Video* video) {
  const Video noisy = *video;
  // The quickest of a few runs counts: others may want the processor, too.
  constexpr int kNumRuns = 3;
  double filter_ms = INFINITY, overhead_ms = INFINITY;
  for (int i = 0; i < kNumRuns; ++i) {
    Video copy = noisy;
    overhead_ms = std::min(overhead_ms, RunFfmpeg("null", num_threads, &copy));
    *video = noisy;
    filter_ms = std::min(filter_ms, RunFfmpeg(filter, num_threads, video));
    if (filter_ms > 10 * overhead_ms) break;  // Hardly depends on others.
  }
  return (filter_ms - overhead_ms) / video->size();
}

// Compares each frame with its neighbours. The first ones do not count and
// stay.
double DenoiseByOpenCv(float strength, int num_threads, Video* video) {
  cv::setNumThreads(num_threads);
  std::vector<cv::Mat> noisy;
  for (const TestClip::Luma& frame : *video) {
    noisy.push_back(cv::Mat(kHeight, kWidth, CV_8UC1, frame.data).clone());
  }
  const Stopwatch stopwatch;
  for (int t = ClipScore::kFirstFrame; t < ClipScore::kNumFrames; ++t) {
    cv::Mat denoised(kHeight, kWidth, CV_8UC1, (*video)[t].data);
    cv::fastNlMeansDenoisingMulti(noisy, denoised, t, /*temporalWindowSize=*/3,
                                  strength);
  }
  return stopwatch.Milliseconds() /
         (ClipScore::kNumFrames - ClipScore::kFirstFrame);
}

std::function<double(int, Video*)> ByNode(const std::string& tuning) {
  return [=](int num_threads, Video* video) {
    return DenoiseByNode(tuning, num_threads, video);
  };
}

std::function<double(int, Video*)> ByOpenCv(float strength) {
  return [=](int num_threads, Video* video) {
    return DenoiseByOpenCv(strength, num_threads, video);
  };
}

std::function<double(int, Video*)> ByFfmpeg(const std::string& filter) {
  return [=](int num_threads, Video* video) {
    return DenoiseByFfmpeg(filter, num_threads, video);
  };
}

// The others' strengths suit this noise and the three clips together.
const Denoiser kDenoisers[] = {
    {"Low-light node", 60, ByNode(LlvTestHost::kPlainTuning)},
    {"  without alignment", 60,
     ByNode(R"({"denoise": {"contrast_boost_region": [1],
                            "contrast_boost_scale": [1],
                            "skip_motion_compensation": true}})")},
    {"FFmpeg hqdn3d", 60, ByFfmpeg("hqdn3d=6")},
    {"FFmpeg atadenoise", 60, ByFfmpeg("atadenoise=0a=0.06:0b=0.2")},
    {"FFmpeg fftdnoiz", 13, ByFfmpeg("fftdnoiz=sigma=8:prev=1:next=1")},
    {"FFmpeg nlmeans", 13, ByFfmpeg("nlmeans=s=4")},
    {"OpenCV non-local means", 13, ByOpenCv(5)},
};

void PrintRow(const Denoiser& denoiser) {
  double frame_ms = 0.0;
  const auto score = [&](TestClip::Motion motion, int num_threads) {
    const TestClip clip(motion, kWidth, kHeight);
    Video video;
    for (int t = 0; t < denoiser.num_frames; ++t) {
      video.push_back(clip.NoisyFrame(t));
    }
    frame_ms = denoiser.denoise(num_threads, &video);
    return llv::ScoreClip(
        motion, [&](int t, const TestClip::Luma&) { return video[t]; });
  };
  const ClipScore still = score(TestClip::kStatic, 8);
  const ClipScore square = score(TestClip::kMovingSquare, 8);
  const ClipScore pan = score(TestClip::kPan, 8);
  std::printf("%-24s %6.1f %6.1f %6.1f %6.1f %6.1f", denoiser.name,
              still.gain_db, pan.gain_db, square.gain_db,
              square.error_behind_square, square.error_on_square);
  const double eight_threads_ms = frame_ms;
  score(TestClip::kPan, 1);
  std::printf(" %10.1f %10.1f\n", frame_ms, eight_threads_ms);
  std::fflush(stdout);
}

}  // namespace

void CompareDenoisers() {
  std::printf(
      "                         Gain in PSNR, dB     Error left     Time per "
      "frame, ms\n"
      "                          still    pan square behind     on   1 thread  "
      "8 threads\n");
  for (const Denoiser& denoiser : kDenoisers) PrintRow(denoiser);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
