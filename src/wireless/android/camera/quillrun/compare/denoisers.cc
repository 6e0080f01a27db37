/*
 * Measures denoisers by giving them clips whose clean frames are known. Clips are filmed, cut from
 * the filmed one, or drawn; AddNoise() makes noisy copies, and a Denoise function replaces those
 * frames in place and returns the milliseconds per frame. Score() then holds clean, noisy and
 * denoised frames against each other. CompareGains() prints quality for both noise levels,
 * CompareTimes() speed with 1 and 8 threads, and both walk the same table, kDenoisers.
 */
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

// The noise of a clip, in levels.
enum Noise { kNoise5, kNoise10, kNumNoises };
// Indexed by Noise, so the order must be that of the enum.
constexpr float kNoiseLevels[] = {5, 10};

// --- Clips

constexpr int32_t kFilmedWidth = 768, kFilmedHeight = 576;

// Denoisers learn from the frames before those that count, and may look at the
// ones after them.
constexpr int kFirstScored = 12, kEndScored = 20, kNumFrames = 24;

// The two vectors run in parallel: Score() reads both at the same index, so a clip without a
// square still needs an entry for each frame.
struct Clip {
  Video frames;                           // Without noise.
  std::vector<common::PixelBox> squares;  // See ClipScore.
};

Clip DrawClip(TestClip::Motion motion, int32_t width, int32_t height,
              int num_frames) {
  const TestClip drawn(motion, width, height);
  Clip clip;
  for (int t = 0; t < num_frames; ++t) {
    clip.frames.push_back(drawn.CleanFrame(t));
    clip.squares.push_back(drawn.Square(t));
  }
  return clip;
}

// The path is the same for each object, and the destructor deletes all of it. Two that live at
// once would share files, and the first to go would take the other's along, so each user keeps its
// own within one function and they follow one another.
class TemporaryFolder {
 public:
  TemporaryFolder() { std::filesystem::create_directories(path_); }
  ~TemporaryFolder() { std::filesystem::remove_all(path_); }
  std::string operator/(const char* name) const { return path_ / name; }

 private:
  const std::filesystem::path path_ =
      std::filesystem::temp_directory_path() / "quillrun_compare";
};

void RunFfmpeg(const std::string& arguments) {
  const std::string command = absl::StrCat("ffmpeg -v error -y ", arguments);
  // A command that fails ends the program, so no table is made from leftover or missing output.
  CHECK_EQ(std::system(command.c_str()), 0) << command;
}

// Reads frames as large as those that `video` has, and passes over the bytes
// that follow each.
void ReadFrames(const std::string& path, int bytes_between, Video* video) {
  // Rows must lie in memory without padding, since each frame is read in one piece. A short read
  // leaves the stream in a failed state that later reads do not clear, so one check after the loop
  // covers all frames, and the bytes between them as well.
  std::ifstream file(path, std::ios::binary);
  for (TestClip::Luma& frame : *video) {
    file.read(reinterpret_cast<char*>(frame.data), frame.width * frame.height);
    file.ignore(bytes_between);
  }
  CHECK(file.good()) << path;
}

Clip ReadFilmedClip(const std::string& path) {
  const TemporaryFolder folder;
  // Keeps the luma plane alone, one byte per pixel, so the frames follow each other without a gap.
  // A video with fewer than 24 frames gives a file that is too short, and ReadFrames() stops the
  // program.
  RunFfmpeg(absl::StrCat("-i '", path, "' -vf extractplanes=y,scale=",
                         kFilmedWidth, ":", kFilmedHeight, " -frames:v ",
                         kNumFrames, " -f rawvideo '", folder / "luma", "'"));
  Clip clip;
  for (int t = 0; t < kNumFrames; ++t) {
    clip.frames.emplace_back(kFilmedWidth, kFilmedHeight);
  }
  ReadFrames(folder / "luma", 0, &clip.frames);
  // Default boxes, one per frame, as nothing in the filmed clip is known to be a square.
  clip.squares.resize(kNumFrames);
  return clip;
}

