/*
 * Creates an object for each class number of the "egc" table and checks that it knows its number,
 * equals its clone and survives being stored as text and as binary. A class that is in the table
 * but that egc_create cannot make fails here.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GaborCueLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // Starts at 1, as number 0x16000 stands for no class and raises, which is checked at the end.
  for (int32 i = 1; i < ebs_classTable("egc").size; ++i) {
    const uint32 number = 0x16000 + i;
    SCOPED_TRACE(number);
    ebs_ObjectPtr ptr;
    ptr.adopt(egc_create(number));
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_TRUE(*ptr->clone() == *ptr);
    // These three cannot be written, so their test ends with the error.
    const bool isEngine = number >= 0x16002 && number <= 0x16004;
    if (isEngine) {
      EXPECT_THAT(errorOf([&] { written(*ptr); }),
                  HasSubstr("function is not available"));
      continue;
    }
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_TRUE(*ref.object() == *ptr);
    }
  }
  EXPECT_THAT(errorOf([] { egc_create(0x16000); }), HasSubstr("egc_NoClass"));
  // 0x16FFF is 94207 in decimal, as the message has it.
  EXPECT_THAT(errorOf([] { egc_create(0x16FFF); }),
              HasSubstr("'94207' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
