#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_WAITING_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_WAITING_METADATA_H_

#include <cstdint>
#include <deque>
#include <vector>

namespace wireless_android_camera {
namespace quillrun {

// Metadata of frames that are not where the host is. They may come late, be
// mistakes, or the first that it tells of a place where it goes on:
//
//   waiting.Add({tag_id, type_code, count, offset, frame_id, values});
//   for each frame:
//     for (const auto& piece : waiting.Take(first_id, last_id)) Use(piece);
class WaitingMetadata {
 public:
  struct Piece {
    uint32_t tag_id;
    int32_t type_code;
    uint32_t count;
    uint32_t offset;
    int64_t frame_id;
    std::vector<uint8_t> values;
  };

  void Add(Piece piece);

  // Those of the frames from `first_id` to `last_id`, in the order in which
  // they came. The others wait for some more calls.
  std::vector<Piece> Take(int64_t first_id, int64_t last_id);

 private:
  struct Entry {
    Piece piece;
    int64_t last_call;
  };

  std::deque<Entry> entries_;
  int64_t num_calls_ = 0;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_WAITING_METADATA_H_
