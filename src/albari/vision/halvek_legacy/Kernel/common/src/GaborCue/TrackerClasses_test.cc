/*
 * Sends a range of class numbers through egc_create() and checks that each gives either an object
 * with that very number or an error with the expected words.
 */
#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(GaborCueLibraryTest, CreatesWhatTheTrackerNeeds) {
  std::string created;
  // Names are gathered in the order of the numbers, not in that of the list in egc_create().
  for (uint32 number = 0x16000; number <= 0x16022; ++number) {
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(egc_create(number)); });
    if (ptr) {
      EXPECT_EQ(ptr->classId().number, number);
      created += ptr->classId().name + std::string(" ");
    } else {
      EXPECT_THAT(error, testing::HasSubstr("is disabled or not implemented"));
    }
  }
  EXPECT_EQ(created,
            "egc_GaborParam egc_SpcTrafo egc_SpcKernel egc_AbsCue egc_APhCue "
            "egc_AbsHomCueArr egc_APhHomCueArr egc_APhSpcCueImg ");
  EXPECT_FALSE(egc_APhCue().createTrafo(0));
}

}  // namespace

FACE_NAMESPACE_END
