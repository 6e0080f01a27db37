#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_SEARCH_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_SEARCH_H_

#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_align/align_param.h"
#include "wireless/android/camera/llv/lib_align/tile_flow_field.h"

namespace wireless_android_camera {
namespace llv {

// Searches the tiles of one pyramid level in the same level of the previous
// frame:
//
//   const TileSearch search(param, level, previous, current, gradient, finer);
//   search.Refine(centre_x, centre_y, &flow);
//
// Threads may search different tiles at the same time.
class TileSearch {
 public:
  using GaussLevel = common::Plane<uint8_t, 1>;
  using GradientLevel = common::Plane<int16_t, 2>;

  // Looks into planes without padding. `finer` is the current frame's next
  // finer level, which is only read for `last_process_level`.
  TileSearch(const AlignParam& param, int32_t level, const GaussLevel& previous,
             const GaussLevel& current, const GradientLevel& gradient,
             const GaussLevel& finer);

  // Improves the flow of the tile of up to 16 x 16 pixels around a point.
  // False, and no motion with an error of 255, if nothing in the tile can be
  // followed.
  bool Refine(int32_t centre_x, int32_t centre_y, TileFlow* flow) const;

 private:
  struct Tile;
  struct Match;

  Tile ReadTile(int32_t centre_x, int32_t centre_y) const;
  bool HasWeakGradient(const Tile& tile) const;
  bool HasFineDetail(const Tile& tile) const;
  Match Compare(const Tile& tile, float dx, float dy) const;
  float ZeroMotionError(const Tile& tile) const;

  const AlignParam& param_;
  const int32_t level_;
  const bool is_finest_;
  const GaussLevel& previous_;
  const GaussLevel& current_;
  const GradientLevel& gradient_;
  const GaussLevel& finer_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TILE_SEARCH_H_
