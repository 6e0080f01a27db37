#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"

#include <gmock/gmock.h>

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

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

// Both on an upright face and on one that is turned as much.
TEST(MirrorIdsTest, TurnsMirroredHeadsUpright) {
  egp_initLib();
  ebs_ObjectRef eyes;
  eyes.create(ebs_IntArr::staticClassId());
  for (const int32 id : {0, 1}) eyes.object<ebs_IntArr>().append(id);
  for (const float roll : {0.0f, 90.0f, -160.0f}) {
    for (const bool isTurned : {false, true}) {
      egp_SpatialGraph upright;
      upright.addNode(0, {-30, 0, 0});
      upright.addNode(1, {30, 0, 0});
      egp_SpatialGraph face = upright;
      face.transform(vde_poseMat({15, 40, roll}, vde_EULER_ZXY), {});
      vde_mirrorFace(face, eyes);
      if (isTurned) {
        const ets_Float3DVec pose =
            vde_poseVec(face.principalMat, vde_EULER_ZXY);
        upright.transform(vde_poseMat({pose.x, pose.y, 0}, vde_EULER_ZXY), {});
      }
      const ets_Float2DMat mat = vde_uprightAlt(face, upright).mat;
      const float angle = roll * static_cast<float>(M_PI) / 180;
      EXPECT_LT(mat.det(), 0) << roll << isTurned;
      EXPECT_GT(mat.mapVec({-std::sin(angle), std::cos(angle)}).y, 0);
    }
  }
}

}  // namespace

FACE_NAMESPACE_END
