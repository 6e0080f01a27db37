/*
 * Writes an object into a memory stream and copies the result into a byte array, replacing what
 * the array held and fitting its size.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

void ebs_Object::writeBytes(ebs_ByteArr& byteArrA, esm_IOType ioTypeA) const {
  esm_OutMemStream out(ioTypeA);
  write(out);
  byteArrA.size(static_cast<int32>(out.length()), false);
  std::copy_n(static_cast<const uint8*>(out.data()), out.length(),
              byteArrA.begin());
}

FACE_NAMESPACE_END
