#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TEST_UTIL_H_

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/APhSpcCueImg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const gaborCueLibrary =
    startBeforeTests(&egc_initLib);

// Two levels of eight directions. Less precise wavelets are cut off sooner.
egc_GaborParam makeGaborParam(double precisionA = 2);

// 64 x 64 pixels of 128 + 100 * valueA( x, y ).
template <typename Value>
eim_ByteImage makePicture(const Value& valueA) {
  eim_ByteImage picture;
  picture.size(64, 64);
  for (int32 y = 0; y < 64; ++y) {
    for (int32 x = 0; x < 64; ++x) {
      picture.pixel(x, y) =
          static_cast<uint8>(std::lrint(128 + 100 * valueA(x, y)));
    }
  }
  return picture;
}

// A texture that looks different everywhere, moved by an offset. It goes on at
// one side as it ends at the other.
eim_ByteImage makeTexture(const ets_Float2DVec& offsetA, int32 seedA = 1);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TEST_UTIL_H_
