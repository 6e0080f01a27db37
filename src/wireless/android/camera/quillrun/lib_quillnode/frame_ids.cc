#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// What the host may leave out: ten hours of video.
constexpr int64_t kMaxStep = 1 << 20;
// Frames this close to a stray one follow it.
constexpr int64_t kMaxStepAfterStray = 100;
// No camera counts that far, and sums of ids stay in range.
constexpr int64_t kMaxId = int64_t{1} << 62;

bool IsPossible(int64_t id) { return id >= 0 && id <= kMaxId; }

}  // namespace

FrameIds::Verdict FrameIds::Admit(int64_t id) {
  absl::MutexLock lock(&mutex_);
  if (!IsPossible(id)) {
    LOG(ERROR) << "No frame has the id " << id << ".";
    return kRefused;
  }
  if (!newest_ || FollowsStray(id)) {
    if (newest_) LOG(WARNING) << "Frame ids go on from " << id << ".";
    first_ = id;
    newest_ = id;
    stray_.reset();
    return kBegins;
  }
  if (!IsNear(id)) {
    LOG(ERROR) << "Frame id " << id << " is too far from the last one.";
    stray_ = id;
    return kRefused;
  }
  if (id > *newest_) {
    newest_ = id;
    stray_.reset();
  }
  return kContinues;
}

bool FrameIds::MayFollow(int64_t id) const {
  absl::MutexLock lock(&mutex_);
  return IsPossible(id) && (!newest_ || IsNear(id) || FollowsStray(id));
}

int64_t FrameIds::first() const {
  absl::MutexLock lock(&mutex_);
  return first_;
}

bool FrameIds::IsNear(int64_t id) const { return id - *newest_ <= kMaxStep; }

bool FrameIds::FollowsStray(int64_t id) const {
  return stray_ && id > *stray_ && id - *stray_ <= kMaxStepAfterStray;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
