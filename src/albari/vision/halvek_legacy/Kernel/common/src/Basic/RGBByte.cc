/*
 * Adds, subtracts, writes and reads pixels channel by channel. Sums and differences are formed in
 * int and limited before they return to bytes, and text is read back with the same labels that
 * write() puts out.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"

FACE_NAMESPACE_BEGIN

namespace {

uint8 limit(int32 valueA) {
  // Narrowing alone would wrap: 200 + 100 would become 44 and turn a bright pixel dark, where this
  // gives 255.
  return static_cast<uint8>(std::clamp(valueA, 0, 255));
}

}  // namespace

ebs_RGBByte& ebs_RGBByte::operator+=(const ebs_RGBByte& pixelA) {
  return *this = ebs_RGBByte(limit(r + pixelA.r), limit(g + pixelA.g),
                             limit(b + pixelA.b));
}

ebs_RGBByte& ebs_RGBByte::operator-=(const ebs_RGBByte& pixelA) {
  return *this = ebs_RGBByte(limit(r - pixelA.r), limit(g - pixelA.g),
                             limit(b - pixelA.b));
}

esm_OutStream& ebs_RGBByte::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << r << g << b;
  return outA << "[r = " << r << ", g = " << g << ", b = " << b << "]";
}

esm_InStream& ebs_RGBByte::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> r >> g >> b;
  inA.expect("[r = ");
  ebs_readElement(inA, r);
  inA.expect(", g = ");
  ebs_readElement(inA, g);
  inA.expect(", b = ");
  ebs_readElement(inA, b);
  inA.expect("]");
  return inA;
}

FACE_NAMESPACE_END
