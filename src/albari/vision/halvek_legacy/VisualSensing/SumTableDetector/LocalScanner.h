#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALSCANNER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALSCANNER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Patch.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Moves a window over parts of an image, and asks features about it:
//
//   scanner.assign(image);
//   scanner.region(region);
//   do {
//     if (scanner.activity(feature, 10) >= 0) found(scanner.position());
//   } while (scanner.next());
class vpf_LocalScanner : public ebs_TmplRecord<vpf_LocalScanner> {
 public:
  FACE_CLASS_ID(vpf_LocalScanner)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width = ", selfA.patchWidth);
    visitA("patch height = ", selfA.patchHeight);
  }

  // Sums up the image, which has to outlive the search, and starts with all of
  // it. Raises if it has no room for the window.
  void assign(const eim_ByteImage& imageA);
  // Where windows begin and end from now on. The first one counts in any case,
  // at the closest place inside of the image.
  void region(const ets_IntRect& regionA);
  // To the right, then down. False at the end.
  bool next();
  // The upper left corner.
  ets_Int2DVec position() const { return {stateE.patch.x, stateE.patch.y}; }

  // See vpf_activity(). The feature has to fit the window.
  float activity(const vpf_Feature& featureA, float minContrastA) const;

  int32 patchWidth = 24;
  int32 patchHeight = 24;

 private:
  struct State {
    vlf_IntegralImages sums;
    vlf_Patch patch;
    int32 firstX = 0;  // Where rows begin.
    ets_Int2DVec last;
  };

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_LOCALSCANNER_H_
