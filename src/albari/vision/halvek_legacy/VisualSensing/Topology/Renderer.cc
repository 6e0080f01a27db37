#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"

#include <algorithm>
#include <limits>
#include <type_traits>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Sampling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Scanlines.h"

FACE_NAMESPACE_BEGIN

namespace {

// Where the colour of a pixel comes from.
enum Source : uint8 { kBackground, kTexture, kReversed };

uint8 toByte(float valueA) {
  return static_cast<uint8>(std::clamp(ebs_roundToInt32(valueA), 0, 255));
}

void setPixel(const ebs_RGBByte& colourA, ebs_RGBByte& pixelA) {
  pixelA = colourA;
}
void setPixel(const ebs_RGBByte& colourA, uint8& pixelA) {
  pixelA = colourA.gray();
}
template <typename Pixel>
void setPixel(const ets_Float3DVec& colourA, Pixel& pixelA) {
  setPixel(ebs_RGBByte(toByte(colourA.x), toByte(colourA.y), toByte(colourA.z)),
           pixelA);
}

// An image that remembers how far away its pixels are.
template <typename Image>
class Canvas {
 public:
  using Pixel = typename Image::value_type;

  Canvas(const ebs_RGBByte& backgroundA, int32 widthA, int32 heightA,
         Image& imageA)
      : imageE(imageA) {
    depthE.size(widthA, heightA);
    depthE.fill(std::numeric_limits<float>::max());
    sourceE.size(widthA, heightA);
    sourceE.fill(kBackground);
    imageE.size(widthA, heightA);
    setPixel(backgroundA, backgroundE);
    imageE.fill(backgroundE);
  }

  // Calls paintA( middle of the pixel, pixel ) where nothing is closer.
  template <typename Paint>
  void draw(const ets_Triangle3D& triangleA, Source sourceA,
            const Paint& paintA) {
    const ets_Float3DVec normal = triangleA.normal().normalized();
    const float k = normal.z == 0 ? 0 : -1 / normal.z;
    const ets_Float3DVec& p = triangleA.p1;
    vtp_Scanlines(triangleA, imageE.rect())
        .forRows([&](int32 y, int32 left, int32 right) {
          float* const depths = depthE.row(y);
          Pixel* const pixels = imageE.row(y);
          uint8* const sources = sourceE.row(y);
          const float middleY = static_cast<float>(y) + 0.5f;
          for (int32 x = left; x < right; ++x) {
            const float middleX = static_cast<float>(x) + 0.5f;
            const float depth =
                p.z +
                ((middleY - p.y) * normal.y + (middleX - p.x) * normal.x) * k;
            if (!(depth < depths[x])) continue;
            depths[x] = depth;
            sources[x] = sourceA;
            paintA(ets_Float2DVec(middleX, middleY), pixels[x]);
          }
        });
  }

  // Runs of reversed pixels fade from one textured neighbour to the other.
  void interpolateReversed() {
    const int32 width = imageE.width();
    for (int32 y = 0; y < imageE.height(); ++y) {
      const uint8* const sources = sourceE.row(y);
      for (int32 x = 0; x < width; ++x) {
        const int32 first = x;
        while (x < width && sources[x] == kReversed) ++x;
        if (first < x) fade(sources, first, x, imageE.row(y));
      }
    }
  }

  // Rows that begin with background fade to it on both sides of the face.
  void smoothBackground() {
    const int32 width = imageE.width();
    for (int32 y = 0; y < imageE.height(); ++y) {
      const uint8* const sources = sourceE.row(y);
      Pixel* const pixels = imageE.row(y);
      const auto isFace = [](uint8 source) { return source != kBackground; };
      const uint8* const face = std::find_if(sources, sources + width, isFace);
      if (face == sources || face == sources + width) continue;
      const auto left = static_cast<int32>(face - sources);
      const auto right = static_cast<int32>(
          std::find(face, sources + width, kBackground) - sources);
      fadeOut(pixels + left, -1, left);
      fadeOut(pixels + right - 1, 1, width - right);
    }
  }

 private:
  void fade(const uint8* sourcesA, int32 firstA, int32 endA,
            Pixel* pixelsA) const {
    const bool hasLeft = firstA > 0;
    const bool hasRight = endA < imageE.width();
    // At the border of the image, any neighbour will do.
    const bool useLeft =
        hasLeft && (!hasRight || sourcesA[firstA - 1] == kTexture);
    const bool useRight = hasRight && (!hasLeft || sourcesA[endA] == kTexture);
    ets_Float3DVec from = vtp_rgbVec(backgroundE);
    if (useRight) from = vtp_rgbVec(pixelsA[endA]);
    ets_Float3DVec to = from;
    if (useLeft) from = vtp_rgbVec(pixelsA[firstA - 1]);
    if (!useRight) to = from;
    const float part = 1 / static_cast<float>(endA - firstA);
    for (int32 x = firstA; x < endA; ++x) {
      const float way = (static_cast<float>(x - firstA) + 0.5f) * part;
      setPixel(from + (to - from) * way, pixelsA[x]);
    }
  }

