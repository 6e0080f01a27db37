#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_WAVE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_WAVE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Cascade.h"

FACE_NAMESPACE_BEGIN

// Measures how much of a wave there is in a square of cells, in any phase.
// Neither the brightness nor the contrast of the cells counts.
class vbs_Wave : public vbs_Grid {
 public:
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA, bool hasColorA) {
    visitA("x = ", selfA.x);
    visitA("y = ", selfA.y);
    visitA("w = ", selfA.w);
    visitA("h = ", selfA.h);
    visitA("kx = ", selfA.kx);
    visitA("ky = ", selfA.ky, "\n");
    visitA("gauss start = ", selfA.gaussStart);
    visitA("gauss step = ", selfA.gaussStep);
    vbs_Curve::forFields(selfA.curve, visitA);
    if (hasColorA) visitA("color = ", selfA.color, "\n");
  }

  uint32 channel() const { return color; }
  bool fits(int32 widthA, int32 heightA) const;
  void turn(vbs_Turn turnA, int32 widthA, int32 heightA);
  // 0 where the variance is not above the minimum.
  float value(const vbs_Window& windowA, float minVarianceA) const;

  int8 kx = 0;  // From cell to cell, in 1 / 256 of a period.
  int8 ky = 0;
  // Places in a bell curve of 257 weights: that of the first row and column,
  // and how far it is to the next. Without steps all count the same.
  uint8 gaussStart = 0;
  uint8 gaussStep = 0;
  vbs_Curve curve;
  uint32 color = 0;
  int32 columns = 0;  // As many as rows. The feature knows it.
};

template <typename Self, typename Feature>
class vbs_TmplWaveFeature
    : public vbs_TmplCurveCascade<Self, Feature, vbs_Wave> {
 public:
  void initElement(vbs_Wave& waveA) const { waveA.columns = columnsE; }

 protected:
  int32 columnsE = 0;  // Of all elements.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_WAVE_H_
