/*
 * Records a stretch of a video and its metadata in files, and can lay the input over part of the
 * output for comparison. StartFiles opens the files, and CloseFiles ends them and lets a new
 * recording begin. In between, TakeInput and then TakeOutput are called for each frame; TakeOutput
 * moves the frame count on, which decides through IsRecording whether anything is written. A file
 * that could not be opened, or that failed later, is passed over while the others go on.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/llv_debug_output.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <system_error>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/file_path.h"
#include "base/log.h"
#include "platform/camera_data_dir.h"
#include "wireless/android/camera/quillrun/lib_quillnode/debug_log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Frame420;
using common::Plane;

// The camera has settled by then.
constexpr int32_t kFirstRecordedFrame = 70;
// Together with the start at 70, this covers the counts 70 to 149.
constexpr int32_t kNumRecordedFrames = 80;

bool OpenFile(const std::string& path, std::ofstream* file) {
  file->open(path, std::ios::binary);
  if (*file) return true;
  LOG(ERROR) << "Open file " << path << " failed (errno: " << errno << ")";
  return false;
}

template <int C>
void WritePlane(const Plane<uint8_t, C>& plane, std::ofstream* video) {
  // Zeros stand in for what lies between width and stride, so that rows in the file are as far
  // apart as in memory: a width of 640 with a stride of 704 gets 64 of them per row.
  const std::string padding(C * (plane.stride - plane.width), '\0');
  for (int32_t y = 0; y < plane.height; ++y) {
    video->write(reinterpret_cast<const char*>(plane.Row(y)), C * plane.width);
    *video << padding;
  }
}

// A view.
Frame420 UpperHalf(const Frame420& frame) {
  // Counted in chroma rows and doubled for the luma, so that both planes end at the same place:
  // 255 chroma rows give 127 and 254.
  const int32_t rows = frame.uv.height / 2;
  return {{frame.y.data, frame.y.width, 2 * rows, frame.y.stride},
          {frame.uv.data, frame.uv.width, rows, frame.uv.stride}};
}

// Tiles without a weight become white.
void MoveTiles(const Plane<uint8_t, 1>& from,
               const Plane<int16_t, 3>& displacement_map, int32_t tile_size,
               Plane<uint8_t, 1>* to) {
  for (int32_t y = 0; y < to->height; ++y) {
    for (int32_t x = 0; x < to->width; ++x) {
      // Pixels past the last tile use that one: with tiles of 16 and a map 2 wide, x = 39 gives 2,
      // which becomes 1. The source position is likewise held inside the plane. The two planes
      // must not share pixels, or some would be read after they were overwritten.
      const auto& tile = displacement_map.At(
          std::min(x / tile_size, displacement_map.width - 1),
          std::min(y / tile_size, displacement_map.height - 1));
      to->At(x, y) = tile[2] < 1
                         ? 255
                         : from.At(std::clamp(x + tile[0], 0, from.width - 1),
                                   std::clamp(y + tile[1], 0, from.height - 1));
    }
  }
}

}  // namespace

void LlvDebugOutput::Video::Open(const std::string& dir,
                                 const std::string& time) {
  const std::string path =
      base::JoinPath(dir, absl::StrCat(prefix_, "_", time, ".yuv"));
  if (OpenFile(path, &file_)) {
    LOG(INFO) << "Write " << name_ << " yuv dump to " << path;
  }
}

void LlvDebugOutput::Video::Close() {
  // Also true after Write has given up on the file, so that no finish is logged for a video that
  // ended early.
  if (!is_open()) return;
  LOG(INFO) << "Debug YUV " << name_ << " dump finish.";
  file_.close();
}

void LlvDebugOutput::Video::Write(const Frame420& frame) {
  WritePlane(frame.y, &file_);
  WritePlane(frame.uv, &file_);
  // Without this, a full disk might go unnoticed while the data still sits in the buffer.
  file_.flush();
  if (file_) {
    LOG(INFO) << frame_name_ << " dumped.";
    return;
  }
  PLOG(ERROR) << "The " << name_ << " yuv dump ends early";
  // Once closed, is_open() is false, and later frames are not tried.
  file_.close();
}

void LlvDebugOutput::StartFiles(int32_t files) {
  if (files == 0 || started_) return;
  // Set before anything can fail, so that a failure is not tried and logged again with each call,
  // but only after CloseFiles.
  started_ = true;
  num_frames_ = 0;
  const std::string dir = base::JoinPath(platform::CameraDataDir(), "llv");
  std::error_code error;
  // A directory that does not exist is not_found rather than none, so it gets past this and is
  // created below.
  if (std::filesystem::status(dir, error).type() ==
      std::filesystem::file_type::none) {
    LOG(ERROR) << "UpdateDebugMode: 815: stat(" << dir
               << ") failed: (errno: " << error.value() << ").";
    return;
  }
  std::filesystem::create_directories(dir, error);
  if (error) {
    LOG(ERROR) << "UpdateDebugMode: 810: creating " << dir
               << " failed. (errno: " << error.value() << ")";
    return;
  }
  // Taken once, so that all files of one recording bear the same time.
  const std::string time = DebugLogTime();
  const std::string log_path =
      base::JoinPath(dir, absl::StrCat("llv_log_", time, ".txt"));
  if (OpenFile(log_path, &metadata_)) {
    LOG(INFO) << "Write debug information to " << log_path;
  }
  if (files & kInputVideo) input_video_.Open(dir, time);
  if (files & kOutputVideo) output_video_.Open(dir, time);
  if (files & kAlignedVideo) aligned_video_.Open(dir, time);
}

void LlvDebugOutput::CloseFiles() {
  started_ = false;
  if (metadata_.is_open()) {
    LOG(INFO) << "Debug log dump finish.";
    metadata_.close();
  }
  input_video_.Close();
  output_video_.Close();
  aligned_video_.Close();
}

bool LlvDebugOutput::IsRecording() const {
  // TakeOutput raises the count at its very end, so both calls for one frame get the same answer
  // here.
  return started_ && num_frames_ >= kFirstRecordedFrame &&
         num_frames_ < kFirstRecordedFrame + kNumRecordedFrames;
}

void LlvDebugOutput::TakeInput(int32_t view, const LlvMetadata& metadata,
                               int64_t frame_id, const Frame420& input) {
  if (view == kSplitView) {
    // Kept whether or not anything is recorded, since TakeOutput needs it for the view.
    const Frame420 upper_half = UpperHalf(input);
    upper_input_ = upper_half;  // Copies the pixels.
  }
  if (!IsRecording()) return;
  if (metadata_.is_open()) {
    metadata_ << MetadataRecord(metadata, frame_id) << std::flush;
  }
  if (input_video_.is_open()) input_video_.Write(input);
}

void LlvDebugOutput::TakeOutput(int32_t view,
                                const Plane<int16_t, 3>& displacement_map,
                                int32_t tile_size, Frame420* output) {
  if (IsRecording() && output_video_.is_open()) {
    // Written first, because the steps below may overwrite the luma of the output.
    output_video_.Write(*output);
  }

  if (view == kAlignedView || aligned_video_.is_open()) {
    // The copy is made before the luma can change. After the swap, reference holds the output of
    // the frame before, and last_output_ this one. That happens from the first frame on while the
    // aligned video is open, so frame 70 already has one before it.
    Plane<uint8_t, 1> reference = output->y;
    std::swap(reference, last_output_);
    if (IsRecording() && aligned_video_.is_open()) {
      MoveTiles(reference, displacement_map, tile_size, &output->y);
      aligned_video_.Write(*output);
    }
  }

  if (view == kAlignedView) {
    MoveTiles(last_output_, displacement_map, tile_size, &output->y);
  }
  if (view == kSplitView) {
    // This view shares its pixels with the output, so copying into it changes the output itself.
    // It relies on TakeInput having run for the same frame with the same view.
    Frame420 upper_half = UpperHalf(*output);
    upper_input_.CopyTo(&upper_half);
  }
  ++num_frames_;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
