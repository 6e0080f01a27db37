/*
 * Turns packed grey, RGB or RGBA rows into the planes of a carrier. PutImage checks the request,
 * lets the derived class's NewImage replace the picture and drop earlier findings, and only then
 * fills the memory that it got back. Colour pixels pass through ConvertRgb one by one.
 */
#include "albari/vision/face/sdk/internal/data_carrier.h"

#include <algorithm>
#include <limits>

#include "base/log.h"

namespace albari_vision_face_sdk {
namespace {

uint8_t ClampToByte(int32_t value) { return std::clamp(value, 0, 255); }

// In units of 1 / 65536.
void ConvertRgb(const uint8_t* rgb, uint8_t* luma, uint8_t* chroma) {
  // The luma weights add up to 65536, so grey keeps its value, and 32768 rounds. Pure red
  // overflows the second chroma byte: 157 + 128 = 285, cut to 255.
  const int32_t r = rgb[0], g = rgb[1], b = rgb[2];
  *luma = ClampToByte((19596 * r + 38469 * g + 7471 * b + 32768) >> 16);
  chroma[0] =
      ClampToByte(((-9568 * r - 18874 * g + 28443 * b + 32768) >> 16) + 128);
  chroma[1] =
      ClampToByte(((40436 * r - 33883 * g - 6554 * b + 32768) >> 16) + 128);
}

}  // namespace

void DataCarrier::PutImage(const uint8_t* pixels, int32_t width, int32_t height,
                           int32_t channels, int64_t stride) {
  if (channels != 1 && channels != 3 && channels != 4) {
    LOG(FATAL) << "channels == " << channels << " is not supported! "
               << "Use value 1 (gray), 3 (RGB), or 4 (RGBA).";
  }
  // 32768 x 32768 pixels with 3 channels fail: 1073741824 exceeds 715827882.
  if (int64_t{width} * height >
      std::numeric_limits<int32_t>::max() / channels) {
    LOG(FATAL) << "DataCarrier::PutImage:\nImage is too large.\nImages bigger "
                  "than 2 Gigabytes arecurrently not supported by the SDK.\n";
  }
  const bool is_grey = channels == 1;
  const Pixels image = NewImage({width, height}, /*has_chroma=*/!is_grey);
  for (int32_t y = 0; y < height; ++y) {
    const uint8_t* const row = pixels + y * stride;
    uint8_t* const luma = image.luma + int64_t{y} * width;
    if (is_grey) {
      std::copy_n(row, width, luma);
      continue;
    }
    uint8_t* const chroma = image.chroma + 2 * (int64_t{y} * width);
    for (int32_t x = 0; x < width; ++x) {
      ConvertRgb(row + x * channels, luma + x, chroma + 2 * x);
    }
  }
}

}  // namespace albari_vision_face_sdk
