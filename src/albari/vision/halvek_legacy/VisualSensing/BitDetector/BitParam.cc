/*
 * Reads the two radii in their old or present form and checks them against an image's size.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitParam.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

esm_InStream& vbf_BitParam::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  // Old records hold a single radius; innerRadius then keeps the value it had.
  if (version < 101) {
    reader("radius = ", outerRadius);
  } else {
    forFields(*this, reader);
  }
  return inA;
}

void vbf_BitParam::requireFits(int32 widthA, int32 heightA,
                               const char* functionA,
                               const char* tooSmallA) const {
  if (outerRadius <= innerRadius) {
    throw ert_Error("%s:\n outer radius <= inner radius", functionA);
  }
  if (innerRadius < 0) throw ert_Error("%s:\n inner radius < 0", functionA);
  // The sum is in 64 bits so that a huge radius cannot overflow. Radius 1 needs at least 4 x 4
  // pixels.
  if (std::min(widthA, heightA) <= 2 * int64{outerRadius} + 1) {
    throw ert_Error("%s:\n %s", functionA, tooSmallA);
  }
}

FACE_NAMESPACE_END
