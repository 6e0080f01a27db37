/*
 * Checks the scalar maps, the logistic operator, the flag operators and the class list of
 * vop_create. Most objects are read from text, and several are written and read again, so that the
 * text forms are tested along with the results. Failures are compared by their message.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScalarMaps.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/FlagOps.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

TEST(LogitSclOpTest, MapsIntoItsRange) {
  EXPECT_EQ(vop_LogitSclOp().map(0), 0.5f);
  EXPECT_EQ(vop_LogitSclOp(1, 0, -1, 1).map(0), 0);
  // z is 2 * 1 + 1 = 3; the tolerance allows for rounding to float.
  EXPECT_NEAR(vop_LogitSclOp(2, 1, 0, 10).map(1), 10 / (1 + std::exp(-3)),
              1e-5);
  // Large inputs must reach the ends themselves, without overflow or NaN.
  EXPECT_EQ(vop_LogitSclOp().map(1e30f), 1);
  EXPECT_EQ(vop_LogitSclOp().map(-1e30f), 0);
}

TEST(LogitSclOpTest, MayLackFieldsInText) {
  const auto op = readFrom<vop_LogitSclOp>("vop_LogitSclOp 1.00 min out = -1");
  EXPECT_EQ(written(op),
            "vop_LogitSclOp 1.00\nfactor =  1\noffset =  0\nmin out = -1\n"
            "max out = 1\n");
}

TEST(ScalarMapsTest, ScoreVectorsAndMapTheScore) {
  vop_SclMapSclOpChnSclMap chain;
  // The chain has no sclMap yet, which must raise.
  EXPECT_NE(errorOf([&] { chain.map(floatVec({3, 4})); }), "");
  // Fields may come in another order than they are written in: offs is first here and last below.
  const auto map = readFrom<vop_LinSclMap>(
      "vop_LinSclMap 1.00 { offs = 0.5 vec = ets_FloatVec ( 1 2 ) }");
  EXPECT_EQ(written(map),
            "vop_LinSclMap 1.00\n{\n\tvec =  ets_FloatVec size = 2 ( 1, 2 )\n"
            "\toffs = 0.5\n}\n");
  chain.sclMap.set(map);
  // 1 * 3 + 2 * 4 + 0.5 = 11.5, with no operator set.
  EXPECT_EQ(chain.map(floatVec({3, 4})), 11.5f);
  // Factor 0 makes the share 0.5 for any score, so the range from 0 to 2 gives 1. Only a chain
  // that kept its operator through the text gets this.
  chain.sclOp.set(vop_LogitSclOp(0, 0, 0, 2));
  EXPECT_EQ(
      readFrom<vop_SclMapSclOpChnSclMap>(written(chain)).map(floatVec({3, 4})),
      1);
  EXPECT_THAT(errorOf([&] {
                chain.map(floatVec({1, 2, 3}));
              }),
              EndsWith("size (3) deviates from expected size (2)\n"));
}

TEST(FlagOpsTest, DecideByThresholdOrRange) {
  const struct {
    const char* op;
    // One digit for each value, 1 where the operator says yes. The threshold itself counts as
    // below: 0.5 fails "above 0.5", and 1 passes "below 1". A range holds its lower end but not
    // its upper one.
    const char* passed;  // Of -1, 0, 0.5, 1 and 2.
  } kCases[] = {
      {"vop_ThrFlagOp 1.00 {}", "00111"},
      {"vop_ThrFlagOp 1.00 above 0.5", "00011"},
      {"vop_ThrFlagOp 1.00 below 1", "11110"},
      {"vop_ThrFlagOp 1.00 { above = false thr = 0.5 }", "11100"},
      {"vop_RangeFlagOp 1.00 {}", "00000"},
      {"vop_RangeFlagOp 1.00 inside 0 - 1", "01100"},
      {"vop_RangeFlagOp 1.00 outside 0 - 1", "10011"},
      {"vop_RangeFlagOp 1.00 { max = 2 inside = true }", "01110"},
  };
  for (const auto& c : kCases) {
    // Read through an ebs_ObjectRef, so the text itself names the class to create.
    const auto read = readFrom<ebs_ObjectRef>(c.op);
    const auto again = readFrom<ebs_ObjectRef>(written(*read.object()));
    std::string passed;
    for (const float value : {-1.f, 0.f, 0.5f, 1.f, 2.f}) {
      passed += again.object<ets_FlagOperator>().map(value) ? '1' : '0';
    }
    EXPECT_EQ(passed, c.passed) << c.op;
  }
  // The threshold operator has no field "min", so the reader wants the closing brace there.
  EXPECT_THAT(errorOf([] {
                readFrom<vop_ThrFlagOp>("vop_ThrFlagOp 1.00 { min = 1 }");
              }),
              HasSubstr("'}' expected"));
}

TEST(OperatorsLibraryTest, CreatesItsClasses) {
  // Names are expected in the order of the list in vop_create.
  EXPECT_EQ(createdClasses(&vop_create, 0x42C000, 0x42C016),
            "vop_VecMapArrChnVecMap vop_SubVecMap vop_CubVecMap vop_SquVecMap "
            "vop_LinInterpSclOp vop_LogitSclOp vop_VecMapPrlArrVecMap "
            "vop_PrjVecMap vop_L2NormVecMap vop_PairAvgVecMap vop_AddVecMap "
            "vop_ScaleVecMap vop_IdentityVecMap vop_Fd2AbsVecMap "
            "vop_Fourier32ImgVecMap vop_EigenShapeMap vop_ScriptSclOp "
            "vop_LinSclMap vop_SclMapSclOpChnSclMap vop_ThrFlagOp "
            "vop_RangeFlagOp vop_InsertNodesGraphOp ");
}

}  // namespace

FACE_NAMESPACE_END
