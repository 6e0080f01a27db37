/*
 * Computes the layers that have no weight images: the largest of a pool, bundles scaled to unit
 * length, and functions applied number by number, some with a bias added first. One template
 * serves floats and bytes, where a byte stands for its value times two to the power of the map's
 * exponent. So the byte branches also set the exponent of the result. Each fwdMap checks its
 * windows before it reads or writes, as the loops below use plain pointers. Conversion to bytes
 * builds a twin layer with the same sizes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

namespace {

// Puts into each place the largest of so many numbers from there on, each a
// step behind the last. The places at the end, which have fewer, hold anything.
template <typename Number>
void takeLargest(int32 windowA, int64 stepA, Number* beginA, Number* endA) {
  // The stretch that a place has seen doubles until the window is full, so large windows need few
  // rounds. For a window of 5, seen goes 1, 2, 4, 5; the last round looks only 1 ahead, as 4 would
  // reach beyond the window.
  for (int32 seen = 1; seen < windowA;) {
    // Each round adds what the place ahead has seen.
    const int32 ahead = std::min(seen, windowA - seen);
    const int64 distance = ahead * stepA;
    // Goes upwards, so that to[distance] still holds its value from the round before. Otherwise a
    // place would see more than its window.
    for (Number* to = beginA; to < endA - distance; ++to) {
      *to = std::max(*to, to[distance]);
    }
    seen += ahead;
  }
}

// The ground is added to the square of the length, and a positive one keeps a bundle of zeros from
// a division by zero. With ground 0, (3, 4) has length 5 and becomes (0.6, 0.8). The unnamed
// exponent only makes both versions callable alike.
void normalize(const float* fromA, int32 countA, float groundA, int32,
               float* toA) {
  const float length =
      std::sqrt(ebs_dotProduct(fromA, fromA, countA) + groundA);
  const float scale = 1 / length;
  std::transform(fromA, fromA + countA, toA,
                 [scale](float valueA) { return scale * valueA; });
}

// Trained networks expect the factor as an integer, in 1 / 65536.
void normalize(const int8* fromA, int32 countA, float groundA, int32 expA,
               int8* toA) {
  // Beyond, no number changes, nor does the sum below overflow.
  const int32 exp = std::clamp(expA, -1000, 1000);
  const float square = static_cast<float>(ebs_dotProduct(fromA, fromA, countA));
  // The exponent counts twice because the numbers are squared.
  const float length = std::sqrt(groundA + std::ldexp(1.0f, 2 * exp) * square);
  // Of the power 23, 16 is for the shift below and 7 for the exponent -7 of the result. For bytes
  // (60, 80) with exponent -7 and ground 0 the length is 100 / 128 = 0.78125 and the factor 65536
  // / 0.78125, rounded to 83886.
  const int64 factor =
      ebs_roundToInt32(double{std::ldexp(1.0f, 23 + exp) / length});
  std::transform(fromA, fromA + countA, toA, [factor](int8 valueA) {
    // Adding 32768, half of 65536, makes the shift round to the nearest. In the example 60 becomes
    // 77, which stands for 77 / 128, close to 0.6. The factor is int64 so that the product does
    // not overflow.
    return vin_saturate((valueA * factor + 32768) >> 16);
  });
}

}  // namespace

template <typename Self, typename Net>
void vin_TmplMaxPoolLayer<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                             const vin_Offset& rOffA,
                                             const Image& fImgA, Image& rImgA,
                                             ebs_ObjectStack& stackA) const {
  // Has to come first, for the products below rely on these limits.
  vin_requireSizes(
      {fBundle, poolArea.w, poolArea.h, step.x, step.y, steps.w, steps.h},
      *this);
  // Nothing to write or nothing to choose from; the result stays as it was.
  if (fBundle == 0 || steps.w == 0 || steps.h == 0 || poolArea.w == 0 ||
      poolArea.h == 0) {
    return;
  }
  // The last pool begins steps - 1 steps in and needs its full width from there. With 3 steps of
  // 2, a pool of 2 and bundles of 2 this is (2 * 2 + 2) * 2 = 12 numbers.
  const int64 width = (int64{steps.w - 1} * step.x + poolArea.w) * fBundle;
  const int64 height = int64{steps.h - 1} * step.y + poolArea.h;
  vin_requireInside(fImgA, fOffA, width, height);
  vin_requireInside(rImgA, rOffA, int64{steps.w} * fBundle, steps.h);
  // The largest number is one of the input, so its exponent holds for the result too.
  if constexpr (std::is_same_v<Image, vin_Int8Image>) rImgA.exp = fImgA.exp;
  // Of each row, then of each column.
  const vin_Borrowed<Image> largest(stackA);
  // Works on a copy, as the input is const and the search overwrites its numbers.
  largest->size(static_cast<int32>(width), static_cast<int32>(height));
  for (int32 y = 0; y < height; ++y) {
    auto* const row = largest->row(y);
    std::copy_n(fImgA.row(fOffA.y + y) + fOffA.x, width, row);
    // A step of one bundle compares each number only with those at the same place in other
    // bundles.
    takeLargest(poolArea.w, fBundle, row, row + width);
  }
  // Takes the whole map as one run in which the number below is one width further on. This needs
  // rows that follow each other without a gap.
  takeLargest(poolArea.h, width, largest->begin(), largest->end());
  for (int32 y = 0; y < steps.h; ++y) {
    for (int32 x = 0; x < steps.w; ++x) {
      // Each pool's result stands at its upper left corner. These corners lie far enough from the
      // right and lower edge to have seen a full window, so the unfinished places there are never
      // copied.
      std::copy_n(largest->row(y * step.y) + x * step.x * fBundle, fBundle,
                  rImgA.row(rOffA.y + y) + rOffA.x + x * fBundle);
    }
  }
}

template <typename Self, typename Net>
void vin_TmplNormLayer<Self, Net>::fwdMap(const vin_Offset& fOffA,
                                          const vin_Offset& rOffA,
                                          const Image& fImgA, Image& rImgA,
                                          ebs_ObjectStack&) const {
  vin_requireSizes({fBundle, xBundles, rAreaE.h}, *this);
  const int64 width = int64{xBundles} * fBundle;
  vin_requireInside(fImgA, fOffA, width, rAreaE.h);
  vin_requireInside(rImgA, rOffA, width, rAreaE.h);
  int32 exp = 0;
  if constexpr (std::is_same_v<Image, vin_Int8Image>) {
    // Taken before the result gets its own exponent, so it holds even if both are the same map.
    exp = fImgA.exp;
    // Scaled numbers lie between -1 and 1, which bytes in steps of 1 / 128 just cover.
    rImgA.exp = -7;
  }
  for (int32 y = 0; y < rAreaE.h; ++y) {
    const auto* from = fImgA.row(fOffA.y + y) + fOffA.x;
    auto* to = rImgA.row(rOffA.y + y) + rOffA.x;
    for (int32 x = 0; x < xBundles; ++x, from += fBundle, to += fBundle) {
      normalize(from, fBundle, ground, exp, to);
    }
  }
}

template <typename Self, typename Net, typename Function>
void vin_TmplActLayer<Self, Net, Function>::fwdMap(const vin_Offset& fOffA,
                                                   const vin_Offset& rOffA,
                                                   const Image& fImgA,
                                                   Image& rImgA,
                                                   ebs_ObjectStack&) const {
  // The layer changes no size, so rAreaE measures both windows.
  vin_requireInside(fImgA, fOffA, rAreaE.w, rAreaE.h);
  vin_requireInside(rImgA, rOffA, rAreaE.w, rAreaE.h);
  const auto mapRows = [&](const auto& functionA) {
    for (int32 y = 0; y < rAreaE.h; ++y) {
      const auto* const from = fImgA.row(fOffA.y + y) + fOffA.x;
      std::transform(from, from + rAreaE.w, rImgA.row(rOffA.y + y) + rOffA.x,
                     functionA);
    }
  };
  if constexpr (std::is_same_v<Image, vin_Int8Image>) {
    // Read before rImgA.exp is set, in case both are the same map.
    const int32 exp = fImgA.exp;
    rImgA.exp = Function::resultExp(exp);
    mapRows([exp](int8 valueA) { return Function::ofInt8(valueA, exp); });
  } else {
    mapRows(&Function::of);
  }
}

template <typename Self, typename Net, typename Function>
void vin_TmplBiasedActLayer<Self, Net, Function>::fwdMap(
    const vin_Offset& fOffA, const vin_Offset& rOffA, const Image& fImgA,
    Image& rImgA, ebs_ObjectStack&) const {
  const vin_ImageSize& area = this->rAreaE;
  vin_requireInside(fImgA, fOffA, area.w, area.h);
  vin_requireInside(rImgA, rOffA, area.w, area.h);
  // The bias is a map with a size of its own, which may differ from the layer's. A larger one
  // passes, and only its upper left part is used.
  vin_requireInside(bias, {}, area.w, area.h);
  if constexpr (std::is_same_v<Image, vin_Int8Image>) {
    rImgA.exp = Function::resultExp(fImgA.exp);
  }
  for (int32 y = 0; y < area.h; ++y) {
    for (int32 x = 0; x < area.w; ++x) {
      const auto value = fImgA.pixel(fOffA.x + x, fOffA.y + y);
      auto& result = rImgA.pixel(rOffA.x + x, rOffA.y + y);
      if constexpr (std::is_same_v<Image, vin_Int8Image>) {
        // Bias and input can have different exponents, so both become real numbers before they are
        // added. A bias of 64 with exponent -7 and a value of 32 with exponent -6 are 0.5 each,
        // and the hyperbolic tangent of 1 times 128 is about 97.
        result = Function::ofInt8(std::ldexp(bias.pixel(x, y), bias.exp) +
                                  std::ldexp(value, fImgA.exp));
      } else {
        result = Function::of(value + bias.pixel(x, y));
      }
    }
  }
}

template <typename Base>
bool vin_TmplFloatBias<Base>::hasNaN() const {
  return std::any_of(this->bias.begin(), this->bias.end(),
                     [](float valueA) { return std::isnan(valueA); });
}

// The templates are defined in this file, so each layer class needs its line here. The Fermi layer
// has one for floats only.
template class vin_TmplMaxPoolLayer<vin_BundledMaxPoolLayer, vin_Net>;
template class vin_TmplMaxPoolLayer<vin_BundledMaxPoolInt8Layer, vin_Int8Net>;
template class vin_TmplNormLayer<vin_BundledNormLayer, vin_Net>;
template class vin_TmplNormLayer<vin_BundledNormInt8Layer, vin_Int8Net>;
template class vin_TmplActLayer<vin_TanhLayer, vin_Net, vin_Tanh>;
template class vin_TmplActLayer<vin_TanhInt8Layer, vin_Int8Net, vin_Tanh>;
template class vin_TmplActLayer<vin_ClinActLayer, vin_Net, vin_Clin>;
template class vin_TmplActLayer<vin_ClinActInt8Layer, vin_Int8Net, vin_Clin>;
template class vin_TmplActLayer<vin_RlinActLayer, vin_Net, vin_Rlin>;
template class vin_TmplActLayer<vin_RlinActInt8Layer, vin_Int8Net, vin_Rlin>;
template class vin_TmplBiasedActLayer<vin_BiasedTanhLayer, vin_Net, vin_Tanh>;
template class vin_TmplBiasedActLayer<vin_BiasedTanhInt8Layer, vin_Int8Net,
                                      vin_Tanh>;
template class vin_TmplBiasedActLayer<vin_BiasedFermiLayer, vin_Net, vin_Fermi>;
template class vin_TmplFloatBias<
    vin_TmplBiasedActLayer<vin_BiasedTanhLayer, vin_Net, vin_Tanh>>;
template class vin_TmplFloatBias<
    vin_TmplBiasedActLayer<vin_BiasedFermiLayer, vin_Net, vin_Fermi>>;

float vin_Tanh::of(float valueA) {
  return static_cast<float>(std::tanh(double{valueA}));
}

int8 vin_Tanh::ofInt8(double valueA) {
  // The product can reach 128, one more than a byte holds, hence the saturation. 0.5 gives about
  // 59.
  return vin_saturate(128 * std::tanh(valueA));
}

int8 vin_Tanh::ofInt8(int8 valueA, int32 expA) {
  return ofInt8(std::ldexp(valueA, expA));
}

float vin_Fermi::of(float valueA) { return ert_fermi(valueA); }

float vin_Clin::of(float valueA) {
  if (valueA > 1) return 1;
  return valueA < -1 ? -1 : valueA;  // Not-a-number stays.
}

int8 vin_Clin::ofInt8(int8 valueA, int32 expA) {
  if (expA > 0) return 0;  // Not even 1 can be written so.
  // This is 1 in the units of the input: with exponent -5 it is 32, so 50 becomes 32. From
  // exponent -7 downwards no byte is beyond it. The limit of 30 keeps the shift in range for very
  // small exponents and changes no result.
  const int64 one = int64{1} << std::min(-int64{expA}, int64{30});
  return vin_saturate(std::clamp<int64>(valueA, -one, one));
}

ebs_ObjectRef vin_BundledMaxPoolLayer::convertToInt8() const {
  // Pooling has no weights, so the twin needs only the same sizes. A field added to the layer has
  // to be copied here as well.
  vin_BundledMaxPoolInt8Layer twin;
  twin.fBundle = fBundle;
  twin.fAreaE = fAreaE;
  twin.poolArea = poolArea;
  twin.step = step;
  twin.rAreaE = rAreaE;
  twin.steps = steps;
  return ebs_ObjectRef(twin);
}

ebs_ObjectRef vin_BundledNormLayer::convertToInt8() const {
  vin_BundledNormInt8Layer twin;
  twin.rAreaE = rAreaE;
  twin.fBundle = fBundle;
  // Stays a float, since the byte version also computes the length in floats.
  twin.ground = ground;
  twin.xBundles = xBundles;
  return ebs_ObjectRef(twin);
}

namespace {

template <typename Twin>
Twin withArea(const vin_ImageSize& areaA) {
  Twin twin;
  twin.rAreaE = areaA;
  return twin;
}

}  // namespace

ebs_ObjectRef vin_TanhLayer::convertToInt8() const {
  return ebs_ObjectRef(withArea<vin_TanhInt8Layer>(rAreaE));
}

ebs_ObjectRef vin_ClinActLayer::convertToInt8() const {
  return ebs_ObjectRef(withArea<vin_ClinActInt8Layer>(rAreaE));
}

ebs_ObjectRef vin_RlinActLayer::convertToInt8() const {
  return ebs_ObjectRef(withArea<vin_RlinActInt8Layer>(rAreaE));
}

ebs_ObjectRef vin_BiasedTanhLayer::convertToInt8() const {
  auto twin = withArea<vin_BiasedTanhInt8Layer>(rAreaE);
  // The only numbers of this layer that have to become bytes.
  twin.bias.import(bias);
  return ebs_ObjectRef(twin);
}

FACE_NAMESPACE_END
