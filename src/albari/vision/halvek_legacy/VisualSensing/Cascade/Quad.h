#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_QUAD_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_QUAD_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Cascade.h"

FACE_NAMESPACE_BEGIN

// Weighs each of 4 x 4 cells with 1 or -1. Neither the brightness nor the
// contrast of the cells counts.
class vbs_Quad : public vbs_Grid {
 public:
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA, bool hasColorA) {
    visitA("x = ", selfA.x);
    visitA("y = ", selfA.y);
    visitA("w = ", selfA.w);
    visitA("h = ", selfA.h);
    visitA("sig = ", selfA.signature, "\n");
    if (hasColorA) visitA("color = ", selfA.color, "\n");
    vbs_Curve::forFields(selfA.curve, visitA);
  }
  // Call it whenever the signature has changed.
  void update();

  uint32 channel() const { return color; }
  bool fits(int32 widthA, int32 heightA) const {
    return vbs_Grid::fits(4, 4, widthA, heightA);
  }
  void turn(vbs_Turn turnA, int32 widthA, int32 heightA);
  // 0 where the variance is not above the minimum.
  float value(const vbs_Window& windowA, float minVarianceA) const;

  uint16 signature = 0;  // From the lowest bit on, row by row. Set for 1.
  uint8 color = 0;
  vbs_Curve curve;

 private:
  std::array<int8, 25> weightsE = {};  // Of the corners of all cells.
};

template <typename Self, typename Feature>
class vbs_TmplQuadFeature
    : public vbs_TmplCurveCascade<Self, Feature, vbs_Quad> {
 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =    ", selfA.patchWidthE);
    visitA("patch height =   ", selfA.patchHeightE);
    visitA("min variance =   ", selfA.minVarianceE);
    visitA("stage size arr = ", selfA.stageSizeArrE);
    visitA("rej thr arr =    ", selfA.rejThrArrE);
    visitA("fpr arr =        ", selfA.fprArrE);
    visitA("specs =          ", selfA.specsE);
    visitA("active stages = ", selfA.activeStagesE);
  }
  void initElement(vbs_Quad& quadA) const { quadA.update(); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_QUAD_H_
