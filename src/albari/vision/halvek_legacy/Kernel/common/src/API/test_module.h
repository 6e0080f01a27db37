#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_MODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_MODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

// A module that both builds have, for tests: it gives each carrier a confidence
// and approves it from 0.5 on. Files hold no more than its name:
//
//   esa_initLib();
//   const float gain = 0.7f;
//   module.execute("set gain", &gain);
class esa_TestModule : public epi_Module {
 public:
  static const ebs_ClassId& staticClassId();
  const ebs_ClassId& classId() const override { return staticClassId(); }

  ebs_Object& operator=(const ebs_Object& objectA) override;

  bool executes(const ebs_String& commandA) const override;
  // Takes an ebs_FloatObj, and returns the gain.
  ebs_ObjectPtr execute(const ebs_String& commandA,
                        const ebs_ObjectList& argumentsA) override;
  // Takes a float.
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;

  float gain = 1;

 protected:
  void inProcess() override;
};

// Makes the module known, and all that epi_initLib() does.
void esa_initLib();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_TEST_MODULE_H_
