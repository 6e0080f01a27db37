/*
 * Damages the stored form of every class that can be created, and reads it back. Errors are
 * expected and caught by errorOf(), so what the test asks is that nothing crashes or hangs.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Libraries.h"

#include <random>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "gtest/gtest.h"

FACE_NAMESPACE_BEGIN

namespace {

// One of every class that files can hold.
std::vector<ebs_ObjectRef> makeAllObjects() {
  constexpr uint32 kLibraries = 2048;
  constexpr uint32 kClasses = 4096;  // Of each library.
  std::vector<ebs_ObjectRef> objects;
  for (uint32 library = 0; library < kLibraries; ++library) {
    for (uint32 i = 0; i < kClasses; ++i) {
      // Library 1053 and class 1, for example, give 1053 * 4096 + 1 = 0x41D001.
      const uint32 number = library * kClasses + i;
      if (!ebs_isClassId(number)) continue;
      ebs_ObjectRef ref;
      if (errorOf([&] { ref.create(ebs_classId(number)); }).empty()) {
        objects.push_back(ref);
      }
    }
  }
  return objects;
}

TEST(LibrariesTest, SurviveDamagedObjects) {
  vbs_initAllLibs();
  const std::vector<ebs_ObjectRef> objects = makeAllObjects();
  // Keeps the test from passing with hardly an object to try.
  EXPECT_GT(objects.size(), 300u);
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  for (const ebs_ObjectRef& object : objects) {
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Stays empty if writing raises, and is damaged and read all the same.
      std::string whole;  // Some are never stored.
      errorOf([&] { whole = written(object, ioType); });
      for (int i = 0; i < 20; ++i) {
        const std::string data = damaged(whole, ioType, random);
        ebs_ObjectRef read;
        if (errorOf([&] { readFrom(data, read, ioType); }).empty()) {
          // What was read without an error may still be inconsistent, so writing it may raise too.
          errorOf([&] { written(ebs_ObjectRef(read), ioType); });
        }
      }
    }
  }
}

}  // namespace

FACE_NAMESPACE_END
