/*
 * Checks that the arc error is all that streams, comparison and assignment of an extractor deal
 * with. The fixture gives each test a fresh extractor with the default error of 2 and the kernel
 * from the constructor.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoundaryExtractor.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class BoundaryExtractorTest : public testing::Test {
 protected:
  eim_BoundaryExtractor extractor;
};

TEST_F(BoundaryExtractorTest, KeepsItsArcErrorInBothForms) {
  EXPECT_EQ(written<ebs_Object>(extractor),
            "eim_BoundaryExtractor eim_BoundaryExtractor version = 1.00 \n"
            "max arc error = 2\n");
  extractor.maxArcError = 0.5f;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Starts with an error of 2, so 0.5 can come only from the stream.
    eim_BoundaryExtractor read;
    readFrom<ebs_Object>(written<ebs_Object>(extractor, ioType), read, ioType);
    EXPECT_EQ(read.maxArcError, 0.5f);
  }
  EXPECT_THAT(errorOf([&] {
                readFrom<ebs_Object>(
                    "eim_BoundaryExtractor "
                    "eim_BoundaryExtractor version = 1.01 \n"
                    "max arc error = 2\n",
                    extractor);
              }),
              HasSubstr("higher version number '1.01'"));
}

TEST_F(BoundaryExtractorTest, CopiesOnlyTheArcErrorAndOnlyFromItsLike) {
  eim_BoundaryExtractor other;
  other.maxArcError = 3;
  other.highPass.fill(0);
  // Equal although the kernels differ, as comparison goes by the arc error.
  EXPECT_TRUE(extractor == other);
  extractor = other;
  EXPECT_EQ(extractor.maxArcError, 3);
  // The zeros of the other kernel must not have arrived here.
  EXPECT_THAT(pixelsOf(extractor.highPass),
              testing::ElementsAre(-0.125f, -0.125f, -0.125f, -0.125f, 1,
                                   -0.125f, -0.125f, -0.125f, -0.125f));
  // Through the base class the assignment accepts any object at compile time, so the class has to
  // be checked at run time.
  ebs_Object& object = extractor;
  EXPECT_THAT(errorOf([&] { object = ebs_Object(); }),
              HasSubstr("objectA ): cannot convert class 'ebs_Object&' into "
                        "'eim_BoundaryExtractor&'"));
}

}  // namespace

FACE_NAMESPACE_END
