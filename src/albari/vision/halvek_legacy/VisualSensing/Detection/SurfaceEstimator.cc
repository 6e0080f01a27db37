/*
 * Holds the defaults of the interface. Both forms of surface() let the matching process() fill a
 * fresh graph. The process() that takes an image drops it and calls the other one, which raises.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/SurfaceEstimator.h"

FACE_NAMESPACE_BEGIN

egp_SpatialGraph vde_SurfaceEstimator::surface(
    const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph surface;
  process(graphA, surface);
  return surface;
}

egp_SpatialGraph vde_SurfaceEstimator::surface(
    const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  egp_SpatialGraph surface;
  process(imageA, graphA, surface);
  return surface;
}

void vde_SurfaceEstimator::process(const egp_SpatialGraph&,
                                   egp_SpatialGraph&) const {
  // An estimator that overrides only the image form still ends here when it is called without an
  // image.
  throw ert_NotImplementedError(
      "void vde_SurfaceEstimator::process( const egp_SpatialGraph& graphA, "
      "egp_SpatialGraph& surfaceA ) const:\nFunction is not implemented in %s",
      classId().name);
}

void vde_SurfaceEstimator::process(const eim_Image&,
                                   const egp_SpatialGraph& graphA,
                                   egp_SpatialGraph& surfaceA) const {
  process(graphA, surfaceA);
}

FACE_NAMESPACE_END
