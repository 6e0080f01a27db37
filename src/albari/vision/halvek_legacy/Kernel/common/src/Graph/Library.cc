/*
 * Registers this library's classes once and creates objects of them by class id. egp_initLib()
 * sets up the geometry library first, since this one builds on it, and then registers
 * egp_create(), which looks for the id among the classes in its list.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMetric.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/ObjGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RigidFit.h"

FACE_NAMESPACE_BEGIN

void egp_initLib() {
  static ebs_Once once;
  once.run([] {
    ege_initLib();
    ebs_registerCatalogued("egp", &egp_create);
  });
}

// One class a line.
ebs_Object* egp_create(uint32 classIdA) {
  // A class that is missing here cannot be created from its id, and an id that matches none of
  // these raises.
  return ebs_createOneOf<  //
      egp_ObjGraph,        //
      egp_ObjNode,         //
      egp_RawGraph,        //
      egp_RawNode,         //
      egp_SpatialGraph,    //
      egp_SpatialNode,     //
      egp_StdGraphMetric,  //
      egp_StdRigidFit>("egp_create", classIdA);
}

FACE_NAMESPACE_END
