#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATSCANNER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATSCANNER_H_

#include <algorithm>
#include <memory>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ScanPyramid.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Tells the roll of a face by features that were trained for different rolls,
// in equal steps from 0 up to 90 degrees. Turned, they see all others.
class vpf_RollEstimator : public ebs_TmplRecord<vpf_RollEstimator> {
 public:
  FACE_CLASS_ID(vpf_RollEstimator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr = ", selfA.featureArr);
  }

  // In degrees, less than half the range from the middle. 0 if there is no
  // feature for that. Those that lie across, once turned, need room for it.
  float estimate(const vlf_Patch& patchA, float invDevA, float middleA,
                 float rangeA) const;

  ebs_ObjectArr featureArr;  // Of vpf_Feature.
};

// Moves a window over an image in rising scales, and asks features about it.
// High images have several parts, whose places count from their first one:
//
//   scanner.assign(image, region);
//   do {
//     for (int32 y = 0; y < scanner.rows(); ++y) {
//       for (int32 x = 0; x < scanner.columns(); ++x) {
//         if (scanner.activity(feature, x, y, 10) >= 0) found(x, y);
//       }
//     }
//   } while (scanner.next());
class vpf_SatScanner : public ebs_TmplRecord<vpf_SatScanner> {
 public:
  FACE_CLASS_ID(vpf_SatScanner)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =   ", selfA.patchWidth);
    visitA("patch height =  ", selfA.patchHeight);
    visitA("min scale =     ", selfA.minScale);
    visitA("max scale =     ", selfA.maxScale);
    visitA("scale step =    ", selfA.scaleStep);
    visitA("border width =  ", selfA.borderWidth);
    visitA("border height = ", selfA.borderHeight);
  }

  // An empty region is the whole image. Raises for settings that lead nowhere.
  void assign(const eim_ByteImage& imageA, const ets_IntRect& regionA);
  // To the next part of the image, or to the next scale. False if there is
  // none.
  bool next();

  // The places of the window. The last ones in the image do not count.
  int32 columns() const { return std::max(stateE->pyramid.maxX(), 0); }
  int32 rows() const {
    return std::clamp(stateE->pyramid.maxY() - stateE->top, 0, kMaxRows);
  }
  // The upper left corner in the region, and the scale.
  ets_Float3DVec position(int32 xA, int32 yA) const;
  // Whether the window has a place there.
  bool hasPlace(int32 xA, int32 yA) const {
    return xA >= 0 && xA <= stateE->pyramid.maxX() && yA >= 0 &&
           yA <= std::min(stateE->pyramid.maxY() - stateE->top, kMaxRows);
  }
  // The place that is closest to a position.
  ets_Int2DVec placeOf(const ets_Float3DVec& positionA) const;
  // Of the window at a place.
  vpf_Pixels pixels(int32 xA, int32 yA) const;

  // Raises if the feature needs a larger window, however it is turned.
  void requireFits(const vpf_Feature& featureA) const;
  // See vpf_activity(). Features that were turned may look at a window that
  // lies across, with the same middle. -1 also where the image has no room for
  // it.
  float activity(const vpf_Feature& featureA, int32 xA, int32 yA,
                 float minContrastA) const;
  // The same of several places side by side, which all have to exist.
  vpf_Feature::Neighbours activities(const vpf_Feature& featureA, int32 xA,
                                     int32 yA, float minContrastA) const;
  float roll(const vpf_RollEstimator& estimatorA, int32 xA, int32 yA,
             float middleA, float rangeA) const;

  int32 patchWidth = 24;
  int32 patchHeight = 24;
  float minScale = 1;  // At least.
  float maxScale = 6;  // Negative for as large as the image allows.
  float scaleStep = 1.1f;
  int32 borderWidth = 0;  // Of grey, below 32.
  int32 borderHeight = 0;

 private:
  // The sums of more take hundreds of MB for large photos.
  static constexpr int32 kMaxRows = 2048;

  struct State {
    State(const vlf_ScanSettings& settingsA, eim_ByteImage imageA,
          float minScaleA, float maxScaleA)
        : settings(settingsA),
          pyramid(settings, std::move(imageA), minScaleA, maxScaleA,
                  "vpf_SatScanner") {}
    vlf_Patch patch(int32 xA, int32 yA) const {
      return pyramid.patch(xA, top + yA);
    }

    const vlf_ScanSettings settings;
    vlf_ScanPyramid pyramid;
    int32 top = 0;  // Where the part begins.
  };
  void sumUp();

  ebs_Temporary<std::unique_ptr<State>> stateE;
};

// What a feature says of a window of that size. -1 where the standard deviation
// is not above the least contrast.
float vpf_activity(const vpf_Feature& featureA, const vbs_Window& windowA,
                   int32 widthA, int32 heightA, float minContrastA);
// A feature turned to the right by so many times 90 degrees. Without any, it is
// the feature itself.
ert_TmplPtr<vpf_Feature> vpf_turned(const ert_TmplPtr<vpf_Feature>& featureA,
                                    int32 turnsA);
// What a reference or an element of a collection holds. Raises if that is no
// feature.
ert_TmplPtr<vpf_Feature> vpf_featureOf(const ebs_ObjectPtr& ptrA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SATSCANNER_H_
