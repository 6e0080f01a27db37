#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

void vde_Frame::take(const epi_CommonDCR& carrierA) {
  takeAll(carrierA);
  carrierE.clearDetections();
}

void vde_Frame::takeAll(const epi_CommonDCR& carrierA) {
  carrierE = carrierA;
  carrierE.unshareEntries();
}

eim_ImagePtr vde_Frame::image(bool inColorA) const {
  return vde_imageOf(carrierE, inColorA);
}

epi_CommonDCR vde_Frame::result(const egp_SpatialGraph& graphA,
                                const ets_FloatRect& boxA, float confidenceA,
                                bool topFlagA) const {
  epi_CommonDCR carrier = carrierE;
  carrier.unshareEntries();
  carrier.confidence(confidenceA);
  carrier.set(epi_TOOLKIT_BOUNDING_BOX).set(boxA);
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(graphA);
  carrier.set(epi_TOOLKIT_GRAPH).set(graphA);
  carrier.setTopFlag(topFlagA);
  return carrier;
}

epi_CommonDCR vde_Frame::result(const egp_SpatialGraph& graphA,
                                const ets_FloatRect& boxA,
                                const ets_Float3DVec& poseA, float confidenceA,
                                bool topFlagA) const {
  epi_CommonDCR carrier = result(graphA, boxA, confidenceA, topFlagA);
  carrier.set(epi_POSE_INFO).set(ebs_FloatArr(vde_poseFloatVec(poseA)));
  return carrier;
}

eim_ImagePtr vde_imageOf(const epi_CommonDCR& carrierA, bool inColorA) {
  epi_CommonDCR carrier = carrierA;
  eim_ImagePtr image;
  if (!inColorA || !carrier.contains(epi_MAIN_UV_IMAGE)) {
    image = &carrier.object<eim_Image>(epi_MAIN_BYTE_IMAGE);
    return image;
  }
  ert_TmplPtr<eim_SegmLCByteImage> colorImage;
  colorImage.create();
  colorImage->imagePtr(carrier.set(epi_MAIN_BYTE_IMAGE).ptr,
                       carrier.set(epi_MAIN_UV_IMAGE).ptr);
  image = colorImage.objectPtr;
  return image;
}

FACE_NAMESPACE_END
