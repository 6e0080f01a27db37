/*
 * Writes a table of floats, with separators that start each row on a new line.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArrArr.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& ebs_FloatArrArr::write(esm_OutStream& outA) const {
  return ebs_writeArr(ebs_Object::write(outA), *this, " (\n", ", \n");
}

FACE_NAMESPACE_END
