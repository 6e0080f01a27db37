/*
 * Joins the object and the bitmap side of egr_BitmapObj: hasHeader decides for writing and reading
 * alike whether object data precedes the bitmap, so that both agree on the layout of a stream.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"

FACE_NAMESPACE_BEGIN

namespace {

bool hasHeader(esm_IOType ioTypeA) {
  return ioTypeA == esm_IO_TEXT || ioTypeA == esm_IO_BINARY ||
         ioTypeA == esm_IO_BINARY4;
}

}  // namespace

ebs_Object& egr_BitmapObj::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egr_BitmapObj>(objectA);
}

bool egr_BitmapObj::operator==(const ebs_Object& objectA) const {
  const auto* const bitmapObj = ebs_cast<egr_BitmapObj>(objectA);
  // The null check comes first, so an object of an unrelated class compares unequal.
  return bitmapObj != nullptr && egr_Bitmap::operator==(*bitmapObj);
}

esm_OutStream& egr_BitmapObj::write(esm_OutStream& outA) const {
  if (hasHeader(outA.ioType())) ebs_Object::write(outA);
  return egr_Bitmap::write(outA);
}

esm_InStream& egr_BitmapObj::read(esm_InStream& inA) {
  if (hasHeader(inA.ioType())) ebs_Object::read(inA);
  return egr_Bitmap::read(inA);
}

FACE_NAMESPACE_END
