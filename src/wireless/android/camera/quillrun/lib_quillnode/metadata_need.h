#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_NEED_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_NEED_H_

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

namespace wireless_android_camera {
namespace quillrun {

// Metadata without which a node goes on, but not as well, and what it does
// then. The host hears of it once per video:
//
//   MetadataNeed light_{{"lux_index"}, "The scene counts as dark."};
//   ReportMissing(frame_id, &light_);  // See Node.
struct MetadataNeed {
  enum Kind {
    kExpected,
    kAllOrNone,  // The host may do without, but not send only some.
  };

  MetadataNeed(std::initializer_list<std::string_view> tags,
               std::string consequence, Kind kind = kExpected);

  std::vector<uint32_t> tag_ids;
  std::string consequence;
  Kind kind;
  OncePerVideo is_missing;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_NEED_H_
