#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_BAREBONE_NODE_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_BAREBONE_NODE_H_

#include <cstdint>

#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_event_manager.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

namespace wireless_android_camera {
namespace quillrun {

// Copies every YUV 4:2:0 frame from port "frame_in" to port "frame_out". Frames
// of different sizes, or that are no such frames, leave the output untouched.
class BareboneNode : public Node {
 public:
  BareboneNode();
  ~BareboneNode() override;

  // Also catches up on earlier frames that it was not called for.
  void HALCallProcessFrame(int64_t frame_id) override;

 private:
  void Process(int64_t frame_id);

  const bool has_ion_memory_;

  FrameSeries frame_in_;
  FrameSeries frame_out_;
  bool first_frame_ = true;
  OncePerVideo is_unbound_;
  OncePerVideo is_odd_;
  NodeEventManager events_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_BAREBONE_NODE_H_
