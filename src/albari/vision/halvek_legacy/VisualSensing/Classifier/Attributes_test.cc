#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Keeps a grey pixel and one landmark.
class PixelPreCue : public TestObject<PixelPreCue, evc_PreCue> {
 public:
  int32 width() const override { return 1; }
  int32 height() const override { return 1; }
  int32 binarySize() const override { return 0; }
  int32 id() const override { return 0; }
  bool hasByteImage() const override { return true; }
  void getByteImage(eim_ByteImage& imageA) const override {
    imageA.size(1, 1);
    imageA.fill(77);
  }
  void getGraph(egp_SpatialGraph& graphA) const override {
    graphA.addNode(9, {});
  }
};

struct Face {
  eim_ImagePtr image;
  ert_TmplPtr<egp_SpatialGraph> graph;
};

Face faceIn(const epi_CommonDCR& carrierA, bool inColorA) {
  Face face;
  vcl_getImageGraph(carrierA, face.image, face.graph, inColorA);
  return face;
}

TEST(ImageGraphTest, ComesFromTheCarrierOrItsPreCue) {
  epi_CommonDCR carrier = carrierWithFace(0);
  EXPECT_EQ(faceIn(carrier, true).image.objectPtr,
            &carrier.object(epi_MAIN_BYTE_IMAGE));
  carrier.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE).size(8, 6);
  EXPECT_EQ(faceIn(carrier, false).image.objectPtr,
            &carrier.object(epi_MAIN_BYTE_IMAGE));
  const Face inColor = faceIn(carrier, true);
  EXPECT_NE(ebs_cast<eim_SegmLCByteImage>(*inColor.image), nullptr);
  EXPECT_EQ(inColor.graph.objectPtr, &carrier.object(epi_MAIN_SPATIAL_GRAPH));

  // An image without landmarks does not do.
  carrier.remove(epi_MAIN_SPATIAL_GRAPH);
  EXPECT_THAT(errorOf([&] { faceIn(carrier, false); }),
              HasSubstr("does not contain the required input data"));
  carrier.set(epi_PRE_CUE).set(PixelPreCue());
  const Face decoded = faceIn(carrier, true);
  EXPECT_EQ(ebs_convert<eim_ByteImage>(*decoded.image, "").pixel(0, 0), 77);
  EXPECT_EQ(decoded.graph->node(0).id, 9);
}

TEST(AttributesTest, AreGatheredFromTheWholeCarrier) {
  epi_CommonDCR carrier;
  ebs_ObjectSSet set;
  vcl_setAttribute(set, "old", 1);
  vcl_getAllAttributes(carrier, set, vde_EULER_ZYX);
  EXPECT_EQ(set.size(), 0);

  auto& face = carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  face.principalMat = vde_poseMat({10, 20, 30}, vde_EULER_ZYX);
  face.addNode(0, {1, 2, 3});
  vcl_getAllAttributes(carrier, set, vde_EULER_ZYX);
  EXPECT_NEAR(set.toFloat("tilt"), 10, 1e-3);
  EXPECT_NEAR(set.toFloat("pan"), 20, 1e-3);
  EXPECT_NEAR(set.toFloat("roll"), 30, 1e-3);
  EXPECT_EQ(set.size(), 3);

  face.addNode(1, {3, 5, 9});
  carrier.set(epi_AGE).set(ebs_makeObj<ebs_FloatObj>(31.0f));
  auto& light = carrier.set<ets_FloatVec>(epi_LIGHT_INFO);
  for (const float value : {4.0f, 5.0f, 6.0f, 7.0f, 8.0f}) light.append(value);
  auto& attributes = carrier.set<ebs_ObjectSSet>(epi_ATTRIBUTES);
  vcl_setAttribute(attributes, "age", 32);
  vcl_setAttribute(attributes, "smile", 0.5f);
  vcl_getAllAttributes(carrier, set, vde_EULER_ZYX);
  EXPECT_FLOAT_EQ(set.toFloat("eye-dist"), 7);
  EXPECT_EQ(set.toFloat("light-x"), 4);
  EXPECT_EQ(set.toFloat("light-a"), 7);
  EXPECT_EQ(set.toFloat("age"), 32);
  EXPECT_EQ(set.toFloat("smile"), 0.5f);
  EXPECT_EQ(set.size(), 10);

  light.size(3, true);
  EXPECT_THAT(
      errorOf([&] { vcl_getAllAttributes(carrier, set, vde_EULER_ZYX); }),
      EndsWith("invalid light vector"));
}

// A file with one choice of an attribute "pan" whose value is -0.5.
float chosen(const std::string& choiceA) {
  ebs_ObjectSSet attributes;
  vcl_setAttribute(attributes, "pan", -0.5f);
  ebs_ObjectArr selection;
  readFrom("ebs_ObjectSSet 1.00 interpret { " + choiceA + " }",
           selection.append().create(ebs_ObjectSSet::staticClassId()));
  const ets_FloatVec vec = vcl_attrVec(attributes, selection);
  EXPECT_EQ(vec.size(), 1);
  return vec[0];
}

TEST(AttributesTest, AreSelectedAndMapped) {
  EXPECT_EQ(chosen(R"("type" = "pan")"), -0.5f);
  EXPECT_EQ(chosen(R"("type" = "pan" "map" = "abs(x)*2")"), 1);
  EXPECT_EQ(chosen(R"("type" = "pan" "map" = vop_ScriptSclOp 1.00 { x+1 })"),
            0.5f);
  EXPECT_EQ(chosen(R"("type" = "age" "map" = "2*x" "default" = 7.5)"), 7.5f);
  EXPECT_THAT(errorOf([] { chosen(R"("type" = "age")"); }),
              HasSubstr("Selection '0': Required attribute 'age' not found."));
  EXPECT_THAT(errorOf([] { chosen(R"("type" = "pan" "map" = 3)"); }),
              HasSubstr("Selection '0' (pan): 'map' contains invalid operator "
                        "(ebs_DoubleObj)"));
}

TEST(AttributesTest, NeedASelectionOfSets) {
  ebs_ObjectArr selection;
  selection.setSize(1);
  EXPECT_THAT(errorOf([&] { vcl_attrVec(ebs_ObjectSSet(), selection); }),
              EndsWith("selection '0' must be ebs_ObjectSSet"));
}

}  // namespace

FACE_NAMESPACE_END
