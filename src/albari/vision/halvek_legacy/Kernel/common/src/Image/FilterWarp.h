#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FILTERWARP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FILTERWARP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"

FACE_NAMESPACE_BEGIN

// Cut a patch out of a camera image: dstImageA becomes widthA x heightA pixels
// of the source, seen through a map from its pixels to those of the patch. This
// runs on every frame, so it computes in integers.
//
//   eim_filterWarp(patch, frame, toPatch, 40, 40, buffer, 2, true, true);
//
// A map that makes the source smaller would skip pixels. If one pixel of the
// patch would step over more than scaleThresholdA of them, that part of the
// source is halved before, as often as it takes; 0 never does. The halved
// pixels count as lying where the upper left one of theirs was, which shifts
// the patch a little. Trained models expect that.
//
// Pixels are interpolated, or else the nearest one is taken. coordAdjustA maps
// the centres of pixels instead of their corners, for interpolation only.
// Beyond the border the nearest pixels repeat.
//
// Callers keep bufA from frame to frame to save the allocation. No side of
// either image may have more than 32768 pixels.
void eim_filterWarp(eim_ByteImage& dstImageA, const eim_ByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    ebs_ByteArr& bufA, float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA);
void eim_filterWarp(eim_ByteImage& dstImageA, const eim_ByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA);

// Raise unless interpolateA is set.
void eim_filterWarp(eim_UVByteImage& dstImageA,
                    const eim_UVByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    ebs_ByteArr& bufA, float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA);
void eim_filterWarp(eim_UVByteImage& dstImageA,
                    const eim_UVByteImage& srcImageA,
                    const ets_Float2DAlt& altA, int32 widthA, int32 heightA,
                    float scaleThresholdA, bool interpolateA,
                    bool coordAdjustA);

void eim_filterWarpInterpolation(eim_ByteImage& dstImageA,
                                 const eim_ByteImage& srcImageA,
                                 const ets_Float2DAlt& altA, int32 widthA,
                                 int32 heightA, ebs_ByteArr& bufA,
                                 float scaleThresholdA, bool coordAdjustA);
void eim_filterWarpInterpolation(eim_UVByteImage& dstImageA,
                                 const eim_UVByteImage& srcImageA,
                                 const ets_Float2DAlt& altA, int32 widthA,
                                 int32 heightA, ebs_ByteArr& bufA,
                                 float scaleThresholdA, bool coordAdjustA);
void eim_filterWarpPixelReplication(eim_ByteImage& dstImageA,
                                    const eim_ByteImage& srcImageA,
                                    const ets_Float2DAlt& altA, int32 widthA,
                                    int32 heightA, ebs_ByteArr& bufA,
                                    float scaleThresholdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FILTERWARP_H_
