// The modules that have classifiers judge the face in a carrier.

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifierModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifierModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/ScorerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;

float attribute(const epi_CommonDCR& carrierA, const char* nameA) {
  return carrierA.object<ebs_ObjectSSet>(epi_ATTRIBUTES).toFloat(nameA);
}

TEST(BinClassifierModuleTest, FilesTheScore) {
  vcl_BinClassifierModule module;
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace(255)); }),
              EndsWith("classifier is missing"));
  EXPECT_STREQ(
      static_cast<const char*>(module.execute("get class tag", nullptr)), "");
  module.classifier.set(PixelClassifier("bright"));
  epi_CommonDCR result = module.process(carrierWithFace(51));
  EXPECT_FLOAT_EQ(result.confidence(), 0.2f);
  EXPECT_FLOAT_EQ(attribute(result, "bright"), 0.2f);
  EXPECT_STREQ(
      static_cast<const char*>(module.execute("get class tag", nullptr)),
      "bright");
  const int32 second = 1;
  EXPECT_THAT(errorOf([&] { module.execute("get class tag", &second); }),
              EndsWith("index out of range"));

  module.classifier.set(PixelClassifier(""));
  result = module.process(carrierWithFace(51));
  EXPECT_FLOAT_EQ(result.confidence(), 0.2f);
  EXPECT_FALSE(result.contains(epi_ATTRIBUTES));
  module.classifier.set(SumMap());
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace(0)); }),
              EndsWith("incorrect classifier attached (ets_ScalarMap); must be "
                       "vcl_BinClassifier"));
}

// Three classes with the scores 1, 3 and 2, or no decision on a dark pixel.
class Rater : public TestObject<Rater, vcl_MultiClassifier> {
 public:
  int32 numberOfClasses() const override { return 3; }
  const char* classTag(int32 classIdxA) const override {
    constexpr const char* kTags[] = {"joy", "anger", "calm"};
    return kTags[classIdxA];
  }
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ebs_FloatArr& scoresA, int32* classIdxA,
                float* scoreA) const override {
    for (const float score : {1.0f, 3.0f, 2.0f}) scoresA.append(score);
    const float brightness = PixelClassifier("").process(imageA, graphA);
    if (brightness > 0) {
      *classIdxA = 1;
      *scoreA = 3;
    }
    return brightness;
  }
};

TEST(MultiClassifierModuleTest, FilesAllScoresAndTheWinner) {
  vcl_MultiClassifierModule module;
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace(255)); }),
              EndsWith("detector is missing"));
  module.classifier.set(Rater());
  module.classValueDcrId.value = epi_AGE;
  epi_CommonDCR result = module.process(carrierWithFace(255));
  EXPECT_EQ(result.confidence(), 1);
  EXPECT_EQ(result.object<ebs_FloatObj>(epi_CLASS_VALUE).value, 3);
  EXPECT_EQ(result.object<ebs_FloatObj>(epi_AGE).value, 3);
  EXPECT_EQ(result.object<ebs_IntObj>(epi_CLASS_TYPE).value, 32769);

  // The next face has no winner. The old one must not stand for it.
  const epi_CommonDCR before = result;
  result.unshareEntries();
  result.set(526).set(ebs_IntObj());
  result.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).fill(0);
  ebs_IntAssoc numbers;
  numbers.add("calm", 17);
  module.classTypeAssoc.set(numbers);
  result.setTopFlag(true);
  result = module.process(result);
  for (const int32 id : {int32{epi_CLASS_TYPE}, int32{epi_CLASS_VALUE}, 526}) {
    EXPECT_FALSE(result.contains(id)) << id;
  }
  const auto& scores = result.object<ebs_ObjectSet>(epi_CLASS_INFO);
  EXPECT_EQ(ebs_convert<ebs_FloatObj>(scores.object(17), "").value, 2);
  EXPECT_EQ(ebs_convert<ebs_FloatObj>(scores.object(32769), "").value, 3);
  EXPECT_FALSE(before.object<ebs_ObjectSet>(epi_CLASS_INFO).contains(17));
}

TEST(MultiClassifierModuleTest, AnswersAboutItsClasses) {
  vcl_MultiClassifierModule module;
  EXPECT_EQ(module.execute("get number of classes", nullptr), nullptr);
  module.classifier.set(Rater());
  const auto numberOf = [&](const char* commandA, int32 indexA) {
    return *static_cast<const int32*>(module.execute(commandA, &indexA));
  };
  EXPECT_EQ(numberOf("get number of classes", 0), 3);
  EXPECT_EQ(numberOf("get class type", 2), 32770);
  const int32 third = 2;
  EXPECT_STREQ(
      static_cast<const char*>(module.execute("get class tag", &third)),
      "calm");
  module.classTypeAssoc.set(ebs_IntAssoc());
  EXPECT_THAT(errorOf([&] { numberOf("get class type", 5); }),
              EndsWith("index (5) out of range [0,2]"));
  EXPECT_FALSE(module.executes("get class"));
}

TEST(MultiClassifierModuleTest, ReadsAnEntryByNameOrNumber) {
  const std::string start =
      "vcl_MultiClassifierModule 1.00 classifier = ebs_ObjectRef to NULL class "
      "type assoc = ebs_ObjectRef to NULL pass color image = true ";
  for (const auto& [end, id] :
       {std::pair("", -1),
        {"class value dcr id = \"epi_AGE\"", int32{epi_AGE}},
        {"class value dcr id = 12", 12}}) {
    const auto module = readFrom<vcl_MultiClassifierModule>(start + end);
    EXPECT_EQ(module.classValueDcrId.value, id);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      EXPECT_EQ(written(readFrom<vcl_MultiClassifierModule>(
                    written(module, ioType), ioType)),
                written(module));
    }
  }
}

TEST(ScorerModuleTest, ScoresByAttributes) {
  vcl_ScorerModule module;
  epi_CommonDCR carrier = carrierWithFace(0);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              EndsWith("missing or invalid attrSelectionE"));
  ebs_ObjectArr selection;
  for (const char* const type : {"bright", "age"}) {
    ebs_ObjectSSet choice;
    choice.set("type", ebs_makeObj<ebs_StringObj>(type));
    selection.append().set(choice);
  }
  module.attrSelection.set(selection);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              EndsWith("missing or invalid scalarMapE"));
  module.scalarMap.set(SumMap());
  module.scoreTag = "quality";

  carrier.set(epi_AGE).set(ebs_makeObj<ebs_FloatObj>(20.0f));
  auto& attributes = carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES);
  attributes.set("bright", ebs_makeObj<ebs_FloatObj>(0.5f));
  const epi_CommonDCR result = module.process(carrier);
  EXPECT_EQ(result.confidence(), 20.5f);
  EXPECT_EQ(attribute(result, "quality"), 20.5f);

  carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES)
      .set("<joy>", ebs_makeObj<ebs_FloatObj>(0.5f));
  carrier.setTopFlag(true);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              AllOf(HasSubstr("Detected an old tag"),
                    HasSubstr("ask the support team")));
}

}  // namespace

FACE_NAMESPACE_END
