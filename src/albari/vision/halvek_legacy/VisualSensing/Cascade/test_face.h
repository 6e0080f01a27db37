#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_TEST_FACE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_TEST_FACE_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

// A face of 4 x 4 cells: dark hair, ears, and a mouth.
inline void drawTestFace(eim_ByteImage& imageA, int32 xA, int32 yA,
                         int32 cellSizeA) {
  constexpr char kFace[] =
      "####"
      "#..#"
      "...."
      ".##.";
  const int32 size = 4 * cellSizeA;
  for (int32 y = 0; y < size; ++y) {
    for (int32 x = 0; x < size; ++x) {
      const char cell = kFace[y / cellSizeA * 4 + x / cellSizeA];
      imageA.pixel(xA + x, yA + y) = cell == '#' ? 80 : 200;
    }
  }
}

// A small face at (8, 8), and one of twice the size at (32, 16).
inline eim_ByteImage twoTestFaces() {
  eim_ByteImage image(64, 48);
  image.fill(140);
  drawTestFace(image, 8, 8, 2);
  drawTestFace(image, 32, 16, 4);
  return image;
}

inline eim_ByteImage turnedRight(const eim_ByteImage& imageA) {
  eim_ByteImage turned(imageA.height(), imageA.width());
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      turned.pixel(imageA.height() - 1 - y, x) = imageA.pixel(x, y);
    }
  }
  return turned;
}

// What a detector finds: "(8 8 1) roll 0 0.925432  ".
inline std::string foundBy(const vde_Detector& detectorA,
                           const eim_Image& imageA,
                           const ets_IntRect& regionA = {}) {
  vde_DetInfoArr infos;
  detectorA.process(imageA, regionA, infos);
  std::string text;
  for (const vde_DetInfo& info : infos) {
    text += ebs_format("(%.4g %.4g %.4g) roll %g %.6f  ", info.uls.x,
                       info.uls.y, info.uls.z, info.roll, info.act);
  }
  return text;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_TEST_FACE_H_