  void fadeOut(Pixel* edgeA, int32 stepA, int32 countA) const {
    const ets_Float3DVec background = vtp_rgbVec(backgroundE);
    ets_Float3DVec difference = vtp_rgbVec(*edgeA) - background;
    for (int32 i = 1; i <= countA; ++i) {
      difference *= 0.99f;
      setPixel(background + difference, edgeA[i * stepA]);
    }
  }

  Image& imageE;
  Pixel backgroundE{};
  eim_TmplImage<float> depthE;
  eim_TmplImage<uint8> sourceE;
};

// One side of the face in the texture, which a triangle can take its skin from.
struct Side {
  ets_Int3DVec nodes;
  ets_Triangle3D triangle;
  float area = 0;  // Twice its area, negative if the photo shows its back.
};

Side sideOf(const vtp_Model& modelA, const ets_Int3DVec& nodesA, float signA) {
  const ets_Triangle3D triangle = modelA.textureTriangle(nodesA);
  return {nodesA, triangle, signA * triangle.normal().z};
}

// How much of the skin around each node the photo shows.
std::vector<float> visibilities(const vtp_Model& modelA) {
  std::vector<float> sums(modelA.nodeCount());
  std::vector<float> counts(modelA.nodeCount());
  for (const ets_Int3DVec& nodes : modelA.triangles()) {
    const float area = modelA.textureTriangle(nodes).normal().z;
    for (const int32 node : {nodes.x, nodes.y, nodes.z}) {
      sums[node] += area;
      ++counts[node];
    }
  }
  for (size_t i = 0; i < sums.size(); ++i) {
    sums[i] /= std::max(counts[i], 1.0f);
  }
  return sums;
}

// A side as it is spread over a triangle on the screen.
class Skin {
 public:
  Skin(const ets_Triangle3D& screenA, const Side& sideA)
      : toTextureE(ets_Triangle3D::alt(screenA, sideA.triangle)) {}
  Skin(const ets_Triangle3D& screenA, const Side& sideA,
       const std::vector<float>& visibilitiesA)
      : Skin(screenA, sideA) {
    const ets_Float3DMat corners(screenA.p1.x, screenA.p1.y, 1,  //
                                 screenA.p2.x, screenA.p2.y, 1,  //
                                 screenA.p3.x, screenA.p3.y, 1);
    weightE = corners.inverted().mapVec({visibilitiesA[sideA.nodes.x],
                                         visibilitiesA[sideA.nodes.y],
                                         visibilitiesA[sideA.nodes.z]});
  }

  ets_Float2DVec place(const ets_Float2DVec& pointA) const {
    return toTextureE.mapVec(pointA);
  }
  // The square of how well it is seen there.
  float weight(const ets_Float2DVec& pointA) const {
    const float seen = std::max(0.0f, weightE.dotPrd({pointA.x, pointA.y, 1}));
    return seen * seen;
  }

 private:
  ets_Float2DAlt toTextureE;
  ets_Float3DVec weightE;  // Of x, y and 1.
};

class Light {
 public:
  explicit Light(const vtp_Renderer& rendererA)
      : rendererE(rendererA), directionE(rendererA.lightVec.normalized()) {}

  ebs_RGBByte on(const ets_Float3DVec& normalA) const {
    const float intensity =
        std::max(rendererE.ambientIntensity, normalA.dotPrd(directionE));
    const ebs_RGBByte& colour = rendererE.lightColor;
    return {toByte(intensity * colour.r), toByte(intensity * colour.g),
            toByte(intensity * colour.b)};
  }

