#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

#include <cstdlib>

FACE_NAMESPACE_BEGIN

esm_InStream& vlf_PatchSize::read(esm_InStream& inA) {
  if (inA.isText() && inA.accept("(")) {
    inA >> width;
    inA.expect(",");
    inA >> height;
    inA.expect(")");
  } else {
    ebs_TmplRecord::read(inA);
  }
  // No image is larger. Some sizes may be -1.
  constexpr int32 kMax = 1 << 15;
  if (std::abs(int64{width}) > kMax || std::abs(int64{height}) > kMax) {
    inA.raiseParseError("%i x %i is no size of a patch", width, height);
  }
  return inA;
}

FACE_NAMESPACE_END
