#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARRSTREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARRSTREAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

// The stream form of arrays of float and double vectors. Matrices have it, too,
// under their own class name, but with the version line of the array:
//
//   ets_FloatMat ets_FloatVecArr version = 1.00
//   size = 2 (
//   ets_FloatVec size = 2 ( 1, 0 ),
//   ets_FloatVec size = 2 ( 0, 1 ) )

constexpr int32 ets_vecArrVersion = 100;

template <typename VecArr>
esm_OutStream& ets_writeVecArr(esm_OutStream& outA, const VecArr& arrA) {
  arrA.ebs_Object::write(outA);
  ebs_writeVersionLine(outA, VecArr::staticClassId(), ets_vecArrVersion);
  return ebs_writeArr(outA, arrA, " (\n", ", \n");
}

template <typename VecArr>
esm_InStream& ets_readVecArr(esm_InStream& inA, VecArr& arrA) {
  arrA.ebs_Object::read(inA);
  ebs_readVersionLine(inA, VecArr::staticClassId(), ets_vecArrVersion);
  return ebs_readArr(inA, arrA);
}

// Old files have matrices without header and version.
template <typename VecArr>
esm_InStream& ets_readMat(esm_InStream& inA, VecArr& arrA) {
  ebs_ClassId next;
  next.peek(inA);
  const bool isOld = next.number != arrA.classId().number;
  return isOld ? ebs_readArr(inA, arrA) : ets_readVecArr(inA, arrA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_VECARRSTREAM_H_
