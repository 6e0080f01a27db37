#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_MULTITRACKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_MULTITRACKER_H_

#include <limits>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TracksBase.h"

FACE_NAMESPACE_BEGIN

// Follows any number of faces, and gives each an id that it keeps.
//
// In the build for recognition, the detector looks again when a face is lost
// and from time to time. In that of the face tracker, hardware has found faces
// already, and the detector looks only where it says that there is a new one:
// see setHwResult().
class vtr_MultiTracker
    : public ebs_TmplRecord<vtr_MultiTracker, vtr_TracksBase> {
 public:
  FACE_CLASS_ID(vtr_MultiTracker)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =                    ", selfA.detector);
    visitA("track =                       ", selfA.track);
    visitA("match graph sim thr =         ", selfA.matchGraphSimThr);
    visitA("identity graph sim thr =      ", selfA.identityGraphSimThr);
    visitA("detection interval =          ", selfA.detectionInterval);
    visitA("region =                      ", selfA.region);
    visitA("blind region =                ", selfA.blindRegion);
    visitA("scale range =                 ", selfA.scaleRange);
    visitA("roll range =                  ", selfA.rollRange);
    visitA("pan range =                   ", selfA.panRange);
    visitA("tilt range =                  ", selfA.tiltRange);
    visitA("detector sensitivity =        ", selfA.sensitivity);
    visitA("detector sensitivity offset = ", selfA.sensitivityOffset);
    visitA("quality =                     ", selfA.quality);
    visitA("smoothness =                  ", selfA.smoothness);
    visitA("frame rate =                  ", selfA.frameRate);
  }
  esm_InStream& read(esm_InStream& inA) override;

  void reset() override;
  // Those who have just been lost have no confidence above 0. If it follows
  // nobody, it tells of what the detector has found, with the id -1, and
  // returns 1.
  int32 process(const eim_Image& imageA, double timeStampA,
                vde_TrackInfoArr& infoArrA,
                const vde_BoxParam& boxParamA) override;

  // These three are for the face tracker. The last one takes floats: one that
  // nobody needs, how many follow, and for each face eight: left, top, right,
  // bottom, roll in degrees, and three more. Null for no faces.
  bool setConfThresh(float threshA) override;
  bool setEnsembleSsdDetector(bool onA) override;
  bool setHwResult(const void* resultA) override;

  // After which time the detector looks again, by quality. Only for
  // recognition.
  vtr_Range detectionInterval;
  float sensitivityOffset = 0;

  // Only for the face tracker, and not in files: what a detection has to
  // exceed, and whether faces that the detector is not sure of are looked at
  // again.
  float confThresh = 0;
  bool ensembleSsdDetector = false;

 private:
  // What hardware has found.
  struct HwFace {
    int64 area() const { return int64{rect.width()} * rect.height(); }

    ets_IntRect rect;
    int32 roll = 0;
    bool isFollowed = false;
  };
  struct State {
    double detectionTime = std::numeric_limits<float>::lowest();

    // Only for the face tracker, which counts frames.
    int32 frame = -1;
    int32 detectionFrame = -5;
    int32 hwFrame = -1;               // To which the faces below belong.
    std::vector<HwFace> lastHwFaces;  // Of the last call.
    std::vector<HwFace> hwFaces;      // And those that it only missed.
    // Where the detector looked in the last frames.
    std::vector<std::vector<ets_IntRect>> history;
  };

  // Each build has its own.
  double frameTime() const;
  void follow(const eim_Image& imageA, vde_Detector& detectorA, double timeA,
              const vde_BoxParam& boxParamA, vde_DetInfoArr& infoArrA);

  // Tracks end that the detector has not found, unless it was blind to them.
  void updateTracks(const std::vector<Face>& facesA, const eim_Image& imageA,
                    vde_Detector& detectorA, double timeA, bool isBlindA);

  // These are for the face tracker.
  void findFollowed();
  bool isNew(HwFace& faceA, double usualCountA) const;
  bool wantsDetector(bool hasLostA, int32* orientationA, int64* minAreaA);
  void propose(const eim_Image& imageA, vde_Detector& detectorA,
               int64 minAreaA);
  bool isConfirmed(const eim_Image& imageA, vde_Detector& detectorA,
                   const vde_DetInfo& infoA, const Face& faceA);

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_MULTITRACKER_H_
