/*
 * Turns whole images into cue images by way of the spectrum. transform() checks the class of the
 * cue image and calls fill(), which asks engine() for the kernels and the spectrum and then takes
 * the response of one wavelet after the other. The Hom transforms spread the responses over all
 * pixels and normalize the jets, while the Pyr transforms hand them over in the size in which they
 * come. The kernels are kept between images, so whatever changes the wavelets has to reset the
 * engine.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Transforms.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

// What lies between two responses, tA of 2^bitsA steps behind the first. Phases
// take the short way around.
float between(float aA, float bA, int32 tA, int32 bitsA) {
  return aA +
         (bA - aA) * static_cast<float>(tA) / static_cast<float>(1 << bitsA);
}

ebs_AbsPhase between(const ebs_AbsPhase& aA, const ebs_AbsPhase& bA, int32 tA,
                     int32 bitsA) {
  // The difference is a phase again and so wraps: from 32000 to -32000 it is 1536 steps, not
  // -64000. Halfway, with tA 2 and bitsA 2, this gives 32000 + 384 * 2 = 32768, which the cast
  // turns into -32768. Shifting before multiplying loses less than tA steps.
  const int32 turn = (bA.phase - aA.phase).steps;
  return {between(aA.abs, bA.abs, tA, bitsA),
          ebs_Phase(static_cast<int16>(aA.phase.steps + (turn >> bitsA) * tA))};
}

// Responses come without the frequency in the middle of their kernel's window.
// This gives back how far it has turned the phase at a pixel.
class Carrier {
 public:
  Carrier(const ets_Float2DVec& kOffsetA, int32 widthA)
      : turnX(ebs_Phase::fromRadians(kOffsetA.x).steps),
        turnY(ebs_Phase::fromRadians(kOffsetA.y).steps),
        width(widthA) {}

  // Magnitudes have no phase to turn. This does nothing, so that spread() can treat both kinds of
  // responses alike.
  void addTo(float&, int32, int32) const {}
  void addTo(ebs_AbsPhase& componentA, int32 xA, int32 yA) const {
    // Rows are counted from the bottom, for which the width serves as the height, as images are
    // square. The sum has 64 bits, and the cast drops whole turns: 5 pixels of 16384 steps are
    // 81920, which leaves 16384.
    const int64 steps = int64{turnX} * xA + int64{turnY} * (width - yA);
    componentA.phase += ebs_Phase(static_cast<int16>(steps));
  }

 private:
  const int32 turnX, turnY, width;
};

// Puts the responses of one wavelet, which may be fewer, into the jets of all
// pixels.
template <typename Image, typename CueImg>
void spread(const Image& responsesA, int32 kernelA, const Carrier& carrierA,
            CueImg& outA) {
  const int32 side = responsesA.width();
  // Responses 16 wide for an image 64 wide give 2 bits: four pixels to a response, and a mask of
  // 3.
  const int32 bits = ebs_safeLog2(outA.width() / side);
  const int32 restMask = (1 << bits) - 1;
  ert_TmplArr<typename Image::value_type> row;
  row.size(side, false);
  for (int32 y = 0; y < outA.height(); ++y) {
    const auto* const upper = responsesA.row(y >> bits);
    // The last row lies between the last responses and the first, as the image goes around. For y
    // 63 and 16 rows these are 15 and 0, with 3 / 4 of the way gone.
    const auto* const lower = responsesA.row(((y >> bits) + 1) % side);
    for (int32 i = 0; i < side; ++i) {
      row[i] = between(upper[i], lower[i], y & restMask, bits);
    }
    for (int32 x = 0; x < outA.width(); ++x) {
      const int32 left = x >> bits;
      auto& component = outA.jet(x, y)[kernelA];
      component =
          between(row[left], row[(left + 1) % side], x & restMask, bits);
      // Must follow the interpolation. The carrier may turn by more than half a turn from one
      // response to the next, and the short way around would then be the wrong one.
      carrierA.addTo(component, x, y);
    }
  }
}

template <typename Image, typename CueImg>
void fillJets(const egc_FrqTrafo& trafoA, const eim_ComplexImage& spectrumA,
              CueImg& outA) {
  const int32 kernels = outA.gaborParam().size();
  Image responses;
  for (int32 i = 0; i < kernels; ++i) {
    trafoA.kernelResponse(i, spectrumA, responses);
    spread(responses, i, Carrier(trafoA.kernel(i).kOffset(), outA.width()),
           outA);
  }
  // The length of a jet depends on all its components, so this has to wait for the last wavelet.
  for (int32 y = 0; y < outA.height(); ++y) {
    for (int32 x = 0; x < outA.width(); ++x) {
      egc_normalize(outA.jet(x, y), kernels);
    }
  }
}

}  // namespace

template <typename Self, typename CueImg>
evc_CueImage& egc_TmplTrf<Self, CueImg>::transform(
    const eim_Image& imageA, evc_CueImage& outCueImageA) const {
  auto* const cueImage = ebs_cast<CueImg>(outCueImageA);
  if (cueImage == nullptr) {
    // Is raised outside of the try block, so a cue image of the wrong class keeps its contents.
    // The text of the argument is that of Self, which may hide the one in the template.
    throw ert_Error(
        "evc_CueImage& %s::transform( %s, evc_CueImage& outCueImageA ) const: "
        "outCueImageA '%s' must be '%s'",
        Self::staticClassId().name, Self::kImageArgument,
        outCueImageA.classId().name, CueImg::staticClassId().name);
  }
  try {
    fill(imageA, *cueImage);
  } catch (...) {
    *cueImage = CueImg();  // Rather than the cues of another image.
    throw;
  }
  return outCueImageA;
}

template <typename Self, typename CueImg>
bool egc_TmplFrqTrf<Self, CueImg>::equals(const ebs_Object& objectA) const {
  // Also makes sure that objectA is a Self, which the cast below relies on.
  if (!egc_TmplTrf<Self, CueImg>::equals(objectA)) return false;
  const int32 width = engineE.trafo.imageWidth();
  const int32 otherWidth =
      static_cast<const Self&>(objectA).engineE.trafo.imageWidth();
  // A width of 0 means not set up yet, which equals any width. A fresh transform thus equals one
  // for 64 and one for 128 pixels, though these two differ.
  return width == 0 || otherWidth == 0 || width == otherWidth;
}

template <typename Self, typename CueImg>
esm_InStream& egc_TmplFrqTrf<Self, CueImg>::read(esm_InStream& inA) {
  // Comes first, so that no kernels of the old wavelets are left even if reading raises.
  engineE = Engine();
  return egc_TmplTrf<Self, CueImg>::read(inA);
}

template <typename Self, typename CueImg>
void egc_TmplFrqTrf<Self, CueImg>::setGaborParam(
    const egc_GaborParam& gaborParamA) {
  // engine() compares only widths. Without this, the next image of the same width would still get
  // the old wavelets.
  engineE = Engine();
  egc_TmplTrf<Self, CueImg>::setGaborParam(gaborParamA);
}

template <typename Self, typename CueImg>
const typename egc_TmplFrqTrf<Self, CueImg>::Engine&
egc_TmplFrqTrf<Self, CueImg>::engine(const eim_Image& imageA) const {
  if (engineE.trafo.imageWidth() != imageA.width()) {
    engineE.trafo.init(this->gaborParamE, imageA.width());
  }
  // The spectrum is made anew for each image, even if the kernels stay. The next call overwrites
  // it.
  engineE.trafo.createFrqImage(imageA, engineE.spectrum);
  return engineE;
}

// The methods of the templates are defined in this file, so other files can link only to the pairs
// that are named here.
template class egc_TmplFrqTrf<egc_AbsHomTrf, egc_AbsHomCueImg>;
template class egc_TmplFrqTrf<egc_APhHomTrf, egc_APhHomCueImg>;
template class egc_TmplFrqTrf<egc_AbsPyrTrf, egc_AbsPyrCueImg>;
template class egc_TmplFrqTrf<egc_APhPyrTrf, egc_APhPyrCueImg>;
template class egc_TmplTrf<egc_APhSpcTrf, egc_APhSpcCueImg>;

void egc_AbsHomTrf::fill(const eim_Image& imageA,
                         egc_AbsHomCueImg& outA) const {
  const Engine& engine = this->engine(imageA);
  outA.init(imageA.width(), imageA.height(), gaborParamE);
  fillJets<eim_FloatImage>(engine.trafo, engine.spectrum, outA);
}

void egc_APhHomTrf::fill(const eim_Image& imageA,
                         egc_APhHomCueImg& outA) const {
  const Engine& engine = this->engine(imageA);
  outA.init(imageA.width(), imageA.height(), gaborParamE);
  fillJets<eim_AbsPhaseImage>(engine.trafo, engine.spectrum, outA);
}

bool egc_AbsPyrTrf::equals(const ebs_Object& objectA) const {
  return egc_TmplFrqTrf::equals(objectA) &&
         subPixelPrecisionE ==
             static_cast<const egc_AbsPyrTrf&>(objectA).subPixelPrecisionE;
}

void egc_AbsPyrTrf::fill(const eim_Image& imageA,
                         egc_AbsPyrCueImg& outA) const {
  const Engine& engine = this->engine(imageA);
  outA.init(imageA.width(), imageA.height(), gaborParamE);
  outA.subPixelPrecision = subPixelPrecisionE;
  eim_FloatImage responses;
  for (int32 i = 0; i < gaborParamE.size(); ++i) {
    engine.trafo.kernelResponse(i, engine.spectrum, responses);
    // Each wavelet keeps the size of its own responses. Nothing is interpolated or normalized
    // here.
    outA.setImage(i, responses);
  }
}

void egc_APhPyrTrf::fill(const eim_Image& imageA,
                         egc_APhPyrCueImg& outA) const {
  const Engine& engine = this->engine(imageA);
  // init() takes the offsets of all wavelets at once, so they are gathered before the first
  // response is computed.
  ets_Float2DVecArr kOffsetArr;
  kOffsetArr.size(gaborParamE.size(), false);
  for (int32 i = 0; i < gaborParamE.size(); ++i) {
    kOffsetArr[i] = engine.trafo.kernel(i).kOffset();
  }
  outA.init(imageA.width(), imageA.height(), gaborParamE, kOffsetArr);
  eim_AbsPhaseImage responses;
  for (int32 i = 0; i < gaborParamE.size(); ++i) {
    engine.trafo.kernelResponse(i, engine.spectrum, responses);
    const Carrier carrier(kOffsetArr[i], imageA.width());
    // The carrier counts in pixels of the whole image. With responses 16 wide for 64 pixels the
    // step is 4, and the response (3, 1) belongs to the pixel (12, 4).
    const int32 step = imageA.width() / responses.width();
    for (int32 y = 0; y < responses.height(); ++y) {
      for (int32 x = 0; x < responses.width(); ++x) {
        carrier.addTo(responses.pixel(x, y), x * step, y * step);
      }
    }
    outA.setImage(i, responses);
  }
}

FACE_NAMESPACE_END
