/*
 * Checks how vcv_FvcCatArr joins vectors and averages weights, and which objects it accepts when
 * read. The test creators return features and weights set beforehand, so each expected value can
 * be worked out by hand.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

vfx_TestFvc creator(std::initializer_list<float> featuresA, float weightA) {
  vfx_TestFvc fvc;
  for (const float feature : featuresA) fvc.features.append(feature);
  fvc.weight = weightA;
  return fvc;
}

TEST(FvcCatArrTest, JoinsVectorsAndAveragesTheirWeights) {
  vcv_FvcCatArr arr;
  ets_FloatVec vec;
  // Empty ones will do, as the expected vectors depend only on the features set.
  const eim_ByteImage image;
  const egp_SpatialGraph graph;
  // Without creators both the weight and the vector are empty, not an error.
  EXPECT_EQ(arr.process(image, graph, vec), 0);
  EXPECT_EQ(vec.size(), 0);

  arr.creators.append().set(creator({1, 2, 3}, 1));
  arr.creators.append().set(creator({4, 5}, 0.5f));
  // (1 + 0.5) / 2, however long the two vectors are.
  EXPECT_EQ(arr.process(image, graph, vec), 0.75f);
  EXPECT_THAT(vec, ElementsAre(1, 2, 3, 4, 5));

  ets_FloatVec copied;
  // A copy must bring its creators along and give the same vector.
  vcv_FvcCatArr(arr).process(image, graph, copied);
  EXPECT_EQ(copied, vec);
}

TEST(FvcCatArrTest, ReadsOnlyCreatorsAndAMap) {
  vcv_FvcCatArr arr;
  // This text ends without a map, which leaves the reference empty.
  readFrom("vcv_FvcCatArr 1.00 arr = ebs_ObjectArr { vfx_TestFvc 1.00 { } }",
           arr);
  EXPECT_EQ(arr.creators.size(), 1);
  EXPECT_EQ(arr.vectorMap.object(), nullptr);

  const auto readError = [&](const char* fieldsA) {
    return errorOf([&] {
      readFrom("vcv_FvcCatArr 1.00 arr = ebs_ObjectArr " + std::string(fieldsA),
               arr);
    });
  };
  // The first element is valid, so the error names index 1.
  EXPECT_THAT(readError("{ vfx_TestFvc 1.00 { } ets_FloatVec ( 1 ) }"),
              HasSubstr("invalid fvc object 'ets_FloatVec' in arrE[ 1 ]"));
  EXPECT_THAT(readError("{ NULL }"), HasSubstr("'NULL' in arrE[ 0 ]"));
  EXPECT_THAT(readError("{ } vec map = ets_FloatVec ( 1 )"),
              HasSubstr("invalid vecMapE 'ets_FloatVec'"));
  EXPECT_EQ(arr.creators.size(), 1);  // As it was.
}

}  // namespace

FACE_NAMESPACE_END
