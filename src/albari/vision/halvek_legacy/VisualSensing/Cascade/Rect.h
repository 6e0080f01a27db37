#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_RECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_RECT_H_

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Cascade.h"

FACE_NAMESPACE_BEGIN

// One of 19 patterns of cells, by its number, and the channel of the image that
// it looks at. Binary data has both in one byte.
struct vbs_Shape {
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  uint8 number = 0;
  uint8 color = 0;
};

// Weighs a few cells against others. Only the contrast of the whole window
// counts, so that the rest is done in integers.
class vbs_Rect : public vbs_Grid {
 public:
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA, bool hasColorA) {
    visitA("x = ", selfA.x);
    visitA("y = ", selfA.y);
    visitA("w = ", selfA.w);
    visitA("h = ", selfA.h);
    if (hasColorA) {
      visitA("shape = ", selfA.shape, "\n");
    } else {
      visitA("type = ", selfA.shape.number, "\n");
    }
    visitA("arg offset = ", selfA.offset);
    visitA("arg weight = ", selfA.weight, "\n");
    vbs_Activation::forFields(selfA.activation, visitA);
  }

  uint32 channel() const { return shape.color; }
  bool isKnown() const;
  bool fits(int32 widthA, int32 heightA) const;
  void turn(vbs_Turn turnA, int32 widthA, int32 heightA);
  // What it adds to the activity, in units of 1 / 65536, for pixels multiplied
  // by the factor.
  int32 activate(const vbs_Window& windowA, int32 factorA) const;

  vbs_Shape shape;
  uint16 weight = 0;
  int32 offset = 0;
  vbs_Activation activation;
};

template <typename Self, typename Feature>
class vbs_TmplRectFeature : public vbs_TmplCascade<Self, Feature, vbs_Rect> {
  using Cascade = vbs_TmplCascade<Self, Feature, vbs_Rect>;

 public:
  using Patch = typename Feature::Patch;
  using Opinion = typename Feature::Opinion;

  // Rejects windows without enough contrast.
  int32 evaluate(const Patch& patchA, Opinion& opinionA) const override {
    const float variance = varianceOf(this->windowOf(patchA));
    if (variance < this->minVarianceE) return opinionA.status = vbs_REJECTED;
    return evaluate(patchA, 1 / std::sqrt(variance), opinionA);
  }
  int32 evaluate(const Patch& patchA, float invDevA,
                 Opinion& opinionA) const override {
    return this->judge(scan(this->windowOf(patchA), invDevA), opinionA);
  }

  auto scan(const Patch& patchA) const {
    const vbs_Window window = this->windowOf(patchA);
    const float variance = std::max(varianceOf(window), this->minVarianceE);
    return scan(window, 1 / std::sqrt(variance));
  }

 protected:
  float invAreaE = 0;  // Of the window.
  float groundVarianceE = 0;

 private:
  float varianceOf(const vbs_Window& windowA) const {
    const int32 width = this->patchWidthE;
    const int32 height = this->patchHeightE;
    const float mean = invAreaE * windowA.sum(0, 0, width, height);
    return groundVarianceE + invAreaE * windowA.sqSum(0, 0, width, height) -
           mean * mean;
  }
  auto scan(const vbs_Window& windowA, float invDevA) const {
    return [window = windowA, factor = ebs_roundToInt32(invDevA * 16384)](
               float activityA, const vbs_Rect* beginA, const vbs_Rect* endA) {
      uint32 sum = 0;
      for (const vbs_Rect* rect = beginA; rect != endA; ++rect) {
        sum += rect->activate(window.channel(rect->channel()), factor);
      }
      return static_cast<float>(activityA +
                                static_cast<int32>(sum) * (1.0 / 65536));
    };
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_RECT_H_
