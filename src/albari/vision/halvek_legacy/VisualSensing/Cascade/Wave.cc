#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Wave.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

struct Tables {
  Tables() {
    for (int32 i = 0; i < 256; ++i) {
      sine[i] = static_cast<float>(std::sin(i * (M_PI / 128)));
    }
    for (int32 i = 0; i <= 256; ++i) {
      const double distance = (i - 128) * (3.0 / 128);
      gauss[i] = static_cast<float>(std::exp(-distance * distance));
    }
  }

  float sine[256];
  float gauss[257];
};

const Tables& tables() {
  static const Tables tables;
  return tables;
}

// Of the first cell, so that the wave is centred on the grid.
int32 startPhase(int32 stepA, int32 countA) {
  return (countA % 2 == 0 ? stepA >> 1 : 0) - countA / 2 * stepA;
}

}  // namespace

bool vbs_Wave::fits(int32 widthA, int32 heightA) const {
  return columns > 0 && columns <= 256 &&
         vbs_Grid::fits(columns, columns, widthA, heightA) &&
         gaussStart + (columns - 1) * gaussStep <= 256;
}

void vbs_Wave::turn(vbs_Turn turnA, int32 widthA, int32 heightA) {
  vbs_Grid::turn(turnA, columns, columns, widthA, heightA);
  const int8 oldKx = kx;
  const int8 oldKy = ky;
  const auto negative = [](int8 stepA) { return static_cast<int8>(-stepA); };
  switch (turnA) {
    case vbs_TURN_RIGHT:
      kx = negative(oldKy);
      ky = oldKx;
      break;
    case vbs_TURN_LEFT:
      kx = oldKy;
      ky = negative(oldKx);
      break;
    case vbs_MIRROR_X:
      kx = negative(oldKx);
      break;
    case vbs_MIRROR_Y:
      ky = negative(oldKy);
      break;
  }
}

float vbs_Wave::value(const vbs_Window& windowA, float minVarianceA) const {
  const float variance =
      vbs_Grid::variance(windowA, columns, columns, minVarianceA);
  if (variance == 0) return 0;
  const float mean =
      static_cast<float>(windowA.sum(x, y, columns * w, columns * h)) *
      static_cast<float>(1.0 / (columns * columns));
  const auto& [sine, gauss] = tables();
  const auto weight = [&gauss = gauss, this](int32 indexA) {
    return gaussStep == 0 ? 1.0f : gauss[gaussStart + indexA * gaussStep];
  };
  float real = 0, imaginary = 0;
  int32 rowPhase = startPhase(kx, columns) + startPhase(ky, columns);
  for (int32 row = 0; row < columns; ++row, rowPhase += ky) {
    float rowReal = 0, rowImaginary = 0;
    int32 phase = rowPhase;
    for (int32 column = 0; column < columns; ++column, phase += kx) {
      const uint32 sum = windowA.sum(x + column * w, y + row * h, w, h);
      const float cell =
          weight(column) * (static_cast<float>(static_cast<int32>(sum)) - mean);
      rowReal += sine[(phase + 64) & 255] * cell;
      rowImaginary += sine[phase & 255] * cell;
    }
    real += weight(row) * rowReal;
    imaginary += weight(row) * rowImaginary;
  }
  return (imaginary * imaginary + real * real) / variance;
}

FACE_NAMESPACE_END
