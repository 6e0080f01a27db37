#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSTACK_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSTACK_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"

FACE_NAMESPACE_BEGIN

// Working objects of a computation that runs again and again. What was popped
// stays there for the next push of its class:
//
//   ebs_Object& image = stack.push(eim_ByteImage::staticClassId());
//   ...
//   stack.pop();
//
// So a new top holds whatever it held last. Every push needs its pop before the
// stack is destroyed, which warns of leaks.
class ebs_ObjectStack : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_ObjectStack)

  ebs_ObjectStack() = default;
  ebs_ObjectStack(const ebs_ObjectStack&) = default;
  ~ebs_ObjectStack() override;

  ebs_ObjectStack& operator=(const ebs_ObjectStack&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Any two stacks are equal.
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override { arrE.collectivate(); }
  void free() override;

  int32 size() const { return sizeE; }
  ebs_ObjectRef& push();
  ebs_Object& push(const ebs_ClassId& cidA);
  // These raise if there are not so many.
  ebs_ObjectRef& pop();
  void pop(int32 sizeA);

 private:
  ebs_ObjectArr arrE;  // Those on the stack, then the others.
  int32 sizeE = 0;
  // How many of the others a push looks at.
  int32 lookAheadStepsE = 8;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTSTACK_H_
