/*
 * Pins down how training settings are written, read back and compared. The expected strings are
 * the stored form itself, so a changed label, field order or count of spaces in TrainParam.h makes
 * the first test fail. The others read text of a lower version and compare records through their
 * common base class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/TrainParam.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(TrainParamTest, IsStoredAsOtherLibrariesExpect) {
  // The kRecord number 100 shows up as 1.00 and 101 as 1.01.
  EXPECT_EQ(written(enn_MlpLearnParam()),
            "enn_MlpLearnParam enn_LearnParam version = 1.00 \n"
            "enn_MlpLearnParam version = 1.00 \n"
            "learn factor =     0.01\n"
            "decay factor =    0\n"
            "momentum factor = 0\n");
  EXPECT_EQ(written(enn_TrainParam()),
            "enn_TrainParam enn_TrainParam version = 1.01\n"
            "no improve epochs = 50\n"
            "max epochs =        100\n"
            "min error =         0\n"
            "test fraction =     0.25\n"
            "shuffle =           true\n");
  EXPECT_EQ(written(enn_ActivityScheme()),
            "enn_ActivityScheme enn_ActivityScheme version = 1.00\n"
            "pos distance =    0\n"
            "neg distance =    0\n"
            "pattern type =    0\n"
            "positions =        0\n"
            "border distance = 0\n");
}

TEST(TrainParamTest, KeepsWhatOlderFilesDoNotTell) {
  enn_TrainParam param;
  // Version 1.00 lies below the 101 given for testFraction and shuffle, so neither is looked for
  // and both keep their defaults.
  readFrom(
      "enn_TrainParam enn_TrainParam version = 1.00 no improve epochs = 7 max "
      "epochs = 8 min error = 0.5",
      param);
  EXPECT_EQ(param.noImproveEpochs, 7);
  EXPECT_EQ(param.minError, 0.5f);
  EXPECT_EQ(param.testFraction, 0.25f);
  EXPECT_TRUE(param.shuffle);
}

TEST(TrainParamTest, EqualsWhatHasTheSameClassAndFields) {
  enn_MlpLearnParam param;
  const ebs_ObjectPtr copy = param.clone();
  EXPECT_TRUE(param == *copy);
  param.momentumFactor = 1;
  EXPECT_FALSE(param == *copy);
  // An object of the base class is neither equal nor accepted as the source of a copy.
  EXPECT_FALSE(param == enn_LearnParam());
  EXPECT_EQ(errorOf([&] { param.copy(enn_LearnParam()); }),
            "ert_Error ebs_Object& enn_MlpLearnParam::operator=( const "
            "ebs_Object& objectA ): cannot convert class 'enn_LearnParam&' "
            "into 'enn_MlpLearnParam&'");
}

}  // namespace

FACE_NAMESPACE_END
