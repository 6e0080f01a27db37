/*
 * Rates a window by its pixels, its spectrum or small parts of it, mostly by turning a measured
 * value into a table entry and adding up the entries. read() does the checking: it asks
 * isConsistent() whether the arrays suffice for the window, because activity() indexes them
 * without looking at their sizes. If that fails, the window becomes empty, which keeps activity()
 * away from the arrays. A change to what activity() reads therefore needs the same change in
 * isConsistent().
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PixelFeature.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"

FACE_NAMESPACE_BEGIN

namespace {

// The entry for a value in one of several tables of the same size.
float lookUp(const ebs_FloatArr& tablesA, int32 tableA, int32 sizeA,
             float valueA) {
  // Values beyond the table take its first or last entry. With a size of 3, 0.6 finds entry 1, and
  // both 3.7 and 50 find entry 2.
  const int32 bin = std::clamp(ebs_roundToInt32(valueA), 0, sizeA - 1);
  return tablesA[tableA * sizeA + bin];
}

bool hasTables(const ebs_FloatArr& tablesA, int64 countA, int32 sizeA) {
  // Dividing avoids the product of two numbers from a file, which could overflow. The test for a
  // positive size has to come first.
  return sizeA > 0 && tablesA.size() / sizeA >= countA;
}

}  // namespace

template <typename Self>
esm_InStream& vpf_TmplPixelFeature<Self>::read(esm_InStream& inA) {
  constexpr int32 kMaxSize = 1 << 12;
  try {
    ebs_TmplRecord<Self, vpf_Feature>::read(inA);
    const bool isEmpty = patchWidthE == 0 && patchHeightE == 0;
    // The order matters: isConsistent() may divide by the width, so the sizes are checked before.
    // Their limit keeps the number of pixels at 4096 * 4096 = 16777216 or less, which an int32
    // index can count.
    const bool isFine = patchWidthE > 0 && patchWidthE <= kMaxSize &&
                        patchHeightE > 0 && patchHeightE <= kMaxSize &&
                        static_cast<Self&>(*this).isConsistent(
                            int64{patchWidthE} * patchHeightE);
    if (!isEmpty && !isFine) {
      inA.raiseParseError("the data do not fit a window of %i x %i pixels",
                          patchWidthE, patchHeightE);
    }
  } catch (...) {
    // The arrays may be half read by now. A window of 0 x 0 keeps the loops over pixels from
    // touching them.
    patchWidthE = patchHeightE = 0;
    throw;
  }
  return inA;
}

// read() is defined here and not in the header, so a new class derived from the template needs its
// own line, or it will not link.
template class vpf_TmplPixelFeature<vpf_PixelFeature>;
template class vpf_TmplPixelFeature<vpf_NdpFeature>;
template class vpf_TmplPixelFeature<vpf_LogisticFeature>;
template class vpf_TmplPixelFeature<vpf_FourierFeature>;
template class vpf_TmplPixelFeature<vpf_GlpFeature>;

bool vpf_PixelFeature::isConsistent(int64 pixelsA) const {
  return thresholdArrE.size() >= pixelsA && weightArrE.size() >= pixelsA;
}

float vpf_PixelFeature::activity(const vpf_Pixels& pixelsA, float meanA,
                                 float invDevA) const {
  float sum = 0;
  int32 i = 0;
  for (int32 y = 0; y < patchHeightE; ++y) {
    for (int32 x = 0; x < patchWidthE; ++x, ++i) {
      const float value = (pixelsA.row(y)[x] - meanA) * invDevA;
      // A pixel equal to its threshold votes against.
      sum += value > thresholdArrE[i] ? weightArrE[i] : -weightArrE[i];
    }
  }
  return sum;
}

bool vpf_NdpFeature::isConsistent(int64 pixelsA) const {
  return hasTables(tablesE, pixelsA, tableSizeE);
}

float vpf_NdpFeature::activity(const vpf_Pixels& pixelsA, float meanA,
                               float invDevA) const {
  float sum = 0;
  int32 i = 0;
  for (int32 y = 0; y < patchHeightE; ++y) {
    for (int32 x = 0; x < patchWidthE; ++x, ++i) {
      const float value = (pixelsA.row(y)[x] - meanA) * invDevA;
      sum += lookUp(tablesE, i, tableSizeE, factorE * (value - thresholdE));
    }
  }
  return sum;
}

bool vpf_LogisticFeature::isConsistent(int64 pixelsA) const {
  return pictureE.size() >= pixelsA;
}

float vpf_LogisticFeature::activity(const vpf_Pixels& pixelsA, float meanA,
                                    float invDevA) const {
  // In the largest window the products can add up to about 10^12, too much for int32.
  int64 product = 0;
  const uint8* picture = pictureE.data;
  for (int32 y = 0; y < patchHeightE; ++y) {
    for (int32 x = 0; x < patchWidthE; ++x) {
      product += pixelsA.row(y)[x] * *picture++;
    }
  }
  // Normalizes after summing instead of pixel by pixel, which works because sumE is the sum of the
  // picture times factorE. For a picture of 2 0 0 2 with factor 0.5 and sum 2, pixels 10 0 0 10,
  // mean 5 and invDevA 0.2, it is (40 * 0.5 - 2 * 5) * 0.2 = 2. The result then stays between
  // -outputFactorE and outputFactorE.
  const double value =
      (static_cast<double>(product) * factorE - sumE * meanA) * invDevA -
      thresholdE;
  return outputFactorE * static_cast<float>(std::tanh(value / 2));
}

bool vpf_FourierFeature::isConsistent(int64) const {
  // activity() looks up half of the spectrum, so 16 x 16 pixels need 128 factors, thresholds and
  // tables.
  const int64 count = int64{patchWidthE} * (patchHeightE / 2);
  return factorArrE.size() >= count && thresholdArrE.size() >= count &&
         hasTables(tablesE, count, tableSizeE);
}

float vpf_FourierFeature::activity(const vpf_Pixels& pixelsA, float,
                                   float) const {
  if (patchWidthE == 0) return 0;
  eim_FloatImage window, spectrum;
  window.size(patchWidthE, patchHeightE);
  for (int32 y = 0; y < patchHeightE; ++y) {
    // A copy, because the next two steps change it in place. It is standardized here, so the mean
    // and deviation of the caller are not used.
    std::copy_n(pixelsA.row(y), patchWidthE, window.row(y));
  }
  vfr_fadeToMean(window);
  vfr_standardize(window);
  fftE.transform(window, spectrum);
  float sum = 0;
  for (int32 i = 0; i < patchWidthE * (patchHeightE / 2); ++i) {
    sum += lookUp(tablesE, i, tableSizeE,
                  factorArrE[i] * spectrum.data[i] - thresholdArrE[i]);
  }
  return sum;
}

bool vpf_GlpFeature::isConsistent(int64) const {
  const int64 count = placeArrE.size();
  return widthE > 0 && widthE <= patchWidthE && heightE > 0 &&
         heightE <= patchHeightE &&
         picturesE.size() >= count * widthE * heightE &&
         factorArrE.size() >= count && thresholdArrE.size() >= count &&
         hasTables(tablesE, count, tableSizeE) &&
         std::all_of(placeArrE.begin(), placeArrE.end(), [this](int16 placeA) {
           // The column and the row are checked apart, so that no picture wraps into the next row.
           // In a window 24 wide, a picture 8 wide fits at place 40, which is column 16 of row 1,
           // but not at 41.
           return placeA >= 0 && placeA % patchWidthE + widthE <= patchWidthE &&
                  placeA / patchWidthE + heightE <= patchHeightE;
         });
}

float vpf_GlpFeature::activity(const vpf_Pixels& pixelsA, float, float) const {
  // After a failed read() there may still be places, and finding their rows would divide by 0.
  if (patchWidthE == 0) return 0;
  float sum = 0;
  const uint8* picture = picturesE.data;
  for (int32 i = 0; i < placeArrE.size(); ++i, picture += widthE * heightE) {
    const uint8* const part =
        pixelsA.row(placeArrE[i] / patchWidthE) + placeArrE[i] % patchWidthE;
    sum += lookUp(tablesE, i, tableSizeE,
                  factorArrE[i] * correlation(picture, {part, pixelsA.stride}) -
                      thresholdArrE[i]);
  }
  return sum;
}

float vpf_GlpFeature::correlation(const uint8* pictureA,
                                  const vpf_Pixels& partA) const {
  int64 a = 0, aa = 0, b = 0, bb = 0, ab = 0;
  for (int32 y = 0; y < heightE; ++y) {
    for (int32 x = 0; x < widthE; ++x) {
      const int32 pixel = partA.row(y)[x];
      const int32 expected = *pictureA++;
      a += pixel;
      aa += pixel * pixel;
      b += expected;
      bb += expected * expected;
      ab += pixel * expected;
    }
  }
  const int64 count = int64{widthE} * heightE;
  // Both factors are 0 if their side is flat. For pixels 90 20 and a picture of 7 1 they are 2 *
  // 8500 - 110 * 110 = 4900 and 2 * 50 - 8 * 8 = 36, so contrast is 420. The numerator, 2 * 650 -
  // 110 * 8, is 420 too, and the correlation is 1.
  const double contrast = std::sqrt(static_cast<double>(count * aa - a * a) *
                                    static_cast<double>(count * bb - b * b));
  return contrast > 0 ? static_cast<float>((count * ab - a * b) / contrast) : 0;
}

FACE_NAMESPACE_END
