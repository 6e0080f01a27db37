/*
 * Reads an interval; binary data, and text without a leading bracket, go to the record's own
 * reader.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vtr_Range::read(esm_InStream& inA) {
  if (!inA.isText() || !inA.accept("[")) return ebs_TmplRecord::read(inA);
  inA >> min;
  inA.expect(",");
  inA >> max;
  inA.expect("]");
  return inA;
}

FACE_NAMESPACE_END
