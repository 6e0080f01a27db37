/*
 * Checks both gender modules on carriers with a made-up face. Voter stands in for a trained
 * feature with a fixed vote, so the expected probabilities can be worked out by hand, and
 * expectProbabilities runs a module and compares both numbers. The other tests cover missing
 * landmarks, a missing classifier and the creation of classes by id.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Classifier.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GenderFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/Library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

testing::Environment* const library = startBeforeTests(&vgc_initLib);

class Voter : public TestObject<Voter, vgc_GenderFeature> {
 public:
  explicit Voter(float voteA) : voteE(voteA) {}
  float value(const eim_ByteImage&, const egp_SpatialGraph&) const override {
    return voteE;
  }

 private:
  const float voteE;
};

// Takes only the first probability, since the second has to be the rest up to 1.
void expectProbabilities(epi_Module& moduleA, const epi_CommonDCR& carrierA,
                         float firstA) {
  const epi_CommonDCR result = moduleA.process(carrierA);
  const auto& info = result.object<ebs_ObjectSet>(epi_CLASS_INFO);
  EXPECT_FLOAT_EQ(ebs_convert<ebs_FloatObj>(info.object(1), "").value, firstA);
  EXPECT_FLOAT_EQ(ebs_convert<ebs_FloatObj>(info.object(2), "").value,
                  1 - firstA);
}

TEST(GenderClassifierTest, LetsFeaturesVote) {
  vgc_Classifier classifier;
  // No features: the mean counts as 0, hence one half.
  expectProbabilities(classifier, carrierWithFace(0), 0.5f);
  classifier.genderFeatureArr.append().set(Voter(1));
  classifier.genderFeatureArr.append().set(Voter(0));
  // The weights become 0.5 each, the mean is 0.5 and the first probability (1 - 0.5) / 2.
  expectProbabilities(classifier, carrierWithFace(0), 0.25f);
  // The run before has given weightArr two entries, so they can be set by index, and they stay
  // because the number still fits. The mean is now 3 / 4.
  classifier.weightArr[0] = 3;
  classifier.weightArr[1] = 1;
  expectProbabilities(classifier, carrierWithFace(0), 0.125f);
  // Others do not vote, but count.
  classifier.genderFeatureArr[1].set(ebs_IntObj());
  // Weights 3 and 3 with a single vote of 1 give a mean of 3 / 6. If the second weight were left
  // out, the mean would be 1 and the first probability 0.
  classifier.weightArr[1] = 3;
  expectProbabilities(classifier, carrierWithFace(0), 0.25f);
}

TEST(GenderClassifierTest, AsksAnotherClassifier) {
  vgc_VclClassifier classifier;
  EXPECT_THAT(errorOf([&] { classifier.in(carrierWithFace(0)); }),
              HasSubstr("detector is missing"));
  classifier.binClassifier.set(PixelClassifier(""));
  // 204 / 255 is 0.8. Without a class type the score is the first probability, with 2 it is the
  // second.
  expectProbabilities(classifier, carrierWithFace(204), 0.8f);
  classifier.classType = 2;
  expectProbabilities(classifier, carrierWithFace(204), 0.2f);
}

TEST(GenderClassifierTest, NeedsLandmarks) {
  epi_CommonDCR carrier = carrierWithFace(0);
  carrier.remove(epi_MAIN_SPATIAL_GRAPH);
  vgc_Classifier classifier;
  EXPECT_THAT(errorOf([&] { classifier.in(carrier); }),
              HasSubstr("Graph missing!"));
  vgc_VclClassifier other;
  // Needed to get as far as the check for landmarks, because the module looks for its classifier
  // first.
  other.binClassifier.set(PixelClassifier(""));
  EXPECT_THAT(errorOf([&] { other.in(carrier); }),
              HasSubstr("epi_MAIN_SPATIAL_GRAPH missing in dcr"));
  EXPECT_FALSE(carrier.contains(epi_CLASS_INFO));
}

TEST(GenderClassifierTest, CreatesObjectsThatAreClonedAndStored) {
  // The string fixes the names as well as their order, with a space after each, the last one
  // included.
  EXPECT_EQ(createdClasses(&vgc_create, 0x424000, 0x424005),
            "vgc_Classifier vgc_RectGenderFeature vgc_GaborGenderFeature "
            "vgc_LogLossGaborFeature vgc_VclClassifier ");
}

}  // namespace

FACE_NAMESPACE_END
