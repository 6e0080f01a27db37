#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"

#include <gmock/gmock.h>

FACE_NAMESPACE_BEGIN

namespace {

TEST(MirrorIdsTest, PairsLeftWithRight) {
  ebs_IntAssoc assoc;
  assoc.add("LeftEye", 3);
  assoc.add("RightEye", 7);
  assoc.add("Nose", 5);
  assoc.add("LeftEar", 9);  // Without a partner.
  assoc.add("LeftOfRightBrow", 1);
  assoc.add("RightOfLeftBrow", 2);
  const ebs_IntArr ids = vde_leftRightIds(assoc);
  EXPECT_THAT(std::vector<int32>(ids.begin(), ids.end()),
              testing::ElementsAre(3, 7, 1, 2));
  for (const auto& [id, partner] :
       {std::pair(3, 7), std::pair(7, 3), std::pair(5, 5), std::pair(9, 9),
        std::pair(2, 1), std::pair(42, 42)}) {
    EXPECT_EQ(vde_mirrorId(assoc, id), partner);
  }
}

}  // namespace

FACE_NAMESPACE_END
