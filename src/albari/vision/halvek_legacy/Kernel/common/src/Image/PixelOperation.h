/*
 * Run-time typed image operands become typed pixel loops here: eim_visit finds which of the listed
 * source classes an image has and runs a generic lambda on it, and eim_To converts its pixels.
 * Taking over an image resizes the target, while arithmetic asks for equal sizes and works in
 * place with one of three functors. An operand whose class is not listed leaves the target as it
 * was and is told by a false result or an error.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELOPERATION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELOPERATION_H_

#include <algorithm>
#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// How images take over the pixels of others, and calculate with them. Sources
// are the classes that an image takes.

// Becomes the other image. False, and nothing changes, if that is none of the
// sources.
template <typename... Sources, typename Pixel>
bool eim_assign(eim_PixelImage<Pixel>& imageA, const eim_Image& otherA) {
  return eim_visit<Sources...>(otherA, [&imageA](const auto& sourceA) {
    // The target must have its new size before begin() is taken, since the transform writes as
    // many pixels as the source has and checks nothing.
    imageA.size(sourceA.width(), sourceA.height());
    std::transform(sourceA.begin(), sourceA.end(), imageA.begin(),
                   eim_To<Pixel>());
  });
}

// Whole numbers wrap around, colours stop at their limits.
template <typename Number>
using eim_Wrapping =
    std::conditional_t<std::is_same_v<Number, float>, float, uint32>;

// The functors carry the texts that eim_calculate puts into its errors, so a new operation needs
// kName and kVerb besides its operators.
struct eim_Plus {
  static constexpr char kName[] = "operator+=";
  static constexpr char kVerb[] = "add";

  template <typename Number>
  Number operator()(Number aA, Number bA) const {
    using Wrapping = eim_Wrapping<Number>;
    // Sums of 8 bit numbers such as 200 + 100 = 300 are cut to 44 by the cast. Going through
    // uint32 also keeps int32 sums from overflowing as signed numbers, which would be undefined.
    return static_cast<Number>(Wrapping(aA) + Wrapping(bA));
  }
  // With equally good matches a plain overload wins over the template, so complex pixels come here
  // and are not cast to uint32.
  ebs_Complex operator()(const ebs_Complex& aA, const ebs_Complex& bA) const {
    return {aA.re + bA.re, aA.im + bA.im};
  }
  // The first operand is taken by value, so += changes a copy and the caller's pixel stays.
  ebs_RGBByte operator()(ebs_RGBByte aA, const ebs_RGBByte& bA) const {
    return aA += bA;
  }
};

struct eim_Minus {
  static constexpr char kName[] = "operator-=";
  static constexpr char kVerb[] = "subtract";

  template <typename Number>
  Number operator()(Number aA, Number bA) const {
    using Wrapping = eim_Wrapping<Number>;
    // 3 - 5 is 4294967294 in uint32, which becomes 254 in 8 bits and -2 in int32.
    return static_cast<Number>(Wrapping(aA) - Wrapping(bA));
  }
  ebs_Complex operator()(const ebs_Complex& aA, const ebs_Complex& bA) const {
    return {aA.re - bA.re, aA.im - bA.im};
  }
  ebs_RGBByte operator()(ebs_RGBByte aA, const ebs_RGBByte& bA) const {
    return aA -= bA;
  }
};

struct eim_Times {
  static constexpr char kName[] = "operator*=";
  static constexpr char kVerb[] = "multiply with";

  template <typename Number>
  Number operator()(Number aA, Number bA) const {
    using Wrapping = eim_Wrapping<Number>;
    // Without the cast, two uint16 would be promoted to int, and 65535 * 65535 would overflow it.
    // In uint32 the product is 4294836225, cut to 1 in 16 bits.
    return static_cast<Number>(Wrapping(aA) * Wrapping(bA));
  }
  ebs_Complex operator()(const ebs_Complex& aA, const ebs_Complex& bA) const {
    // (1 + 2i) * (3 + 4i) gives re = 3 - 8 = -5 and im = 4 + 6 = 10.
    return {aA.re * bA.re - aA.im * bA.im, aA.re * bA.im + bA.re * aA.im};
  }
  // In polar form a complex product needs no real and imaginary parts: magnitudes multiply and
  // phases add. The sum is not brought back into a range here.
  ebs_AbsPhase operator()(const ebs_AbsPhase& aA,
                          const ebs_AbsPhase& bA) const {
    return {aA.abs * bA.abs, aA.phase + bA.phase};
  }
};

// Sources are converted before, except that whole numbers are multiplied with
// the fractions of floats.
template <typename Operator, typename Pixel, typename Source>
Pixel eim_calculate(const Operator& operatorA, const Pixel& pixelA,
                    const Source& sourceA) {
  // Converting the source first would lose its fraction before it counts. A pixel of 100 times 0.5
  // is calculated as 50 in float, and only the product goes back to Pixel through eim_cut.
  if constexpr (std::is_same_v<Operator, eim_Times> &&
                std::is_integral_v<Pixel> && std::is_same_v<Source, float>) {
    return eim_cut<Pixel>(sourceA * static_cast<float>(pixelA));
  } else {
    return operatorA(pixelA, eim_To<Pixel>()(sourceA));
  }
}

template <typename... Sources, typename Image, typename Operator>
Image& eim_calculate(Image& imageA, const Operator& operatorA,
                     const eim_Image& otherA) {
  using Pixel = typename Image::value_type;
  const char* const className = Image::staticClassId().name;
  // The transform below is given no end for the source, so unequal sizes would run past it. This
  // comes before the class is looked at, so a wrong size is reported even for a class that is not
  // listed.
  if (imageA.width() != otherA.width() || imageA.height() != otherA.height()) {
    throw ert_RangeError(
        "eim_Image& %s::%s( const eim_Image& imageA ): sizes do not fit",
        className, Operator::kName);
  }
  const bool isCalculated =
      eim_visit<Sources...>(otherA, [&](const auto& sourceA) {
        // Each pixel is read before the result is written to the same place, so an image can be
        // combined with itself.
        std::transform(imageA.begin(), imageA.end(), sourceA.begin(),
                       imageA.begin(),
                       [&](const Pixel& pixelA, const auto& sourcePixelA) {
                         return eim_calculate(operatorA, pixelA, sourcePixelA);
                       });
      });
  if (!isCalculated) {
    throw ert_Error(
        "eim_Image& %s::%s( const eim_Image& imageA ): attempt to %s an %s "
        "type",
        className, Operator::kName, Operator::kVerb,
        std::is_same_v<Pixel, ebs_RGBByte> ? "unhandled" : "unknown");
  }
  return imageA;
}

// Becomes one part of a complex or phase image, made pixels by a function of
// the part and the pixel there. functionA is the caller's name for errors.
template <typename Pixel, typename Function>
void eim_importPart(eim_PixelImage<Pixel>& imageA, const eim_Image& otherA,
                    ebs_CmplConvType typeA, const char* functionA,
                    const Function& toPixelA) {
  const bool isComplex = eim_visit<eim_ComplexImage, eim_AbsPhaseImage>(
      otherA, [&](const auto& sourceA) {
        // Relies on ebs_REAL being the lowest and ebs_ABS the highest of the conversion types. It
        // is checked before the resize, so imageA keeps its pixels on an error, and only for
        // images of the two classes: others get the error below whatever the type.
        if (typeA < ebs_REAL || typeA > ebs_ABS) {
          throw ert_Error("%s: wrong conversion type", functionA);
        }
        imageA.size(sourceA.width(), sourceA.height());
        std::transform(sourceA.begin(), sourceA.end(), imageA.begin(),
                       [&](const auto& pixelA) {
                         // The whole pixel goes along with the part, so that toPixelA can also
                         // look at what the part leaves out.
                         return toPixelA(eim_part(pixelA, typeA), pixelA);
                       });
      });
  if (!isComplex) {
    throw ert_Error("%s: only complex valued images allowed", functionA);
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELOPERATION_H_
