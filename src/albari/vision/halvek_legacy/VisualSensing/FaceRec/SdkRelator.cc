/*
 * Gives out the clusterer and cluster relator, or null where a reference is empty.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SdkRelator.h"

FACE_NAMESPACE_BEGIN

const evc_Clusterer* vfr_SdkRelator::clusterer() const {
  return clustererRef.ptr ? &clustererRef.object<evc_Clusterer>() : nullptr;
}

const evc_ClusterRelator* vfr_SdkRelator::clusterRelator() const {
  return clusterRelatorRef.ptr ? &clusterRelatorRef.object<evc_ClusterRelator>()
                               : nullptr;
}

void vfr_SdkRelator::setParent(const ebs_Object* objectPtrA) {
  // Does not use relator(), which gives const access only.
  if (hasRelator()) relatorRef.object<evc_Relator>().setParent(objectPtrA);
}

FACE_NAMESPACE_END
