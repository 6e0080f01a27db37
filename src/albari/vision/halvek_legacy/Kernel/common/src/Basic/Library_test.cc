/*
 * Starts the libraries from several threads at once, then tries a range of class numbers and sends
 * each object that can be created through both stream forms. The first test has to meet libraries
 * that are not initialised yet, which is why the order matters.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"

#include <gmock/gmock.h>

#include <thread>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Trackers start on threads of their own, each with the libraries that it
// needs. Has to run first.
TEST(LibraryTest, AnyThreadMayInitialise) {
  std::vector<std::thread> threads;
  for (int32 i = 0; i < 8; ++i) {
    threads.emplace_back([i] {
      // Four threads take each way, and both ways meet in ebs_initLib().
      i % 2 == 0 ? ebs_initLib() : vbs_initLib();
      EXPECT_TRUE(ebs_classId("ebs_ObjectSSet")
                      .isDerivedFrom(ebs_Object::staticClassId()));
      // Data may name classes that another thread is just registering.
      ebs_findClassId("vbs_NoClass", nullptr);
      ebs_isClassId(0x400000);
    });
  }
  // A std::thread that is destroyed before it is joined ends the program.
  for (std::thread& thread : threads) thread.join();
}

TEST(LibraryTest, CreatesWhatFilesCanHold) {
  ebs_initLib();
  std::vector<int32> created;
  // Covers 0 to 47, the last number expected below. Numbers that cannot be created have to raise
  // this very message.
  for (int32 number = 0; number < 48; ++number) {
    ebs_ObjectPtr object;
    try {
      object.adopt(ebs_create(number));
    } catch (const ert_Error& error) {
      EXPECT_THAT(error.text(), HasSubstr("is disabled or not implemented"));
      continue;
    }
    created.push_back(number);
    EXPECT_EQ(object->classId().number, number);
    EXPECT_EQ(object->refCount, 1);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // The clone supplies an object of the same class for reading into.
      const ebs_ObjectPtr copy = object->clone();
      readFrom(written(*object, ioType), *copy, ioType);
      EXPECT_TRUE(*copy == *object) << copy->classId().name;
    }
  }
  EXPECT_THAT(created,
              testing::ElementsAre(1, 2, 3, 5, 6, 7, 8, 9, 10, 13, 16, 21, 22,
                                   25, 26, 27, 28, 29, 30, 31, 32, 34, 35, 36,
                                   37, 39, 41, 45, 46, 47));
  // A number that belongs to no class gives another message than a class that cannot be created.
  EXPECT_THAT(errorOf([] { ebs_create(0xFFF); }),
              HasSubstr("class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
