#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCONVERSION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCONVERSION_H_

#include <algorithm>
#include <array>
#include <cmath>
#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"

FACE_NAMESPACE_BEGIN

// What pixels are as numbers: their brightness or magnitude.
template <typename Number>
Number eim_number(const Number& numberA) {
  return numberA;
}
inline uint8 eim_number(const ebs_RGBByte& pixelA) { return pixelA.gray(); }
inline float eim_number(const ebs_Complex& pixelA) { return pixelA.abs(); }
inline float eim_number(const ebs_AbsPhase& pixelA) { return pixelA.abs; }

// Cuts the fraction off, and high bits that do not fit. Bytes go by way of 32
// bits without a sign: what is negative becomes 0.
template <typename Number>
Number eim_cut(double valueA) {
  if constexpr (std::is_same_v<Number, float>) {
    return static_cast<float>(valueA);
  } else if constexpr (std::is_same_v<Number, uint8>) {
    constexpr double kBeyond = 4294967296.0;
    if (!(valueA > 0)) return 0;
    return valueA < kBeyond ? static_cast<uint8>(static_cast<uint32>(valueA))
                            : 255;
  } else {
    return static_cast<Number>(ebs_toInt32(valueA));
  }
}

// The same without a branch, so that loops take several pixels at once.
template <typename Number>
Number eim_cut(float valueA) {
  constexpr float kBeyond = 2147483648.0f;
  if constexpr (std::is_same_v<Number, float>) {
    return valueA;
  } else if constexpr (std::is_same_v<Number, uint8>) {
    // From there on, floats end in eight bits of 0.
    const bool isUsual = (valueA > 0) & (valueA < kBeyond);
    const auto byte = static_cast<int32>(isUsual ? valueA : 0);
    return static_cast<uint8>(valueA >= 2 * kBeyond ? 255 : byte);
  } else {
    const bool isUsual = (valueA >= -kBeyond) & (valueA < kBeyond);
    const auto number = static_cast<int32>(isUsual ? valueA : 0);
    const int32 upTo = valueA >= kBeyond ? 0x7fffffff : number;
    return static_cast<Number>(valueA < -kBeyond ? -0x7fffffff - 1 : upTo);
  }
}

// From 1/65536, and to the limits of a byte.
inline uint8 eim_roundFixed(int32 valueA) {
  return static_cast<uint8>(std::clamp((valueA + 32768) >> 16, 0, 255));
}

// Makes red, green and blue of the brightness of pixels that share a colour.
class eim_Tint {
 public:
  eim_Tint() = default;
  explicit eim_Tint(const ebs_UVByte& uvA) {
    const int32 u = uvA.u - 128;
    const int32 v = uvA.v - 128;
    rE = limitedFrom(74442 * v);
    gE = limitedFrom(-25947 * u - 37899 * v);
    bE = limitedFrom(133770 * u);
  }
  ebs_RGBByte operator()(uint8 yA) const { return {rE[yA], gE[yA], bE[yA]}; }

 private:
  // The limits of a byte for all sums of brightness and what colours add.
  static constexpr int32 kLeast = -262;
  static constexpr auto kLimited = [] {
    std::array<uint8, 262 + 255 + 262> limited{};
    for (int32 i = 0; i < static_cast<int32>(limited.size()); ++i) {
      limited[i] = static_cast<uint8>(std::clamp(i + kLeast, 0, 255));
    }
    return limited;
  }();
  static const uint8* limitedFrom(int32 fixedA) {
    return kLimited.data() - kLeast + ((fixedA + 32768) >> 16);
  }

  const uint8* rE = nullptr;
  const uint8* gE = nullptr;
  const uint8* bE = nullptr;
};

// Makes pixels of other kinds pixels of this one:
//
//   std::transform(bytes.begin(), bytes.end(), floats.begin(),
//                  eim_To<float>());
template <typename Pixel>
struct eim_To {
  template <typename From>
  Pixel operator()(const From& pixelA) const {
    const auto number = eim_number(pixelA);
    if constexpr (std::is_same_v<decltype(number), const float>) {
      return eim_cut<Pixel>(number);
    } else {
      return static_cast<Pixel>(number);
    }
  }
};

template <>
struct eim_To<ebs_AbsPhase> {
  const ebs_AbsPhase& operator()(const ebs_AbsPhase& pixelA) const {
    return pixelA;
  }
  ebs_AbsPhase operator()(const ebs_Complex& pixelA) const {
    return ebs_AbsPhase(pixelA);
  }
  ebs_AbsPhase operator()(float numberA) const {
    return {std::abs(numberA), ebs_Phase()};
  }
};

template <>
struct eim_To<ebs_Complex> {
  const ebs_Complex& operator()(const ebs_Complex& pixelA) const {
    return pixelA;
  }
  ebs_Complex operator()(const ebs_AbsPhase& pixelA) const {
    return ebs_Complex(pixelA);
  }
  ebs_Complex operator()(float numberA) const { return {numberA, 0}; }
};

template <>
struct eim_To<ebs_RGBByte> {
  const ebs_RGBByte& operator()(const ebs_RGBByte& pixelA) const {
    return pixelA;
  }
  ebs_RGBByte operator()(uint8 grayA) const { return {grayA, grayA, grayA}; }
  // From brightness and colour.
  ebs_RGBByte operator()(uint8 yA, const ebs_UVByte& uvA) const {
    return eim_Tint(uvA)(yA);
  }
};

template <>
struct eim_To<ebs_UVByte> {
  const ebs_UVByte& operator()(const ebs_UVByte& pixelA) const {
    return pixelA;
  }
  ebs_UVByte operator()(uint8) const { return {128, 128}; }
  ebs_UVByte operator()(const ebs_RGBByte& pixelA) const {
    const int32 u = -9568 * pixelA.r - 18874 * pixelA.g + 28443 * pixelA.b;
    const int32 v = 40436 * pixelA.r - 33883 * pixelA.g - 6554 * pixelA.b;
    return {eim_roundFixed(u + (128 << 16)), eim_roundFixed(v + (128 << 16))};
  }
};

// Which number of a complex one to take.
enum ebs_CmplConvType : int32 {
  ebs_REAL = 1,
  ebs_IMAGINARY = 2,
  ebs_ABS = 3,
};

inline float eim_part(const ebs_Complex& pixelA, ebs_CmplConvType typeA) {
  if (typeA == ebs_ABS) return pixelA.abs();
  return typeA == ebs_REAL ? pixelA.re : pixelA.im;
}
inline float eim_part(const ebs_AbsPhase& pixelA, ebs_CmplConvType typeA) {
  return typeA == ebs_ABS ? pixelA.abs : eim_part(ebs_Complex(pixelA), typeA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCONVERSION_H_
