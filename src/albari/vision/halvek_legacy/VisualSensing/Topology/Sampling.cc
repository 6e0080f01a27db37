/*
 * Reads an image between its pixels by mixing four neighbours. Both public functions go through
 * sampleAny(), which finds the real type of the image and hands it to sample(); vtp_floatPixel()
 * then reduces the colour to one number.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Sampling.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Image>
ets_Float3DVec sample(const Image& imageA, const ets_Float2DVec& posA) {
  const int32 width = imageA.width();
  const int32 height = imageA.height();
  // Two pixels are needed each way, and std::clamp() below requires a lower bound that does not
  // exceed the upper one.
  if (width < 2 || height < 2) return {};
  constexpr float kMargin = 0.51f;
  const float x =
      std::clamp(posA.x, kMargin, static_cast<float>(width) - kMargin);
  const float y =
      std::clamp(posA.y, kMargin, static_cast<float>(height) - kMargin);
  // The middle of pixel i is at i + 0.5, so i is the right one of the pair and right is its share.
  // For x = 2, i is 2 and right 0.5: half each of pixels 1 and 2. The margin keeps both i - 1 and
  // i inside the image.
  const int32 i = std::clamp(ebs_roundToInt32(x), 1, width - 1);
  const int32 j = std::clamp(ebs_roundToInt32(y), 1, height - 1);
  const float right = x - static_cast<float>(i) + 0.5f;
  const float lower = y - static_cast<float>(j) + 0.5f;
  const auto row = [&](int32 yA) {
    return vtp_rgbVec(imageA.pixel(i, yA)) * right +
           vtp_rgbVec(imageA.pixel(i - 1, yA)) * (1 - right);
  };
  return row(j) * lower + row(j - 1) * (1 - lower);
}

ets_Float3DVec sampleAny(const eim_Image& imageA, const ets_Float2DVec& posA,
                         const char* signatureA) {
  ets_Float3DVec colour;
  const bool isKnown = eim_visit<eim_ByteImage, eim_RGBByteImage>(
      imageA, [&](const auto& image) { colour = sample(image, posA); });
  if (isKnown) return colour;
  throw ert_Error("%s:\neim_ByteImage or eim_RGBByteImage required",
                  signatureA);
}

}  // namespace

ets_Float3DVec vtp_rgbVec(const eim_Image& imageA, const ets_Float2DVec& posA) {
  return sampleAny(
      imageA, posA,
      "uint32 vtp_rgbVec( const eim_Image& imageA, const ets_Float2DVec& posA "
      ")");
}

float vtp_floatPixel(const eim_Image& imageA, const ets_Float2DVec& posA) {
  const ets_Float3DVec colour = sampleAny(
      imageA, posA,
      "float vtp_floatPixel( const eim_Image& imageA, const ets_Float2DVec& "
      "posA )");
  const bool isGray = ebs_cast<eim_ByteImage>(imageA) != nullptr;
  // The three parts of a grey pixel are equal, so one of them is exact, while the factor would
  // turn 255 into 254.997.
  return isGray ? colour.x : (colour.x + colour.y + colour.z) * 0.33333f;
}

FACE_NAMESPACE_END
