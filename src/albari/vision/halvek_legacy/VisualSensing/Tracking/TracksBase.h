#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_

#include <functional>
#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Track.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TrackerBase.h"

FACE_NAMESPACE_BEGIN

// What trackers of many faces have in common: a track for each, which is a copy
// of a prototype.
class vtr_TracksBase : public vtr_TrackerBase {
 public:
  void reset() override;
  // These also tell the prototype. Faces that are followed keep their settings.
  bool setSmoothness(float smoothnessA) override;
  bool setQuality(float qualityA) override;
  void setSharedData(ebs_Object* dataA) override;
  void releaseSharedData(ebs_Object* dataA) override;

  ebs_ObjectRef track;  // The prototype, a vtr_Track.
  // How similar a face has to be to a track to belong to it, and two tracks, to
  // be the same face.
  float matchGraphSimThr = 0;
  float identityGraphSimThr = 0;
  // A vde_BoxParam, or none: the box of a face that is followed, in which the
  // detector need not look.
  ebs_ObjectRef blindRegion;

 protected:
  using TrackPtr = ert_TmplPtr<vtr_Track>;
  // What the detector has found.
  struct Face {
    egp_SpatialGraph graph;
    float confidence = 0;
    int32 track = -1;  // To which it belongs.
  };
  struct Tracks {
    std::vector<TrackPtr> list;
    int32 nextId = 0;
    ebs_Object* sharedData = nullptr;  // Not owned.
    vde_Detector* detector = nullptr;  // That they use. Not owned.
  };

  // Tracks end with the detector that they use: it may be replaced at any time,
  // by a file, for instance.
  vde_Detector* findDetector();
  const vtr_Track& prototype() const { return track.object<vtr_Track>(); }
  Face faceOf(const vde_Detector& detectorA, const vde_DetInfo& infoA,
              const eim_Image& imageA) const;
  // Gives tracks to the faces that are most similar to them, until a pair is
  // below the threshold of its track.
  void match(std::vector<Face>& facesA,
             const std::function<float(int32 trackA)>& thresholdA) const;
  // Tells the detector that it need not look around the faces that are
  // followed. Returns whether it leaves them out.
  bool excludeTracks(vde_Detector& detectorA) const;
  // Follows all faces into the next image. Returns whether one of them is lost.
  bool processTracks(const eim_Image& imageA, vde_Detector& detectorA,
                     double timeA, int32 warmUpA,
                     const vde_BoxParam& boxParamA);
  // Tells tracks about the faces that belong to them.
  void injectFaces(const std::vector<Face>& facesA, const eim_Image& imageA,
                   double timeA) const;
  // Follows those that belong to none.
  void addTracks(const std::vector<Face>& facesA, const eim_Image& imageA,
                 vde_Detector& detectorA, double timeA);
  // A new track, to which the caller introduces the face.
  vtr_Track& addTrack(int32* idA);
  void removeTracks(const std::function<bool(const vtr_Track&)>& isRemovedA);
  bool isSameFace(const vtr_Track& track1A, const vtr_Track& track2A) const;
  // Of two tracks of one face, the first one stays.
  void removeDuplicates();

  std::vector<TrackPtr>& tracks() { return tracksE.list; }
  const std::vector<TrackPtr>& tracks() const { return tracksE.list; }

 private:
  ebs_Temporary<Tracks> tracksE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_