// What a camera would have filmed that turns to the lower right.
Clip Pan(const Clip& clip) {
  // The view must stay inside the filmed frame up to the last step. At t = 23 it starts at (115,
  // 46) and ends at (755, 566), within 768 x 576; more frames or larger steps would soon fail the
  // check below.
  constexpr int32_t kWidth = 640, kHeight = 520, kStepX = 5, kStepY = 2;
  Clip result;
  for (int t = 0; t < kNumFrames; ++t) {
    TestClip::Luma view, frame(kWidth, kHeight);
    CHECK(clip.frames[t].SubPlane(kStepX * t, kStepY * t, kWidth, kHeight,
                                  &view));
    CHECK(view.CopyTo(&frame));
    result.frames.push_back(std::move(frame));
  }
  result.squares.resize(kNumFrames);
  return result;
}

Video AddNoise(const Clip& clip, Noise noise) {
  Video noisy = clip.frames;
  for (size_t t = 0; t < noisy.size(); ++t) {
    // The number t + 1 differs between the frames of a clip but is the same in each call,
    // whichever denoiser is next.
    llv::AddNoise(kNoiseLevels[noise], t + 1, &noisy[t]);
  }
  return noisy;
}

// --- Denoisers

// Replaces the frames by what becomes of them, and tells how many milliseconds
// each took.
using Denoise = std::function<double(int num_threads, Video* video)>;

// The node expects the clip's noise.
Denoise ByNode(Noise noise, const std::string& tuning) {
  // Captures by value, because the function is stored in kDenoisers and runs long after ByNode()
  // has returned. Each run makes a new host, so nothing learned from one clip reaches the next.
  return [=](int num_threads, Video* video) {
    // Threads that exist already would work on.
    halide_shutdown_thread_pool();
    halide_set_num_threads(num_threads);
    LlvTestHost host(video->front().width, video->front().height, tuning);
    // Grows with the square of the noise: 0.0625 for 5 levels and 0.25 for 10.
    host.noise_offset = 0.0025 * kNoiseLevels[noise] * kNoiseLevels[noise];
    double total_ms = 0;
    for (size_t t = 0; t < video->size(); ++t) {
      // Frames go in by ascending t, and each result replaces its input only after it was
      // processed. Only the time that the host reports counts, not the copying here.
      host.Process(t, (*video)[t]);
      (*video)[t] = host.output().y;
      total_ms += host.runtime_ms();
    }
    return total_ms / video->size();
  };
}

// Does not sharpen.
std::string BestTuning(bool follows_motion) {
  // The setting says what to skip, so the flag is turned round: following motion writes "false".
  return absl::StrCat(R"({"denoise": {
                        "contrast_boost_region": [1],
                        "contrast_boost_scale": [1],
                        "min_current_weight": [0.1, 0.1, 0.3, 0.5],
                        "skip_motion_compensation": )",
                      follows_motion ? "false" : "true", "}}");
}

// Sends the frames through a filter of the command-line tool, and tells how
// many milliseconds that took. "null" does nothing.
double FilterByFfmpeg(const std::string& filter, int num_threads,
                      Video* video) {
  const TemporaryFolder folder;
  const int32_t width = video->front().width, height = video->front().height;
  // The tool gets yuv420p, whose two chroma planes have a quarter of the luma's size each. 128 is
  // their neutral value. A frame of 1920 x 1080 has 2,073,600 bytes of luma and 1,036,800 of this
  // filler, which ReadFrames() passes over in the output.
  const std::string grey_chroma(width * height / 2, '\x80');
  std::ofstream input(folder / "input", std::ios::binary);
  for (const TestClip::Luma& frame : *video) {
    input.write(reinterpret_cast<const char*>(frame.data), width * height);
    input << grey_chroma;
  }
  // Closing writes out what is still buffered; otherwise the tool could find a file that lacks its
  // end.
  input.close();

  const std::string format =
      absl::StrCat("-f rawvideo -pix_fmt yuv420p -s ", width, "x", height, " ");
  const Stopwatch stopwatch;
  // Raw video has no header, so size and pixel format are given twice, once for the input and once
  // for the output. The time includes starting the tool and its file access, but not the writing
  // before or the reading after.
  RunFfmpeg(absl::StrCat("-filter_threads ", num_threads, " ", format, "-i '",
                         folder / "input", "' -vf ", filter, " ", format, "'",
                         folder / "output", "'"));
  const double runtime_ms = stopwatch.Milliseconds();
  ReadFrames(folder / "output", grey_chroma.size(), video);
  return runtime_ms;
}

