#include "albari/vision/halvek_legacy/VisualSensing/Topology/RenderImageTrafo.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

enum Landmark : int32 { kLeftEye, kRightEye, kNose, kChin };

// Half an ellipsoid of 200 triangles, with the nose in front.
vtp_Mesh makeHead() {
  constexpr int32 kSteps = 10;
  constexpr float kDegree = 0.0174533f;
  vtp_Mesh head;
  for (int32 row = 0; row <= kSteps; ++row) {
    for (int32 column = 0; column <= kSteps; ++column) {
      const float u = static_cast<float>(column * 18 - 90) * kDegree;
      const float v = static_cast<float>(row * 16 - 80) * kDegree;
      int32 id = -1;
      if (row == 4 && column == 3) id = kLeftEye;
      if (row == 4 && column == 7) id = kRightEye;
      if (row == 5 && column == 5) id = kNose;
      if (row == 9 && column == 5) id = kChin;
      const int32 node =
          head.addNode({30 * std::sin(u) * std::cos(v), 40 * std::sin(v),
                        -25 * std::cos(u) * std::cos(v)},
                       id);
      if (row == 0 || column == 0) continue;
      const int32 above = node - kSteps - 1;
      head.addTriangle({above - 1, above, node});
      head.addTriangle({above - 1, node, node - 1});
    }
  }
  for (int32 row = 0; row <= kSteps; ++row) {
    for (int32 column = 0; column <= kSteps / 2; ++column) {
      const int32 first = row * (kSteps + 1);
      head.setMirrorNodes(first + column, first + kSteps - column);
    }
  }
  return head;
}

// That head in a photo, with a dark spot on its right eye.
class RenderImageTrafoTest : public testing::Test {
 protected:
  RenderImageTrafoTest() {
    takePhoto(20, {1, 1, 3});
    trafo.refMesh.set(makeHead());
    trafo.renderer.set(vtp_Renderer());
    trafo.targetDistance = vde_RefDistance(kLeftEye, kRightEye, 40);
    trafo.width = 128;
    trafo.height = 128;
  }

  void takePhoto(float panA, const ets_Float3DVec& lightA) {
    vtp_Mesh turned = makeHead();
    turned.transform(vde_poseMat({0, panA, 0}, vde_EULER_ZXY) * 2, {});
    turned.translate({100, 110, 0});
    vtp_Renderer renderer;
    renderer.lightVec = lightA;
    renderer.render(turned, photo, 200, 220);
    graph = turned.graph(false);
    const ets_Int2DVec eye(ets_Float2DVec(graph.position(kRightEye)));
    for (int32 y = -4; y <= 4; ++y) {
      std::fill_n(&photo.pixel(eye.x - 4, eye.y + y), 9, 0);
    }
  }

  int32 pixelAt(int32 landmarkA) const {
    const ets_Int2DVec place(ets_Float2DVec(outGraph.position(landmarkA)));
    return out.pixel(place.x, place.y);
  }

  eim_ByteImage photo;
  egp_SpatialGraph graph;
  vtp_RenderImageTrafo trafo;
  eim_ByteImage out;
  egp_SpatialGraph outGraph;
};

TEST_F(RenderImageTrafoTest, TurnsTheFaceAhead) {
  trafo.process(photo, graph, out, outGraph);
  ASSERT_EQ(outGraph.nodeCount(), 4);
  expectPose(outGraph.principalMat, {0, 0, 0}, 0.1f);
  const ets_Float3DVec left = outGraph.position(kLeftEye);
  const ets_Float3DVec right = outGraph.position(kRightEye);
  EXPECT_NEAR((right - left).norm(), 40, 0.01);
  EXPECT_NEAR(left.x, 44, 0.1);
  EXPECT_NEAR(right.x, 84, 0.1);
  EXPECT_NEAR(outGraph.position(kNose).x, 64, 0.1);
  EXPECT_NEAR(outGraph.position(kNose).y, 64, 0.1);
  EXPECT_LT(pixelAt(kRightEye), 20);
  EXPECT_GT(pixelAt(kLeftEye), 100);
  EXPECT_EQ(out.rect(), ets_IntRect(0, 0, 128, 128));

  trafo.targetOffset = {5, -3};
  trafo.targetPose = {10, 0, 0};
  trafo.process(photo, graph, out, outGraph);
  expectPose(outGraph.principalMat, {10, 0, 0}, 0.1f);
  EXPECT_NEAR(outGraph.position(kNose).x, 69, 0.1);
}

