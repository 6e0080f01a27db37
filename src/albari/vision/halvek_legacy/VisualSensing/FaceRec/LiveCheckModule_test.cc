/*
 * Tests the liveness score with maps whose output is known in advance. changeDetector() builds a
 * module that looks back three frames, scoreOf() sends it one drawn picture of a person and
 * returns the confidence. The maps are replaced where a test needs exact variances or a failure
 * halfway. The module keeps its histories between calls of scoreOf(), so the order and number of
 * these calls decide what is expected.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/LiveCheckModule.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Multiplies the face vector by a constant. The using declaration keeps the other overloads of
// map() visible, which the override would hide.
class Scale : public TestObject<Scale, ets_VectorMap> {
 public:
  explicit Scale(float factorA) : factorE(factorA) {}
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override {
    outVecA = inVecA;
    outVecA *= factorE;
    return *this;
  }
  using ets_VectorMap::map;

 private:
  const float factorE;
};

// Says that faces are alive when they change.
vfr_LiveCheckModule changeDetector() {
  vfr_LiveCheckModule module;
  // 64 is half of the default workWidth of 128.
  module.refGraph.set(testPersonLandmarks().translate({64, 64}));
  module.gaborParam.init(2, 8, M_PI / 4, M_SQRT1_2, 2 * M_PI, 2);
  module.bufSize = 3;
  ebs_ObjectArr maps;
  maps.append().set(Scale(1));
  // Multiplying by 0 makes the second spread 0, so the score depends on the change of the face
  // alone.
  maps.append().set(Scale(0));
  module.analyzer.set(maps);
  return module;
}

// Tells of each frame how far it is along the way.
class Walk : public TestObject<Walk, ets_VectorMap> {
 public:
  explicit Walk(float stepA) : stepE(stepA) {}
  const ets_VectorMap& map(const ets_FloatVec&,
                           ets_FloatVec& outVecA) const override {
    outVecA.size(1, false);
    // Ignores the face. A step of 0.1 yields 0, 0.1, 0.2 and so on, one value for each call.
    outVecA[0] = stepE * frameE++;
    return *this;
  }
  using ets_VectorMap::map;

 private:
  const float stepE;
  // Mutable because map() is const but has to count its calls.
  mutable int32 frameE = 0;
};

float scoreOf(vfr_LiveCheckModule& moduleA, uint32 personA) {
  const TestPicture picture = drawTestPerson(personA, 0);
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE, picture.image);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, picture.graph);
  carrier.setTopFlag(true);
  return moduleA.process(carrier).confidence();
}

TEST(LiveCheckModuleTest, ScoresChangesOverTheLastFrames) {
  vfr_LiveCheckModule module = changeDetector();
  // The second round expects the same as the first, which holds only if "reset" emptied the
  // histories.
  for (int32 i = 0; i < 2; ++i) {
    EXPECT_EQ(scoreOf(module, 1), 0);
    EXPECT_EQ(scoreOf(module, 1), 0);
    // The third frame fills the window. Three equal pictures have no spread in either projection,
    // and an excess of 0 gives 0.5.
    EXPECT_EQ(scoreOf(module, 1), 0.5f);
    // The window now holds persons 1, 1 and 2. To get above 0.9 at a factor of 500, the excess has
    // to be more than ln(9) / 500, about 0.0044.
    EXPECT_GT(scoreOf(module, 2), 0.9f);
    module.execute("reset", nullptr);
  }
  // Without an analyzer the score stays 0, however many frames come.
  module.analyzer = ebs_ObjectRef();
  for (int32 i = 0; i < 4; ++i) EXPECT_EQ(scoreOf(module, 1), 0);
}

TEST(LiveCheckModuleTest, ComparesTheVariancesOfBothProjections) {
  vfr_LiveCheckModule module = changeDetector();
  ebs_ObjectArr maps;
  maps.append().set(Walk(0.1f));   // Of three frames, the variance is 0.01,
  maps.append().set(Walk(0.05f));  // and of these a quarter.
  module.analyzer.set(maps);
  scoreOf(module, 1);
  scoreOf(module, 1);
  // The variances are 0.01 and 0.0025, so the excess is 0.0075.
  EXPECT_NEAR(scoreOf(module, 1), 1 / (1 + std::exp(-500 * 0.0075)), 1e-5);
  module.fermiFactor = 100;
  // The window has moved on by one frame, but equal steps leave both variances as they were; the
  // factor alone changes the result.
  EXPECT_NEAR(scoreOf(module, 1), 1 / (1 + std::exp(-100 * 0.0075)), 1e-5);
}

// What one map said of a frame that the other one refused does not count.
TEST(LiveCheckModuleTest, CountsOnlyFramesThatBothMapsTake) {
  vfr_LiveCheckModule module = changeDetector();
  const ebs_ObjectRef analyzer = module.analyzer;
  ebs_ObjectArr maps;
  maps.append().set(Scale(1));
  // The module asks for a second map that isn't there, after the first one has already done its
  // work.
  module.analyzer.set(maps);
  for (int32 i = 0; i < 3; ++i) {
    EXPECT_NE(errorOf([&] { scoreOf(module, 1); }), "");
  }
  module.analyzer = analyzer;
  // Had the three failed frames been kept in the first history, this would not be 0.
  EXPECT_EQ(scoreOf(module, 1), 0);
  EXPECT_EQ(scoreOf(module, 1), 0);
  EXPECT_EQ(scoreOf(module, 1), 0.5f);
}

TEST(LiveCheckModuleTest, NeedsTwoFramesAtLeast) {
  vfr_LiveCheckModule module;
  module.bufSize = 1;
  // Writing accepts the value; it is reading that refuses it.
  EXPECT_THAT(errorOf([&] { readFrom<vfr_LiveCheckModule>(written(module)); }),
              HasSubstr("1 frames in place of two or more"));
}

}  // namespace

FACE_NAMESPACE_END
