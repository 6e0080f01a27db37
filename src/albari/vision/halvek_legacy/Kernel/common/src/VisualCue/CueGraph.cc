/*
 * Compares, shares out, frees and reads the parts of a face graph, which it holds through
 * references that may be empty.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueGraph.h"

FACE_NAMESPACE_BEGIN

bool evc_CueGraph::operator==(const ebs_Object& objectA) const {
  const auto* const graph = ebs_cast<evc_CueGraph>(objectA);
  return graph != nullptr && clusterRef == graph->clusterRef &&
         cueCollectionRef == graph->cueCollectionRef && idArr == graph->idArr &&
         groupBitFieldArr == graph->groupBitFieldArr &&
         connectionArr == graph->connectionArr;
}

void evc_CueGraph::collectivate() {
  // Empty references are skipped, so a graph without positions or cues is fine here, unlike in
  // positions().
  for (ebs_ObjectRef* const ref : {&clusterRef, &cueCollectionRef}) {
    if (ref->object() != nullptr) ref->object()->collectivate();
  }
}

void evc_CueGraph::free() {
  clusterRef.ptr.release();
  cueCollectionRef.ptr.release();
  idArr.free();
  groupBitFieldArr.free();
  connectionArr.free();
}

ege_Cluster2D evc_CueGraph::positions() const {
  ege_Cluster2D cluster;
  // Assigned as a plain object, since the cluster may be in the plane or in space.
  cluster = clusterRef.object<ebs_Object>();
  return cluster;
}

FACE_NAMESPACE_END
