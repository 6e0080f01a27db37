/*
 * Checks which classes vfs_create makes over a range of ids, and that it raises for an id that
 * belongs to none.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(FRStatisticsLibraryTest, CreatesItsClasses) {
  // The range has more ids than the 24 names, so some give no class. A class added to vfs_create
  // with an id in this range needs its name here, too.
  EXPECT_EQ(createdClasses(&vfs_create, 0x413000, 0x41301A),
            "vfs_Projector vfs_ImageProjector vfs_PolarMap vfs_KernelMap "
            "vfs_LdpMap vfs_LocalMapArr vfs_IdentityMap vfs_SplitMap vfs_BiMap "
            "vfs_KernelScalarMap vfs_SubVecMap vfs_TransVecMap vfs_CascadeMap "
            "vfs_ScalarMapRelator vfs_Hist2DScalarMap vfs_AvgSimNormer "
            "vfs_L1SimNormer vfs_L2SimNormer vfs_DummySimNormer "
            "vfs_MaxQSimNormer vfs_StdDevSimNormer vfs_SimNormerArr "
            "vfs_WindowSimNormer vfs_RelatorSimNormerArrRelator ");
  EXPECT_THAT(errorOf([] { vfs_create(0x413FFF); }),
              testing::HasSubstr("is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
