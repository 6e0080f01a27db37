#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

ets_Float2DVec vde_LocalDetector::pose() const { return {}; }

float vde_LocalDetector::process(const eim_Image& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  constexpr char kFunction[] =
      "float vde_LocalDetector::process( const eim_Image& imageA, const "
      "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";
  const auto* const byteImage = ebs_cast<eim_ByteImage>(imageA);
  if (byteImage == nullptr) vde_raiseNotHandled(kFunction, imageA, *this);
  const vde_Forwarding forwarding(this, &imageA);
  if (forwarding.isCircular()) vde_raiseNotImplemented(kFunction, *this);
  return process(*byteImage, inGraphA, outGraphA);
}

float vde_LocalDetector::process(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  const eim_Image& image = imageA;
  const vde_Forwarding forwarding(this, &image);
  if (forwarding.isCircular()) {
    vde_raiseNotImplemented(
        "float vde_LocalDetector::process( const eim_ByteImage& imageA, const "
        "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const",
        *this);
  }
  return process(image, inGraphA, outGraphA);
}

FACE_NAMESPACE_END
