#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_DEBUG_OUTPUT_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_DEBUG_OUTPUT_H_

#include <cstdint>
#include <fstream>
#include <string>

#include "wireless/android/camera/common/frame_420.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// Shows how the low-light node works: in the folder "llv" of the camera's data,
// by the metadata of some frames and by what went in and came out, and on the
// screen, by other pictures than the result.
//
//   debug_output.StartFiles(files);
//   debug_output.TakeInput(view, metadata, frame_id, input);
//   Denoise(input, &output);
//   debug_output.TakeOutput(view, displacement_map, tile_size, &output);
//
// Videos are raw, frame after frame: luma, then chroma, with the padding of
// their rows.
class LlvDebugOutput {
 public:
  // Bits of what the host asks for. Any of them, also others, brings the
  // metadata.
  enum File : int32_t {
    kInputVideo = 1,
    kOutputVideo = 2,
    // The previous output, moved to where the aligner sees it now. It also
    // takes the output's place.
    kAlignedVideo = 4,
  };

  enum View : int32_t {
    kResult = 0,
    kSplitView = 1,    // The upper half shows the input.
    kAlignedView = 2,  // This output, moved like that of kAlignedVideo.
  };

  ~LlvDebugOutput() { CloseFiles(); }

  // Does nothing if files were started before and not closed.
  void StartFiles(int32_t files);
  void CloseFiles();

  void TakeInput(int32_t view, const LlvMetadata& metadata, int64_t frame_id,
                 const common::Frame420& input);
  // The map is that of llv::LlvEngine.
  void TakeOutput(int32_t view,
                  const common::Plane<int16_t, 3>& displacement_map,
                  int32_t tile_size, common::Frame420* output);

 private:
  class Video {
   public:
    // What the file's name begins with, and what the log calls the video and
    // its frames.
    Video(const char* prefix, const char* name, const char* frame_name)
        : prefix_(prefix), name_(name), frame_name_(frame_name) {}

    void Open(const std::string& dir, const std::string& time);
    void Close();
    bool is_open() const { return file_.is_open(); }
    void Write(const common::Frame420& frame);

   private:
    const char* const prefix_;
    const char* const name_;
    const char* const frame_name_;
    std::ofstream file_;
  };

  bool IsRecording() const;

  bool started_ = false;
  int32_t num_frames_ = 0;  // Since then.
  std::ofstream metadata_;
  Video input_video_{"llv_src", "input", "frame_in"};
  Video output_video_{"llv_dst", "output", "frame_output"};
  Video aligned_video_{"llv_aligned_ref", "aligned output",
                       "frame_aligned_output"};

  common::Frame420 upper_input_;
  common::Plane<uint8_t, 1> last_output_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_DEBUG_OUTPUT_H_
