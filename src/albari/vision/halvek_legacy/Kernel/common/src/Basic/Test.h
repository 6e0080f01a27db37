#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// The base of checks that run inside the program, as objects that files can
// name. All of them are equal.
class ebs_Test : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_Test)

  ebs_Test();

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  virtual void run() = 0;

  [[gnu::format(printf, 2, 3)]] void printf(const char* formatA, ...) const;

  // For messages; null for none. At first the standard output.
  esm_OutStream* out;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_H_