 private:
  const vtp_Renderer& rendererE;
  const ets_Float3DVec directionE;
};

template <typename Image>
void drawSurface(const vtp_Renderer& rendererA, const vtp_Mesh& meshA,
                 Canvas<Image>& canvasA) {
  const Light light(rendererA);
  for (int32 i = 0; i < meshA.triangles().size(); ++i) {
    const ets_Triangle3D triangle = meshA.triangle(i);
    ets_Float3DVec normal = triangle.normal().normalized();
    if (rendererA.renderInside && normal.z < 0) normal = -normal;
    const ebs_RGBByte colour =
        normal.z > 0 ? light.on(normal) : rendererA.fallbackColor;
    canvasA.draw(
        triangle, kBackground,
        [&](const ets_Float2DVec&, auto& pixel) { setPixel(colour, pixel); });
  }
}

// Mixes the skin of both sides.
template <typename Pixel>
void blend(const eim_Image& textureA, const ets_Float2DVec& pointA,
           const Skin& skin1A, const Skin& skin2A, float ratioA,
           Pixel& pixelA) {
  const float weight1 = skin1A.weight(pointA);
  const float weight2 = ratioA * skin2A.weight(pointA);
  const float sum = weight1 + weight2;
  const float part = sum > 0 ? weight1 / sum : 0.5f;
  const ets_Float2DVec place1 = skin1A.place(pointA);
  const ets_Float2DVec place2 = skin2A.place(pointA);
  if constexpr (std::is_same_v<Pixel, uint8>) {
    pixelA = toByte(vtp_floatPixel(textureA, place1) * part +
                    vtp_floatPixel(textureA, place2) * (1 - part));
  } else {
    setPixel(vtp_rgbVec(textureA, place1) * part +
                 vtp_rgbVec(textureA, place2) * (1 - part),
             pixelA);
  }
}

template <typename Image>
void drawTexture(const vtp_Renderer& rendererA, const vtp_Model& modelA,
                 Canvas<Image>& canvasA) {
  const Light light(rendererA);
  const eim_Image& texture = modelA.texture();
  const int32 method = rendererA.textureRenderMethod;
  const bool blends = method == vtp_TEXTURE_BLEND;
  const std::vector<float> seen =
      blends ? visibilities(modelA) : std::vector<float>();
  for (int32 i = 0; i < modelA.triangles().size(); ++i) {
    Side side = sideOf(modelA, modelA.triangles()[i], 1);
    Side other = side;
    if (ets_Int3DVec nodes; modelA.symTriangle(i, nodes)) {
      other = sideOf(modelA, nodes, -1);
    }
    if (method == vtp_TEXTURE_BETTER_SIDE ? side.area < other.area
                                          : rendererA.mirrorTexture) {
      std::swap(side, other);
    }
    const bool isReversed = side.area < 0 && !(blends && other.area >= 0);

    const ets_Triangle3D screen = modelA.triangle(i);
    const ets_Float3DVec normal = screen.normal().normalized();
    const bool isBehind = normal.z < 0;
    const bool isHidden = isBehind && !rendererA.renderInside;
    if (isHidden || (isReversed && !rendererA.renderReversed)) {
      const ebs_RGBByte colour =
          isHidden ? rendererA.fallbackColor : light.on(normal);
      canvasA.draw(
          screen, isBehind ? kBackground : kReversed,
          [&](const ets_Float2DVec&, auto& pixel) { setPixel(colour, pixel); });
    } else if (blends) {
      const Skin skin1(screen, side, seen);
      const Skin skin2(screen, other, seen);
      canvasA.draw(
          screen, kTexture, [&](const ets_Float2DVec& point, auto& pixel) {
            blend(texture, point, skin1, skin2, rendererA.blendRatio, pixel);
          });
    } else {
      const Skin skin(screen, side);
      canvasA.draw(screen, kTexture,
                   [&](const ets_Float2DVec& point, auto& pixel) {
                     setPixel(vtp_rgbVec(texture, skin.place(point)), pixel);
                   });
    }
  }
  if (rendererA.interpolateReversed) canvasA.interpolateReversed();
  if (rendererA.backgroundSmoothing) canvasA.smoothBackground();
}

}  // namespace

void vtp_Renderer::render(const ebs_Object& objectA, ebs_Object& imageA,
                          int32 widthA, int32 heightA) const {
  if (ebs_cast<eim_Image>(imageA) == nullptr) {
    throw ert_Error(
        "void vtp_Renderer::render( const ebs_Object& objectA, ebs_Object& "
        "imageA, int32 widthA, int32 heightA ) const:\ncannot render to %s",
        imageA.classId().name);
  }
  const auto* const mesh = ebs_cast<vtp_Mesh>(objectA);
  if (mesh == nullptr) {
    throw ert_Error(
        "void vtp_Renderer::renderToImage( const ebs_Object& objectA, "
        "eim_Image& imageA, int32 widthA, int32 heightA ) const:\ncannot "
        "render object '%s'\n",
        objectA.classId().name);
  }
  const auto* const model =
      showTexture ? ebs_cast<vtp_Model>(objectA) : nullptr;
  if (model != nullptr) model->texture();  // Raises if there is none.
  const bool isKnown =
      eim_visit<eim_RGBByteImage, eim_ByteImage>(imageA, [&](auto& image) {
        Canvas canvas(backgroundColor, widthA, heightA, image);
        if (model != nullptr) {
          drawTexture(*this, *model, canvas);
        } else {
          drawSurface(*this, *mesh, canvas);
        }
      });
  if (isKnown) return;
  const char* const way = model == nullptr
                              ? "renderSurface( const vtp_Mesh& meshA"
                          : textureRenderMethod == vtp_TEXTURE_BLEND
                              ? "renderSymMorphTexture( const vtp_Model& modelA"
                              : "renderTexture( const vtp_Model& modelA";
  throw ert_Error(
      "void vtp_Renderer::%s, eim_Image& imageA, int32 widthA, int32 heightA ) "
      "const:\ntype of imageA (%s) not supported",
      way, imageA.classId().name);
}

FACE_NAMESPACE_END
