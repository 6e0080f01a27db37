#include "wireless/android/camera/quillrun/lib_quillnode/waiting_metadata.h"

#include <cstddef>
#include <utility>

#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// More than nodes take for the frames that they keep. A host may send without
// end, and never have a frame processed.
constexpr size_t kMaxEntries = 35 * FrameIds::kNumKept;

}  // namespace

void WaitingMetadata::Add(Piece piece) {
  constexpr int64_t kMaxCalls = FrameIds::kMaxAhead + FrameIds::kMaxBehind;
  entries_.push_back({std::move(piece), num_calls_ + kMaxCalls});
  if (entries_.size() > kMaxEntries) entries_.pop_front();
}

std::vector<WaitingMetadata::Piece> WaitingMetadata::Take(int64_t first_id,
                                                          int64_t last_id) {
  ++num_calls_;
  std::vector<Piece> taken;
  std::deque<Entry> left;
  for (Entry& entry : entries_) {
    const int64_t id = entry.piece.frame_id;
    if (id >= first_id && id <= last_id) {
      taken.push_back(std::move(entry.piece));
    } else if (entry.last_call > num_calls_) {
      left.push_back(std::move(entry));
    }
  }
  entries_ = std::move(left);
  return taken;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
