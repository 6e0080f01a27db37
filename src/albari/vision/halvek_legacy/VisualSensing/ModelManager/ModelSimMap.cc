/*
 * Adds a check of the size map to the plain record output, which goes first.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/ModelSimMap.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& vmm_LogSizeSimMap::write(esm_OutStream& outA) const {
  ebs_TmplRecord::write(outA);
  sizeMap.checkConsistency("void vmm_LogSizeSimMap::checkConsistency() const");
  return outA;
}

FACE_NAMESPACE_END
