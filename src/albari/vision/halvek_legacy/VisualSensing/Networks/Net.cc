/*
 * Holds what networks have in common: shortcuts that run a whole map or vector through fwd, and
 * the checks that layers make before they touch pixels. The shortcuts bring their own stack for
 * working memory, so each call stands alone. Layers call vin_requireSizes first, since only then
 * are their products of sizes sure not to overflow, and then vin_requireInside with these
 * products.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

template <typename Self, typename Base, typename Image>
float vin_TmplNet<Self, Base, Image>::activity(const Image& fImgA) const {
  ebs_ObjectStack stack;
  Image result;
  fwd(fImgA, result, stack);
  ets_FloatVec vec;
  result.copyToVec(vec);
  // A network with an empty result gives 0 instead of a read beyond the end.
  return vec.size() == 0 ? 0 : vec[0];
}

template class vin_TmplNet<vin_Net, ets_VectorMap, vin_Image>;
template class vin_TmplNet<vin_Int8Net, ebs_Object, vin_Int8Image>;

const ets_VectorMap& vin_Net::map(const ets_FloatVec& inVecA,
                                  ets_FloatVec& outVecA) const {
  ebs_ObjectStack stack;
  vin_Image image, result;
  // The vector has no shape of its own, so the network's input area gives it one.
  image.fromVec(inVecA, fArea());
  fwd(image, result, stack);
  result.copyToVec(outVecA);
  return *this;
}

// The default for networks without a twin for bytes; those that have one override it.
ebs_ObjectRef vin_Net::convertToInt8() const {
  throw ert_Error(
      "ebs_ObjectRef vin_Net::convertToInt8() const:\nfunction is not "
      "available in %s",
      classId().name);
}

void vin_requireSizes(std::initializer_list<int64> numbersA,
                      const ebs_Object& layerA) {
  for (const int64 number : numbersA) {
    // With 65535 as the largest, a product of three stays below 2^48, far inside int64.
    if (number < 0 || number > 0xffff) {
      throw ert_Error("%s: %lli is no size or step", layerA.classId().name,
                      number);
    }
  }
}

template <typename Image>
void vin_requireInside(const Image& imageA, const vin_Offset& offsetA,
                       int64 widthA, int64 heightA, bool hasStepsA) {
  // The areas are int64, so the sums with the int32 offsets are made in int64 and cannot wrap. An
  // empty area passes even at the far edge: offset 8 and width 0 fit a map 8 wide.
  if (offsetA.x >= 0 && offsetA.y >= 0 && widthA >= 0 && heightA >= 0 &&
      offsetA.x + widthA <= imageA.width() &&
      offsetA.y + heightA <= imageA.height()) {
    return;
  }
  const char* const name = Image::staticClassId().name;
  throw ert_RangeError(
      "void %s::getSubImage( const vin_Offset& offsetA, %sconst vin_ImageSize& "
      "sizeA, %s%s& imageA ) const:\noffset (%i,%i) and area (%lli,%lli) "
      "does not fit into image (%i,%i)",
      name, hasStepsA ? "const ets_Int2DVec& stepA, " : "",
      hasStepsA ? "int32 xBundleA, " : "", name, offsetA.x, offsetA.y, widthA,
      heightA, imageA.width(), imageA.height());
}

template void vin_requireInside(const vin_Image&, const vin_Offset&, int64,
                                int64, bool);
template void vin_requireInside(const vin_Int8Image&, const vin_Offset&, int64,
                                int64, bool);

FACE_NAMESPACE_END
