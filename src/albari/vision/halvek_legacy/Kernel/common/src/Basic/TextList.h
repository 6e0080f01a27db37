#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEXTLIST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEXTLIST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"

FACE_NAMESPACE_BEGIN

// Reads the elements of a list in text form. They end with "}" after a "{",
// else with "end_of_list", or with the data.
template <typename ReadElement>
void ebs_readTextList(esm_InStream& inA, const ReadElement& readElementA) {
  const char* const end = inA.accept("{") ? "}" : "end_of_list";
  while (!inA.accept(end) && !inA.eof()) readElementA();
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEXTLIST_H_
