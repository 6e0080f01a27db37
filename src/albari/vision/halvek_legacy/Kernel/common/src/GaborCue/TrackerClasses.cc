/*
 * Makes an object of a listed class from the number of its class id. A class that is missing from
 * the list can't be created this way. The caller owns the object.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* egc_create(uint32 classIdA) {
  return ebs_createOneOf<  //
      egc_APhCue,          //
      egc_APhHomCueArr,    //
      egc_APhSpcCueImg,    //
      egc_AbsCue,          //
      egc_AbsHomCueArr,    //
      egc_GaborParam,      //
      egc_SpcKernel,       //
      egc_SpcTrafo>("egc_create", classIdA);
}

FACE_NAMESPACE_END
