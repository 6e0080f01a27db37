/*
 * Builds the Gabor parameters and the synthetic texture that tests share; the texture sums 24
 * cosine waves, which makePicture samples pixel by pixel.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

egc_GaborParam makeGaborParam(double precisionA) {
  egc_GaborParam param;
  param.init(2, 8, M_PI / 2, 0.5, 2 * M_PI, precisionA);
  return param;
}

eim_ByteImage makeTexture(const ets_Float2DVec& offsetA, int32 seedA) {
  return makePicture([&](int32 x, int32 y) {
    double value = 0;
    for (int32 i = 1; i <= 24; ++i) {
      // Whole numbers of waves per 64 pixels make opposite sides join.
      const int32 wavesX = i * (3 + seedA) % 25 - 12;
      const int32 wavesY = i * (6 + seedA) % 23 - 11;
      value +=
          std::cos(2 * M_PI / 64 *
                       (wavesX * (x - offsetA.x) + wavesY * (y - offsetA.y)) +
                   i * i * seedA);
    }
    return value / 16;
  });
}

FACE_NAMESPACE_END
