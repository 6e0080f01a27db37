#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Specs.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Looks at a small image for a face near a way point, and moves the point
// there. Tracers differ in what they can tell about themselves; what one
// cannot, raises.
class vlf_Tracer : public ebs_TmplInterface<vlf_Tracer> {
 public:
  FACE_CLASS_ID(vlf_Tracer)

  // Where the landmarks are in the faces that it was made for, about the way
  // point.
  virtual void getRefGraph(egp_SpatialGraph& graphA) const;
  virtual void refGraph(const egp_SpatialGraph& graphA);
  virtual void getSpecs(vlf_Specs& specsA) const;
  virtual void specs(const vlf_Specs& specsA);
  // Of the images that it looks at.
  virtual vlf_PatchSize sampleSize() const;

  // Returns the status of the way point: 0 if it passed, -1 if it was rejected.
  virtual int32 evaluate(const eim_ByteImage& imageA,
                         vlf_WayPoint& wayPointA) const = 0;
  // Prepares a way point for many places on one image, which lie on a grid of
  // tiles. The first tile begins at (x0A, y0A). Others than those in the
  // regions, if there are any, may be left out.
  virtual void initTiling(
      const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA,
      int32 yStepA, int32 xStepsA, int32 yStepsA, vlf_WayPoint& wayPointA,
      const ert_TmplArr<ets_IntRect>* regionsA = nullptr) const;

  // What several tracers use together. The owner keeps it until it takes it
  // away again, or the tracer is gone.
  virtual void setSharedData(ebs_Object* dataA);
  virtual void releaseSharedData(ebs_Object* dataA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TRACER_H_