TEST_F(RenderImageTrafoTest, ShowsAnotherShape) {
  vtp_Mesh wide = makeHead();
  wide.transform(ets_Float3DMat(1, 0, 0, 0, 0.5f, 0, 0, 0, 1), {});
  trafo.targetMesh.set(wide);
  const egp_SpatialGraph shape = wide.graph(false);
  const float height = (shape.position(kChin) - shape.position(kNose)).y * 40 /
                       wide.distance(kLeftEye, kRightEye);
  for (const bool warps : {true, false}) {
    trafo.warpTargetMesh = warps;
    trafo.process(photo, graph, out, outGraph);
    EXPECT_NEAR(outGraph.position(kRightEye).x, 84, 0.2) << warps;
    EXPECT_NEAR(outGraph.position(kChin).y - outGraph.position(kNose).y, height,
                0.2)
        << warps;
    EXPECT_LT(pixelAt(kRightEye), 20) << warps;
  }
  wide.removeNode(0);
  trafo.targetMesh.set(wide);
  EXPECT_THAT(errorOf([&] { trafo.process(photo, graph, out); }),
              HasSubstr("targetMeshE has other nodes"));
}

TEST_F(RenderImageTrafoTest, TakesTheSkinOfTheBetterSide) {
  const struct {
    float pan;
    float lightX;
    float panLimit;
    float lightLimit;
    bool mirrors;
  } kCases[] = {
      {-20, 0, -1, -1, false}, {-20, 0, 30, -1, false}, {-20, 0, 10, -1, true},
      {20, 0, 10, -1, false},  {0, -2, -1, -1, false},  {0, -2, -1, 20, true},
      {0, 2, -1, 20, false},
  };
  for (const auto& c : kCases) {
    takePhoto(c.pan, {c.lightX, 0, 3});
    trafo.mirrorPanLimit = c.panLimit;
    trafo.mirrorLightLimit = c.lightLimit;
    trafo.process(photo, graph, out, outGraph);
    const bool mirrors = pixelAt(kLeftEye) < pixelAt(kRightEye);
    EXPECT_EQ(mirrors, c.mirrors) << c.pan << " " << c.lightX;
  }
}

TEST_F(RenderImageTrafoTest, NeedsItsParts) {
  const vtp_RenderImageTrafo whole = trafo;
  const struct {
    const char* fault;
    void (*damage)(vtp_RenderImageTrafo&);
  } kCases[] = {
      {"refMeshE not defined", [](auto& t) { t.refMesh = ebs_ObjectRef(); }},
      {"missing or invalid rendererE", [](auto& t) { t.renderer = t.refMesh; }},
      {"cannot show a face", [](auto& t) { t.targetDistance.value = 0; }},
      {"cannot show a face", [](auto& t) { t.width = 0; }},
      {"cannot show a face", [](auto& t) { t.height = 40000; }},
      {"id2 (77) not in mesh", [](auto& t) { t.targetDistance.id2 = 77; }},
  };
  for (const auto& c : kCases) {
    trafo = whole;
    c.damage(trafo);
    EXPECT_THAT(errorOf([&] { trafo.process(photo, graph, out, outGraph); }),
                HasSubstr(c.fault));
    EXPECT_EQ(out.width(), 0);
  }
}

}  // namespace

FACE_NAMESPACE_END
