#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NET_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NET_H_

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectStack.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Image.h"

FACE_NAMESPACE_BEGIN

// A working object from a stack, for as long as this one lives.
template <typename T>
class vin_Borrowed {
 public:
  explicit vin_Borrowed(ebs_ObjectStack& stackA)
      : stackE(stackA),
        objectE(static_cast<T&>(stackA.push(T::staticClassId()))) {}
  ~vin_Borrowed() { stackE.pop(); }
  vin_Borrowed(const vin_Borrowed&) = delete;
  vin_Borrowed& operator=(const vin_Borrowed&) = delete;

  T& operator*() const { return objectE; }
  T* operator->() const { return &objectE; }

 private:
  ebs_ObjectStack& stackE;
  T& objectE;
};

// The interface of networks, and of their layers, for one kind of map. A
// network makes a window of one map from a window of another. Windows that do
// not fit raise, as do weights that do not fit the layer.
template <typename Self, typename Base, typename ImageType>
class vin_TmplNet : public ebs_TmplInterface<Self, Base> {
 public:
  using Image = ImageType;

  // The sizes of both windows.
  virtual const vin_ImageSize& fArea() const = 0;
  virtual const vin_ImageSize& rArea() const = 0;
  // At these offsets. The result needs its size before; bytes get the exponent
  // that they have then. Working memory comes from the stack.
  virtual void fwdMap(const vin_Offset& fOffA, const vin_Offset& rOffA,
                      const Image& fImgA, Image& rImgA,
                      ebs_ObjectStack& stackA) const = 0;
  // From the upper left corner into a map of its own.
  void fwd(const Image& fImgA, Image& rImgA, ebs_ObjectStack& stackA) const {
    rImgA.init(rArea(), 0);
    fwdMap({}, {}, fImgA, rImgA, stackA);
  }
  // The first number of the result.
  float activity(const Image& fImgA) const;
};

class vin_Net : public vin_TmplNet<vin_Net, ets_VectorMap, vin_Image> {
 public:
  FACE_CLASS_ID(vin_Net)

  // With vectors in place of maps, row by row.
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
  using ets_VectorMap::map;

  // Of the weights; 0 without any.
  virtual float minParam() const { return 0; }
  virtual float maxParam() const { return 0; }
  virtual bool hasNaN() const { return false; }
  // The same network for bytes. Raises if there is none.
  virtual ebs_ObjectRef convertToInt8() const;
};

class vin_Int8Net : public vin_TmplNet<vin_Int8Net, ebs_Object, vin_Int8Image> {
 public:
  FACE_CLASS_ID(vin_Int8Net)
};

// Raises unless these can be sizes and steps, of which no product of three
// overflows.
void vin_requireSizes(std::initializer_list<int64> numbersA,
                      const ebs_Object& layerA);
// Raises unless the window lies inside the map. The error tells whether it is
// one of places with steps between them.
template <typename Image>
void vin_requireInside(const Image& imageA, const vin_Offset& offsetA,
                       int64 widthA, int64 heightA, bool hasStepsA = false);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_NET_H_
