/*
 * Computes jets at single positions by multiplying whole-number kernels with squares of pixels.
 * init() makes a kernel for each wavelet, jetRange() takes each kernel's square from the pyramid
 * level that fits it, and jet() scales the result to length 1. The jet and the window of pixels
 * belong to the object and change even in const methods, so two threads must not use one object at
 * a time.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/SpcTrafo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

// Into 0..size - 1.
int32 wrap(int32 valueA, int32 sizeA) {
  // In C++ the remainder takes the sign of valueA: -3 % 64 is -3, which then becomes 61.
  const int32 rest = valueA % sizeA;
  return rest < 0 ? rest + sizeA : rest;
}

}  // namespace

ebs_Object& egc_SpcTrafo::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egc_SpcTrafo>(objectA);
}

bool egc_SpcTrafo::operator==(const ebs_Object& objectA) const {
  const auto* const trafo = ebs_cast<egc_SpcTrafo>(objectA);
  return trafo != nullptr && imageWidthE == trafo->imageWidthE;
}

esm_OutStream& egc_SpcTrafo::write(esm_OutStream&) const {
  throw ert_NotImplementedError(
      "esm_OutStream& egc_SpcTrafo::write( esm_OutStream& ) const: function is "
      "not available");
}

esm_InStream& egc_SpcTrafo::read(esm_InStream&) {
  throw ert_NotImplementedError(
      "esm_InStream& egc_SpcTrafo::read( esm_InStream& ): function is not "
      "available");
}

void egc_SpcTrafo::free() {
  kernelsE.clear();
  imageWidthE = 0;
}

void egc_SpcTrafo::init(const egc_GaborParam& gaborParamA, int32 imageWidthA,
                        int32 maxShrinkA) {
  // There are none until all could be made.
  std::vector<egc_SpcKernel> kernels;
  // The old kernels move into the local vector, so create() can skip those whose arguments are the
  // same, and kernelsE stays empty if one raises.
  kernels.swap(kernelsE);
  kernels.resize(static_cast<size_t>(gaborParamA.size()));
  int32 i = 0;
  for (egc_SpcKernel& kernel : kernels) {
    kernel.create(gaborParamA.k(i), gaborParamA.sigma(i),
                  gaborParamA.precision(i), imageWidthA, maxShrinkA);
    ++i;
  }
  kernelsE.swap(kernels);
  imageWidthE = imageWidthA;
  jetE.init(gaborParamA);
}

const egc_APhCue& egc_SpcTrafo::jet(const ets_Float2DVec& positionA,
                                    const eim_PyramidalImage& pyramidA) const {
  jetRange(positionA, pyramidA, 0, jetE.size());
  jetE.normalize();
  return jetE;
}

const egc_APhCue& egc_SpcTrafo::jetRange(const ets_Float2DVec& positionA,
                                         const eim_PyramidalImage& pyramidA,
                                         int32 beginA, int32 countA) const {
  const auto size = static_cast<int32>(kernelsE.size());
  // Subtracts because beginA + countA could overflow. Of 40 kernels, 3 from 38 on are refused,
  // since 38 > 37.
  if (beginA < 0 || countA < 0 || beginA > size - countA) {
    throw ert_RangeError("egc_SpcTrafo: no %i components from %i on, but %i",
                         countA, beginA, size);
  }
  // Has to come before wrap(), which would divide by a side of 0.
  if (pyramidA.pixelCount() == 0) {
    throw ert_Error("egc_SpcTrafo: there is no image to take jets from");
  }
  const int32 nearestX = ebs_roundToInt32(positionA.x);
  const int32 nearestY = ebs_roundToInt32(positionA.y);
  const int32 x = wrap(nearestX, pyramidA.width());
  const int32 y = wrap(nearestY, pyramidA.height());
  // Is taken before wrapping and so stays within half a pixel: 10.3 leaves 0.3.
  const ets_Float2DVec rest(positionA.x - static_cast<float>(nearestX),
                            positionA.y - static_cast<float>(nearestY));
  jetE.components.fill(ebs_AbsPhase());
  windowE.level = -1;  // The image may have changed.
  for (int32 i = beginA; i < beginA + countA; ++i) {
    const egc_SpcKernel& kernel = kernelsE[static_cast<size_t>(i)];
    const int32 shrink = kernel.shrink();
    const auto& image =
        ebs_convert<eim_ByteImage>(pyramidA.image(shrink), "egc_SpcTrafo");
    // Kernels in a row with the same shrink and size share one square, which is copied once. For x
    // 5, shrink 1 and size 7 it begins at 2 - 3 = -1, which is 31 in a level 32 wide.
    windowE.fill(
        image, shrink, wrap((x >> shrink) - kernel.size() / 2, image.width()),
        wrap((y >> shrink) - kernel.size() / 2, image.height()), kernel.size());
    ebs_AbsPhase& component = jetE.components[i];
    component = ebs_AbsPhase(kernel.response(windowE.pixels.data, x, y));
    // The kernel was applied at a whole pixel, so the rest turns the phase by the wavelet's
    // frequency. Rows count downwards, hence the minus for y.
    component.phase +=
        ebs_Phase::fromRadians(rest.x * kernel.k().x - rest.y * kernel.k().y);
  }
  return jetE;
}

void egc_SpcTrafo::Window::fill(const eim_ByteImage& imageA, int32 levelA,
                                int32 xA, int32 yA, int32 sizeA) {
  if (level == levelA && x == xA && y == yA && size == sizeA) return;
  // The copying below goes around an edge once at most. Raising before the members change keeps
  // the old window valid.
  if (sizeA > imageA.width() || sizeA > imageA.height()) {
    throw ert_Error(
        "egc_SpcTrafo::copyImageSection(): dstImage must not be larger than "
        "srcImage");
  }
  level = levelA;
  x = xA;
  y = yA;
  size = sizeA;
  pixels.size(size * size, false);
  int16* pixel = pixels.data;
  // With width 64, x 60 and size 9, four pixels come from the end of the row and five from its
  // beginning.
  const int32 beforeEnd = std::min(size, imageA.width() - x);
  for (int32 i = 0; i < size; ++i) {
    const uint8* const row = imageA.row((y + i) % imageA.height());
    pixel = std::copy_n(row + x, beforeEnd, pixel);
    pixel = std::copy_n(row, size - beforeEnd, pixel);
  }
}

FACE_NAMESPACE_END
