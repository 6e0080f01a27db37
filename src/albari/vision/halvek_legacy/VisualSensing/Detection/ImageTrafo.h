#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_IMAGETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_IMAGETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Changes an image, and the landmarks in it along.
class vde_ImageTrafo : public ebs_TmplInterface<vde_ImageTrafo> {
 public:
  FACE_CLASS_ID(vde_ImageTrafo)

  // Whether it can make an image of the second class from one of the first.
  virtual bool accepts(const ebs_ClassId& inClassA,
                       const ebs_ClassId& outClassA) const;
  virtual void process(const eim_Image& inImageA,
                       const egp_SpatialGraph& inGraphA,
                       eim_Image& outImageA) const;
  virtual void process(const eim_Image& inImageA,
                       const egp_SpatialGraph& inGraphA, eim_Image& outImageA,
                       egp_SpatialGraph& outGraphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_IMAGETRAFO_H_
