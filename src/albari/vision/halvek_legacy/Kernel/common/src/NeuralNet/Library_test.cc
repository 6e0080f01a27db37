/*
 * Checks that enn_create() makes an object of the class asked for, which equals its clone and
 * comes back unchanged from text and binary streams. Numbers it cannot serve must raise errors
 * with the exact words.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(NeuralNetLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // The place in the table is the low part of the class number. The loop starts at 5, past numbers
  // such as 0xD003, which the next test expects to fail.
  for (int32 i = 5; i < ebs_classTable("enn").size; ++i) {
    const uint32 number = 0xD000 + i;
    ebs_ObjectPtr ptr;
    ptr.adopt(enn_create(number));
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_TRUE(*ptr->clone() == *ptr);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      // Through a reference, which finds the class in the data.
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_EQ(written(*ref.object(), ioType), written(*ptr, ioType));
    }
  }
}

TEST(NeuralNetLibraryTest, SaysWhatItCannotCreate) {
  EXPECT_EQ(errorOf([] { enn_create(0xD003); }),
            "ert_Error ebs_Object* enn_create( uint32 classIdA ): creation of "
            "class 'enn_Net' is disabled or not implemented");
  // 0xDFFF is 57343 in the message.
  EXPECT_EQ(errorOf([] { enn_create(0xDFFF); }),
            "ert_Error ebs_Object* enn_create( uint32 classIdA ): cannot "
            "create class of type number '57343' class is not registred");
}

}  // namespace

FACE_NAMESPACE_END
