/*
 * Turns a window of bytes into the input of a network and makes a verdict with a confidence out of
 * the number that comes back. activity() copies the pixels, normalizes them or cuts them as a
 * tile, asks the network and multiplies by factor. evaluate() adds this to the running opinion and
 * compares the sum with rejThr. checkIntegrity() holds the network's front area against the
 * feature's window size, while activity() compares only the patch with it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Feature.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"

FACE_NAMESPACE_BEGIN

namespace {

// Rows of a patch lie imgWidth apart in the larger image, so they are copied one by one. The int64
// keeps y * imgWidth from overflowing.
eim_ByteImage pixelsOf(const vlf_Patch& patchA) {
  eim_ByteImage pixels(patchA.width, patchA.height);
  for (int32 y = 0; y < patchA.height; ++y) {
    std::copy_n(patchA.pixels + int64{y} * patchA.imgWidth, patchA.width,
                pixels.row(y));
  }
  return pixels;
}

// A variance of 4 gives 0.5. A flat window gives 0 instead of infinity, which turns all its pixels
// into zeros.
float inverseDeviation(float varianceA) {
  return varianceA > 0 ? 1 / std::sqrt(varianceA) : 0;
}

// The variance is the mean of the squares less the square of the mean. Pixels 100 and 104 without
// ground or minimum: mean 102, variance 10408 - 10404 = 4, factor 0.5, results -1 and 1.
void normalize(const eim_ByteImage& pixelsA, float groundA, float minA,
               vin_Image& inputA) {
  float sum = 0;
  float squares = 0;
  for (const uint8 pixel : pixelsA) {
    sum += pixel;
    squares += static_cast<float>(pixel * pixel);
  }
  const auto count = static_cast<float>(pixelsA.pixelCount());
  const float mean = sum / count;
  const float variance = groundA + squares / count - mean * mean;
  const float factor = inverseDeviation(std::max(variance, minA));
  inputA.size(pixelsA.width(), pixelsA.height());
  std::transform(pixelsA.begin(), pixelsA.end(), inputA.begin(),
                 [=](uint8 pixelA) {
                   return (static_cast<float>(pixelA) - mean) * factor;
                 });
}

// Networks of bytes were trained without a least variance.
void normalize(const eim_ByteImage& pixelsA, float groundA, float,
               vin_Int8Image& inputA) {
  int64 sum = 0;
  int64 squares = 0;
  for (const uint8 pixel : pixelsA) {
    // The shift by 128 leaves the variance as it is. The mean belongs to shifted values, so the
    // pixels below must be shifted alike.
    const int64 value = pixel - 128;
    sum += value;
    squares += value * value;
  }
  const auto count = static_cast<float>(pixelsA.pixelCount());
  const float mean = static_cast<float>(sum) / count;
  const float variance =
      static_cast<float>(squares) / count + groundA - mean * mean;
  // The factor without its exponent lies above 0.25, and up to 0.5.
  int32 exponent = 0;
  // A variance of 16 gives 0.25, split into 0.5 and exponent -1. A pixel 4 above the mean becomes
  // byte 2, which stands for 2 / 2 = 1. With a factor of at most 0.5, even a difference of 255
  // stays within about a byte's range.
  float factor = std::frexp(inverseDeviation(variance), &exponent);
  if (factor > 0.5f) {
    factor /= 2;
    ++exponent;
  }
  inputA.init({pixelsA.width(), pixelsA.height()}, 0, exponent);
  std::transform(
      pixelsA.begin(), pixelsA.end(), inputA.begin(), [=](uint8 pixelA) {
        return vin_saturate(
            double{(static_cast<float>(pixelA - 128) - mean) * factor});
      });
}

}  // namespace

template <typename Self, typename Net>
float vin_TmplFeature<Self, Net>::activity(const vlf_Patch& patchA) const {
  if (!net.ptr) return 0;
  if (patchA.width != width || patchA.height != height ||
      patchA.pixels == nullptr) {
    throw ert_Error(
        "float %s::activity( const vlf_Patch& patchA ) const:\npatch size "
        "mismatch",
        Self::staticClassId().name);
  }
  typename Net::Image input;
  const eim_ByteImage pixels = pixelsOf(patchA);
  if (normalizeVariance) {
    normalize(pixels, groundVariance, minVariance, input);
  } else {
    vin_cutTile(pixels, 0, 0, {width, height}, input);
  }
  return net.template object<Net>().activity(input) * factor;
}

template <typename Self, typename Net>
int32 vin_TmplFeature<Self, Net>::evaluate(const vlf_Patch& patchA,
                                           vlf_Opinion& opinionA) const {
  // Without a network the opinion gets only its status; activity, confidence and stage counts stay
  // untouched.
  if (!net.ptr) return opinionA.status = vbs_PASSED;
  opinionA.activity += activity(patchA);
  ++opinionA.stage;
  ++opinionA.stages;
  // The activity is the sum over the features that shared this opinion, so rejThr applies to the
  // total. A sum equal to rejThr is rejected.
  const double margin = opinionA.activity - rejThr;
  opinionA.status = margin > 0 ? vbs_PASSED : vbs_REJECTED;
  if (classicConfidence) {
    opinionA.confidence += static_cast<float>(std::max(margin, 0.0));
  } else {
    // The two branches meet at 1: a margin of 3 adds 4, a margin of 0 adds 1, and a margin of -3
    // adds 0.25.
    opinionA.confidence +=
        static_cast<float>(margin > 0 ? margin + 1 : 1 / (1 - margin));
  }
  return opinionA.status;
}

template <typename Self, typename Net>
void vin_TmplFeature<Self, Net>::checkIntegrity() const {
  const std::string function = std::string("void ") +
                               Self::staticClassId().name +
                               "::checkIntegrity() const";
  if (!net.ptr) {
    throw ert_Error("%s:\nnetwork is missing", function.c_str());
  }
  const auto* const network = ebs_cast<Net>(*net.ptr);
  if (network == nullptr) {
    throw ert_Error("%s:\nincorrect network (%s); %s expected.",
                    function.c_str(), net.ptr->classId().name,
                    Net::staticClassId().name);
  }
  const vin_ImageSize& seen = network->fArea();
  if (!seen.is(width, height)) {
    throw ert_Error(
        "%s:\nnetwork front area (%ix%i) differs from patch size (%ix%i).",
        function.c_str(), seen.w, seen.h, width, height);
  }
  if (network->rArea().w == 0 || network->rArea().h == 0) {
    throw ert_Error("%s:\nnetwork has no output", function.c_str());
  }
}

template <typename Self, typename Net>
void vin_TmplFeature<Self, Net>::roll(float) {
  throw ert_Error("void %s::roll( float angleA ):\nFunction is not implemented",
                  Self::staticClassId().name);
}

template <typename Self, typename Net>
void vin_TmplFeature<Self, Net>::mirror(float) {
  throw ert_Error(
      "void %s::mirror( float angleA ):\nFunction is not implemented",
      Self::staticClassId().name);
}

// The bodies of the template's methods are in this source, so another pair of feature and network
// needs its own line here.
template class vin_TmplFeature<vin_Feature, vin_Net>;
template class vin_TmplFeature<vin_Int8Feature, vin_Int8Net>;

esm_InStream& vin_Int8Feature::read(esm_InStream& inA) {
  vin_TmplFeature::read(inA);
  if (!net.ptr || ebs_cast<vin_Int8Net>(*net.ptr) != nullptr) return inA;
  const auto* const floatNet = ebs_cast<vin_Net>(*net.ptr);
  if (floatNet == nullptr) {
    // The name is taken before net is emptied, since it is reached through the object that net
    // refers to.
    const char* const name = net.ptr->classId().name;
    net = ebs_ObjectRef();
    throw ert_Error(
        "esm_InStream& vin_Int8Feature::read( esm_InStream& inA ):\ninvalid "
        "network (%s)",
        name);
  }
  // floatNet points into the object that net holds, so it must not be used once the converted
  // network has taken its place.
  net = floatNet->convertToInt8();
  return inA;
}

FACE_NAMESPACE_END
