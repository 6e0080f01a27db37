/*
 * Tries a range of class numbers on vcv_create() and compares the names of what it makes, in the
 * order of their numbers, so a class added in this range must be added here.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(ConverterLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  EXPECT_EQ(createdClasses(&vcv_create, 0x42E000, 0x42E00B),
            "vcv_ConverterModule vcv_FvcCatArr vcv_ScoredCue vcv_SdkCue "
            "vcv_SdkCueRelator vcv_ConverterPluginModule "
            "vcv_RelatorPluginRelator ");
}

}  // namespace

FACE_NAMESPACE_END
