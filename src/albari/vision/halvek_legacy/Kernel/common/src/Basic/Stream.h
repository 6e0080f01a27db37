#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OutStream.h"

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_STREAM_H_
