#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"

#include <string>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

void vbs_Grid::turn(vbs_Turn turnA, int32 columnsA, int32 rowsA, int32 widthA,
                    int32 heightA) {
  const int32 right = widthA - columnsA * w - x;  // Space beside the grid.
  const int32 below = heightA - rowsA * h - y;
  const auto place = [this](int32 xA, int32 yA) {
    x = static_cast<uint8>(xA);
    y = static_cast<uint8>(yA);
  };
  switch (turnA) {
    case vbs_TURN_RIGHT:
      std::swap(w, h);
      return place(below, x);
    case vbs_TURN_LEFT:
      std::swap(w, h);
      return place(y, right);
    case vbs_MIRROR_X:
      return place(right, y);
    case vbs_MIRROR_Y:
      return place(x, below);
  }
}

float vbs_Grid::variance(const vbs_Window& windowA, int32 columnsA, int32 rowsA,
                         float minVarianceA) const {
  const int32 width = columnsA * w;
  const int32 height = rowsA * h;
  const float count = static_cast<float>(width * height);
  const float sum = static_cast<float>(windowA.sum(x, y, width, height));
  const float sqSum = static_cast<float>(windowA.sqSum(x, y, width, height));
  const float variance = count * sqSum - sum * sum;
  const bool isAbove = variance > 0 && variance > count * count * minVarianceA;
  return isAbove ? variance : 0;
}

vbs_Cell vbs_Cell::turned(vbs_Turn turnA, int32 columnsA, int32 rowsA) const {
  switch (turnA) {
    case vbs_TURN_RIGHT:
      return {rowsA - 1 - row, column};
    case vbs_TURN_LEFT:
      return {row, columnsA - 1 - column};
    case vbs_MIRROR_X:
      return {columnsA - 1 - column, row};
    default:
      return {column, rowsA - 1 - row};
  }
}

float vbs_Curve::operator()(float valueA) const {
  const int32 argument = ebs_roundToInt32((valueA + offset) * weight);
  int32 bin = argument < thresholds[7] ? 7 : 15;
  for (const int32 step : {4, 2, 1}) {
    if (argument < thresholds[bin - step]) bin -= step;
  }
  return static_cast<float>(activation[bin] * (1.0 / 65536));
}

void vbs_ElementReader::expectLabel(const char* labelA) const {
  if (!in.isText()) return;
  const std::string label = labelA;
  in.expect(label.substr(0, label.find_last_not_of(' ') + 1).c_str());
}

FACE_NAMESPACE_END
