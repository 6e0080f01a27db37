/*
 * Turns the names of needed metadata into ids once, when the need is made, so that later checks
 * need no search by name.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_need.h"

#include <utility>

#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"

namespace wireless_android_camera {
namespace quillrun {

MetadataNeed::MetadataNeed(std::initializer_list<std::string_view> tags,
                           std::string consequence, Kind kind)
    : consequence(std::move(consequence)), kind(kind) {
  // This lookup happens at run time, so a misspelt name ends the process here.
  for (const std::string_view tag : tags) tag_ids.push_back(TagId(tag));
}

}  // namespace quillrun
}  // namespace wireless_android_camera
