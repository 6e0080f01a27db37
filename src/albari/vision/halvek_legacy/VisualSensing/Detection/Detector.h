#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Finds faces, or other objects, in an image:
//
//   vde_DetInfoArr found;
//   detector.process(image, ets_IntRect(), found);
//   for (const vde_DetInfo& info : found) {
//     if (info.act > 0) detector.createGraph(info, graph);
//   }
//
// Settings that a detector does not have give false and change nothing. Ranges
// of angles are a start and an extent, in degrees.
class vde_Detector : public ebs_TmplInterface<vde_Detector> {
 public:
  FACE_CLASS_ID(vde_Detector)

  // The size of its pattern: what a detection of scale 1 covers, in pixels.
  virtual int32 width() const = 0;
  virtual int32 height() const = 0;
  // The landmarks of the pattern, or of one of several. The first one raises if
  // there are none.
  virtual const egp_SpatialGraph& refGraph() const;
  virtual const egp_SpatialGraph& refGraph(int32 indexA) const;

  virtual void createHeatMap(const eim_Image& inImageA,
                             eim_Image& outImageA) const;

  // Override one of the first two. An empty region is the whole image. Return
  // how many were found.
  virtual int32 process(const eim_Image& imageA, const ets_IntRect& regionA,
                        vde_DetInfoArr& infoArrA) const;
  virtual int32 process(const eim_ByteImage& imageA, const ets_IntRect& regionA,
                        vde_DetInfoArr& infoArrA) const;
  virtual int32 process(const eim_ByteImage& imageA,
                        vde_DetInfoArr& infoArrA) const;

  // Override one of these two. Sizes are distances in pixels between the two
  // landmarks that the detector measures by.
  virtual void setRange(float minDistA, float maxDistA);
  virtual bool setScaleRange(float minDistA, float maxDistA);
  virtual bool setRollRange(float startA, float extentA);
  virtual bool setPanRange(float startA, float extentA);
  virtual bool setTiltRange(float startA, float extentA);
  // How the camera is held.
  virtual bool setOrientation(int32 orientationA);
  // Where to look, in an image of the given size, and at which roll.
  virtual bool setProposals(const ert_TmplArr<ets_IntRect>& rectsA,
                            const ebs_IntArr& rollsA, int32 widthA,
                            int32 heightA);
  virtual bool setEnsembleMode(bool onA);
  virtual bool setEnsembleSsdMode(bool onA);
  virtual bool setSensitivity(float sensitivityA);
  virtual bool setConfThresh(float threshA);
  virtual bool setMaxObjects(float countA);
  // Where not to look.
  virtual bool addRegion(const ets_IntRect& regionA);
  virtual bool clearRegions();

  // The class of the graphs that these fill in, for a detection of this
  // detector. False if it has none. The second one also tells how sure it is.
  virtual const ebs_ClassId& graphClassId() const;
  virtual bool createGraph(const vde_DetInfo& infoA,
                           egp_SpatialGraph& graphA) const;
  virtual bool createGraph(const vde_DetInfo& infoA, const eim_Image& imageA,
                           egp_SpatialGraph& graphA, float* confidenceA) const;
  // What an activity becomes with the help of two more values.
  virtual float mapActivity(float actA, float value1A, float value2A) const;

  // What several detectors use together. The owner keeps it until it takes it
  // away again, or the detector is gone.
  virtual void setSharedData(ebs_Object* dataA);
  virtual void releaseSharedData(ebs_Object* dataA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTOR_H_
