/*
 * Looks up an embedded file by a name given in two pieces, walking the table until the nameless
 * entry that ends it.
 */
#include "wireless/android/camera/common/embedded_file.h"

#include "absl/strings/match.h"

namespace wireless_android_camera {
namespace common {

const EmbeddedFile* FindEmbeddedFile(const EmbeddedFile* table,
                                     absl::string_view stem,
                                     absl::string_view suffix) {
  for (; table->name != nullptr; ++table) {
    const absl::string_view name = table->name;
    // The pieces may overlap in a shorter name: without the size check, "a.vert" plus ".vert"
    // would match "a.vert".
    if (name.size() == stem.size() + suffix.size() &&
        absl::StartsWith(name, stem) && absl::EndsWith(name, suffix)) {
      return table;
    }
  }
  return nullptr;
}

}  // namespace common
}  // namespace wireless_android_camera
