/*
 * Compares the table-based angles with the standard functions around the circle, then checks
 * wrapping, conversions and both stream forms. Exact step counts are expected where the tables
 * determine them, and tolerances elsewhere.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(PhaseTest, FollowsDirectionsAroundTheCircle) {
  EXPECT_EQ(ebs_Phase(0, 0).steps, 0);
  EXPECT_EQ(ebs_Phase(1, 0).steps, 0);
  EXPECT_EQ(ebs_Phase(2, 1).steps, 4836);
  EXPECT_EQ(ebs_Phase(1, 1).steps, 8192);
  EXPECT_EQ(ebs_Phase(0, 1).steps, 16384);
  // Half a turn is 32768 steps, one more than int16 holds, so it shows as -32768.
  EXPECT_EQ(ebs_Phase(-1, 0).steps, -32768);
  EXPECT_EQ(ebs_Phase(0, -1).steps, -16384);
  for (double angle = -3.14; angle < 3.14; angle += 0.01) {
    const ebs_Phase phase(static_cast<float>(std::cos(angle)),
                          static_cast<float>(std::sin(angle)));
    // Index and table entry are both rounded, which together stays below one step; 1.5 leaves room
    // for float errors.
    EXPECT_NEAR(phase.steps, angle * 32768 / M_PI, 1.5);
    EXPECT_NEAR(phase.sin(), std::sin(angle), 2e-4);
    EXPECT_NEAR(phase.cos(), std::cos(angle), 2e-4);
  }
  const float inf = std::numeric_limits<float>::infinity();
  EXPECT_EQ(ebs_Phase(inf, inf).steps, 16384);  // Anything, but in the table.
}

TEST(PhaseTest, InterpolatesLikeTheTrainedModels) {
  EXPECT_FLOAT_EQ(ebs_Phase(int16{0}).cos(), 1.0000188f);
  // These angles lie 256 cells apart, each 64 steps before the middle of its cell, so they must
  // differ in sign alone.
  EXPECT_EQ(ebs_Phase(int16{-16384}).sin(), -ebs_Phase(int16{16384}).sin());
}

TEST(PhaseTest, WrapsAround) {
  EXPECT_EQ((ebs_Phase(int16{30000}) + ebs_Phase(int16{10000})).steps, -25536);
  // -40000 lies below the range of int16, and adding 65536 gives 25536.
  EXPECT_EQ((ebs_Phase(int16{-30000}) - ebs_Phase(int16{10000})).steps, 25536);
  EXPECT_EQ(ebs_Phase::fromRadians(M_PI / 2).steps, 16384);
  EXPECT_EQ(ebs_Phase::fromRadians(M_PI).steps, -32768);
}

TEST(AbsPhaseTest, ConvertsFromAndToComplexNumbers) {
  const ebs_AbsPhase absPhase(ebs_Complex(3, 4));
  EXPECT_EQ(absPhase.abs, 5);
  EXPECT_NEAR(ebs_Complex(absPhase).re, 3, 1e-3);
  EXPECT_NEAR(ebs_Complex(absPhase).im, 4, 1e-3);
  ebs_AbsPhase turned = absPhase;
  turned *= -2;
  EXPECT_EQ(turned.abs, 10);
  // The factor -2 doubles the magnitude and leaves it positive, while its sign goes into the
  // phase.
  EXPECT_EQ((turned.phase - absPhase.phase).steps, -32768);
}

TEST(AbsPhaseTest, ReadsWhatItWrote) {
  const ebs_AbsPhase absPhase(2, ebs_Phase(int16{16384}));
  EXPECT_EQ(written(absPhase), "2 exp( 0.5PI i ) ");
  // Four bytes of float and two of int16, with nothing between.
  EXPECT_EQ(written(absPhase, esm_IO_BINARY).size(), 6);
  EXPECT_EQ(written(ebs_Complex(3, -4)), "( 3 + i-4 )");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const std::string data =
        written(absPhase, ioType) + written(ebs_Complex(3, -4), ioType);
    // Both objects come from one stream, so the first must stop reading exactly where the second
    // begins.
    esm_InMemStream in(data.data(), data.size(), ioType);
    ebs_AbsPhase absPhaseRead;
    ebs_Complex complexRead;
    in >> absPhaseRead >> complexRead;
    EXPECT_EQ(absPhaseRead.abs, 2);
    EXPECT_EQ(absPhaseRead.phase.steps, 16384);
    EXPECT_EQ(complexRead.im, -4);
  }
}

}  // namespace

FACE_NAMESPACE_END
