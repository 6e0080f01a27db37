#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OPTIONALFIELD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OPTIONALFIELD_H_

#include <string>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"

FACE_NAMESPACE_BEGIN

// Whether a field comes next that text may do without; binary data always has
// it.
inline bool ebs_hasField(esm_InStream& inA, std::string_view labelA) {
  if (!inA.isText()) return true;
  const std::string label(labelA, 0, labelA.find_last_not_of(" \n") + 1);
  return inA.lookAhead(label.c_str());
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OPTIONALFIELD_H_
