/*
 * Multiplies the counts of a grid in 64 bits and raises on a negative count or a product beyond
 * int32.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/GridSize.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

int32 ege_gridSize(std::initializer_list<int32> countsA) {
  int64 size = 1;
  for (const int32 count : countsA) {
    size *= count;
    // Checked after each factor, so the next product still fits 64 bits.
    if (count < 0 || size > 0x7fffffff) {
      throw ert_RangeError(
          "int32 ege_gridSize( std::initializer_list<int32> countsA ): no grid "
          "has '%i' points along an axis",
          count);
    }
  }
  return static_cast<int32>(size);
}

FACE_NAMESPACE_END
