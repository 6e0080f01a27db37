/*
 * Decides, each time a tag arrives, whether the samples of its frame can be used now. For a frame
 * not used yet, it is enough that every series has a value. Once the frame is used, old values
 * would pass that test, so a bit mask counts the parts that came again.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/sample_parts.h"

#include <algorithm>
#include <utility>

namespace wireless_android_camera {
namespace quillrun {
namespace {

bool Has(const common::DataSeriesBase& series, int64_t frame_id) {
  common::DataInterface* const interface = series.GetDataInterface();
  return interface->read(interface, frame_id) != nullptr;
}

}  // namespace

bool SampleParts::AreCompleteWith(uint32_t tag_id, uint32_t begin,
                                  int64_t frame_id) {
  const auto part =
      std::find_if(parts_.begin(), parts_.end(),
                   [&](const Part& p) { return p.tag_id == tag_id; });
  if (part == parts_.end()) return false;
  const bool is_time = part == parts_.end() - 1;
  // Pieces after the first count as complete only with their times, which come last.
  if ((begin > 0 && !is_time) ||
      !std::all_of(parts_.begin(), parts_.end(),
                   [&](const Part& p) { return Has(*p.series, frame_id); })) {
    return false;
  }
  if (begin > 0 || !Has(*used_, frame_id)) return true;

  // They come again, of another frame with the same number: new ones do not
  // belong to those from before.
  if (std::exchange(retold_frame_id_, frame_id) != frame_id) retold_ = 0;
  // One bit per part: with three parts the mask is full at 0b111.
  retold_ |= 1u << (part - parts_.begin());
  if (retold_ != (1u << parts_.size()) - 1) return false;
  retold_ = 0;
  return true;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
