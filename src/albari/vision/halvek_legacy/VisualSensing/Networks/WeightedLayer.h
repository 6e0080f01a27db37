#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_WEIGHTEDLAYER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_WEIGHTEDLAYER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

// Layers that weigh the numbers of a window. Each is told once for floats and
// once for bytes, with the same fields; only the place of the result's exponent
// in files differs, which floats keep for when they become bytes.
//
// "f" is what a layer reads, "r" its result. A bundle is the numbers that one
// place has.

template <typename Image>
struct vin_WeightsOf;
template <>
struct vin_WeightsOf<vin_Image> {
  using Type = vin_ImageArr;
};
template <>
struct vin_WeightsOf<vin_Int8Image> {
  using Type = vin_Int8ImageArr;
};

template <typename Self, typename Net>
class vin_TmplWeightedLayer : public ebs_TmplRecord<Self, Net> {
 public:
  using Image = typename Net::Image;
  using Sum = typename Image::Sum;

  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};

  const vin_ImageSize& fArea() const override { return fAreaE; }
  const vin_ImageSize& rArea() const override { return rAreaE; }
  void free() override { weightImageArr.free(); }

  vin_ImageSize fAreaE;
  vin_ImageSize rAreaE;
  typename vin_WeightsOf<Image>::Type weightImageArr;
  int32 rExp = -6;

 protected:
  static constexpr bool kIsInt8 = std::is_same_v<Image, vin_Int8Image>;

  // Raises unless there are so many maps of that size.
  void requireWeights(int64 countA, int64 widthA, int64 heightA) const;
  // What the sums for a map of weights become. The exponent of the result has
  // to be set before.
  void store(Sum sumA, const Image& fImgA, const Image& weightsA,
             typename Image::value_type& resultA) const;
};

// Weighs windows at regular places, with one map of weights for each number
// that a place of the result has.
template <typename Self, typename Net>
class vin_TmplConvLayer : public vin_TmplWeightedLayer<Self, Net> {
  using Layer = vin_TmplWeightedLayer<Self, Net>;

 public:
  using typename Layer::Image;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    if (Layer::kIsInt8) visitA("r exp =            ", selfA.rExp);
    visitA("f bundle =         ", selfA.fBundle);
    visitA("r bundle =         ", selfA.rBundle);
    visitA("kernel size =      ", selfA.kernelSize);
    visitA("kernel spacing =   ", selfA.kernelSpacing);
    visitA("f area =           ", selfA.fAreaE);
    visitA("step =             ", selfA.step);
    visitA("r size =           ", selfA.rSize);
    visitA("r area =           ", selfA.rAreaE);
    visitA("weight image arr = ", selfA.weightImageArr);
    if (!Layer::kIsInt8) visitA("r exp =            ", selfA.rExp);
  }

  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

  int32 fBundle = 0;
  int32 rBundle = 0;
  // All in places, not in numbers.
  vin_ImageSize kernelSize;
  ets_Int2DVec kernelSpacing{1, 1};
  ets_Int2DVec step{1, 1};
  vin_ImageSize rSize;
};

// The same, of which only the largest of several neighbours is kept.
template <typename Self, typename Net>
class vin_TmplConvPoolLayer : public vin_TmplWeightedLayer<Self, Net> {
  using Layer = vin_TmplWeightedLayer<Self, Net>;

 public:
  using typename Layer::Image;
  using typename Layer::Sum;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    if (Layer::kIsInt8) visitA("r exp =            ", selfA.rExp);
    visitA("f bundle =         ", selfA.fBundle);
    visitA("r bundle =         ", selfA.rBundle);
    visitA("kernel size =      ", selfA.kernelSize);
    visitA("f area =           ", selfA.fAreaE);
    visitA("conv step =        ", selfA.convStep);
    visitA("pool size =        ", selfA.poolSize);
    visitA("pool steps =       ", selfA.poolSteps);
    visitA("r area =           ", selfA.rAreaE);
    visitA("weight image arr = ", selfA.weightImageArr);
    if (!Layer::kIsInt8) visitA("r exp =            ", selfA.rExp);
  }

  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

  int32 fBundle = 0;
  int32 rBundle = 0;
  vin_ImageSize kernelSize;
  // Numbers to the right and rows down. Neighbours that are pooled lie one row
  // apart, whatever the step is.
  ets_Int2DVec convStep = Layer::kIsInt8 ? ets_Int2DVec() : ets_Int2DVec(1, 1);
  vin_ImageSize poolSize;   // How many neighbours.
  vin_ImageSize poolSteps;  // Places of the result.
};

// Weighs the whole window, with a map of weights for each number of the result.
template <typename Self, typename Net>
class vin_TmplFullLayer : public vin_TmplWeightedLayer<Self, Net> {
  using Layer = vin_TmplWeightedLayer<Self, Net>;

 public:
  using typename Layer::Image;
  using typename Layer::Sum;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    if (Layer::kIsInt8) visitA("r exp =            ", selfA.rExp);
    visitA("f area =           ", selfA.fAreaE);
    visitA("r area =           ", selfA.rAreaE);
    visitA("weight image arr = ", selfA.weightImageArr);
    if constexpr (!Layer::kIsInt8) {
      visitA("grad image arr =   ", selfA.gradImageArr);
      visitA("r exp =            ", selfA.rExp);
    }
  }

  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;
};

class vin_BundledConvInt8Layer
    : public vin_TmplConvLayer<vin_BundledConvInt8Layer, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_BundledConvInt8Layer)
};

class vin_BundledConvPoolInt8Layer
    : public vin_TmplConvPoolLayer<vin_BundledConvPoolInt8Layer, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_BundledConvPoolInt8Layer)
};

class vin_FullInt8Layer
    : public vin_TmplFullLayer<vin_FullInt8Layer, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_FullInt8Layer)
};

// What float layers with weights tell about them.
template <typename Base>
class vin_TmplFloatWeights : public Base {
 public:
  float minParam() const override { return this->weightImageArr.min(); }
  float maxParam() const override { return this->weightImageArr.max(); }
  bool hasNaN() const override { return this->weightImageArr.hasNaN(); }
};

class vin_BundledConvLayer
    : public vin_TmplFloatWeights<
          vin_TmplConvLayer<vin_BundledConvLayer, vin_Net>> {
 public:
  FACE_CLASS_ID(vin_BundledConvLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_BundledConvPoolFwdLayer
    : public vin_TmplFloatWeights<
          vin_TmplConvPoolLayer<vin_BundledConvPoolFwdLayer, vin_Net>> {
 public:
  FACE_CLASS_ID(vin_BundledConvPoolFwdLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_FullLayer
    : public vin_TmplFloatWeights<vin_TmplFullLayer<vin_FullLayer, vin_Net>> {
 public:
  FACE_CLASS_ID(vin_FullLayer)
  void free() override { gradImageArr.free(); }
  ebs_ObjectRef convertToInt8() const override;

  vin_ImageArr gradImageArr;  // From training. Only files hold it.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_WEIGHTEDLAYER_H_
