/*
 * Compares and stores arrays of clusters, once for both dimensions: Self supplies the class id and
 * Cluster the elements, which ebs_writeArr and ebs_readArr pass through.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/ClusterArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Cluster>
bool ege_TmplClusterArr<Self, Cluster>::operator==(
    const ebs_Object& objectA) const {
  const Self* const other = ebs_cast<Self>(objectA);
  // Given both ends, std::equal also tells arrays of different lengths apart.
  return other != nullptr &&
         std::equal(this->begin(), this->end(), other->begin(), other->end());
}

template <typename Self, typename Cluster>
esm_OutStream& ege_TmplClusterArr<Self, Cluster>::write(
    esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersionLine(outA, Self::staticClassId(), 100);
  return ebs_writeArr(outA, *this);
}

template <typename Self, typename Cluster>
esm_InStream& ege_TmplClusterArr<Self, Cluster>::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, Self::staticClassId(), 100);
  return ebs_readArr(inA, *this);
}

// The members are defined in this source file, so another array type needs its own line here to
// link.
template class ege_TmplClusterArr<ege_Cluster2DArr, ege_Cluster2D>;
template class ege_TmplClusterArr<ege_Cluster3DArr, ege_Cluster3D>;

FACE_NAMESPACE_END
