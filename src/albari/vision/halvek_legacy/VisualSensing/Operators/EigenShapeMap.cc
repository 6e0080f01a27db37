/*
 * Replaces a face graph by a likely shape close to it, on the nodes of the reference graph. The
 * face is laid over the reference, the reference is bent onto it, the outcome is projected onto
 * the variations around the mean, and the inverse of the first map brings it back. mapShape only
 * reads the model, which assign can fill from a set.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/EigenShapeMap.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

void vop_EigenShapes::mapShape(const egp_SpatialGraph& inGraphA,
                               egp_SpatialGraph& outGraphA,
                               const char* classNameA) const {
  const int32 size = 2 * refGraph.nodeCount();
  const auto requireSize = [=](const ebs_FloatArr& shapeA) {
    if (shapeA.size() == size) return;
    throw ert_Error(
        "void %s::map( const egp_SpatialGraph& inGraphA, "
        "egp_SpatialGraph& outGraphA ) const:\n%i values for %i nodes",
        classNameA, shapeA.size(), size / 2);
  };
  // With 3 rows, a count of 5 uses 3, and a count of 0 uses all 3.
  const int32 count = variationCount < 1
                          ? variations.height()
                          : std::min(variationCount, variations.height());
  requireSize(mean);
  for (int32 i = 0; i < count; ++i) requireSize(variations[i]);

  // The face as the reference lies, with all of its nodes.
  const ets_Float2DAlt upright = egp_alt(inGraphA, refGraph, ets_RIGID_MIRROR);
  egp_SpatialGraph face = inGraphA;
  face.mapXY(upright);
  // Bending the reference, not the face, gives the shape its nodes in the order that the mean and
  // the variations use.
  egp_SpatialGraph shape = refGraph;
  shape.mapXY(egp_rbfMap(refGraph, face, ets_RIGID_MIRROR, ege_RBF_LINEAR));

  ets_FloatVec difference, likely = mean;
  for (int32 i = 0; i < size; ++i) {
    const ets_Float3DVec& position = shape.position(i / 2);
    difference.append((i % 2 == 0 ? position.x : position.y) - mean[i]);
  }
  // Each part comes from the same difference, not from what earlier rows left of it, so this is a
  // projection only if the rows have length 1 and are at right angles. A row (0.6, 0.8) and a
  // difference (5, 0) give the part 3, which adds (1.8, 2.4).
  for (int32 k = 0; k < count; ++k) {
    const ets_FloatVec& variation = variations[k];
    double part = 0;
    for (int32 i = 0; i < size; ++i) part += variation[i] * difference[i];
    for (int32 i = 0; i < size; ++i) {
      likely[i] += static_cast<float>(part * variation[i]);
    }
  }
  for (int32 i = 0; i < size / 2; ++i) {
    shape.position(i).x = likely[2 * i];
    shape.position(i).y = likely[2 * i + 1];
  }
  shape.mapXY(upright.inverse());
  shape.principalMat = refGraph.principalMat;
  // Set last, so both arguments may be the same graph, and a wrong size leaves the output as it
  // was.
  outGraphA = shape;
}

void vop_EigenShapes::assign(const ebs_ObjectSet& setA) {
  enum Id { kRefGraph = 2, kVariations = 515, kMean = 516 };
  refGraph = ebs_convert<egp_SpatialGraph>(setA.object(kRefGraph));
  mean = ebs_convert<ets_FloatVec>(setA.object(kMean));
  // The rows are appended below, so old ones have to go first.
  variations.clear();
  for (const ets_FloatVec& variation :
       ebs_convert<ets_FloatVecArr>(setA.object(kVariations))) {
    variations.append(variation);
  }
}

FACE_NAMESPACE_END
