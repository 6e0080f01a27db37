#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LightEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Scanlines.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A roof with four sides, each of 45 degrees, over a square of 40 pixels. The
// ids are 0 to 3 for the corners and 4 for the top.
vtp_Mesh makeRoof() {
  vtp_Mesh mesh;
  int32 id = 0;
  for (const ets_Float3DVec& position : {ets_Float3DVec(0, 0, 0),
                                         {40, 0, 0},
                                         {40, 40, 0},
                                         {0, 40, 0},
                                         {20, 20, 20}}) {
    mesh.addNode(position, id++);
  }
  for (int32 i = 0; i < 4; ++i) mesh.addTriangle({i, (i + 1) % 4, 4});
  return mesh;
}

// And a flat triangle beside it.
vtp_Mesh makeRoofAndYard() {
  vtp_Mesh mesh = makeRoof();
  mesh.addNode({60, 0, 0}, -1);
  mesh.addNode({60, 40, 0}, -1);
  mesh.addTriangle({1, 5, 6});
  return mesh;
}

// Lit from the right.
eim_ByteImage makePhoto() {
  const uint8 kGrays[] = {80, 90, 80, 70, 88};  // From the top, clockwise.
  eim_ByteImage image(80, 60);
  image.fill(0);
  const vtp_Mesh mesh = makeRoofAndYard();
  for (int32 i = 0; i < mesh.triangles().size(); ++i) {
    vtp_Scanlines(mesh.triangle(i), image.rect())
        .forRows([&](int32 y, int32 left, int32 right) {
          std::fill(image.row(y) + left, image.row(y) + right, kGrays[i]);
        });
  }
  return image;
}

void expectLight(const ets_FloatVec& lightA, const ets_FloatVec& expectedA) {
  ASSERT_EQ(lightA.size(), 4);
  for (int32 i = 0; i < 4; ++i) {
    EXPECT_NEAR(lightA[i], expectedA[i], 0.1) << i;
  }
}

ets_FloatVec makeLight(float xA, float yA, float zA, float restA) {
  ets_FloatVec light;
  for (const float value : {xA, yA, zA, restA}) light.append(value);
  return light;
}

TEST(ModelTest, SeesTheLight) {
  const ets_FloatVec expected = makeLight(14.1f, 0, 27.3f, 60.7f);
  const eim_ByteImage photo = makePhoto();
  vtp_Model model(makeRoofAndYard(), photo, false, 1);
  expectLight(model.light(false), expected);
  expectLight(vtp_Model(makeRoofAndYard(), eim_RGBByteImage(photo), false, 1)
                  .light(false),
              expected);
  // The roof has only one slope.
  expectLight(vtp_Model(makeRoof(), photo, false, 1).light(false),
              vtp_Model::noLight());
  expectLight(vtp_Model(vtp_Mesh(), photo, false, 1).light(false),
              makeLight(0, 0, 0, 1));

  // Nobody knows how bright it is beside the photo.
  vtp_Mesh wide = makeRoofAndYard();
  for (const ets_Float3DVec& position :
       {ets_Float3DVec(90, 0, 0), {110, 0, 0}, {110, 40, 0}}) {
    wide.addNode(position, -1);
  }
  wide.addTriangle({7, 8, 9});
  expectLight(vtp_Model(wide, photo, false, 1).light(false), expected);

  // Seen from a face as it is turned now.
  vtp_Mesh turned;
  const ets_Float3DMat back(0, 0, -1, 0, 1, 0, 1, 0, 0);
  turned.transform(back, {});
  const vtp_Mesh mesh = makeRoofAndYard();
  for (int32 i = 0; i < mesh.nodeCount(); ++i) {
    turned.addNode(mesh.positions()[i], -1);
  }
  for (const ets_Int3DVec& triangle : mesh.triangles()) {
    turned.addTriangle(triangle);
  }
  model.create(turned, photo, false, 1);
  expectLight(model.light(true), makeLight(27.3f, 0, -14.1f, 60.7f));
  model.transform(back, {});
  expectLight(model.light(false), expected);
  expectLight(model.light(true), makeLight(-14.1f, 0, -27.3f, 60.7f));
}

