/*
 * Assigns, stores and lays out points in space, with the shared template doing the work on the
 * list of points. It mirrors ege_Cluster2D, but its text form labels the version, and reading has
 * to follow that same order of base, version and points.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/GridSize.h"

FACE_NAMESPACE_BEGIN

ege_Cluster3D& ege_Cluster3D::operator=(const ege_Cluster3D& clusterA) {
  if (this != &clusterA) takePoints(clusterA);
  return *this;
}

ebs_Object& ege_Cluster3D::operator=(const ebs_Object& objectA) {
  // Plane clusters are not related by class and need their own branch; their points get z = 0.
  if (const auto* const cluster = ebs_cast<ege_Cluster2D>(objectA)) {
    takePoints(*cluster);
    return *this;
  }
  return *this = ebs_convert<ege_Cluster3D>(objectA);
}

esm_OutStream& ege_Cluster3D::write(esm_OutStream& outA) const {
  ege_Object3D::write(outA);
  // Labels and line ends belong to the text form only; binary streams hold the bare version.
  if (outA.isText()) outA << "version nr. of ege_Cluster3D = ";
  outA << ebs_version100();
  if (outA.isText()) outA << "\n";
  writePoints(outA);
  return outA;
}

esm_InStream& ege_Cluster3D::read(esm_InStream& inA) {
  ege_Object3D::read(inA);
  ebs_Version version;
  ebs_readField(inA, "version nr. of ege_Cluster3D =", version);
  ebs_version100().checkNewer(version, ege_Cluster3D::staticClassId());
  readPoints(inA);
  return inA;
}

void ege_Cluster3D::grid(float xA, float yA, float zA, int32 columnsA,
                         int32 rowsA, int32 planesA, float dxA, float dyA,
                         float dzA) {
  free();
  // Raises when the product of the three counts is too large; the former points are gone by then.
  size(ege_gridSize({columnsA, rowsA, planesA}));
  ets_Float3DVec* point = data;
  // Columns run fastest, so a point has the index (plane * rowsA + row) * columnsA + column. With
  // 2 columns, 1 row and 2 planes, column 1 of plane 1 is point 3.
  for (int32 plane = 0; plane < planesA; ++plane) {
    for (int32 row = 0; row < rowsA; ++row) {
      for (int32 column = 0; column < columnsA; ++column) {
        *point++ = {xA + column * dxA, yA + row * dyA, zA + plane * dzA};
      }
    }
  }
}

FACE_NAMESPACE_END
