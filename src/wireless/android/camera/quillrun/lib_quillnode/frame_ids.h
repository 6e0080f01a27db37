#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_

#include <cstdint>
#include <optional>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace wireless_android_camera {
namespace quillrun {

// Knows which of the host's frame ids a node may believe. The host may have
// counted for days when it makes the node. From there on, ids go up one by one;
// some frames may be left out.
//
// An id far from the last one may be a mistake, so its frame is refused. If the
// next id follows it, the host has moved on, or counts from 0 again, and the
// node begins anew there.
//
// Any thread may call.
class FrameIds {
 public:
  // For how many frames nodes keep what the host tells them: the present one,
  // those ahead, and those behind it.
  static constexpr int64_t kMaxAhead = 50;
  static constexpr int64_t kMaxBehind = 9;
  static constexpr uint32_t kNumKept = kMaxBehind + 1 + kMaxAhead;

  // Whether both frames belong to one video, of which few are missing.
  static bool AreOfOneVideo(int64_t id, int64_t next_id);

  enum Verdict {
    kRefused,    // The reason is in the log.
    kIsOld,      // It was the last one, or comes after a later one.
    kContinues,  // Maybe after frames that were left out.
    kReturns,    // The last one was a mistake; this follows the one before it.
    kBegins,     // No earlier frame counts any more.
  };

  // To be asked about every frame that the host wants processed.
  Verdict Admit(int64_t id);

  // What Admit would say now, for frames that the host only announces.
  Verdict Judge(int64_t id);

  enum Place {
    kNowhere,  // The reason is in the log.
    kElsewhere,
    kDone,   // Not long ago, or just under way.
    kAhead,  // Not far.
  };

  // Where a frame is, of which the host tells something.
  Place Locate(int64_t id);

  struct Beginning {
    int64_t first_id = 0;  // Of the frames that were announced or processed.
    int count = 0;         // How often the node began, or returned.
  };
  Beginning beginning() const;

 private:
  Verdict Compare(int64_t id) const ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool Follows(int64_t from, int64_t id) const
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  mutable absl::Mutex mutex_;
  std::optional<int64_t> mentioned_ ABSL_GUARDED_BY(mutex_);  // First of all.
  std::optional<int64_t> last_ ABSL_GUARDED_BY(mutex_);
  int64_t last_step_ ABSL_GUARDED_BY(mutex_) = 1;
  // From where the last one left frames out.
  std::optional<int64_t> left_ ABSL_GUARDED_BY(mutex_);
  // Not believed, since the last one.
  std::optional<int64_t> stray_ ABSL_GUARDED_BY(mutex_);
  // Of which the host told last, since then.
  std::optional<int64_t> elsewhere_ ABSL_GUARDED_BY(mutex_);
  Beginning beginning_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_FRAME_IDS_H_
