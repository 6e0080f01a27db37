#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETSTACK_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETSTACK_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

// Networks one after the other as one. Self is the class derived from this one.
template <typename Self, typename Net>
class vin_TmplNetStack : public ebs_TmplRecord<Self, Net> {
 public:
  using Image = typename Net::Image;

  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("layer arr = ", selfA.layerArrE);
  }
  // Raises unless all are networks for the same maps. Then there are none.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { layerArrE.free(); }
  void append(const Net& netA) { layerArrE.append().set(netA); }

  int32 size() const { return layerArrE.size(); }
  const Net& layer(int32 indexA) const {
    return static_cast<const Net&>(*layerArrE[indexA].ptr);
  }

  // Those of the first and the last layer. Raise without any.
  const vin_ImageSize& fArea() const override;
  const vin_ImageSize& rArea() const override;
  void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
              const Image& fImgA, Image& rImgA,
              ebs_ObjectStack& stackA) const override;

 protected:
  ebs_ObjectArr layerArrE;
};

class vin_Int8NetStack
    : public vin_TmplNetStack<vin_Int8NetStack, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_Int8NetStack)
};

// Old text has the layers alone between the braces.
class vin_NetStack : public vin_TmplNetStack<vin_NetStack, vin_Net> {
 public:
  FACE_CLASS_ID(vin_NetStack)

  float minParam() const override;
  float maxParam() const override;
  bool hasNaN() const override;
  ebs_ObjectRef convertToInt8() const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NETSTACK_H_
