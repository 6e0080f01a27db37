/*
 * Cleans up a tile map after matching and turns it into whole-pixel displacements.
 * FillInvalidTiles and LimitMotion change the map in place and fall back to SetNoMatch, which puts
 * a tile at its own position with the highest cost. ConvertAlignmentMap only reads the map.
 */
#include "wireless/android/camera/llv/lib_align/alignment_map.h"

#include <algorithm>
#include <cmath>

#include "base/check.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int32_t kTileSize = 16;

// Null if all tiles on the way out of the map are unknown.
const AlignmentMapEntry* NearestKnownEntry(const AlignmentMap& map,
                                           int32_t column, int32_t row) {
  // The middle column or row of an odd count belongs to the second half: of 3 columns, column 1
  // steps left.
  const int32_t column_step = column < map.columns / 2 ? 1 : -1;
  const int32_t row_step = row < map.rows / 2 ? 1 : -1;
  while (true) {
    column += column_step;
    row += row_step;
    if (column < 0 || column >= map.columns || row < 0 || row >= map.rows) {
      return nullptr;
    }
    const AlignmentMapEntry& entry = map.At(column, row);
    if (entry.weight != AlignmentMapEntry::kUnknown) return &entry;
  }
}

}  // namespace

void FillInvalidTiles(AlignmentMap* map) {
  const auto inside = [](float start, int32_t size) {
    // The comparison is strict, so a tile that would end exactly on the frame's edge counts as
    // outside.
    return start >= 0 && start + kTileSize < size;
  };
  for (int32_t row = 0; row < map->rows; ++row) {
    for (int32_t column = 0; column < map->columns; ++column) {
      AlignmentMapEntry& entry = map->At(column, row);
      if (entry.weight != AlignmentMapEntry::kUnknown) continue;
      // Tiles are filled in place, row by row, so one filled earlier, even without a match, is
      // known to those that follow.
      const AlignmentMapEntry* known = NearestKnownEntry(*map, column, row);
      if (known == nullptr) {
        entry.SetNoMatch();
        continue;
      }
      entry.fx = entry.x + (known->fx - known->x);
      entry.fy = entry.y + (known->fy - known->y);
      entry.weight = known->weight;
      // Each axis falls back by itself; the other keeps its displacement, and the weight stays.
      if (!inside(entry.fx, map->width)) entry.fx = entry.x;
      if (!inside(entry.fy, map->height)) entry.fy = entry.y;
    }
  }
}

// A motion of exactly the radius is kept. A negative radius marks even tiles that did not move.
void LimitMotion(int32_t radius, AlignmentMap* map) {
  for (AlignmentMapEntry& entry : map->entries) {
    if (std::abs(entry.fx - entry.x) > radius ||
        std::abs(entry.fy - entry.y) > radius) {
      entry.SetNoMatch();
    }
  }
}

void ConvertAlignmentMap(const AlignmentMap& map,
                         common::Plane<int16_t, 3>* dxdy) {
  CHECK(dxdy != nullptr);
  const common::ScopedTimer timer("ILK convert map");
  const int32_t columns = std::min(dxdy->width, map.columns);
  const int32_t rows = std::min(dxdy->height, map.rows);
  for (int32_t row = 0; row < rows; ++row) {
    for (int32_t column = 0; column < columns; ++column) {
      const AlignmentMapEntry& entry = map.At(column, row);
      // The cast drops the fraction towards zero, so -1.6 becomes -1.
      dxdy->At(column, row) = {static_cast<int16_t>(entry.fx - entry.x),
                               static_cast<int16_t>(entry.fy - entry.y),
                               static_cast<int16_t>(entry.weight)};
    }
  }
}

}  // namespace llv
}  // namespace wireless_android_camera
