/*
 * Lets objects of this library be created from their class ids. ege_initLib sets up the tensor
 * library first, then registers ege_create under "ege".
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/BallCluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/ClusterArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

FACE_NAMESPACE_BEGIN

void ege_initLib() {
  static ebs_Once once;
  once.run([] {
    ets_initLib();
    ebs_registerCatalogued("ege", &ege_create);
  });
}

// One class a line.
ebs_Object* ege_create(uint32 classIdA) {
  // A class missing from this list cannot be created by its id, so a new one has to be added here.
  return ebs_createOneOf<  //
      ege_BallCluster2D,   //
      ege_Cluster2D,       //
      ege_Cluster2DArr,    //
      ege_Cluster3D,       //
      ege_Cluster3DArr,    //
      ege_RBFMap2D,        //
      ege_RBFMap3D>("ege_create", classIdA);
}

FACE_NAMESPACE_END
