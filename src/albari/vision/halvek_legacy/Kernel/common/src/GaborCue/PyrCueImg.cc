/*
 * Puts a jet together for any place of a picture from one image of responses per wavelet, some of
 * them smaller than the picture. init() sets the width and the wavelets, setImage() has to follow
 * for each wavelet, and only then can cue() be called. cue() turns a place into fixed-point
 * numbers, finds the four pixels around it in each image and interpolates between them. The result
 * goes into cueE, which is shared by all calls, so a returned jet is valid only until the next
 * one. Files hold a head, a field of the derived class and the images, in this order.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/PyrCueImg.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueImg.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Jet, typename Image>
ebs_Object& egc_TmplPyrCueImg<Self, Jet, Image>::operator=(
    const ebs_Object& objectA) {
  // Assigns as Self, so that the fields of the derived class are copied too.
  return static_cast<Self&>(*this) = ebs_convert<Self>(objectA);
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::init(
    int32 widthA, int32 heightA, const egc_GaborParam& gaborParamA) {
  if (gaborParamA.size() > 0 && !gaborParamA.isSorted()) {
    throw ert_Error(
        "void %s::init( int32 widthA, int32 heightA, const egc_GaborParam& "
        "gaborParamA ): gabor parameters must be sorted for this cue image",
        Self::staticClassId().name);
  }
  if (widthA != heightA) {
    throw ert_RangeError("%s: %i x %i pixels are no square",
                         Self::staticClassId().name, widthA, heightA);
  }
  // Called only for its check that the width is a power of two, on which the masks in toFixed()
  // and cell() rely. A width of 0 is allowed and means that there is no image.
  if (widthA != 0) ebs_safeLog2(widthA);
  widthE = widthA;
  // Drops earlier images. Until setImage() brings new ones, toFixed() raises if there are
  // wavelets.
  imagesE.assign(static_cast<size_t>(gaborParamA.size()), Image());
  levelsE.assign(imagesE.size(), 0);
  cueE.init(gaborParamA);
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::setImage(int32 indexA,
                                                   const Image& imageA) {
  // Finds how often the width was halved: for a width of 256, an image of 64 gives level 2. One of
  // 48 stops at level 3, where 32 is not 48, and raises. The loop ends for an empty image too,
  // once the shifted width is 0.
  int32 level = 0;
  while (imageA.width() < widthE >> level) ++level;
  if (imageA.width() == 0 || imageA.width() != widthE >> level ||
      imageA.height() != imageA.width()) {
    throw ert_RangeError("%s: %i x %i responses for a width of %i",
                         Self::staticClassId().name, imageA.width(),
                         imageA.height(), widthE);
  }
  imagesE[static_cast<size_t>(indexA)] = imageA;
  levelsE[static_cast<size_t>(indexA)] = level;
}

// Rounds to the nearest step and wraps the result into the picture, which the mask does for
// negative places as well. With a width of 256 and 8 fraction bits, -0.25 becomes -64 and then
// 65472, which is 255.75 pixels. Only the last wavelet's image is looked at to see whether there
// are any, so images should be set in ascending order, as readImages() does.
template <typename Self, typename Jet, typename Image>
int64 egc_TmplPyrCueImg<Self, Jet, Image>::toFixed(float valueA,
                                                   int32 fractionBitsA) const {
  // A transform that fails leaves it without responses.
  if (widthE == 0 || (!imagesE.empty() && imagesE.back().width() == 0)) {
    throw ert_Error("%s: there is no image", Self::staticClassId().name);
  }
  const double scaled = std::nearbyint(valueA * (1 << fractionBitsA));
  return ebs_toInt64(scaled) & ((int64{widthE} << fractionBitsA) - 1);
}

// Splits a fixed-point place into a pixel of the halved image and the rest. On level 2 of a width
// of 256, 65472 with 8 fraction bits has bits = 10, so x0 is 63 and tx is 960 of 1024. The
// neighbour x1 is 64 & 63 = 0, as the picture repeats.
template <typename Self, typename Jet, typename Image>
typename egc_TmplPyrCueImg<Self, Jet, Image>::Cell
egc_TmplPyrCueImg<Self, Jet, Image>::cell(int32 indexA, int64 xA, int64 yA,
                                          int32 fractionBitsA) const {
  const int32 level = levelsE[static_cast<size_t>(indexA)];
  const int32 bits = level + fractionBitsA;
  const int32 mask = (widthE >> level) - 1;
  const auto x = static_cast<int32>(xA >> bits);
  const auto y = static_cast<int32>(yA >> bits);
  const int64 restMask = (int64{1} << bits) - 1;
  return {x,
          y,
          (x + 1) & mask,
          (y + 1) & mask,
          static_cast<int32>(xA & restMask),
          static_cast<int32>(yA & restMask),
          bits};
}

// Bilinear: mixes the two pixels of each row by tx, then the rows by ty. absA takes the amplitude
// out of a pixel. With bits = 0 both weights are 0 and the first pixel counts alone.
template <typename Self, typename Jet, typename Image>
template <typename Abs>
float egc_TmplPyrCueImg<Self, Jet, Image>::interpolate(const Image& imageA,
                                                       const Cell& cellA,
                                                       const Abs& absA) {
  const float steps = static_cast<float>(int64{1} << cellA.bits);
  const float wx = static_cast<float>(cellA.tx) / steps;
  const float wy = static_cast<float>(cellA.ty) / steps;
  const auto row = [&](int32 y) {
    return (1 - wx) * absA(imageA.pixel(cellA.x0, y)) +
           wx * absA(imageA.pixel(cellA.x1, y));
  };
  return (1 - wy) * row(cellA.y0) + wy * row(cellA.y1);
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::writeHead(esm_OutStream& outA) const {
  evc_CueImage::write(outA);
  ebs_writeVersion(outA, Self::staticClassId(), 100, false);
  const ebs_FieldWriter field{outA};
  field("width =  ", width());
  field("height = ", height());
  field("gabor param = ", gaborParam());
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::readHead(esm_InStream& inA) {
  egc_GaborParam param;
  int32 width = 0;
  int32 height = 0;
  evc_CueImage::read(inA);
  ebs_version(inA, Self::staticClassId(), 100, false);
  ebs_readField(inA, "width =", width);
  ebs_readField(inA, "height =", height);
  ebs_readField(inA, "gabor param =", param);
  // Has to come before readImages(), which takes the number of images from the wavelets and checks
  // their sizes against the width.
  init(width, height, param);
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::writeImages(
    esm_OutStream& outA) const {
  if (outA.isText()) outA << "float image arr:\n";
  for (const Image& image : imagesE) outA << image;
}

template <typename Self, typename Jet, typename Image>
void egc_TmplPyrCueImg<Self, Jet, Image>::readImages(esm_InStream& inA) {
  if (inA.isText()) inA.expect("float image arr:");
  for (int32 i = 0; i < gaborParam().size(); ++i) {
    Image image;
    inA >> image;
    setImage(i, image);
  }
}

// The templates are defined in this source file, so other files can link only to the instances
// made here.
template class egc_TmplPyrCueImg<egc_AbsPyrCueImg, egc_AbsCue, eim_FloatImage>;
template class egc_TmplPyrCueImg<egc_APhPyrCueImg, egc_APhCue,
                                 eim_AbsPhaseImage>;

esm_OutStream& egc_AbsPyrCueImg::write(esm_OutStream& outA) const {
  writeHead(outA);
  ebs_FieldWriter{outA}("sub pixel precision = ", subPixelPrecision);
  writeImages(outA);
  return outA;
}

esm_InStream& egc_AbsPyrCueImg::read(esm_InStream& inA) {
  // Read into a new object first, so that an error on the way leaves this one as it was.
  egc_AbsPyrCueImg image;
  image.readHead(inA);
  ebs_readField(inA, "sub pixel precision =", image.subPixelPrecision);
  image.readImages(inA);
  *this = image;
  return inA;
}

const egc_AbsCue& egc_AbsPyrCueImg::cue(float xA, float yA) const {
  // Without sub pixel precision, places are rounded to whole pixels of the picture. Halved images
  // are still interpolated: on level 2, x = 5 lies a quarter of the way from pixel 1 to pixel 2.
  const int32 fractionBits = subPixelPrecision ? 8 : 0;
  const int64 x = toFixed(xA, fractionBits);
  const int64 y = toFixed(yA, fractionBits);
  for (int32 i = 0; i < cueE.size(); ++i) {
    cueE.components[i] = interpolate(imagesE[static_cast<size_t>(i)],
                                     cell(i, x, y, fractionBits),
                                     [](float pixelA) { return pixelA; });
  }
  cueE.normalize();
  return cueE;
}

const ebs_ClassId& egc_AbsPyrCueImg::collectionClassId() const {
  return egc_AbsHomCueArr::staticClassId();
}

evc_CueCollection& egc_AbsPyrCueImg::extractCues(
    const ege_Cluster2D& clusterA, evc_CueCollection& outCueCollectionA) const {
  return egc_extractAbsCues(*this, gaborParam(), clusterA, outCueCollectionA);
}

esm_OutStream& egc_APhPyrCueImg::write(esm_OutStream& outA) const {
  writeHead(outA);
  ebs_FieldWriter{outA}("k offset arr:\n", kOffsetArrE);
  writeImages(outA);
  return outA;
}

esm_InStream& egc_APhPyrCueImg::read(esm_InStream& inA) {
  egc_APhPyrCueImg image;
  image.readHead(inA);
  ebs_readField(inA, "k offset arr:", image.kOffsetArrE);
  // cue() takes an offset for each component, so there have to be as many as wavelets.
  egc_requireSize(image.gaborParam().size(), image.kOffsetArrE.size(),
                  "egc_APhPyrCueImg::read()");
  image.readImages(inA);
  *this = image;
  return inA;
}

void egc_APhPyrCueImg::init(int32 widthA, int32 heightA,
                            const egc_GaborParam& gaborParamA,
                            const ets_Float2DVecArr& kOffsetArrA) {
  // Both this check and those of the base come before any change, so an image that cannot be
  // initialized keeps its old state.
  egc_requireSize(gaborParamA.size(), kOffsetArrA.size(),
                  "egc_APhPyrCueImg::init()");
  egc_TmplPyrCueImg::init(widthA, heightA, gaborParamA);
  kOffsetArrE = kOffsetArrA;
}

// Phases turn by about kOffset from pixel to pixel. Only how much more or less
// they do is interpolated: first along both columns, from the lower row up, and
// then between these.
const egc_APhCue& egc_APhPyrCueImg::cue(float xA, float yA) const {
  const int64 x = toFixed(xA, 0);
  const int64 y = toFixed(yA, 0);
  for (int32 i = 0; i < cueE.size(); ++i) {
    const eim_AbsPhaseImage& image = imagesE[static_cast<size_t>(i)];
    const Cell cell = this->cell(i, x, y, 0);
    const int32 steps = 1 << cell.bits;
    const int32 turnX = ebs_Phase::fromRadians(kOffsetArrE[i].x).steps;
    const int32 turnY = ebs_Phase::fromRadians(kOffsetArrE[i].y).steps;
    // Of one pixel, where the phase turns from one sample to the next.
    const auto turn = [&](int32 fromA, int32 toA, int32 expectedA) {
      // The cast wraps what is left after the expected turn to at most half a turn either way, so
      // the result is right as long as the phase strays less than that between two samples. With 4
      // steps, 10000 expected and phases from 0 to -24536, the rest is -64536, wrapped to 1000.
      // That is 250 a pixel, so the phase turns by 10250.
      const auto rest = static_cast<int16>(toA - fromA - steps * expectedA);
      return (rest >> cell.bits) + expectedA;
    };
    const auto columnPhase = [&](int32 columnA) {
      const int32 upper = image.pixel(columnA, cell.y0).phase.steps;
      const int32 lower = image.pixel(columnA, cell.y1).phase.steps;
      // Goes up from the lower row because k.y points up while rows count downwards. For ty = 0 it
      // goes all the way to the upper row. The sum may exceed 16 bits; the casts in turn() and at
      // the end take whole turns out again.
      return lower + turn(lower, upper, turnY) * (steps - cell.ty);
    };
    const int32 left = columnPhase(cell.x0);
    const int32 right = columnPhase(cell.x1);
    cueE.components[i] = ebs_AbsPhase(
        interpolate(image, cell,
                    [](const ebs_AbsPhase& pixelA) { return pixelA.abs; }),
        ebs_Phase(
            static_cast<int16>(left + turn(left, right, turnX) * cell.tx)));
  }
  cueE.normalize();
  return cueE;
}

const ebs_ClassId& egc_APhPyrCueImg::collectionClassId() const {
  return egc_APhHomCueArr::staticClassId();
}

evc_CueCollection& egc_APhPyrCueImg::extractCues(const ege_Cluster2D&,
                                                 evc_CueCollection&) const {
  throw ert_NotImplementedError(
      "evc_CueCollection& egc_APhPyrCueImg::extractCues( const ege_Cluster2D& "
      "clusterA, evc_CueCollection& outCueCollectionA ) const: function is not "
      "implemented");
}

FACE_NAMESPACE_END
