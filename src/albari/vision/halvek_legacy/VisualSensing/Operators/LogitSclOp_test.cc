/*
 * Checks the values of vop_LogitSclOp, its reading from incomplete text, and the classes that
 * vop_create makes over a range of ids.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(LogitSclOpTest, MapsIntoItsRange) {
  EXPECT_EQ(vop_LogitSclOp().map(0), 0.5f);
  EXPECT_EQ(vop_LogitSclOp(1, 0, -1, 1).map(0), 0);
  // Here z = 2 * 1 + 1 = 3, scaled to the range from 0 to 10.
  EXPECT_NEAR(vop_LogitSclOp(2, 1, 0, 10).map(1), 10 / (1 + std::exp(-3)),
              1e-5);
  // So far out tanh rounds to 1 or -1, so the ends are met exactly.
  EXPECT_EQ(vop_LogitSclOp().map(1e30f), 1);
  EXPECT_EQ(vop_LogitSclOp().map(-1e30f), 0);
}

TEST(LogitSclOpTest, MayLackFieldsInText) {
  // The three absent fields show their defaults when written.
  const auto op = readFrom<vop_LogitSclOp>("vop_LogitSclOp 1.00 min out = -1");
  EXPECT_EQ(written(op),
            "vop_LogitSclOp 1.00\nfactor =  1\noffset =  0\nmin out = -1\n"
            "max out = 1\n");
}

TEST(OperatorsLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vop_create, 0x42C000, 0x42C016),
            "vop_LogitSclOp vop_ScriptSclOp ");
}

}  // namespace

FACE_NAMESPACE_END
