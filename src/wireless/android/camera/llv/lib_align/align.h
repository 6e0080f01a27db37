#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_H_

#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_align/alignment_map.h"

namespace wireless_android_camera {
namespace llv {

// The grid of tiles for which displacements are known.
struct DisplacementMapInfo {
  int32_t tile_size = 0;  // In pixels of the frame.
  int32_t map_width = 0;  // In tiles.
  int32_t map_height = 0;
};

// Finds out how a video moves, frame by frame:
//
//   AlignmentMap map = align->CreateAlignmentMap(width, height);
//   if (align->CalcAlignmentMap(luma, &map)) {
//     ConvertAlignmentMap(map, &dxdy);
//     Denoise(luma, dxdy);
//   }
//
// For one thread at a time. What a kind of aligner does not implement does
// nothing.
class Align {
 public:
  using Luma = common::Plane<uint8_t, 1>;

  virtual ~Align() = default;

  // A map for frames of this size, without any result yet.
  virtual AlignmentMap CreateAlignmentMap(int32_t width, int32_t height) const;

  // Says where each tile of the frame lay in the previous one. Only a video's
  // first frame looks at `previous`; otherwise it is the frame of the last
  // call. False, with the reason in the log and the map as it was, if there is
  // no result.
  virtual bool CalcAlignmentMap(const Luma& current, const Luma& previous,
                                AlignmentMap* map);
  // The same for videos that begin without motion.
  virtual bool CalcAlignmentMap(const Luma& current, AlignmentMap* map);

  // Logs how long the steps took.
  virtual void ReportTimers() const {}

  // The next frame begins a new video.
  virtual void Reset() {}

  // False, with the reason in the log, for frames that cannot be aligned.
  bool QueryDisplacementMapInfo(int32_t width, int32_t height,
                                DisplacementMapInfo* info) const {
    return QueryDisplacementMapInfoImpl(width, height, info);
  }

 protected:
  virtual bool QueryDisplacementMapInfoImpl(int32_t width, int32_t height,
                                            DisplacementMapInfo* info) const;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_H_
