#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_RUNLENGTH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_RUNLENGTH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"

FACE_NAMESPACE_BEGIN

// Packs bytes that repeat themselves, with a sum by which damage is noticed.
ebs_ByteArr vpi_rlEncode(const ebs_ByteArr& inA);

// Takes data from anywhere: raises if it is damaged, and does not let it ask
// for more memory than it can fill.
ebs_ByteArr vpi_rlDecode(const ebs_ByteArr& inA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_RUNLENGTH_H_
