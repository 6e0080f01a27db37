#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CATALOGUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CATALOGUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

struct ebs_ClassTable {
  ebs_ClassId* classIdArr;
  int32 size;
};

struct ebs_LibTable {
  ebs_LibId* libIdArr;
  int32 size;
};

// The classes whose names begin with the same three letters, to be registered
// together with the function that creates them. Empty if this build has none.
ebs_ClassTable ebs_classTable(const char* classNameA);

ebs_LibTable ebs_kernelLibraries();
ebs_LibTable ebs_visualSensingLibraries();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CATALOGUE_H_
