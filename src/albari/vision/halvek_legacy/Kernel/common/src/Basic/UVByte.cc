/*
 * Streams the pair as labelled text or as two bare binary values; u comes before v in both forms,
 * and reading has to follow the order of writing.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& ebs_UVByte::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << u << v;
  return outA << "[u = " << u << ", v = " << v << "]";
}

esm_InStream& ebs_UVByte::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> u >> v;
  inA.expect("[u = ");
  ebs_readElement(inA, u);
  inA.expect(", v = ");
  ebs_readElement(inA, v);
  inA.expect("]");
  return inA;
}

FACE_NAMESPACE_END
