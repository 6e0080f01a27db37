#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CodeVersion.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

class CodeVersionTest : public testing::Test {
 protected:
  CodeVersionTest() {
    version.majorNumber = 1;
    version.minorNumber = 2;
    version.update = 3;
    version.build = 4;
    version.tag = "beta 5";
  }

  ebs_CodeVersion version;
};

TEST_F(CodeVersionTest, ReadsWhatItWrote) {
  EXPECT_EQ(
      written(version),
      "ebs_CodeVersion ebs_CodeVersion version = 1.00 \n"
      "major =  1\nminor =  2\nupdate = 3\nbuild =  4\ntag = \"beta 5\"\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_TRUE(readFrom<ebs_CodeVersion>(written(version, ioType), ioType) ==
                version);
  }
  const ebs_ObjectPtr clone = version.clone();
  EXPECT_TRUE(*clone == version);
  clone->free();
  EXPECT_FALSE(*clone == version);
}

TEST_F(CodeVersionTest, RefusesNewerData) {
  EXPECT_THAT(errorOf([] {
                readFrom<ebs_CodeVersion>(
                    "ebs_CodeVersion ebs_CodeVersion version = 1.01 ");
              }),
              testing::HasSubstr(
                  "Detected data block with higher version number '1.01'"));
}

}  // namespace

FACE_NAMESPACE_END
