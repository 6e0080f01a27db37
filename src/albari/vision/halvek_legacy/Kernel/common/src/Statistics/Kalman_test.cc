/*
 * Checks that three Kalman filters give the same numbers for the same model, whatever form they
 * keep their covariance in. KalmanTest makes its filter from a class name, and the helpers fill in
 * a model, push it by a control input and read back the covariance. The usual path is a model,
 * then timeUpdate(), setAbsMex() and mexsUpdate(). The tests at the end cover what only some of
 * the filters do, such as the errors they raise without any uncertainty.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kalman.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanReg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSRIF.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSeq.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// One state that stays, with a variance of 4 at first. In each step it gains 1,
// and measurements have 2.
std::string oneStateText(const std::string& classNameA) {
  return classNameA +
         " est_Kalman version = 1.00\n"
         "system class =0\n"
         "init state cov =size = 1 ( ets_FloatVec ( 4 ) )\n"
         "mex noise cov =size = 1 ( ets_FloatVec ( 2 ) )\n"
         "control input =size = 0 ( )\n"
         "transCoeff[0][0] = ets_FloatVec ( 1 )\n"
         "procNoiseCovCoeff[0][0] = ets_FloatVec ( 1 )\n"
         "dTE = 0\n"
         "trans coeff order = 1\n"
         "proc noise coeff order = 1\n"
         "state pred coeff order = 0\n" +
         classNameA + " version = 1.00\n";
}

// A place and its speed, which a control input changes.
void setTwoStates(est_Kalman& filterA) {
  // Two states, room for two measurements, one control value, then two coefficients each for the
  // transition and the process noise and none for the predicted state.
  filterA.init(2, 2, 1, 2, 2, 0);
  filterA.initStateCov = floatMat({{4, 1}, {1, 3}});
  filterA.mexNoiseCov = floatMat({{2, 0}, {0, 0.5f}});
  filterA.controlInput = floatMat({{0.5f}, {1}});
  // Coefficients are those of polynomials in the time step, lowest power first. The transition
  // becomes ((1, dt), (0, 1)), and the noise of the place 0.1 + 0.2 * dt, which is 0.2 for a step
  // of 0.5.
  filterA.transCoeff[0][0] = floatVec({1, 0, 7});  // The 7 does not count.
  filterA.transCoeff[0][1] = floatVec({0, 1});
  filterA.transCoeff[1][1] = floatVec({1, 0});
  filterA.procNoiseCovCoeff[0][0] = floatVec({0.1f, 0.2f});
  filterA.procNoiseCovCoeff[1][1] = floatVec({0.3f, 0});
}

// Adds 1 to the place and 2 to the speed.
void pushAndUpdate(est_Kalman& filterA, float dtA) {
  // Through controlInput, a control of 2 gives 0.5 * 2 = 1 for the place and 1 * 2 = 2 for the
  // speed.
  filterA.control[0] = 2;
  if (filterA.isKindOf(est_KalmanSRIF::staticClassId())) {
    // This comes before the time step, which still moves the place by dt times the speed. The
    // added speed of 2 therefore brings 2 * dt, which is taken off here so that 1 remains.
    filterA.state += floatVec({1 - 2 * dtA, 2});  // It leaves that to callers.
  }
  filterA.timeUpdate(dtA);
}

// Whatever form the filter keeps it in.
ets_FloatMat stateCovOf(const est_Kalman& filterA) {
  // The cast gives null for the filters that keep stateCov itself.
  const auto* const srif = ebs_cast<est_KalmanSRIF>(filterA);
  if (srif == nullptr) return filterA.stateCov;
  return (srif->infoSqrt.transposed() * srif->infoSqrt).inverse(nullptr);
}

// The sizes are asserted first, since the loop would otherwise read past the shorter vector.
void expectNear(const ets_FloatVec& vecA, const ets_FloatVec& expectedA) {
  ASSERT_EQ(vecA.size(), expectedA.size());
  for (int32 i = 0; i < vecA.size(); ++i)
    EXPECT_NEAR(vecA[i], expectedA[i], 1e-4);
}

// The parameter is a class name, looked up in the catalogue, so the tests see the filter only as
// an est_Kalman. The reference owns the object.
class KalmanTest : public testing::TestWithParam<const char*> {
 protected:
  est_Kalman& filter() { return ref.object<est_Kalman>(); }

  ebs_ObjectRef ref{ebs_cataloguedClassId(GetParam())};
};

TEST_P(KalmanTest, WeighsMeasurementsByTheirNoise) {
  // The second time, nothing of the first must be left.
  for (int32 i = 0; i < 2; ++i) {
    readFrom(oneStateText(GetParam()), filter());
    filter().timeUpdate(1);
    EXPECT_EQ(filter().setAbsMex(3, floatVec({1})), 1);
    EXPECT_TRUE(filter().mexsUpdate());
    // The step raises the variance from 4 to 5. The gain is then 5 / (5 + 2), so the state goes
    // from 0 to 3 * 5/7 = 2.142857, and the variance falls to 5 * 2/7 = 1.428571.
    expectNear(filter().state, floatVec({2.142857f}));
    expectNear(stateCovOf(filter())[0], floatVec({1.428571f}));
  }
}

TEST_P(KalmanTest, BeginsWhereTheCallerSays) {
  readFrom(oneStateText(GetParam()), filter());
  filter().state[0] = 6;
  filter().setAbsMex(3, floatVec({1}));
  filter().mexsUpdate();
  // Without a time step the variance is still 4 and the gain 4 / (4 + 2). The state goes from 6 to
  // 6 + (3 - 6) * 2/3 = 4.
  expectNear(filter().state, floatVec({4}));
}

TEST_P(KalmanTest, GoesOnAsACopyAfterFewMeasurements) {
  setTwoStates(filter());
  // The filter reads back its own binary form, so what follows also depends on the model surviving
  // that.
  readFrom(written(filter(), esm_IO_BINARY), filter(), esm_IO_BINARY);
  pushAndUpdate(filter(), 0.5f);
  // Only one of two possible measurements is given. The step before has led to state (1, 2) and
  // covariance ((5.95, 2.5), (2.5, 3.3)), so the gain for the place is 5.95 / 7.95.
  filter().setAbsMex(3, floatVec({1, 0}));
  filter().mexsUpdate();

  // The clone has to take over the running state and covariance too, not just the model: the
  // numbers below build on the first measurement.
  const ebs_ObjectPtr copyPtr = filter().clone();
  est_Kalman& copy = *ebs_cast<est_Kalman>(*copyPtr);
  pushAndUpdate(copy, 0.25f);
  EXPECT_EQ(copy.setAbsMex(2.5f, floatVec({1, 0})), 1);
  // The second measurement is of place plus speed and gets the second noise, 0.5. The state is
  // (3.3033, 4.1239) after the first one, so 4 meets a sum of 7.4272 and pulls both values down.
  EXPECT_EQ(copy.setAbsMex(floatVec({4}), floatMat({{1, 1}})), 1);
  copy.mexsUpdate();
  expectNear(copy.state, floatVec({2.2186067f, 2.1122070f}));
  const ets_FloatMat cov = stateCovOf(copy);
  expectNear(cov[0], floatVec({0.5099201f, -0.3516774f}));
  expectNear(cov[1], floatVec({-0.3516774f, 0.6451716f}));
}

TEST_P(KalmanTest, IsStoredWithItsModel) {
  setTwoStates(filter());
  filter().systemClass = 2;
  filter().dTE = 0.5f;
  const std::string text = written(filter());
  EXPECT_THAT(text, testing::StartsWith(std::string(GetParam()) +
                                        " est_Kalman version = 1.00\n"
                                        "system class =2\n"
                                        "init state cov =ets_FloatMat "));
  EXPECT_THAT(text, testing::HasSubstr("procNoiseCovCoeff[0][0] = ets_FloatVec "
                                       "size = 2 ( 0.1, 0.2 )\n"));
  EXPECT_THAT(text,
              testing::EndsWith("dTE =                    0.5\n"
                                "trans coeff order =      2\n"
                                "proc noise coeff order = 2\n"
                                "state pred coeff order = 0\n" +
                                std::string(GetParam()) + " version = 1.00\n"));
  ebs_ObjectRef other;
  // The reference starts out empty and finds the class in the text. Writing the result again shows
  // that nothing stored was lost.
  readFrom(text, other);
  EXPECT_EQ(written(*other.object()), text);
}

TEST_P(KalmanTest, IgnoresMeasurementsThatDoNotFit) {
  readFrom(oneStateText(GetParam()), filter());
  filter().timeUpdate(1);
  // est_KalmanSRIF also reports under the name of est_KalmanReg here; only est_KalmanSeq gives its
  // own.
  const std::string wrongSize =
      "void " +
      std::string(filter().isKindOf(est_KalmanSeq::staticClassId())
                      ? "est_KalmanSeq"
                      : "est_KalmanReg") +
      "::setAbsMex( float absA, ets_FloatVec cA ): jacobian of measurement "
      "equation has wrong size\n";
  // A jacobian needs one entry for each state, so two are too many for this model.
  EXPECT_EQ(warningsOf([&] {
              EXPECT_EQ(filter().setAbsMex(9, floatVec({1, 2})), 0);
            }),
            wrongSize);
  EXPECT_EQ(warningsOf([&] {
              EXPECT_EQ(filter().setAbsMex(floatVec({9}), ets_FloatMat()), 0);
            }),
            wrongSize);
  // There is room for one measurement, so the 3 is taken and both 9s are dropped with a warning.
  EXPECT_THAT(warningsOf([&] {
                EXPECT_EQ(filter().setAbsMex(floatVec({3, 9, 9}),
                                             floatMat({{1}, {1}, {1}})),
                          1);
              }),
              testing::HasSubstr("exceed the max number 1"));
  EXPECT_EQ(filter().setAbsMex(9, floatVec({1})), 1);
  filter().mexsUpdate();
  // This is 3 * 5/7 again, so none of the 9s had any weight.
  expectNear(filter().state, floatVec({2.142857f}));
}

// One way to spoil the stored model: the first occurrence of text gives way to replacement, and
// reading has to fail with error. The text must occur in oneStateText(), or replace() would throw.
struct BadModel {
  const char* text;
  const char* replacement;
  const char* error;
};

TEST_P(KalmanTest, RefusesModelsThatDoNotFitTogether) {
  const std::string text = oneStateText(GetParam());
  readFrom(text, filter());
  for (const BadModel& bad :
       {BadModel{"trans coeff order = 1", "trans coeff order = 2",
                 "1 coefficients for a polynomial of order 2"},
        BadModel{"( 4 )", "( 4 0 )", "not a square matrix"},
        BadModel{"( 2 )", "( 2 0 )", "not a square matrix"},
        BadModel{"size = 0 ( )",
                 "size = 2 ( ets_FloatVec ( 1 ), ets_FloatVec ( 1 ) )",
                 "control input of height 2 for 1 states"}}) {
    std::string badText = text;
    badText.replace(text.find(bad.text), std::string(bad.text).size(),
                    bad.replacement);
    EXPECT_THAT(errorOf([&] { readFrom(badText, filter()); }),
                testing::HasSubstr(bad.error));
  }
  // The matrix of the model is still there after the refused reads.
  EXPECT_EQ(filter().initStateCov[0][0], 4);
}

TEST_P(KalmanTest, TakesTheTransitionOfTheCaller) {
  readFrom(oneStateText(GetParam()), filter());
  filter().systemClass = 1;
  filter().transJacobian = floatMat({{3}});
  // In this system class the state is the caller's: it stays 5 and is not multiplied by 3. The
  // transition only enters the variance, 3 * 4 * 3 + 1 = 37. No measurement is given, but
  // est_KalmanSRIF needs the mexsUpdate() to finish its step.
  filter().state[0] = 5;
  filter().timeUpdate(1);
  filter().mexsUpdate();
  expectNear(filter().state, floatVec({5}));
  expectNear(stateCovOf(filter())[0], floatVec({37}));
}

INSTANTIATE_TEST_SUITE_P(Kalman, KalmanTest,
                         testing::Values("est_KalmanReg", "est_KalmanSeq",
                                         "est_KalmanSRIF"),
                         [](const auto& info) {
                           // Class names serve as test names as they are, since they hold nothing
                           // but letters and an underscore.
                           return std::string(info.param);
                         });

TEST(KalmanRegTest, RaisesWithoutAnyUncertainty) {
  est_KalmanReg reg;
  est_KalmanSeq seq;
  for (est_Kalman* const filter :
       {static_cast<est_Kalman*>(&reg), static_cast<est_Kalman*>(&seq)}) {
    // After init() both covariances are 0, so the gain would need a division by 0 + 0.
    // est_KalmanSRIF is left out because it already refuses such a model in timeUpdate().
    filter->init(1, 1, 0, 1, 1, 0);
    filter->setAbsMex(3, floatVec({1}));
    std::string error;
    EXPECT_THAT(
        warningsOf([&] { error = errorOf([&] { filter->mexsUpdate(); }); }),
        testing::HasSubstr("poorly conditioned"));
    EXPECT_EQ(error,
              "ert_Error Kalman: mexsUpdate: gain comp.: non-invertible!");
    EXPECT_EQ(filter->state[0], 0);
  }
}

TEST(KalmanSeqTest, KnowsOnlyIndependentNoise) {
  est_KalmanSeq filter;
  filter.init(1, 2, 0, 1, 1, 0);
  EXPECT_THAT(warningsOf([&] { filter.setR(0, 1, 7); }),
              testing::HasSubstr("addressing an off-diagonal element"));
  filter.setR(1, 1, 7);
  // The refused 7 must not have reached the matrix, while the diagonal one is set as usual.
  EXPECT_EQ(filter.mexNoiseCov[0][1], 0);
  EXPECT_EQ(filter.mexNoiseCov[1][1], 7);
}

TEST(KalmanSRIFTest, CatchesUpWithSkippedMeasurements) {
  est_KalmanSRIF filter;
  readFrom(oneStateText("est_KalmanSRIF"), filter);
  EXPECT_EQ(warningsOf([&] { filter.timeUpdate(1); }), "");
  // A second step without a mexsUpdate() between them brings a warning, but both steps count: 4 +
  // 1 + 1 = 6.
  EXPECT_THAT(warningsOf([&] { filter.timeUpdate(1); }),
              testing::HasSubstr("time/mex updates must alternate"));
  expectNear(stateCovOf(filter)[0], floatVec({6}));
}

TEST(KalmanSRIFTest, MeasuresFromThePredictedValue) {
  est_KalmanSRIF filter;
  readFrom(oneStateText("est_KalmanSRIF"), filter);
  filter.systemClass = 2;
  // In this system class the caller says what the measurement should have been. 13 against 10 is a
  // difference of 3, as 3 against a state of 0 was in the other tests, hence the same result. The
  // residual is 3 / sqrt(7).
  filter.predMex = floatVec({10});
  filter.timeUpdate(1);
  filter.setAbsMex(13, floatVec({1}));
  filter.mexsUpdate();
  expectNear(filter.state, floatVec({2.142857f}));
  // A difference of 3 where a variance of 5 + 2 was expected.
  EXPECT_NEAR(filter.residualValue, 1.133893f, 1e-5);
}

TEST(KalmanSRIFTest, NeedsPositiveCovariances) {
  est_KalmanSRIF filter;
  filter.init(1, 1, 0, 1, 1, 0);
  // The covariances are mended one by one, and the error moves on to the next obstacle. Trying
  // twice shows that a failed step does not count as done.
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_THAT(errorOf([&] { filter.timeUpdate(1); }),
                testing::HasSubstr("initial state covariance matrix is not "
                                   "decomposable"));
  }
  filter.initStateCov[0][0] = 4;
  EXPECT_THAT(errorOf([&] { filter.timeUpdate(1); }),
              testing::HasSubstr("measurement covariance matrix is not "
                                 "decomposable"));
  filter.setR(0, 0, 2);
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_THAT(errorOf([&] { filter.timeUpdate(1); }),
                testing::HasSubstr("computing the process noise"));
  }
  filter.procNoiseCovCoeff[0][0][0] = 1;
  EXPECT_THAT(errorOf([&] { filter.timeUpdate(1); }),
              testing::HasSubstr("inverting the transition function"));
  filter.transCoeff[0][0][0] = 1;
  // The same time step was already tried with the old transition of 0, so the change has to be
  // announced. The variance is then 1 * 4 * 1 + 1 = 5.
  filter.coeffsChanged = true;
  filter.timeUpdate(1);
  expectNear(stateCovOf(filter)[0], floatVec({5}));
}

}  // namespace

FACE_NAMESPACE_END
