#ifndef WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_FILE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_FILE_H_

#include <cstdint>

#include "absl/strings/string_view.h"

namespace wireless_android_camera {
namespace common {

// A file that is compiled into the library. Files come in tables, which end
// with an entry without a name:
//
//   const EmbeddedFile kShaders[] = {{"a.vert", kA, sizeof(kA) - 1, {}}, {}};
//   const EmbeddedFile* const file = FindEmbeddedFile(kShaders, "a", ".vert");
struct EmbeddedFile {
  absl::string_view Text() const {
    return {reinterpret_cast<const char*>(data), size};
  }

  const char* name;
  const uint8_t* data;  // A zero byte follows the contents.
  uint32_t size;        // Without that byte.
  uint8_t md5[16];
};

// The entry whose name is `stem` followed by `suffix`, or null.
const EmbeddedFile* FindEmbeddedFile(const EmbeddedFile* table,
                                     absl::string_view stem,
                                     absl::string_view suffix = "");

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_EMBEDDED_FILE_H_
