#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FASTTRACKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FASTTRACKER_H_

#include <algorithm>
#include <limits>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TracksBase.h"

FACE_NAMESPACE_BEGIN

// Follows many faces with little work for the detector. Faces that are lost
// stay dormant for a while: they are not reported, but looked for near their
// last place, and get their id back.
//
// The whole image is searched in three ways, each at its own interval: for all
// faces, for those that are large enough for the image, and for those about as
// large as the ones that are known. Each search also counts as those after it.
class vtr_FastTracker : public ebs_TmplRecord<vtr_FastTracker, vtr_TracksBase> {
 public:
  FACE_CLASS_ID(vtr_FastTracker)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =                    ", selfA.detector);
    visitA("track =                       ", selfA.track);
    visitA("match graph sim thr =         ", selfA.matchGraphSimThr);
    visitA("identity graph sim thr =      ", selfA.identityGraphSimThr);
    visitA("region =                      ", selfA.region);
    visitA("blind region =                ", selfA.blindRegion);
    visitA("scale range =                 ", selfA.scaleRange);
    visitA("roll range =                  ", selfA.rollRange);
    visitA("pan range =                   ", selfA.panRange);
    visitA("tilt range =                  ", selfA.tiltRange);
    visitA("detector sensitivity =        ", selfA.sensitivity);
    visitA("quality =                     ", selfA.quality);
    visitA("smoothness =                  ", selfA.smoothness);
    visitA("max tracks =                  ", selfA.maxTracks, 101);
    visitA("frame rate =                  ", selfA.frameRate);
    visitA("detection interval full =     ", selfA.intervalFull);
    visitA("detection interval fixed =    ", selfA.intervalFixed);
    visitA("detection interval adapt =    ", selfA.intervalAdapt);
    visitA("min idle interval =           ", selfA.minIdleInterval);
    visitA("max image side =              ", selfA.maxImageSide);
    visitA("adapt range ratio =           ", selfA.adaptRangeRatio);
    visitA("max dormant lifetime =        ", selfA.maxDormantLifetime);
    visitA("dormant region scale =        ", selfA.dormantRegionScale);
    visitA("max dormant regions =         ", selfA.maxDormantRegions);
    visitA("dormant sensitivity offset =  ", selfA.dormantSensitivityOffset);
    visitA("idle sensitivity offset =     ", selfA.idleSensitivityOffset);
  }
  esm_InStream& read(esm_InStream& inA) override;

  void reset() override;
  int32 process(const eim_Image& imageA, double timeStampA,
                vde_TrackInfoArr& infoArrA,
                const vde_BoxParam& boxParamA) override;
  bool setMaxObjects(float countA) override;

  int32 maxTracks = 0;  // 0 for any number.
  // By quality, never if negative.
  vtr_Range intervalFull;
  vtr_Range intervalFixed;
  vtr_Range intervalAdapt;
  float minIdleInterval = 0;  // Between searches while there are no faces.
  // In larger images, small faces are left to the full search. 0 for any.
  float maxImageSide = 0;
  // The smallest face that is looked for, as a part of the smallest known one.
  float adaptRangeRatio = 0;
  float maxDormantLifetime = 0;
  // Where to look for a dormant face, in distances between its eyes.
  float dormantRegionScale = 8;
  int32 maxDormantRegions = 4;  // With more, the whole image is searched.
  float dormantSensitivityOffset = 0;
  float idleSensitivityOffset = 0;

 private:
  // From the smallest to the largest.
  enum Search { IDLE, DORMANT, ADAPT, FIXED, FULL, NONE };
  struct State {
    State() { reset(); }
    void reset() {
      std::fill(lastTimes, lastTimes + NONE,
                std::numeric_limits<float>::lowest());
    }

    double lastTimes[NONE];
  };

  Search chooseSearch(double timeA) const;
  void searchAll(Search searchA, const eim_Image& imageA,
                 vde_Detector& detectorA, vde_DetInfoArr& infoArrA) const;
  void searchDormant(const eim_Image& imageA, vde_Detector& detectorA,
                     vde_DetInfoArr& infoArrA) const;
  float minScale(Search searchA, const eim_Image& imageA) const;
  std::vector<Face> facesOf(const vde_DetInfoArr& infoArrA,
                            const eim_Image& imageA,
                            const vde_Detector& detectorA) const;
  void takeFaces(std::vector<Face> facesA, const eim_Image& imageA,
                 vde_Detector& detectorA, double timeA);
  void mergeTracks();

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_FASTTRACKER_H_
