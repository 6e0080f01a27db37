/*
 * Streams a line and finds where it meets another one. In text the two vectors carry labels, in
 * binary they stand bare, and in both the start comes before the direction.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Line.h"

#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"

FACE_NAMESPACE_BEGIN

const ebs_ClassId& ets_Line::classId() const {
  return ebs_cataloguedClassId("ets_Line");
}

esm_OutStream& ets_Line::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << start << direction;
  return outA << "start = " << start << "\ndirection = " << direction << "\n";
}

esm_InStream& ets_Line::read(esm_InStream& inA) {
  ebs_readField(inA, "start = ", start);
  return ebs_readField(inA, "direction = ", direction);
}

double ets_Line::intersect(const ets_Line& lineA) const {
  constexpr double kLargest = std::numeric_limits<float>::max();
  // The direction of the other line, turned by 90 degrees.
  const ets_Double2DVec normal(-lineA.direction.y, lineA.direction.x);
  const double approach = direction.dotPrd(normal);
  // Parallel lines give 0 here, and the division below must not see it.
  if (std::abs(approach) < 1 / kLargest) return kLargest;
  // From (0, 0) along (2, 0) to the line through (4, 1) along (0, 1): the normal is (-1, 0), so t
  // = -4 / -2 = 2, the point (4, 0).
  return (lineA.start - start).dotPrd(normal) / approach;
}

FACE_NAMESPACE_END
