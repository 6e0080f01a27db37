#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARROBJ_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARROBJ_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// What the arrays of values have in common as objects; Self is the class
// derived from this one. They hold no more than their elements, and read and
// write no version.
template <typename Self, typename Type>
class ebs_TmplArrObj : public ert_TmplArr<Type>, public ebs_Object {
 public:
  ebs_Object& operator=(const ebs_Object& objectA) override {
    return static_cast<Self&>(*this) = ebs_convert<Self>(objectA);
  }
  esm_OutStream& write(esm_OutStream& outA) const override {
    return ebs_writeArr(ebs_Object::write(outA), *this);
  }
  esm_InStream& read(esm_InStream& inA) override {
    return ebs_readArr(ebs_Object::read(inA), *this);
  }
  void free() override { this->clear(); }

 protected:
  // Takes over the elements of another array, each converted.
  template <typename Other, typename Convert>
  void convertFrom(const ert_TmplArr<Other>& arrA, const Convert& convert) {
    this->size(arrA.size(), false);
    std::transform(arrA.begin(), arrA.end(), this->begin(), convert);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TMPLARROBJ_H_
