#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vlf_PatchSize::read(esm_InStream& inA) {
  if (!inA.isText() || !inA.accept("(")) return ebs_TmplRecord::read(inA);
  inA >> width;
  inA.expect(",");
  inA >> height;
  inA.expect(")");
  return inA;
}

FACE_NAMESPACE_END
