#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_OBJECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_OBJECT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Lets references hold copies of objects whose class only a test knows. Files
// cannot hold them.
template <typename Self, typename Base>
class TestObject : public Base {
 public:
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr ptr;
    ptr.adopt(new Self(static_cast<const Self&>(*this)));
    return ptr;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_OBJECT_H_
