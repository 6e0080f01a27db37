#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_SAMPLE_PARTS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_SAMPLE_PARTS_H_

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "wireless/android/camera/common/data_series_base.h"

namespace wireless_android_camera {
namespace quillrun {

// The parts of a frame's samples, which the host sends tag by tag, in any
// order. It may also send the samples in pieces, each with its times at the
// end:
//
//   SampleParts parts{{{TagId("ois_x_readout"), &x},
//                      {TagId("ois_y_readout"), &y},
//                      {TagId("ois_timestamp"), &times}}, &sample_count};
//   if (parts.AreCompleteWith(tag_id, offset, frame_id)) Use(x, y, times);
class SampleParts {
 public:
  struct Part {
    uint32_t tag_id;
    const common::DataSeriesBase* series;
  };

  // The last part is when the samples were taken. `used` has a value for each
  // frame whose samples were used.
  SampleParts(std::initializer_list<Part> parts,
              const common::DataSeriesBase* used)
      : parts_(parts), used_(used) {}

  // Whether nothing is missing any more of the samples that a tag brought some
  // of, from the one at `begin` on.
  bool AreCompleteWith(uint32_t tag_id, uint32_t begin, int64_t frame_id);

 private:
  const std::vector<Part> parts_;
  const common::DataSeriesBase* const used_;

  // Which parts came again, of the frame for which one did last.
  int64_t retold_frame_id_ = -1;
  uint32_t retold_ = 0;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_SAMPLE_PARTS_H_
