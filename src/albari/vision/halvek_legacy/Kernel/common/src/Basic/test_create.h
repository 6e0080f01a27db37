#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_CREATE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_CREATE_H_

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

// Has a library create its classes, from one number to another, and clones and
// stores each object. Returns the names of those that it creates, with a blank
// after each.
inline std::string createdClasses(ebs_Object* (*createA)(uint32), uint32 firstA,
                                  uint32 lastA) {
  std::string created;
  for (uint32 number = firstA; number <= lastA; ++number) {
    SCOPED_TRACE(number);
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(createA(number)); });
    if (!ptr) {
      EXPECT_THAT(error, testing::HasSubstr("is disabled or not implemented"));
      continue;
    }
    created += ptr->classId().name + std::string(" ");
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_EQ(*ptr->clone(), *ptr);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Through a reference, which finds the class in the data.
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_EQ(*ref.object(), *ptr);
    }
  }
  return created;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_TEST_CREATE_H_
