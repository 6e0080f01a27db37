/*
 * Reads a colour format by name or number in text, but only by number in binary data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Specs.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vcf_ColorFormat::read(esm_InStream& inA) {
  if (inA.isText() && inA.accept("vcf_YRGB")) {
    number = YRGB;
  } else if (inA.isText() && inA.accept("vcf_YUV0")) {
    number = YUV0;
  } else {
    inA >> number;
  }
  return inA;
}

FACE_NAMESPACE_END
