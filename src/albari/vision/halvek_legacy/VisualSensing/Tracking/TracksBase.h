#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_

#include <functional>
#include <limits>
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
  // For how many seconds somebody who is lost keeps her id, and her place in a
  // crowd. People turn their heads for about as long, however often the
  // detector looks.
  static constexpr double kPatience = 1;
  // What the detector has found.
  struct Face {
    egp_SpatialGraph graph;
    float confidence = 0;
    int32 track = -1;  // To which it belongs.
  };
  // Where a track was before an image, and since when.
  struct Place {
    egp_SpatialGraph graph;
    bool isLost;
    double time;
  };
  struct Tracks {
    std::vector<TrackPtr> list;
    int32 nextId = 0;
    // When a face had to wait for a place last.
    double crowdTime = std::numeric_limits<float>::lowest();
    ebs_Object* sharedData = nullptr;  // Not owned.
    vde_Detector* detector = nullptr;  // That they use. Not owned.
  };

  // Tracks end with the detector that they use: it may be replaced at any time,
  // by a file, for instance.
  vde_Detector* findDetector();
  const vtr_Track& prototype() const { return track.object<vtr_Track>(); }
  Face faceOf(const vde_Detector& detectorA, const vde_DetInfo& infoA,
              const eim_Image& imageA) const;
  // Gives tracks to the faces that are most similar to them, as long as that
  // exceeds the threshold of the track. Those who are followed come first.
  void match(std::vector<Face>& facesA,
             const std::function<float(int32 trackA)>& thresholdA) const;
  // Tells the detector, and returns, where it need not look: around the faces
  // that are followed. None if it looks everywhere.
  std::vector<ets_IntRect> excludeTracks(vde_Detector& detectorA) const;
  // Follows all faces into the next image. Returns whether one of them has just
  // been lost, or nobody is seen: then the detector has to look at once.
  bool processTracks(const eim_Image& imageA, vde_Detector& detectorA,
                     double timeA, int32 warmUpA,
                     const vde_BoxParam& boxParamA);
  std::vector<Place> places() const;
  // Who looks for somebody that is hidden may find the one in front of her, who
  // has a track. Then she is lost, where she was.
  void leaveOthers(const std::vector<Place>& placesA, const eim_Image& imageA,
                   vde_Detector& detectorA, double timeA);
  // Tells tracks about the faces that belong to them, and begins new ones for
  // the others. Detectors miss a face now and then: tracks without one look
  // again with the next image, unless the detector was blind to them, and those
  // that are lost, too, get some time to come back.
  void updateTracks(const std::vector<Face>& facesA, const eim_Image& imageA,
                    vde_Detector& detectorA, double timeA, bool isBlindA,
                    double patienceA);
  // How many faces to follow at most. 0 for any number.
  virtual int32 maxCount() const = 0;
  // For how many more there is room, negative if too many are followed. Those
  // who are lost have none: a new face may be one of them, elsewhere.
  int32 freePlaces() const;
  // Follows these faces, as far as there are places. A face keeps its place
  // until it is lost, or until another one is worth seven times as much: if the
  // detector is as sure of both, one that is 1.6 times as large. Who comes back
  // takes a free place at once, and so does a new face, unless somebody is lost
  // and a face had to wait lately: in a crowd, people would take turns.
  void givePlaces(std::vector<Face> facesA, const eim_Image& imageA,
                  vde_Detector& detectorA, double timeA, double patienceA);
  // Of those who are followed, if there are more than places by now.
  void removeExcess();
  // A new track, to which the caller introduces the face.
  vtr_Track& addTrack(int32* idA);
  // Those who have been lost for so long.
  void removeLost(double timeA, double patienceA);
  bool isSameFace(const vtr_Track& track1A, const vtr_Track& track2A) const;
  // Of two tracks of one face, the older one stays. Somebody who is lost may be
  // behind the one who is seen there, so that both stay.
  void removeDuplicates();
  // Those who are seen.
  void report(vde_TrackInfoArr& infoArrA) const;

  std::vector<TrackPtr>& tracks() { return tracksE.list; }
  const std::vector<TrackPtr>& tracks() const { return tracksE.list; }

 private:
  // Whether there is a place for a face that has none. Who makes room for it
  // counts as lost, and so keeps her id for a while.
  bool makeRoom(const Face& faceA, const eim_Image& imageA,
                vde_Detector& detectorA, double timeA, double patienceA);
  // What a face is worth for its size and for how sure the detector is of it.
  // Size counts more, as nobody is surely seen while she turns her head.
  static float worthOf(const egp_SpatialGraph& graphA, float confidenceA);
  // Of those who are followed.
  std::vector<TrackPtr>::iterator leastWorth();

  ebs_Temporary<Tracks> tracksE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TRACKSBASE_H_
