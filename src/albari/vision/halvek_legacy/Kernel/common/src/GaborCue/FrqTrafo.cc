/*
 * Filters an image with a set of wavelets by multiplying in the spectrum. init() must come first:
 * it makes one kernel for each wavelet and one FFT for each power of two up to the image width.
 * createFrqImage() then makes the spectrum once, and kernelResponse() can use it for one kernel
 * after another. The const methods still change the FFT objects, so threads must not share a trafo
 * without a lock.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/FrqTrafo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

esm_OutStream& egc_FrqTrafo::write(esm_OutStream&) const {
  throw ert_NotImplementedError(
      "esm_OutStream& egc_FrqTrafo::write( esm_OutStream& outA ) const: "
      "function is not available");
}

esm_InStream& egc_FrqTrafo::read(esm_InStream&) {
  throw ert_NotImplementedError(
      "esm_InStream& egc_FrqTrafo::read( esm_InStream& inA ): function is not "
      "available");
}

void egc_FrqTrafo::init(const egc_GaborParam& gaborParamA, int32 imageWidthA) {
  const int32 widthExp = ebs_safeLog2(imageWidthA);
  kernelsE.resize(static_cast<size_t>(gaborParamA.size()));
  int32 i = 0;
  for (egc_FrqKernel& kernel : kernelsE) {
    kernel.create(gaborParamA.k(i), gaborParamA.sigma(i),
                  gaborParamA.precision(i), imageWidthA);
    ++i;
  }
  // Indexed by exponent: a width of 64 needs entries 0 to 6, the last for the whole image.
  fftsE.resize(static_cast<size_t>(widthExp) + 1);
  imageWidthE = imageWidthA;
}

void egc_FrqTrafo::createFrqImage(const eim_Image& inImageA,
                                  eim_ComplexImage& frqImageA) const {
  // Before init() the width is 0, which an empty image would match, so back() needs the second
  // test.
  if (inImageA.width() != imageWidthE || fftsE.empty()) {
    throw ert_Error(
        "void egc_FrqTrafo::createFrqImage( const eim_Image& inImageA, "
        "eim_ComplexImage& frqImageA ) const: inImageA.width() %i differs from "
        "initilaized width %i",
        inImageA.width(), imageWidthE);
  }
  fftsE.back().transform(inImageA, frqImageA);
}

void egc_FrqTrafo::kernelResponse(int32 kernelA,
                                  const eim_ComplexImage& frqImageA,
                                  eim_Image& outImageA) const {
  // The index must be below the number of wavelets, and the spectrum must come from an image of
  // imageWidth(), as the section is given in its pixels.
  const egc_FrqKernel& kernel = this->kernel(kernelA);
  eim_ComplexImage window;
  window.copy(frqImageA, kernel.section());
  std::transform(window.begin(), window.end(), kernel.kernel().begin(),
                 window.begin(), [](const ebs_Complex& valueA, float factorA) {
                   // The factor is real, so it changes the magnitude but keeps the phase.
                   return ebs_Complex(valueA.re * factorA, valueA.im * factorA);
                 });
  // A window of 32 from a spectrum of 128 gives 32 x 32 responses, one for every 4 pixels along
  // each axis.
  fftsE[static_cast<size_t>(kernel.widthExp())].reverse(window, outImageA);
}

FACE_NAMESPACE_END
