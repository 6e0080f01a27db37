/*
 * Sends a coloured picture through a creator and back, and raises if it changes too much or loses
 * its size. run() first measures the deviation on one large picture, then tries tiny ones, for
 * which packAndUnpack() checks the size alone.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/PreImageTest.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr double kMaxDeviation = 20;

[[noreturn]] void raise(const char* reasonA) {
  throw ert_Error("void vpi_PreImageTest::run() const:\n%s", reasonA);
}

// Waves that become finer to the right and below.
eim_RGBByteImage makePicture() {
  const auto wave = [](int32 phase) {
    // The sine lies between -1 and 1, so the values go from 0 to 240 and fit in a byte.
    return static_cast<uint8>((std::sin(phase * 0.001) + 1) * 120);
  };
  eim_RGBByteImage picture;
  picture.size(300, 256);
  for (int32 y = 0; y < picture.height(); ++y) {
    for (int32 x = 0; x < picture.width(); ++x) {
      picture.pixel(x, y) = {wave(x * y), wave(y * y), wave(x * x)};
    }
  }
  return picture;
}

eim_RGBByteImage packAndUnpack(const eim_PreImageCreator& creatorA,
                               const eim_RGBByteImage& pictureA) {
  const ebs_ObjectRef packed = creatorA.createPreImage(pictureA);
  eim_RGBByteImage unpacked;
  packed.object<eim_PreImage>().getRGBByteImage(unpacked);
  // deviation() indexes both pictures by the pixel count of the first, so the sizes must agree
  // before it is called.
  if (unpacked.width() != pictureA.width() ||
      unpacked.height() != pictureA.height()) {
    raise("size mismatch");
  }
  return unpacked;
}

// Root mean square.
double deviation(const eim_RGBByteImage& aA, const eim_RGBByteImage& bA) {
  const auto square = [](int32 a, int32 b) { return (a - b) * (a - b); };
  int64 sum = 0;
  for (int32 i = 0; i < aA.pixelCount(); ++i) {
    const ebs_RGBByte& a = aA.data[i];
    const ebs_RGBByte& b = bA.data[i];
    sum += square(a.r, b.r) + square(a.g, b.g) + square(a.b, b.b);
  }
  // The sum has three channels a pixel. If each is off by 20, the result is 20, which just passes.
  // A picture without pixels would divide by zero, so it must not come here.
  return std::sqrt(static_cast<double>(sum) / (3.0 * aA.pixelCount()));
}

}  // namespace

void vpi_PreImageTest::run() {
  const auto* const creatorPtr = ebs_cast<eim_PreImageCreator>(creator.ptr);
  if (creatorPtr == nullptr) raise("missing or incorrect pre image creator");
  eim_RGBByteImage picture = makePicture();
  if (deviation(picture, packAndUnpack(*creatorPtr, picture)) > kMaxDeviation) {
    raise("images deviate significantly");
  }
  for (int32 i = 0; i < 16; ++i) {
    // This goes through widths and heights from 0 to 3, so that 6 gives 2 x 1, and includes
    // pictures without any pixels.
    picture.size(i % 4, i / 4);
    packAndUnpack(*creatorPtr, picture);
  }
}

FACE_NAMESPACE_END
