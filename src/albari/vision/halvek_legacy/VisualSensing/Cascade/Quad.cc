/*
 * Computes a 4 x 4 pattern of signs from a table of pixel sums. The signature is what is stored
 * and turned; update derives from it the weights of the 25 cell corners, and value reads only
 * these, so they must be renewed before it is called.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Quad.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

void vbs_Quad::update() {
  // Of the cell, or 0 outside.
  const auto sign = [this](int32 rowA, int32 columnA) {
    if (rowA < 0 || rowA > 3 || columnA < 0 || columnA > 3) return 0;
    return (signature >> (4 * rowA + columnA) & 1) != 0 ? 1 : -1;
  };
  // Neighbours of the same sign cancel out. With all bits set, only the four outer corners keep a
  // weight: 1, -1, -1 and 1.
  for (int32 i = 0; i < 25; ++i) {
    const int32 row = i / 5;
    const int32 column = i % 5;
    weightsE[i] =
        static_cast<int8>(sign(row, column) - sign(row, column - 1) -
                          sign(row - 1, column) + sign(row - 1, column - 1));
  }
}

void vbs_Quad::turn(vbs_Turn turnA, int32 widthA, int32 heightA) {
  vbs_Grid::turn(turnA, 4, 4, widthA, heightA);
  uint32 turned = 0;
  for (int32 i = 0; i < 16; ++i) {
    const vbs_Cell cell = vbs_Cell{i % 4, i / 4}.turned(turnA, 4, 4);
    // Moves bit i, the cell in column i % 4 and row i / 4, to the place where the turn puts that
    // cell.
    turned |= (signature >> i & 1u) << (4 * cell.row + cell.column);
  }
  signature = static_cast<uint16>(turned);
  update();
}

float vbs_Quad::value(const vbs_Window& windowA, float minVarianceA) const {
  const float variance = vbs_Grid::variance(windowA, 4, 4, minVarianceA);
  if (variance == 0) return 0;
  // Unsigned, so that negative weights and passing overflows wrap around; the cast below restores
  // the sign if the final sum fits into 32 bits.
  uint32 sum = 0;
  const int8* weight = weightsE.data();
  for (int32 row = 0; row < 5; ++row) {
    const uint32* corner = windowA.at(x, y + row * h);
    for (int32 column = 0; column < 5; ++column) {
      sum += static_cast<uint32>(*weight++) * *corner;
      corner += w * windowA.xStep;
    }
  }
  return static_cast<float>(static_cast<int32>(sum)) / std::sqrt(variance);
}

FACE_NAMESPACE_END
