/*
 * Samples the spectrum of one wavelet on a square window just large enough for it. create() checks
 * its input, derives the size of the window from the spread of the wavelet, places it in the
 * spectrum of an image of the given width, and fills in the factors. Size, section and offset
 * belong together: egc_FrqTrafo cuts out the section, multiplies it by the kernel and transforms
 * it back at that size.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FrqKernel.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSignature =
    "void egc_FrqKernel::create( const ets_Float2DVec& kA, float sigmaA, float "
    "precisionA, int32 imageWidthA )";

constexpr int32 kMinSize = 8;  // That egc_FFT2D can transform back.

// Where a window of some size begins, so that it has a frequency in its middle
// but stays within 0..widthA.
int32 beginOf(int64 middleA, int32 sizeA, int32 widthA) {
  // Frequency 0 is at widthA / 2. For a width of 64 and a size of 32, a middle of 20 gives 20 + 32
  // - 16 = 36, which is clamped to 32. sizeA must not exceed widthA, or the clamp has no valid
  // range.
  const int64 begin = middleA + widthA / 2 - sizeA / 2;
  return static_cast<int32>(std::clamp<int64>(begin, 0, widthA - sizeA));
}

}  // namespace

void egc_FrqKernel::free() {
  kernelE.free();
  sigmaE = 0;
  precisionE = 0;
  imageWidthE = 0;
  widthExpE = 0;
}

void egc_FrqKernel::create(const ets_Float2DVec& kA, float sigmaA,
                           float precisionA, int32 imageWidthA) {
  const double k2 = kA.norm2();
  const double sigma2 = sigmaA * sigmaA;
  // Both squares are divisors below, sigma2 in the reach and k2 in the exponent.
  if (k2 < 1e-20) throw ert_RangeError("%s: k^2 = 0 (approx)", kSignature);
  if (sigma2 < 1e-20)
    throw ert_RangeError("%s: sigma^2 = 0 (approx)", kSignature);
  if (imageWidthA <= 0) throw ert_RangeError("%s: %d", kSignature, imageWidthA);
  kE = kA;
  sigmaE = sigmaA;
  precisionE = precisionA;
  imageWidthE = imageWidthA;

  const double step = 2 * M_PI / imageWidthA;
  // The Gaussian has a deviation of |k| / sigma. For |k| = pi / 2, sigma = 2 pi, precision 4 and
  // 128 pixels, the reach is about 28.8 columns, which makes a window of 32.
  const double reach = std::sqrt(2 * k2 / (step * step * sigma2)) * precisionA;
  const int32 extent = std::max({std::min(ebs_toInt32(reach), imageWidthA) + 1,
                                 imageWidthA >> 3, kMinSize});
  widthExpE = 0;
  while (1 << widthExpE < extent) ++widthExpE;
  // A reach of the whole image or more gives an extent above its width, so the next power of two
  // would not fit into the spectrum.
  if (1 << widthExpE > imageWidthA) widthExpE = ebs_safeLog2(imageWidthA);
  const int32 size = 1 << widthExpE;

  // Rows count downwards, frequencies upwards.
  const int32 x = beginOf(ebs_toInt32(kA.x / step), size, imageWidthA);
  const int32 y = beginOf(-int64{ebs_toInt32(kA.y / step)}, size, imageWidthA);
  // Taken from the window and not from kA, as rounding and clamping may have moved it.
  const int32 middleX = x + size / 2 - imageWidthA / 2;
  const int32 middleY = imageWidthA / 2 - size / 2 - y;
  sectionE = ets_IntRect(x, y, x + size, y + size);
  kOffsetE = ets_Float2DVec(static_cast<float>(step * middleX),
                            static_cast<float>(step * middleY));

  // The second part takes the response to light alone away.
  const double width = -sigma2 / (2 * k2);
  kernelE.size(size, size);
  for (int32 row = 0; row < size; ++row) {
    for (int32 column = 0; column < size; ++column) {
      const double wx = step * (middleX + column - size / 2);
      const double wy = step * (middleY + size / 2 - row);
      const double dx = wx - kA.x;
      const double dy = wy - kA.y;
      // At frequency 0 both exponents are width * k2, so the difference is 0 there.
      kernelE.pixel(column, row) =
          static_cast<float>(2 * M_PI *
                             (std::exp(width * (dx * dx + dy * dy)) -
                              std::exp(width * (wx * wx + wy * wy + k2))));
    }
  }
}

FACE_NAMESPACE_END
