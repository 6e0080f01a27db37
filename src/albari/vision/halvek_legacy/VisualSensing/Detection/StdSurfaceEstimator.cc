/*
 * Copies the stored graph to the output, maps it by the matrix of the given graph and raises if
 * there is no stored graph.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdSurfaceEstimator.h"

FACE_NAMESPACE_BEGIN

void vde_StdSurfaceEstimator::process(const egp_SpatialGraph& graphA,
                                      egp_SpatialGraph& surfaceA) const {
  if (!graph.ptr) {
    throw ert_Error(
        "void vde_StdSurfaceEstimator::process( const egp_SpatialGraph& "
        "graphA, egp_SpatialGraph& surfaceA ) const:\ngraphE not defined");
  }
  // Copied before surfaceA is written, as that may be graphA itself.
  const ets_Float3DMat mat = graphA.principalMat;
  surfaceA = graph.object<egp_SpatialGraph>();
  surfaceA.map(mat);
  surfaceA.principalMat = mat;
}

FACE_NAMESPACE_END
