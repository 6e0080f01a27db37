/*
 * Shrinks byte images through the template, with one channel per pixel and a mean rounded to even.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Shrinking.h"

FACE_NAMESPACE_BEGIN

void eim_shrink(const eim_ByteImage& imageA, const ets_IntRect& sectionA,
                int32 factorA, eim_ByteImage& shrunkA) {
  eim_shrink<1>(imageA, sectionA, factorA, eim_RoundedMean(factorA), shrunkA);
}

FACE_NAMESPACE_END
