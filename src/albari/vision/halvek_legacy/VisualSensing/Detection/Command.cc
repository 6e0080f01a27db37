/*
 * Turns an argument of four int32 values into a rectangle. Reversed sides raise an error that
 * starts with the caller's signature; equal sides pass.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"

FACE_NAMESPACE_BEGIN

ets_IntRect vde_regionOf(const void* argumentA, const char* signatureA) {
  const int32* const sides = static_cast<const int32*>(argumentA);
  if (sides[0] > sides[2] || sides[1] > sides[3]) {
    throw ert_Error(
        "%s:\nInvalid scan region: xMin = %i, yMin = %i, xMax = %i, yMax = %i",
        signatureA, sides[0], sides[1], sides[2], sides[3]);
  }
  return {sides[0], sides[1], sides[2], sides[3]};
}

FACE_NAMESPACE_END