Denoise ByFfmpeg(const std::string& filter) {
  return [=](int num_threads, Video* video) {
    const Video noisy = *video;
    // The quickest of a few runs counts: others may want the processor, too.
    constexpr int kNumRuns = 3;
    // The time of a run with "null" stands for starting the tool and moving the frames, and is
    // taken off the filter's. With best times of 500 ms and 200 ms for 60 frames, the filter
    // itself is charged 5 ms per frame.
    double filter_ms = INFINITY, overhead_ms = INFINITY;
    for (int i = 0; i < kNumRuns; ++i) {
      Video copy = noisy;
      overhead_ms =
          std::min(overhead_ms, FilterByFfmpeg("null", num_threads, &copy));
      *video = noisy;
      // Overwrites the frames, hence the fresh noisy copy before each run. What the last run
      // leaves in `video` is the result.
      filter_ms =
          std::min(filter_ms, FilterByFfmpeg(filter, num_threads, video));
      if (filter_ms > 10 * overhead_ms) break;  // Hardly depends on others.
    }
    return (filter_ms - overhead_ms) / video->size();
  };
}

// Compares each frame with its neighbours. The first and the last stay.
Denoise ByOpenCv(float strength) {
  return [=](int num_threads, Video* video) {
    cv::setNumThreads(num_threads);
    std::vector<cv::Mat> noisy;
    for (const TestClip::Luma& frame : *video) {
      // Cloned, because the results go into the video's own memory while the next frame still
      // needs this one's noisy pixels.
      noisy.push_back(
          cv::Mat(frame.height, frame.width, CV_8UC1, frame.data).clone());
    }
    const Stopwatch stopwatch;
    for (size_t t = 1; t + 1 < video->size(); ++t) {
      TestClip::Luma& frame = (*video)[t];
      // Wraps the frame's memory without copying. Size and type already fit the result, so OpenCV
      // writes straight into the video.
      cv::Mat denoised(frame.height, frame.width, CV_8UC1, frame.data);
      cv::fastNlMeansDenoisingMulti(noisy, denoised, t,
                                    /*temporalWindowSize=*/3, strength);
    }
    // A window of 3 needs a frame on both sides, so the loop leaves out two frames and so does the
    // average: 13 frames are divided as 11. The video must have more than two.
    return stopwatch.Milliseconds() / (video->size() - 2);
  };
}

struct Denoiser {
  const char* name;
  // For CompareTimes() only. Times are averages per frame, so rows with different counts can still
  // be compared.
  int num_timed_frames;
  // With the settings that gain most on the filmed clip with each noise.
  Denoise denoise[kNumNoises];
};

