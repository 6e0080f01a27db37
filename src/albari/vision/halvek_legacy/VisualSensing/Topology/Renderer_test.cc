/*
 * Checks drawing by the greys it leaves in small images. Strips from makeStrip() serve as places
 * in the photo when a model is made from them, and as places on the screen when setShape() gets
 * them, so the greys tell which skin went where. Settings of a renderer stay on within a test, so
 * later checks build on earlier ones.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

constexpr int32 kWidth = 10;

void addTriangle(vtp_Mesh& meshA, const ets_Float3DVec& p1A,
                 const ets_Float3DVec& p2A, const ets_Float3DVec& p3A) {
  const int32 first = meshA.addNode(p1A, -1);
  meshA.addNode(p2A, -1);
  meshA.addNode(p3A, -1);
  meshA.addTriangle({first, first + 1, first + 2});
}

// Rectangles side by side, 4 high, with these x between them.
vtp_Mesh makeStrip(std::initializer_list<float> placesA) {
  vtp_Mesh mesh;
  for (const float x : placesA) {
    // Even nodes are upper corners, odd ones lower. At the second place next is 2, which gives the
    // triangles 0, 2, 3 and 0, 3, 1. Places that run backwards turn the rectangle over.
    const int32 next = mesh.addNode({x, 0, 0}, -1);
    mesh.addNode({x, 4, 0}, -1);
    if (next == 0) continue;
    mesh.addTriangle({next - 2, next, next + 1});
    mesh.addTriangle({next - 2, next + 1, next - 1});
  }
  return mesh;
}

// The left half is 240, the right one 200.
eim_ByteImage makePhoto() {
  eim_ByteImage photo(40, 4);
  for (int32 y = 0; y < 4; ++y) {
    std::fill_n(photo.row(y), 20, 240);
    std::fill_n(photo.row(y) + 20, 20, 200);
  }
  return photo;
}

// The second row of the picture, in grey and in colour.
std::string rowOf(const vtp_Renderer& rendererA, const vtp_Mesh& meshA) {
  eim_ByteImage gray;
  eim_RGBByteImage colour;
  rendererA.render(meshA, gray, kWidth, 4);
  rendererA.render(meshA, colour, kWidth, 4);
  std::string row;
  for (int32 x = 0; x < kWidth; ++x) {
    EXPECT_EQ(gray.pixel(x, 1), colour.pixel(x, 1).gray()) << x;
    row += std::to_string(gray.pixel(x, 1)) + " ";
  }
  return row;
}

TEST(RendererTest, LightsSurfaces) {
  vtp_Mesh mesh;
  addTriangle(mesh, {0, 0, 0}, {10.2f, 0, 0}, {0, 10.2f, 0});
  vtp_Renderer renderer;
  eim_ByteImage image;
  renderer.render(mesh, image, 10, 10);
  // The light falls at a slant: 3 / sqrt(11) = 0.905 of 255 is 231. Row y ends at 9.7 - y, rounded
  // to 10 - y, so 10 + 9 + ... + 1 = 55 pixels are covered. A side of 10.2 keeps the long edge off
  // the pixel middles.
  EXPECT_EQ(std::count(image.begin(), image.end(), 231), 55);
  EXPECT_EQ(std::count(image.begin(), image.end(), 128), 45);

  // Exchanging x and y reverses the order of the corners, so the triangle now turns its back.
  mesh.transform(ets_Float3DMat(0, 1, 0, 1, 0, 0, 0, 0, 1), {});
  renderer.render(mesh, image, 10, 10);
  EXPECT_EQ(image.pixel(0, 0), 96);  // From behind.
  renderer.renderInside = true;
  renderer.render(mesh, image, 10, 10);
  EXPECT_EQ(image.pixel(0, 0), 231);
  // With the light on the far side just the ambient part is left: 0.2 * 255 = 51.
  renderer.lightVec = {0, 0, -1};
  renderer.render(mesh, image, 10, 10);
  EXPECT_EQ(image.pixel(0, 0), 51);
}

TEST(RendererTest, ShowsWhatIsCloser) {
  const vtp_Renderer renderer;
  for (const auto& [depth, gray] :
       {std::pair(4.0f, 96), std::pair(5.0f, 231), std::pair(6.0f, 231)}) {
    vtp_Mesh mesh;
    addTriangle(mesh, {0, 0, 5}, {10, 0, 5}, {0, 10, 5});
    // Its corners run the other way round, so 96 means that this triangle won. At equal depth the
    // first one stays.
    addTriangle(mesh, {0, 0, depth}, {0, 10, depth}, {10, 0, depth});
    eim_ByteImage image;
    renderer.render(mesh, image, 10, 10);
    EXPECT_EQ(image.pixel(2, 2), gray) << depth;
  }
}

TEST(RendererTest, FillsWhatThePhotoShowsFromBehind) {
  // The rectangle in the middle is folded back in the photo.
  vtp_Model model(makeStrip({20, 40, 0, 20}), makePhoto(), false, 1);
  model.setShape(makeStrip({3, 5, 7, 9}));
  vtp_Renderer renderer;
  // Columns 5 and 6 are the folded part. Their middles lie a quarter and three quarters of the way
  // from 200 to 240, hence 210 and 230.
  EXPECT_EQ(rowOf(renderer, model), "128 128 128 200 200 210 230 240 240 128 ");
  renderer.backgroundSmoothing = true;
  EXPECT_EQ(rowOf(renderer, model), "198 199 199 200 200 210 230 240 240 239 ");
  renderer.backgroundSmoothing = false;
  renderer.interpolateReversed = false;
  EXPECT_EQ(rowOf(renderer, model), "128 128 128 200 200 231 231 240 240 128 ");
  renderer.renderReversed = true;
  // The fold runs from 40 back to 0 in the photo: the middle of column 5 falls on 30, in the 200
  // half, that of column 6 on 10, in the 240 half.
  EXPECT_EQ(rowOf(renderer, model), "128 128 128 200 200 200 240 240 240 128 ");
  renderer.showTexture = false;
  EXPECT_EQ(rowOf(renderer, model), "128 128 128 231 231 231 231 231 231 128 ");
}

TEST(RendererTest, TakesTheSkinOfTheOtherSide) {
  // The photo shows more of the left side.
  vtp_Model model(makeStrip({0, 20, 30}), makePhoto(), false, 1);
  vtp_Mesh screen = makeStrip({1, 5, 9});
  for (const int32 node : {0, 1}) {
    // Nodes 0 and 1 on the left pair up with 4 and 5 on the right; 2 and 3 in the middle are their
    // own mirrors.
    screen.setMirrorNodes(node, node + 4);
    screen.setMirrorNodes(node + 2, node + 2);
  }
  model.setShape(screen);
  const struct {
    int32 method;
    bool mirrors;
    float ratio;
    const char* row;
  } kCases[] = {
      {vtp_TEXTURE_PLAIN, false, 1, "128 240 240 240 240 200 200 200 200 128 "},
      {vtp_TEXTURE_PLAIN, true, 1, "128 200 200 200 200 240 240 240 240 128 "},
      {vtp_TEXTURE_BETTER_SIDE, false, 1,
       "128 240 240 240 240 240 240 240 240 128 "},
      {vtp_TEXTURE_BLEND, false, 0, "128 240 240 240 240 200 200 200 200 128 "},
      {vtp_TEXTURE_BLEND, true, 0, "128 200 200 200 200 240 240 240 240 128 "},
  };
  vtp_Renderer renderer;
  for (const auto& c : kCases) {
    renderer.textureRenderMethod = c.method;
    renderer.mirrorTexture = c.mirrors;
    renderer.blendRatio = c.ratio;
    EXPECT_EQ(rowOf(renderer, model), c.row) << c.method << c.mirrors;
  }
  // Both sides alike, and more of what is seen better.
  renderer.blendRatio = 1;
  // Blending and mirroring are still on from the last case. Equal shares would give 220, so more
  // than 225 means that the wider left side counts more.
  eim_ByteImage image;
  renderer.render(model, image, kWidth, 4);
  EXPECT_NEAR(image.pixel(1, 1), image.pixel(8, 1), 1);
  EXPECT_GT(image.pixel(1, 1), 225);
  EXPECT_LT(image.pixel(1, 1), 240);
}

TEST(RendererTest, RefusesOtherObjects) {
  const vtp_Renderer renderer;
  eim_ByteImage image(3, 3);
  eim_FloatImage floats;
  const vtp_Mesh mesh = makeStrip({0, 1});
  EXPECT_THAT(errorOf([&] { renderer.render(image, image, 9, 9); }),
              HasSubstr("cannot render object 'eim_ByteImage'"));
  EXPECT_THAT(errorOf([&] { renderer.render(mesh, floats, 9, 9); }),
              HasSubstr("type of imageA (eim_FloatImage) not supported"));
  vtp_Mesh noImage;
  EXPECT_THAT(errorOf([&] { renderer.render(mesh, noImage, 9, 9); }),
              HasSubstr("cannot render to vtp_Mesh"));
  EXPECT_NE(errorOf([&] { renderer.render(vtp_Model(), image, 9, 9); }), "");
  // Neither the refused object nor the empty model got as far as giving the image its new size.
  EXPECT_EQ(image.width(), 3);
}

}  // namespace

FACE_NAMESPACE_END
