#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_

#include <cstdint>
#include <optional>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace wireless_android_camera {
namespace quillrun {

// Where the frame ids of one node begin, and which ones it takes seriously. The
// host may have counted for days when it makes the node, so the first frame
// decides. From there on ids go up.
//
// A stray id far ahead would make a node wait for it for hours, so it is
// refused. If the next ones follow it, the host has moved on, and the node
// begins anew from there.
//
// Any thread may call.
class FrameIds {
 public:
  enum Verdict {
    kRefused,  // The reason is in the log.
    kContinues,
    kBegins,  // There is no frame before this one.
  };

  // To be asked about every frame.
  Verdict Admit(int64_t id);

  // Whether what belongs to this frame may be of use. It may come before the
  // frame, and decides nothing.
  bool MayFollow(int64_t id) const;

  // The first frame, or 0 before there is one.
  int64_t first() const;

 private:
  bool IsNear(int64_t id) const ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool FollowsStray(int64_t id) const ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  mutable absl::Mutex mutex_;
  int64_t first_ ABSL_GUARDED_BY(mutex_) = 0;
  std::optional<int64_t> newest_ ABSL_GUARDED_BY(mutex_);
  // Refused since the newest.
  std::optional<int64_t> stray_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
