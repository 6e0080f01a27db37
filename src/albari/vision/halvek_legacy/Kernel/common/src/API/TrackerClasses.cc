/*
 * Makes a data carrier or a general module from its class number; RecognitionClasses.cc defines
 * the same function for more classes.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

ebs_Object* epi_create(uint32 classIdA) {
  return ebs_createOneOf<epi_CommonDCR, epi_GeneralModule>("epi_create",
                                                           classIdA);
}

FACE_NAMESPACE_END