// In each row the first function is for kNoise5 and the second for kNoise10, as Score() picks them
// by the enum's value.
const Denoiser kDenoisers[] = {
    {"Low-light node",
     60,
     {ByNode(kNoise5, BestTuning(true)), ByNode(kNoise10, BestTuning(true))}},
    {"  without alignment",
     60,
     {ByNode(kNoise5, BestTuning(false)), ByNode(kNoise10, BestTuning(false))}},
    {"  tuned as the example",
     60,
     {ByNode(kNoise5, LlvTestHost::kPlainTuning),
      ByNode(kNoise10, LlvTestHost::kPlainTuning)}},
    {"  not tuned", 60, {ByNode(kNoise5, ""), ByNode(kNoise10, "")}},
    {"FFmpeg hqdn3d",
     60,
     {ByFfmpeg("hqdn3d=6:0:30:0"), ByFfmpeg("hqdn3d=16:0:54:0")}},
    {"FFmpeg atadenoise",
     60,
     {ByFfmpeg("atadenoise=0a=0.1:0b=0.2"),
      ByFfmpeg("atadenoise=0a=0.2:0b=0.4")}},
    {"FFmpeg fftdnoiz",
     13,
     {ByFfmpeg("fftdnoiz=sigma=6:prev=1:next=1"),
      ByFfmpeg("fftdnoiz=sigma=26:prev=1:next=1")}},
    {"FFmpeg nlmeans", 13, {ByFfmpeg("nlmeans=s=3"), ByFfmpeg("nlmeans=s=6")}},
    {"OpenCV non-local means", 13, {ByOpenCv(4), ByOpenCv(10)}},
};

// --- Tables

ClipScore Score(const Clip& clip, Noise noise, const Denoiser& denoiser) {
  // Kept beside the denoised copy, since the score needs both. The denoiser sees all 24 frames,
  // but only 12 to 19 count, so it has 12 frames to learn from and 4 to look ahead.
  const Video noisy = AddNoise(clip, noise);
  Video denoised = noisy;
  denoiser.denoise[noise](/*num_threads=*/8, &denoised);
  ClipScore score;
  for (int t = kFirstScored; t < kEndScored; ++t) {
    score.Add(clip.frames[t], noisy[t], denoised[t], clip.squares[t]);
  }
  return score;
}

void CompareGains(const std::string& filmed_clip) {
  const auto draw = [](TestClip::Motion motion) {
    return DrawClip(motion, kFilmedWidth, kFilmedHeight, kNumFrames);
  };
  const Clip filmed = ReadFilmedClip(filmed_clip), panned = Pan(filmed),
             still = draw(TestClip::kStatic), pan = draw(TestClip::kPan),
             square = draw(TestClip::kMovingSquare);
  for (const Noise noise : {kNoise5, kNoise10}) {
    std::printf(
        "Noise of %2.0f levels            Gain in PSNR, dB            Error "
        "left\n"
        "                           filmed           drawn\n"
        "                          still    pan  still    pan square behind   "
        "  on\n",
        kNoiseLevels[noise]);
    for (const Denoiser& denoiser : kDenoisers) {
      std::printf("%-24s", denoiser.name);
      for (const Clip* clip : {&filmed, &panned, &still, &pan}) {
        std::printf(" %6.1f", Score(*clip, noise, denoiser).gain_db());
        // A row grows number by number without a line break, and each number may take long, so it
        // is shown at once.
        std::fflush(stdout);
      }
      // One run on the square clip fills the last three columns.
      const ClipScore score = Score(square, noise, denoiser);
      std::printf(" %6.1f %6.1f %6.1f\n", score.gain_db(),
                  score.error_behind_square(), score.error_on_square());
    }
    std::printf("\n");
  }
}

void CompareTimes() {
  std::printf(
      "                         Time per frame, ms\n"
      "                           1 thread  8 threads\n");
  for (const Denoiser& denoiser : kDenoisers) {
    const Video noisy = AddNoise(
        DrawClip(TestClip::kPan, 1920, 1080, denoiser.num_timed_frames),
        kNoise5);
    std::printf("%-24s", denoiser.name);
    for (const int num_threads : {1, 8}) {
      // A fresh copy for each thread count, or the second run would get frames that are already
      // denoised.
      Video video = noisy;
      std::printf(" %10.1f", denoiser.denoise[kNoise5](num_threads, &video));
      std::fflush(stdout);
    }
    std::printf("\n");
  }
}

}  // namespace

void CompareDenoisers(const std::string& filmed_clip) {
  CompareGains(filmed_clip);
  CompareTimes();
}

}  // namespace quillrun
}  // namespace wireless_android_camera
