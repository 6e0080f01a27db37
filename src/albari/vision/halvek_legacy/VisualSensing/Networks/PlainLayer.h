/*
 * Declares network layers that take maxima, divide by a length, or map number by number, the last
 * with or without a bias. Templates hold the fields, their list for visitors and the forward pass;
 * the concrete classes at the end only pick a net, and so floats or bytes, and a function, and
 * pass themselves as Self down to the record base. fArea and rArea tell the size that a layer
 * takes and the one that it gives, and fwdMap goes from one to the other. The float classes also
 * declare convertToInt8, except for vin_BiasedFermiLayer.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_PLAINLAYER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_PLAINLAYER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

// Layers without weights, and those that only add a bias. Each is told once for
// floats and once for bytes, see WeightedLayer.h.

// The largest of several neighbours, for each number of a place.
template <typename Self, typename Net>
class vin_TmplMaxPoolLayer : public ebs_TmplRecord<Self, Net> {
 public:
  using Image = typename Net::Image;

  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  // Other is deduced with its const, so one list serves visitors that read a layer and those that
  // fill it.
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("f bundle =  ", selfA.fBundle);
    visitA("f area =    ", selfA.fAreaE);
    visitA("pool area = ", selfA.poolArea);
    visitA("step =      ", selfA.step);
    visitA("r area =    ", selfA.rAreaE);
    visitA("steps =     ", selfA.steps);
  }

  // Pooling alone keeps two areas here; the other templates give back the size that they take.
  const vin_ImageSize& fArea() const override { return fAreaE; }
  const vin_ImageSize& rArea() const override { return rAreaE; }
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

  vin_ImageSize fAreaE;
  vin_ImageSize rAreaE;
  int32 fBundle = 0;
  vin_ImageSize poolArea;  // All in places.
  ets_Int2DVec step;
  vin_ImageSize steps;
};

// Divides the numbers of a place by their length.
template <typename Self, typename Net>
class vin_TmplNormLayer : public ebs_TmplRecord<Self, Net> {
 public:
  using Image = typename Net::Image;

  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("r area =    ", selfA.rAreaE);
    visitA("f bundle =  ", selfA.fBundle);
    visitA("ground =    ", selfA.ground);
    visitA("x bundles = ", selfA.xBundles);
  }

  const vin_ImageSize& fArea() const override { return rAreaE; }
  const vin_ImageSize& rArea() const override { return rAreaE; }
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

  vin_ImageSize rAreaE;
  int32 fBundle = 0;
  // Above 0, it keeps the sum positive even where all numbers of a place are 0. For 3 and 4 the
  // sum is 25.01, so it matters only where numbers are small.
  float ground = 0.01f;  // Added to the square of the length.
  int32 xBundles = 0;    // Places in a row.
};

// Maps each number by a function, such as vin_Tanh below.
template <typename Self, typename Net, typename Function>
class vin_TmplActLayer : public ebs_TmplRecord<Self, Net> {
 public:
  using Image = typename Net::Image;

  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("r area = ", selfA.rAreaE);
  }

  const vin_ImageSize& fArea() const override { return rAreaE; }
  const vin_ImageSize& rArea() const override { return rAreaE; }
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

  vin_ImageSize rAreaE;
};

// The same after a bias of its own for each number.
template <typename Self, typename Net, typename Function>
class vin_TmplBiasedActLayer : public vin_TmplActLayer<Self, Net, Function> {
 public:
  using Image = typename Net::Image;

  // Hides the list of the base class, which is not called from here. So the area is named again,
  // and a field added to the base has to be added here too.
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("r area = ", selfA.rAreaE);
    visitA("bias =   ", selfA.bias);
  }

  // The order matters: with vin_Rlin, -1 and a bias of 2 give 1, while the function first and the
  // bias after it would give 2.
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;
  // Only the bias goes. The area stays, so fArea and rArea still answer afterwards.
  void free() override { bias.free(); }

  // Has the image type of the net, so a bias of bytes comes with an exponent of its own.
  Image bias;
};

// What float layers with a bias tell about it.
template <typename Base>
class vin_TmplFloatBias : public Base {
 public:
  // Base depends on the template argument, so bias is found only through this->.
  float minParam() const override { return this->bias.min(); }
  float maxParam() const override { return this->bias.max(); }
  // Comparisons with NaN are false, so the smallest and the largest number need not reveal one.
  bool hasNaN() const override;
};

// The functions: of floats, and of bytes with their exponent.

struct vin_Tanh {
  static float of(float valueA);
  static int8 ofInt8(double valueA);  // With the exponent below.
  // A byte stands for valueA times 2 to the power of expA: 64 is 0.5 with -7, but 2 with -5.
  static int8 ofInt8(int8 valueA, int32 expA);
  // Results lie between -1 and 1 for any input, so its exponent is ignored. With -7, bytes reach
  // from -1 to 127/128; 1 itself would be 128, which does not fit.
  static int32 resultExp(int32) { return -7; }
};

// The logistic function, of floats only.
struct vin_Fermi {
  static float of(float valueA);
};

// Stops at 1 and -1.
struct vin_Clin {
  static float of(float valueA);
  // The exponent is kept, so the byte for 1 depends on it: 32 with -5. With -7 it would be 128,
  // more than int8 holds, so no byte is beyond the limits there.
  static int8 ofInt8(int8 valueA, int32 expA);
  static int32 resultExp(int32 expA) { return expA; }
};

// Stops at 0.
struct vin_Rlin {
  // NaN is not below 0, so it is passed on.
  static float of(float valueA) { return valueA < 0 ? 0 : valueA; }
  // The exponent only scales by a positive factor and cannot change the sign, so it is not needed.
  static int8 ofInt8(int8 valueA, int32) {
    return valueA < 0 ? int8{0} : valueA;
  }
  static int32 resultExp(int32 expA) { return expA; }
};

class vin_BundledMaxPoolInt8Layer
    : public vin_TmplMaxPoolLayer<vin_BundledMaxPoolInt8Layer, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_BundledMaxPoolInt8Layer)
};

class vin_BundledMaxPoolLayer
    : public vin_TmplMaxPoolLayer<vin_BundledMaxPoolLayer, vin_Net> {
 public:
  FACE_CLASS_ID(vin_BundledMaxPoolLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_BundledNormInt8Layer
    : public vin_TmplNormLayer<vin_BundledNormInt8Layer, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_BundledNormInt8Layer)
};

class vin_BundledNormLayer
    : public vin_TmplNormLayer<vin_BundledNormLayer, vin_Net> {
 public:
  FACE_CLASS_ID(vin_BundledNormLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_TanhInt8Layer
    : public vin_TmplActLayer<vin_TanhInt8Layer, vin_Int8Net, vin_Tanh> {
 public:
  FACE_CLASS_ID(vin_TanhInt8Layer)
};

class vin_TanhLayer
    : public vin_TmplActLayer<vin_TanhLayer, vin_Net, vin_Tanh> {
 public:
  FACE_CLASS_ID(vin_TanhLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_ClinActInt8Layer
    : public vin_TmplActLayer<vin_ClinActInt8Layer, vin_Int8Net, vin_Clin> {
 public:
  FACE_CLASS_ID(vin_ClinActInt8Layer)
};

class vin_ClinActLayer
    : public vin_TmplActLayer<vin_ClinActLayer, vin_Net, vin_Clin> {
 public:
  FACE_CLASS_ID(vin_ClinActLayer)
  ebs_ObjectRef convertToInt8() const override;
};

class vin_RlinActInt8Layer
    : public vin_TmplActLayer<vin_RlinActInt8Layer, vin_Int8Net, vin_Rlin> {
 public:
  FACE_CLASS_ID(vin_RlinActInt8Layer)
};

class vin_RlinActLayer
    : public vin_TmplActLayer<vin_RlinActLayer, vin_Net, vin_Rlin> {
 public:
  FACE_CLASS_ID(vin_RlinActLayer)
  ebs_ObjectRef convertToInt8() const override;
};

// Leaves out vin_TmplFloatBias, so minParam, maxParam and hasNaN stay as the bases have them.
class vin_BiasedTanhInt8Layer
    : public vin_TmplBiasedActLayer<vin_BiasedTanhInt8Layer, vin_Int8Net,
                                    vin_Tanh> {
 public:
  FACE_CLASS_ID(vin_BiasedTanhInt8Layer)
};

// vin_TmplFloatBias has to be the outer template, since it reads the bias that the inner one
// declares.
class vin_BiasedTanhLayer
    : public vin_TmplFloatBias<
          vin_TmplBiasedActLayer<vin_BiasedTanhLayer, vin_Net, vin_Tanh>> {
 public:
  FACE_CLASS_ID(vin_BiasedTanhLayer)
  ebs_ObjectRef convertToInt8() const override;
};

// Has no form for bytes.
class vin_BiasedFermiLayer
    : public vin_TmplFloatBias<
          vin_TmplBiasedActLayer<vin_BiasedFermiLayer, vin_Net, vin_Fermi>> {
 public:
  // vin_Fermi has neither ofInt8 nor resultExp to build a byte layer on.
  FACE_CLASS_ID(vin_BiasedFermiLayer)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_PLAINLAYER_H_
