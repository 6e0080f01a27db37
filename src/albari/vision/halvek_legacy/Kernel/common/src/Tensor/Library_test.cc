#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint32 kFirstNumber = 0x1000;
constexpr uint32 kLastNumber = 0x1033;

TEST(TensorLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  std::string created;
  for (uint32 number = kFirstNumber; number <= kLastNumber; ++number) {
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(ets_create(number)); });
    if (!error.empty()) {
      EXPECT_THAT(error, testing::HasSubstr("is disabled or not implemented"));
      continue;
    }
    created += std::to_string(number) + " ";
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_EQ(ptr->refCount, 1);
    EXPECT_EQ(ptr->clone()->classId().number, number);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Through a reference, which finds the class in the data.
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_EQ(written(*ref.object(), ioType), written(*ptr, ioType));
    }
  }
  EXPECT_EQ(
      created,
      "4097 4100 4105 4106 4108 4109 4110 4112 4113 4115 4116 4118 4120 4122 "
      "4123 4125 4126 "
      "4127 4128 4132 4133 4134 4135 4136 4138 4139 4140 4143 4144 4147 ");
}

TEST(TensorLibraryTest, SaysWhatItCannotCreate) {
  EXPECT_EQ(
      errorOf([] { ets_create(4107); }),
      "ert_Error ebs_Object* ets_create( uint32 classIdA ): creation of class "
      "'ets_Float2DVec' is disabled or not implemented");
  EXPECT_EQ(errorOf([] { ets_create(4148); }),
            "ert_Error ebs_Object* ets_create( uint32 classIdA ): cannot "
            "create class of type "
            "number '4148' class is not registred");
}

}  // namespace

FACE_NAMESPACE_END
