#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_MAP_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_MAP_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/plane.h"

namespace wireless_android_camera {
namespace llv {

// Where a tile of a frame lay in the previous frame.
struct AlignmentMapEntry {
  // Weights are the cost of the match, from 1 to 255.
  static constexpr uint16_t kUnknown = 0;
  static constexpr uint16_t kNoMatch = 255;

  void SetNoMatch() {
    fx = x;
    fy = y;
    weight = kNoMatch;
  }

  uint16_t x = 0;  // The tile's top left corner.
  uint16_t y = 0;
  float fx = 0.0f;  // Where that corner lay.
  float fy = 0.0f;
  uint16_t weight = kUnknown;
};

struct AlignmentMap {
  AlignmentMapEntry& At(int32_t column, int32_t row) {
    return entries[static_cast<size_t>(row) * columns + column];
  }
  const AlignmentMapEntry& At(int32_t column, int32_t row) const {
    return const_cast<AlignmentMap*>(this)->At(column, row);
  }

  int32_t width = 0;  // Of the frame.
  int32_t height = 0;
  int32_t columns = 0;
  int32_t rows = 0;
  std::vector<AlignmentMapEntry> entries;  // Row by row.
};

// Gives each unknown tile the displacement of the nearest known one on the
// diagonal towards the map's centre, as far as that leaves it in the frame.
void FillInvalidTiles(AlignmentMap* map);

// Tiles that moved by more pixels than this, along either axis, have no match.
void LimitMotion(int32_t radius, AlignmentMap* map);

// Writes three numbers per tile: the way in whole pixels from the tile to where
// it lay, along x and y, and the weight. A smaller plane takes a part of the
// map.
void ConvertAlignmentMap(const AlignmentMap& map,
                         common::Plane<int16_t, 3>* dxdy);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGNMENT_MAP_H_
