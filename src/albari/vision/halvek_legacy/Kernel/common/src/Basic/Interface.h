#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTERFACE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTERFACE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// The base of classes that only say what others do. They hold nothing: each
// takes any object of its family, and equals it.
//
//   class egp_GraphMetric : public ebs_TmplInterface<egp_GraphMetric> {
template <typename Self, typename Base = ebs_Object>
class ebs_TmplInterface : public Base {
 public:
  ebs_Object& operator=(const ebs_Object& objectA) override {
    ebs_convert<Self>(objectA);
    return *this;
  }
  bool operator==(const ebs_Object& objectA) const override {
    return ebs_cast<Self>(objectA) != nullptr;
  }

 protected:
  ebs_TmplInterface() = default;
  ebs_TmplInterface(const ebs_TmplInterface&) = default;
  ebs_TmplInterface& operator=(const ebs_TmplInterface&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INTERFACE_H_
