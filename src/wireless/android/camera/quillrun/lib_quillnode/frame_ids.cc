#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

#include <algorithm>
#include <cstdlib>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// No camera counts that far, and sums of ids stay in range.
constexpr int64_t kMaxId = int64_t{1} << 62;

bool IsPossible(int64_t id) {
  if (id >= 0 && id <= kMaxId) return true;
  LOG(ERROR) << "No frame has the id " << id << ".";
  return false;
}

}  // namespace

bool FrameIds::AreOfOneVideo(int64_t id, int64_t next_id) {
  constexpr uint64_t kMaxStep = 5;
  // Steps back become large ones.
  return static_cast<uint64_t>(next_id) - static_cast<uint64_t>(id) <= kMaxStep;
}

FrameIds::Verdict FrameIds::Admit(int64_t id) {
  if (!IsPossible(id)) return kRefused;
  absl::MutexLock lock(&mutex_);
  const Verdict verdict = Compare(id);
  if (verdict == kRefused || verdict == kIsOld) {
    stray_ = id;
    return verdict;
  }

  const std::optional<int64_t> from = verdict == kContinues ? last_
                                      : verdict == kReturns ? left_
                                                            : stray_;
  last_step_ = from ? id - *from : 1;
  if (verdict != kContinues) {
    if (last_) LOG(WARNING) << "Frame ids go on from " << id << ".";
    const bool was_announced = !last_ && mentioned_ && *mentioned_ <= id &&
                               id - *mentioned_ <= kMaxAhead;
    beginning_ = {was_announced ? *mentioned_ : id, beginning_.count + 1};
  }
  left_ = last_step_ > 1 ? from : std::nullopt;
  stray_.reset();
  elsewhere_.reset();
  last_ = id;
  return verdict;
}

FrameIds::Verdict FrameIds::Judge(int64_t id) {
  if (!IsPossible(id)) return kRefused;
  absl::MutexLock lock(&mutex_);
  if (!mentioned_) mentioned_ = id;
  return Compare(id);
}

FrameIds::Place FrameIds::Locate(int64_t id) {
  if (!IsPossible(id)) return kNowhere;
  absl::MutexLock lock(&mutex_);
  if (!mentioned_) mentioned_ = id;
  const int64_t distance = id - last_.value_or(*mentioned_);
  // Where the host tells of one frame after the other, they stay together.
  if (distance < -kMaxBehind || distance > kMaxAhead ||
      (elsewhere_ && AreOfOneVideo(*elsewhere_, id))) {
    elsewhere_ = id;
    return kElsewhere;
  }
  return distance <= 0 && last_ ? kDone : kAhead;
}

FrameIds::Beginning FrameIds::beginning() const {
  absl::MutexLock lock(&mutex_);
  return beginning_;
}

FrameIds::Verdict FrameIds::Compare(int64_t id) const {
  if (!last_) return kBegins;
  const int64_t step = id - *last_;
  if (step == 0) return kIsOld;
  // Some hosts count in larger steps.
  if (step > 0 && step <= std::max(kMaxAhead, 2 * last_step_)) {
    return kContinues;
  }
  if (left_ && Follows(*left_, id)) return kReturns;
  if (stray_ && Follows(*stray_, id)) return kBegins;
  if (step < 0 && step >= -kMaxBehind) return kIsOld;
  LOG(ERROR) << "Frame id " << id << " is too far from the last one.";
  return kRefused;
}

bool FrameIds::Follows(int64_t from, int64_t id) const {
  return id > from && id - from <= std::max(kMaxAhead, std::abs(from - *last_));
}

}  // namespace quillrun
}  // namespace wireless_android_camera