TEST(ModelTest, CutsThePhoto) {
  eim_ByteImage photo(100, 80);
  photo.fill(10);
  photo.pixel(20, 30) = 200;
  vtp_Mesh mesh = makeRoof();
  mesh.translate({20.5f, 30.5f, 0});
  const vtp_Model cropped(mesh, photo, true, 1);
  EXPECT_EQ(cropped.texture().rect(), ets_IntRect(0, 0, 40, 40));
  EXPECT_EQ(ebs_cast<eim_ByteImage>(cropped.texture())->pixel(0, 0), 200);
  EXPECT_EQ(cropped.positions()[0], ets_Float3DVec(0.5f, 0.5f, 0));
  const vtp_Model shrunk(mesh, photo, false, 2);
  EXPECT_EQ(shrunk.texture().rect(), ets_IntRect(0, 0, 50, 40));
  EXPECT_EQ(shrunk.positions()[0], ets_Float3DVec(10.25f, 15.25f, 0));

  vtp_Model model = shrunk;
  EXPECT_THAT(errorOf([&] { model.create(mesh, photo, false, 0); }),
              HasSubstr("downscaleA < 1"));
  mesh.translate({100, 0, 0});
  EXPECT_THAT(errorOf([&] { model.create(mesh, photo, true, 1); }),
              HasSubstr("meshA lies outside"));
  EXPECT_NE(errorOf([&] { model.create(mesh, eim_FloatImage(), false, 1); }),
            "");
  EXPECT_EQ(written(model), written(shrunk));
  EXPECT_THAT(errorOf([] { vtp_Model().light(false); }),
              HasSubstr("missing texture"));
}

TEST(ModelTest, KeepsItsTextureInOtherShapes) {
  vtp_Model model(makeRoof(), makePhoto(), false, 1);
  const auto cornerInTexture = [&model](int32 node) {
    return model.textureTriangle({node, node, node}).p1;
  };
  vtp_Mesh flat = makeRoof();
  flat.scale(0);
  ebs_Object& object = model;
  object = flat;
  EXPECT_EQ(model.positions()[2], ets_Float3DVec());
  EXPECT_EQ(cornerInTexture(2), ets_Float3DVec(40, 40, 0));
  EXPECT_EQ(model.texture().width(), 80);
  EXPECT_THAT(errorOf([&] { object = makeRoofAndYard(); }),
              HasSubstr("7 nodes instead of 5"));
  EXPECT_THAT(errorOf([&] { object = makePhoto(); }),
              HasSubstr("cannot convert class 'eim_ByteImage&'"));

  model.splitTriangle(0, {20, 10, 5}, 9);
  EXPECT_EQ(cornerInTexture(5), ets_Float3DVec(20, 10, 5));
  model.removeNode(2);
  EXPECT_EQ(cornerInTexture(2), ets_Float3DVec(20, 10, 5));
  EXPECT_EQ(cornerInTexture(4), ets_Float3DVec(20, 20, 20));
  object = vtp_Model();
  EXPECT_EQ(model.nodeCount(), 0);
}

TEST(ModelTest, IsStored) {
  eim_ByteImage photo(3, 2);
  photo.fill(7);
  const vtp_Model model(makeRoof(), photo, false, 1);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vtp_Model>(written(model, ioType), ioType);
    EXPECT_EQ(written(copy), written(model));
  }
  forDamagedData(model, [](const std::string& data, esm_IOType ioType) {
    vtp_Model read;
    errorOf([&] { readFrom(data, read, ioType); });
    for (const ets_Int3DVec& nodes : read.triangles()) {
      read.textureTriangle(nodes);
    }
  });
}

TEST(LightEstimatorTest, LooksAtFaces) {
  vtp_LightEstimator estimator;
  const eim_ByteImage photo = makePhoto();
  const egp_SpatialGraph graph = makeRoof().graph(false);
  EXPECT_NE(errorOf([&] { estimator.estimate(photo, graph); }), "");
  vtp_Mesh mesh = makeRoofAndYard();
  mesh.translate({7, 8, 9});
  estimator.mesh.set(mesh);
  const ets_FloatVec expected = makeLight(14.1f, 0, 27.3f, 60.7f);
  expectLight(estimator.estimate(photo, graph), expected);
  estimator.refDistance.value = 40;
  expectLight(estimator.estimate(photo, graph), expected);
  estimator.refDistance.id2 = 99;
  expectLight(estimator.estimate(photo, graph), vtp_Model::noLight());
}

}  // namespace

FACE_NAMESPACE_END
