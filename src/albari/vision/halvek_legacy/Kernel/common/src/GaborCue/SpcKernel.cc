/*
 * Samples a Gabor wavelet as 16-bit codes and computes its complex response to a window of pixels.
 * create() finds out how often the image can be halved for this wave, lets sample() fill the codes
 * for the halved image and prepares tables of turns. response() needs all of these: it multiplies
 * window and codes, scales the sums back and turns the phase to the exact pixel. Kernels can be
 * compared, but not stored.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/SpcKernel.h"

#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"

FACE_NAMESPACE_BEGIN

namespace {

// Above this frequency, a quarter of a turn per pixel, images are not halved.
constexpr double kMaxSquaredK = M_PI / 2 * M_PI / 2 * 1.0001;
constexpr int32 kMaxSize = 255;  // Usual ones have up to 40 pixels.

ebs_Complex product(const ebs_Complex& aA, const ebs_Complex& bA) {
  return {aA.re * bA.re - aA.im * bA.im, aA.re * bA.im + aA.im * bA.re};
}

// exp( i * ( u - middle ) * k ) for all u.
void setTurns(int32 countA, float kA, ebs_ComplexArr& turnsA) {
  turnsA.size(countA, false);
  for (int32 u = 0; u < countA; ++u) {
    // For 4 pixels the factors of kA are -1.5, -0.5, 0.5 and 1.5. For a single one the angle is 0,
    // which turns nothing.
    const float angle =
        (static_cast<float>(u) - static_cast<float>(countA - 1) / 2) * kA;
    turnsA[u] = {std::cos(angle), std::sin(angle)};
  }
}

int16 toCode(float valueA) {
  return static_cast<int16>(
      std::clamp<int32>(ebs_toInt32(valueA), -32767, 32767));
}

}  // namespace

ebs_Object& egc_SpcKernel::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egc_SpcKernel>(objectA);
}

bool egc_SpcKernel::operator==(const ebs_Object& objectA) const {
  const auto* const kernel = ebs_cast<egc_SpcKernel>(objectA);
  // The codes are not compared, as they follow from these values.
  return kernel != nullptr && kE == kernel->kE && sigmaE == kernel->sigmaE &&
         precisionE == kernel->precisionE &&
         imageWidthE == kernel->imageWidthE && shrinkE == kernel->shrinkE &&
         maxShrinkE == kernel->maxShrinkE && scaleE == kernel->scaleE;
}

esm_OutStream& egc_SpcKernel::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  throw ert_NotImplementedError(
      "esm_OutStream& egc_SpcKernel::write( esm_OutStream& ) const: function "
      "is not available");
}

esm_InStream& egc_SpcKernel::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  throw ert_NotImplementedError(
      "esm_InStream& egc_SpcKernel::read( esm_InStream& ): function is not "
      "available");
}

void egc_SpcKernel::free() {
  const ets_Float2DVec k = kE;
  *this = egc_SpcKernel();
  // Only the wave vector outlives the reset.
  kE = k;
}

void egc_SpcKernel::create(const ets_Float2DVec& kA, float sigmaA,
                           float precisionA, int32 imageWidthA,
                           int32 maxShrinkA) {
  // Nothing to do for the same wavelet. A size of 0 marks one that was not completed, so that a
  // failed attempt is not taken for a finished one.
  if (sizeE > 0 && imageWidthA == imageWidthE && kA == kE && sigmaA == sigmaE &&
      precisionA == precisionE && maxShrinkA == maxShrinkE) {
    return;
  }
  if (std::abs(sigmaA * sigmaA) < 1e-20) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float sigmaA, "
        "float, int32, int32 ): sigma^2 = 0 (approx)");
  }
  if (kA.norm2() < 1e-20) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float, float, "
        "int32, int32 ): k^2 = 0 (approx)");
  }
  if (imageWidthA <= 0) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float, float, "
        "int32 imageWidthA, int32 ): improper value of imageWidthA: %d",
        imageWidthA);
  }
  kE = kA;
  sigmaE = sigmaA;
  precisionE = precisionA;
  imageWidthE = imageWidthA;
  maxShrinkE = maxShrinkA;
  ets_Float2DVec k = kA;
  // Each halving doubles the turn per pixel. A wave of pi / 8 goes to pi / 4 and pi / 2 and stops
  // there, which makes shrinkE 2.
  for (shrinkE = 0; shrinkE < maxShrinkA; ++shrinkE) {
    if ((k * 2).norm2() > kMaxSquaredK) break;
    k *= 2;
  }
  sample(k);
  // With the original k, as response() is given places in pixels of the full image. The minus is
  // there because rows count downwards.
  setTurns(1 << shrinkE, kE.x, xTurnsE);
  setTurns(1 << shrinkE, -kE.y, yTurnsE);
}

void egc_SpcKernel::sample(const ets_Float2DVec& shrunkKA) {
  const double k2 = shrunkKA.norm2();
  const double sigma2 = sigmaE * sigmaE;
  const double reach = std::sqrt(2 * sigma2 / k2) * (precisionE * 0.77);
  const int32 imageSize = imageWidthE >> shrinkE;
  // An odd size that is no wider than the halved image, and at least one pixel. For sigma = 2 pi,
  // k = pi / 2 and a precision of 3, reach is 13.07, so half is 14 / 2 = 7 and the size 15, if the
  // image is large enough.
  const int32 half = std::min(std::max(ebs_toInt32(reach + 1), 1),
                              std::max(imageSize - 1, 1)) /
                     2;
  sizeE = 0;  // Until it is known to be possible.
  if (half > kMaxSize / 2) {
    throw ert_RangeError(
        "void egc_SpcKernel::create( const ets_Float2DVec&, float, float "
        "precisionA, int32, int32 ): the wavelet covers %d pixels",
        2 * half + 1);
  }
  sizeE = 2 * half + 1;
  const int32 count = sizeE * sizeE;

  std::vector<ebs_Complex> samples;
  samples.reserve(static_cast<size_t>(count));
  ebs_Complex mean;
  for (int32 y = -half; y <= half; ++y) {
    // From right to left: for a window stored row by row from the left, this makes the phase of
    // the response grow by k.x for each pixel to the right.
    for (int32 x = half; x >= -half; --x) {
      const double envelope =
          k2 / sigma2 * std::exp(-k2 / (2 * sigma2) * (x * x + y * y));
      const float phase = shrunkKA.y * static_cast<float>(y) +
                          shrunkKA.x * static_cast<float>(x);
      const ebs_Complex& sample =
          samples.emplace_back(static_cast<float>(envelope * std::cos(phase)),
                               static_cast<float>(envelope * std::sin(phase)));
      mean.re += sample.re / static_cast<float>(count);
      mean.im += sample.im / static_cast<float>(count);
    }
  }

  // Sums over bytes then fit into 32 bits. Light alone gives no response; of a
  // single pixel that leaves nothing.
  const int32 largestCode = std::min(32767, 8388608 / count);
  // The sample in the middle, where the envelope is largest and the cosine is 1. It gets the
  // largest code, and scaleE is what one step of the codes is worth.
  const float center = samples[static_cast<size_t>(count / 2)].re - mean.re;
  scaleE = count > 1 ? center / static_cast<float>(largestCode) : 0;
  // A scale of 0 makes all codes 0 instead of dividing by zero, and responses are 0 too.
  const float factor = scaleE > 0 ? 1 / scaleE : 0;
  realE.size(count, false);
  imagE.size(count, false);
  for (int32 i = 0; i < count; ++i) {
    const ebs_Complex& sample = samples[static_cast<size_t>(i)];
    realE[i] = toCode((sample.re - mean.re) * factor);
    imagE[i] = toCode((sample.im - mean.im) * factor);
  }
  // Rounding would often take one from it.
  if (scaleE > 0) realE[count / 2] = static_cast<int16>(largestCode);
}

// The window has to hold as many values as there are codes. The lowest shrinkE bits of a place
// choose the turn: with shrinkE = 2, x = 5 takes entry 1, which turns by -0.5 * k.x from the
// middle of the four pixels.
ebs_Complex egc_SpcKernel::response(const int16* windowA, int32 xA,
                                    int32 yA) const {
  const int32 count = realE.size();
  const int32 mask = (1 << shrinkE) - 1;
  const ebs_Complex sum(
      static_cast<float>(ebs_dotProduct(windowA, realE.data, count)) * scaleE,
      static_cast<float>(ebs_dotProduct(windowA, imagE.data, count)) * scaleE);
  return product(product(sum, xTurnsE[xA & mask]), yTurnsE[yA & mask]);
}

FACE_NAMESPACE_END
