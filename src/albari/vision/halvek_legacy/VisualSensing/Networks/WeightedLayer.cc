/*
 * Runs convolution, pooled convolution and full layers forward on floats or bytes, and makes the
 * byte twins of the float ones. Each fwdMap first checks that the weights and both images cover
 * what it will touch. Then it weighs a window of numbers with one map of weights after the other,
 * by dot products, and store turns the sums into results. For bytes, images and maps carry
 * exponents, and store shifts each sum from theirs to rExp. The convolutions gather a window into
 * a borrowed patch, while the full layer reads rows where they lie.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

namespace {

// The sum times 2 to the exponents of what it was made of, as a byte: rounded
// to the nearest, ties upwards.
int8 rescaled(int32 sumA, int64 shiftA) {
  const int64 sum = sumA;
  // A negative shift multiplies. The cap at 31 keeps the product of an int32 within int64, and a
  // sum other than 0 is out of a byte's range by then.
  if (shiftA <= 0)
    return vin_saturate(sum * (int64{1} << std::min<int64>(-shiftA, 31)));
  // With a shift of 8, adding 128 first turns 384 (1.5) into 2 and -384 (-1.5) into -1. Past a
  // shift of 32 the result is 0 anyway, so the cap at 62 changes no result and keeps both shifts
  // within int64.
  const int64 shift = std::min<int64>(shiftA, 62);
  return vin_saturate((sum + (int64{1} << (shift - 1))) >> shift);
}

// How many numbers a row of weights covers, from first to last.
int64 spread(int64 countA, int64 spacingA) {
  // Three numbers at a spacing of 2 cover 5. None cover 0, which the formula alone would not give.
  return countA > 0 ? (countA - 1) * spacingA + 1 : 0;
}

// Copies runs of numbers that lie apart side by side.
template <typename Image>
void cut(const Image& imageA, int64 xA, int64 yA, const vin_ImageSize& sizeA,
         const ets_Int2DVec& spacingA, int32 bundleA, Image& patchA) {
  // The patch must already have its size, as it is filled from the beginning without gaps, in the
  // order of a map of weights. xA counts numbers, while sizeA.w and spacingA.x count places of
  // bundleA numbers.
  auto* to = patchA.begin();
  for (int32 row = 0; row < sizeA.h; ++row) {
    const auto* from =
        imageA.row(static_cast<int32>(yA + int64{row} * spacingA.y)) + xA;
    // Places that touch form one run, so a single copy takes the whole row.
    if (spacingA.x == 1) {
      to = std::copy_n(from, sizeA.w * bundleA, to);
      continue;
    }
    for (int32 column = 0; column < sizeA.w; ++column) {
      to = std::copy_n(from, bundleA, to);
      from += int64{spacingA.x} * bundleA;
    }
  }
}

}  // namespace

template <typename Self, typename Net>
void vin_TmplWeightedLayer<Self, Net>::requireWeights(int64 countA,
                                                      int64 widthA,
                                                      int64 heightA) const {
  // Looks at the first countA maps only; more than that are let through. Comparing the count first
  // keeps the loop from indexing past the end.
  bool fits = weightImageArr.size() >= countA;
  for (int64 i = 0; fits && i < countA; ++i) {
    const Image& weights = weightImageArr[static_cast<int32>(i)];
    fits = weights.width() == widthA && weights.height() == heightA;
  }
  if (!fits) {
    throw ert_Error("%s: weights do not fit the layer",
                    Self::staticClassId().name);
  }
}

template <typename Self, typename Net>
void vin_TmplWeightedLayer<Self, Net>::store(
    Sum sumA, const Image& fImgA, const Image& weightsA,
    typename Image::value_type& resultA) const {
  // The exponent of a product is the sum of its factors' exponents. With -7 for the image, -7 for
  // the map and -6 for the result, the shift is -6 + 7 + 7 = 8. Maps may differ in theirs, so the
  // shift is worked out for each sum.
  if constexpr (kIsInt8) {
    resultA = rescaled(sumA, int64{rExp} - fImgA.exp - weightsA.exp);
  } else {
    resultA = sumA;
  }
}

template <typename Self, typename Net>
void vin_TmplConvLayer<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                          const vin_Offset& rOffA,
                                          const Image& fImgA, Image& rImgA,
                                          ebs_ObjectStack& stackA) const {
  vin_requireSizes(
      {fBundle, rBundle, kernelSize.w, kernelSize.h, kernelSpacing.x,
       kernelSpacing.y, step.x, step.y, rSize.w, rSize.h},
      *this);
  const int64 kernelWidth = int64{fBundle} * kernelSize.w;
  this->requireWeights(rBundle, kernelWidth, kernelSize.h);
  // An empty result has to end here: the reach below counts from the last place, which would be
  // -1.
  if (rBundle == 0 || rSize.w == 0 || rSize.h == 0) return;
  // The reach from the first number read to the last. 5 places at a step of 2, with a kernel of 3
  // at spacing 1, need 4 * 2 + 3 = 11 places, which are 44 numbers for a bundle of 4.
  vin_requireInside(
      fImgA, fOffA,
      (int64{rSize.w - 1} * step.x + spread(kernelSize.w, kernelSpacing.x)) *
          fBundle,
      int64{rSize.h - 1} * step.y + spread(kernelSize.h, kernelSpacing.y),
      kernelSpacing.x != 1 || kernelSpacing.y != 1);
  vin_requireInside(rImgA, rOffA, int64{rSize.w} * rBundle, rSize.h);
  if constexpr (Layer::kIsInt8) rImgA.exp = this->rExp;

  // One patch serves all windows, and each window is cut once for all rBundle maps.
  const vin_Borrowed<Image> patch(stackA);
  patch->size(static_cast<int32>(kernelWidth), kernelSize.h);
  for (int32 y = 0; y < rSize.h; ++y) {
    // Walks along the row: the rBundle numbers of a place lie side by side, in the order of the
    // maps.
    auto* result = &rImgA.pixel(rOffA.x, rOffA.y + y);
    for (int32 x = 0; x < rSize.w; ++x) {
      cut(fImgA, fOffA.x + int64{x} * step.x * fBundle,
          fOffA.y + int64{y} * step.y, kernelSize, kernelSpacing, fBundle,
          *patch);
      for (int32 k = 0; k < rBundle; ++k) {
        const Image& weights = this->weightImageArr[k];
        this->store(
            ebs_dotProduct(patch->data, weights.data, patch->pixelCount()),
            fImgA, weights, *result++);
      }
    }
  }
}

template <typename Self, typename Net>
void vin_TmplConvPoolLayer<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                              const vin_Offset& rOffA,
                                              const Image& fImgA, Image& rImgA,
                                              ebs_ObjectStack& stackA) const {
  vin_requireSizes(
      {fBundle, rBundle, kernelSize.w, kernelSize.h, convStep.x, convStep.y,
       poolSize.w, poolSize.h, poolSteps.w, poolSteps.h},
      *this);
  const int64 kernelWidth = int64{fBundle} * kernelSize.w;
  this->requireWeights(rBundle, kernelWidth, kernelSize.h);
  if (rBundle == 0 || poolSteps.w == 0 || poolSteps.h == 0 || poolSize.w == 0 ||
      poolSize.h == 0) {
    return;
  }
  // Groups of pooled neighbours do not overlap. convStep.x counts numbers already, so fBundle is
  // no factor here: 2 neighbours at a convStep.x of 4 put the groups 8 numbers apart.
  const int64 stepX = int64{poolSize.w} * convStep.x;
  const int64 stepY = int64{poolSize.h} * convStep.y;
  // With 3 such groups and a kernelWidth of 12, the reach is 2 * 8 + 4 + 12 = 32 numbers.
  vin_requireInside(fImgA, fOffA,
                    (poolSteps.w - 1) * stepX +
                        int64{poolSize.w - 1} * convStep.x + kernelWidth,
                    (poolSteps.h - 1) * stepY + poolSize.h - 1 + kernelSize.h);
  vin_requireInside(rImgA, rOffA, int64{poolSteps.w} * rBundle, poolSteps.h);
  if constexpr (Layer::kIsInt8) rImgA.exp = this->rExp;

  const vin_Borrowed<Image> patch(stackA);
  patch->size(static_cast<int32>(kernelWidth), kernelSize.h);
  using Sums = std::conditional_t<Layer::kIsInt8, ebs_IntArr, ebs_FloatArr>;
  // Holds the largest sum of the current group for each map. The sums of one map share an
  // exponent, so they can be compared as they are, and bytes are rounded just once, after pooling.
  const vin_Borrowed<Sums> largest(stackA);
  largest->size(rBundle, false);
  // Without a step, all neighbours in a row are the same one.
  const int32 columns = convStep.x == 0 ? 1 : poolSize.w;
  for (int32 y = 0; y < poolSteps.h; ++y) {
    auto* result = &rImgA.pixel(rOffA.x, rOffA.y + y);
    for (int32 x = 0; x < poolSteps.w; ++x) {
      largest->fill(std::numeric_limits<Sum>::lowest());
      // Goes through the neighbours row by row: with 2 columns, i = 3 is one convStep.x to the
      // right and one row down.
      for (int32 i = 0; i < columns * poolSize.h; ++i) {
        cut(fImgA, fOffA.x + x * stepX + int64{i % columns} * convStep.x,
            fOffA.y + y * stepY + i / columns, kernelSize, {1, 1}, fBundle,
            *patch);
        for (int32 k = 0; k < rBundle; ++k) {
          Sum& sum = (*largest)[k];
          sum = std::max(
              sum, ebs_dotProduct(patch->data, this->weightImageArr[k].data,
                                  patch->pixelCount()));
        }
      }
      for (int32 k = 0; k < rBundle; ++k) {
        this->store((*largest)[k], fImgA, this->weightImageArr[k], *result++);
      }
    }
  }
}

template <typename Self, typename Net>
void vin_TmplFullLayer<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                          const vin_Offset& rOffA,
                                          const Image& fImgA, Image& rImgA,
                                          ebs_ObjectStack&) const {
  const vin_ImageSize& from = this->fAreaE;
  const vin_ImageSize& to = this->rAreaE;
  vin_requireInside(fImgA, fOffA, from.w, from.h);
  vin_requireInside(rImgA, rOffA, to.w, to.h);
  this->requireWeights(int64{to.w} * to.h, from.w, from.h);
  if constexpr (Layer::kIsInt8) rImgA.exp = this->rExp;
  // Rows of floats are added up more exactly than their products.
  using RowSum = std::conditional_t<Layer::kIsInt8, uint32, double>;
  // Map i gives the number at i % to.w, i / to.w: in a result 2 wide, map 5 gives x 1, y 2.
  // Without width the loop has no turns, so nothing is divided by 0.
  for (int32 i = 0; i < to.w * to.h; ++i) {
    const Image& weights = this->weightImageArr[i];
    // For bytes, uint32 lets the total of the rows wrap in a defined way, which a signed type
    // would not.
    RowSum sum = 0;
    for (int32 row = 0; row < from.h; ++row) {
      sum += static_cast<RowSum>(ebs_dotProduct(
          fImgA.row(fOffA.y + row) + fOffA.x, weights.row(row), from.w));
    }
    this->store(static_cast<Sum>(sum), fImgA, weights,
                rImgA.pixel(rOffA.x + i % to.w, rOffA.y + i / to.w));
  }
}

// fwdMap is defined in this file, not in the header, so another layer class built on these
// templates needs its own line here.
template class vin_TmplConvLayer<vin_BundledConvLayer, vin_Net>;
template class vin_TmplConvLayer<vin_BundledConvInt8Layer, vin_Int8Net>;
template class vin_TmplConvPoolLayer<vin_BundledConvPoolFwdLayer, vin_Net>;
template class vin_TmplConvPoolLayer<vin_BundledConvPoolInt8Layer, vin_Int8Net>;
template class vin_TmplFullLayer<vin_FullLayer, vin_Net>;
template class vin_TmplFullLayer<vin_FullInt8Layer, vin_Int8Net>;

namespace {

// What all layers with weights have.
template <typename Twin, typename Layer>
Twin twinOf(const Layer& layerA) {
  Twin twin;
  twin.fAreaE = layerA.fAreaE;
  twin.rAreaE = layerA.rAreaE;
  // Float sums are stored without rExp; in the twin it becomes the exponent that results are
  // scaled to.
  twin.rExp = layerA.rExp;
  twin.weightImageArr = layerA.weightImageArr.quantized();
  return twin;
}

}  // namespace

// twinOf fills what the common base has. Fields of the convolution itself are copied by name, and
// one left out would keep its default in the twin without an error.
ebs_ObjectRef vin_BundledConvLayer::convertToInt8() const {
  auto twin = twinOf<vin_BundledConvInt8Layer>(*this);
  twin.fBundle = fBundle;
  twin.rBundle = rBundle;
  twin.kernelSize = kernelSize;
  twin.kernelSpacing = kernelSpacing;
  twin.step = step;
  twin.rSize = rSize;
  return ebs_ObjectRef(twin);
}

ebs_ObjectRef vin_BundledConvPoolFwdLayer::convertToInt8() const {
  auto twin = twinOf<vin_BundledConvPoolInt8Layer>(*this);
  twin.fBundle = fBundle;
  twin.rBundle = rBundle;
  twin.kernelSize = kernelSize;
  // The default differs between floats and bytes, so the twin would not get the float layer's step
  // by itself.
  twin.convStep = convStep;
  twin.poolSize = poolSize;
  twin.poolSteps = poolSteps;
  return ebs_ObjectRef(twin);
}

// All fields of the byte layer are in the common base. gradImageArr has no counterpart there and
// is dropped.
ebs_ObjectRef vin_FullLayer::convertToInt8() const {
  return ebs_ObjectRef(twinOf<vin_FullInt8Layer>(*this));
}

FACE_NAMESPACE_END
